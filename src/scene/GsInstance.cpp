/*
 * Ties what a producer shows under one owner to the render node or light that stands for it in a
 * view's world. A build hands over its result through setRenderNode or setLightInstance, and
 * attachToWorld then enters it; markStale and dropNode undo that before the next build. Geometry
 * may instead wait for a pool and share a node with others. Changes reach the world as packets,
 * and sceneOrder keeps what comes later in the scene above what came before. At the end detach
 * cuts all ties and queueRelease puts off the deletion to the next flush.
 */
#include "scene/GsInstance.h"

#include "common/GsChangeCounter.h"
#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsDrawView.h"
#include "render/scene/ARenderList.h"
#include "render/scene/GroupNode.h"
#include "render/scene/SpatialCells.h"
#include "scene/GsChangePacketCollector.h"
#include "scene/GsGeometry.h"
#include "scene/GsHighlightInstancePool.h"
#include "scene/GsInstancePool.h"
#include "scene/GsNode.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewModelEntry.h"
#include "scene/GsViewState.h"
#include "worlds/GsDrawableRenderNode.h"
#include "worlds/GsWorldTypes.h"

#include <algorithm>
#include <atomic>
#include <limits>
#include <memory>
#include <utility>
#include <vector>

using VYR::Graphics::ARenderNode;
using VYR::Objects::AutoPtr;

namespace {

constexpr uint32_t drawnWhileInteractive = 0x8; // render flag

/// Released instances that wait for the next flush. Main thread.
std::vector<std::unique_ptr<GsInstance>>& pending() {
    static std::vector<std::unique_ptr<GsInstance>> instances;
    return instances;
}
std::atomic<bool> immediateRelease{false};

} // namespace

/// The way back from render nodes. The draw thread may change what is attached to them at any time, so that the end of
/// the instance is told here and not there.
struct GsInstance::Link : VYR::Objects::ARefCounted {
    explicit Link(GsInstance* instance) : instance(instance) {}
    GsInstance* instance;
};

void setImmediateInstanceRelease(bool on) { immediateRelease = on; }
bool immediateInstanceRelease() { return immediateRelease; }
size_t pendingInstanceCount() { return pending().size(); }

void flushPendingInstances() {
    // What an instance lets go of may release others, which wait for the next flush.
    std::exchange(pending(), {}).clear();
}

// World type and state share m_flags, five bits each from bit 2 and bit 7: type 2 and state 3 give
// 8 + 384. The owner must not be null. It is set before the body runs, which resolvedOwner relies
// on.
GsInstance::GsInstance(GsInstanceProducer* producer, GsNodeInstance* owner, uint32_t worldType, uint32_t state)
    : producer(producer), owner(owner), m_flags((worldType & 0x1F) << 2 | (state & 0x1F) << 7 | kSubEntityHighlight) {
    if (const GsNode* node = owner->node()) {
        GsNodeInstance* resolved = resolvedOwner();
        if (producer && resolved && !resolved->renderNode() && resolved->node() &&
            resolved->node()->hasFlag(GsNodeFlag::kForOtherModel))
            set(kTransientSelectable);
        if (node->hasFlag(GsNodeFlag::kHasViewportDraw) && !node->hasFlag(GsNodeFlag::kBeenDrawn))
            set(kInteractionHidden);
    }
}

// All nodes of an instance share one link, which they keep alive by their reference. It may thus
// outlive the instance, but then leads to null.
void GsInstance::leadBack(ARenderNode& node) {
    if (!m_link)
        m_link = new Link(this);
    node.SetRefCountedAttachment(GsName::GsInstanceAttachment, m_link.Get());
}

void GsInstance::dropBackPointer() {
    if (m_link)
        m_link->instance = nullptr;
    // The next leadBack makes a fresh link, so nodes given up earlier stay cut off even if the
    // instance is drawn again.
    m_link = nullptr;
}

GsInstance::~GsInstance() { dropBackPointer(); }

GsNodeInstance* GsInstance::resolvedOwner() const {
    // An item of a group answers for the group around it, which is the one that has the render
    // node.
    return owner && owner->has(GsNodeInstance::kGroupItem) ? owner->parent() : owner;
}

GsViewState* GsInstance::view() const { return owner ? owner->view() : nullptr; }

