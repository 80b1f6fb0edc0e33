#pragma once

#include "host/ZxGePoint3d.h"
#include "older/KV_Segment_Set.h"
#include "render/geometry/Curve.h"
#include "render/objects/AutoPtr.h"
#include "scene/GsGeometry.h"

/// The curve as lines, or as triangles when it is filled, smooth where it is seen so many pixels large.
KV_Segment_Set pointsOfCurve(const VYR::Objects::Curve<double>& curve, double pixels);
/// Where it is seen so small that fewer would gain nothing.
KV_Segment_Set plainPointsOfCurve(const VYR::Objects::Curve<double>& curve);

/// Whether the matrix makes circles of circles.
bool keepsCirclesRound(const KV_Matrix& matrix);

/// A circle or a disc, kept as a curve: nothing here cuts it into lines. Main thread.
class GsCircle final : public GsGeometry {
public:
    GsCircle(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal, bool filled, uint32_t drawFlags);
    /// Through three points.
    GsCircle(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3, bool filled);

    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::Circle; }
    std::string className() const override { return "GsCircle"; }
    /// Body: rendernodes/GsRenderNodeBuilders.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    bool segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const override;
    /// What isn't round afterwards is no circle.
    bool canTransformBy(const KV_Matrix& matrix) const override;
    void computeBounds(GsBounds& bounds) const override;
    void transformBy(const KV_Matrix& matrix) override;

    VYR::Objects::Circle<double>& curve() const noexcept { return *m_curve; }
    /// For meshes that hold several shapes.
    const KV_Segment_Set& points() const { return m_points ? m_points : m_points = plainPointsOfCurve(*m_curve); }

private:
    VYR::Objects::AutoPtr<VYR::Objects::Circle<double>> m_curve;
    mutable KV_Segment_Set m_points; ///< made when they are first asked for
};
