#pragma once

#include "common/GsColorValue.h"
#include "older/KV_Segment_Set.h"

#include <cstdint>
#include <vector>

class GsViewState;
class ZxGiEdgeData;
class ZxGiFaceData;
class ZxGiVertexData;
struct ZxGePoint3d;

// Shells and meshes of host entities become triangle strips: their points in double precision with a connectivity list,
// normals and colours by face and by vertex. Faces and their data come from entities and are checked here. Main thread,
// or any thread without a view.

/// A shell as an entity gives it; everything is borrowed, the data may be null.
struct KvShellSource {
    uint32_t pointCount = 0;
    const ZxGePoint3d* points = nullptr;
    uint32_t faceListSize = 0;
    /// A count and as many point indices for each loop, one after the other; a negative count is a hole of the face
    /// before it. The face data have an entry for each face, none for holes.
    const int32_t* faceList = nullptr;
    const ZxGiEdgeData* edgeData = nullptr;
    const ZxGiFaceData* faceData = nullptr;
    const ZxGiVertexData* vertexData = nullptr;
};

struct KvMeshSource {
    uint32_t rows = 0;
    uint32_t columns = 0;
    const ZxGePoint3d* points = nullptr;
    const ZxGiEdgeData* edgeData = nullptr;
    const ZxGiFaceData* faceData = nullptr;
    const ZxGiVertexData* vertexData = nullptr;
};

struct KvShellResult {
    KV_Segment_Set set;
    int32_t loopCount = 0; ///< loops that became segments
    int32_t faceListLength = 0;
    std::vector<int64_t> markers; ///< one a segment, when the faces have any
    /// As the host gave them: when there is no view to tell the colours, or some follow the layer, the block or the
    /// background.
    std::vector<GsColorValue> faceColors, vertexColors;
};

/// Whether the list ends with its last loop, has no empty loops, and names only points that exist.
bool isValidFaceList(uint32_t pointCount, uint32_t faceListSize, const int32_t* faceList);

/// A segment is a loop of the shell.
KvShellResult buildKvShellData(const KvShellSource& shell, GsViewState* view, bool computeNormals);
/// A segment is a triangle, two for each cell; at least two rows and columns.
KvShellResult buildKvMeshData(const KvMeshSource& mesh, GsViewState* view, bool computeNormals);
