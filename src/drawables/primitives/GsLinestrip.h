#pragma once

#include "drawables/primitives/GsResourceCache.h"
#include "older/KV_Segment_Set.h"
#include "scene/GsGeometry.h"

struct ZxGePoint3d;

/// Runs of line segments that share one point set, with a marker for each segment or one for all. Main thread.
class GsLinestrip : public GsGeometry {
public:
    GsLinestrip(KV_Segment_Set points, uint32_t drawFlags);
    ~GsLinestrip() override;

    void draw(GsViewState& view) override;
    uint32_t drawableType() const noexcept override { return GsDrawableType::Linestrip; }
    std::string className() const override { return "GsLinestrip"; }
    void accept(GsVisitor& visitor) override;
    /// Body: rendernodes/GsRenderNodeBuilders.cpp
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;
    int64_t gsMarker(int32_t index) const override;
    bool hasSingleMarker() const override { return m_markers.empty(); }
    bool segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const override;
    GsPtr<GsDrawable> cloneForSubHighlight(const GsMarkerList& markers) override;
    bool canTransformBy(const KV_Matrix&) const override { return true; }
    void computeBounds(GsBounds& bounds) const override;
    void transformBy(const KV_Matrix& matrix) override;

    virtual void setSegmentMarkers(std::vector<int64_t> markers) { m_markers = std::move(markers); }
    virtual size_t segmentCount() const;
    virtual int32_t maxSegmentIndex() const;

    const KV_Segment_Set& points() const noexcept { return m_points; }
    const std::vector<int64_t>& segmentMarkers() const noexcept { return m_markers; }
    GsResourceCache<VYR::Devices::IRenderGeom>& renderGeometryCache() noexcept { return m_renderGeometry; }

protected:
    KV_Segment_Set m_points;

private:
    GsResourceCache<VYR::Devices::IRenderGeom> m_renderGeometry;
    std::vector<int64_t> m_markers;
};

/// The points of several linestrips behind each other, and a marker for each segment.
struct CombinedLinestrips {
    explicit CombinedLinestrips(const std::vector<GsLinestrip*>& members);
    /// What else a combined one takes from its first member.
    static void copyFlags(GsLinestrip& combined, const GsLinestrip& first);

    KV_Segment_Set points;
    std::vector<int64_t> markers;
};

/// Pairs of points, each a line; at least one.
GsPtr<GsLinestrip> makeLineSegments(uint32_t count, const ZxGePoint3d* points, uint32_t drawFlags);

/// Appends linestrips of the same kind as one.
void mergeLinestripBatch(const std::vector<GsPtr<GsLinestrip>>& linestrips, GsDrawableList& merged);
