#include "worlds/DrawOrderPackets.h"

#include "render/scene/ARenderNode.h"

namespace VYR::Tessaro {

ZDepthChangePacket::ZDepthChangePacket(ARenderNode* node, IWorld* world, uint32_t segment, float z, float w)
    : mNode(node), mWorld(world), mSegment(segment), mZ(z), mW(w) {
    mFlags = 0x2000;
}
ZDepthChangePacket::~ZDepthChangePacket() = default;

bool ZDepthChangePacket::UpdateNode() {
    auto* order = InterfaceOf<IZDepthOrder>(mWorld.Get());
    return order && order->MoveNode(mNode.Get(), mSegment, mZ, mW);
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
