/*
 * Keeps what the host wants of a view: its place on a device, the models it shows and what must be
 * drawn again. Host calls mark entries as arriving or leaving, and updateEntries() brings the
 * lists, one for each render type, into line with that. What has to be redrawn gathers in
 * m_invalidation, which isValid() and the dirty area methods read, while setInvalid() asks
 * separately for the main walk. Copies are listed with the view they come from until they stand
 * alone. Methods that ask waitsForFrame() or waits() first do nothing further when the answer is
 * true.
 */
#include "view/GsView.h"

#include "common/GsGlobals.h"
#include "common/assertMainThread.h"
#include "drawables/attributes/GsPlotStyles.h"
#include "frame/GsDrawView.h"
#include "host/Spanlet.h"
#include "host/ZxArray.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxGiDrawable.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "model/GsModel.h"
#include "model/regeneration/GsMainThread.h"
#include "model/regeneration/GsRegenPacket.h"
#include "scene/GsNodeRegistry.h"
#include "scene/GsViewAction.h"
#include "scene/GsViewModelEntry.h"
#include "scene/state/GsViewLighting.h"
#include "scene/state/GsViewportSnapshot.h"
#include "shading/GsMaterialSet.h"
#include "view/GsCameraDependentRecord.h"
#include "view/GsDevice.h"
#include "view/GsRenderer.h"
#include "windows/Window.h"
#include "worlds/GsLayerColorContext.h"

#include <algorithm>
#include <thread>

GsViewEntry::GsViewEntry() = default;
GsViewEntry::~GsViewEntry() = default;

namespace {
// The transparent comparator lets exists() look up a plain ZxGsView pointer by its address alone.
// The pointer isn't followed, so it may belong to a view that is already gone.
std::set<GsView*, std::less<>>& allViews() {
    static std::set<GsView*, std::less<>> views;
    return views;
}
} // namespace

const std::set<GsView*, std::less<>>& GsView::all() { return allViews(); }
bool GsView::exists(const ZxGsView* view) { return allViews().contains(view); }

GsView::GsView(const ZxGsClientViewInfo* info)
    : GsHostMade(this), m_viewport(info), m_materials(std::make_unique<GsMaterialSet>()),
      m_snapshot(std::make_unique<GsViewportSnapshot>()), m_transparent(info && info->viewKind == 1) {
    allViews().insert(this);
    setRenderer(nullptr);
    m_transforms.resetStack(m_parameters.mirrorMatrix());
    if (ZxDbHostApplicationServices* services = zxdbHostApplicationServices())
        m_hostAccess.host = services->documentAccess();
}

GsView::~GsView() {
    // Taken out first, so that loops over the views, such as the one in jobFinished(), don't meet
    // a view that is being torn down. Jobs are waited for next, while the models and the renderer
    // still exist.
    allViews().erase(this);
    waitForJobs();
    // Goes through a duplicate of the list, because standAlone() removes the copy from m_copies
    // and would invalidate the iteration.
    for (GsView* copy : std::vector(m_copies))
        copy->standAlone();
    standAlone();
    discardViewActions();
    detachModels();
    if (m_drawView && !m_ownerView)
        GsLayerColorContext::removeView(m_drawView);
    setRenderer(nullptr);
    m_immediateRoot.reset();
    flushChangePackets();
    freeCameraDependentDrawStates();
}

ZxGsGraphicsKernel* GsView::graphicsKernel() const { return GsGlobals::get().kernel; }

GsModel* GsView::mainModel() const noexcept { return toGsModel(m_mainModel); }

ZxGsDevice* GsView::device() const { return m_wantedDevice; }

/// The host wants no view on the device any more.
void GsView::leaveDevice(const GsDevice* device) {
    // Only the wanted device is cleared. device() answers null from here on, while m_device and
    // the renderer stay until setDevice() is called.
    for (GsView* view : allViews())
        if (view->m_wantedDevice == device)
            view->m_wantedDevice = nullptr;
}

// m_renderPass is valid after each call: without a renderer it points to a static pass that does
// nothing for a particular view, so its users need no null test.
void GsView::setRenderer(std::unique_ptr<GsRenderer> renderer) {
    static const GsRenderPass none;
    m_renderer = std::move(renderer);
    m_renderPass = m_renderer ? m_renderer.get() : &none;
}

