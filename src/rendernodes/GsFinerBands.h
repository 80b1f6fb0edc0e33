#pragma once

#include "drawables/primitives/GsBandArcs.h"
#include "older/KV_Segment_Set.h"
#include "rendernodes/GsRoundRenderNode.h"

#include <map>
#include <memory>

/// Given to the mesh of a wide polyline with arcs: makes others of it whose arcs have more corners. Made with the mesh,
/// asked on the draw thread.
class GsFinerBands final : public GsFinerMeshes {
public:
    /// The points are those that the mesh was made of, relative to the origin.
    static void attach(VYR::Devices::SimpleMesh& mesh, std::shared_ptr<const GsBandArcs> arcs,
                       const KV_Segment_Set& points, const VYR::Objects::double3& origin);

private:
    VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh> meshFor(VYR::Devices::SimpleMesh& mesh,
                                                            VYR::Devices::SimpleMesh* last,
                                                            const VYR::Devices::ADrawContext& context,
                                                            const VYR::Graphics::TraversalState& state) override;
    /// How many parts a chord must have to seem round where the mesh's unit has that many pixels: 1, 4, 16 and so on.
    int partsFor(double pixels) const;
    /// The mesh itself for one part.
    VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh> meshOf(VYR::Devices::SimpleMesh& coarse, int parts);
    GsFinerBands(std::shared_ptr<const GsBandArcs> arcs, KV_Segment_Set points, const VYR::Objects::double3& origin);
    VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh> make(const VYR::Devices::SimpleMesh& coarse, int parts) const;

    const std::shared_ptr<const GsBandArcs> m_arcs;
    const KV_Segment_Set m_points; ///< four for each band
    const VYR::Objects::double3 m_origin;
    double m_sag = 0; ///< how far chords lie inside their arcs, at most
    std::map<int, VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh>> m_made;
};
