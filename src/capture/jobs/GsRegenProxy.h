#pragma once

#include "scene/GsDrawable.h"

/// Stands in a regeneration's results for faceted content or text that is worked out later, off the main thread.
class GsRegenProxy : public GsDrawable {
public:
    /// Appends the drawables that it stands for.
    virtual void expand(GsDrawableList& drawables) = 0;

    void draw(GsViewState&) override {}
    void addTransformedBounds(GsBounds&, MatrixStack&) const override {}
    void addBounds(GsBounds&) const override {}
    uint32_t drawableType() const noexcept override { return GsDrawableType::RegenProxy; }
    std::string className() const override { return "GsRegenProxy"; }
    void accept(GsVisitor& visitor) override;
};