uint64_t GsInstance::state() const {
    // In world type 2 the model's address tells the states apart, elsewhere the five bits given at
    // construction.
    return worldType() == 2 && owner ? reinterpret_cast<uintptr_t>(owner->model()) : m_flags >> 7 & 0x1F;
}

void GsInstance::setRenderNode(ARenderNode* node, uint32_t nodeReads) {
    if (!node)
        return;
    // A pool that still waits for this instance would otherwise draw it a second time.
    stopWaiting(); // drawn twice in one walk
    if (has(kInteractionHidden) && nodeMode() == kGeometryNode && renderNode)
        renderNode->mFlags |= drawnWhileInteractive;
    // A node that was kept to be updated in its world, but has been built anew, must not stay there.
    if (renderNode && renderNode.Get() != node && !has(kPassMapped))
        removeFromWorld();
    setNodeMode(kGeometryNode);
    if (producer) { // highlights stand where what they show does
        // Zero means that no place has been taken yet. A place once taken is kept over later
        // builds.
        if (sceneOrder == 0)
            takePlaceInScene();
        VYR::Graphics::ASpatialCell::SetOrder(*node, sceneOrder);
    }
    if (!has(kNoBackPointer))
        leadBack(*node);
    if (has(kPassMapped)) {
        // What a pass draws several times goes into one group.
        if (!renderNode) {
            // The group is what enters the world, but its children lead back as well, whichever of
            // them is found.
            const AutoPtr<VYR::Graphics::GroupNode> group = new VYR::Graphics::GroupNode();
            leadBack(*group);
            renderNode = group.Get();
        }
        static_cast<VYR::Graphics::GroupNode*>(renderNode.Get())->AddChild(node);
    } else {
        renderNode = node;
    }
    // A group depends on all that its children have read, so the bits add up; a single node
    // replaces them.
    reads = has(kPassMapped) ? reads | nodeReads : nodeReads;
    clipSignature = view()->walk().clipSignature();
}

GsInstance* GsInstance::nextInScene() const {
    GsInstance* leaf = nextLeaf ? nextLeaf : owner->leafAfter();
    // Leaves without a place haven't been built yet and can't serve as a bound.
    while (leaf && leaf->sceneOrder == 0)
        leaf = leaf->nextLeaf ? leaf->nextLeaf : leaf->owner->leafAfter();
    return leaf;
}

constexpr double kSceneGap = 1 << 20; // room for what is entered between two later

/// What comes later in the scene covers what lies in the same place, in whatever order nodes are built and changed.
void GsInstance::takePlaceInScene() {
    constexpr double kEnd = std::numeric_limits<double>::infinity();
    const GsInstance* before = this;
    // The nearest leaf before this one that has a place; null if this is the first.
    do
        before = before->prevLeaf ? before->prevLeaf : before->owner->leafBefore();
    while (before && before->sceneOrder == 0);
    // Each gap holds the order of an instance and that of the next one in the scene. In a walk
    // that builds one after another, the predecessor is mostly the one placed last, and the search
    // for the follower is saved.
    auto& gaps = view()->walk().sceneGaps;
    auto known = before ? std::ranges::find(gaps, before->sceneOrder, &GsViewWalk::SceneGap::order) : gaps.end();
    if (known == gaps.end()) {
        const GsInstance* after = nextInScene();
        const double start = before ? before->sceneOrder : -kEnd, end = after ? after->sceneOrder : kEnd;
        // Nothing with a place lies between the two neighbours, so a remembered order in between
        // can't be right any more.
        for (GsViewWalk::SceneGap& gap : gaps)
            if (gap.order > start && gap.order < end)
                gap = {}; // behind an instance that is gone
        // The gap at the end is the one used longest ago, as each use moves its gap to the front.
        known = gaps.end() - 1;
        *known = {0, end};
    }
    std::rotate(gaps.begin(), known, known + 1);
    GsViewWalk::SceneGap& gap = gaps.front();
    // The first instance of an empty scene counts from 0 and gets 1048576. One put before it
    // counts from 1048576 - 2097152 = -1048576 and gets -1048575, which leaves room on both sides.
    const double from = before ? before->sceneOrder : gap.next == kEnd ? 0 : gap.next - 2 * kSceneGap;
    if (gap.next - from < 1) {
        const double next = makeRoomAfter(from);
        gaps = {}; // their ends may have moved
        gap.next = next;
    }
    // At the end of the scene the step is 1048576. Between 1048576 and 2097152 it is 1, with 128
    // left it is 0.5: small steps keep the room for those that follow in the same walk.
    sceneOrder = from + (gap.next == kEnd ? kSceneGap : std::min(1.0, (gap.next - from) / 256));
    // The gap now begins at this instance, so the next one to be built finds it by its
    // predecessor.
    gap.order = sceneOrder;
    if (before && before->has(kPooled))
        GsInstancePool::of(before->renderNode.Get())->changed(*view());
}

