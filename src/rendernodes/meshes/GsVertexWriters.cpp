// One writer for every combination of vertex data, so that nothing is decided vertex by vertex.
#include "rendernodes/meshes/GsMeshDescriptor.h"

#include <type_traits>
#include <utility>

namespace {

/// Bits of a triangle writer's key. Normals and colours: 0 none, else one of three sources.
enum TriangleKey : unsigned { kDouble = 1, kNormalShift = 1, kColorShift = 3, kTextures = 32, kOverrides = 64 };
/// Bits of an edge writer's key.
enum EdgeKey : unsigned { kEdgeNormals = 2, kEdgeColorShift = 2 };
// The values fit the two bits that a key has for each source, and 0 leaves the data out of the
// vertex.
enum Source : unsigned { kNone = 0, kPerVertex = 1, kPerFace = 2, kConstant = 3 };

// The first vertex becomes (0, 0, 0). With an origin at 100000000, a point at 100000003 gives 3,
// while as a float of its own it would fall onto the origin. Single positions are written as they
// come, not relative.
template <bool Double>
void writePosition(GsMeshDescriptor& d, int32_t vertex) {
    if constexpr (Double) {
        // Relative to the first point, so that large coordinates keep their precision.
        const double* origin = d.doublePositions;
        const double* p = origin + size_t(vertex) * 3;
        d.builder->appendPosition(float(p[0] - origin[0]), float(p[1] - origin[1]), float(p[2] - origin[2]));
    } else {
        const float* p = d.singlePositions + size_t(vertex) * 3;
        d.builder->appendPosition(p[0], p[1], p[2]);
    }
}

void writeNormal(GsMeshDescriptor& d, const float* normals, int32_t index) {
    for (int axis = 0; axis < 3; ++axis)
        d.builder->appendFloat(normals[size_t(index) * 3 + axis]);
}

// Appends position, normal, colour, texture pairs and override words in this order, which the
// vertex layout must share. For faces the index is the vertex itself; for strips it is a place in
// the list, and the maps for normals, colours and textures are read at that same place. Data by
// face depends on currentFace, which has to be set before the call.
template <typename Descriptor, unsigned Key>
void writeTriangleVertex(GsMeshDescriptor& base, int32_t index) {
    constexpr bool strips = std::is_same_v<Descriptor, GsStripMeshDescriptor>;
    auto& d = static_cast<Descriptor&>(base);
    GsMeshBuilder& builder = *d.builder;
    int32_t vertex = index;
    if constexpr (strips)
        vertex = d.list[index];
    writePosition<(Key & kDouble) != 0>(d, vertex);

    // Key 13, for example, is 1 + 4 + 8: double positions, normals by face (13 >> 1 & 3 = 2) and
    // colours by vertex (13 >> 3 & 3 = 1).
    constexpr unsigned normals = Key >> kNormalShift & 3, colors = Key >> kColorShift & 3;
    if constexpr (normals == kConstant)
        writeNormal(d, d.constantNormal.data(), 0);
    else if constexpr (normals == kPerVertex && strips)
        writeNormal(d, d.vertexNormals, d.vertexNormalMap[index]);
    else if constexpr (normals == kPerVertex)
        writeNormal(d, d.vertexNormals, vertex);
    else if constexpr (normals == kPerFace && strips)
        writeNormal(d, d.faceNormals, d.faceNormalMap[d.currentFace]);
    else if constexpr (normals == kPerFace)
        writeNormal(d, d.faceNormals, d.currentFace);

    if constexpr (colors == kConstant)
        builder.appendWord(d.constantColor);
    else if constexpr (colors == kPerVertex && strips)
        builder.appendWord(d.vertexColors[d.vertexColorMap[index]]);
    else if constexpr (colors == kPerVertex)
        builder.appendWord(d.vertexColors[vertex]);
    else if constexpr (colors == kPerFace && strips)
        builder.appendWord(d.faceColors[d.faceColorMap[d.currentFace]]);
    else if constexpr (colors == kPerFace)
        builder.appendWord(d.faceColors[d.currentFace]);

    if constexpr ((Key & kTextures) != 0) {
        for (size_t set = 0; set < d.textures.size(); ++set) {
            const GsTextureSet& texture = d.textures[set];
            // A disabled set takes no room in the vertex. An enabled one without coordinates still
            // has to fill its two floats, and gets 0 and 1.
            if (!texture.enabled)
                continue;
            float u = 0.0f, v = 0.0f;
            if (texture.coordinates) {
                int32_t entry = vertex;
                if constexpr (strips)
                    entry = d.textureMaps[set][index];
                // The stride counts groups of three floats, of which the third is not used: with a
                // stride of 2, entry 4 starts at float 24.
                const float* place = texture.coordinates + ptrdiff_t(entry) * texture.stride * 3;
                u = place[0];
                v = place[1];
            }
            builder.appendFloat(u);
            // Turns the picture upside down: 0.25 becomes 0.75.
            builder.appendFloat(1.0f - v);
        }
    }
    if constexpr ((Key & kOverrides) != 0) {
        // Counts the vertices written, not their indices, so the overrides must be in the order of
        // writing, and a vertex written twice uses up two of them. Colours of their own go before
        // flags; a flag that isn't set gives 0.
        const int32_t count = d.overrideCount++;
        builder.appendWord(d.overrideColors ? d.overrideColors[count] : d.overrideFlags[count] ? d.overrideDefault : 0);
        builder.appendWord(0);
    }
}

/// Adds what keeps a band visible: twice the way along it, the least half width in pixels, the way to its other
/// side, and which end it is.
void writeBandVertex(GsMeshDescriptor& base, int32_t vertex) {
    // Each band is four vertices in a row, with corners 0 and 1 along one side and 3 and 2 along
    // the other. Vertex 6 is corner 2 of the band that starts at 4. The usual data come first,
    // through the writer that pickFaceVertexWriter has left in the descriptor.
    auto& d = static_cast<GsFaceMeshDescriptor&>(base);
    d.faceWriter(d, vertex);
    const int32_t first = vertex & ~3, corner = vertex & 3;
    const auto at = [&](int32_t point, int axis) {
        const size_t place = size_t(point) * 3 + size_t(axis);
        return d.singlePrecision ? double(d.singlePositions[place]) : d.doublePositions[place];
    };
    // Adds up both long sides, from 0 to 1 and from 3 to 2. If each is 10 long in x, this gives
    // 20. The differences are taken in double and need no origin.
    for (int axis = 0; axis < 3; ++axis)
        d.builder->appendFloat(
            float(at(first + 1, axis) - at(first, axis) + at(first + 2, axis) - at(first + 3, axis)));
    d.builder->appendFloat(corner < 2 ? -0.5f : 0.5f);
    // Corners 0 and 3 face each other, as do 1 and 2, so 3 - corner is the one across.
    for (int axis = 0; axis < 3; ++axis)
        d.builder->appendFloat(float(at(first + 3 - corner, axis) - at(vertex, axis)));
    d.builder->appendFloat(corner == 1 || corner == 2 ? 1.0f : -1.0f);
}

// Position, normal and colour are read directly by vertex, without maps. Colours by edge rely on
// currentEdge being set before the call.
template <unsigned Key>
void writeEdgeVertex(GsMeshDescriptor& base, int32_t vertex) {
    auto& d = static_cast<GsEdgeMeshDescriptor&>(base);
    writePosition<(Key & kDouble) != 0>(d, vertex);
    if constexpr ((Key & kEdgeNormals) != 0)
        writeNormal(d, d.edgeNormals, vertex);
    constexpr unsigned colors = Key >> kEdgeColorShift & 3;
    if constexpr (colors == kPerVertex)
        d.builder->appendWord(d.edgeVertexColors[vertex]);
    else if constexpr (colors == kPerFace) // by edge
        d.builder->appendWord(d.edgeColors[d.currentEdge]);
    else if constexpr (colors == kConstant)
        d.builder->appendWord(d.constantColor);
}

// Entry k is the writer for key k, so a key is its own index into the table.
template <typename Descriptor, size_t... Keys>
constexpr std::array<GsVertexWriter, sizeof...(Keys)> triangleWriters(std::index_sequence<Keys...>) {
    return {writeTriangleVertex<Descriptor, Keys>...};
}
template <size_t... Keys>
constexpr std::array<GsVertexWriter, sizeof...(Keys)> edgeWriters(std::index_sequence<Keys...>) {
    return {writeEdgeVertex<Keys>...};
}

// The sizes follow from the bits of the keys: seven for faces, six for strips, which have no
// overrides, and four for edges. A new bit needs a table twice as large, or its keys reach past
// the end.
constexpr auto faceWriterTable = triangleWriters<GsFaceMeshDescriptor>(std::make_index_sequence<128>());
constexpr auto stripWriterTable = triangleWriters<GsStripMeshDescriptor>(std::make_index_sequence<64>());
constexpr auto edgeWriterTable = edgeWriters(std::make_index_sequence<16>());

// Data that the content doesn't ask for are left out even if their arrays are there. Otherwise
// values by vertex win over those by face, and the constant is the last resort.
unsigned source(const GsMeshDescriptor& d, uint32_t content, bool perVertex, bool perFace) {
    return !(d.content & content) ? kNone : perVertex ? kPerVertex : perFace ? kPerFace : kConstant;
}
bool hasTextures(const GsTriangleMeshDescriptor& d) {
    return d.textures[0].enabled || d.textures[1].enabled || d.textures[2].enabled;
}

} // namespace

