#pragma once

#include "common/GsPtr.h"
#include "common/GsSmallMemory.h"
#include "render/Forward.h"
#include "render/objects/AutoPtr.h"

#include <cstdint>

class GsChangePacket;
class GsInstanceProducer;
class GsNodeInstance;
class GsViewState;

/// What one view shows of a producer in one place: the render node that was built for it and how that is attached. Leaf
/// of the node instance that owns it; when released it waits in the pending set until the next flush. Main thread; the
/// draw thread reads only the way back from a render node, while the main thread waits for a pick.
class GsInstance : public GsSmallObject {
public:
    enum Flag : uint32_t {
        kAttached = 0x1,
        kAttachDeferred = 0x2,
        kTransientSelectable = 0x4000, ///< also enters the world of transient selections
        kHandedToCollector = 0x8000,
        kLevelOfDetail = 0x10000,
        kInteractionHidden = 0x20000, ///< out of its parent group while the view is interactive
        kPooled = 0x40000,            ///< the render node is that of a GsInstancePool
        kHighlightPooled = 0x80000,   ///< a GsHighlightInstancePool draws it
        kPoolPending = 0x100000,      ///< gets its render node when the walk is over
        kOwnedByParent = 0x400000,    ///< inside the group of a parent drawable
        kNoBackPointer = 0x800000,    ///< the render node doesn't lead back to the instance
        kSubEntityHighlight = 0x1000000,
        kPassDrawn = 0x2000000,
        kQueuedForRelease = 0x4000000,
        kInParentGroup = 0x8000000, ///< the group of the owning scene node has the render node
        kPassMapped = 0x20000000,
    };
    enum NodeMode : uint32_t { kNoNode = 0, kGeometryNode = 1, kLightInstance = 2 };

    /// The producer is null for highlight instances. The owner takes the instance over with appendLeaf.
    GsInstance(GsInstanceProducer* producer, GsNodeInstance* owner, uint32_t worldType, uint32_t state);
    ~GsInstance();
    GsInstance(const GsInstance&) = delete;

    bool has(uint32_t flag) const noexcept { return (m_flags & flag) != 0; }
    void set(uint32_t flag, bool on = true) noexcept { m_flags = on ? m_flags | flag : m_flags & ~flag; }
    uint32_t worldType() const noexcept { return m_flags >> 2 & 0x1F; }
    /// Which world of its type: for sprites that of the model.
    uint64_t state() const;
    NodeMode nodeMode() const noexcept { return NodeMode(m_flags >> 12 & 3); }
    void setNodeMode(NodeMode mode) noexcept { m_flags = (m_flags & ~0x3000u) | mode << 12; }

    /// The node instance that stands for the scene node, also when the leaf sits in one of its groups of leaves.
    GsNodeInstance* resolvedOwner() const;
    GsViewState* view() const;

    /// Takes over what a node builder has made, and which attribute groups it has read for it. Null changes nothing.
    void setRenderNode(VYR::Graphics::ARenderNode* node, uint32_t reads);
    /// The same for lights; null takes the present one out.
    void setLightInstance(VYR::Devices::LightInstance* light, uint32_t reads);

    /// Takes the render node out, cuts the instance loose from producer and owner.
    void detach();
    /// The node has to be built again. It stays in its world, to be updated there, or leaves it.
    void markStale(bool keep);
    /// Enters the node into its world with a fresh stamp.
    void attachToWorld();
    /// The same, or leaves it to the end of the walk of the owning scene node.
    void attachOrDefer();
    void enterWorld();
    void removeFromWorld();
    void readdToParentGroup();
    /// Detaches the instance and leaves it to the next flush.
    void queueRelease();

    /// Leaves the render node to the end of the walk, when it may be one for several instances.
    void waitForPool(uint32_t slot, uint32_t reads);
    void enterPool(VYR::Graphics::ARenderNode* node, uint32_t slot);
    /// After that: a render node of its own, for what was in force when it was drawn.
    void standAlone(VYR::Graphics::ARenderNode* node);
    /// The next one that has a place in the order of the scene.
    GsInstance* nextInScene() const;

    /// The instance behind a render node and, where the node is a pool's, a segment; null when there is none.
    static GsInstance* instanceOfRenderNode(const VYR::Graphics::ARenderNode* node, uint32_t segment = 0);

    uint64_t stamp = 0; ///< when the node was last entered or rebuilt
    GsInstance* prevLeaf = nullptr;
    GsInstance* nextLeaf = nullptr;
    GsInstanceProducer* producer = nullptr;
    GsNodeInstance* owner = nullptr;
    VYR::Objects::AutoPtr<VYR::Graphics::ARenderNode> renderNode;
    VYR::Objects::AutoPtr<VYR::Devices::LightInstance> lightInstance; ///< instead of a node for lights
    GsPtr<GsChangePacket> changePacket;                               ///< updates the node in its world
    uint32_t reads = 0;         ///< GsTraitsStack::AttributeGroup: the node is stale when one of them has changed
    uint32_t poolSlot = 0;      ///< place in the pool
    uint64_t clipSignature = 0; ///< of the clip set that the node was built in
    double sceneOrder = 0;      ///< grows along the scene; 0 until the instance has a node
    uint32_t looks = 0;         ///< which ones the node shows of what can have several

private:
    struct Link;

    void leadBack(VYR::Graphics::ARenderNode& node);
    void dropBackPointer();
    void dropNode();
    void enterParentGroup();
    void markParentGroup(GsNodeInstance& owner);
    bool isOutsideRayTracedWorld() const;
    void takePlaceInScene();
    void leavePool();
    void stopWaiting();
    double makeRoomAfter(double order);

    uint32_t m_flags;
    VYR::Objects::AutoPtr<Link> m_link; ///< what the render nodes know of the instance
};

/// Frees the instances that were released. Main thread; a flush within a flush does nothing.
void flushPendingInstances();
/// While set, released instances are freed at once: the views are being torn down.
void setImmediateInstanceRelease(bool on);
bool immediateInstanceRelease();
size_t pendingInstanceCount();