/// Spreads the next few that stand too close to each other, and answers the first one's new place.
double GsInstance::makeRoomAfter(double order) {
    constexpr double kSpread = 16;
    std::vector<GsInstance*> close;
    GsInstance* next = nextInScene();
    // With order 100 and followers at 100.5, 101 and 200 the first two are taken, as 0.5 < 32 and
    // 1 < 48; the third is not, as 100 is not below 64. The two move to about 133.3 and 166.7. The
    // bound grows with the count, so each part comes out wider than 16. All are gathered before
    // the first is moved, since the test compares old places.
    for (; next && next->sceneOrder - order < kSpread * double(close.size() + 2); next = next->nextInScene())
        close.push_back(next);
    const double parts = double(close.size() + 1);
    const double step = next ? (next->sceneOrder - order) / parts : kSceneGap;
    double place = order;
    for (GsInstance* instance : close) {
        // Also those without a node get their new place, or they would be drawn out of order
        // later.
        instance->sceneOrder = place += step;
        if (instance->nodeMode() != kGeometryNode || !instance->renderNode)
            continue;
        if (instance->has(kPooled) && !GsInstancePool::of(instance->renderNode.Get())->isFirst(*instance))
            continue; // the pool stands where its first one is
        // A node that waits for its update is in the world, too; one that has just been built isn't yet.
        if (instance->has(kAttachDeferred) || instance->has(kHandedToCollector) || instance->has(kOwnedByParent))
            VYR::Graphics::ASpatialCell::SetOrder(*instance->renderNode, place);
        else
            view()->packets().pushPacket(instance->worldType(), int64_t(instance->state()),
                                         new GsRenderOrderChangePacketWrapper(instance->renderNode.Get(), place));
    }
    return order + step;
}

void GsInstance::setLightInstance(VYR::Devices::LightInstance* light, uint32_t lightReads) {
    if (lightInstance && lightInstance.Get() != light) {
        // The old light can leave only while lightInstance and the mode still name it. A null
        // light ends here, with no node at all.
        removeFromWorld();
        lightInstance = nullptr;
        setNodeMode(kNoNode);
    }
    if (!light)
        return;
    setNodeMode(kLightInstance);
    lightInstance = light;
    reads = lightReads;
}

void GsInstance::dropNode() {
    // This comes first because it reads the node, the mode and kOwnedByParent, all of which are
    // cleared below.
    removeFromWorld();
    renderNode = nullptr;
    lightInstance = nullptr;
    setNodeMode(kNoNode);
    set(kOwnedByParent, false);
}

void GsInstance::markStale(bool keep) {
    if (!has(kAttached))
        return;
    // With keep the node stays in its world until the next build updates or replaces it. A pooled
    // one can't be kept, for it is shared with the pool's other instances.
    if (!keep || has(kPooled))
        dropNode();
    owner->tellFollowers();
    set(kAttached, false);
}

void GsInstance::waitForPool(uint32_t slot, uint32_t poolReads) {
    // Until enterPool or standAlone is called the instance has no node, but it already has its
    // place and its stamp.
    dropNode();
    if (sceneOrder == 0)
        takePlaceInScene();
    set(kPoolPending);
    poolSlot = slot;
    reads = poolReads;
    stamp = GsChangeCounter::next();
}

// The node is the pool's and already takes care of itself, so nothing is entered into the world
// here and no link is attached; instanceOfRenderNode asks the pool instead.
void GsInstance::enterPool(ARenderNode* node, uint32_t slot) {
    set(kPoolPending, false);
    set(kPooled);
    set(kAttached);
    setNodeMode(kGeometryNode);
    renderNode = node;
    poolSlot = slot;
    owner->tellFollowers();
}

