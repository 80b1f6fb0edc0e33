#pragma once

#include "drawables/primitives/GsArcChain.h"
#include "drawables/primitives/GsResourceCache.h"
#include "drawables/primitives/KvPointSets.h"
#include "render/objects/AutoPtr.h"
#include "scene/GsGeometry.h"

/// A chain of line segments. All have the drawable's marker, or each has its own: the base marker and its number.
/// Released ones are used again. Main thread.
class GsPolyline : public GsGeometry {
public:
    explicit GsPolyline(uint32_t drawFlags);
    GsPolyline(uint32_t count, const ZxGePoint3d* points, uint32_t drawFlags);
    ~GsPolyline() override;

    void draw(GsViewState& view) override;
    void release() noexcept override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::Polyline; }
    std::string className() const override { return "GsPolyline"; }
    void accept(GsVisitor& visitor) override;
    /// Body: rendernodes/GsRenderNodeBuilders.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    void reset() override;
    /// 0 for a segment that isn't there.
    int64_t gsMarker(int32_t index) const override;
    bool hasSingleMarker() const override { return baseMarker == -1; }
    bool segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const override;
    GsPtr<GsDrawable> cloneForSubHighlight(const GsMarkerList& markers) override;
    bool canTransformBy(const KV_Matrix&) const override { return true; }
    void computeBounds(GsBounds& bounds) const override;
    void transformBy(const KV_Matrix& matrix) override;

    void setPoints(uint32_t count, const ZxGePoint3d* points) { m_points = makePolylinePointSet(count, points); }
    void setPointSet(KV_Segment_Set points) { m_points = std::move(points); }
    /// Empty for a polyline without points.
    const KV_Segment_Set& points() const noexcept { return m_points; }
    int32_t pointCount() const { return m_points ? m_points->point_count() : 0; }
    /// Whether it ends where it starts.
    bool isClosed() const;
    GsResourceCache<VYR::Devices::IRenderGeom>& renderGeometryCache() noexcept { return m_renderGeometry; }

    int64_t baseMarker = -1; ///< -1: the selection marker counts for all

private:
    GsResourceCache<VYR::Devices::IRenderGeom> m_renderGeometry;
    KV_Segment_Set m_points;
};

/// A polyline with any marker for each segment, or with arcs.
class GsPolylineWithMarkers final : public GsPolyline {
public:
    /// One marker for each segment; null: the selection marker counts for all.
    GsPolylineWithMarkers(uint32_t count, const ZxGePoint3d* points, const int64_t* markers, uint32_t drawFlags,
                          std::vector<GsArcChain::Arc> arcs = {});

    uint32_t drawableType() const noexcept override { return GsDrawableType::PolylineWithMarkers; }
    std::string className() const override { return "GsPolylineWithMarkers"; }
    void draw(GsViewState& view) override;
    /// -1 beyond the last segment.
    int64_t gsMarker(int32_t index) const override;
    bool hasSingleMarker() const override { return m_runs.empty(); }
    bool segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const override;
    GsPtr<GsDrawable> cloneForSubHighlight(const GsMarkerList& markers) override;
    /// What isn't round afterwards has no arcs.
    bool canTransformBy(const KV_Matrix& matrix) const override;
    void computeBounds(GsBounds& bounds) const override;
    void transformBy(const KV_Matrix& matrix) override;

    /// Those of a line without dashes, as it is drawn with some: each arc and what lies between them by itself.
    std::vector<GsPtr<GsPolyline>> dashedPieces() const;

    /// Null without arcs.
    GsArcChain* curve() const noexcept { return m_curve.Get(); }

private:
    void findCurve();

    /// Segments with equal markers, up to the last one.
    struct Run {
        int64_t last;
        int64_t marker;
    };
    std::vector<Run> m_runs;
    const std::vector<GsArcChain::Arc> m_arcs;
    VYR::Objects::AutoPtr<GsArcChain> m_curve;
};

/// A released or new polyline without points.
GsPtr<GsPolyline> acquirePolyline(uint32_t drawFlags);
