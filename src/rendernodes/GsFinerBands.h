#pragma once

#include "drawables/primitives/GsBandArcs.h"
#include "older/KV_Segment_Set.h"
#include "rendernodes/GsFinerChords.h"

#include <memory>

/// Given to the mesh of a wide polyline with arcs: makes others of it whose arcs have more corners. Made with the mesh,
/// asked on the draw thread.
class GsFinerBands final : public GsFinerChords {
public:
    /// The points are those that the mesh was made of, relative to the origin.
    static void attach(VYR::Devices::SimpleMesh& mesh, std::shared_ptr<const GsBandArcs> arcs,
                       const KV_Segment_Set& points, const VYR::Objects::double3& origin);

private:
    GsFinerBands(std::shared_ptr<const GsBandArcs> arcs, KV_Segment_Set points, const VYR::Objects::double3& origin);
    VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh> make(const VYR::Devices::SimpleMesh& coarse,
                                                         int parts) const override;

    const std::shared_ptr<const GsBandArcs> m_arcs;
    const KV_Segment_Set m_points; ///< four for each band
    const VYR::Objects::double3 m_origin;
};
