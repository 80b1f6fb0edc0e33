/*
 * Chooses how finely a mesh of chords is drawn. Attaching stores the number of chords and their
 * sag and widens the mesh's box; meshFor then turns the seen size into a number of parts and keeps
 * the mesh that the derived class makes for it, falling back to the coarse one.
 */
#include "rendernodes/GsFinerChords.h"

#include "render/device/ADrawContext.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/TraversalState.h"
#include "render/scene/ViewFrustum.h"

#include <algorithm>
#include <cmath>

using namespace VYR::Graphics;
using VYR::Devices::SimpleMesh;

void GsFinerChords::attach(SimpleMesh& mesh, GsFinerChords& finer, size_t chords, double sag,
                           const VYR::Objects::double3& normal) {
    finer.m_chords = chords;
    finer.m_sag = sag;
    if (const float* box = mesh.ModelBox(); box && sag > 0) {
        float wider[6];
        for (int i = 0; i < 6; ++i) {
            const double bulge = sag * std::sqrt(std::max(0.0, 1 - normal[i % 3] * normal[i % 3]));
            wider[i] = box[i] + float(i < 3 ? -bulge : bulge);
        }
        mesh.ModelBox(wider);
    }
    GsFinerMeshes::attach(mesh, finer);
}

int GsFinerChords::partsFor(double pixels) const {
    constexpr double shown = 0.25;   // pixels
    constexpr size_t most = 1 << 18; // chords: a circle is round up to a million times nearer
    int parts = 1;
    // Four times the parts leave about a sixteenth of the sag: 10 pixels become 0.625, then 0.04,
    // so 16 parts. With 100 chords the limit stops at 1024 parts, since 4096 would make 409600
    // chords.
    for (double sag = m_sag * pixels; sag > shown && size_t(parts) * 4 * m_chords <= most; sag /= 16)
        parts *= 4;
    return parts;
}

VYR::Objects::AutoPtr<SimpleMesh> GsFinerChords::meshFor(SimpleMesh& mesh, SimpleMesh*, const ADrawContext& context,
                                                         const TraversalState& state) {
    constexpr double most = 1e9;
    const float* own = mesh.ModelBox();
    const double size = own ? std::max({own[3] - own[0], own[4] - own[1], own[5] - own[2]}) : 0;
    const SBox3 box = state.PlacedBox();
    if (!(size > 0) || state.OnScreen() || !box.IsBounded())
        return &mesh;
    const int parts = partsFor(std::min(ViewFrustum(context).PixelSize(box), most) / size);
    if (parts == 1)
        return &mesh;
    VYR::Objects::AutoPtr<SimpleMesh>& made = m_made[parts];
    // Null after a failure, so it is tried again at the next draw.
    if (!made)
        made = make(mesh, parts);
    return made ? made : VYR::Objects::AutoPtr<SimpleMesh>(&mesh);
}