void GsInstance::standAlone(ARenderNode* node) {
    // attachToWorld gives a new stamp, but nothing has been drawn anew, so the old one is put back
    // at the end.
    const uint64_t drawn = stamp;
    // Without this setRenderNode would take the old node for one of its own and remove it. The
    // flags go too, or attachToWorld would return at once.
    renderNode = nullptr;
    set(kPoolPending | kPooled | kAttached, false);
    setRenderNode(node, reads);
    attachToWorld();
    stamp = drawn;
}

void GsInstance::stopWaiting() {
    if (!has(kPoolPending))
        return;
    set(kPoolPending, false);
    view()->geometryPools().forget(*this);
}

void GsInstance::leavePool() {
    // Holds the node while the pool gives up the instance, which may have been among the last to
    // use it.
    const AutoPtr<ARenderNode> node = std::exchange(renderNode, nullptr);
    set(kPooled, false);
    GsInstancePool::of(node.Get())->removeInstance(*this);
}

void GsInstance::detach() {
    stopWaiting();
    const GsNodeInstance* resolved = resolvedOwner();
    // Highlights have no producer and are known by their owner. After a first detach both pointers
    // are null, so a second call ends here.
    if (!producer && !(resolved && resolved->has(GsNodeInstance::kHighlight)))
        return;
    if (has(kAttached)) {
        // The world is left and the followers are told while owner is still there; both need it.
        dropNode();
        if (owner)
            owner->tellFollowers();
        set(kAttached, false);
    }
    // Built, but never entered anywhere.
    dropBackPointer();
    renderNode = nullptr;
    lightInstance = nullptr;
    producer = nullptr;
    owner = nullptr;
}

void GsInstance::queueRelease() {
    detach();
    if (has(kQueuedForRelease))
        return;
    set(kQueuedForRelease);
    // From here the instance owns itself: it is deleted at the end of this function or at the next
    // flush. Callers must not touch it afterwards.
    std::unique_ptr<GsInstance> self(this);
    if (!immediateInstanceRelease())
        pending().push_back(std::move(self));
}

/// The ray tracer's world has the main model only.
bool GsInstance::isOutsideRayTracedWorld() const {
    const GsViewState* view = this->view();
    return view->host().isInteractiveRenderRunning() && !view->host().isStartingInteractiveRender() &&
           worldType() == 0 && owner->model() != view->mainModel();
}

// The group must have a render node, which enterParentGroup checks before. Marks are only added
// here; a single marker of 0 adds none.
void GsInstance::markParentGroup(GsNodeInstance& group) {
    GsDrawableRenderNode* node = group.renderNode();
    if (!producer || !producer->isKindOf(GsDrawableType::Geometry))
        return;
    const auto* geometry = static_cast<const GsGeometry*>(producer);
    if (geometry->drawableType() == GsDrawableType::MergedShapes)
        node->mark(GsDrawableRenderNode::kConsolidated);
    if (!geometry->hasSingleMarker())
        node->mark(GsDrawableRenderNode::kManyMarkers);
    else if (geometry->selectionMarker != 0)
        node->mark(GsDrawableRenderNode::kOneMarker);
}

void GsInstance::removeFromWorld() {
    // Who holds the node decides how it leaves: a parent takes it along, a pool is told, and only
    // a node of its own is removed by packets.
    if (has(kOwnedByParent) || !owner)
        return;
    if (has(kPooled)) {
        leavePool();
        return;
    }
    if (has(kHighlightPooled)) {
        set(kHighlightPooled, false);
        view()->highlightPools().remove(*this);
        return;
    }
    GsViewState* view = this->view();
    GsChangePacketCollector& packets = view->packets();
    const int64_t key = int64_t(state());
    if (nodeMode() == kGeometryNode && renderNode) {
        const AutoPtr<ARenderNode> node = renderNode;
        // Picks must not find the instance any more, even though the draw thread may hold the node
        // for a while.
        dropBackPointer();
        if (isOutsideRayTracedWorld())
            return;
        GsNodeInstance* group = resolvedOwner();
        if (has(kInParentGroup) && group && group->renderNode())
            packets.pushChildChange(false, group->renderNode(), node.Get());
        set(kInParentGroup, false);
        if (!has(kHandedToCollector))
            packets.pushRemoveNode(worldType(), key, node.Get(), this);
        // The node stands in a second world for selection. Its key there has to be the same as in
        // enterWorld, or the removal would miss it.
        if (!has(kHandedToCollector) && has(kTransientSelectable))
            packets.pushRemoveNode(GsWorldType::TransientSelection, worldType() == GsWorldType::Sprite ? key : 0,
                                   node.Get(), this);
    } else if (nodeMode() == kLightInstance) {
        GsDrawThread* drawThread = GsGlobals::get().drawThread;
        GsDrawView* drawView = view->drawView();
        if (drawThread && drawView) {
            const GsSceneModel* model = owner->model();
            // The task runs later, when dropNode or detach may have cleared the members, so it
            // takes its own reference to the light and reads model and producer now.
            drawThread->post("removeLightInstance",
                             [drawView, type = model ? model->renderType() : GsSceneModel::kMain, light = lightInstance,
                              from = producer] { drawView->lighting().removeLight(type, from, light.Get()); });
        }
    }
}

