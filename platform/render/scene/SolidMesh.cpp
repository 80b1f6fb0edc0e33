/*
 * Builds triangle meshes for round solids and lets solids of the same kind and proportion share
 * one. For reduces a solid to its unit form and takes the mesh from a registry, or builds it
 * together with coarser versions for small sizes on screen. Draw then asks SeenAt for the coarsest
 * version that still looks round. The registry holds plain pointers guarded by a mutex, and a mesh
 * takes itself out in Delete. ForOne builds a mesh that isn't shared.
 */
#include "render/scene/SolidMesh.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <optional>

#include "render/device/ADrawContext.h"
#include "render/meshes/MeshEdges.h"
#include "render/meshes/MeshMaker.h"
#include "render/objects/Threads.h"
#include "render/scene/ViewFrustum.h"

namespace VYR::Graphics {

namespace {

using Solid = ASolid<double>;

/// The diameter in pixels up to which outlines stay within a quarter of one. Large spheres would need too many
/// triangles for that: they stay within three quarters.
double MostPixels(const Solid& solid, std::uint32_t corners) {
    // With n corners, a circle of diameter d strays from its outline by about d * (pi / n)² / 4,
    // which is a quarter of a pixel at d = (n / pi)². So 48 corners last up to about 233 pixels,
    // or 330 for solids round both ways.
    const double most = std::pow(corners / std::numbers::pi, 2);
    return solid.HowRound() != Solid::Roundness::BothWays ? most
           : corners < Solid::kPlainCorners               ? most / 2
                                                          : most * std::numbers::sqrt2;
}

/// Relative to the origin, with the given indices or its own.
AutoPtr<SimpleMesh> Build(AVirtualDevice* device, const Solid& solid, std::uint32_t corners, bool isFaceted,
                          std::optional<double3> wanted, double3& origin, AIndexBuffer* indices,
                          std::vector<std::uint32_t>& facets) {
    MeshMaker maker;
    solid.Triangulate(maker.Points, maker.Normals, maker.Indices, corners, 1, &facets);
    if (isFaceted)
        maker.Facet();
    origin = wanted ? *wanted : maker.ChooseOrigin();
    // Has to be found before the indices are dropped below, as the volume comes from the
    // triangles.
    const bool isOutside = maker.Volume(origin) > 0; // a negative radius turns a sphere inside out
    // Given indices replace those just made, so that meshes whose triangles join the same corners
    // share one buffer.
    if (indices)
        maker.Indices.clear();
    const AutoPtr<SimpleMesh> mesh = maker.Make(device, kTriangleList, origin);
    if (!mesh)
        return nullptr;
    if (indices)
        mesh->IndexBuffer(indices);
    if (isOutside)
        mesh->ClosedSkin(SimpleMesh::Skin::CounterClockwise);
    return mesh;
}

/// Edges run between the facets of the plain solid, however fine the mesh is.
void KeepFacets(SimpleMesh& mesh, std::uint32_t corners, std::vector<std::uint32_t> facets) {
    // The function attached owns the list and answers a copy at each call.
    if (corners > Solid::kPlainCorners)
        MeshPolygons::Attach(mesh, [facets = std::move(facets)] { return facets; });
}

} // namespace

std::uint32_t SolidMesh::CornersFor(const Solid& solid, double pixels) {
    // Both limits are reached exactly by doubling 48, four or seven times. A solid not round both
    // ways at 500 pixels gets 96 corners: 48 last up to 233 pixels, 96 up to about 934.
    const std::uint32_t most = solid.HowRound() == Solid::Roundness::BothWays ? 768 : 6144;
    std::uint32_t corners = Solid::kPlainCorners;
    while (corners < most && pixels > MostPixels(solid, corners))
        corners *= 2;
    return corners;
}

SolidMesh::SolidMesh(const SimpleMesh& mesh, const Solid& unit, const Key& key)
    : SimpleMesh(mesh), mKey(key), mDiameter(unit.Diameter()),
      mIsRoundAlong(unit.HowRound() == Solid::Roundness::BothWays) {}

AutoPtr<SolidMesh> SolidMesh::For(AVirtualDevice* device, const Solid& solid, std::uint32_t corners, bool isFaceted) {
    const AutoPtr<Solid> unit = solid.Unit();
    const Matrix4<double> place = solid.FromUnit();
    constexpr double kFlat = 1e-5;
    const double across = ScaleOf(place, 2), along = Length(double3(place.m[2][0], place.m[2][1], place.m[2][2]));
    // A solid counts as flat if one extent is at most 1e-5 of the other: 0.000001 against 1 is
    // refused. The strict comparison refuses two extents of 0 as well.
    if (!unit || !std::isfinite(solid.Proportion()) || !(std::min(across, along) > kFlat * std::max(across, along)))
        return nullptr;
    return Make(device, *unit, corners, isFaceted);
}

AutoPtr<SimpleMesh> SolidMesh::ForOne(AVirtualDevice* device, const Solid& solid, std::uint32_t corners, bool isFaceted,
                                      double3& origin) {
    std::vector<std::uint32_t> facets;
    const AutoPtr<SimpleMesh> mesh = Build(device, solid, corners, isFaceted, std::nullopt, origin, nullptr, facets);
    if (mesh)
        KeepFacets(*mesh, corners, std::move(facets));
    return mesh;
}

SolidMesh::Known& SolidMesh::AllKnown() {
    static Known known;
    return known;
}

// The caller holds the mutex. As the map has no references, it can still show a mesh whose last
// one is gone and whose Delete waits for that mutex. AddRef then answers 1, the count is put back,
// and the mesh passes for not found.
AutoPtr<SolidMesh> SolidMesh::Use(const std::map<Key, SolidMesh*>::iterator& known) {
    // One without references is about to go.
    if (known->second->AddRef() == 1) {
        known->second->RefCount(0);
        return nullptr;
    }
    // The pointer takes its own reference before the one from AddRef is given back, so the count
    // can't drop to 0 in between.
    const AutoPtr<SolidMesh> mesh = known->second;
    mesh->ReleaseRef();
    return mesh;
}

void SolidMesh::Delete() {
    {
        Known& known = AllKnown();
        const std::lock_guard lock(known.mutex);
        // A newer mesh may have taken the key meanwhile; its entry has to stay.
        if (const auto own = known.meshes.find(mKey); own != known.meshes.end() && own->second == this)
            known.meshes.erase(own);
    }
    // Called after the lock has ended: mFewer may hold another SolidMesh, whose Delete takes the
    // same mutex.
    SimpleMesh::Delete();
}

AutoPtr<SolidMesh> SolidMesh::Make(AVirtualDevice* device, const Solid& unit, std::uint32_t corners, bool isFaceted) {
    const Key key(typeid(unit), corners, isFaceted, unit.Proportion());
    Known& known = AllKnown();
    // Declared outside the locked block, because giving up a last reference runs Delete, which
    // locks the mutex again.
    AutoPtr<SolidMesh> alike; // its triangles join the same corners
    {
        const std::lock_guard lock(known.mutex);
        const auto next = known.meshes.lower_bound(key);
        // The proportion comes last in the key, so the neighbours of the place found are the
        // closest in proportion among those alike in the rest. An exact match is the first of the
        // two and thus wins.
        for (const auto& near : {next, next == known.meshes.begin() ? next : std::prev(next)})
            if (near != known.meshes.end() && !alike &&
                std::tie(std::get<0>(near->first), std::get<1>(near->first), std::get<2>(near->first)) ==
                    std::tie(std::get<0>(key), std::get<1>(key), std::get<2>(key)))
                alike = Use(near);
        if (alike && alike->mKey == key)
            return alike;
    }
    double3 origin;
    std::vector<std::uint32_t> facets;
    const AutoPtr<SimpleMesh> mesh =
        Build(device, unit, corners, isFaceted, double3(), origin, alike ? alike->IndexBuffer() : nullptr, facets);
    if (!mesh)
        return nullptr;
    const AutoPtr<SolidMesh> made = new SolidMesh(*mesh, unit, key);
    // Runs without the lock, since for faceted meshes it calls Make again.
    made->AddFewer(device, unit, alike.Get());
    KeepFacets(*made, corners, std::move(facets));
    const std::lock_guard lock(known.mutex);
    // Another thread may have entered the same key during the build. This mesh then replaces the
    // other, which lives on with its users.
    known.meshes[key] = made.Get();
    return made;
}

void SolidMesh::AddFewer(AVirtualDevice* device, const Solid& unit, const SolidMesh* alike) {
    const auto [type, corners, isFaceted, proportion] = mKey;
    constexpr std::uint32_t fewest = 12;
    if (isFaceted) {
        // Facets too small to be told from each other look like a round surface.
        constexpr std::size_t tiny = 2;
        // Takes over the two coarsest smooth versions, those with 12 and 16 corners.
        const AutoPtr<SolidMesh> smooth = Make(device, unit, Solid::kPlainCorners, false);
        if (smooth)
            mFewer.assign(smooth->mFewer.begin(), smooth->mFewer.begin() + tiny);
        // The inner call has just kPlainCorners, so it doesn't come here again and the recursion
        // ends.
        if (corners > Solid::kPlainCorners)
            if (const AutoPtr<SolidMesh> plain = Make(device, unit, Solid::kPlainCorners, true))
                mFewer.push_back({MostPixels(unit, Solid::kPlainCorners), plain.Get()});
        return;
    }
    for (std::uint32_t fewer = fewest; fewer < corners; fewer += 4) {
        // Fewer corners must divide the full number, so that they fall on existing ones: 48 leaves
        // 12, 16 and 24.
        if (corners % fewer != 0)
            continue;
        // A copy that keeps the vertices; only its indices are replaced.
        const AutoPtr<SimpleMesh> mesh = new SimpleMesh(*this);
        if (alike) {
            // The other mesh has as many corners and so the same steps in the same order; the size
            // of mFewer is the index of the step being added.
            mesh->IndexBuffer(alike->mFewer[mFewer.size()].mesh->IndexBuffer());
        } else {
            MeshMaker maker;
            unit.Triangulate(maker.Points, maker.Normals, maker.Indices, corners, corners / fewer);
            const AutoPtr<SimpleMesh> made = maker.Make(device, kTriangleList, double3());
            if (!made)
                return;
            mesh->IndexBuffer(made->IndexBuffer());
        }
        mFewer.push_back({MostPixels(unit, fewer), mesh});
    }
}

SimpleMesh& SolidMesh::SeenAt(const Matrix4<double>& world, const ADrawContext& context) {
    SBox3 box(ModelBox());
    box.TransformAndRebox(world);
    const double pixels =
        ViewFrustum::OfPicture(context, box).MostPixels(box, mDiameter * ScaleOf(world, mIsRoundAlong ? 3 : 2));
    // The limits rise along the list, so the first that fits has the fewest corners. With 48
    // corners and a solid not round both ways they are about 14.6, 25.9 and 58.4: 20 pixels take
    // the second, 100 this mesh itself.
    const auto seen = std::ranges::find_if(mFewer, [&](const Seen& fewer) { return pixels <= fewer.most; });
    return seen != mFewer.end() ? *seen->mesh : *this;
}

// Names the base's Draw outright: SeenAt may answer this very mesh, and a virtual call would then
// never end.
void SolidMesh::Draw(ADrawContext& context) { SeenAt(context.ExactWorldMatrix(), context).SimpleMesh::Draw(context); }

void SolidMesh::RequireVertexFormat(AVertexFormat* format, bool) {
    // At once: the next effect may want other fields.
    ComputeMissingVertexData(format);
    for (const Seen& fewer : mFewer)
        fewer.mesh->ComputeMissingVertexData(format);
}

} // namespace VYR::Graphics
