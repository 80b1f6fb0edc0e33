/*
 * Finds the edges between the triangles of a mesh and picks out those to be drawn as lines.
 * MeshEdges::Of builds the tables once and keeps them attached to the mesh, so polygons and edge
 * looks have to be attached before its first call. Find merges corners by place, joins faces at
 * shared edges and lends thin faces a normal from their neighbours. SidesIn then tells for one
 * view which faces show their front, and Extract reads that answer by the numbers of the faces.
 * Known and Keep hold a few results for wishes and sides met before.
 */
#include "render/meshes/MeshEdges.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <utility>

#include "render/meshes/MeshReader.h"
#include "render/meshes/SimpleMesh.h"

namespace VYR::Graphics {

namespace {

/// Finds numbers again by what they stand for, in one piece of memory.
class Numbers {
public:
    // The size is a power of two, for the mask in Find, and greater than most, so that a slot
    // stays free and a search ends. Most = 96 gives 129 and thus 256 slots. Storing more numbers
    // than most would break this.
    explicit Numbers(std::size_t most) : mSlots(std::bit_ceil(most + most / 3 + 1), kNew) {}

    /// Where the number is for which the function answers true, or where a new one belongs.
    template <class IsWanted>
    std::uint32_t& Find(std::uint64_t key, const IsWanted& isWanted) {
        // Goes on from slot to slot past numbers that aren't wanted. Keys aren't stored, so the
        // function has to compare the things themselves. A caller who only looks leaves a free
        // slot as it is; one who adds writes the number into it.
        for (std::size_t at = Mix(key);; ++at)
            if (std::uint32_t& slot = mSlots[at & (mSlots.size() - 1)]; slot == kNew || isWanted(slot))
                return slot;
    }
    static std::uint64_t Mix(std::uint64_t key) {
        // Multiplying carries differences upwards and the shift brings them back down, since Find
        // uses the low bits for its slot.
        key *= 0x9E3779B97F4A7C15ull;
        return key ^ key >> 32;
    }
    static constexpr std::uint32_t kNew = ~0u;

private:
    std::vector<std::uint32_t> mSlots;
};

/// Finds places again, though rounding may have moved them a little. Places are kept by cells that are much wider than
/// that, so that one cell is nearly always enough.
class Places {
public:
    // A cell is 256 times as wide as near, so that along one axis about one place in 128 lies
    // close enough to a border to need two cells. With near = 0 everything shares one cell and
    // just equal places match.
    Places(std::vector<float3>& places, float near, std::size_t most)
        : mPlaces(places), mNear(near), mCells(near > 0 ? 1 / (near * 256.0) : 0), mFound(most) {}

    std::uint32_t Find(const float3& p) {
        std::int64_t low[3], high[3];
        for (int axis = 0; axis < 3; ++axis) {
            // A place is stored in its own cell alone, so the search has to cover each cell that a
            // near one may be in: up to eight at a corner.
            low[axis] = Cell(p[axis] - mNear);
            high[axis] = Cell(p[axis] + mNear);
        }
        const auto isNear = [&](std::uint32_t i) {
            const float3 way = mPlaces[i] - p;
            return Dot(way, way) <= mNear * mNear;
        };
        for (std::int64_t x = low[0]; x <= high[0]; ++x)
            for (std::int64_t y = low[1]; y <= high[1]; ++y)
                for (std::int64_t z = low[2]; z <= high[2]; ++z)
                    if (const std::uint32_t found = mFound.Find(Key(x, y, z), isNear); found != Numbers::kNew)
                        return found;
        const auto number = static_cast<std::uint32_t>(mPlaces.size());
        mPlaces.push_back(p);
        // The loops have already searched this cell in vain, so this ends at a free slot. The
        // first place of a group stays as its position; later ones near it don't move it.
        return mFound.Find(Key(Cell(p.x), Cell(p.y), Cell(p.z)), isNear) = number;
    }

private:
    std::int64_t Cell(float at) const { return static_cast<std::int64_t>(std::floor(at * mCells)); }
    /// Cells that share a key share their places.
    static std::uint64_t Key(std::int64_t x, std::int64_t y, std::int64_t z) {
        return Numbers::Mix(Numbers::Mix(static_cast<std::uint64_t>(x)) ^ static_cast<std::uint64_t>(y)) ^
               static_cast<std::uint64_t>(z);
    }

