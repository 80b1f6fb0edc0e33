/*
 * Turns a host shell's face list into triangle strips with normals and colours for each segment.
 * buildKvShellData walks the loops in order: an outer loop opens a face, the holes behind it join
 * it, and the next outer loop or the end of the list sends the collected face to triangles. These
 * gather in one StripBuilder, whose strips become the connectivity once the list is through. Each
 * loop with at least three existing points gets a segment number, and normals, colours and markers
 * are pushed in the same order, so that this number indexes them.
 */
#include "capture/shells/buildKvShellData.h"

#include "capture/shells/ColorSourceResolver.h"
#include "capture/shells/StripBuilder.h"
#include "capture/shells/kvNormals.h"
#include "drawables/primitives/KvPointSets.h"
#include "host/Spanlet.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiVertexData.h"
#include "older/KV_Contour_Set.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

/// Calls with each loop: its indices, their number, whether it is a hole, and the place of its face. A loop with
/// indices that name no point comes without them (null); the list ends at one that runs past it.
template <typename F>
void forEachLoop(const KvShellSource& shell, F&& loop) {
    // A hole has the place of its face: loops of 4, -3 and 3 points come with 0, 0 and 1.
    size_t face = 0;
    bool first = true;
    for (uint32_t at = 0; at < shell.faceListSize;) {
        // Widened to 64 bits because the absolute value of the smallest int32_t does not fit in
        // 32.
        const int64_t entry = shell.faceList[at++];
        const uint64_t count = uint64_t(std::abs(entry));
        if (count > shell.faceListSize - at)
            return;
        const bool isHole = entry < 0;
        if (!isHole && !first)
            ++face;
        first = false;
        const int32_t* indices = shell.faceList + at;
        at += uint32_t(count);
        const auto exists = [&](int32_t index) { return index >= 0 && uint32_t(index) < shell.pointCount; };
        loop(std::all_of(indices, indices + count, exists) ? indices : nullptr, int32_t(count), isHole, face);
    }
}

// Sums the cross products of a fan from the first point, which gives a vector as long as twice the
// area. On a concave flat loop the reversed triangles subtract, so the direction still holds. A
// unit square gives (0, 0, 2). Needs at least one index.
ZxGeVector3d loopNormal(const ZxGePoint3d* points, const int32_t* indices, int32_t count) {
    const ZxGePoint3d& origin = points[indices[0]];
    ZxGeVector3d sum;
    for (int32_t i = 2; i < count; ++i)
        sum += (points[indices[i - 1]] - origin).crossProduct(points[indices[i]] - origin);
    return sum;
}

/// A face on its way to triangles: the outer loop and its holes.
class FaceTriangulator {
public:
    FaceTriangulator(const KvShellSource& shell, StripBuilder& strips) : m_shell(shell), m_strips(strips) {}

    // The first loop added must be the outer one. Triangles take the segment of the loop added
    // last; a hole's segment has the same colour and normal as its face's.
    void add(const int32_t* indices, int32_t count, int32_t segment) {
        m_counts.push_back(uint32_t(count));
        m_indices.insert(m_indices.end(), indices, indices + count);
        m_segment = segment;
    }
    bool isEmpty() const { return m_counts.empty(); }
    // The loops are cleared for the next face, but m_extra grows over the whole shell, because
    // strips already refer to its points by number.
    void finish(const ZxGeVector3d& normal) {
        if (m_counts.empty())
            return;
        if (m_counts.size() == 1 && m_indices.size() == 3)
            m_strips.addTriangle(m_indices[0], m_indices[1], m_indices[2], m_segment);
        else if (m_counts.size() == 1 && m_indices.size() == 4 && isConvexQuad(normal))
            splitQuad();
        else
            triangulate();
        m_counts.clear();
        m_indices.clear();
    }
    const std::vector<KV_Point_D>& extraPoints() const { return m_extra; }

private:
    bool isConvexQuad(const ZxGeVector3d& normal) const {
        // The normal is not of unit length, so both sides grow with the fourth power of the size
        // and the test is the same at any scale: a unit square compares 2 with 4e-12. Written as
        // !(a > b), so that a NaN also sends the face to triangulate().
        const double smallest = 1e-12 * normal.dotProduct(normal);
        const auto point = [&](int i) -> const ZxGePoint3d& { return m_shell.points[m_indices[i & 3]]; };
        for (int i = 0; i < 4; ++i)
            if (!((point(i + 1) - point(i)).crossProduct(point(i + 2) - point(i + 1)).dotProduct(normal) > smallest))
                return false;
        return true;
    }
    void splitQuad() {
        m_strips.addTriangle(m_indices[0], m_indices[1], m_indices[2], m_segment);
        m_strips.addTriangle(m_indices[0], m_indices[2], m_indices[3], m_segment);
    }
    void triangulate() {
        std::vector<KV_Point_D> points;
        points.reserve(m_indices.size());
        for (const int32_t index : m_indices) {
            const ZxGePoint3d& p = m_shell.points[index];
            points.push_back({p.x, p.y, p.z});
        }
        m_firstExtra = int32_t(m_shell.pointCount + m_extra.size());
        const KV_Contour_Set contours(int(m_counts.size()), m_counts.data(), points.data(), false);
        // The callback is a plain function without captures, so this travels as its context.
        contours->triangulate(
            [](const int corners[3], const KV_Point_D positions[3], void* context) {
                static_cast<FaceTriangulator*>(context)->addTriangulatedTriangle(corners, positions);
            },
            this);
    }
    void addTriangulatedTriangle(const int corners[3], const KV_Point_D positions[3]) {
        int32_t vertices[3];
        for (int i = 0; i < 3; ++i)
            vertices[i] = mapTriangulatorVertex(corners[i], positions[i]);
        m_strips.addTriangle(vertices[0], vertices[1], vertices[2], m_segment);
    }
    /// Points that the triangulation had to make stand behind those of the shell.
    int32_t mapTriangulatorVertex(int corner, const KV_Point_D& position) {
        if (corner >= 0)
            return m_indices[size_t(corner)];
        // Corners -1, -2 and so on are new points of this face, numbered on from m_firstExtra.
        // With 10 shell points and 2 earlier extras that is 12, so corner -2 becomes vertex 13, at
        // place 3 of m_extra.
        const int32_t vertex = m_firstExtra - 1 - corner;
        const size_t place = size_t(vertex) - m_shell.pointCount;
        if (place >= m_extra.size())
            m_extra.resize(place + 1);
        m_extra[place] = position;
        return vertex;
    }

