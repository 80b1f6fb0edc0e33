#pragma once

#include "host/ZxCmEntityColor.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGePoint3d.h"

#include <cstdint>
#include <vector>

class ZxGiEdgeData;
class ZxGiFaceData;
class ZxGiVertexData;

/// Splits a shell into runs of faces: packs the faces of one run with just the vertices and attributes that they use.
/// Positions in the source run on across runs. On the stack of whoever splits; what `fill...` hands out lives as long
/// as the packer.
class ShellPacker {
public:
    ShellPacker(int32_t sourceVertexCount, int32_t faceListLength);

    /// Starts the next run.
    void reset();
    bool isAtEnd() const { return readPosition >= faceListLength; }

    /// Only arrays that hold something are set.
    void fillEdgeData(ZxGiEdgeData& edges) const;
    void fillFaceData(ZxGiFaceData& faces) const;
    void fillVertexData(ZxGiVertexData& vertices) const;

    int32_t faceListLength;
    int32_t readPosition = 0;
    int32_t faceIndex = 0; ///< faces read so far; holes don't count
    int32_t edgeIndex = 0; ///< one edge for each vertex of a loop
    int32_t sourceVertexCount;
    std::vector<int32_t> vertexMap; ///< packed index of a source vertex, -1 while it isn't used

    std::vector<ZxGePoint3d> points;
    std::vector<int32_t> faceList;

    std::vector<int16_t> edgeColors;
    std::vector<ZxDbObjectId> edgeLayers;
    std::vector<ZxDbObjectId> edgeLinetypes;
    std::vector<int64_t> edgeMarkers;
    std::vector<ZxCmEntityColor> edgeTrueColors;
    std::vector<uint8_t> edgeVisibility;

    std::vector<int16_t> faceColors;
    std::vector<ZxDbObjectId> faceLayers;
    std::vector<int64_t> faceMarkers;
    std::vector<ZxCmEntityColor> faceTrueColors;
    std::vector<uint8_t> faceVisibility;
    std::vector<ZxGeVector3d> faceNormals;

    std::vector<ZxGeVector3d> vertexNormals;
    std::vector<ZxCmEntityColor> vertexColors;
    std::vector<ZxGePoint3d> vertexParameters;
};

/// Packs one face and the holes that follow it. The data objects may be null. A list that breaks off ends the shell; a
/// loop that names a point which isn't there is left out.
void packShellFace(ShellPacker& packer, const ZxGePoint3d* points, const int32_t* faceList, const ZxGiEdgeData* edges,
                   const ZxGiFaceData* faces, const ZxGiVertexData* vertices);
