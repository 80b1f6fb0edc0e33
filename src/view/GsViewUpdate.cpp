// One frame of a view: what must be drawn again, the passes over the scene, and what the draw thread is told.

#include "common/GsClipSet.h"
#include "common/GsDiagnosticSwitches.h"
#include "common/GsGlobals.h"
#include "common/GsMatrixHelpers.h"
#include "common/Scoped.h"
#include "drawables/attributes/GsAttributeCache.h"
#include "drawables/attributes/GsAttributes.h"
#include "drawables/attributes/GsPlotStyles.h"
#include "drawables/containers/GsAttributeContainer.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsDrawCamera.h"
#include "frame/GsDrawSceneStyle.h"
#include "frame/GsDrawView.h"
#include "host/Spanlet.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbDocumentAccess.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxDbViewport.h"
#include "host/ZxDbViewportTableRecord.h"
#include "host/ZxGiVisualStyle.h"
#include "host/ZxGsHostCallbacks.h"
#include "host/ZxGsKernelReactor.h"
#include "host/ZxRxVariablesDictionary.h"
#include "model/GsModel.h"
#include "model/attributes/GsBackgroundNode.h"
#include "model/attributes/GsViewportNode.h"
#include "model/attributes/GsVisualStyleNode.h"
#include "model/regeneration/GsRegenPacket.h"
#include "render/lines/StyleGraph.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsGeometryPools.h"
#include "rendernodes/GsNodeBuilderContext.h"
#include "scene/GsChangePacketCollector.h"
#include "scene/GsInstance.h"
#include "scene/GsNodeFlags.h"
#include "scene/GsViewModelEntry.h"
#include "scene/state/GsTraitsStack.h"
#include "scene/state/GsViewLighting.h"
#include "scene/state/GsViewportSnapshot.h"
#include "shading/GsBackground.h"
#include "shading/GsMaterialSet.h"
#include "shading/findMapFile.h"
#include "styles/registeredFeatures.h"
#include "view/GsDevice.h"
#include "view/GsRenderer.h"
#include "view/GsView.h"
#include "windows/Window.h"
#include "worlds/GsLocaleStrategy.h"
#include "worlds/GsWorldTypes.h"

#include <algorithm>

namespace {

// The passes run through the render types from 0 to just below this number, so their numeric order
// is the order of drawing.
constexpr uint32_t kTypes = GsViewInvalidation::kRenderTypes;

GsDrawThread* drawThread() { return GsGlobals::get().drawThread; }

/// Window coordinates from the lower edge, as the draw thread wants them.
std::array<float, 4> toWindow(const ZxGsDCRect& rect, int32_t deviceHeight) {
    // Top and bottom swap places because the height is measured from the other edge. In a device
    // 600 high, left 10, bottom 50, right 200 and top 400 become 10, 200, 200, 550.
    return {float(rect.left), float(deviceHeight - rect.top), float(rect.right), float(deviceHeight - rect.bottom)};
}

} // namespace

/// Everything that shows textures is drawn again when the host has made some.
void GsView::resolveTextures() {
    if (!m_materials->resolvePending())
        return;
    m_walk.texturesStamp = GsChangeCounter::next();
    if (!mainModel())
        return;
    mainModel()->invalidateViews();
    // The other views of the model show the same materials, so each active one has to draw the
    // model's render type again, not just this view.
    for (const auto& entry : mainModel()->viewEntries())
        if (entry->active)
            entry->view->invalidateRenderType(mainModel()->renderType(), 0);
}

/// Draws, and again as long as the host makes textures that the last frame has asked for. While the host holds its
/// document, which `draw` answers by false, the former picture stays.
void GsView::drawFrames(int most, const std::function<bool()>& draw) {
    const Scoped atOnce(m_walk.drawsAtOnce, isAwaited());
    resetMapFileCache();
    // The ray tracer's pictures are exposed like the window's.
    const bool isExposed = mainModel() && mainModel()->viewSwitch();
    m_lighting->setPhotometric(m_interactiveRender || isExposed, isExposed);
    walkToRegenerated();
    bool isAllowed = true;
    for (int count = 1;; ++count) {
        m_walk.frameStamp = GsChangeCounter::next();
        // draw comes first in the expression so that it runs on every turn. One refusal is enough
        // to keep isAllowed false to the end, and the change packets then stay where they are.
        isAllowed = draw() && isAllowed;
        const bool hasTextures =
            m_materials->hasPendingFiles() && GsGlobals::get().onMainThread() && pollHostTextureLoads();
        if (hasTextures) {
            resolveTextures();
            m_walk.abortReason = 0;
        }
        if (!hasTextures || count > 1)
            m_materials->releaseTemporaryFiles();
        // With most = 3 and textures arriving after the first frame only, two frames are drawn; if
        // each frame brings more of them, the third is the last.
        if (!hasTextures || count == most)
            break;
    }
    for (GsViewInvalidation::RenderType& type : m_invalidation.types)
        type.state = 0;
    m_updateStamp = GsChangeCounter::next();
    if (isAllowed) {
        m_packets->removeReplaced(isWaitingForJobs());
        flushChangePackets();
    }
    if (std::exchange(m_waiting.lateChanges, false))
        invalidate();
}

