#pragma once

#include "host/ZxGePoint3d.h"
#include "render/geometry/AModel.h"
#include "render/objects/AutoPtr.h"
#include "scene/GsGeometry.h"

/// A line without end in both directions. Main thread.
class GsXLine final : public GsGeometry {
public:
    GsXLine(const ZxGePoint3d& point, const ZxGePoint3d& through, uint32_t drawFlags);

    uint32_t drawableType() const noexcept override { return GsDrawableType::XLine; }
    std::string className() const override { return "GsXLine"; }
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;

private:
    VYR::Objects::AutoPtr<VYR::Objects::XLine<double>> m_line;
};

/// A line that begins at a point and has no end. Main thread.
class GsRay final : public GsGeometry {
public:
    GsRay(const ZxGePoint3d& start, const ZxGePoint3d& through, uint32_t drawFlags);

    uint32_t drawableType() const noexcept override { return GsDrawableType::Ray; }
    std::string className() const override { return "GsRay"; }
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;

private:
    VYR::Objects::AutoPtr<VYR::Objects::Ray<double>> m_line;
};
