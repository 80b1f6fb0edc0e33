#include "capture/jobs/GsFacesProxy.h"

#include "capture/shells/makeNamedEdges.h"
#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsTristrip.h"

#include <cstdlib>

namespace {

/// Faces, edges and points: what the arrays that come with them have entries for.
struct Counts {
    size_t faces = 0, edges = 0, points = 0;

    explicit Counts(const KvShellSource& shell) : points(shell.pointCount) {
        for (uint32_t at = 0; at < shell.faceListSize; at += uint32_t(std::abs(shell.faceList[at])) + 1) {
            faces += shell.faceList[at] > 0;
            edges += size_t(std::abs(shell.faceList[at]));
        }
    }
    explicit Counts(const KvMeshSource& mesh)
        : faces(size_t(mesh.rows - 1) * (mesh.columns - 1)),
          edges(size_t(mesh.rows - 1) * mesh.columns + size_t(mesh.columns - 1) * mesh.rows),
          points(size_t(mesh.rows) * mesh.columns) {}
};

ZxGiFaceData copyOf(const ZxGiFaceData& data, size_t count, GsHeldArrays& arrays) {
    // Layers, materials and mappers are the entity's traits by now.
    ZxGiFaceData copy;
    copy.setColors(arrays.hold(data.colors(), count));
    copy.setTrueColors(arrays.hold(data.trueColors(), count));
    copy.setSelectionMarkers(arrays.hold(data.selectionMarkers(), count));
    copy.setNormals(arrays.hold(data.normals(), count));
    copy.setVisibility(arrays.hold(data.visibility(), count));
    copy.setTransparencies(arrays.hold(data.transparencies(), count));
    return copy;
}

ZxGiVertexData copyOf(const ZxGiVertexData& data, size_t count, GsHeldArrays& arrays) {
    ZxGiVertexData copy;
    copy.setNormals(arrays.hold(data.normals(), count));
    copy.setTrueColors(arrays.hold(data.trueColors(), count));
    copy.setMappingCoords(0, arrays.hold(data.mappingCoords(0), count));
    copy.setOrientationFlag(data.orientationFlag());
    return copy;
}

ZxGiEdgeData copyOf(const ZxGiEdgeData& data, size_t count, GsHeldArrays& arrays) {
    ZxGiEdgeData copy;
    copy.setColors(arrays.hold(data.colors(), count));
    copy.setTrueColors(arrays.hold(data.trueColors(), count));
    copy.setSelectionMarkers(arrays.hold(data.selectionMarkers(), count));
    copy.setVisibility(arrays.hold(data.visibility(), count));
    return copy;
}

void holdOwn(KvShellSource& shell, GsHeldArrays& arrays) {
    shell.faceList = arrays.hold(shell.faceList, shell.faceListSize);
}
void holdOwn(KvMeshSource&, GsHeldArrays&) {}

} // namespace

template <typename Source>
GsFacesProxy<Source>::GsFacesProxy(const Source& source, bool autoNormals, GsFaceLook look)
    : m_source(source), m_autoNormals(autoNormals), m_look(std::move(look)) {
    const Counts counts(source);
    m_source.points = m_arrays.hold(source.points, counts.points);
    holdOwn(m_source, m_arrays);
    if (source.edgeData) {
        m_edges = copyOf(*source.edgeData, counts.edges, m_arrays);
        m_source.edgeData = &m_edges;
    }
    if (source.faceData) {
        m_faces = copyOf(*source.faceData, counts.faces, m_arrays);
        m_source.faceData = &m_faces;
    }
    if (source.vertexData) {
        m_vertices = copyOf(*source.vertexData, counts.points, m_arrays);
        m_source.vertexData = &m_vertices;
    }
}

template <typename Source>
void GsFacesProxy<Source>::expand(GsDrawableList& drawables) {
    const GsPtr<GsTristrip> strip = makeTristrip(m_source, m_autoNormals, m_look, nullptr);
    if (strip)
        drawables.emplace_back(strip.get());
    if (const GsPtr<GsLinestrip> edges = makeNamedEdges(m_source, m_look, strip.get()))
        drawables.emplace_back(edges.get());
}

template <>
bool GsFacesProxy<KvShellSource>::isWorthwhile(const KvShellSource& shell) {
    return shell.faceListSize > 500;
}
template <>
bool GsFacesProxy<KvMeshSource>::isWorthwhile(const KvMeshSource& mesh) {
    return uint64_t(mesh.rows) * mesh.columns > 100;
}

template class GsFacesProxy<KvShellSource>;
template class GsFacesProxy<KvMeshSource>;
