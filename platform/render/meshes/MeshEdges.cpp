#include "render/meshes/MeshEdges.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <unordered_map>
#include <utility>

#include "render/meshes/MeshReader.h"
#include "render/meshes/SimpleMesh.h"

namespace VYR::Graphics {

namespace {

/// Finds places again, though rounding may have moved them a little. Places are kept by cells that are much wider than
/// that, so that one cell is nearly always enough.
class Places {
public:
    Places(std::vector<float3>& places, float near) : mPlaces(places), mNear(near), mCell(near * 256) {}

    std::uint32_t Find(const float3& p) {
        std::uint32_t found = kNew;
        std::int64_t low[3], high[3];
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = Cell(p[axis] - mNear);
            high[axis] = Cell(p[axis] + mNear);
        }
        for (std::int64_t x = low[0]; x <= high[0]; ++x)
            for (std::int64_t y = low[1]; y <= high[1]; ++y)
                for (std::int64_t z = low[2]; z <= high[2] && found == kNew; ++z)
                    if (const auto first = mFirst.find(Key(x, y, z)); first != mFirst.end())
                        for (std::uint32_t i = first->second; i != kNew && found == kNew; i = mNext[i])
                            if (const float3 way = mPlaces[i] - p; Dot(way, way) <= mNear * mNear)
                                found = i;
        if (found == kNew) {
            found = static_cast<std::uint32_t>(mPlaces.size());
            mPlaces.push_back(p);
            const auto [first, fresh] = mFirst.try_emplace(Key(Cell(p.x), Cell(p.y), Cell(p.z)), found);
            mNext.push_back(fresh ? kNew : std::exchange(first->second, found));
        }
        return found;
    }

private:
    static constexpr std::uint32_t kNew = ~0u;
    static std::uint64_t Mix(std::uint64_t hash, std::uint64_t value) {
        hash = (hash ^ value) * 0x9E3779B97F4A7C15ull;
        return hash ^ hash >> 32;
    }
    std::int64_t Cell(float at) const { return mCell > 0 ? static_cast<std::int64_t>(std::floor(at / mCell)) : 0; }
    /// Cells that share a key share their places.
    static std::uint64_t Key(std::int64_t x, std::int64_t y, std::int64_t z) {
        return Mix(Mix(Mix(0, static_cast<std::uint64_t>(x)), static_cast<std::uint64_t>(y)),
                   static_cast<std::uint64_t>(z));
    }