// Place in the device

void GsView::setViewport(const ZxGsDCRect& wanted) {
    if (waitsForFrame(&GsView::setViewport, wanted))
        return;
    const ZxGsDCRect rect = withinReach(wanted);
    const bool isNew = !isSame(rect, m_viewport.rect);
    m_viewportChanged = m_viewportChanged || isNew;
    // Records that the place was given in pixels. setDevice() then keeps the rectangle on a new
    // device; after setViewportFromPoints() it works the rectangle out from the relative corners
    // instead.
    m_hasPixels = true;
    // An unchanged rectangle still goes through while it isn't applied to a device. A view that
    // was placed before it had one thus gets its relative corners when setDevice() passes the same
    // rectangle again.
    if (!isNew && m_viewport.appliedToDevice)
        return;
    m_viewport.clippedRect = rect;
    m_viewport.isClipped = false;
    m_viewport.rect.set(rect, isSame);
    m_transforms.setViewportOrigin(rect.left, rect.bottom);
    if (!m_device) {
        m_viewport.appliedToDevice = false;
        m_viewport.updateDrawViewClip();
        refreshViewport();
        return;
    }
    const double width = m_device->width() - 1;
    const double height = m_device->height() - 1;
    // Pixels count from 0, so the last one is at the size less 1: on a device 1001 wide, left 250
    // and right 750 give 0.25 and 0.75. A device less than two pixels wide or high would lead to a
    // division by zero or less and leaves the corners as they are.
    if (width >= 1 && height >= 1)
        m_viewport.setCorners({rect.left / width, rect.bottom / height}, {rect.right / width, rect.top / height});
    clipViewRectToDevice(*this, m_device->width(), m_device->height());
    m_viewport.updateDrawViewClip();
    invalidateAll();
}

void GsView::setViewportFromPoints(const ZxGePoint2d& lowerLeft, const ZxGePoint2d& upperRight) {
    if (waitsForFrame(&GsView::setViewportFromPoints, lowerLeft, upperRight))
        return;
    m_hasPixels = false;
    // The corners are stored even without a device, and setDevice() derives the rectangle from
    // them later. Corners that setCorners() turns down change nothing further.
    if (!m_viewport.setCorners(lowerLeft, upperRight) || !m_device)
        return;
    updateViewDeviceRect(*this, m_device->width(), m_device->height());
    invalidateAll();
}

void GsView::getViewport(ZxGsDCRect& rect) const { rect = m_viewport.rect; }

void GsView::getViewportPoints(ZxGePoint2d& lowerLeft, ZxGePoint2d& upperRight) const {
    lowerLeft = m_viewport.lowerLeft;
    upperRight = m_viewport.upperRight;
}

/// The view has its own caches and draw view from now on.
void GsView::standAlone() {
    // Changes the owner's list of copies, so the caller must not be iterating over that list.
    if (m_ownerView)
        std::erase(ownerView()->m_copies, this);
    m_ownerView = nullptr;
}

void GsView::setDevice(GsDevice* device) {
    // The link to an owner and the old renderer belong to the former device and go before the new
    // device is entered, also when the device stays the same.
    standAlone();
    setRenderer(nullptr);
    m_device = m_wantedDevice = device;
    m_deviceState = device;
    if (!device) {
        waitForJobs();
        discardViewActions();
        m_viewport.appliedToDevice = false;
        return;
    }
    if (m_hasPixels) {
        setViewport(ZxGsDCRect(m_viewport.rect));
    } else {
        updateViewDeviceRect(*this, device->width(), device->height());
    }
    if (!m_renderer)
        setRenderer(device->createViewRenderer(*this, m_viewport.rect));
    // To a view from another device its settings are new, however long it has had them.
    const GsDeviceState::LineWeights& weights = device->lineWeights();
    // Stamp 0 is left alone and so is a stamp equal to the device's. Otherwise the device's value
    // is taken over with a fresh number from the counter, not with the device's own stamp.
    GsStamped<bool>& known = m_deviceSettings.lineWeightDisplay;
    if (known.stamp != 0 && known.stamp != weights.stamp)
        known = {weights.display, GsChangeCounter::next()};
    m_parameters.mirrorMode.set(Spanlet::global()->config()->mirrorMode);
    m_parameters.updateMatrices(false);
    m_parameters.updateStamp();
}