    std::vector<float3>& mPlaces;
    const float mNear;
    const double mCells; ///< in a unit
    Numbers mFound;
};

/// Of the greatest distance from the origin: what rounding does to places.
constexpr float kRounding = 1e-6f;

} // namespace

/// A face without area, such as lie where a long side meets several short ones.
struct MeshEdges::Flat {
    std::uint32_t Face;
    std::uint32_t Sides[3]; ///< edges, from corner to corner
    int Longest;
};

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
    const AutoPtr<MeshEdges> edges = new MeshEdges;
    edges->Find(*mesh, reader);
    // The attachment keeps the edges alive after the local pointer has gone, which is why a plain
    // pointer can be returned.
    mesh->SetRefCountedAttachment(key, edges.Get());
    return edges.Get();
}

void MeshEdges::Find(const SimpleMesh& mesh, const MeshReader& reader) {
    // Faces meet where their corners lie at the same place, whatever their normals and colours.
    float reach = 0;
    for (std::uint32_t v = 0; v < reader.VertexCount(); ++v)
        for (int axis = 0; axis < 3; ++axis)
            if (const float at = std::abs(reader.Position(v)[axis]); std::isfinite(at))
                reach = std::max(reach, at);
    // A reach of 1000 makes places within 0.001 the same. The cap keeps the square of near, which
    // Places compares with, inside the range of a float.
    const float near = std::min(reach, 1e18f) * kRounding;
    const std::vector<EdgeLooks::Look>* looks = EdgeLooks::Of(mesh);
    // Each look may bring two places that no vertex has, so the table must have room for them too.
    Places known(mPlaces, near, reader.VertexCount() + (looks ? 2 * looks->size() : 0));
    std::vector<std::uint32_t> places(reader.VertexCount());
    for (std::uint32_t v = 0; v < reader.VertexCount(); ++v)
        places[v] = known.Find(reader.Position(v));

    const std::vector<std::uint32_t> polygons = MeshPolygons::Of(mesh);
    // A list has three elements for a triangle; in the other types each element ends at most one.
    const std::size_t most = reader.ElementCount() / (mesh.PrimitiveType() == int(kTriangleList) ? 3 : 1);
    mFaces.reserve(most);
    mEdges.reserve(most * 3 / 2);
    Numbers found(most * 3);
    const auto edgeOf = [&](std::uint32_t a, std::uint32_t b) -> std::uint32_t& {
        // The smaller place comes first in the key, so that both directions lead to the same edge:
        // 7 to 3 and 3 to 7 share a key.
        return found.Find(std::uint64_t(std::min(a, b)) << 32 | std::max(a, b), [&](std::uint32_t edge) {
            const Edge& e = mEdges[edge];
            return (e.A == a && e.B == b) || (e.A == b && e.B == a);
        });
    };
    std::vector<Flat> flat;
    reader.Triangles(
        mesh.PrimitiveType(), [&](std::uint32_t number, std::uint32_t a, std::uint32_t b, std::uint32_t c) {
            // Faces keep the numbers of their triangles, even where one is skipped, because
            // polygons, sides and the extracted triangles are all looked up by them.
            mFaces.resize(number + 1);
            Face& face = mFaces[number];
            face = {{places[a], places[b], places[c]}, {}, number < polygons.size() ? polygons[number] : kNone};
            const std::uint32_t* corners = face.Corners;
            // Two corners at one place leave no area and no proper sides: the face stays, without
            // edges or a normal.
            if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0])
                return true;
            const float3 u = mPlaces[corners[1]] - mPlaces[corners[0]], v = mPlaces[corners[2]] - mPlaces[corners[0]];
            const float3 normal = Cross(u, v);
            // In the order of the corners, so that side i runs from corner i to the next and the
            // index of the longest fits Flat::Sides.
            const float sides[3] = {Dot(u, u), Dot(v - u, v - u), Dot(v, v)};
            const float* longest = std::max_element(sides, sides + 3);
            Flat own{number, {}, static_cast<int>(longest - sides)};
            for (int i = 0; i < 3; ++i) {
                const std::uint32_t from = corners[i], to = corners[(i + 1) % 3];
                std::uint32_t& edge = edgeOf(from, to);
                if (edge == Numbers::kNew) {
                    edge = static_cast<std::uint32_t>(mEdges.size());
                    mEdges.push_back({from, to, number, kNone});
                } else if (Edge& shared = mEdges[edge]; shared.Second == kNone) {
                    shared.Second = number;
                    // Neighbours that are wound alike run along their common edge in opposite
                    // directions. If both go from A to B, one is turned over and its normal points
                    // to the other side. A third face at the edge isn't recorded in it.
                    shared.IsTurn = shared.A == from;
                }
                own.Sides[i] = edge;
            }
            // The cross product is as long as the longest side times the height over it, so the
            // height must exceed 2 * near. Below that, rounding of the corners would decide where
            // the normal points.
            if (Length(normal) > 2 * near * std::sqrt(*longest))
                face.Normal = Normalize(normal);
            else
                flat.push_back(own);
            return true;
        });
    if (looks)
        for (const EdgeLooks::Look& look : *looks)
            if (const std::uint32_t edge = edgeOf(known.Find(look.From), known.Find(look.To)); edge != Numbers::kNew) {
                mEdges[edge].Color = look.Color;
                mEdges[edge].Hidden = look.Hidden;
            }
    // Has to come before edges are erased: Flat::Sides holds indices into mEdges, which erasing
    // shifts, and the test below needs the normals.
    GiveNormals(flat);
    // Nobody ever sees those within a plane.
    std::erase_if(mEdges, [&](const Edge& edge) {
        if (edge.Second == kNone || edge.IsTurn)
            return false;
        const Face &a = mFaces[edge.First], &b = mFaces[edge.Second];
        const float3 bend = a.Normal - b.Normal;
        // Normals count as equal when they differ by less than 1e-5. Between two different known
        // polygons the edge stays even then, as it may be wanted as their border.
        return (a.Polygon == b.Polygon || a.Polygon == kNone || b.Polygon == kNone) && Dot(bend, bend) < 1e-10f;
    });
    mEdges.shrink_to_fit();
    mPlaces.shrink_to_fit();
}