// Gives null without positions. The descriptor isn't const because the chosen writer is kept in it
// for writeBandVertex, which calls it for the plain part of each vertex.
GsVertexWriter pickFaceVertexWriter(GsFaceMeshDescriptor& d) {
    if (!(d.content & GsMeshDescriptor::kPositions))
        return nullptr;
    // Double positions, normals by vertex and a constant colour, with no textures or overrides,
    // give 1 + (1 << 1) + (3 << 3) = 27.
    d.faceWriter =
        faceWriterTable[(d.singlePrecision ? 0u : +kDouble) |
                        source(d, GsMeshDescriptor::kNormals, d.vertexNormals, d.faceNormals) << kNormalShift |
                        source(d, GsMeshDescriptor::kColors, d.vertexColors, d.faceColors) << kColorShift |
                        (hasTextures(d) ? +kTextures : 0u) | (d.overrideFlags || d.overrideColors ? +kOverrides : 0u)];
    return d.areBands ? writeBandVertex : d.faceWriter;
}

GsVertexWriter pickStripVertexWriter(const GsStripMeshDescriptor& d) {
    if (!(d.content & GsMeshDescriptor::kPositions))
        return nullptr;
    // An array counts as a source only together with its map, since the writer reads through the
    // map without checking it. If either is absent, the next source is taken.
    return stripWriterTable
        [(d.singlePrecision ? 0u : +kDouble) |
         source(d, GsMeshDescriptor::kNormals, d.vertexNormals && d.vertexNormalMap, d.faceNormals && d.faceNormalMap)
             << kNormalShift |
         source(d, GsMeshDescriptor::kColors, d.vertexColors && d.vertexColorMap, d.faceColors && d.faceColorMap)
             << kColorShift |
         (hasTextures(d) ? +kTextures : 0u)];
}

GsVertexWriter pickEdgeVertexWriter(const GsEdgeMeshDescriptor& d) {
    if (!(d.content & GsMeshDescriptor::kPositions))
        return nullptr;
    // The content alone decides about normals here, so edgeNormals must be set whenever kNormals
    // is.
    return edgeWriterTable[(d.singlePrecision ? 0u : +kDouble) |
                           (d.content & GsMeshDescriptor::kNormals ? +kEdgeNormals : 0u) |
                           source(d, GsMeshDescriptor::kColors, d.edgeVertexColors, d.edgeColors) << kEdgeColorShift];
}