void GsView::waitForJobs() {
    // In bridge mode a round can draw or update this view from inside the loop, so a caller must
    // have its own state in order before it waits.
    while (m_jobsInFlight > 0) {
        redrawThroughBridge();
        // Without the bridge nobody else serves the queue in which the jobs may wait.
        if (!Spanlet::global()->config()->bridgeMode || !m_device)
            GsMainThread::runRequests(10);
        std::this_thread::yield();
    }
}

bool GsView::isWaitingForJobs() {
    // Asking also tidies up: packets of others that have reached kAbandoned or a later state are
    // no longer waited for.
    std::erase_if(m_walk.packetsOfOthers,
                  [](const auto& packet) { return packet->state() >= GsRegenPacket::kAbandoned; });
    return m_jobsInFlight > 0 || !m_walk.packetsOfOthers.empty();
}

// The draw view has caught up when its camera stamp isn't older than that of the parameters: 11
// against 12 means that a newer camera is still to be shown.
bool GsView::showsItsCamera() const noexcept { return m_drawView && m_drawView->cameraStamp >= m_parameters.stamp(); }

bool GsView::hasOnlyNewContent() const noexcept {
    // Render types up to and including kMain aren't looked at, so changes pending there don't make
    // the answer false.
    return !m_invalidation.whole && m_invalidation.rects.empty() && showsItsCamera() &&
           std::all_of(m_invalidation.types.begin() + ZxGsModel::kMain + 1, m_invalidation.types.end(),
                       [](const auto& type) { return type.isClean(); });
}

void GsView::jobFinished(bool repaint) {
    // A copy asks for the repaint through its owner's device.
    const GsView* owner = ownerView() ? ownerView() : this;
    if (const GsDevice* device = owner->gsDevice(); device && (repaint || device->isPictureDue()))
        windows::Window::invalidate(device->window());
    // While more jobs of this view are in flight only its own window is considered; the last one
    // to finish goes on to the other views.
    if (m_jobsInFlight > 0)
        return;
    // Nobody waits for what an asynchronous update has queued: the host is asked to update again, whichever windows
    // show the results.
    for (const GsView* view : allViews())
        if (const GsDevice* device = view->gsDevice(); device && (view->hasRegenerated() || device->isPutOff()) &&
                                                       view->m_jobsInFlight == 0 && !device->isUpdating())
            windows::Window::invalidate(device->window());
}

void GsView::redrawThroughBridge() {
    if (!Spanlet::global()->config()->bridgeMode || !m_device)
        return;
    GsMainThread::runRequests(2000);
    if (m_device->kind() == GsDevice::kOffscreen) {
        drawImmediate({0, 0, m_device->width(), m_device->height()});
    } else {
        invalidateAll();
        update();
    }
}

// Models

/// Goes through what the host wants to see, by render types, until `find` answers true. The lists follow as soon as
/// nothing stands on them (updateEntries).
bool GsView::findShown(const std::function<bool(GsViewEntry&)>& find) const {
    // Within a type, listed entries come before arriving ones, and leaving entries are passed
    // over. A callback that answers false throughout visits everything, which is how eraseAll()
    // and getModels() use it.
    for (uint32_t type = 0; type < GsViewInvalidation::kRenderTypes; ++type) {
        for (const auto& entry : m_entries[type])
            if (!entry->isLeaving && find(*entry))
                return true;
        for (const auto& entry : m_arriving)
            if (!entry->isLeaving && entry->model->renderType() == type && find(*entry))
                return true;
    }
    return false;
}

// True means that the wish was recorded. Whether the entry reaches the lists is decided in
// updateEntries(), which drops it if the drawable is gone or the model doesn't accept it as a
// root.
bool GsView::add(ZxGiDrawable* drawable, ZxGsModel* hostModel) {
    assertMainThread();
    auto* model = static_cast<GsModel*>(hostModel);
    if (!drawable || !model || uint32_t(model->renderType()) >= GsViewInvalidation::kRenderTypes)
        return false;
    GsViewEntry& entry = *m_arriving.emplace_back(new GsViewEntry);
    entry.drawable = drawable;
    if (drawable->isPersistent())
        entry.drawableId = drawable->id();
    entry.model = model;
    updateEntries(false);
    return true;
}

