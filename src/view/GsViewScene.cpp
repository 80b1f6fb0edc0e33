// A view's walk over the scenes of its models.

#include "common/GsClipSet.h"
#include "common/GsDoor.h"
#include "common/GsGlobals.h"
#include "common/GsMatrixHelpers.h"
#include "drawthread/GsDrawThread.h"
#include "host/PerfLog.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbHostApplicationServices.h"
#include "host/ZxGePlane.h"
#include "model/GsModel.h"
#include "model/GsStdNode.h"
#include "model/GsViewBounds.h"
#include "model/attributes/GsVisualStyleNode.h"
#include "model/regeneration/GsRegenPacket.h"
#include "older/KW_Transform_And_Clip.h"
#include "scene/GsChangePacketCollector.h"
#include "scene/GsNode.h"
#include "scene/GsTraversalRequest.h"
#include "scene/GsViewModelEntry.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"
#include "scene/state/GsViewLighting.h"
#include "view/GsCameraDependentRecord.h"
#include "view/GsCameraDependentTransformDrawWalker.h"
#include "view/GsDevice.h"
#include "view/GsRenderer.h"
#include "view/GsView.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

/// Order values that the host gives to models without a place of their own.
constexpr uint32_t kNoOrder = 0xFFFFFFFF;
// Like kNoOrder, this value counts as no place of its own, so pushDrawState leaves the lighting
// alone for a model that carries it, unless its render type asks for the fixed lighting.
constexpr uint32_t kMainOrder = 0x7FFFFF7F;
// isInSpecialOrdering looks for this value on models of type kDirect. To pushDrawState it is an
// order value like any other, so such a model gets the fixed lighting.
constexpr uint32_t kSpecialOrder = 0x7FFFFF8C;

bool differ(double a, double b) { return std::abs(a - b) >= 1e-5; }

} // namespace

// Reasons 0 and 4 let the walk go on, and reason 5 stops it only while the instance at resumeDepth
// still carries resumeKey. Once that no longer holds, the reason is cleared, so asking changes the
// state of the walk.
bool GsView::shouldStopDrawing() {
    switch (m_walk.abortReason) {
    case 0:
    case 4:
        return false;
    case 5: {
        const auto& stack = m_traits->instances();
        // The depth is compared first because the stack may be shorter than it was when
        // resumeDepth was noted.
        if (m_walk.resumeDepth < stack.size() && stack[m_walk.resumeDepth].key == m_walk.resumeKey)
            return true;
        m_walk.abortReason = 0;
        return false;
    }
    default:
        return true;
    }
}

// Sets the model and its adapters together, so that the adapters of one model aren't used for the
// next. An inactive pair counts as none, and a null model clears both.
void GsView::enterModel(GsModel* model) {
    m_walk.model = model;
    const ViewWorldDrawPair* pair = model ? model->findViewEntry(*this) : nullptr;
    m_walk.adapters = pair && pair->active ? pair : nullptr;
}

// Walks the entries in their order and leaves out the rest after the first one that was aborted.
bool GsView::traverseMain(uint32_t renderType) {
    bool aborted = false;
    for (size_t i = 0; i < m_entries[renderType].size() && !aborted; ++i)
        aborted = walkEntry(renderType, *m_entries[renderType][i]);
    // These refer to the entry walked last, and what runs between two passes must not take it for
    // the current one.
    m_walk.entry = nullptr;
    m_walk.adapters = nullptr;
    m_walk.walkingMainRoot = false;
    return aborted;
}

