#pragma once

#include "host/ZxGiVisualStyle.h"
#include "scene/GsDrawable.h"
#include "scene/GsVisitor.h"

/// Carries a copy of a host visual style from where it was recorded to the node that keeps it. Never changes.
class GsZxGiVisualStyleWrapper final : public GsDrawable {
public:
    explicit GsZxGiVisualStyleWrapper(const ZxGiVisualStyle& style) : m_style(style) {}

    const ZxGiVisualStyle& style() const noexcept { return m_style; }
    void draw(GsViewState&) override {}
    void addTransformedBounds(GsBounds&, MatrixStack&) const override {}
    void addBounds(GsBounds&) const override {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::VisualStyleWrapper; }
    std::string className() const override { return "GsZxGiVisualStyleWrapper"; }
    void accept(GsVisitor& visitor) override { visitor.visitDrawable(*this); }

private:
    const ZxGiVisualStyle m_style;
};