    std::vector<float3>& mPlaces;
    const float mNear, mCell;
    std::unordered_map<std::uint64_t, std::uint32_t> mFirst; ///< of a cell
    std::vector<std::uint32_t> mNext;                        ///< of the same cell
};

/// Of the greatest distance from the origin: what rounding does to places.
constexpr float kRounding = 1e-6f;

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
    float reach = 0;
    for (std::uint32_t v = 0; v < reader.VertexCount(); ++v)
        for (int axis = 0; axis < 3; ++axis)
            if (const float at = std::abs(reader.Position(v)[axis]); std::isfinite(at))
                reach = std::max(reach, at);
    const float near = std::min(reach, 1e18f) * kRounding;
    Places known(edges->mPlaces, near);
    std::vector<std::uint32_t> places(reader.VertexCount());
    for (std::uint32_t v = 0; v < reader.VertexCount(); ++v)
        places[v] = known.Find(reader.Position(v));
    const std::vector<std::uint32_t> polygons = MeshPolygons::Of(*mesh);
    std::unordered_map<std::uint64_t, std::uint32_t> found;
    // Where a long side meets several short ones, faces without area lie between them. They go on behind their longest
    // side.
    std::vector<std::pair<std::uint32_t, std::uint32_t>> flat; // and the edge there
    const auto pairOf = [](std::uint32_t a, std::uint32_t b) {
        return std::uint64_t(std::min(a, b)) << 32 | std::max(a, b);
    };
    reader.Triangles(
        mesh->PrimitiveType(), [&](std::uint32_t number, std::uint32_t a, std::uint32_t b, std::uint32_t c) {
            const std::uint32_t corners[3] = {places[a], places[b], places[c]};
            if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0])
                return true;
            const float3* p = edges->mPlaces.data();
            const float3 u = p[corners[1]] - p[corners[0]], v = p[corners[2]] - p[corners[0]], normal = Cross(u, v);
            const float sides[3] = {Dot(u, u), Dot(v - u, v - u), Dot(v, v)};
            const float* longest = std::max_element(sides, sides + 3);
            const auto face = static_cast<std::uint32_t>(edges->mFaces.size());
            const bool isFlat = !(Length(normal) > 2 * near * std::sqrt(*longest));
            edges->mFaces.push_back({number,
                                     {corners[0], corners[1], corners[2]},
                                     Normalize(normal),
                                     number < polygons.size() ? polygons[number] : kNone,
                                     isFlat ? kNone : face});
            for (int i = 0; i < 3; ++i) {
                const std::uint32_t from = corners[i], to = corners[(i + 1) % 3];
                const auto [edge, fresh] =
                    found.try_emplace(pairOf(from, to), static_cast<std::uint32_t>(edges->mEdges.size()));
                if (fresh)
                    edges->mEdges.push_back({from, to, face, kNone});
                else if (Edge& shared = edges->mEdges[edge->second]; shared.Second == kNone) {
                    shared.Second = face;
                    shared.IsTurn = shared.A == from;
                }
                if (isFlat && i == longest - sides)
                    flat.emplace_back(face, edge->second);
            }
            return true;
        });
    if (const std::vector<EdgeLooks::Look>* looks = EdgeLooks::Of(*mesh))
        for (const EdgeLooks::Look& look : *looks) {
            const std::uint32_t from = known.Find(look.From), to = known.Find(look.To);
            if (const auto edge = found.find(pairOf(from, to)); edge != found.end()) {
                edges->mEdges[edge->second].Color = look.Color;
                edges->mEdges[edge->second].Hidden = look.Hidden;
            }
        }
    std::vector<std::uint32_t> way;
    for (const auto& start : flat) {
        std::uint32_t at = start.first;
        while (edges->mFaces[at].Like == kNone) {
            way.push_back(at);
            edges->mFaces[at].Like = at;
            const Edge& side = edges->mEdges[std::ranges::lower_bound(flat, std::pair(at, 0u))->second];
            if (side.Second != kNone)
                at = side.First == at ? side.Second : side.First;
        }
        for (const std::uint32_t face : std::exchange(way, {}))
            edges->mFaces[face].Like = edges->mFaces[at].Like;
    }
    mesh->SetRefCountedAttachment(key, edges.Get());
    return edges.Get();
}

std::vector<signed char> MeshEdges::Sides(const Matrix4<double>& toClip) const {
    // The eye has no place in the window: a point far away in parallel views.
    const auto minor = [&](int a, int b, int c) {
        const auto column = [&](int i) { return double3(toClip.m[a][i], toClip.m[b][i], toClip.m[c][i]); };
        return Dot(column(0), Cross(column(1), column(3)));
    };
    const double3 eye(minor(1, 2, 3), -minor(0, 2, 3), minor(0, 1, 3));
    const double distance = -minor(0, 1, 2);
    // Of the angle between a face and the line of sight: less is rounding, and looks like none.
    constexpr double edgeOn = 1e-3;
    std::vector<signed char> sides;
    sides.reserve(mFaces.size());
    for (const Face& face : mFaces) {
        const double3 way = eye - double3(mPlaces[face.Corners[0]]) * distance;
        const double turn = Dot(double3(face.Normal), way), least = edgeOn * Length(way);
        sides.push_back(static_cast<signed char>((turn > least) - (turn < -least)));
    }
    return sides;
}