/// Answers whether the walk was aborted.
bool GsView::walkEntry(uint32_t renderType, GsViewEntry& entry) {
    // The order matters here: the early exits for the main root and for sprites come before the
    // draw state is pushed, so they have nothing to pop. From pushDrawState on, each path runs
    // through popDrawState.
    GsModel* model = entry.model.get();
    const GsPtr<GsNode> node = entry.node; // the entity may be erased while it draws
    m_walk.entry = &entry;
    enterModel(model);
    m_walk.mode = 0;
    m_walk.transformKinds.clear();
    // The main root is the held node of the main model itself. A different model of type kMain is
    // walked without the shortcuts below.
    m_walk.walkingMainRoot =
        renderType == ZxGsModel::kMain && model == mainModel() && node && node->hasFlag(GsNodeFlag::kHeldById);
    if (m_walk.walkingMainRoot) {
        const bool jobs = m_jobsInFlight > 0;
        // Without a waiting or forced walk the main root isn't drawn again. If just the camera or
        // the viewport has changed, replaying the recorded camera-dependent parts is enough. False
        // means that nothing was aborted, so traverseMain goes on to the next entry.
        if (!forceWalk && !m_waiting.mainWalk) {
            if (m_viewChanged || m_viewportChanged)
                replayCameraDependentDrawStates();
            return false;
        }
        m_walk.mode |= GsViewWalk::kMainRoot;
        // openCameraDependentRecord records nothing unless this is set.
        m_walk.mainWalkRunning = true;
        refreshViewingTolerance();
        // The logged reason packs four flags into one number: 1 for a forced walk, 2 for a waiting
        // one, 4 for a changed view, 8 for jobs in flight. A waiting walk after a view change
        // gives ((1 + 0) * 2 + 1) * 2 + 0 = 6.
        if (m_drawView && m_device && m_device->kind() != GsDevice::kOffscreen)
            PerfLog_WriteWqsMainThreadParameteredEvent(
                "%s, reason: %d", "TraverseMain",
                ((int(m_viewChanged) + 2 * int(jobs)) * 2 + int(m_waiting.mainWalk)) * 2 + int(forceWalk));
    }
    if (renderType == ZxGsModel::kSprite) {
        // A sprite's transform goes to the draw thread as a matrix of its own. That is why
        // pushDrawState leaves it off the stack for sprites; otherwise it would count twice.
        if (GsDrawThread* thread = GsGlobals::get().drawThread; thread && m_drawView)
            thread->updateSpriteSubWorldTransform(m_drawView, model, model->transform());
        // If the content is older than the last walk, the new matrix is all the sprite needed.
        // With a walked stamp of 40, content stamped 35 is skipped and content stamped 41 is
        // walked.
        const bool isOnlyDragged = !m_waiting.mainWalk && !m_viewChanged && !m_viewportChanged &&
                                   !m_invalidation.types[renderType].hasLostContent &&
                                   model->contentStamp() < entry.walkedStamp;
        if (isOnlyDragged)
            return false;
    }
    // Taken before the drawing, so that content changed while it is being drawn has a later stamp
    // and isn't mistaken for shown.
    entry.walkedStamp = GsChangeCounter::next();
    model->noteShown(entry.walkedStamp);
    useDatabaseOf(model);
    m_traits->beginInstanceStack(entry.root->root(), nullptr);
    pushDrawState(model);
    if (node)
        m_renderer->traverse([&](GsView& view) { node->draw(view); });
    m_walk.mainWalkRunning = false;
    const bool aborted = shouldStopDrawing();
    popDrawState(model);
    m_walk.mode &= ~GsViewWalk::kMainRoot;
    // A record that no popTransform has closed is incomplete and is dropped; otherwise it would
    // keep the next entry from opening its own.
    m_pendingCameraDependent.reset();
    if (m_walk.walkingMainRoot && (m_viewChanged || m_viewportChanged) && m_invalidation.types[renderType].state != 0)
        replayCameraDependentDrawStates(); // of what the walk has passed over
    return aborted;
}

void GsView::traverseForHost(GsTraversalRequest& request, GsSceneModel& model) {
    // The cast turns a negative type into a huge number, so one comparison guards both ends of the
    // array.
    if (uint32_t(model.renderType()) >= GsViewInvalidation::kRenderTypes)
        return;
    const auto& entries = m_entries[model.renderType()];
    const auto entry = std::ranges::find_if(entries, [&](const auto& e) { return e->model.get() == &model; });
    // The access is asked for last, after all other reasons to give up, so that each successful
    // beginHostAccess is matched by the endHostAccess below.
    if (entry == entries.end() || isDrawing() || !beginHostAccess())
        return;
    const GsPtr<GsNode> node = (*entry)->node;
    // Kept so that the host's walk leaves m_walk.model as it was. The adapters are not brought
    // back but cleared.
    GsModel* const former = toGsModel(m_walk.model);
    enterModel(toGsModel(&model));
    useDatabaseOf(toGsModel(&model));
    pushDrawState(toGsModel(&model));
    if (node)
        node->traverse(request, 0);
    popDrawState(toGsModel(&model));
    enterModel(former);
    m_walk.adapters = nullptr;
    endHostAccess();
}

