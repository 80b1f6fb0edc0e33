#pragma once

#include "drawables/GsGeometry.h"
#include "twod/GsFillData.h"

/// A filled area: a hatch, a gradient or a plain colour inside a boundary. Main thread.
class GsFill final : public GsGeometry {
public:
    GsFill(GsPtr<GsFillData> data, uint32_t drawFlags) : GsGeometry(drawFlags), m_data(std::move(data)) {}

    uint32_t drawableType() const noexcept override { return GsDrawableType::Fill; }
    std::string className() const override { return "GsFill"; }
    void computeBounds(GsBounds& bounds) const override { bounds = m_data->bounds(); }
    GsFillData& fillData() const noexcept { return *m_data; }

private:
    GsPtr<GsFillData> m_data;
};
