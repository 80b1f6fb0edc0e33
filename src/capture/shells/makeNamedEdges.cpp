#include "capture/shells/makeNamedEdges.h"

#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/KvPointSets.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGiEdgeData.h"

#include <algorithm>
#include <cstdlib>
#include <unordered_map>

namespace {

/// Writes edges one after the other; those that meet make one line.
class EdgeLines {
public:
    explicit EdgeLines(const ZxGiEdgeData* edges)
        : m_visibility(edges ? edges->visibility() : nullptr), m_markers(edges ? edges->selectionMarkers() : nullptr) {}

    void add(int32_t from, int32_t to) {
        const int32_t edge = m_edge++;
        if ((m_visibility && m_visibility[edge] == 0) || isKnown(from, to, edge))
            return;
        if (m_lines.empty() || m_lines[m_lines.size() - 2] != ~from)
            m_lines.push_back(from);
        else
            m_lines[m_lines.size() - 2] = from;
        m_lines.insert(m_lines.end(), {~to, edge});
    }

    KV_Segment_Set finish(uint32_t count, const ZxGePoint3d* points) {
        KV_Segment_Set set{int(count)};
        std::transform(points, points + count, set.object()->double_points().begin(), [](const ZxGePoint3d& p) {
            return KV_Point_D{p.x, p.y, p.z};
        });
        if (!m_lines.empty()) {
            m_lines.back() = ~m_lines.back();
            set.object()->set_connectivity(int(m_lines.size()), m_lines.data());
        }
        return set;
    }

private:
    /// Two faces that meet both have the edge between them.
    bool isKnown(int32_t from, int32_t to, int32_t edge) {
        if (!m_markers)
            return false;
        const auto [a, b] = std::minmax(from, to);
        const auto [known, fresh] = m_known.try_emplace(uint64_t(a) << 32 | uint32_t(b), m_markers[edge]);
        return !fresh && known->second == m_markers[edge];
    }

    const uint8_t* const m_visibility;
    const int64_t* const m_markers;
    std::unordered_map<uint64_t, int64_t> m_known; ///< pairs of points, with the marker of their edge
    std::vector<int32_t> m_lines;
    int32_t m_edge = 0;
};

template <typename Source>
GsPtr<GsLinestrip> makeEdges(const Source& faces, const GsFaceLook& look) {
    const int64_t* own = faces.edgeData ? faces.edgeData->selectionMarkers() : nullptr;
    if (!own || look.oneMarker)
        return nullptr;
    KV_Segment_Set lines = buildKvEdges(faces);
    std::vector<int64_t> markers;
    forEachSegment(lines->connectivity(), 1, [&](int32_t edge) { markers.push_back(own[edge]); });
    if (std::ranges::all_of(markers, [&](int64_t marker) { return marker == look.selectionMarker; }))
        return nullptr;
    const GsPtr<GsLinestrip> edges(new GsLinestrip(std::move(lines), look.drawFlags));
    edges->primitiveFlags = look.primitiveFlags | GsGeometry::kSelectionOnly | GsGeometry::kOutline;
    edges->selectionMarker = look.selectionMarker;
    edges->selectionFlags = look.selectionFlags;
    edges->selectionWordB = look.selectionWordB;
    edges->selectionWordC = look.selectionWordC;
    edges->setSegmentMarkers(std::move(markers));
    return edges;
}

} // namespace

KV_Segment_Set buildKvEdges(const KvShellSource& shell) {
    EdgeLines lines(shell.edgeData);
    for (uint32_t at = 0; at < shell.faceListSize;) {
        const int32_t count = std::abs(shell.faceList[at++]);
        const int32_t* loop = shell.faceList + at;
        for (int32_t i = 0; i < count; ++i)
            lines.add(loop[i], loop[(i + 1) % count]);
        at += uint32_t(count);
    }
    return lines.finish(shell.pointCount, shell.points);
}

KV_Segment_Set buildKvEdges(const KvMeshSource& mesh) {
    EdgeLines lines(mesh.edgeData);
    const auto rows = int32_t(mesh.rows), columns = int32_t(mesh.columns);
    for (int32_t i = 0; i < rows; ++i)
        for (int32_t j = 0; j + 1 < columns; ++j)
            lines.add(i * columns + j, i * columns + j + 1);
    for (int32_t i = 0; i + 1 < rows; ++i)
        for (int32_t j = 0; j < columns; ++j)
            lines.add(i * columns + j, (i + 1) * columns + j);
    return lines.finish(mesh.rows * mesh.columns, mesh.points);
}

GsPtr<GsLinestrip> makeNamedEdges(const KvShellSource& shell, const GsFaceLook& look) { return makeEdges(shell, look); }
GsPtr<GsLinestrip> makeNamedEdges(const KvMeshSource& mesh, const GsFaceLook& look) { return makeEdges(mesh, look); }
