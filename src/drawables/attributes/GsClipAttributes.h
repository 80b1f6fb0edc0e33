/*
 * Pairs an attribute that starts clipping at a boundary with one that ends it. Both act in drawing
 * and in the bounds pass, and they must nest like brackets.
 */
#pragma once

#include "drawables/attributes/GsAttributes.h"

#include <memory>

class GsSectioning;

/// Cuts what follows at a clip boundary, until the matching pop.
class GsPushClip final : public GsAttribute {
public:
    explicit GsPushClip(std::unique_ptr<GsSectioning> sectioning);
    // Defined in the source file, where GsSectioning is complete, as unique_ptr needs that to
    // delete it.
    ~GsPushClip() override;

    void draw(GsViewState& view) override;
    void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::PushClip; }
    void accept(GsVisitor& visitor) override { visitor.visitPushClip(*this); }
    // Call it just on an attribute made with a sectioning.
    const GsSectioning& sectioning() const noexcept { return *m_sectioning; }

private:
    std::unique_ptr<GsSectioning> m_sectioning;
};

class GsPopClip final : public GsAttribute {
public:
    void draw(GsViewState& view) override;
    void addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::PopClip; }
    void accept(GsVisitor& visitor) override { visitor.visitPopClip(*this); }
};
