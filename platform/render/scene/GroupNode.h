// Nodes whose children are the nodes of their world.
#pragma once

#include "render/scene/ARenderNode.h"
#include "render/scene/ChangePacket.h"
#include "render/scene/IWorld.h"

namespace VYR::Graphics {

/// False when some node has no box that tells where it shows, as an endless line has none.
bool AllHavePlaces(IWorldIterator* nodes);

class BaseGroupNode : public ARenderNode {
    VYR_INTERFACE(BaseGroupNode, ARenderNode, L"BaseGroupNode")
    BaseGroupNode();
    ~BaseGroupNode() override;

    /// The children's world, or null. Several groups may be given one shared world.
    IWorld* World() const { return mWorld.Get(); }
    void World(IWorld*);
    /// Adds to the world; makes a render list when there is none.
    void AddChild(ARenderNode*, bool notify = false);
    int ChildCount() const;

    IteratorPtr GetIterator(int sceneFilter) override;
    IteratorPtr GetIterator() override;
    bool HasChildren() const override;
    using ARenderNode::WorldBox;
    SBox3 WorldBox() override;
    /// False when something below has no place of its own, so that the group's box doesn't tell what can be seen.
    bool MayBeCulled();

private:
    AutoPtr<IWorld> mWorld;
    std::uint32_t mBoxCount = 0, mCullCount = 0;
    bool mMayBeCulled = true, mCullKnown = false;
};

class GroupNode : public BaseGroupNode {
    VYR_INTERFACE(GroupNode, BaseGroupNode, L"GroupNode")
    GroupNode();
    ~GroupNode() override;
    GroupChangePacket* NewChangePacket() override;
};

} // namespace VYR::Graphics