/// How fine the main model's curves have to be follows from the size of the drawing.
void GsView::refreshViewingTolerance() {
    // Nothing is computed until the main model's views have been invalidated, because updating the
    // extents has to ask the entities.
    if (!mainModel()->viewsInvalidated() || !mainModel()->database() || !mainModel()->canOpenDrawables())
        return;
    // Cleared before the host is called, so that an invalidation raised during the extents update
    // is kept for the next walk.
    mainModel()->clearViewsInvalidated();
    const ZxDbHostApplicationServices* services = zxdbHostApplicationServices();
    ZxDbDatabase* database = services ? services->workingDatabase() : nullptr;
    double diagonal = 0;
    double resolution = 0.5;
    if (database) {
        GsDoor::callHost([&] { database->updateExtents(); }); // asks its entities
        diagonal = (database->extMax() - database->extMin()).length() * 5e-5;
        // The lower bound keeps the division below away from zero.
        resolution = std::max(database->facetres(), 1e-7);
    }
    // Up to a facetres of 0.5 the divisor grows linearly, above that faster. With a diagonal of
    // 1000 units, scaled to 0.05, a facetres of 0.5 gives 0.05 / 1 = 0.05, and a facetres of 2
    // gives 0.05 / 4^1.75, about 0.0044. Without a database the tolerance is 0.
    double divisor = 2 * resolution;
    if (divisor > 1)
        divisor = std::pow(divisor, 1.75);
    const double tolerance = diagonal / divisor;
    // Without this exit each refresh would invalidate the main model, even for the same tolerance.
    if (tolerance == m_viewingTolerance)
        return;
    m_viewingTolerance = tolerance;
    mainModel()->invalidateImpl(ZxGsModel::kHintTolerance, false);
}

namespace {
/// What lies above a change that is drawn alone stays as it is meanwhile, whatever the host invalidates.
class HeldPath {
public:
    // Climbs from the instance to the root and marks the standard nodes on the way. A node that is
    // already drawing is left out, since whoever marked it has to end it. A null instance holds
    // nothing.
    explicit HeldPath(const GsNodeInstance* instance) {
        for (; instance; instance = instance->parent())
            if (GsNode* node = instance->node();
                node && node->isKindOf(GsDrawableType::StdNode) && !node->hasFlag2(GsNodeFlag2::kDrawing)) {
                node->setFlag2(GsNodeFlag2::kDrawing);
                m_nodes.emplace_back(static_cast<GsStdNode*>(node));
            }
    }
    ~HeldPath() {
        for (const GsPtr<GsStdNode>& node : m_nodes)
            node->endDrawing();
    }
    // A copy would end the drawing of the same nodes a second time.
    HeldPath(const HeldPath&) = delete;

private:
    // Counted references, because a node may be erased by the host while what lies below it draws.
    std::vector<GsPtr<GsStdNode>> m_nodes;
};
} // namespace

// Draws the recorded changes one by one instead of walking whole models, each below the instance
// of its parent. Afterwards it strikes off what is done and widens the accumulated rectangle by
// the area touched. The result tells whether the drawing was aborted.
bool GsView::traversePath(uint32_t renderType, ZxGsDCRect& accumulated) {
    GsViewInvalidation::RenderType& type = m_invalidation.types[renderType];
    // A copy, because drawing may add to or remove from the list. The references keep the records
    // alive until the loop is through.
    const std::vector<GsPtr<GsChangeRecord>> changes = type.changes;
    // Kept with its stamp and put back at the end, as the box is cleared for the length of this
    // walk.
    const GsStamped<GsBounds> clipBox = m_parameters.deviceClipBox;
    m_parameters.deviceClipBox.value.clear();

    GsModel* current = nullptr;
    bool aborted = false;
    GsBounds box;
    bool isMeasured = !changes.empty(); // what draws for single views has no bounds that say all
    for (const GsPtr<GsChangeRecord>& change : changes) {
        if (aborted)
            break;
        // Neighbouring changes of the same model share one draw state. Models in the order A, A, B
        // push twice, in the order A, B, A three times. The state of the last model is popped
        // after the loop.
        if (change->model != current) {
            if (current)
                popDrawState(current);
            current = toGsModel(change->model);
            enterModel(current);
            useDatabaseOf(current);
            pushDrawState(current);
        }
        // The walk starts at the parent's instance, at the place of the changed child.
        GsNodeInstance* parent = nullptr;
        GsNodeInstance* before = nullptr;
        // A parent of another kind has no instance to look up here; the stack then begins without
        // one.
        if (change->parent && change->parent->isKindOf(GsDrawableType::StdNode))
            parent = change->parent->findInstance(*this);
        if (parent)
            before = parent->childBefore(*change->node);
        m_traits->beginInstanceStack(parent, change->parent, before);
        setCurrentDrawable(change->parent);

        GsNode* node = change->node;
        m_walk.walkingMainRoot =
            renderType == ZxGsModel::kMain && current == mainModel() && node->hasFlag(GsNodeFlag::kHeldById);
        if (m_walk.walkingMainRoot)
            m_walk.mode |= GsViewWalk::kMainRoot;
        // Set anew for each change, since one list can hold the main root and nodes that aren't
        // it.
        m_walk.mainWalkRunning = m_walk.walkingMainRoot;
        {
            // The block ends the hold right after the drawing, before the changes are sorted out
            // below.
            const HeldPath above(parent);
            m_renderer->traverse([&](GsView& view) { node->drawPath(view, *change); });
        }
        m_walk.mainWalkRunning = false;
        m_pendingCameraDependent.reset();
        m_walk.mode &= ~GsViewWalk::kMainRoot;
        aborted = shouldStopDrawing();
    }
    // A change whose node is still not valid stays in the list for a later walk, for instance
    // after an abort. One that was merely redrawn goes without adding its bounds.
    std::erase_if(type.changes, [&](const GsPtr<GsChangeRecord>& change) {
        if (!change->node->isValid())
            return false;
        if (change->detail == GsChangeRecord::kRedrawn)
            return true;
        change->node->addBounds(box);
        isMeasured = isMeasured && change->node->needsViewportDraw();
        return true;
    });
    if (current)
        popDrawState(current);
    // After an abort it isn't known how much was drawn, so the whole view counts as touched. The
    // same goes for an empty list of changes.
    widen(accumulated, isMeasured && !aborted ? projectBoundsToView(*this, box) : wholeView());

    setCurrentDrawable(nullptr); // the last one goes when it likes
    m_walk.walkingMainRoot = false;
    m_walk.adapters = nullptr;
    m_parameters.deviceClipBox = clipBox;
    // The transforms have worked with the cleared clip box and must not keep a projection derived
    // from it.
    m_transforms.markProjectionDirty();
    return aborted;
}

