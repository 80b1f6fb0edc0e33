#pragma once

#include "drawables/attributes/GsAttributes.h"
#include "scene/GsAttributeNode.h"
#include "styles/GsVisualStyle.h"

class GsModel;
class ZxGiVisualStyle;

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
    void draw(GsViewState& view) override;
    bool regenerate(GsViewState& view) override;
    void invalidateSelf(uint32_t mode) override;

    /// The style changes only some properties of the one below it.
    bool isPartial() const { return m_changes.get() != nullptr; }
    GsVisualStyle on(const GsVisualStyle& below) const;

protected:
    void applyToView(GsViewState& view) override;

private:
    void takeStyle(const ZxGiVisualStyle& style);

    GsVisualStyle m_style;
    GsPtr<GsVisualStyleAttribute> m_changes; ///< null for a whole style
};

/// The node of a visual-style object, made when there is none; null without an object.
GsPtr<GsVisualStyleNode> getOrCreateVisualStyleNode(GsModel& model, ZxDbObjectId id);