std::map<std::uint32_t, MeshEdges::Lines> MeshEdges::Extract(const Wanted& wanted,
                                                             const Matrix4<double>& toClip) const {
    std::vector<signed char> sides;
    std::vector<double3> seen;
    if (wanted.Contours) {
        sides = Sides(toClip);
        seen.reserve(mPlaces.size());
        for (const float3& place : mPlaces) {
            const double4 p = toClip.Transform(double4(double3(place), 1));
            seen.emplace_back(p.x, p.y, p.w);
        }
    }
    // Without an angle every edge that isn't within a plane counts.
    const float limit =
        wanted.CreaseAngle >= 0 ? std::cos(wanted.CreaseAngle * std::numbers::pi_v<float> / 180) - 1e-6f : 0.9999f;
    const auto isBend = [&](const Edge& edge) {
        const Face &a = mFaces[edge.First], &b = mFaces[edge.Second];
        const bool areKnown = a.Polygon != kNone && b.Polygon != kNone;
        if (areKnown && (a.Polygon == b.Polygon || wanted.CreaseAngle == 0))
            return a.Polygon != b.Polygon;
        const float cosine = Dot(mFaces[a.Like].Normal, mFaces[b.Like].Normal);
        return (edge.IsTurn ? -cosine : cosine) < limit;
    };
    const auto isOutline = [&](const Edge& edge) {
        const int first = sides[mFaces[edge.First].Like], second = sides[mFaces[edge.Second].Like];
        return first != (edge.IsTurn ? -second : second);
    };
    std::map<std::uint32_t, Lines> found;
    for (const Edge& edge : mEdges) {
        const bool isBorder = edge.Second == kNone;
        const bool isSharp = !edge.Hidden && (isBorder || isBend(edge));
        const bool isContour = wanted.Contours && (isBorder || isOutline(edge)) &&
                               (wanted.Which == Wanted::kAll || isSharp == (wanted.Which == Wanted::kSharp));
        if (!isContour && !(isSharp && (isBorder ? wanted.Borders : wanted.Features)))
            continue;
        Lines& lines = found[wanted.Contours ? 0 : edge.Color];
        std::uint32_t from = edge.A, to = edge.B;
        if (wanted.Contours) {
            // The sum over its corners is that of the third one: the others lie on the edge.
            double left = 0;
            for (const std::uint32_t face : {edge.First, edge.Second})
                for (int i = 0; face != kNone && i < 3; ++i)
                    left += Dot(seen[mFaces[face].Corners[i]], Cross(seen[edge.A], seen[edge.B]));
            if (left > 0)
                std::swap(from, to);
        }
        lines.Ends.insert(lines.Ends.end(), {double3(mPlaces[from]), double3(mPlaces[to])});
        lines.Triangles.push_back(mFaces[edge.First].Number);
    }
    return found;
}

const MeshEdges::Meshes* MeshEdges::Known(const Wanted& wanted) const {
    const auto kept = std::ranges::find(mKept, wanted, &std::pair<Wanted, Meshes>::first);
    return kept == mKept.end() ? nullptr : &kept->second;
}
const MeshEdges::Meshes& MeshEdges::Keep(const Wanted& wanted, Meshes meshes) {
    return mKept.emplace_back(wanted, std::move(meshes)).second;
}

static const UString* const thePolygons = Intern(L"MeshPolygons");

std::vector<std::uint32_t> MeshPolygons::Of(const SimpleMesh& mesh) {
    const auto* own = static_cast<const MeshPolygons*>(mesh.RefCountedAttachment(thePolygons));
    return own ? own->mNumbers() : std::vector<std::uint32_t>();
}
void MeshPolygons::Attach(SimpleMesh& mesh, Numbers numbers) {
    const AutoPtr<MeshPolygons> own = new MeshPolygons;
    own->mNumbers = std::move(numbers);
    mesh.SetRefCountedAttachment(thePolygons, own.Get());
}

static const UString* const theLooks = Intern(L"EdgeLooks");

const std::vector<EdgeLooks::Look>* EdgeLooks::Of(const SimpleMesh& mesh) {
    const auto* own = static_cast<const EdgeLooks*>(mesh.RefCountedAttachment(theLooks));
    return own ? &own->mLooks : nullptr;
}
void EdgeLooks::Attach(SimpleMesh& mesh, std::vector<Look> looks) {
    const AutoPtr<EdgeLooks> own = new EdgeLooks;
    own->mLooks = std::move(looks);
    mesh.SetRefCountedAttachment(theLooks, own.Get());
}

static const UString* const theTriangles = Intern(L"EdgeTriangles");

EdgeTriangles* EdgeTriangles::Of(const SimpleMesh& lines) {
    return static_cast<EdgeTriangles*>(lines.RefCountedAttachment(theTriangles));
}
void EdgeTriangles::Attach(SimpleMesh& lines, std::vector<std::uint32_t> triangles, std::uint32_t color) {
    const AutoPtr<EdgeTriangles> own = new EdgeTriangles;
    own->mTriangles = std::move(triangles);
    own->mColor = color;
    lines.SetRefCountedAttachment(theTriangles, own.Get());
}
void EdgeTriangles::Share(const SimpleMesh& lines, SimpleMesh& pieces) {
    if (EdgeTriangles* own = Of(lines))
        pieces.SetRefCountedAttachment(theTriangles, own);
}

} // namespace VYR::Graphics
