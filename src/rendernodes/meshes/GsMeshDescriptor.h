#pragma once

#include "render/meshes/SimpleMesh.h"
#include "rendernodes/meshes/GsMeshBuilder.h"

#include <array>

struct GsMeshDescriptor;

/// Appends one whole vertex at the cursor of the descriptor's builder. The index is that of a source vertex (faces,
/// edges) or of a strip vertex (strips).
using GsVertexWriter = void (*)(GsMeshDescriptor&, int32_t index);

/// What a mesh is made of: borrowed arrays of a drawable. Filled by whoever builds a mesh, on its stack; every array
/// must be long enough for the indices of the connectivity. Colours are 32-bit words stored as they are.
struct GsMeshDescriptor {
    enum Content : uint32_t { kPositions = 0x2, kNormals = 0x10, kColors = 0x40 };

    const float* singlePositions = nullptr; ///< triples
    const double* doublePositions = nullptr;
    const uint32_t* vertexColors = nullptr;
    const float* vertexNormals = nullptr; ///< triples
    /// Edges: the edge list. Faces: the strip list. Strips: the position of each strip vertex.
    const int32_t* list = nullptr;
    uint32_t constantColor = 0xFF000000;
    std::array<float, 3> constantNormal = {0.0f, 0.0f, 1.0f};
    bool singlePrecision = false;
    int32_t vertexCount = 0;
    GsMeshBuilder* builder = nullptr;
    uint32_t content = 0; ///< bits of Content

    // Set by the builder.
    uint32_t verticesToWrite = 0;
    GsVertexWriter writer = nullptr;
};

/// Chains of edges. The edge list holds, chain by chain, the first vertex and then pairs (next vertex, attribute of the
/// edge); the last vertex of a chain and the last attribute of the list are stored complemented.
struct GsEdgeMeshDescriptor : GsMeshDescriptor {
    const uint32_t* edgeColors = nullptr; ///< by edge attribute; every edge then has vertices of its own
    const uint32_t* edgeVertexColors = nullptr;
    const float* edgeNormals = nullptr; ///< triples, one a source vertex

    uint32_t currentEdge = 0;
};

struct GsTextureSet {
    const float* coordinates = nullptr; ///< triples
    uint32_t enabled = 0;
    int32_t stride = 0;
};

/// What faces and strips share.
struct GsTriangleMeshDescriptor : GsMeshDescriptor {
    const uint32_t* faceColors = nullptr;
    const float* faceNormals = nullptr; ///< triples
    std::array<GsTextureSet, 3> textures;
    /// Above 0: something differs by face, so every triangle corner gets a vertex of its own.
    int32_t perFaceArrays = 0;

    int32_t currentFace = -1;
};

/// Faces cut into strips. The strip list holds, strip by strip, three vertices and the face of their triangle, then
/// pairs (next vertex, face); the last vertex of a strip and the last face of the list are stored complemented.
struct GsFaceMeshDescriptor : GsTriangleMeshDescriptor {
    bool testEveryTriangle = false;
    /// Colour overrides, one entry a written vertex.
    const uint8_t* overrideFlags = nullptr;
    const uint32_t* overrideColors = nullptr;
    uint32_t overrideDefault = 0;
    /// The same faces, each as a count followed by its vertices; used with the overrides.
    uint32_t faceListLength = 0;
    const int32_t* faceList = nullptr;

    /// For the corners of bands: writes what any face has.
    GsVertexWriter faceWriter = nullptr;
    bool areBands = false; ///< see GsTristrip::kBands

    bool alternating = false;
    int32_t overrideCount = 0;
    bool hasLargeFaces = false;
    VYR::Devices::SimpleMesh::Skin skin = {}; ///< what the triangles are
    VYR::Devices::float3 outside;             ///< see SimpleMesh, as those below
    float bulge = 0;
    bool mayBeThin = false;
};

/// Strips whose vertices take their data through maps.
struct GsStripMeshDescriptor : GsTriangleMeshDescriptor {
    int32_t stripCount = 0;
    const int32_t* stripLengths = nullptr;
    const int32_t* vertexNormalMap = nullptr;
    const int32_t* faceNormalMap = nullptr;
    const int32_t* vertexColorMap = nullptr;
    const int32_t* faceColorMap = nullptr;
    std::array<const int32_t*, 3> textureMaps = {};
};

/// The writer for what a descriptor holds; null without positions.
GsVertexWriter pickEdgeVertexWriter(const GsEdgeMeshDescriptor& descriptor);
GsVertexWriter pickFaceVertexWriter(GsFaceMeshDescriptor& descriptor);
GsVertexWriter pickStripVertexWriter(const GsStripMeshDescriptor& descriptor);
