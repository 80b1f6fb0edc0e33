#pragma once

#include "render/objects/AutoPtr.h"
#include "render/scene/IChangePacket.h"
#include "render/scene/IWorld.h"
#include "worlds/DrawOrderWorld.h"

#include <cstdint>

// Change packets of the worlds that draw their nodes in an order, and what such worlds do for them. Draw thread.

namespace VYR::Tessaro {

/// Moves a node to another segment, or gives it another depth in its own.
class ZDepthChangePacket final : public IChangePacket {
    VYR_INTERFACE(ZDepthChangePacket, IChangePacket, L"VYR.Tessaro.ZDepthChangePacket")
    ZDepthChangePacket(ARenderNode* node, BaseDrawOrderWorld* world, int32_t segment, float z, float w);
    ~ZDepthChangePacket() override;

    ARenderNode* Node() const override { return mNode.Get(); }
    bool UpdateNode() override;
    IChangePacket* MergeChanges(IChangePacket* other) override;

private:
    AutoPtr<ARenderNode> mNode;
    AutoPtr<BaseDrawOrderWorld> mWorld;
    int32_t mSegment;
    float mZ, mW;
};

/// Gives a node another place among those of its world, or of its segment there.
class RenderOrderChangePacket final : public IChangePacket {
    VYR_INTERFACE(RenderOrderChangePacket, IChangePacket, L"VYR.Tessaro.RenderOrderChangePacket")
    RenderOrderChangePacket(ARenderNode* node, IWorld* world, double order);
    ~RenderOrderChangePacket() override;

    ARenderNode* Node() const override { return mNode.Get(); }
    bool UpdateNode() override;
    /// The later packet replaces the earlier one.
    IChangePacket* MergeChanges(IChangePacket* other) override { return other; }

private:
    AutoPtr<ARenderNode> mNode;
    AutoPtr<IWorld> mWorld;
    double mOrder;
};

} // namespace VYR::Tessaro
