#pragma once

#include "render/scene/GroupNode.h"

class GsNodeInstance;
namespace VYR::Devices {
class SimpleMesh;
}

/// The group of all that a view shows of a scene node in one place: what picking finds. Its world holds the render
/// nodes of the drawables and the groups of nested scene nodes; a group with anything in it stands in the world of its
/// parent, the topmost one's is the view's world of selections. Made and marked on the main thread, the rest is the
/// draw thread's.
class GsDrawableRenderNode : public VYR::Graphics::GroupNode {
    VYR_INTERFACE(GsDrawableRenderNode, VYR::Graphics::GroupNode, L"GsDrawableRenderNode")
    enum Mark : uint32_t {
        kRegistered = 0x1,   ///< stands in the parent's world
        kConsolidated = 0x2, ///< holds the merged geometry of several scene nodes, or has held it
        kExamined = 0x4,
        kManyMarkers = 0x8, ///< some geometry has markers for its parts
        kOneMarker = 0x10,
    };
    static constexpr uint32_t kHoldsNonSpatial = 0x4000; ///< node flag: some child has no place of its own

    GsDrawableRenderNode(GsNodeInstance* owner, GsDrawableRenderNode* parent) : m_owner(owner), m_parent(parent) {}

    /// Null once the node instance is gone.
    GsNodeInstance* owner() const noexcept { return m_owner; }
    void clearOwner() noexcept { m_owner = nullptr; }
    GsDrawableRenderNode* parent() const noexcept { return m_parent.Get(); }
    void mark(uint32_t marks) noexcept { m_marks |= marks; }
    uint32_t marks() const noexcept { return m_marks; }
    /// In which several scene nodes stand, each as an item; null while the group is of one alone. Draw thread and
    /// picks.
    const VYR::Devices::SimpleMesh* sharedMesh();

    /// False when nothing has changed. A child that is there already is placed anew: it has moved.
    bool addToSelectionWorld(VYR::Graphics::ARenderNode* child);
    bool removeFromSelectionWorld(VYR::Graphics::ARenderNode* child);

    using GroupNode::WorldBox;
    VYR::Objects::SBox3 WorldBox() override;
    VYR::Graphics::GroupChangePacket* NewChangePacket() override;
    /// Picks of whole drawables search the group by themselves and report it once; others go on to the children. Any
    /// thread of a pick.
    VYR::Graphics::ENodeSelectionResult SelectTest(VYR::Devices::ADrawContext& context,
                                                   VYR::Devices::SelectionContext& selection,
                                                   VYR::Graphics::TraversalState& state,
                                                   VYR::Devices::IIntersectionList& hits) override;

private:
    bool isRegistered() const noexcept { return m_marks & kRegistered; }
    void enterParent();
    void leaveParent();
    void childMoved(VYR::Graphics::ARenderNode* child);

    std::atomic<GsNodeInstance*> m_owner;
    VYR::Objects::AutoPtr<GsDrawableRenderNode> m_parent;
    std::atomic<uint32_t> m_marks{0};
    int32_t m_clippedChildren = 0;
};

/// Brings children into the selection worlds, and takes them out even when it is dropped unused.
class GsSelectionWorldChangePacket final : public VYR::Graphics::GroupChangePacket {
public:
    explicit GsSelectionWorldChangePacket(GsDrawableRenderNode* group);
    ~GsSelectionWorldChangePacket() override;
    bool UpdateNode() override;
    VYR::Graphics::IChangePacket* MergeChanges(VYR::Graphics::IChangePacket* other) override;
    ChangePacket* New() const override;
};
