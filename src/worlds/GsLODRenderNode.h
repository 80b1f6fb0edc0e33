#pragma once

#include "common/GsPtr.h"
#include "common/GsRefCounted.h"
#include "render/scene/ARenderList.h"
#include "render/scene/GeometryNode.h"

#include <array>
#include <atomic>
#include <cstdint>

/// Geometry in up to four levels of detail. The walk chooses one; a level that isn't there is asked for, and shows the
/// base geometry until it comes. Made on the main thread, the rest is the draw thread's.
class GsLODRenderNode final : public VYR::Graphics::GeometryNodeDouble {
    VYR_INTERFACE(GsLODRenderNode, VYR::Graphics::GeometryNodeDouble, L"GsLODRenderNode")
    using List = VYR::Graphics::ARenderList;
    static constexpr uint32_t kLevels = 4;

    GsLODRenderNode();
    ~GsLODRenderNode() override;

    /// What is there from the beginning; without it the node shows nothing.
    void setBase(List* list) { m_levels[0].list = list; }
    /// The answer to a request; the next walk at that level shows it.
    void storeLevel(uint32_t index, List* list);

    using GeometryNodeDouble::WorldBox;
    VYR::Objects::SBox3 WorldBox() override;
    bool HasLODs() const override { return true; }
    void RealizeNode(VYR::Devices::ADrawContext& context, VYR::Graphics::TraversalState& state,
                     VYR::Objects::IteratorPtr& children) override;

private:
    enum class State { kMissing, kRequested, kArrived, kInstalled };
    struct Level {
        State state = State::kMissing;
        VYR::Objects::AutoPtr<List> list;
    };
    void install(int detail, List* list);

    std::array<Level, kLevels> m_levels;
    uint32_t m_current = 2;
};

/// Asks the main thread for a level of a node, and carries it back.
class GsLODRequestPacket final : public GsRefCounted {
public:
    GsLODRequestPacket(GsLODRenderNode* node, uint32_t level) : node(node), level(level) {}

    const VYR::Objects::AutoPtr<GsLODRenderNode> node;
    const uint32_t level;
    VYR::Objects::AutoPtr<GsLODRenderNode::List> answer;

    /// How a packet gets to the main thread; null while there is none.
    static inline std::atomic<void (*)(const GsPtr<GsLODRequestPacket>&)> toMainThread{nullptr};
};
