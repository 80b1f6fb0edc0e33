#pragma once

#include "fills/GsFillData.h"
#include "scene/GsGeometry.h"

/// An area with a hatch, a gradient or one colour. Main thread.
class GsFill final : public GsGeometry {
public:
    GsFill(GsPtr<GsFillData> fill, uint32_t drawFlags) : GsGeometry(drawFlags), m_fill(std::move(fill)) {}

    void draw(GsViewState& view) override { drawInPlace(view); }
    uint32_t drawableType() const noexcept override { return GsDrawableType::Fill; }
    std::string className() const override { return "GsFill"; }
    /// Body: rendernodes/GsFillNodes.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    void computeBounds(GsBounds& bounds) const override;

private:
    const GsPtr<GsFillData> m_fill;
};