/// Brings the lists to what the host wants to see; one that takes out everything may want the view to start anew.
void GsView::updateEntries(bool startAnew) {
    if (waits(*this, &GsView::updateEntries, startAnew))
        return;
    const GsDoor door;
    if (startAnew) {
        waitForJobs();
        invalidateViewportDependentCaches();
    }
    for (uint32_t type = 0; type < GsViewInvalidation::kRenderTypes; ++type)
        for (size_t i = m_entries[type].size(); i-- > 0;)
            if (m_entries[type][i]->isLeaving) {
                // Holds the model through the steps below, since the entry may have been the last
                // to keep it alive.
                const GsPtr<GsModel> model = m_entries[type][i]->model;
                removeEntry(type, i);
                invalidateRenderType(type, 0);
                if (model == mainModel())
                    setInvalid(true); // another entry may show the same
                noteModelChange(model.get());
            }
    if (startAnew) {
        invalidateAll();
        noteModelChange(nullptr);
        setInvalid(true);
    }
    // The member is emptied before the loop starts; entries that were withdrawn or can't be added
    // are destroyed with the temporary list.
    for (std::unique_ptr<GsViewEntry>& entry : std::exchange(m_arriving, {}))
        if (!entry->isLeaving && !entry->drawable.isGone() && entry->model->addRoot(entry->drawable.get()))
            addEntry(std::move(entry));
}

void GsView::addEntry(std::unique_ptr<GsViewEntry> entry) {
    GsModel* model = entry->model.get();
    const uint32_t type = model->renderType();
    auto& entries = m_entries[type];
    // Ascending order values; what is new goes before the main model at the end.
    const auto after = std::find_if(entries.rbegin(), entries.rend(), [&](const auto& entry) {
        return entry->model != mainModel() && entry->model->orderValue() <= model->orderValue();
    });
    const size_t place = size_t(entries.rend() - after);
    entry->node = findNodeForDrawable(entry->drawable.get());
    // The root gets its neighbours' roots, so it is made before the insertion, while
    // entries[place] is still the one that will follow.
    entry->root = std::make_unique<GsViewModelEntry>(this, model, entry->node.get(),
                                                     place > 0 ? entries[place - 1]->root.get() : nullptr,
                                                     place < entries.size() ? entries[place]->root.get() : nullptr);
    entries.insert(entries.begin() + ptrdiff_t(place), std::move(entry));

    // The first model of the main type with a database becomes the main model. This precedes the
    // last test below, so that its arrival asks for the main walk at once.
    if (type == ZxGsModel::kMain && model->database() && !mainModel())
        m_mainModel = model;
    model->attachView(*this);
    noteModelChange(model);
    invalidateRenderType(type, 0);
    if (model == mainModel())
        setInvalid(true);
}

bool GsView::erase(ZxGiDrawable* drawable) {
    assertMainThread();
    for (uint32_t type = 0; type < GsViewInvalidation::kRenderTypes; ++type)
        if (eraseFromRenderType(drawable, ZxGsModel::RenderType(type)))
            return true;
    return false;
}

void GsView::removeEntry(uint32_t renderType, size_t index) {
    auto& entries = m_entries[renderType];
    // The entry leaves the list at once but lives until the method returns, which keeps the model
    // pointer usable during the detaching.
    const std::unique_ptr<GsViewEntry> entry = std::move(entries[index]);
    entries.erase(entries.begin() + ptrdiff_t(index));
    GsModel* model = entry->model.get();
    entry->root.reset();
    model->detachSpriteView(*this);
    model->detachView(*this);
    if (entry->node)
        model->eraseRootNode(*entry->node);
    // Several drawables may show the same model. Its results for this view and its pending changes
    // are dropped only with the last entry.
    const bool stillShown =
        std::any_of(entries.begin(), entries.end(), [&](const auto& other) { return other->model == model; });
    if (!stillShown) {
        model->cache().dropResultsFor(*this);
        forgetModel(model);
    }
    // The walk may still point into the entry that is about to be destroyed.
    m_walk.entry = nullptr;
    m_walk.adapters = nullptr;
    setCurrentDrawable(nullptr); // may have gone with the entry
    m_containment[renderType] = {};
}

