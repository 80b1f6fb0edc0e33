#pragma once

#include "model/GsNode.h"

/// The node of a background record. Main thread.
class GsBackgroundNode : public GsNode {
public:
    using GsNode::GsNode;

    void draw(GsView&) override {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::BackgroundNode; }
    std::string className() const override { return "GsBackgroundNode"; }
};

/// The node of the background with this id; null when there is none.
inline GsPtr<GsBackgroundNode> getOrCreateBackgroundNode(GsModel&, ZxDbObjectId) { return nullptr; }