void GsView::updateOnDevice(ZxGsDCRect* updateRect) {
    if (isDrawing())
        return;
    const Scoped mode(Spanlet::global()->config()->updateMode, !m_interactive);
    // An update that only shows results must not let entities that are drawn anew each time ask for the next one, here
    // or in other windows.
    const bool hasResults = m_regenerated.any || m_invalidation.hasLostContent();
    const Scoped collecting(m_walk.collecting, m_walk.collecting || (hasResults && m_invalidation.isClean()));
    const bool hadResults = hasRegenerated();
    drawFrames(3, [&] { return updateDrawView(updateRect); });
    if (hadResults && isWaitingForJobs())
        m_regenerated.any = true; // the host may see them only with the next ones
    // What was erased changes the picture without anything being drawn.
    if (const ZxGsDCRect changed = std::exchange(m_updateRect, {}); !isEmpty(changed)) {
        // The passes collect m_updateRect relative to the view's lower left corner. In a view at
        // left 100 and bottom 50, x from 10 to 20 is 110 to 120 on the device. The caller's
        // rectangle is cut to the clipped view, while the draw thread gets the whole.
        const ZxGsDCRect inDevice = moved(changed, m_viewport.rect.value.left, m_viewport.rect.value.bottom);
        if (updateRect)
            widen(*updateRect, intersection(inDevice, m_viewport.clippedRect));
        if (GsDrawThread* thread = drawThread(); thread && m_drawView && m_device)
            thread->setMainUpdateRect(m_drawView, toWindow(inDevice, m_device->height()));
    }
}

void GsView::drawImmediate(const ZxGsDCRect& rect) {
    // The rectangle decides only whether there is anything to draw; the passes below cover the
    // whole view.
    if (isEmpty(rect) || !m_renderer || isDrawing())
        return;
    drawFrames(2, [&] {
        const Scoped preparing(m_stage, kPreparing);
        noticeChanges();
        if (!beginHostAccess())
            return false;
        {
            // The inner block ends this stage before the host's document is released, so that
            // endHostAccess runs in kPreparing again.
            const Scoped telling(m_stage, kTelling);
            // Pictures are of the drawing: what only accompanies the user's work waits for the next update.
            Frame frame;
            for (const uint32_t type : {ZxGsModel::kMain, ZxGsModel::kDirect})
                frame.shown[type] = frame.due[type] = true;
            drawFrame(frame);
        }
        endHostAccess();
        finishLastPacket();
        return true;
    });
    if (m_device && m_device->kind() == GsDevice::kOffscreen)
        m_updateRect = {}; // no window has to follow
}

/// Whether the caller of the update waits for the whole picture.
bool GsView::isAwaited() const {
    const GsDevice* device = m_ownerView ? ownerView()->gsDevice() : m_device;
    return device && device->isUpdating();
}

/// What is different since the last frame is due in this one.
void GsView::noticeChanges() {
    ++GsGlobals::get().frameCounter;
    // Must run while m_drawnParameters still holds the last frame's camera: this comparison and
    // the one of the stamps below are made against it, and drawFrame overwrites it.
    invalidateOnViewChange();
    syncDeviceSettings();
    if (m_parameters.stamp() > m_drawnParameters.stamp())
        invalidateForCamera();
    rebuildLights();
}

/// What has to be drawn again; false for nothing at all.
bool GsView::collectDue(Frame& frame) {
    bool hasChanges = false;
    for (uint32_t type = 0; type < kTypes; ++type) {
        ZxGsDCRect dirty;
        dirtyAreaOfRenderType(type, dirty);
        // The dirty area has been read by now, so where the last content of this type has gone,
        // its place is still drawn over although the notes are dropped.
        if (m_entries[type].empty())
            m_invalidation.types[type].clear();
        if (!m_invalidation.types[type].changes.empty()) {
            hasChanges = true;
            // For the types from kType3 to kTopDirect a single change makes the whole viewport
            // due. The others can do with a pass over their changes: due may stay false for them,
            // and hasChanges alone then makes the frame run.
            if (type >= ZxGsModel::kType3 && type <= ZxGsModel::kTopDirect) {
                widen(dirty, m_viewport.rect);
                widen(frame.drawn, m_viewport.rect);
            }
        }
        frame.due[type] = !isEmpty(dirty) || m_invalidation.types[type].hasLostContent;
    }
    dirtyAreaOfView(frame.drawn);
    return frame.due.any() || !isEmpty(frame.drawn) || (hasChanges && !isEmpty(m_viewport.rect));
}