void MeshEdges::GiveNormals(const std::vector<Flat>& flat) {
    struct Way {
        const Flat* To;
        int Side;
    };
    std::vector<Way> ways[3]; // the best ones first
    const auto behind = [&](const Flat& face, int side) {
        const Edge& edge = mEdges[face.Sides[side]];
        return edge.First == face.Face ? edge.Second : edge.First;
    };
    const auto hasNormal = [&](std::uint32_t face) { return mFaces[face].Normal != float3(); };
    const auto offer = [&](const Flat& face, int side) {
        const std::uint32_t from = behind(face, side), polygon = mFaces[face.Face].Polygon;
        if (from == kNone || !hasNormal(from) || hasNormal(face.Face))
            return;
        const bool isSame = polygon != kNone && polygon == mFaces[from].Polygon;
        // Three ranks: a neighbour in the same polygon is the best source, then the one across the
        // longest side, then any other.
        ways[isSame ? 0 : side == face.Longest ? 1 : 2].push_back({&face, side});
    };
    for (const Flat& face : flat)
        for (int side = 0; side < 3; ++side)
            offer(face, side);
    // Takes from the best rank that has something and starts again at the first after each normal
    // given, since the new offers may rank higher. It ends because a face receives a normal once
    // at most and makes offers to its neighbours just then.
    for (auto* best = ways; best != std::end(ways);) {
        if (best->empty()) {
            ++best;
            continue;
        }
        const auto [to, side] = best->back();
        best->pop_back();
        // A face can be offered several normals; the first one taken counts.
        if (hasNormal(to->Face))
            continue;
        const Edge& edge = mEdges[to->Sides[side]];
        const std::uint32_t from = behind(*to, side);
        // Both tell whether a face runs along the edge from A to B. If both do or neither does,
        // the faces are wound against each other and the normal has to be reversed.
        const bool isAlong = mFaces[to->Face].Corners[side] == edge.A, isFromAlong = from == edge.First || edge.IsTurn;
        mFaces[to->Face].Normal = mFaces[from].Normal * (isAlong == isFromAlong ? -1.0f : 1.0f);
        for (int next = 0; next < 3; ++next)
            if (const std::uint32_t other = behind(*to, next); other != kNone && !hasNormal(other))
                if (const auto found = std::ranges::lower_bound(flat, other, {}, &Flat::Face);
                    found != flat.end() && found->Face == other)
                    offer(*found, int(std::ranges::find(found->Sides, to->Sides[next]) - found->Sides));
        best = ways;
    }
}

