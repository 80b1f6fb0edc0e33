/*
 * Answers for a group from the world that holds its children. The box and the culling answer are
 * costly walks, so both are kept together with the world's change count and worked out again when
 * that count has moved. AddChild makes a world on demand; without one the group has no children
 * and may be culled.
 */
#include "render/scene/GroupNode.h"

#include "render/device/IRenderEffect.h"
#include "render/scene/ARenderList.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/Billboard.h"

namespace VYR::Graphics {

// A null or empty walk gives true, since nothing in it lacks a place.
bool AllHavePlaces(IWorldIterator* nodes) {
    while (ARenderNode* node = nodes ? nodes->Next() : nullptr) {
        // A cell is only a container here: its nodes are tested one by one, and its own box is not
        // looked at.
        if (node->IsCell()) {
            if (!AllHavePlaces(node->GetIterator(Traversal).get()))
                return false;
        } else if ((node->mFlags & NonSpatial) || node->WorldBox().IsEmpty()) {
            // A group's box alone proves too little. With a circle and a ray inside, the box can
            // be that of the circle, yet the ray shows far beyond it.
            return false;
        } else if (auto* group = InterfaceOf<BaseGroupNode>(node); group && !group->MayBeCulled()) {
            return false;
        }
    }
    return true;
}

BaseGroupNode::BaseGroupNode() : ARenderNode(nullptr) {}
BaseGroupNode::~BaseGroupNode() = default;

void BaseGroupNode::World(IWorld* world) {
    mWorld = world;
    ClearFlag(WorldBoxValid);
}

void BaseGroupNode::AddChild(ARenderNode* child, bool notify) {
    if (!mWorld)
        mWorld = new ARenderList;
    if (notify)
        mWorld->NodeAboutToChange(child, AddToWorld);
    mWorld->Add(child);
    if (notify)
        mWorld->NodeChanged(child, AddToWorld);
    ClearFlag(WorldBoxValid);
}

int BaseGroupNode::ChildCount() const { return mWorld ? static_cast<int>(mWorld->Count()) : 0; }
IteratorPtr BaseGroupNode::GetIterator(int sceneFilter) { return mWorld ? mWorld->GetIterator(sceneFilter) : nullptr; }
IteratorPtr BaseGroupNode::GetIterator() { return mWorld ? mWorld->GetIterator() : nullptr; }
bool BaseGroupNode::HasChildren() const { return mWorld && mWorld->Count() > 0; }

SBox3 BaseGroupNode::WorldBox() {
    if (!mWorld)
        return HasWorldBox() ? mWorldBox : SBox3();
    // Read before the box is computed, so a change counted in the meantime makes the next call
    // compute again.
    const std::uint32_t count = mWorld->WorldBoxInvalidateCount();
    // Both tests are needed: the flag covers changes of this node, the count those inside the
    // world.
    if (HasWorldBox() && mBoxCount == count)
        return mWorldBox;
    SBox3 box = mWorld->WorldBox(0);
    Matrix4<double> matrix;
    if (WorldMatrix(matrix))
        box.TransformAndRebox(matrix);
    mBoxCount = count;
    ARenderNode::WorldBox(box);
    return box;
}

bool BaseGroupNode::MayBeCulled() {
    if (!mWorld)
        return true;
    const std::uint32_t count = mWorld->WorldBoxInvalidateCount();
    // The mark is needed because mCullCount starts at 0: a world whose count is still 0 would
    // match it and get the default answer without a walk.
    if (!mCullKnown || mCullCount != count) {
        mMayBeCulled = AllHavePlaces(mWorld->GetIterator(Traversal).get());
        mCullCount = count;
        mCullKnown = true;
    }
    return mMayBeCulled;
}

GroupNode::GroupNode() = default;
GroupNode::~GroupNode() = default;
GroupChangePacket* GroupNode::NewChangePacket() { return new GroupChangePacket(this); }

Billboard::Billboard() = default;

} // namespace VYR::Graphics
