#pragma once

#include "drawables/primitives/GsBandArcs.h"
#include "older/KV_Segment_Set.h"
#include "rendernodes/GsRoundRenderNode.h"

#include <map>
#include <memory>

/// Given to the mesh of a wide polyline with arcs: makes others of it in which several parts stand in place of each
/// piece of an arc, the nearer it is seen the more. Made with the mesh, asked on the draw thread.
class GsFinerBands final : public GsFinerMeshes {
public:
    /// The points are those that the mesh was made of, relative to the origin.
    static void attach(VYR::Devices::SimpleMesh& mesh, std::shared_ptr<const GsBandArcs> arcs,
                       const KV_Segment_Set& points, const VYR::Objects::double3& origin);

private:
    GsFinerBands(std::shared_ptr<const GsBandArcs> arcs, KV_Segment_Set points, const VYR::Objects::double3& origin);
    VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh> meshFor(VYR::Devices::SimpleMesh& mesh,
                                                            VYR::Devices::SimpleMesh* last,
                                                            const VYR::Devices::ADrawContext& context,
                                                            const VYR::Graphics::TraversalState& state) override;
    /// Null when it can't.
    VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh> make(const VYR::Devices::SimpleMesh& coarse, int parts) const;

    const std::shared_ptr<const GsBandArcs> m_arcs;
    const KV_Segment_Set m_points; ///< four for each band
    const VYR::Objects::double3 m_origin;
    double m_sag = 0; ///< how far the pieces lie inside their arcs at most
    std::map<int, VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh>> m_made;
};
