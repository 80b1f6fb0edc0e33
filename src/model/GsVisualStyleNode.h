#pragma once

#include "model/GsNode.h"

/// The node of a visual-style record. Main thread.
class GsVisualStyleNode : public GsNode {
public:
    using GsNode::GsNode;

    void draw(GsView&) override {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::VisualStyleNode; }
    std::string className() const override { return "GsVisualStyleNode"; }
};

/// The node of the visual style with this id; null when there is none.
inline GsPtr<GsVisualStyleNode> getOrCreateVisualStyleNode(GsModel&, ZxDbObjectId) { return nullptr; }
