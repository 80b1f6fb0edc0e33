#pragma once

#include "scene/GsInstanceProducer.h"
#include "worlds/GsLODRenderNode.h"

#include <vector>

class GsNode;

/// What a tessellation set shows when a view wants its levels one by one: a render node that asks for them. The set
/// owns it; main thread.
class GsLODInstanceProducer final : public GsInstanceProducer {
public:
    explicit GsLODInstanceProducer(GsNode* sourceNode) : m_sourceNode(sourceNode) {}

    uint32_t drawableType() const noexcept override { return GsDrawableType::LODInstanceProducer; }
    std::string className() const override { return "GsLODInstanceProducer"; }
    void draw(GsViewState& view) override { findOrCreateInstance(view, true); }
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;

    /// A render node wants a level. The views draw the scene node again, which may answer.
    void addRequest(const GsPtr<GsLODRequestPacket>& packet);
    const std::vector<GsPtr<GsLODRequestPacket>>& requests() const noexcept { return m_requests; }

private:
    GsNode* const m_sourceNode;
    std::vector<GsPtr<GsLODRequestPacket>> m_requests;
};
