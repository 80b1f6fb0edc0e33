#include "render/meshes/MeshEdges.h"

#include <cmath>
#include <cstring>
#include <numbers>
#include <unordered_map>

#include "render/meshes/MeshReader.h"
#include "render/meshes/SimpleMesh.h"

namespace VYR::Graphics {

namespace {

struct PlaceHash {
    std::size_t operator()(const float3& p) const {
        std::uint32_t bits[3];
        // Both zeros are one place.
        const float xyz[3] = {p.x + 0.0f, p.y + 0.0f, p.z + 0.0f};
        std::memcpy(bits, xyz, sizeof bits);
        std::uint64_t hash = 1469598103934665603ull;
        for (std::uint32_t b : bits)
            hash = (hash ^ b) * 1099511628211ull;
        return hash ^ hash >> 32;
    }
};

} // namespace

MeshEdges* MeshEdges::Of(IRenderGeom* geometry) {
    auto* mesh = dynamic_cast<SimpleMesh*>(geometry);
    if (!mesh || mesh->PrimitiveType() < int(kTriangleList))
        return nullptr;
    static const UString* const key = Intern(L"MeshEdges");
    if (auto* known = static_cast<MeshEdges*>(mesh->RefCountedAttachment(key)))
        return known;
    const MeshReader reader(mesh->VertexBuffer(), mesh->IndexBuffer());
    if (!reader)
        return nullptr;
    AutoPtr<MeshEdges> edges = new MeshEdges;
    // Faces meet where their corners lie at the same place, whatever their normals and colours.
    std::unordered_map<float3, std::uint32_t, PlaceHash> known;
    std::vector<std::uint32_t> places(reader.VertexCount());
    for (std::uint32_t v = 0; v < reader.VertexCount(); ++v) {
        const auto [place, fresh] =
            known.try_emplace(reader.Position(v), static_cast<std::uint32_t>(edges->mPlaces.size()));
        if (fresh)
            edges->mPlaces.push_back(place->first);
        places[v] = place->second;
    }
    std::unordered_map<std::uint64_t, std::uint32_t> found;
    reader.Triangles(
        mesh->PrimitiveType(), [&](std::uint32_t number, std::uint32_t a, std::uint32_t b, std::uint32_t c) {
            const std::uint32_t corners[3] = {places[a], places[b], places[c]};
            if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0])
                return true;
            const float3 *p = edges->mPlaces.data(),
                         normal = Cross(p[corners[1]] - p[corners[0]], p[corners[2]] - p[corners[0]]);
            const auto face = static_cast<std::uint32_t>(edges->mFaces.size());
            edges->mFaces.push_back({number, {corners[0], corners[1], corners[2]}, Normalize(normal)});
            for (int i = 0; i < 3; ++i) {
                const std::uint32_t from = corners[i], to = corners[(i + 1) % 3];
                const std::uint64_t pair = std::uint64_t(std::min(from, to)) << 32 | std::max(from, to);
                const auto [edge, fresh] = found.try_emplace(pair, static_cast<std::uint32_t>(edges->mEdges.size()));
                if (fresh)
                    edges->mEdges.push_back({from, to, face, kNone});
                else if (edges->mEdges[edge->second].Second == kNone)
                    edges->mEdges[edge->second].Second = face;
            }
            return true;
        });
    mesh->SetRefCountedAttachment(key, edges.Get());
    return edges.Get();
}

std::vector<double3> MeshEdges::Extract(const Wanted& wanted, const Matrix4<double>& toClip,
                                        std::vector<std::uint32_t>& triangles) const {
    // The sign tells which side of a face the eye sees, in parallel and central views alike.
    std::vector<signed char> sides;
    if (wanted.Contours) {
        std::vector<double3> seen(mPlaces.size());
        for (std::size_t i = 0; i < mPlaces.size(); ++i) {
            const double4 p = toClip.Transform(double4(double3(mPlaces[i]), 1));
            seen[i] = {p.x, p.y, p.w};
        }
        for (const Face& face : mFaces) {
            const double turn = Dot(seen[face.Corners[0]], Cross(seen[face.Corners[1]], seen[face.Corners[2]]));
            sides.push_back(static_cast<signed char>((turn > 0) - (turn < 0)));
        }
    }
    const float limit = std::cos(std::max(0.0f, wanted.CreaseAngle) * std::numbers::pi_v<float> / 180);
    std::vector<double3> ends;
    for (const Edge& edge : mEdges) {
        bool take;
        if (edge.Second == kNone) {
            take = wanted.Borders || wanted.Contours;
        } else {
            // Without an angle every edge that isn't within a plane counts.
            const float together = Dot(mFaces[edge.First].Normal, mFaces[edge.Second].Normal);
            take = wanted.Features && together < (wanted.CreaseAngle >= 0 ? limit - 1e-6f : 0.9999f);
            take = take || (wanted.Contours && sides[edge.First] != sides[edge.Second]);
        }
        if (!take)
            continue;
        ends.insert(ends.end(), {double3(mPlaces[edge.A]), double3(mPlaces[edge.B])});
        triangles.push_back(mFaces[edge.First].Number);
    }
    return ends;
}

static const UString* const theTriangles = Intern(L"EdgeTriangles");

EdgeTriangles* EdgeTriangles::Of(const SimpleMesh& lines) {
    return static_cast<EdgeTriangles*>(lines.RefCountedAttachment(theTriangles));
}
void EdgeTriangles::Attach(SimpleMesh& lines, std::vector<std::uint32_t> triangles) {
    const AutoPtr<EdgeTriangles> own = new EdgeTriangles;
    own->mTriangles = std::move(triangles);
    lines.SetRefCountedAttachment(theTriangles, own.Get());
}
void EdgeTriangles::Share(const SimpleMesh& lines, SimpleMesh& pieces) {
    if (EdgeTriangles* own = Of(lines))
        pieces.SetRefCountedAttachment(theTriangles, own);
}

} // namespace VYR::Graphics
