/*
 * Derives vertex normals and a winding flag from triangle strips, and copies the host's mapping
 * coordinates and vertex colours into the set. computeVertexNormals and updateWindingFlag both
 * walk the strips with forEachTriangle, which undoes the complements that mark their ends.
 * computeVertexNormals needs the connectivity and the segment normals in place; updateWindingFlag
 * also reads the vertex normals, so it comes after whatever sets them.
 */
#include "capture/shells/kvNormals.h"

#include "capture/shells/ColorSourceResolver.h"
#include "capture/shells/buildKvShellData.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGiVertexData.h"

#include <algorithm>
#include <limits>
#include <vector>

namespace {

ZxGePoint3d pointAt(const KV_Segment_Set_Data& set, int32_t vertex) {
    const KV_Point_D& p = set.double_points()[size_t(vertex)];
    return {p.x, p.y, p.z};
}

/// Calls with the three vertices of each triangle in the order of its strip, its segment, and whether it is its strip's
/// first. Stops when the answer is false.
template <typename F>
bool forEachTriangle(std::span<const int32_t> strips, F&& triangle) {
    // For 0, 3, 1, 0, ~4, ~1 the calls are (0, 3, 1) with segment 0 and (3, 1, 4) with segment 1.
    // The complemented vertex ends its strip, and the next strip starts right behind that vertex's
    // segment.
    for (size_t at = 0; at + 3 < strips.size();) {
        int32_t old = strips[at], middle = strips[at + 1];
        at += 2;
        for (bool first = true, ends = false; !ends && at + 1 < strips.size(); at += 2, first = false) {
            ends = strips[at] < 0;
            const int32_t vertex = ends ? ~strips[at] : strips[at];
            const int32_t segment = strips[at + 1] < 0 ? ~strips[at + 1] : strips[at + 1];
            if (!triangle(old, middle, vertex, segment, first))
                return false;
            old = middle;
            middle = vertex;
        }
    }
    return true;
}

ZxGeVector3d toVector(const KV_Point& p) { return {p.x, p.y, p.z}; }

} // namespace

ZxGeVector3d unitOrZero(const ZxGeVector3d& vector) {
    const double length = vector.length();
    // Zero, subnormal and NaN lengths give the zero vector; the reciprocal of a subnormal could
    // overflow.
    return length > std::numeric_limits<double>::min() ? vector * (1 / length) : ZxGeVector3d();
}

// Each triangle adds its segment's normal to its three vertices, whatever its area, so a segment
// cut into more triangles at a vertex weighs more there. Every segment in the strips must have a
// normal.
void computeVertexNormals(KV_Segment_Set_Data& set) {
    std::vector<ZxGeVector3d> sums(size_t(set.point_count()));
    const auto faceNormals = std::as_const(set).segment_normals();
    forEachTriangle(std::as_const(set).connectivity(), [&](int32_t a, int32_t b, int32_t c, int32_t segment, bool) {
        const ZxGeVector3d normal = toVector(faceNormals[size_t(segment)]);
        for (const int32_t vertex : {a, b, c})
            sums[size_t(vertex)] += normal;
        return true;
    });
    set.set_vertex_normals(set.point_count());
    const auto normals = set.vertex_normals();
    // Vertices without a direction take the next one's, those at the end the last one's.
    const auto isSet = [](const ZxGeVector3d& sum) { return sum.dotProduct(sum) > 1e-12; };
    const ZxGeVector3d* near = nullptr;
    // Runs backwards so that near is the next usable sum. With only sums 1 and 3 of 5 set,
    // vertices 0 and 1 take sum 1, vertices 2 and 3 take sum 3, and vertex 4 is left to the fill
    // below.
    for (size_t i = sums.size(); i-- > 0;) {
        if (isSet(sums[i]))
            near = &sums[i];
        if (near)
            normals[i] = toKvPoint(unitOrZero(*near));
    }
    const auto last = std::find_if(sums.rbegin(), sums.rend(), isSet);
    if (last != sums.rend())
        std::fill(normals.end() - (last - sums.rbegin()), normals.end(), toKvPoint(unitOrZero(*last)));
}

void updateWindingFlag(KV_Segment_Set_Data& set) {
    const KV_Segment_Set_Data& source = set;
    const int count = source.point_count();
    if (count < 3)
        return;
    std::vector<int32_t> natural;
    std::span<const int32_t> strips = source.connectivity();
    if (strips.empty()) {
        // Without connectivity the points are one strip, written out here so that the same walk
        // serves both cases: 4 points give 0, 1, 2, 0, ~3, ~1.
        natural = {0, 1};
        for (int32_t i = 2; i < count; ++i)
            natural.insert(natural.end(), {i, i - 2});
        natural[natural.size() - 2] = ~natural[natural.size() - 2];
        natural.back() = ~natural.back();
        strips = natural;
    }
    const auto segmentNormals = source.segment_normals();
    const auto vertexNormals = source.vertex_normals();
    bool segmentSign = false, vertexSign = false;
    const bool agrees =
        forEachTriangle(strips, [&](int32_t old, int32_t middle, int32_t vertex, int32_t segment, bool first) {
            const ZxGePoint3d m = pointAt(source, middle);
            // The normal in strip order. That order turns round from one triangle to the next, so
            // where the surface faces one way, the sign against the stored normals must change
            // each time.
            const ZxGeVector3d normal =
                (pointAt(source, vertex) - m).crossProduct(pointAt(source, old) - pointAt(source, vertex));
            // A triangle without area has no direction to compare, so it clears the flag.
            if (isNearZero(normal))
                return false;
            const auto alternates = [&](std::span<const KV_Point> normals, int32_t index, bool& sign) {
                // A missing normal counts as agreement, so sets with only one kind can still get
                // the flag.
                if (size_t(index) >= normals.size())
                    return true;
                const bool now = normal.dotProduct(toVector(normals[size_t(index)])) < 0;
                const bool fits = first || now != sign;
                sign = now;
                return fits;
            };
            return alternates(segmentNormals, segment, segmentSign) && alternates(vertexNormals, vertex, vertexSign);
        });
    set.flags = agrees ? set.flags | 1u : set.flags & ~1u;
}

void setVertexAttributes(KV_Segment_Set_Data& set, KvShellResult& result, const ZxGiVertexData& vertices, size_t count,
                         GsViewState* view) {
    if (const ZxGePoint3d* coordinates = vertices.mappingCoords(0)) {
        set.set_vertex_parameters(set.point_count());
        std::transform(coordinates, coordinates + count, set.vertex_parameters().begin(), [](const ZxGePoint3d& p) {
            return KV_Point{float(p.x), float(p.y), float(p.z)};
        });
    }
    if (!vertices.trueColors())
        return;
    const ColorSourceResolver resolver(view, nullptr, vertices.trueColors());
    for (size_t i = 0; i < count; ++i)
        result.vertexColors.push_back(resolver.colorKind(i));
    // count covers the host's points, point_count() also those that the triangulation added; these
    // get a fixed colour so that each point has an entry.
    result.vertexColors.resize(size_t(set.point_count()), {GsColorValue::kTrueColor, 0xFF000000});
    ColorSourceResolver::keepFollowing(result.vertexColors);
    set.set_vertex_colors(set.point_count());
    for (size_t i = 0; i < count; ++i)
        set.vertex_colors()[i] = resolver.resolveSourceColor(i);
    std::fill(set.vertex_colors().begin() + ptrdiff_t(count), set.vertex_colors().end(), KV_RGB32{});
}