/// False when the host doesn't let the view look into the drawing now.
bool GsView::updateDrawView(ZxGsDCRect* updateRect) {
    // Scoped puts the former stage back on each way out, so the stages nest: kPreparing here,
    // kTelling around the reactors, kWalking in drawFrame.
    const Scoped preparing(m_stage, kPreparing);
    GsGlobals& globals = GsGlobals::get();
    // With nothing to draw on, the frame still counts as allowed, so drawFrames goes on to send
    // the change packets.
    if (!m_renderer || isEmpty(m_renderer->rectangle())) {
        ++globals.frameCounter;
        return true;
    }
    m_walk.tooManyStyles = false;
    // A frame that the user interrupted is drawn in full once he has let go.
    if ((m_waiting.rest || globals.userBreak()) && !globals.recheckUserBreak()) {
        m_waiting.rest = false;
        invalidate();
    }
    // Read after the question whether the user has let go, and compared after the walk: a
    // difference means that the user interrupted this very frame.
    const uint64_t breaks = globals.breaks();
    noticeChanges();
    if (hasOutdatedHighlights(false))
        invalidateRenderType(ZxGsModel::kHighlight, 0);

    Frame frame;
    frame.shown.set();
    // Reactors and callbacks run between here and the walk and may move the camera or resize the
    // view. Rectangle and stamp are kept to find that out afterwards.
    const ZxGsDCRect former = m_viewport.rect;
    const uint64_t stamp = m_parameters.stamp();
    if (!collectDue(frame)) {
        // Even an idle frame passes the camera on, since the device's height or the locale
        // strategy may differ without any content being due.
        syncDrawCamera();
        return true;
    }

    const Scoped telling(m_stage, kTelling);
    const bool viewChanged = m_viewChanged;
    globals.tellKernelReactors(&ZxGsKernelReactor::viewToBeUpdated, this, viewChanged);
    if (!beginHostAccess())
        return false;
    globals.notifyFrameCallbacks(this, true);
    // What those who have just been told do to the camera counts for this frame.
    const ZxGsDCRect view = m_viewport.rect;
    // What was collected above belongs to a camera that is gone, so it is replaced: every type is
    // due over the new rectangle, unless that is empty.
    if (m_parameters.stamp() > stamp || !isSame(view, former)) {
        invalidateOnViewChange();
        if (!isEmpty(view))
            frame.due.set();
        frame.drawn = view;
    }
    // Up to here the area is in device coordinates, but the passes widen it in coordinates of the
    // view. Further down it is moved back by the same rectangle, even if m_viewport has changed by
    // then.
    frame.drawn = moved(frame.drawn, -view.left, -view.bottom);
    drawFrame(frame);
    // Only what concerns the view as a whole is done with here. The notes of each render type are
    // left to drawScene, which clears them only when its pass was completed.
    m_invalidation.rects.clear();
    m_invalidation.whole = false;
    if (updateRect && !isEmpty(frame.drawn))
        widen(*updateRect, intersection(moved(frame.drawn, view.left, view.bottom), m_viewport.clippedRect));
    if (globals.breaks() != breaks)
        m_waiting.rest = true;

    globals.notifyFrameCallbacks(this, false);
    shareAttributeContainer({});
    endHostAccess();
    globals.tellKernelReactors(&ZxGsKernelReactor::viewWasUpdated, this, viewChanged);
    if (std::exchange(m_walk.tooManyStyles, false)) {
        ZxRxVariablesDictionary* variables = ZxRxVariablesDictionary::instance();
        // Switched on and off at once: the change itself is the signal to those who watch the
        // variable, and it is false again afterwards.
        variables->setBool(L"EXCEEDMAXSTYLES", true);
        variables->setBool(L"EXCEEDMAXSTYLES", false);
    }
    return true;
}

/// The walk, on a camera and a rectangle that don't change below it.
void GsView::drawFrame(Frame& frame) {
    const Scoped walking(m_stage, kWalking);
    if (isAwaited() || !Spanlet::global()->config()->threading)
        m_packets->removeReplaced(false); // no frame comes before the new content
    m_traits->beginInstanceStack(makeImmediateRootRecord(), nullptr);
    m_renderer->begin();
    setupPass(ZxGsModel::kMain);
    publishViewportSnapshot(false);
    syncVisualStyle();
    refreshPlotStyleTable();
    m_transforms.markProjectionDirty();
    if (GsGlobals::get().onMainThread() && !m_actions.isEmpty()) {
        // Forced, as the actions may rely on the snapshot even where the configuration doesn't ask
        // for one. They run after the style is settled and before the passes.
        publishViewportSnapshot(true);
        m_actions.run();
    }
    // A user's break leaves the rest of the frame to be drawn later.
    m_waiting.mainWalk = !drawRenderTypes(frame);
    m_renderer->end();
    // The parameters count as drawn even if a pass was aborted. What is missing then is remembered
    // by mainWalk and by the uncleared notes of the render types, not by the camera.
    m_drawnParameters.assign(m_parameters);
    m_viewportChanged = false;
}