bool GsView::eraseFromRenderType(ZxGiDrawable* drawable, ZxGsModel::RenderType renderType) {
    // The assignment in the callback is intended: it marks the matching entry and its value ends
    // the search. A drawable that was added twice therefore loses one entry per call.
    const bool isFound = drawable && findShown([&](GsViewEntry& entry) {
                             return entry.isLeaving =
                                        entry.drawable.get() == drawable && entry.model->renderType() == renderType;
                         });
    if (isFound)
        updateEntries(false);
    return isFound;
}

bool GsView::eraseModel(ZxGsModel* model) {
    if (!model)
        return false;
    noteModelChange(model); // the view may hold it last
    bool isFound = false;
    // Answers false on purpose, so that further entries of the model are marked, too. The method
    // returns true even if none was found; only a null model gives false.
    findShown([&](GsViewEntry& entry) {
        isFound |= entry.isLeaving = entry.model.get() == model;
        return false;
    });
    updateEntries(false);
    if (isFound)
        invalidateAll();
    return true;
}

void GsView::forgetModel(GsModel* model) {
    cancelViewActionsFor(model);
    if (mainModel() == model) {
        m_mainModel = nullptr;
        // The first remaining entry whose model has a database takes over. If there is none, the
        // view is left without a main model.
        for (const auto& entry : m_entries[ZxGsModel::kMain])
            if (!m_mainModel && entry->model != model && entry->model->database())
                m_mainModel = entry->model.get();
        setInvalid(true);
        invalidateAll();
    }
    if (m_walk.model == model)
        m_walk.model = nullptr;
    for (GsViewInvalidation::RenderType& type : m_invalidation.types)
        std::erase_if(type.changes, [&](const auto& change) { return change->model == model; });
}

// updateEntries() can return early when waits() answers true. The destructor needs the entries
// gone, so they are removed directly, from the last to the first.
void GsView::detachModels() {
    for (uint32_t type = 0; type < GsViewInvalidation::kRenderTypes; ++type)
        while (!m_entries[type].empty())
            removeEntry(type, m_entries[type].size() - 1);
    m_mainModel = nullptr;
    m_walk.model = nullptr;
}

void GsView::eraseAll() {
    // Arriving entries are marked as well, so updateEntries() discards them instead of adding
    // them.
    findShown([](GsViewEntry& entry) {
        entry.isLeaving = true;
        return false;
    });
    updateEntries(true);
}

ZxGsModel* GsView::modelOf(ZxGiDrawable* drawable) {
    ZxGsModel* model = nullptr;
    findShown([&](const GsViewEntry& entry) {
        if (entry.drawable.get() == drawable)
            model = entry.model.get();
        return model != nullptr;
    });
    return model;
}

void GsView::getModels(ZxArray<ZxGsModel*>& models) {
    // A model with several drawables is appended once, in the order of its first entry. The array
    // isn't emptied beforehand.
    std::set<const GsModel*> seen;
    findShown([&](const GsViewEntry& entry) {
        if (seen.insert(entry.model.get()).second)
            models.append(entry.model.get());
        return false;
    });
}

void GsView::noteModelChange(ZxGsModel* model) {
    // Null stands for a change that can't be tied to one model and is noted unconditionally.
    if (!model || static_cast<GsModel*>(model)->marksViewsOnChange())
        m_modelChangeNoted = true;
}

GsNodeInstance* GsView::makeImmediateRootRecord() {
    if (!m_immediateRoot)
        m_immediateRoot = std::make_unique<GsViewModelEntry>(this, nullptr, nullptr, nullptr, nullptr);
    return m_immediateRoot->root();
}

// Update