    const KvShellSource& m_shell;
    StripBuilder& m_strips;
    std::vector<uint32_t> m_counts;
    std::vector<int32_t> m_indices;
    std::vector<KV_Point_D> m_extra;
    int32_t m_firstExtra = 0;
    int32_t m_segment = 0;
};

} // namespace

// Checks a count before it reads the indices behind it, so no read runs past the list. An empty
// list is valid.
bool isValidFaceList(uint32_t pointCount, uint32_t faceListSize, const int32_t* faceList) {
    for (uint32_t at = 0; at < faceListSize;) {
        const uint64_t count = uint64_t(std::abs(int64_t(faceList[at++])));
        if (count == 0 || count > faceListSize - at)
            return false;
        for (const uint32_t end = at + uint32_t(count); at < end; ++at)
            if (faceList[at] < 0 || uint32_t(faceList[at]) >= pointCount)
                return false;
    }
    return true;
}

KvShellResult buildKvShellData(const KvShellSource& shell, GsViewState* view, bool computeNormals) {
    const ZxGiFaceData noFaceData;
    const ZxGiVertexData noVertexData;
    const ZxGiFaceData& faces = shell.faceData ? *shell.faceData : noFaceData;
    const ZxGiVertexData& vertices = shell.vertexData ? *shell.vertexData : noVertexData;

    KvShellResult result;
    const ColorSourceResolver resolver(view, faces.colors(), faces.trueColors());
    StripBuilder strips(shell.pointCount, shell.faceListSize);
    FaceTriangulator face(shell, strips);
    std::vector<KV_RGB32> colors;
    std::vector<KV_Point> normals;
    ZxGeVector3d faceNormal;

    // The previous face is finished with its own normal before faceNormal changes. An outer loop
    // that is then left out leaves the face empty, so its holes add no triangles.
    forEachLoop(shell, [&](const int32_t* indices, int32_t count, bool isHole, size_t entry) {
        if (!isHole)
            face.finish(faceNormal);
        if (!indices || count < 3)
            return;
        // Loops of 4, 2 and 3 points get segment 0, none and 1, and a faceListLength of 5 + 4 = 9.
        const int32_t segment = result.loopCount++;
        result.faceListLength += count + 1;
        if (resolver.hasColors()) {
            colors.push_back(resolver.resolveSourceColor(entry));
            result.faceColors.push_back(resolver.colorKind(entry));
        }
        if (faces.selectionMarkers())
            result.markers.push_back(faces.selectionMarkers()[entry]);

        // A hole may be wound either way; its triangles are the face's.
        if (!isHole || face.isEmpty())
            faceNormal = loopNormal(shell.points, indices, count);
        if (faces.normals()) {
            normals.push_back(toKvPoint(faces.normals()[entry]));
        } else {
            const ZxGeVector3d unit = unitOrZero(faceNormal);
            // A loop without area still needs an entry, or the normals of later segments would
            // shift; it gets the x axis.
            normals.push_back(isNearZero(unit) ? KV_Point{1, 0, 0} : toKvPoint(unit));
        }
        // Stands after the pushes, so a hidden face keeps its segment and only its triangles are
        // missing.
        if (faces.visibility() && faces.visibility()[entry] == 0)
            return;
        if (!isHole || !face.isEmpty())
            face.add(indices, count, segment);
    });
    face.finish(faceNormal);

    // Must be asked first, since buildStrips() empties the builder.
    const bool hasTriangles = !strips.isEmpty();
    const std::vector<int32_t> connectivity = strips.buildStrips();
    const ZxGePoint3d* points = shell.points;
    std::vector<ZxGePoint3d> all;
    if (!face.extraPoints().empty()) {
        // The extra points follow the shell's own, as mapTriangulatorVertex numbered them.
        all.assign(shell.points, shell.points + shell.pointCount);
        for (const KV_Point_D& p : face.extraPoints())
            all.emplace_back(p.x, p.y, p.z);
        points = all.data();
    }
    const size_t pointCount = shell.pointCount + face.extraPoints().size();
    result.set = makePointSet(uint32_t(pointCount), points, connectivity);
    KV_Segment_Set_Data& set = *result.set.object();
    set.set_segment_normals(int(normals.size()), normals.data());
    if (hasTriangles && !colors.empty())
        set.set_segment_colors(int(colors.size()), colors.data());

    if (vertices.normals()) {
        set.set_vertex_normals(int(pointCount));
        std::transform(vertices.normals(), vertices.normals() + shell.pointCount, set.vertex_normals().begin(),
                       toKvPoint);
    } else if (computeNormals && normals.size() > 1 && Spanlet::global()->config()->computeVertexNormals) {
        computeVertexNormals(set);
    }
    // Reads points, connectivity and both kinds of normals, so it has to follow them.
    updateWindingFlag(set);
    setVertexAttributes(set, result, vertices, shell.pointCount, view);
    ColorSourceResolver::keepFollowing(result.faceColors);
    return result;
}