/// Whether something that is highlighted has changed or, once the scene has been drawn, may have come up.
bool GsView::hasOutdatedHighlights(bool sceneIsDrawn) const {
    return std::ranges::any_of(m_entries[ZxGsModel::kHighlight], [&](const auto& entry) {
        const auto& companion = entry->root->companion;
        return companion && companion->isOutdated(sceneIsDrawn);
    });
}

/// False when a pass was aborted; the render types behind it keep what they have to draw.
bool GsView::drawRenderTypes(Frame& frame) {
    for (uint32_t type = 0; type < kTypes; ++type) {
        // Highlights may become outdated through the passes before theirs, so they are asked about
        // once more and can be drawn though collectDue left them out.
        const bool isDue = frame.due[type] || (type == ZxGsModel::kHighlight && hasOutdatedHighlights(true));
        if (!frame.shown[type] || (type != ZxGsModel::kMain && m_entries[type].empty()) ||
            (!isDue && m_invalidation.types[type].changes.empty()))
            continue;
        bool isComplete = false;
        if (type == ZxGsModel::kMain) {
            m_walk.lastPacket = {};
            m_walk.packetsOfOthers.clear();
            // A due main pass draws the whole view again. Otherwise m_updateRect keeps what has
            // gathered in it and is widened by the changes that traversePath finds.
            if (isDue)
                widen(m_updateRect, wholeView());
            isComplete = drawScene(type, isDue, m_updateRect);
            widen(frame.drawn, m_updateRect);
        } else if (type == ZxGsModel::kSprite) {
            StyleIds& styles = m_styleIds[type];
            const bool hadStyles = !styles.empty();
            styles.clear();
            isComplete = drawScene(type, isDue, frame.drawn);
            // An empty list is sent as well if the last one wasn't empty, or the draw thread would
            // keep the former ids.
            if (GsDrawThread* thread = drawThread(); thread && m_drawView && (hadStyles || !styles.empty()))
                thread->updateStyleIdMaptoPane(m_drawView, styles, type);
        } else {
            isComplete = drawScene(type, isDue, frame.drawn);
        }
        if (!isComplete)
            return false;
    }
    return true;
}

/// One pass: the pending changes and, if that is due or they ask for it, the whole scene. False when it was aborted.
bool GsView::drawScene(uint32_t renderType, bool isDue, ZxGsDCRect& drawn) {
    GsViewInvalidation::RenderType& type = m_invalidation.types[renderType];
    m_walk.renderType = renderType;
    setupPass(renderType);
    if (m_entries[renderType].empty() && type.changes.empty()) {
        type.clear();
        return true;
    }
    if (renderType == ZxGsModel::kMain)
        syncContrastRegion();
    // The changes are taken before any walk over the whole scene, which may then not be needed.
    // True from either traversal means that it was broken off.
    bool aborted = !type.changes.empty() && traversePath(renderType, drawn);
    // What a job is drawing shows when its results are there: until then no walk would find anything.
    const auto isMissing = [](const GsPtr<GsChangeRecord>& change) { return !change->node->isAwaitingResults(); };
    // Three changes that all wait for their jobs cause no walk; a single one that doesn't wait
    // makes traverseMain run even if the type isn't due.
    if (!aborted && (isDue || std::ranges::any_of(type.changes, isMissing)))
        aborted = traverseMain(renderType);
    flushGeometryPools(*this);
    // The flag is taken down before the second walk, and there is no third: if that walk raises it
    // again, it holds for the next pass.
    if (std::exchange(m_walk.mustRepeat, false) && !aborted) {
        m_waiting.mainWalk = true;
        aborted = traverseMain(renderType);
        flushGeometryPools(*this);
    }
    if (!aborted)
        type.clear();
    return !aborted;
}

void GsView::updateFrameColors() {
    const GsViewRectangle::Color background = m_viewport.backgroundColor(*this);
    // The missing attribute lets the first call through even when the background equals the
    // initial colour, as the foreground has yet to be made.
    if (background == m_colors.background && m_colors.foregroundAttribute)
        return;
    m_colors.background = background;
    m_colors.backgroundStamp = GsChangeCounter::next();
    m_waiting.mainWalk = true; // the walk finds the content that is drawn in these colours, or fades into them
    // One channel above 128 is enough: a background of 129, 0, 0 counts as light and gets a black
    // foreground, while 128, 128, 128 counts as dark and gets a white one.
    const bool light = background.red > 128 || background.green > 128 || background.blue > 128;
    if (m_colors.foreground.set(light ? 0xFF000000 : 0xFFFFFFFF) || !m_colors.foregroundAttribute)
        m_colors.foregroundAttribute =
            GsAttributeCache::get().colorAttribute({GsColorValue::kTrueColor, m_colors.foreground});
    if (!m_drawView)
        return;
    m_drawView->setBackgroundColor(
        {float(background.red) / 255, float(background.green) / 255, float(background.blue) / 255, 1.0f});
    // Needs the new m_colors.background, which it compares with the recorded one, and the style
    // that settleVisualStyle has put in place.
    reevaluateTransparency();
    if (GsDrawThread* thread = drawThread())
        thread->setForegroundColor(m_drawView, m_colors.foreground);
}

