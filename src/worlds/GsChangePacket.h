#pragma once

#include "common/GsPtr.h"
#include "common/GsRefCounted.h"
#include "render/Forward.h"
#include "render/objects/AutoPtr.h"

#include <cstdint>

class GsChangePacket;
class GsObjectManager;

/// A packet with the world that it is for. Values, kept in a queue.
struct GsChangePacketEntry {
    enum Kind : uint8_t { kAdd, kRemove, kOther };

    uint32_t worldType = 0;
    int64_t worldKey = 0; ///< which world of the type; 0 where there is one only
    Kind kind = kOther;
    GsPtr<GsChangePacket> packet;
};

/// One change to what a view shows: made on the main thread, applied by the draw thread to the object manager of its
/// world type. Nothing changes it once it is queued. Without a manager or a world it does nothing.
class GsChangePacket : public GsRefCounted {
public:
    enum Kind : uint32_t {
        kAddNode = 1,
        kRemoveNode = 2,
        kRenderPacket = 3,
        kZDepth = 4,
        kLineNode = 11,
        kTristripNode = 12,
        kCurveNode = 13,
        kHatchNode = 14,
        kTextNode = 15,
        kRenderOrder = 16,
    };

    virtual void apply(GsObjectManager* manager, const GsChangePacketEntry& entry) = 0;
    /// The render library's packet that this one wraps; null for all others.
    virtual VYR::Graphics::IChangePacket* renderPacket() const { return nullptr; }
    /// Whether the node stands elsewhere from then on.
    virtual bool isMove() const noexcept { return false; }
    virtual Kind kind() const noexcept = 0;
};

/// Base of the packets that work out the change to a node only when they are applied.
class GsCustomizedChangePacket : public GsChangePacket {
public:
    void apply(GsObjectManager* manager, const GsChangePacketEntry& entry) override;
    /// Null when there is nothing to change.
    virtual VYR::Objects::AutoPtr<VYR::Graphics::IChangePacket> makeRenderPacket() = 0;
};

/// Adds a node to its world.
class GsAddNodePacket : public GsChangePacket {
public:
    explicit GsAddNodePacket(VYR::Graphics::ARenderNode* node);
    ~GsAddNodePacket() override;
    void apply(GsObjectManager* manager, const GsChangePacketEntry& entry) override;
    Kind kind() const noexcept override { return kAddNode; }

private:
    VYR::Objects::AutoPtr<VYR::Graphics::ARenderNode> m_node;
};

/// Takes a node out of its world.
class GsRemoveNodePacket : public GsChangePacket {
public:
    explicit GsRemoveNodePacket(VYR::Graphics::ARenderNode* node);
    ~GsRemoveNodePacket() override;
    void apply(GsObjectManager* manager, const GsChangePacketEntry& entry) override;
    Kind kind() const noexcept override { return kRemoveNode; }

private:
    VYR::Objects::AutoPtr<VYR::Graphics::ARenderNode> m_node;
};

/// Hands on a packet of the render library.
class GsVyrChangePacketWrapper : public GsChangePacket {
public:
    explicit GsVyrChangePacketWrapper(VYR::Graphics::IChangePacket* packet);
    ~GsVyrChangePacketWrapper() override;
    void apply(GsObjectManager* manager, const GsChangePacketEntry& entry) override;
    VYR::Graphics::IChangePacket* renderPacket() const override { return m_packet.Get(); }
    Kind kind() const noexcept override { return kRenderPacket; }

private:
    VYR::Objects::AutoPtr<VYR::Graphics::IChangePacket> m_packet;
};

/// Moves a node to a segment of a world's draw order.
class GsZDepthChangePacketWrapper : public GsChangePacket {
public:
    GsZDepthChangePacketWrapper(VYR::Graphics::ARenderNode* node, uint32_t segment, float z, float secondZ);
    ~GsZDepthChangePacketWrapper() override;
    void apply(GsObjectManager* manager, const GsChangePacketEntry& entry) override;
    Kind kind() const noexcept override { return kZDepth; }

private:
    VYR::Objects::AutoPtr<VYR::Graphics::ARenderNode> m_node;
    uint32_t m_segment;
    float m_z;
    float m_secondZ;
};

/// Gives a node that is in a world another place among what covers each other there.
class GsRenderOrderChangePacketWrapper : public GsChangePacket {
public:
    GsRenderOrderChangePacketWrapper(VYR::Graphics::ARenderNode* node, double order);
    ~GsRenderOrderChangePacketWrapper() override;
    void apply(GsObjectManager* manager, const GsChangePacketEntry& entry) override;
    Kind kind() const noexcept override { return kRenderOrder; }

private:
    VYR::Objects::AutoPtr<VYR::Graphics::ARenderNode> m_node;
    double m_order;
};
