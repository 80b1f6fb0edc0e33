#pragma once

#include "model/GsBackgroundNode.h"
#include "model/GsNode.h"
#include "model/GsVisualStyleNode.h"

#include <vector>

class GsViewportBlock;

/// Scene node of a host viewport entity: its visual style, background, sun and render settings. The viewport blocks of
/// the views that show it hold it. Main thread.
class GsViewportNode : public GsNode {
public:
    GsViewportNode(ZxDbObjectId id, uint32_t holderValue) : GsNode(id), m_holderValue(holderValue) {}

    uint32_t drawableType() const noexcept override { return GsDrawableType::ViewportNode; }
    std::string className() const override { return "GsViewportNode"; }
    void draw(GsView&) override {}

    /// Not owned; each holds a reference to the node.
    std::vector<GsViewportBlock*> viewHolders;
    void detachViewportBlocks();

    GsBackgroundNode* backgroundNode() const noexcept { return nullptr; }
    GsVisualStyleNode* visualStyleNode() const noexcept { return nullptr; }
    GsNode* renderEnvironmentNode() const noexcept { return nullptr; }
    GsNode* renderSettingsNode() const noexcept { return nullptr; }
    GsNode* sunNode() const noexcept { return nullptr; }
    GsNode* sceneStyleNode() const noexcept { return nullptr; }

private:
    uint32_t m_holderValue;
};