void GsView::syncContrastRegion() {
    if (!m_drawView || !m_device || !GsGlobals::get().onMainThread())
        return;
    const ZxGsDCRect& rect = m_contrast.rect;
    const int32_t height = m_device->height();
    // Packs opaque alpha, red, green and blue from the top byte down: 16, 32, 48 gives 0xFF102030.
    const uint32_t color =
        0xFF000000u | uint32_t(m_contrast.rgb[0]) << 16 | uint32_t(m_contrast.rgb[1]) << 8 | m_contrast.rgb[2];
    // An empty rectangle is passed as zeros. Turned over like the others, one that is all zero
    // would become 0, height, 0, height.
    if (isEmpty(rect))
        m_drawView->setContrastRegion(m_contrast.source != nullptr, color, {0, 0, 0, 0});
    else
        m_drawView->setContrastRegion(m_contrast.source != nullptr, color,
                                      {rect.left, height - rect.top, rect.right, height - rect.bottom});
}

/// The entity that was queued last in this draw shows up with a repaint of the window.
void GsView::finishLastPacket() {
    const GsPtr<GsRegenPacket> packet = std::exchange(m_walk.lastPacket, {});
    if (!packet)
        return;
    // Set before the state is read: a packet that finishes in between is caught below, and one
    // that finishes later has the option already.
    packet->setOption(GsRegenPacket::kRepaint);
    if (packet->state() < GsRegenPacket::kAbandoned || packet->isSynchronous() || !packet->view())
        return;
    if (packet->state() == GsRegenPacket::kFinished && packet->model())
        packet->model()->refreshViews(true);
    const GsView& view = static_cast<const GsView&>(packet->view()->host());
    const GsView* owner = view.ownerView() ? view.ownerView() : &view;
    if (owner->gsDevice())
        windows::Window::invalidate(owner->gsDevice()->window());
}

void GsView::refreshPlotStyleTable() {
    // The dirty mark stays up while the model or the renderer's plot styles are missing, so the
    // table is built in the first frame that has both.
    if (!mainModel() || !m_plotStylesDirty || !m_renderer->plotStyles)
        return;
    m_plotStyles = std::make_unique<GsPlotStyleTable>();
    m_plotStylesDirty = false;
}

// The host's document

bool GsView::beginHostAccess() {
    // Gets the document ready for a walk and answers false if it can't, which makes the frame
    // leave the former picture. Each success has to be paired with endHostAccess.
    HostAccess& access = m_hostAccess;
    if (access.host) {
        ZxDbDocument* document = GsDoor::callHost([&] { return access.host->document(); }, nullptr);
        if (!document)
            return false;
        const bool mustLock = GsDoor::callHost([=] { return document->state(1); }, 0) == 2;
        if (GsGlobals::get().onMainThread()) {
            if (mustLock) {
                if (GsDoor::callHost([&] { return access.host->lock(document, 32); }, 1) != 0)
                    return false;
                // Noted only after the lock was granted, so that endHostAccess releases just what
                // was taken here.
                access.locked = document;
            }
            if (GsDoor::callHost([&] { return access.host->wantsExtraLock(); }, false)) {
                GsDoor::callHost([&] { access.host->takeExtraLock(); });
                access.hasExtraLock = true;
            }
        } else if (mustLock) {
            // Locks are taken on the main thread alone. Any other thread does without, and gives
            // up the frame if the document needs one.
            return false;
        }
    }
    const ZxDbHostApplicationServices* services = zxdbHostApplicationServices();
    // Both start out the same; useDatabaseOf changes only one of them, and the difference tells
    // endHostAccess to put the former one back.
    access.formerDatabase = access.database = services ? services->workingDatabase() : nullptr;
    return true;
}

void GsView::endHostAccess() {
    HostAccess& access = m_hostAccess;
    // The locks are released in the opposite order to that in which they were taken. Each note is
    // emptied before its call, so a second call finds nothing to release.
    if (std::exchange(access.hasExtraLock, false))
        GsDoor::callHost([&] { access.host->releaseExtraLock(); });
    if (ZxDbDocument* document = std::exchange(access.locked, nullptr))
        GsDoor::callHost([&] { access.host->unlock(document); });
    if (access.database != access.formerDatabase)
        if (ZxDbHostApplicationServices* services = zxdbHostApplicationServices())
            services->setWorkingDatabase(access.formerDatabase);
    access.formerDatabase = access.database = nullptr;
}

