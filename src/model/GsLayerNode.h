#pragma once

#include "model/GsNode.h"

struct GsLayerAttributesSnapShot;

/// The node of a layer record. Main thread.
class GsLayerNode : public GsNode {
public:
    using GsNode::GsNode;

    void draw(GsView&) override {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::LayerNode; }
    std::string className() const override { return "GsLayerNode"; }

    /// The layer's attributes as the view shows them now.
    GsPtr<GsLayerAttributesSnapShot> makeAttributesSnapshot(GsView& view);
};
