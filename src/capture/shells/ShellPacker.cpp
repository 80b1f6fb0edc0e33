/*
 * Copies chosen faces of a shell into small arrays of their own, renumbering the vertices so that
 * only the used ones come along. The caller packs face after face, has the fill methods point data
 * objects at the arrays, and calls reset() before the next run. Read position, face index and edge
 * index carry on across runs, since the attributes are looked up in the source's arrays. An
 * attribute that the source lacks stays empty and is never set on the result.
 */
#include "capture/shells/ShellPacker.h"

#include "host/ZxGiEdgeData.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiVertexData.h"

#include <algorithm>
#include <cstdlib>

namespace {
// The index is a position in the source, while the value lands at the end of the stack. Calling
// this once per packed item keeps the stacks parallel.
template <class T>
void append(std::vector<T>& stack, const T* source, int32_t index) {
    if (source)
        stack.push_back(source[index]);
}

// Hands out the vector's own storage, so further packing or a reset() makes the pointer useless.
template <class Data, class T>
void fill(Data& data, void (Data::*set)(const T*), const std::vector<T>& stack) {
    if (!stack.empty())
        (data.*set)(stack.data());
}

void appendFaceDataEntry(ShellPacker& packer, const ZxGiFaceData& faces) {
    const int32_t i = packer.faceIndex;
    append(packer.faceColors, faces.colors(), i);
    append(packer.faceTrueColors, faces.trueColors(), i);
    append(packer.faceLayers, faces.layerIds(), i);
    append(packer.faceMarkers, faces.selectionMarkers(), i);
    append(packer.faceNormals, faces.normals(), i);
    append(packer.faceVisibility, faces.visibility(), i);
}

void appendEdgeDataEntry(ShellPacker& packer, const ZxGiEdgeData& edges) {
    const int32_t i = packer.edgeIndex;
    append(packer.edgeColors, edges.colors(), i);
    append(packer.edgeLayers, edges.layerIds(), i);
    append(packer.edgeLinetypes, edges.linetypeIds(), i);
    append(packer.edgeMarkers, edges.selectionMarkers(), i);
    append(packer.edgeTrueColors, edges.trueColors(), i);
    append(packer.edgeVisibility, edges.visibility(), i);
}

// Gives a vertex its packed index on first use and returns the same one afterwards. If a run's
// first loop is 7, 2, 9, they become 0, 1, 2, and a later face that uses 2 gets 1 again. The index
// is the size before the push, so points and vertex attributes must grow together.
int32_t packVertex(ShellPacker& packer, int32_t vertex, const ZxGePoint3d* points, const ZxGiVertexData* vertices) {
    int32_t& packed = packer.vertexMap[size_t(vertex)];
    if (packed < 0) {
        packed = int32_t(packer.points.size());
        packer.points.push_back(points[vertex]);
        if (vertices) {
            append(packer.vertexNormals, vertices->normals(), vertex);
            append(packer.vertexColors, vertices->trueColors(), vertex);
            append(packer.vertexParameters, vertices->mappingCoords(0), vertex);
        }
    }
    return packed;
}
} // namespace

// A negative vertex count becomes 0. The map is sized through `this->` because the bare name is
// the unclamped parameter, and this relies on sourceVertexCount being declared before vertexMap.
ShellPacker::ShellPacker(int32_t sourceVertexCount, int32_t faceListLength)
    : faceListLength(faceListLength), sourceVertexCount(std::max(sourceVertexCount, 0)),
      vertexMap(size_t(this->sourceVertexCount), -1) {}

// Forgets the packed vertices, so one shared by two runs is copied into both. The three source
// positions are left alone on purpose of continuing: zeroing them would start the shell over.
void ShellPacker::reset() {
    std::fill(vertexMap.begin(), vertexMap.end(), -1);
    const auto empty = [](auto&... stacks) { (stacks.clear(), ...); };
    empty(points, faceList, edgeColors, edgeLayers, edgeLinetypes, edgeMarkers, edgeTrueColors, edgeVisibility,
          faceColors, faceLayers, faceMarkers, faceTrueColors, faceVisibility, faceNormals, vertexNormals, vertexColors,
          vertexParameters);
}