void GsView::useDatabaseOf(const GsModel* model) {
    if (!model || !model->database() || model->database() == m_hostAccess.database)
        return;
    if (ZxDbHostApplicationServices* services = zxdbHostApplicationServices()) {
        services->setWorkingDatabase(model->database());
        m_hostAccess.database = model->database();
    }
}

// What has changed since the last frame

void GsView::invalidateOnViewChange() {
    const GsViewCamera& now = m_parameters.camera;
    const GsViewCamera& drawn = m_drawnParameters.camera;
    const bool sameKind = now.isPerspective() == drawn.isPerspective();
    const bool sameStamp = m_parameters.stamp() == m_drawnParameters.stamp();
    m_viewChanged = !sameKind || !sameStamp;
    if (m_viewChanged && mainModel())
        mainModel()->updateToleranceForView(*this);
    // Content that depends on the direction of view survives a pan in parallel projection: the
    // stamp is new, but the direction is equal within 1e-9. In perspective any new stamp counts as
    // a turn, and so does a turn that is still waiting.
    const bool sameDirection =
        !m_waiting.cameraTurn && sameKind &&
        (now.isPerspective() ? sameStamp
                             : (-now.sightDirection()).isEqualTo(-drawn.sightDirection(), ZxGeTol{1e-9, 1e-9}));
    if (!sameDirection) {
        // During interaction a turn is only noted. The first frame after it finds cameraTurn set,
        // treats the direction as changed even if the camera rests, invalidates the caches once
        // and takes the note down. A view that belongs to another leaves the caches to its owner.
        m_waiting.cameraTurn = m_interactive;
        if (!m_interactive && (!m_ownerView || m_ownerView == this))
            invalidateModelCaches(ZxGsModel::kHintPerView, this, false, GsNodeFlag::kBeenDrawn);
    }
    if (!m_viewChanged)
        return;
    if (m_interactive)
        invalidateModelCaches(ZxGsModel::kHintPerView, this, true, GsNodeFlag::kBeenDrawn);
    for (const auto& entries : m_entries)
        for (const auto& entry : entries)
            entry->model->cache().invalidate(GsNode::kHintViewChanged, static_cast<GsViewState*>(this),
                                             entry->model.get());
}

/// Of the sheet's viewport, or of the drawing's annotations, if linetypes go by it.
static double sheetScaleOf(ZxDbObjectId viewportId) {
    double scale = 1;
    ZxDbObject* viewport = nullptr;
    if (zxdbOpenObject(viewport, viewportId, ZxDbOpenMode::kForRead) != Quor::ErrorStatus::eOk)
        return scale;
    const ZxDbDatabase* database = viewport->database();
    const auto* onSheet = dynamic_cast<const ZxDbViewport*>(viewport);
    // A sheet viewport with a custom scale of 0.02 gives 0.02 while psltscale is on and 1 while it
    // is off. The viewport numbered 1 stays at 1 in both cases.
    if (onSheet && onSheet->number() != 1 && database && database->psltscale())
        scale = onSheet->customScale();
    else if (dynamic_cast<const ZxDbViewportTableRecord*>(viewport) && database && database->msltscale())
        scale = database->cannoscale()->scale;
    viewport->close();
    return scale > 0 ? scale : 1;
}

void GsView::syncDeviceSettings() {
    bool changed = false;
    const Spanlet::Config& config = *Spanlet::global()->config();
    const double scale = config.pixelLineWeightScale;
    const int32_t weight = config.currentLineWeight;
    if (scale != m_deviceSettings.pixelLineWeightScale || weight != m_deviceSettings.currentLineWeight) {
        m_deviceSettings.pixelLineWeightScale.set(scale);
        m_deviceSettings.currentLineWeight = weight;
        if (m_device)
            m_device->updateLineWeights();
        updateLumexWorld();
    }
    if (m_device && m_device->lineWeights().stamp > m_deviceSettings.lineWeightDisplay.stamp) {
        m_deviceSettings.lineWeightDisplay = {m_device->lineWeights().display, m_device->lineWeights().stamp};
        setInvalid(true);
        changed = true;
    }
    if (m_device && m_deviceSettings.silhouetteScale > 0 &&
        m_deviceSettings.silhouetteScale != m_device->silhouetteScale()) {
        m_deviceSettings.silhouetteScale = 0;
        m_visualStyleStamp = GsChangeCounter::next();
        setInvalid(true);
        changed = true;
    }
    if (const double scale = sheetScaleOf(viewportObjectId()); scale != m_deviceSettings.sheetScale) {
        m_deviceSettings.sheetScale.set(scale);
        setInvalid(true);
        changed = true;
    }
    if (m_contrast.source) {
        ZxGsDCRect rect;
        std::array<uint8_t, 3> rgb = {};
        // The host is asked in each frame. An empty answer leaves the former region in place; only
        // taking the source away clears it.
        GsDoor::callHost([&] { m_contrast.source->region(rect, rgb.data()); });
        if (rect.left < rect.right && rect.bottom < rect.top &&
            (!isSame(rect, m_contrast.rect) || rgb != m_contrast.rgb)) {
            m_contrast.rect = rect;
            m_contrast.rgb = rgb;
            changed = true;
        }
    } else if (!isEmpty(m_contrast.rect)) {
        m_contrast.rect = {};
        changed = true;
    }
    if (changed)
        invalidateAll();
}