void GsInstance::attachToWorld() {
    // A second call does nothing; to enter again after a change, markStale has to clear the flag
    // first.
    if (has(kAttached))
        return;
    stamp = GsChangeCounter::next();
    set(kAttached);
    owner->tellFollowers();
    enterWorld();
}

void GsInstance::attachOrDefer() {
    if (!renderNode && !lightInstance)
        return;
    const GsNodeInstance* group = resolvedOwner();
    // The children of such a node get just the mark and aren't in the world yet, which is why
    // makeRoomAfter may write their order directly.
    if (group && group->node() && group->node()->isKindOf(GsDrawableType::StdGenericNode))
        set(kAttachDeferred);
    else
        attachToWorld();
}

void GsInstance::enterWorld() {
    GsViewState* view = this->view();
    GsChangePacketCollector& packets = view->packets();
    const int64_t key = int64_t(state());
    // The node is in its world already and a change is sent in place of an addition. isMove is
    // asked before the packet is given away, and the exchange sees to it that it is sent once.
    if (changePacket) {
        const bool isMove = changePacket->isMove();
        packets.pushPacket(worldType(), key, std::exchange(changePacket, nullptr));
        GsNodeInstance* group = has(kInParentGroup) && isMove ? resolvedOwner() : nullptr;
        if (group && group->renderNode())
            packets.pushChildChange(true, group->renderNode(), renderNode.Get()); // to be found where it is now
        return;
    }
    if (nodeMode() == kGeometryNode && renderNode) {
        const AutoPtr<ARenderNode> node = renderNode;
        if (isOutsideRayTracedWorld())
            return;
        // What is hidden during interaction stays out of its group for now; readdToParentGroup
        // enters it later.
        if (!(view->host().isInteractive() && has(kInteractionHidden)))
            enterParentGroup();
        if (!has(kHandedToCollector)) {
            packets.pushAddNode(worldType(), key, node.Get());
            if (has(kTransientSelectable))
                packets.pushAddNode(GsWorldType::TransientSelection, worldType() == GsWorldType::Sprite ? key : 0,
                                    node.Get());
        }
    } else if (nodeMode() == kLightInstance && view->drawView()) {
        const GsSceneModel* model = owner->model();
        view->drawView()->lighting().addLight(model ? model->renderType() : GsSceneModel::kMain, producer,
                                              lightInstance.Get());
    }
}

void GsInstance::enterParentGroup() {
    GsNodeInstance* group = resolvedOwner();
    // The flag keeps a node from being entered twice and tells removeFromWorld that there is
    // something to take back.
    if (has(kInParentGroup) || !renderNode || !group || !group->renderNode())
        return;
    set(kInParentGroup);
    markParentGroup(*group);
    view()->packets().pushChildChange(true, group->renderNode(), renderNode.Get());
}

void GsInstance::readdToParentGroup() {
    // What waits for the end of its node's walk enters there.
    if (has(kInteractionHidden) && has(kAttached) && nodeMode() == kGeometryNode)
        enterParentGroup();
}

GsInstance* GsInstance::instanceOfRenderNode(const ARenderNode* node, uint32_t segment) {
    // A pool's node stands for many instances and the segment tells which one. For other nodes the
    // segment doesn't matter, and the answer is null once the instance has let go of the node.
    if (const GsInstancePool* pool = GsInstancePool::of(node)) {
        const GsInstancePool::Entry* entry = pool->findEntry(segment);
        return entry ? entry->instance : nullptr;
    }
    const auto* link =
        node ? static_cast<const Link*>(node->RefCountedAttachment(GsName::GsInstanceAttachment)) : nullptr;
    return link ? link->instance : nullptr;
}