void GsView::update(bool asynchronous) {
    assertMainThread();
    const GsDoor door;
    if (m_device)
        m_device->update(nullptr, asynchronous);
    for (size_t type = 0; type < m_entries.size(); ++type)
        for (size_t i = 0; i < m_entries[type].size(); ++i) {
            const GsPtr<GsModel> model = m_entries[type][i]->model;
            // The queue is taken over before the notifications, so an id that is queued meanwhile
            // waits for a later pass and can't prolong this loop. An id whose object can't be
            // opened is dropped.
            for (ZxDbObjectId id : std::exchange(model->renotificationQueue(), {}))
                if (ZxGiDrawable* drawable = model->openObject(id, 0)) {
                    model->notifyModifiedById(drawable, {}, 3);
                    model->closeObject(drawable);
                }
        }
}

void GsView::update() { update(false); }

void GsView::updateIfPending() {
    const GsDoor door;
    if (m_waiting.mainWalk)
        updateOnDevice(nullptr);
}

std::unique_ptr<GsView> GsView::copyView(bool copyState, uint32_t modelMode) {
    auto copy = std::make_unique<GsView>(&m_viewport.clientInfo);
    // A copy of a copy is listed with the first owner, so ownership stays one level deep. The
    // owner's destructor finds the copy in that list and lets it stand alone.
    copy->m_ownerView = m_ownerView ? m_ownerView : this;
    copy->ownerView()->m_copies.push_back(copy.get());
    copy->m_hostAccess.host = m_hostAccess.host;
    if (copyState) {
        copy->m_parameters.assign(m_parameters);
        copy->m_drawnParameters.assign(m_drawnParameters);
        copy->m_viewChanged = m_viewChanged;
        copy->m_waiting.cameraTurn = m_waiting.cameraTurn;
        copy->m_style = m_style;
        copy->m_visualStyleStamp = m_visualStyleStamp;
        copy->m_background.id = m_background.id;
        copy->m_background.node = m_background.node;
        copy->m_colors = m_colors;
        copy->m_viewport.assign(m_viewport);
        copy->m_hasPixels = m_hasPixels;
        copy->m_lighting->copyFrom(*m_lighting);
        copy->m_transforms.setViewportOrigin(m_viewport.rect.value.left, m_viewport.rect.value.bottom);
        // Needs the mirror matrix of the parameters assigned above, so it can't move ahead of
        // them.
        copy->m_transforms.resetStack(copy->m_parameters.mirrorMatrix());
    }
    findShown([&](const GsViewEntry& entry) {
        // Mode 2 takes over what is shown, mode 1 only entries of the main model, and other values
        // leave the copy without models.
        if (modelMode == 2 || (modelMode == 1 && entry.model == mainModel())) {
            // Nobody tells the copy of the end of a model that it doesn't show.
            if (copy->add(entry.drawable.get(), entry.model.get()) && entry.model == mainModel())
                copy->m_mainModel = mainModel();
        }
        return false;
    });
    if (copyState)
        m_excludedLayers.forEach([&](ZxDbObjectId layer) { copy->excludeLayer(layer); });
    return copy;
}

ZxGsView* GsView::clone(bool copyState, uint32_t modelMode) {
    const GsDoor door;
    const bool interactive = m_interactive;
    // Interactivity is suspended while the copy is made and resumed afterwards. The caller owns
    // the view that is returned.
    if (interactive)
        endInteractivity();
    std::unique_ptr<GsView> copy = copyView(copyState, modelMode);
    if (interactive)
        beginInteractivity(0.0);
    return copy.release();
}

// View actions

void GsView::postViewAction(std::unique_ptr<GsViewAction> action) { m_actions.post(std::move(action)); }
void GsView::cancelViewActionsFor(const void* object) { m_actions.cancelFor(object); }

// Invalidation

void GsView::invalidate() {
    // The flag makes dirtyAreaOfView() answer with the whole viewport; the two calls below cover
    // the render types and the main walk, which are tracked separately.
    m_invalidation.whole = true;
    invalidateAll();
    setInvalid(true);
}

void GsView::invalidateRect(const ZxGsDCRect& rect) {
    // Noted before the clipping, so a rectangle outside the viewport also counts as a late change.
    m_waiting.lateChanges = m_waiting.lateChanges || m_stage >= kTelling;
    const ZxGsDCRect inside = intersection(rect, m_viewport.rect);
    if (isEmpty(inside))
        return;
    m_invalidation.rects.push_back(inside);
    addClippedDirtyRect(inside);
}