// What other threads and the draw thread know

bool GsView::isDrawable() const {
    if (!Spanlet::global()->config()->viewportSnapshots) {
        const GsDisplayState* state = m_renderer ? &m_renderer->displayState : nullptr;
        return state && (state->plot || state->plotPreview);
    }
    GsDisplayState state;
    if (ZxGsHostCallbacks* host = GsGlobals::get().hostCallbacks)
        GsDoor::callHost(
            [&] { host->displayState(state.plot, state.quarterTurns, state.plotPreview, state.flag4, state.flag5); });
    return state.plot || state.plotPreview;
}

void GsView::publishViewportSnapshot(bool force) {
    const Spanlet::Config& config = *Spanlet::global()->config();
    if (!config.viewportSnapshots && !config.gsPath && !force)
        return;
    GsViewportSnapshot& snapshot = *m_snapshot;
    // Both may call the host, so they are read before the mutex is taken; otherwise the host could
    // keep other threads waiting for the snapshot, or wait for one of them itself.
    const bool drawable = isDrawable();
    const double setting = viewportSetting();
    const ZxGsClientViewInfo& info = m_viewport.clientInfo;
    const std::lock_guard lock(snapshot.mutex);
    snapshot.mirror = copyKvMatrixToGeMatrix(m_parameters.mirrorMatrix());
    snapshot.viewing = m_parameters.viewingMatrix();
    snapshot.projection = m_parameters.projectionMatrix();
    snapshot.viewportDevice = viewportDeviceMatrix();
    snapshot.parameters.assign(m_parameters);
    snapshot.viewportId = reinterpret_cast<intptr_t>(info.hostViewport);
    snapshot.windowId = uint16_t(info.viewKind);
    snapshot.viewportObjectId = viewportObjectId();
    snapshot.rect = m_viewport.rect;
    snapshot.clippedRect = m_viewport.clippedRect;
    snapshot.frontClipOn = isFrontClipOn();
    snapshot.backClipOn = isBackClipOn();
    snapshot.frontClipDistance = frontClipDistance();
    snapshot.backClipDistance = backClipDistance();
    snapshot.tolerance = m_parameters.tolerance;
    for (int kind = 0; kind < 6; ++kind)
        snapshot.pixelSizes[size_t(kind)] = config.deviationFactor(kind);
    if (setting >= 0)
        snapshot.viewportSetting = setting;
    snapshot.curveResolution = config.snapshotValue;
    snapshot.drawable = drawable;
}

