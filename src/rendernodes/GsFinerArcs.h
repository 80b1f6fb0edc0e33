#pragma once

#include "drawables/primitives/GsPolyline.h"
#include "rendernodes/GsFinerChords.h"

#include <vector>

/// Given to the mesh of a polyline some of whose segments are chords of arcs.
class GsFinerArcs final : public GsFinerChords {
public:
    using Arc = GsPolylineWithMarkers::Segments;
    static void attach(VYR::Devices::SimpleMesh& mesh, const KV_Segment_Set& points, const std::vector<Arc>& arcs);

private:
    GsFinerArcs(KV_Segment_Set points, const std::vector<Arc>& arcs);
    VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh> make(const VYR::Devices::SimpleMesh& coarse,
                                                         int parts) const override;

    const KV_Segment_Set m_points;
    std::vector<VYR::Objects::double3> m_centres; ///< of each segment's arc; those of a straight one: its start
};
