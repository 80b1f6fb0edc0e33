// The mesh builder's ways from connectivity to line and triangle lists. Each counts first, so that storage is allocated
// exactly once.
#include "rendernodes/meshes/GsMeshDescriptor.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <numeric>
#include <vector>

using VYR::Devices::double3;
using VYR::Devices::float3;
using VYR::Devices::SimpleMesh;

namespace {

// A negative word marks the end of a chain or list. The complement is used rather than the minus
// sign so that 0 can be marked too: ~0 is -1 and comes back as 0.
constexpr int32_t plain(int32_t word) { return word < 0 ? ~word : word; }

struct Vector {
    float x, y, z;
};
Vector cross(const Vector& a, const Vector& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
float dot(const Vector& a, const Vector& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
Vector at(const float* triples, int32_t index) {
    const float* t = triples + size_t(index) * 3;
    return {t[0], t[1], t[2]};
}
/// From one source vertex to another.
Vector difference(const GsMeshDescriptor& d, int32_t from, int32_t to) {
    if (d.singlePrecision) {
        const Vector a = at(d.singlePositions, from), b = at(d.singlePositions, to);
        return {b.x - a.x, b.y - a.y, b.z - a.z};
    }
    // Subtracts in double precision and narrows afterwards. Near 100000000 a float moves in steps
    // of 8, so points one unit apart could fall together if they were narrowed first.
    const double* a = d.doublePositions + size_t(from) * 3;
    const double* b = d.doublePositions + size_t(to) * 3;
    return {float(b[0] - a[0]), float(b[1] - a[1]), float(b[2] - a[2])};
}

/// Calls back with (from, to, attribute) for each edge.
template <typename Edge>
void forEachEdge(const int32_t* list, Edge edge) {
    if (!list)
        return;
    for (bool more = true; more;) {
        // A chain is its first vertex and then pairs of vertex and attribute. A marked vertex ends
        // the chain, a marked attribute beside it the list: 0, 1, 5, ~2, ~6 gives (0, 1, 5) and
        // (1, 2, 6).
        int32_t from = *list++;
        for (bool chain = true; chain;) {
            const int32_t to = *list++, attribute = *list++;
            edge(from, plain(to), plain(attribute));
            from = to;
            chain = to >= 0;
            more = attribute >= 0;
        }
    }
}

/// Calls back with (a, b, c, face, starts a strip) for each triangle of the strips.
template <typename Triangle>
void forEachStripTriangle(const int32_t* list, Triangle triangle) {
    if (!list)
        return;
    for (bool more = true; more;) {
        // A strip is two vertices and then pairs of vertex and face, marked like chains: 0, 1, 2,
        // 7, ~3, ~8 gives (0, 1, 2) of face 7 and (1, 2, 3) of face 8. Corners come as they stand
        // in the strip, so neighbours turn opposite ways until forEachWoundTriangle settles it.
        int32_t a = *list++, b = *list++;
        for (bool strip = true, first = true; strip; first = false) {
            const int32_t c = *list++, face = *list++;
            triangle(a, b, plain(c), plain(face), first);
            a = b;
            b = c;
            strip = c >= 0;
            more = face >= 0;
        }
    }
}

/// Answers whether the triangle faces against its normal. Once a triangle of measurable size was tested, the rest of
/// the strip alternates, which also keeps strips consistent that have no normals.
bool faceTriangleNeedsSwap(GsFaceMeshDescriptor& d, int32_t c, int32_t a, int32_t b) {
    // This points to the side from which a, b, c run counterclockwise. A positive product with the
    // normal therefore asks for a swap, after which they run clockwise: (0,0,0), (1,0,0), (0,1,0)
    // give (0,0,1), so with that normal the first two change places.
    const Vector n = cross(difference(d, a, b), difference(d, b, c));
    // The squared length is four times the squared area. A triangle too small for it leaves
    // alternating off, so the next one is tested by itself and doesn't inherit a direction made of
    // rounding errors.
    if (!d.testEveryTriangle)
        d.alternating = dot(n, n) > 2e-6f;
    if (d.faceNormals)
        return dot(n, at(d.faceNormals, d.currentFace)) > 0.0f;
    return d.vertexNormals && dot(n, at(d.vertexNormals, b)) > 0.0f;
}

// Here a, b and c are places along the strips, which the maps turn into source vertices and
// normals. Each triangle is tested for itself, and the face normal is the one that its last place
// c maps to.
bool stripTriangleNeedsSwap(const GsStripMeshDescriptor& d, int32_t a, int32_t b, int32_t c) {
    const Vector n = cross(difference(d, d.list[b], d.list[c]), difference(d, d.list[c], d.list[a]));
    if (d.faceNormals && d.faceNormalMap)
        return dot(n, at(d.faceNormals, d.faceNormalMap[c])) > 0.0f;
    return d.vertexNormals && d.vertexNormalMap && dot(n, at(d.vertexNormals, d.vertexNormalMap[c])) > 0.0f;
}

/// Calls back with the corners of each triangle in their final order; the descriptor's current face is set.
template <typename Corners>
void forEachWoundTriangle(GsFaceMeshDescriptor& d, Corners corners) {
    // Lives across triangles, since an alternating one takes the opposite of its predecessor:
    // after one that was tested and kept, the next is swapped and the third kept again.
    bool swapped = false;
    forEachStripTriangle(d.list, [&](int32_t a, int32_t b, int32_t c, int32_t face, bool first) {
        d.currentFace = face;
        if (first)
            d.alternating = false;
        swapped = d.alternating ? !swapped : faceTriangleNeedsSwap(d, c, a, b);
        if (swapped)
            corners(b, a, c);
        else
            corners(a, b, c);
    });
}

/// Whether triangles are the skins of bodies: each edge then runs once there and once back.
class SkinEdges {
public:
    // Edges in opposite directions cancel, in whatever order the triangles come: (0, 1, 2) and (2,
    // 1, 3) share 1-2 and 2-1, which add up to 0. An open rim leaves a rest. Without any triangles
    // the sum is 0 and counts as closed.
    void add(int32_t a, int32_t b, int32_t c) { m_sum += side(a, b) + side(b, c) + side(c, a); }
    bool areClosed() const { return m_sum == 0; }

private:
    /// A number for each edge, its negative for the way back.
    static uint64_t side(int32_t from, int32_t to) {
        if (from == to)
            return 0;
        // Both directions pack to the same word, the smaller index on top. The mixing keeps
        // unrelated edges from balancing: unmixed, 1-4 and 2-5 would add up to the same as 1-5 and
        // 2-4.
        uint64_t x = uint64_t(uint32_t(std::min(from, to))) << 32 | uint32_t(std::max(from, to));
        x = (x ^ x >> 30) * 0xBF58476D1CE4E5B9;
        x = (x ^ x >> 27) * 0x94D049BB133111EB;
        return from < to ? x : 0 - x;
    }
    uint64_t m_sum = 0;
};

/// For each vertex the first one in its place: faces may have corners of their own.
std::vector<int32_t> findPlaces(const GsFaceMeshDescriptor& d) {
    // The table is a power of two, for the mask below, and at least twice the vertices, so that
    // probing meets a free slot: 5 vertices get 16.
    std::vector<int32_t> places(size_t(d.vertexCount)), known(std::bit_ceil(size_t(d.vertexCount) * 2), -1);
    const auto placeOf = [&](int32_t vertex) {
        const size_t at = size_t(vertex) * 3;
        return d.singlePrecision
                   ? std::array<double, 3>{d.singlePositions[at], d.singlePositions[at + 1], d.singlePositions[at + 2]}
                   : std::array{d.doublePositions[at], d.doublePositions[at + 1], d.doublePositions[at + 2]};
    };
    for (int32_t vertex = 0; vertex < d.vertexCount; ++vertex) {
        const std::array<double, 3> place = placeOf(vertex);
        uint64_t hash = 0;
        // Adding 0.0 turns -0.0 into 0.0. The two compare equal, so they have to hash alike.
        for (const double coordinate : place)
            hash = (hash ^ std::bit_cast<uint64_t>(coordinate + 0.0)) * 0x9FB21C651E98DF25;
        // Coordinates widened from floats end in 29 zero bits, and a product's low bits depend on
        // low bits alone, so the high half is folded in before the mask cuts it off.
        size_t slot = (hash ^ hash >> 32) & (known.size() - 1);
        while (known[slot] >= 0 && placeOf(known[slot]) != place)
            slot = (slot + 1) & (known.size() - 1);
        if (known[slot] < 0)
            known[slot] = vertex;
        // Vertices come in ascending order, so this is the lowest index at the place, and that one
        // refers to itself. findSkin relies on such roots.
        places[size_t(vertex)] = known[slot];
    }
    return places;
}

/// Of closed triangles: bodies that don't touch must all turn the same way, and none may be flat. Each vertex begins
/// with the one that it is joined to, or itself.
SimpleMesh::Skin findSkin(GsFaceMeshDescriptor& d, std::vector<int32_t> bodies) {
    const auto bodyOf = [&](int32_t vertex) {
        while (bodies[size_t(vertex)] != vertex)
            vertex = bodies[size_t(vertex)] = bodies[size_t(bodies[size_t(vertex)])];
        return vertex;
    };
    forEachStripTriangle(d.list, [&](int32_t a, int32_t b, int32_t c, int32_t, bool) {
        bodies[size_t(bodyOf(b))] = bodyOf(a);
        bodies[size_t(bodyOf(c))] = bodyOf(a);
    });
    struct Body {
        bool isOne = false;
        double volume = 0, size = 0; ///< of what its triangles span with one point: with signs, and without
    };
    std::vector<Body> found(bodies.size());
    forEachWoundTriangle(d, [&](int32_t a, int32_t b, int32_t c) {
        // Measuring from a vertex of the same body keeps the numbers small, and for a closed one
        // the sum doesn't depend on the point. Each product is six times a tetrahedron's volume.
        const int32_t first = bodyOf(a);
        const float volume = dot(difference(d, first, a), cross(difference(d, first, b), difference(d, first, c)));
        Body& body = found[size_t(first)];
        body.isOne = true;
        body.volume += volume;
        body.size += std::abs(volume);
    });
    using Skin = SimpleMesh::Skin;
    Skin skin = Skin::Open;
    for (const Body& body : found) {
        if (!body.isOne)
            continue;
        // The signed parts of a flat body cancel while the sizes add up. A body whose sizes are
        // all 0 is caught too, as 0 <= 0.
        if (std::abs(body.volume) <= 1e-4 * body.size)
            return Skin::Open;
        const Skin own = body.volume > 0 ? Skin::CounterClockwise : Skin::Clockwise;
        if (skin != Skin::Open && skin != own)
            return Skin::Open;
        skin = own;
    }
    return skin;
}

// Tries the vertices as indexed first, then joined by place: a box with separate corners for each
// side has open edges until equal places are one.
SimpleMesh::Skin findSkin(GsFaceMeshDescriptor& d, const SkinEdges& edges) {
    if (edges.areClosed()) {
        std::vector<int32_t> vertices(size_t(d.vertexCount));
        std::iota(vertices.begin(), vertices.end(), 0);
        return findSkin(d, std::move(vertices));
    }
    std::vector<int32_t> places = findPlaces(d);
    SkinEdges joined;
    int32_t triangles = 0, corners = 0;
    forEachWoundTriangle(d, [&](int32_t a, int32_t b, int32_t c) {
        joined.add(places[size_t(a)], places[size_t(b)], places[size_t(c)]);
        ++triangles;
    });
    for (int32_t vertex = 0; vertex < d.vertexCount; ++vertex)
        corners += places[size_t(vertex)] == vertex;
    // A box has 8 corners and 12 triangles, a lone rectangle 4 and 2, so just the rectangle may be
    // thin. Places that no triangle uses count as well.
    d.mayBeThin = corners > triangles; // each one within takes two more triangles
    return joined.areClosed() ? findSkin(d, std::move(places)) : SimpleMesh::Skin::Open;
}

/// See SimpleMesh. Where normals lean away from the middle, the surface bulges.
void findOutside(GsFaceMeshDescriptor& d) {
    double3 normals, places; // times the faces' sizes
    double size = 0, out = 0;
    forEachWoundTriangle(d, [&](int32_t a, int32_t b, int32_t c) {
        // In this order the product points to the side of the normals; its length is twice the
        // area, which serves as weight.
        const Vector way = cross(difference(d, a, c), difference(d, a, b)); // they run clockwise
        const double3 normal(way.x, way.y, way.z);
        double3 place;
        for (const int32_t corner : {a, b, c}) {
            const Vector from = difference(d, 0, corner);
            place = place + double3(from.x, from.y, from.z) * (1.0 / 3);
        }
        normals = normals + normal;
        places = places + place * Length(normal);
        size += Length(normal);
        out += Dot(place, normal);
    });
    if (!(size > 0))
        return;
    d.outside = float3(normals * (1 / size));
    d.bulge = float((out - Dot(places, normals) / size) / size);
}

/// Sizes the builder for what was counted; false when there is nothing to write.
bool allocate(GsMeshBuilder& builder, GsMeshDescriptor& d, GsVertexWriter writer, uint32_t indices) {
    d.writer = writer;
    // 65536 vertices still fit 16 bits, as their last index is 65535.
    builder.allocateIndices(indices, d.verticesToWrite > 0x10000);
    builder.allocateVertices(d.verticesToWrite);
    return writer && indices && d.verticesToWrite;
}

void writeSourceVertices(GsMeshDescriptor& d) {
    for (int32_t i = 0; i < d.vertexCount; ++i)
        d.writer(d, i);
}

} // namespace

void GsMeshBuilder::buildEdgeLines(GsEdgeMeshDescriptor& d) {
    uint32_t edges = 0;
    forEachEdge(d.list, [&](int32_t, int32_t, int32_t) { ++edges; });
    // A vertex shared by two edges can't hold both colours, so coloured edges get ends of their
    // own: a chain of 3 vertices and 2 edges writes 4 vertices instead of 3.
    d.verticesToWrite = d.edgeColors ? edges * 2 : uint32_t(d.vertexCount);
    if (!allocate(*this, d, pickEdgeVertexWriter(d), edges * 2))
        return;
    if (!d.edgeColors) {
        writeSourceVertices(d);
        forEachEdge(d.list, [&](int32_t from, int32_t to, int32_t) {
            appendIndex(uint32_t(from));
            appendIndex(uint32_t(to));
        });
        return;
    }
    forEachEdge(d.list, [&](int32_t from, int32_t to, int32_t attribute) {
        d.currentEdge = uint32_t(attribute);
        d.writer(d, from);
        d.writer(d, to);
    });
    appendSequence(edges * 2);
}

void GsMeshBuilder::buildFaceTriangles(GsFaceMeshDescriptor& d) {
    const bool overrides = d.overrideFlags || d.overrideColors;
    uint32_t triangles = 0;
    if (overrides) {
        // Each face is its corner count and then its vertices: 3, 0, 1, 2, 4, 2, 1, 3, 4 is a
        // triangle and a quadrilateral, so 1 + 2 triangles. A count of 0 or less takes one word
        // and makes no face.
        for (uint32_t i = 0; d.faceList && i < d.faceListLength;) {
            const int32_t count = d.faceList[i++];
            if (count <= 0)
                continue;
            if (count >= 3)
                triangles += uint32_t(count) - 2;
            d.hasLargeFaces |= count > 3;
            i += uint32_t(count);
        }
    } else {
        forEachStripTriangle(d.list, [&](int32_t, int32_t, int32_t, int32_t, bool) { ++triangles; });
    }
    const bool ownCorners = overrides || d.perFaceArrays > 0;
    d.verticesToWrite = ownCorners ? triangles * 3 : uint32_t(d.vertexCount);
    if (!allocate(*this, d, pickFaceVertexWriter(d), triangles * 3))
        return;
    SkinEdges edges;

    if (!ownCorners) {
        writeSourceVertices(d);
        forEachWoundTriangle(d, [&](int32_t a, int32_t b, int32_t c) {
            appendIndex(uint32_t(a));
            appendIndex(uint32_t(b));
            appendIndex(uint32_t(c));
            edges.add(a, b, c);
        });
        d.skin = findSkin(d, edges);
        if (d.skin == SimpleMesh::Skin::Open)
            findOutside(d);
        return;
    }
    // Triangles can go straight from the face list, in its own corner order. A null list can't get
    // here, having counted no triangles.
    if (overrides && !d.hasLargeFaces) {
        for (uint32_t i = 0; i < d.faceListLength;) {
            const int32_t count = d.faceList[i++];
            if (count <= 0)
                continue;
            ++d.currentFace;
            for (int32_t corner = 0; count == 3 && corner < count; ++corner)
                d.writer(d, d.faceList[i + uint32_t(corner)]);
            i += uint32_t(count);
        }
    } else {
        // The strips hold the same faces, cut into triangles.
        uint32_t left = triangles;
        forEachWoundTriangle(d, [&](int32_t a, int32_t b, int32_t c) {
            // With overrides the storage was sized by the face list; strips with more triangles
            // would run past its end.
            if (left == 0)
                return;
            --left;
            d.writer(d, a);
            d.writer(d, b);
            d.writer(d, c);
            edges.add(a, b, c);
        });
        d.skin = findSkin(d, edges);
        if (d.skin == SimpleMesh::Skin::Open)
            findOutside(d);
    }
    appendSequence(triangles * 3);
}

void GsMeshBuilder::buildStripTriangles(GsStripMeshDescriptor& d) {
    uint32_t triangles = 0;
    for (int32_t strip = 0; strip < d.stripCount; ++strip)
        triangles += d.stripLengths[strip] > 2 ? uint32_t(d.stripLengths[strip]) - 2 : 0;
    const bool ownCorners = d.perFaceArrays > 0;
    d.verticesToWrite = ownCorners ? triangles * 3 : uint32_t(d.vertexCount);
    if (!allocate(*this, d, pickStripVertexWriter(d), triangles * 3))
        return;
    if (!ownCorners)
        writeSourceVertices(d);
    for (int32_t strip = 0, start = 0; strip < d.stripCount; start += d.stripLengths[strip++]) {
        for (int32_t c = start + 2; c < start + d.stripLengths[strip]; ++c) {
            int32_t a = c - 2, b = c - 1;
            if (stripTriangleNeedsSwap(d, a, b, c))
                std::swap(a, b);
            if (ownCorners) {
                // For strips the current face is the place c, the same that stripTriangleNeedsSwap
                // looks the face normal up by. Starting with c turns the same way as a, b, c.
                d.currentFace = c;
                d.writer(d, c);
                d.writer(d, a);
                d.writer(d, b);
            } else {
                appendIndex(uint32_t(c));
                appendIndex(uint32_t(a));
                appendIndex(uint32_t(b));
            }
        }
    }
    if (ownCorners)
        appendSequence(triangles * 3);
}
