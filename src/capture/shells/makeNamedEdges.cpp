/*
 * Turns the edges of shells and meshes into line sets, in which the number of a segment is the
 * number of its host edge. EdgeLines filters and chains the edges as forEachEdge hands them over,
 * then finish adds the points and the connectivity. Two kinds of drawable are built on such a set:
 * one for picks with a marker for each segment, and one that shows the colours of the edges. Both
 * look up the host's arrays by segment number, so the numbers must come through unchanged even
 * where edges are left out.
 */
#include "capture/shells/makeNamedEdges.h"

#include "capture/shells/ColorSourceResolver.h"
#include "capture/shells/forEachEdge.h"
#include "drawables/attributes/GsAttributes.h"
#include "drawables/primitives/GsKvUtilities.h"
#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsLinestripFacetEdges.h"
#include "drawables/primitives/GsTristrip.h"
#include "drawables/primitives/KvPointSets.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGiEdgeData.h"
#include "host/ZxGiFaceData.h"

#include <algorithm>
#include <cstdlib>
#include <unordered_map>

namespace {

/// Of each edge; empty when all faces show.
std::vector<bool> edgesOfHiddenFaces(const KvShellSource& shell) {
    // Loops have as many edges as points, and edges are numbered through the whole list. For the
    // list 4,0,1,2,3,-3,4,5,6 that makes seven flags, all with the visibility of face 0.
    std::vector<bool> isHidden;
    const uint8_t* visibility = shell.faceData ? shell.faceData->visibility() : nullptr;
    size_t face = 0;
    for (uint32_t at = 0; visibility && at < shell.faceListSize; at += uint32_t(std::abs(shell.faceList[at])) + 1) {
        if (at > 0 && shell.faceList[at] > 0) // a hole belongs to the face before it
            ++face;
        isHidden.insert(isHidden.end(), size_t(std::abs(shell.faceList[at])), visibility[face] == 0);
    }
    return isHidden;
}
// An empty answer means that nothing is hidden, so the visibility of cells removes no edges from a
// mesh.
std::vector<bool> edgesOfHiddenFaces(const KvMeshSource&) { return {}; }

/// Writes edges one after the other; those that meet make one line.
class EdgeLines {
public:
    template <typename Source>
    explicit EdgeLines(const Source& faces)
        : m_visibility(faces.edgeData ? faces.edgeData->visibility() : nullptr),
          m_markers(faces.edgeData ? faces.edgeData->selectionMarkers() : nullptr) {
        const std::vector<bool> isHidden = edgesOfHiddenFaces(faces);
        forEachEdge(faces, [&](int32_t from, int32_t to, int32_t edge) {
            // The flags follow the numbering of forEachEdge, so the edge number serves as index
            // without any conversion.
            if (isHidden.empty() || !isHidden[size_t(edge)])
                add(from, to, edge);
        });
    }

    // All points are copied, used or not, so that the host's point indices stay valid in the
    // connectivity.
    KV_Segment_Set finish(uint32_t count, const ZxGePoint3d* points) {
        KV_Segment_Set set{int(count)};
        std::transform(points, points + count, set.object()->double_points().begin(), [](const ZxGePoint3d& p) {
            return KV_Point_D{p.x, p.y, p.z};
        });
        if (!m_lines.empty()) {
            // The end of the whole list is marked by the complement of the last edge number. Edges
            // 0-1, 1-2 and 5-6 give 0,1,0,~2,1,5,~6,~2. With no edges the connectivity stays
            // unset.
            m_lines.back() = ~m_lines.back();
            set.object()->set_connectivity(int(m_lines.size()), m_lines.data());
        }
        return set;
    }

private:
    void add(int32_t from, int32_t to, int32_t edge) {
        // Hidden edges are dropped before isKnown notes them, so a hidden one doesn't suppress its
        // visible twin from the neighbouring face.
        if ((m_visibility && m_visibility[edge] == 0) || isKnown(from, to, edge))
            return;
        // The last point is stored as its complement, which ends a line there. If the next edge
        // starts at that point, the mark is taken back and the line goes on; complements work for
        // point 0 too, as ~0 is -1.
        if (m_lines.empty() || m_lines[m_lines.size() - 2] != ~from)
            m_lines.push_back(from);
        else
            m_lines[m_lines.size() - 2] = from;
        m_lines.insert(m_lines.end(), {~to, edge});
    }
    /// Two faces that meet both have the edge between them.
    bool isKnown(int32_t from, int32_t to, int32_t edge) {
        // Without markers the doubles aren't looked for, and both faces add their edge.
        if (!m_markers)
            return false;
        // Neighbouring faces run along their common edge in opposite directions; sorting the ends
        // gives 3-5 and 5-3 the same key.
        const auto [a, b] = std::minmax(from, to);
        const auto [known, fresh] = m_known.try_emplace(uint64_t(a) << 32 | uint32_t(b), m_markers[edge]);
        return !fresh && known->second == m_markers[edge];
    }

