#include "worlds/DrawOrderPackets.h"

#include "render/scene/ARenderNode.h"

namespace VYR::Tessaro {

ZDepthChangePacket::ZDepthChangePacket(ARenderNode* node, BaseDrawOrderWorld* world, int32_t segment, float z, float w)
    : mNode(node), mWorld(world), mSegment(segment), mZ(z), mW(w) {
    mFlags = DrawOrder;
}
ZDepthChangePacket::~ZDepthChangePacket() = default;

bool ZDepthChangePacket::UpdateNode() {
    const int32_t former = mWorld ? mWorld->SegmentOf(mNode.Get()) : -1;
    if (former < 0 || !mWorld->MoveNode(mNode.Get(), mSegment, mZ, mW))
        return false;
    // The segments know of a node that has moved.
    if (former != mSegment)
        mFlags = 0;
    return true;
}

IChangePacket* ZDepthChangePacket::MergeChanges(IChangePacket* other) {
    const auto* later = InterfaceOf<ZDepthChangePacket>(other);
    if (!later || later->mWorld.Get() != mWorld.Get())
        return nullptr;
    mSegment = later->mSegment;
    mZ = later->mZ;
    mW = later->mW;
    return this;
}

SegmentOrderChangePacket::SegmentOrderChangePacket(ARenderNode* node, BaseDrawOrderWorld* world, double order)
    : mNode(node), mWorld(world), mOrder(order) {
    mFlags = DrawOrder;
}
SegmentOrderChangePacket::~SegmentOrderChangePacket() = default;

bool SegmentOrderChangePacket::UpdateNode() {
    mWorld->Reorder(mNode.Get(), mOrder);
    mFlags = 0;
    return true;
}

RenderOrderChangePacket::RenderOrderChangePacket(ARenderNode* node, IWorld* list, ARenderNode* reference, bool after)
    : mNode(node), mList(list), mReference(reference), mAfter(after) {
    mFlags = 8;
}
RenderOrderChangePacket::~RenderOrderChangePacket() = default;

bool RenderOrderChangePacket::UpdateNode() {
    if (auto* order = InterfaceOf<IRenderOrder>(mList.Get()))
        order->PlaceNode(mNode.Get(), mReference.Get(), mAfter);
    return true;
}

} // namespace VYR::Tessaro
