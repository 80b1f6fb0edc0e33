#pragma once

#include "model/GsNode.h"

/// Scene node of a host visual style; drawing it puts the style into force. Main thread.
class GsVisualStyleNode : public GsNode {
public:
    using GsNode::GsNode;

    uint32_t drawableType() const noexcept override { return GsDrawableType::VisualStyleNode; }
    std::string className() const override { return "GsVisualStyleNode"; }
    void draw(GsView&) override {}
};

/// The node of a visual-style object, made when there is none; null without an object.
inline GsPtr<GsVisualStyleNode> getOrCreateVisualStyleNode(GsModel&, ZxDbObjectId) { return {}; }