// Brings the shared state of the walks to a known start: one base rendition, no draw states, a
// fresh transform stack and default attributes. It has to run before the entries are walked. The
// camera is settled before the transforms, which are computed from it.
void GsView::setupPass(uint32_t renderType) {
    if (ZxGsHostViewport* host = m_viewport.clientInfo.hostViewport)
        GsDoor::callHost([=] { host->passBegin(0x10100005); });
    refreshViewport();

    GsRendition rendition = m_renderer->device().shadingState.rendition;
    const ZxGsDCRect whole = wholeView();
    rendition.setExtent({whole.left, whole.right, whole.bottom, whole.top});
    if (m_device) {
        rendition.setValuePairA({m_device->logicalColor(7), 7});
        rendition.setValuePairB({m_device->backgroundColor(), 0});
    }
    // This base entry stays below all that the models push. pushDrawState copies from it, and
    // testBoundsParallel gives up without it.
    m_walk.renditions.assign(1, rendition);
    m_walk.forcedWalks.clear();
    m_walk.forcedWalk = false;
    m_drawStates.clear();

    GsViewCamera& camera = m_parameters.camera;
    // With the eye on the target there is no viewing direction. The eye is moved one unit along Z,
    // and the matrices are computed again before anything uses them.
    if (camera.distance() == 0) {
        camera.position.value = camera.target.value - ZxGeVector3d::kZAxis;
        camera.position.stamp = GsChangeCounter::next();
        camera.refresh();
        m_parameters.updateMatrices(false);
        m_parameters.updateStamp();
    }
    if (renderType == ZxGsModel::kMain && m_device) {
        syncClippingPlanes();
        m_parameters.updateStamp(); // what is drawn from here on is up to date
    }

    m_lighting->rebuildLightSet();
    m_lighting->applyLightingKind();
    // The mirroring lies at the bottom, so every transform pushed later contains it. replay has to
    // add it to its recorded matrix for the same reason.
    m_transforms.resetStack(m_parameters.mirrorMatrix());
    m_transforms.update(m_parameters);

    // The defaults are set in a copy and written back only if they differ, so an unchanged bundle
    // isn't opened for writing.
    GsAttributeBundle& bundle = m_traits->bundle();
    GsAttributeBundle::CommonAttributes common = bundle.common();
    constexpr GsColorValue kForeground{GsColorValue::kIndexed, 7};
    common.color.value = common.byBlockColor.value = common.byLayerColor.value = kForeground;
    common.transparency.value = common.byBlockTransparency.value =
        common.byLayerTransparency.value = {GsTransparencyValue::kOpaque};
    common.lineWeight.value = {0, 0};
    common.byBlockLineWeight.value = common.byLayerLineWeight.value = {GsLineWeightValue::kDefault, 0};
    if (!(common == bundle.common()))
        bundle.editCommon() = common;
    m_walk.sceneGaps = {}; // the models of each type have an order of their own
}

