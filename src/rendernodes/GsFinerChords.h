#pragma once

#include "rendernodes/GsRoundRenderNode.h"

#include <map>

/// Makes meshes of chords anew with several parts in place of each, which lie on the arc: the nearer it is seen the
/// more. Made with the mesh, asked on the draw thread.
class GsFinerChords : public GsFinerMeshes {
protected:
    /// Of so many chords, which lie that far inside their arcs at most. These bulge out of the mesh's box, but never
    /// out of their plane, which tells what lies on them.
    static void attach(VYR::Devices::SimpleMesh& mesh, GsFinerChords& finer, size_t chords, double sag,
                       const VYR::Objects::double3& normal);
    /// Null when it can't.
    virtual VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh> make(const VYR::Devices::SimpleMesh& coarse,
                                                                 int parts) const = 0;

private:
    VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh> meshFor(VYR::Devices::SimpleMesh& mesh,
                                                            VYR::Devices::SimpleMesh* last,
                                                            const VYR::Devices::ADrawContext& context,
                                                            const VYR::Graphics::TraversalState& state) override;
    /// How many parts a chord must have to seem round where the mesh's unit has that many pixels: 1, 4, 16 and so on.
    int partsFor(double pixels) const;

    size_t m_chords = 0;
    double m_sag = 0;
    std::map<int, VYR::Objects::AutoPtr<VYR::Devices::SimpleMesh>> m_made;
};