void GsView::addClippedDirtyRect(const ZxGsDCRect& rect) {
    const ZxGsDCRect inside = intersection(rect, m_viewport.rect);
    if (!isEmpty(inside))
        m_invalidation.types[ZxGsModel::kContrast].rects.push_back(inside);
}

bool GsView::isValid() const {
    // Hosts update until everything is valid, and a minimised window has nothing to show.
    if (m_device && isEmpty(m_viewport.clippedRect))
        return true;
    // What the user has broken off is due once he lets go. Until then the host would only be kept busy.
    if (m_waiting.rest)
        return GsGlobals::get().recheckUserBreak();
    // A new camera matters only where there are both a device and a draw view to show it.
    const bool hasNewCamera = m_device && m_drawView && !showsItsCamera();
    const bool hasErased = !isEmpty(m_updateRect);
    return m_invalidation.isClean() && !hasErased && !m_regenerated.any && !hasNewCamera;
}

void GsView::invalidateAll() {
    for (uint32_t type = 0; type < GsViewInvalidation::kRenderTypes; ++type)
        invalidateRenderType(type, 0);
}

void GsView::invalidateForCamera() {
    GsViewInvalidation::RenderType& main = m_invalidation.types[ZxGsModel::kMain];
    // Read before invalidateAll(), which outside bridge mode clears the changes. If the main type
    // is already invalid its state decides, otherwise whether changes are pending.
    const bool hasOnlyChanges = main.invalid ? main.state != 0 : !main.changes.empty();
    invalidateAll();
    if (hasOnlyChanges)
        main.state = 2;
}

void GsView::invalidateRenderType(uint32_t renderType, uint32_t request) {
    if (renderType >= GsViewInvalidation::kRenderTypes)
        return;
    m_waiting.lateChanges = m_waiting.lateChanges || m_stage >= kTelling;
    GsViewInvalidation::RenderType& type = m_invalidation.types[renderType];
    type.request(request);
    // The request concerns the whole type, so single rectangles and, outside bridge mode, single
    // changes add nothing to it.
    type.rects.clear();
    if (!Spanlet::global()->config()->bridgeMode)
        type.changes.clear();
}

void GsView::setInvalid(bool invalid) {
    m_waiting.mainWalk = invalid;
    if (invalid)
        m_waiting.since.touch();
}

// Keeps one record per node and model for drawing children and one for the rest. A later kDrawNode
// raises the kind of the record present; otherwise the new change is dropped as a repeat.
void GsView::addPendingChange(GsChangeRecord* change) {
    const uint32_t type = change->model->renderType();
    if (type >= GsViewInvalidation::kRenderTypes)
        return;
    auto& changes = m_invalidation.types[type].changes;
    const bool children = change->kind == GsChangeRecord::kDrawChildren;
    for (const auto& present : changes) {
        if (present->node != change->node || present->model != change->model ||
            (present->kind == GsChangeRecord::kDrawChildren) != children)
            continue;
        if (change->kind == GsChangeRecord::kDrawNode)
            present->kind = GsChangeRecord::kDrawNode;
        return;
    }
    // Inserts behind changes of equal model order: a new 2 among 1, 2, 2, 5 goes right before the
    // 5.
    const auto place = std::find_if(changes.begin(), changes.end(), [&](const auto& present) {
        return present->model->orderValue() > change->model->orderValue();
    });
    changes.insert(place, GsPtr<GsChangeRecord>(change));
}

void GsView::noteRegenerated(const GsNode& node, GsModel& model) {
    const uint32_t type = model.renderType();
    if (type >= GsViewInvalidation::kRenderTypes)
        return;
    // Keeps isValid() at false until walkToRegenerated() takes these notes over.
    m_regenerated.any = true;
    m_regenerated.progress = true;
    // A change of the node itself stays pending until its results are there; all others need the whole walk.
    if (std::ranges::none_of(m_invalidation.types[type].changes, [&](const auto& change) {
            return change->node == &node && change->model == &model && change->kind == GsChangeRecord::kDrawNode;
        }))
        m_regenerated.types[type] = true;
}

