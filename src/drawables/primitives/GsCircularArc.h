#pragma once

#include "drawables/primitives/GsCircle.h"
#include "host/ZxGePoint3d.h"
#include "render/geometry/Curve.h"
#include "render/objects/AutoPtr.h"
#include "scene/GsGeometry.h"

/// An arc, sector or chord of a circle, kept as a curve. Main thread.
class GsCircularArc final : public GsGeometry {
public:
    /// The type is the host's; angles count from the start point.
    GsCircularArc(const ZxGePoint3d& centre, const ZxGePoint3d& start, const ZxGeVector3d& normal, uint32_t arcType,
                  double radius, double startAngle, double endAngle, bool filled, uint32_t drawFlags);
    /// Through three points.
    GsCircularArc(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3, bool filled);

    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::CircularArc; }
    std::string className() const override { return "GsCircularArc"; }
    /// Body: rendernodes/GsRenderNodeBuilders.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    bool segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const override;
    /// What isn't round afterwards is no circle.
    bool canTransformBy(const KV_Matrix& matrix) const override;
    void computeBounds(GsBounds& bounds) const override;
    void transformBy(const KV_Matrix& matrix) override;

    VYR::Objects::CircleArc<double>& curve() const noexcept { return *m_curve; }
    /// For meshes that hold several shapes.
    const KV_Segment_Set& points() const { return m_points ? m_points : m_points = plainPointsOfCurve(*m_curve); }

private:
    VYR::Objects::AutoPtr<VYR::Objects::CircleArc<double>> m_curve;
    mutable KV_Segment_Set m_points; ///< made when they are first asked for
};
