/*
 * Applies changes of a node's segment, depth or order through its world, and clears a packet's
 * flags where that world has already dealt with the change.
 */
#include "worlds/DrawOrderPackets.h"

#include "render/scene/ARenderNode.h"
#include "render/scene/SpatialCells.h"

namespace VYR::Tessaro {

ZDepthChangePacket::ZDepthChangePacket(ARenderNode* node, BaseDrawOrderWorld* world, int32_t segment, float z, float w)
    : mNode(node), mWorld(world), mSegment(segment), mZ(z), mW(w) {
    mFlags = DrawOrder;
}
ZDepthChangePacket::~ZDepthChangePacket() = default;

bool ZDepthChangePacket::UpdateNode() {
    // A packet without a world and a node that lies in no segment both give -1, and the update
    // fails without a change.
    const int32_t former = mWorld ? mWorld->SegmentOf(mNode.Get()) : -1;
    if (former < 0 || !mWorld->MoveNode(mNode.Get(), mSegment, mZ, mW))
        return false;
    // The segments know of a node that has moved.
    if (former != mSegment)
        mFlags = 0;
    return true;
}

// Takes over the later target, so a node moved twice goes straight to its last place. mNode stays,
// so both packets must concern the same node.
IChangePacket* ZDepthChangePacket::MergeChanges(IChangePacket* other) {
    const auto* later = InterfaceOf<ZDepthChangePacket>(other);
    if (!later || later->mWorld.Get() != mWorld.Get())
        return nullptr;
    mSegment = later->mSegment;
    mZ = later->mZ;
    mW = later->mW;
    return this;
}

RenderOrderChangePacket::RenderOrderChangePacket(ARenderNode* node, IWorld* world, double order)
    : mNode(node), mWorld(world), mOrder(order) {
    mFlags = DrawOrder;
}
RenderOrderChangePacket::~RenderOrderChangePacket() = default;

bool RenderOrderChangePacket::UpdateNode() {
    // A draw-order world keeps the node in its segment; for any other world a node it doesn't hold
    // is not added.
    if (auto* segments = InterfaceOf<BaseDrawOrderWorld>(mWorld.Get())) {
        segments->Reorder(mNode.Get(), mOrder);
    } else if (mWorld->Remove(mNode.Get())) {
        ASpatialCell::SetOrder(*mNode, mOrder); // the world reads it when the node is added
        mWorld->Add(mNode.Get());
    }
    mFlags = 0;
    return true;
}

} // namespace VYR::Tessaro
