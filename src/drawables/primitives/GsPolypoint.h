#pragma once

#include "host/ZxGePoint3d.h"
#include "older/KV_Segment_Set.h"
#include "render/geometry/AModel.h"
#include "render/objects/AutoPtr.h"
#include "scene/GsGeometry.h"

class GsPoint;

/// Many points, each with a marker of its own or all with one. Main thread.
class GsPolypoint final : public GsGeometry {
public:
    /// The markers may be null.
    GsPolypoint(uint32_t count, const ZxGePoint3d* points, const int64_t* markers, uint32_t drawFlags);

    uint32_t drawableType() const noexcept override { return GsDrawableType::Polypoint; }
    std::string className() const override { return "GsPolypoint"; }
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

    VYR::Objects::PointArray<double>& points() const noexcept { return *m_points; }
    /// The same, for meshes with those of others; made when it is asked for first.
    const KV_Segment_Set& pointSet() const;
    const std::vector<int64_t>& markers() const noexcept { return m_markers; }

    uint32_t pointWord = 0; ///< how the host wants the points shown

private:
    VYR::Objects::AutoPtr<VYR::Objects::PointArray<double>> m_points;
    mutable KV_Segment_Set m_pointSet;
    std::vector<int64_t> m_markers;
};

/// Several points as one drawable.
void mergePointBatch(const std::vector<GsPtr<GsPoint>>& points, GsDrawableList& merged);
