#pragma once

#include "frame/GsVisualStyle.h"
#include "model/GsAttributeNode.h"

/// The node of a host visual style; drawing it puts the style into force, unless the viewport has one. Main thread.
class GsVisualStyleNode final : public GsAttributeNode {
public:
    using GsAttributeNode::GsAttributeNode;
    /// The style of what names none; made once, always valid.
    static const GsPtr<GsNode>& defaultNode();

    uint32_t drawableType() const noexcept override { return GsDrawableType::VisualStyleNode; }
    std::string className() const override { return "GsVisualStyleNode"; }
    void accept(GsVisitor& visitor) override;
    uint32_t attributeKind() const override { return kVisualStyleNode; }
    void draw(GsView& view) override;
    bool regenerate(GsView& view) override;
    void invalidateSelf(uint32_t mode) override;

    const GsVisualStyle& style() const { return m_style; }

protected:
    void applyToView(GsView& view) override;

private:
    GsVisualStyle m_style;
};

/// The node of a visual-style object, made when there is none; null without an object.
GsPtr<GsVisualStyleNode> getOrCreateVisualStyleNode(GsModel& model, ZxDbObjectId id);