// The corners are inclusive. A rectangle from 100 to 899 across and 50 to 649 up becomes 0 to 799
// and 0 to 599.
ZxGsDCRect GsView::wholeView() const {
    const ZxGsDCRect& rect = m_viewport.rect;
    return moved(rect, -rect.left, -rect.bottom);
}

/// The camera's device window is the view's own rectangle; its place in the device is the transforms' origin.
void GsView::refreshViewport() {
    // An empty rectangle leaves the camera with its former corners, since no projection can be
    // made from it.
    const ZxGsDCRect& rect = m_viewport.rect;
    if (isEmpty(rect))
        return;
    // The corners are upper left and lower right, and the added 1 takes in the last pixel. For a
    // view of 800 by 600 pixels they are (0, 600) and (800, 0).
    m_parameters.camera.setViewportCorners({0, double(rect.top) - rect.bottom + 1},
                                           {double(rect.right) - rect.left + 1, 0});
    m_parameters.updateStamp();
}

// Front and back clipping

void GsView::syncClippingPlanes() {
    // Updates the clip box that testBoundsParallel reads, then the planes of the draw thread. The
    // thread hears of them only when they have changed.
    const GsViewCamera& camera = m_parameters.camera;
    const ZxGsDCRect& rect = m_viewport.rect;
    if (!isEmpty(rect))
        m_parameters.setDeviceClipBox({0, 0, rect.right - rect.left + 1, rect.top - rect.bottom + 1},
                                      camera.deviceMatrix().value, -m_parameters.frontClipDistance,
                                      -m_parameters.backClipDistance);
    std::vector<ClipPlane> planes;
    // Both distances count from the target towards the eye, and the normals point away from the
    // space between the planes. With the target at the origin, the eye on the positive Z axis, a
    // front distance of 3 and a back distance of -2, the planes lie at z = 3 facing up and at z =
    // -2 facing down.
    const ZxGeVector3d towardsEye = (position() - target()).normal();
    if (m_parameters.frontClipOn)
        planes.push_back({target() + towardsEye * m_parameters.frontClipDistance, towardsEye});
    if (m_parameters.backClipOn)
        planes.push_back({target() + towardsEye * m_parameters.backClipDistance, -towardsEye});
    const auto isSame = [](const ClipPlane& a, const ClipPlane& b) {
        const ZxGeVector3d moved = a.point - b.point;
        return !differ(moved.x, 0) && !differ(moved.y, 0) && !differ(moved.z, 0) && a.normal.isEqualTo(b.normal);
    };
    // Before the first call there is no list at all, which is not the same as an empty one, so the
    // first result counts as a change even without planes.
    if (m_clipPlanes && std::ranges::equal(planes, *m_clipPlanes, isSame))
        return;
    m_clipPlanes = planes;
    GsDrawThread* thread = GsGlobals::get().drawThread;
    if (!thread || !m_drawView)
        return;
    GsClipSet set;
    set.enabled = true;
    for (const ClipPlane& plane : planes)
        set.entities.push_back(std::make_unique<ZxGePlane>(plane.point, plane.normal));
    thread->setGlobalClippingPlanes(m_drawView, set);
}

// Answers 0 for bounds wholly inside, 1 for outside, and 2 if they are cut or can't be judged.
int GsView::testBounds(const GsBounds& bounds) {
    return isPerspective() ? testBoundsPerspective(bounds) : testBoundsParallel(bounds);
}

int GsView::testBoundsParallel(const GsBounds& bounds) {
    if (bounds.isEmpty())
        return 2;
    const GsBounds& volume = m_parameters.deviceClipBox.value;
    if (m_walk.renditions.empty() || volume.isEmpty())
        return 1;
    const GsBounds box = transformBoxByMatrix(bounds, copyKvMatrixToGeMatrix(m_transforms.topToDevice(m_parameters)));
    bool inside = box.min[0] >= volume.min[0] && box.max[0] <= volume.max[0] && box.min[1] >= volume.min[1] &&
                  box.max[1] <= volume.max[1];
    bool outside = box.max[0] < volume.min[0] || box.min[0] > volume.max[0] || box.max[1] < volume.min[1] ||
                   box.min[1] > volume.max[1];
    // While a model with its view flag set is walked, the depths don't count, and only the
    // position across the window decides.
    if (!m_walk.forcedWalk) {
        // The box of the clip depths runs from the front to the back; which is the lower end depends on the device.
        const double front =
            copyKvMatrixToGeMatrix(m_parameters.camera.deviceMatrix().value)(2, 2) >= 0 ? volume.min[2] : volume.max[2];
        // If the device's z grows away from the eye, a volume from -5 to 8 has its front at -5 and
        // its back at 8. If it falls, the two change places and the comparisons below turn round.
        const double back = front == volume.min[2] ? volume.max[2] : volume.min[2];
        const bool growing = back >= front;
        // Each depth limit counts only while its clipping is on. With the front at -5 and z
        // growing, a box from -7 to -6 is outside, and one from -6 to 2 is no longer inside but
        // cut.
        if (m_parameters.frontClipOn) {
            inside = inside && (growing ? box.min[2] >= front : box.max[2] <= front);
            outside = outside || (growing ? box.max[2] < front : box.min[2] > front);
        }
        if (m_parameters.backClipOn) {
            inside = inside && (growing ? box.max[2] <= back : box.min[2] >= back);
            outside = outside || (growing ? box.min[2] > back : box.max[2] < back);
        }
    }
    return outside ? 1 : inside ? 0 : 2;
}

