#pragma once

#include "render/objects/AutoPtr.h"
#include "render/scene/IChangePacket.h"
#include "render/scene/IWorld.h"

#include <cstdint>

// Change packets of the worlds that draw their nodes in an order, and what such worlds do for them. Draw thread.

namespace VYR::Tessaro {

using namespace Graphics;

/// A world with segments that are drawn one over the other. It answers this face under the interface id.
class IZDepthOrder {
public:
    inline static const UString* const InterfaceID = Intern(L"VYR::Tessaro::DrawZDepthWorld");
    virtual ~IZDepthOrder() = default;
    /// False when the node isn't in the world.
    virtual bool MoveNode(ARenderNode* node, uint32_t segment, float z, float w) = 0;
};

/// A world whose nodes are in a row. It answers this face under the interface id.
class IRenderOrder {
public:
    inline static const UString* const InterfaceID = Intern(L"RenderOrderedList");
    virtual ~IRenderOrder() = default;
    /// Directly after or before the reference, without one to the end or the front.
    virtual void PlaceNode(ARenderNode* node, ARenderNode* reference, bool after) = 0;
};

/// Moves a node to another segment.
class ZDepthChangePacket final : public IChangePacket {
    VYR_INTERFACE(ZDepthChangePacket, IChangePacket, L"VYR.Tessaro.ZDepthChangePacket")
    ZDepthChangePacket(ARenderNode* node, IWorld* world, uint32_t segment, float z, float w);
    ~ZDepthChangePacket() override;

    ARenderNode* Node() const override { return mNode.Get(); }
    bool UpdateNode() override;
    IChangePacket* MergeChanges(IChangePacket* other) override;

private:
    AutoPtr<ARenderNode> mNode;
    AutoPtr<IWorld> mWorld;
    uint32_t mSegment;
    float mZ, mW;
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