void ShellPacker::fillEdgeData(ZxGiEdgeData& edges) const {
    fill(edges, &ZxGiEdgeData::setColors, edgeColors);
    fill(edges, &ZxGiEdgeData::setLayerIds, edgeLayers);
    fill(edges, &ZxGiEdgeData::setLinetypeIds, edgeLinetypes);
    fill(edges, &ZxGiEdgeData::setSelectionMarkers, edgeMarkers);
    fill(edges, &ZxGiEdgeData::setTrueColors, edgeTrueColors);
    fill(edges, &ZxGiEdgeData::setVisibility, edgeVisibility);
}

void ShellPacker::fillFaceData(ZxGiFaceData& faces) const {
    fill(faces, &ZxGiFaceData::setColors, faceColors);
    fill(faces, &ZxGiFaceData::setLayerIds, faceLayers);
    fill(faces, &ZxGiFaceData::setSelectionMarkers, faceMarkers);
    fill(faces, &ZxGiFaceData::setTrueColors, faceTrueColors);
    fill(faces, &ZxGiFaceData::setVisibility, faceVisibility);
    fill(faces, &ZxGiFaceData::setNormals, faceNormals);
}

void ShellPacker::fillVertexData(ZxGiVertexData& vertices) const {
    fill(vertices, &ZxGiVertexData::setNormals, vertexNormals);
    fill(vertices, &ZxGiVertexData::setTrueColors, vertexColors);
    if (!vertexParameters.empty())
        vertices.setMappingCoords(0, vertexParameters.data());
}

// In the list 4 0 1 2 3 -3 4 5 6 the face takes edges 0 to 3 and the hole edges 4 to 6. Afterwards
// faceIndex has grown by 1, edgeIndex by 7 and readPosition by 9.
void packShellFace(ShellPacker& packer, const ZxGePoint3d* points, const int32_t* faceList, const ZxGiEdgeData* edges,
                   const ZxGiFaceData* faces, const ZxGiVertexData* vertices) {
    do {
        if (packer.isAtEnd())
            return;
        const int32_t entry = faceList[packer.readPosition++];
        // Widened first, because the absolute value of the smallest int32_t doesn't fit in 32
        // bits.
        const int64_t count = std::abs(int64_t(entry));
        // Compared with what is left of the list, so the loop below can't read past its end.
        // Moving to the end also stops the caller's iteration.
        if (count > packer.faceListLength - packer.readPosition) {
            packer.readPosition = packer.faceListLength;
            return;
        }
        const int32_t* loop = faceList + packer.readPosition;
        packer.readPosition += int32_t(count);
        // The whole loop is checked before anything is pushed, so a bad index leaves no
        // half-packed face behind.
        const bool sound =
            std::all_of(loop, loop + count, [&](int32_t v) { return v >= 0 && v < packer.sourceVertexCount; });
        if (sound) {
            packer.faceList.push_back(entry);
            for (int64_t i = 0; i < count; ++i) {
                packer.faceList.push_back(packVertex(packer, loop[i], points, vertices));
                if (edges)
                    appendEdgeDataEntry(packer, *edges);
                // Advances even without edge data, one step per corner.
                ++packer.edgeIndex;
            }
            if (faces && entry >= 0)
                appendFaceDataEntry(packer, *faces);
        } else {
            // A skipped loop still uses up its edges; otherwise all later edges would take the
            // attributes of earlier ones.
            packer.edgeIndex += int32_t(count);
        }
        packer.faceIndex += entry >= 0; // holes have no entries of their own
    } while (!packer.isAtEnd() && faceList[packer.readPosition] < 0);
}
