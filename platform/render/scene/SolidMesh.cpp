#include "render/scene/SolidMesh.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <tuple>
#include <typeindex>

#include "render/device/ADrawContext.h"
#include "render/meshes/MeshEdges.h"
#include "render/meshes/MeshMaker.h"
#include "render/objects/Threads.h"
#include "render/scene/ViewFrustum.h"

namespace VYR::Graphics {

namespace {

using Solid = ASolid<double>;

constexpr std::uint32_t kFewest = 12;

/// The diameter in pixels up to which outlines stay within a quarter of one.
double MostPixels(const Solid& solid, std::uint32_t corners) {
    const double size = corners / std::numbers::pi;
    return solid.HowRound() == Solid::Roundness::BothWays ? size * size / 2 : size * size;
}

} // namespace

std::uint32_t SolidMesh::CornersFor(const Solid& solid, double pixels) {
    const std::uint32_t most = solid.HowRound() == Solid::Roundness::BothWays ? 768 : 6144;
    std::uint32_t corners = Solid::kPlainCorners;
    while (corners < most && pixels > MostPixels(solid, corners))
        corners *= 2;
    return corners;
}

SolidMesh::SolidMesh(const SimpleMesh& mesh, const Solid& unit, std::uint32_t corners)
    : SimpleMesh(mesh), mDiameter(unit.Diameter()), mIsRoundAlong(unit.HowRound() == Solid::Roundness::BothWays),
      mMostPixels(Graphics::MostPixels(unit, corners)) {}

AutoPtr<SolidMesh> SolidMesh::For(AVirtualDevice* device, const Solid& solid, std::uint32_t corners, bool isFaceted) {
    const AutoPtr<Solid> unit = solid.Unit();
    const Matrix4<double> place = solid.FromUnit();
    constexpr double kFlat = 1e-5;
    const double across = ScaleOf(place, 2), along = Length(double3(place.m[2][0], place.m[2][1], place.m[2][2]));
    if (!unit || !std::isfinite(solid.Proportion()) || !(std::min(across, along) > kFlat * std::max(across, along)))
        return nullptr;
    return Make(device, *unit, corners, isFaceted);
}

AutoPtr<SolidMesh> SolidMesh::Make(AVirtualDevice* device, const Solid& unit, std::uint32_t corners, bool isFaceted) {
    using Key = std::tuple<std::type_index, double, std::uint32_t, bool>;
    static Threads::Mutex mutex;
    static std::map<Key, AutoPtr<SolidMesh>> meshes;
    const Key key(typeid(unit), unit.Proportion(), corners, isFaceted);
    {
        const std::lock_guard lock(mutex);
        if (const auto known = meshes.find(key); known != meshes.end())
            return known->second;
    }
    double3 origin;
    const AutoPtr<SimpleMesh> mesh = MakeSolidMesh(device, unit, corners, isFaceted, origin);
    if (!mesh)
        return nullptr;
    const AutoPtr<SolidMesh> made = new SolidMesh(*mesh, unit, corners);
    // Facets too small to be told from each other look like a round surface.
    if (corners > kFewest)
        made->mFewer = !isFaceted ? Make(device, unit, corners % 3 ? corners / 4 * 3 : corners / 3 * 2, false)
                       : corners > Solid::kPlainCorners ? Make(device, unit, corners / 2, true)
                                                        : Make(device, unit, 16, false);
    const std::lock_guard lock(mutex);
    std::erase_if(meshes, [](const auto& entry) { return entry.second->RefCount() == 1; });
    return meshes.try_emplace(key, made).first->second;
}

void SolidMesh::Draw(ADrawContext& context) {
    const Matrix4<double>& world = context.ExactWorldMatrix();
    SBox3 box(ModelBox());
    box.TransformAndRebox(world);
    const double pixels =
        ViewFrustum::OfPicture(context, box).MostPixels(box, mDiameter * ScaleOf(world, mIsRoundAlong ? 3 : 2));
    SolidMesh* drawn = this;
    while (drawn->mFewer && drawn->mFewer->mMostPixels >= pixels)
        drawn = drawn->mFewer.Get();
    drawn->SimpleMesh::Draw(context);
}

void SolidMesh::RequireVertexFormat(AVertexFormat* format, bool) {
    // At once: the next effect may want other fields.
    for (SolidMesh* mesh = this; mesh; mesh = mesh->mFewer.Get())
        mesh->ComputeMissingVertexData(format);
}

AutoPtr<SimpleMesh> MakeSolidMesh(AVirtualDevice* device, const Solid& solid, std::uint32_t corners, bool isFaceted,
                                  double3& origin) {
    MeshMaker maker;
    std::vector<std::uint32_t> facets;
    solid.Triangulate(maker.Points, maker.Normals, maker.Indices, corners, &facets);
    if (isFaceted)
        maker.Facet();
    origin = maker.ChooseOrigin();
    const AutoPtr<SimpleMesh> mesh = maker.Make(device, kTriangleList, origin);
    if (mesh && maker.Volume(origin) > 0) // a negative radius turns a sphere inside out
        mesh->ClosedSkin(SimpleMesh::Skin::CounterClockwise);
    if (mesh && corners > Solid::kPlainCorners)
        MeshPolygons::Attach(*mesh, [facets = std::move(facets)] { return facets; });
    return mesh;
}

} // namespace VYR::Graphics