/// A walk may have been under way when the results came, so that only the next one is told to look for them.
void GsView::walkToRegenerated() {
    // The notes are cleared before they are acted on, so results that arrive later count for the
    // next round.
    const Regenerated regenerated = std::exchange(m_regenerated, {});
    for (uint32_t type = 0; type < GsViewInvalidation::kRenderTypes; ++type)
        if (regenerated.types[type]) {
            setInvalid(true);
            invalidateRenderType(type, 0);
        }
}

void GsView::dropPendingChanges(const GsNode* node, const GsModel* model) {
    const uint32_t type = model->renderType();
    if (type >= GsViewInvalidation::kRenderTypes)
        return;
    std::erase_if(m_invalidation.types[type].changes, [&](const auto& change) {
        // A record can lead to further steps; it goes as a whole if the node appears anywhere in
        // its chain.
        for (const GsChangeRecord* step = change.get(); step; step = step->next.get())
            if (step->node == node)
                return true;
        return false;
    });
}

void GsView::invalidateAllModels() {
    for (const auto& entries : m_entries)
        for (const auto& entry : entries)
            entry->model->invalidateEx(ZxGsModel::kHintAll, true);
    m_containment = {};
    // The draw view starts anew as well: it has to be told what is otherwise told once.
    m_clipPlanes.reset();
    m_styleIds = {};
}

void GsView::invalidateViewportDependentCaches() {
    // A copy leaves the caches alone, since it shares its owner's until standAlone().
    if (!m_ownerView || m_ownerView == this)
        invalidateModelCaches(ZxGsModel::kHintPerView, this);
}

void GsView::invalidateCachesWithReason(ZxGsModel::InvalidationHint hint, ZxGsView* source) {
    invalidateModelCaches(hint, source);
}

void GsView::invalidateModelCaches(ZxGsModel::InvalidationHint hint, ZxGsView* source, bool skipFirstTwo,
                                   uint32_t skippedFlags) {
    if (waits(*this, &GsView::invalidateModelCaches, hint, source, skipFirstTwo, skippedFlags))
        return;
    // Per-view invalidation with a source reaches the cached results of that view alone, and the
    // source must be a GsView. Other hints go to the nodes of the model. With skipFirstTwo the
    // caches of types 0 and 1 are kept, though the view is still invalidated for them below.
    for (size_t type = skipFirstTwo ? 2 : 0; type < m_entries.size(); ++type)
        for (const auto& entry : m_entries[type])
            if (hint == ZxGsModel::kHintPerView && source)
                entry->model->cache().invalidate(hint, static_cast<GsViewState*>(static_cast<GsView*>(source)),
                                                 skippedFlags, false);
            else
                entry->model->invalidateNodes(hint, false); // its other views lose them, too
    if (hint == ZxGsModel::kHintViewUpdate)
        setInvalid(true);
    // When the view's own caches are lost, a main type that had only changes pending keeps that
    // mark through invalidateForCamera().
    if (hint == ZxGsModel::kHintPerView && source == this)
        invalidateForCamera();
    else
        invalidateAll();
}

void GsView::dirtyAreaOfView(ZxGsDCRect& rect) const {
    if (m_invalidation.whole) {
        widen(rect, m_viewport.rect);
        return;
    }
    ZxGsDCRect dirty;
    // The parts merge into one bounding rectangle: parts from 10 to 20 and from 50 to 60 give 10
    // to 60, including the gap. The caller's rectangle is widened, not replaced.
    for (const ZxGsDCRect& part : m_invalidation.rects)
        widen(dirty, part);
    widen(rect, intersection(dirty, m_viewport.rect));
}

void GsView::dirtyAreaOfRenderType(uint32_t renderType, ZxGsDCRect& rect) const {
    // A type without entries adds nothing, even if it is invalid. The index isn't checked here and
    // must be below kRenderTypes.
    if (m_entries[renderType].empty())
        return;
    const GsViewInvalidation::RenderType& type = m_invalidation.types[renderType];
    if (type.invalid) {
        widen(rect, m_viewport.rect);
        return;
    }
    ZxGsDCRect dirty;
    for (const ZxGsDCRect& part : type.rects)
        widen(dirty, part);
    widen(rect, intersection(dirty, m_viewport.rect));
}