/// The view's style, and what its viewport makes of it. Each frame begins anew, so that none leaves anything behind.
void GsView::settleVisualStyle() {
    GsAttributeBundle& bundle = m_traits->bundle();
    using Uncommon = GsAttributeBundle::UncommonAttributes;
    // Copies, not references: the lines below write over these attributes, and the comparison at
    // the end needs what the last frame left.
    const GsStamped<GsVisualStyleProps> former = bundle.uncommon().attributeStyle;
    const GsStamped<GsVisualStyleEx> formerEffects = bundle.uncommon().extendedStyles[0];
    const GsPtr<GsDrawable> formerViewportStyle = bundle.uncommon().viewportVisualStyle;
    const auto start = [&](const GsVisualStyle& style) {
        Uncommon& attributes = bundle.uncommonAttributesForWrite();
        attributes.viewportVisualStyle = nullptr;
        attributes.attributeStyle.value.assign(style);
        if (!diagnosticSwitches.keepsScreenEffects)
            attributes.extendedStyles[0].value.assign(style.ex);
    };
    if (m_style.host) {
        start(m_wholeStyle = m_style.value);
    } else if (m_style.id.isNull()) {
        static const GsVisualStyle standard = [] {
            const ZxGiVisualStyle host(2);
            GsVisualStyle style;
            style.setFromVisualStyle(host);
            style.ex.setFromVisualStyle(host);
            return style;
        }();
        start(m_wholeStyle = standard);
    } else {
        // Begins with the last whole style, so that a node that is invalid or sets only a part
        // leaves no gaps. Only a valid node that isn't partial becomes the new starting point.
        start(m_wholeStyle);
        if (!m_style.node) // the id came before the model
            m_style.node = getOrCreateVisualStyleNode(*mainModel(), m_style.id);
        if (m_style.node) {
            m_style.node->draw(*this);
            if (m_style.node->isValid() && !m_style.node->isPartial()) {
                m_wholeStyle.GsVisualStyleProps::assign(bundle.uncommon().attributeStyle);
                m_wholeStyle.ex.assign(bundle.uncommon().extendedStyles[0]);
            }
        }
    }
    // What names no style of its own shows the view's.
    const auto keepBaseStyle = [&] {
        Uncommon& attributes = bundle.uncommonAttributesForWrite();
        attributes.thirdStyle = attributes.attributeStyle;
        attributes.extendedStyles[2] = attributes.extendedStyles[0];
    };
    // Done twice: here the viewport gets a settled base to draw on, and the call at the end copies
    // what it made of the style, together with the final stamps.
    keepBaseStyle();
    m_viewport.drawViewportNode(*this);
    m_viewport.drawViewportBackground(*this);
    // However old the style is: what was drawn in another one is stale.
    Uncommon& attributes = bundle.uncommonAttributesForWrite();
    const bool isSame = attributes.attributeStyle.value.isEqual(former) &&
                        attributes.extendedStyles[0].value.isEqual(formerEffects) &&
                        attributes.viewportVisualStyle == formerViewportStyle;
    m_waiting.mainWalk = m_waiting.mainWalk || !isSame; // the walk finds it
    const uint64_t now = GsChangeCounter::next();
    // An unchanged style gets its old stamp back, so content drawn under it stays current. If
    // anything differs, both stamps are new, even where only the effects changed.
    attributes.attributeStyle.stamp = isSame ? former.stamp : now;
    attributes.extendedStyles[0].stamp = isSame ? formerEffects.stamp : now;
    keepBaseStyle();
}

void GsView::syncVisualStyle() {
    if (!mainModel()) {
        syncDrawCamera();
        return;
    }
    m_walk.model = mainModel();
    settleVisualStyle();
    updateFrameColors();
    if (GsDrawThread* thread = drawThread(); thread && m_drawView) {
        const GsAttributeBundle::UncommonAttributes& attributes = m_traits->bundle().uncommon();
        GsVisualStyle style;
        style.GsVisualStyleProps::assign(attributes.style());
        thread->setVisualStyle(m_drawView, style, attributes.extendedStyle());
        m_drawView->sceneStyle().edit([&](GsDrawSceneStyle::Data& data) {
            // Shadows, tone mapping and exposure start from defaults in each frame, so that what a
            // former viewport node switched on doesn't outlast it.
            data.shadowMode = areFullShadowsRegistered() ? GsDrawSceneStyle::kAllShadows : GsDrawSceneStyle::kNoShadows;
            data.toneMapping = data.reflection = data.ambientOcclusion = false;
            data.exposure = data.tracedExposure = {};
            if (m_viewport.viewportNode)
                m_viewport.viewportNode->applySceneStyle(data);
        });
    }
    syncDrawCamera();
}

void GsView::syncDrawCamera() {
    GsDrawThread* thread = drawThread();
    if (!thread || !m_drawView || !m_device)
        return;
    if (!mainModel()) // nothing else gives the view a background
        GsBackgroundSolid::drawColor(*this, m_device->backgroundColor());
    const int32_t height = m_device->height();
    const ZxGsDCRect& view = m_viewport.rect;
    thread->setViewport(m_drawView, toWindow(view, height));
    // With a tile set, only that part of the viewport is visible; the camera below still works
    // with the size of the whole viewport.
    thread->setVisibleRegion(m_drawView, toWindow(m_tile.value_or(view), height));
    const GsPtr<GsLocaleStrategy> strategy(localeStrategy());
    // Sent only when the parameters are newer than the camera sent last, or the strategy is
    // another one. The new cameraStamp lies above the stamps given so far, so the next frame
    // without a change skips this.
    if (m_drawView->cameraStamp < m_parameters.updateStamp() || strategy != m_drawnLocaleStrategy) {
        m_drawnLocaleStrategy = strategy;
        m_drawView->cameraStamp = GsChangeCounter::next();
        const GsViewCamera& camera = m_parameters.camera;
        // Both edges belong to the rectangle, hence the added 1: left 0 and right 799 make a width
        // of 800.
        thread->setCamera(m_drawView,
                          {strategy, m_parameters.position(), camera.target, camera.upVector, camera.depthScale,
                           camera.isPerspective(), m_parameters.mirrorMode == 0},
                          {camera.fieldWidth, camera.fieldHeight, view.right - view.left + 1,
                           view.top - view.bottom + 1, camera.stretchToViewport});
    }
    m_lighting->showDefaultLights(*m_drawView);
    thread->setClipRegion(m_drawView, m_viewport.drawViewClip());
}