int GsView::testBoundsPerspective(const GsBounds& bounds) {
    if (bounds.isEmpty() || isEmpty(m_viewport.rect))
        return 2;
    KV_Point_D corners[8];
    // The three bits of the number choose between minimum and maximum for x, y and z. Corner 5,
    // binary 101, has the greatest x, the least y and the greatest z.
    for (int corner = 0; corner < 8; ++corner)
        corners[corner] = {(corner & 1 ? bounds.max : bounds.min)[0], (corner & 2 ? bounds.max : bounds.min)[1],
                           (corner & 4 ? bounds.max : bounds.min)[2]};
    const ZxGsDCRect& rect = m_viewport.rect;
    // The window has limits for x and y only; the clip distances play no part here. Eight corners
    // inside give 0, none gives 1, and three, say, give 2.
    const int inside = KW_Transform_And_Clip(m_transforms.topToDevice(m_parameters), 8, corners,
                                             {0, rect.right - rect.left + 1, 0, rect.top - rect.bottom + 1});
    return inside == 8 ? 0 : inside == 0 ? 1 : 2;
}

// The draw state of a model

void GsView::pushDrawState(GsModel* model) {
    // Each call adds a state, even if the model changes nothing, so that pushes and pops stay
    // paired. The state notes which stacks were touched, and popDrawState undoes just those.
    DrawState& state = m_drawStates.emplace_back();
    // View mode 2 takes over the rendition below as it is. In the other modes the model gets a
    // copy, which writes depth for mode 1 and not otherwise.
    if (model->viewMode() != 2 && !m_walk.renditions.empty()) {
        GsRendition rendition = m_walk.renditions.back();
        rendition.setWriteDepthBuffer(model->viewMode() == 1);
        m_walk.renditions.push_back(rendition);
        state.rendition = true;
    }
    // A model that has come back to its old place pushes, too: what it shows still stands where it was moved to.
    if (model->renderType() != ZxGsModel::kSprite && model->transformStamp() != 0) {
        const KV_Matrix matrix = toKvMatrix(model->transform());
        pushTransform(matrix);
        m_traits->bundle().restoreSavedTransform(matrix, model->transformStamp());
        state.transform = true;
    }
    // The former value is stacked, as a model may be entered while the flag is already set.
    if (model->viewFlag()) {
        m_walk.forcedWalks.push_back(m_walk.forcedWalk);
        m_walk.forcedWalk = true;
        state.forcedWalk = true;
    }
    // A style of the model's own comes first. Otherwise the style node is applied on top of the
    // style in effect, and for that it has to be valid.
    std::optional<GsVisualStyle> style;
    if (model->hasVisualStyle()) {
        style = model->ownVisualStyle();
    } else if (GsNode* node = model->visualStyleNode()) {
        if (!node->isValid())
            node->regenerate(*this);
        const GsAttributeBundle::UncommonAttributes& views = m_traits->bundle().uncommon();
        GsVisualStyle below;
        below.GsVisualStyleProps::assign(views.style());
        below.ex.assign(views.extendedStyle());
        style = static_cast<GsVisualStyleNode*>(node)->on(below);
    }
    if (style) {
        GsAttributeBundle::UncommonAttributes& attributes = m_traits->bundle().uncommonAttributesForWrite();
        state.style = true;
        // Saved before the slot is overwritten below; popDrawState could not find the former style
        // again.
        state.overrideStyle = attributes.overrideStyle;
        state.usedOverrideStyle = attributes.useOverrideStyle;
        // Here the model's own style merely decides that an override is made. The values come from
        // the style in effect, with property 26 set to 0.4, and so does the stamp.
        if (model->renderType() == ZxGsModel::kContrast) { // the view's own look, but faint
            GsVisualStyleProps faint = attributes.style();
            faint.setProp26Value(0.4);
            updateVisualStyleSlot(attributes.overrideStyle, faint, attributes.style().stamp);
        } else {
            updateVisualStyleSlot(attributes.overrideStyle, *style, style->stamp());
        }
        attributes.useOverrideStyle = true;
        if (GsDrawThread* thread = GsGlobals::get().drawThread; thread && m_drawView && model == mainModel()) {
            thread->setVisualStyle(m_drawView, *style, style->ex);
            reevaluateTransparency();
        }
    }
    // The stamp is raised but not lowered, so a newer style further down isn't made to look old.
    if (const uint64_t stamp = model->visualStyleStamp(); stamp > m_traits->bundle().uncommon().style().stamp)
        m_traits->bundle().uncommonAttributesForWrite().style().stamp = stamp;
    const bool ownPlace = model->orderValue() != kNoOrder && model->orderValue() != kMainOrder;
    if (ownPlace || model->renderType() == ZxGsModel::kHighlight || model->renderType() == ZxGsModel::kContrast) {
        // Always the same for such a model: what it shows needn't be made anew.
        m_lighting->pushKind(GsViewLighting::kNoDevice);
        // The exchange puts in the fixed switch and hands back the former one for popDrawState.
        state.lighting =
            std::exchange(m_traits->bundle().uncommonAttributesForWrite().lightSwitch, {GsViewLighting::kNoDevice, 0});
    }
}