    const uint8_t* const m_visibility;
    const int64_t* const m_markers;
    std::unordered_map<uint64_t, int64_t> m_known; ///< pairs of points, with the marker of their edge
    // A line is its first point followed by pairs of a point and an edge number.
    std::vector<int32_t> m_lines;
};

template <typename Source>
GsPtr<GsLinestrip> makeEdges(const Source& faces, const GsFaceLook& look, GsTristrip* strip) {
    const int64_t* own = faces.edgeData ? faces.edgeData->selectionMarkers() : nullptr;
    if (!own || look.oneMarker)
        return nullptr;
    KV_Segment_Set lines = buildKvEdges(faces);
    std::vector<int64_t> markers;
    // Markers are gathered from the finished lines and not copied from the host, because hidden
    // and doubled edges have no segment there.
    forEachSegment(lines->connectivity(), 1, [&](int32_t edge) { markers.push_back(own[edge]); });
    // Also true when no edge is left, so an empty set ends here as well.
    if (std::ranges::all_of(markers, [&](int64_t marker) { return marker == look.selectionMarker; }))
        return nullptr;
    const GsPtr<GsLinestrip> edges(new GsLinestrip(std::move(lines), look.drawFlags));
    edges->primitiveFlags = look.primitiveFlags | GsGeometry::kSelectionOnly | GsGeometry::kOutline;
    edges->selectionMarker = look.selectionMarker;
    edges->selectionFlags = look.selectionFlags;
    edges->selectionWordB = look.selectionWordB;
    edges->selectionWordC = look.selectionWordC;
    edges->setSegmentMarkers(std::move(markers));
    // Set only after the early returns, so the strip isn't told of edges that don't exist.
    if (strip)
        strip->tristripFlags |= GsTristrip::kNamedEdges;
    return edges;
}

} // namespace

KV_Segment_Set buildKvEdges(const KvShellSource& shell) {
    return EdgeLines(shell).finish(shell.pointCount, shell.points);
}
KV_Segment_Set buildKvEdges(const KvMeshSource& mesh) {
    return EdgeLines(mesh).finish(mesh.rows * mesh.columns, mesh.points);
}

GsPtr<GsLinestrip> makeNamedEdges(const KvShellSource& shell, const GsFaceLook& look, GsTristrip* strip) {
    return makeEdges(shell, look, strip);
}
GsPtr<GsLinestrip> makeNamedEdges(const KvMeshSource& mesh, const GsFaceLook& look, GsTristrip* strip) {
    return makeEdges(mesh, look, strip);
}

GsPtr<GsLinestripFacetEdges> makeOwnEdges(const KvShellSource& shell, uint32_t drawFlags) {
    constexpr uint32_t noEdges = GsDrawFlagsAttribute::kFacesAsEdge | GsDrawFlagsAttribute::kFacesAsFill;
    const ZxGiEdgeData* data = shell.edgeData;
    if (!data || (drawFlags & noEdges))
        return nullptr;
    const ColorSourceResolver resolver(nullptr, data->colors(), data->trueColors());
    // Edges that are neither coloured nor hidden have nothing of their own to show.
    if (!resolver.hasColors() && !data->visibility())
        return nullptr;
    const KV_Segment_Set lines = buildKvEdges(shell);
    if (lines->connectivity().empty())
        return nullptr;
    std::vector<GsColorValue> colors;
    // Colours are indexed by edge number, so the gaps are filled too: if only edges 0, 1 and 4 are
    // visible, five colours are stored.
    for (int32_t edge = 0; resolver.hasColors() && edge <= connectivityMaxSegmentIndex(lines); ++edge)
        colors.push_back(resolver.colorKind(size_t(edge)));
    const GsPtr<GsLinestripFacetEdges> edges(new GsLinestripFacetEdges(lines, {}, drawFlags));
    edges->setColors(std::move(colors));
    edges->drawsOwnEdges = edges->derivedEdgesOff = true;
    return edges;
}