MeshEdges::Sides MeshEdges::SidesIn(const Matrix4<double>& toWorld, const Matrix4<double>& toClip) const {
    // The eye has no place in the window: a point far away in parallel views.
    const auto minor = [&](int a, int b, int c) {
        const auto column = [&](int i) { return double3(toClip.m[a][i], toClip.m[b][i], toClip.m[c][i]); };
        return Dot(column(0), Cross(column(1), column(3)));
    };
    // The point where x, y and w of the clip space are all zero, in homogeneous form: distance is
    // its fourth coordinate. In parallel views that is 0, so the way below becomes the same
    // direction for each face.
    const double3 eye(minor(1, 2, 3), -minor(0, 2, 3), minor(0, 1, 3));
    const double distance = -minor(0, 1, 2);
    // Of the angle between a face and the line of sight: less is rounding, and looks like none.
    constexpr double edgeOn = 1e-3;
    const Matrix4<double> back = toWorld.Inverse();
    const double3 axes[] = {{back.m[0][0], back.m[0][1], back.m[0][2]},
                            {back.m[1][0], back.m[1][1], back.m[1][2]},
                            {back.m[2][0], back.m[2][1], back.m[2][2]}};
    Sides sides;
    sides.reserve(mFaces.size());
    for (const Face& face : mFaces) {
        const double3 way = eye - double3(mPlaces[face.Corners[0]]) * distance;
        // The normal goes to the world by the transposed inverse, which keeps its product with the
        // way unchanged. So turn, taken in the space of the mesh, serves for the angle in the
        // world as well, even under uneven scaling.
        const double3 normal(face.Normal),
            wayThere = toWorld.TransformVector(way),
            normalThere(Dot(axes[0], normal), Dot(axes[1], normal), Dot(axes[2], normal));
        const double turn = Dot(normal, way);
        // Squares save the roots: the sine of the angle must exceed 0.001, about 0.06 degrees. A
        // face without a normal gets 0 here.
        const bool isSeen = turn * turn > edgeOn * edgeOn * Dot(normalThere, normalThere) * Dot(wayThere, wayThere);
        sides.push_back(static_cast<signed char>(!isSeen ? 0 : turn > 0 ? 1 : -1));
    }
    return sides;
}

namespace {

struct Way {
    // Along points into mEdges, so a Way lasts just as long as that vector stays unchanged.
    std::uint32_t From, To;
    const MeshEdges::Edge* Along;
};

/// Thin lines leave out the pixel where they end, so that one must begin wherever some meet: each goes on where another
/// has ended.
void GoOn(std::vector<Way>& ways, std::size_t places) {
    constexpr std::uint32_t kNone = MeshEdges::kNone;
    // Both ends of each way, one behind another at their place.
    std::vector<std::uint32_t> first(places, kNone), next(ways.size() * 2);
    // End 2 * i is the start of way i and 2 * i + 1 its finish; first and next chain them by
    // place. With 1 to 2 and 3 to 2, the walk from 1 reaches 2, finds the finish of the second way
    // there and turns it into 2 to 3.
    for (std::uint32_t end = 0; end < next.size(); ++end)
        next[end] = std::exchange(first[end % 2 ? ways[end / 2].To : ways[end / 2].From], end);
    std::vector<bool> isDone(ways.size());
    for (const Way& start : ways)
        for (std::uint32_t place = start.From; first[place] != kNone;) {
            // Taking each end out of its chain for good keeps the whole walk linear. Ways are
            // reversed at most; their order in the vector stays.
            const std::uint32_t end = std::exchange(first[place], next[first[place]]);
            if (isDone[end / 2])
                continue;
            isDone[end / 2] = true;
            Way& way = ways[end / 2];
            if (end % 2)
                std::swap(way.From, way.To);
            place = way.To;
        }
}

} // namespace

