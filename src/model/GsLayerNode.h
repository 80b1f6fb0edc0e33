#pragma once

#include "common/GsColorValue.h"
#include "model/GsNode.h"

class GsLayerAttributes;
struct GsLayerAttributesSnapShot;

/// The node of a layer record. Main thread.
class GsLayerNode : public GsNode {
public:
    using GsNode::GsNode;

    void draw(GsView&) override {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::LayerNode; }
    std::string className() const override { return "GsLayerNode"; }

    /// The layer's own attributes; null before the layer was recorded.
    GsLayerAttributes* layerAttributes() const { return nullptr; }
    /// The plot style of what is drawn with the layer's; 0 for none.
    uint64_t plotStyleKey() const { return 0; }
    /// Tells who draws by layer what colour the layer has in the view's viewport.
    void setViewportColor(GsView& view, const GsColorValue& color) {}
    /// Records the layer anew.
    void regenerateNow(GsModel& model, GsView& view) {}

    /// The layer's attributes as the view shows them now.
    GsPtr<GsLayerAttributesSnapShot> makeAttributesSnapshot(GsView& view);
};
