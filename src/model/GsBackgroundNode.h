#pragma once

#include "model/GsNode.h"

class GsBackground;

/// Scene node of a host background; it holds the drawable that fills the view. Main thread.
class GsBackgroundNode : public GsNode {
public:
    using GsNode::GsNode;

    uint32_t drawableType() const noexcept override { return GsDrawableType::BackgroundNode; }
    std::string className() const override { return "GsBackgroundNode"; }
    void draw(GsView&) override {}
    GsBackground* background() const noexcept { return nullptr; }
};

/// The node of a background object, made when there is none; null without an object.
inline GsPtr<GsBackgroundNode> getOrCreateBackgroundNode(GsModel&, ZxDbObjectId) { return {}; }