void GsView::popDrawState(GsModel*) {
    // The list can be empty because setupPass clears it; there is nothing to undo then.
    if (m_drawStates.empty())
        return;
    const DrawState state = std::move(m_drawStates.back());
    m_drawStates.pop_back();
    // Undone in the reverse order of pushDrawState. The recorded state says all that is needed, so
    // the model isn't asked again and may have changed in the meantime.
    if (state.lighting) {
        m_lighting->popKind();
        m_traits->bundle().uncommonAttributesForWrite().lightSwitch = *state.lighting;
    }
    if (state.style) {
        GsAttributeBundle::UncommonAttributes& attributes = m_traits->bundle().uncommonAttributesForWrite();
        attributes.overrideStyle = state.overrideStyle;
        attributes.useOverrideStyle = state.usedOverrideStyle;
    }
    if (state.forcedWalk) {
        m_walk.forcedWalk = m_walk.forcedWalks.back();
        m_walk.forcedWalks.pop_back();
    }
    if (state.transform)
        popTransform();
    if (state.rendition)
        m_walk.renditions.pop_back();
}

void GsView::setCurrentDrawable(GsDrawable* drawable) {
    TraitsStateRecord& record = m_traits->top();
    record.currentDrawable = drawable;
    record.currentDrawableMode = 2;
}

bool GsView::isInSpecialOrdering() const {
    return m_walk.model && m_walk.model->renderType() == ZxGsModel::kDirect &&
           m_walk.model->orderValue() == kSpecialOrder;
}

// Transforms on the way

void GsView::openCameraDependentRecord(GsDrawable* drawable) {
    // Records are made during the main walk, and just one at a time: a camera-dependent transform
    // inside another belongs to the outer record. The callers open it before they push, so
    // transform and depth are those outside the new transform.
    if (!m_walk.mainWalkRunning || m_pendingCameraDependent || !drawable || m_traits->instances().empty())
        return;
    m_pendingCameraDependent = std::make_unique<GsCameraDependentRecord>();
    GsCameraDependentRecord& record = *m_pendingCameraDependent;
    record.drawable = drawable;
    record.node = m_traits->top().currentDrawable;
    record.traits = m_traits->top();
    record.traits.instanceMap = nullptr; // of that pass
    record.instance = m_traits->instances().back();
    record.instance.lastChild = nullptr; // it may be gone by then
    record.instance.instance->set(GsNodeInstance::kInViewList);
    record.transform = m_transforms.refreshStackProduct(m_parameters);
    // The depth before the push tells popTransform when the record is complete. Opened at depth 3,
    // it stays open while nested transforms go from 5 to 4, and is filed when the stack is back at
    // 3.
    record.depth = m_transforms.depth();
    if (!m_walk.clipSets.empty())
        record.clipSets.push_back(m_walk.clipSets.back());
}

