#pragma once

#include "model/GsNode.h"

/// The node of a viewport record. Main thread.
class GsViewportNode : public GsNode {
public:
    using GsNode::GsNode;

    void draw(GsView&) override {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::ViewportNode; }
    std::string className() const override { return "GsViewportNode"; }

    /// The views that read their viewport from this node let go of it.
    void detachViewportBlocks() {}
};
