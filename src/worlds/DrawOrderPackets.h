#pragma once

#include "render/objects/AutoPtr.h"
#include "render/scene/IChangePacket.h"
#include "render/scene/IWorld.h"
#include "worlds/DrawOrderWorld.h"

#include <cstdint>

// Change packets of the worlds that draw their nodes in an order, and what such worlds do for them. Draw thread.

namespace VYR::Tessaro {

/// A world whose nodes are in a row. It answers this face under the interface id.
class IRenderOrder {
public:
    inline static const UString* const InterfaceID = Intern(L"RenderOrderedList");
    virtual ~IRenderOrder() = default;
    /// Directly after or before the reference, without one to the end or the front.
    virtual void PlaceNode(ARenderNode* node, ARenderNode* reference, bool after) = 0;
};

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

/// Gives a node another place among those of its segment.
class SegmentOrderChangePacket final : public IChangePacket {
    VYR_INTERFACE(SegmentOrderChangePacket, IChangePacket, L"VYR.Tessaro.SegmentOrderChangePacket")
    SegmentOrderChangePacket(ARenderNode* node, BaseDrawOrderWorld* world, double order);
    ~SegmentOrderChangePacket() override;

    ARenderNode* Node() const override { return mNode.Get(); }
    bool UpdateNode() override;

private:
    AutoPtr<ARenderNode> mNode;
    AutoPtr<BaseDrawOrderWorld> mWorld;
    double mOrder;
};

/// Puts a node to another place in the row.
class RenderOrderChangePacket final : public IChangePacket {
    VYR_INTERFACE(RenderOrderChangePacket, IChangePacket, L"VYR.Tessaro.RenderOrderChangePacket")
    RenderOrderChangePacket(ARenderNode* node, IWorld* list, ARenderNode* reference, bool after);
    ~RenderOrderChangePacket() override;

    ARenderNode* Node() const override { return mNode.Get(); }
    bool UpdateNode() override;
    /// The later packet replaces the earlier one.
    IChangePacket* MergeChanges(IChangePacket* other) override { return other; }

private:
    AutoPtr<ARenderNode> mNode;
    AutoPtr<IWorld> mList;
    AutoPtr<ARenderNode> mReference;
    bool mAfter;
};

} // namespace VYR::Tessaro