// Has to be paired with popTransform, which restores both the saved traits and the stack.
void GsView::pushTransform(const KV_Matrix& matrix, GsDrawable* cameraDependent) {
    openCameraDependentRecord(cameraDependent);
    m_traits->saveTransform();
    m_transforms.enter(multiplyKvMatrix(matrix, m_transforms.top()), m_parameters);
}

// The matrix stays the same here, but the drawable gets a level of its own on the stack, whose end
// closes its record.
void GsView::pushCameraDependentTransform(GsDrawable* drawable) {
    openCameraDependentRecord(drawable);
    m_traits->saveTransform();
    m_transforms.push(KV_Matrix(m_transforms.top()));
    m_transforms.pushTop();
}

void GsView::popTransform() {
    m_traits->restoreTransform();
    m_transforms.leave();
    // Filed under its instance, so that removeCameraDependentRecord can drop all records of an
    // instance at once.
    if (m_pendingCameraDependent && m_transforms.depth() <= m_pendingCameraDependent->depth)
        m_cameraDependent[m_pendingCameraDependent->instance.instance].push_back(std::move(m_pendingCameraDependent));
}

// Goes through the records that earlier walks have filed, so the camera-dependent parts follow the
// view without a walk over the whole model.
void GsView::replayCameraDependentDrawStates() {
    for (const auto& [instance, records] : m_cameraDependent)
        for (const auto& record : records)
            replay(*record);
}

// Sets up the traits, transform and clip sets as they were when the record was opened, lets a
// walker draw the node, and then takes everything back in reverse.
void GsView::replay(GsCameraDependentRecord& record) {
    if (!record.node)
        return;
    const GsRendition rendition = m_walk.renditions.empty() ? GsRendition() : m_walk.renditions.back();
    m_traits->push(rendition);
    // The recorded traits come from an earlier pass. They take over the rendition of the present
    // one before they replace the top entry; otherwise the node would be drawn with outdated
    // settings.
    record.traits.rendition = m_traits->top().rendition;
    m_traits->top() = record.traits;
    setCurrentDrawable(record.node);
    // Replaces the whole instance stack, which is cleared at the end. A replay must therefore not
    // run while a walk still needs its stack.
    m_traits->instances().assign(1, record.instance);
    // The record holds the transform without the mirroring that everything on the stack has.
    m_transforms.enter(multiplyKvMatrix(record.transform, m_parameters.mirrorMatrix()), m_parameters);
    // Swapped in and back out, so that both the walk and the record keep their own sets and the
    // record can be replayed again.
    m_walk.clipSets.swap(record.clipSets);
    GsCameraDependentTransformDrawWalker walker(*this, record);
    record.node->accept(walker);
    m_walk.clipSets.swap(record.clipSets);
    m_transforms.leave();
    m_traits->instances().clear();
    GsRendition restored = rendition;
    m_traits->pop(restored);
}

// The pending record goes too; otherwise the next popTransform could file it again after the
// clearing.
void GsView::freeCameraDependentDrawStates() {
    m_cameraDependent.clear();
    m_pendingCameraDependent.reset();
}

// An instance without records is no error; nothing is erased then.
void GsView::removeCameraDependentRecord(const GsNodeInstance* instance) { m_cameraDependent.erase(instance); }

// In a parallel view a pixel has the same size everywhere. In perspective it depends on how far
// the point is from the eye, so it is measured at the point, along the camera's side direction.
double GsView::pixelSizeAt(const ZxGePoint3d& point) {
    if (!isPerspective())
        return m_transforms.pixelSize();
    return inverseProjectedLength(point, m_parameters.camera.sideDirection(), m_transforms.modelToDevice(m_parameters));
}

void GsView::computeViewDependentTransform(const ZxGePoint3d& point, ZxGePoint2d& scale) {
    scale = pixelsPerUnit(point, {position(), target(), upVector(), m_parameters.tolerance},
                          projectionMatrix() * viewingMatrix(), viewportDeviceMatrix());
}

// Looks only among the entries of the current model's render type, and answers false while no
// model is entered.
bool GsView::showsOnItsOwn(const GsNode& node) const {
    return node.isRoot() && m_walk.model &&
           std::ranges::any_of(m_entries[m_walk.model->renderType()],
                               [&](const auto& entry) { return entry->node == &node; });
}

// The same node may stand in several entries, and each of them adds its top. The pointers belong
// to the entries and are good only as long as these exist.
std::vector<GsViewModelEntry*> GsView::topsOf(const GsNode& node, uint32_t renderType) const {
    std::vector<GsViewModelEntry*> tops;
    for (const auto& entry : m_entries[renderType])
        if (entry->node == &node)
            tops.push_back(entry->root.get());
    return tops;
}
