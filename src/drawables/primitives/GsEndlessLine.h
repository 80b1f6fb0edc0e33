#pragma once

#include "host/ZxGePoint3d.h"
#include "render/geometry/AModel.h"
#include "render/objects/AutoPtr.h"
#include "scene/GsGeometry.h"

/// A line without end, in one direction or in both. Main thread.
class GsAbstractLine : public GsGeometry {
public:
    /// Cuts the line through two points in homogeneous clip coordinates to what the view shows of it. False: nothing.
    virtual bool clipHomogeneous(VYR::Objects::double4& start, VYR::Objects::double4& end, bool atNear,
                                 bool atFar) const = 0;

    const ZxGePoint3d basePoint, throughPoint;

protected:
    GsAbstractLine(const ZxGePoint3d& base, const ZxGePoint3d& through, uint32_t drawFlags)
        : GsGeometry(drawFlags), basePoint(base), throughPoint(through) {}
};

/// Without end in both directions.
class GsXLine final : public GsAbstractLine {
public:
    GsXLine(const ZxGePoint3d& point, const ZxGePoint3d& through, uint32_t drawFlags);

    uint32_t drawableType() const noexcept override { return GsDrawableType::XLine; }
    std::string className() const override { return "GsXLine"; }
    /// Body: rendernodes/GsRenderNodeBuilders.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    bool clipHomogeneous(VYR::Objects::double4& start, VYR::Objects::double4& end, bool atNear,
                         bool atFar) const override;

private:
    VYR::Objects::AutoPtr<VYR::Objects::XLine<double>> m_line;
};

/// Begins at the first point.
class GsRay final : public GsAbstractLine {
public:
    GsRay(const ZxGePoint3d& start, const ZxGePoint3d& through, uint32_t drawFlags);

    uint32_t drawableType() const noexcept override { return GsDrawableType::Ray; }
    std::string className() const override { return "GsRay"; }
    /// Body: rendernodes/GsRenderNodeBuilders.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    bool clipHomogeneous(VYR::Objects::double4& start, VYR::Objects::double4& end, bool atNear,
                         bool atFar) const override;

private:
    VYR::Objects::AutoPtr<VYR::Objects::Ray<double>> m_line;
};