std::map<std::uint32_t, MeshEdges::Lines> MeshEdges::Extract(const Wanted& wanted, const Sides& sides) const {
    // Without an angle every edge that isn't within a plane counts.
    const float limit =
        wanted.CreaseAngle >= 0 ? std::cos(wanted.CreaseAngle * std::numbers::pi_v<float> / 180) - 1e-6f : 0.9999f;
    const auto isBend = [&](const Edge& edge) {
        const Face &a = mFaces[edge.First], &b = mFaces[edge.Second];
        const bool areKnown = a.Polygon != kNone && b.Polygon != kNone;
        // Known polygons overrule the normals: within one there is no bend, and at an angle of 0
        // each border between two counts, even a level one.
        if (areKnown && (a.Polygon == b.Polygon || wanted.CreaseAngle == 0))
            return a.Polygon != b.Polygon;
        const float cosine = Dot(a.Normal, b.Normal);
        return (edge.IsTurn ? -cosine : cosine) < limit;
    };
    const auto isOutline = [&](const Edge& edge) {
        // An outline lies where the side changes across the edge. The second face of a turned edge
        // is reversed first, or each such edge inside a surface would count.
        const int first = sides[edge.First], second = sides[edge.Second];
        return first != (edge.IsTurn ? -second : second);
    };
    std::vector<Way> ways;
    for (const Edge& edge : mEdges) {
        const bool isBorder = edge.Second == kNone;
        // The test for a border has to come first, since isBend and isOutline use the second face.
        const bool isSharp = !edge.Hidden && (isBorder || isBend(edge));
        const bool isContour = wanted.Contours && (isBorder || isOutline(edge)) &&
                               (wanted.Which == Wanted::kAll || isSharp == (wanted.Which == Wanted::kSharp));
        if (!isContour && !(isSharp && (isBorder ? wanted.Borders : wanted.Features)))
            continue;
        Way& way = ways.emplace_back(Way{edge.A, edge.B, &edge});
        if (wanted.Contours) {
            // The first face goes from A to B. From its front it is seen on the left then.
            int left = sides[edge.First];
            // Seen edge-on, the first face can't tell, so the second does. It normally runs from B
            // to A and lies on the other hand, hence the minus. After the swap the face seen from
            // its front is on the right.
            if (left == 0 && !isBorder)
                left = edge.IsTurn ? sides[edge.Second] : -sides[edge.Second];
            if (left > 0)
                std::swap(way.From, way.To);
        }
    }
    // Contours are left out because reversing them would undo the direction chosen above.
    if (!wanted.Contours)
        GoOn(ways, mPlaces.size());
    std::map<std::uint32_t, Lines> found;
    for (const Way& way : ways) {
        Lines& lines = found[wanted.Contours ? 0 : way.Along->Color];
        lines.Ends.insert(lines.Ends.end(), {double3(mPlaces[way.From]), double3(mPlaces[way.To])});
        // One triangle for two ends: entry i belongs to the ends 2 * i and 2 * i + 1.
        lines.Triangles.push_back(way.Along->First);
    }
    return found;
}

const MeshEdges::Meshes* MeshEdges::Known(const Wanted& wanted, const Sides& sides) {
    const auto kept =
        std::ranges::find_if(mKept, [&](const Kept& each) { return each.What == wanted && each.For == sides; });
    if (kept == mKept.end())
        return nullptr;
    // The latest used moves to the front without being copied, so the entry at the back is the one
    // that Keep drops. The pointer returned lasts until then.
    mKept.splice(mKept.begin(), mKept, kept);
    return &kept->Made;
}
const MeshEdges::Meshes& MeshEdges::Keep(const Wanted& wanted, Sides sides, Meshes meshes) {
    constexpr std::size_t kMost = 8; // looks and windows
    if (mKept.size() == kMost)
        mKept.pop_back();
    mKept.push_front({wanted, std::move(sides), std::move(meshes)});
    return mKept.front().Made;
}

static const UString* const thePolygons = Intern(L"MeshPolygons");

std::vector<std::uint32_t> MeshPolygons::Of(const SimpleMesh& mesh) {
    const auto* own = static_cast<const MeshPolygons*>(mesh.RefCountedAttachment(thePolygons));
    // The numbers are kept as a function and made at each call; a mesh without them gives an empty
    // vector, which Find reads as no known polygons.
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
    // Points into the attachment, so it must not outlive that.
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
EdgeTriangles* EdgeTriangles::Behind(IRenderGeom* drawn) {
    const auto* mesh = InterfaceOf<SimpleMesh>(drawn);
    // Follows PickedAs from mesh to mesh until one has no other to be picked as, and takes the
    // triangles of that one.
    return !mesh ? nullptr : mesh->PickedAs() ? Behind(mesh->PickedAs()) : Of(*mesh);
}
void EdgeTriangles::Attach(SimpleMesh& lines, std::vector<std::uint32_t> triangles, std::uint32_t color, Kind kind) {
    const AutoPtr<EdgeTriangles> own = new EdgeTriangles;
    own->mTriangles = std::move(triangles);
    own->mColor = color;
    own->mKind = kind;
    lines.SetRefCountedAttachment(theTriangles, own.Get());
}
void EdgeTriangles::Share(const SimpleMesh& lines, SimpleMesh& pieces) {
    // Both meshes then refer to the same object; nothing is copied, and without triangles the
    // pieces stay as they are.
    if (EdgeTriangles* own = Of(lines))
        pieces.SetRefCountedAttachment(theTriangles, own);
}

} // namespace VYR::Graphics
