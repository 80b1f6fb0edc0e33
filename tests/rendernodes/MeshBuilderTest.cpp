/*
 * Checks the vertices and indices that GsMeshBuilder produces from descriptors of edges, faces and
 * strips. A test fills a descriptor with pointers to its own arrays, sets the builder, calls the
 * build function for that kind and reads the buffers back through the fixture's helpers.
 * Descriptors don't copy these arrays in the tests, so the arrays must outlive the build call. The
 * last test leaves the builder aside and reads recorded polylines through buffers that take their
 * content from them.
 */
#include "rendernodes/meshes/GsMeshDescriptor.h"
#include "rendernodes/meshes/GsMeshDump.h"
#include "rendernodes/meshes/GsRecordedShapes.h"

#include "drawables/primitives/GsPolyline.h"
#include "render/device/Caches.h"
#include "render/meshes/MeshReader.h"
#include "render/meshes/SimpleMesh.h"

#include <gmock/gmock.h>

#include <cstring>

using namespace VYR::Devices;
using testing::ElementsAre;

namespace {

// The caches work without a device here. Each test gets a fresh fixture, so no cached buffer
// passes from one test to the next.
struct MeshBuilder : testing::Test {
    DevCacheManager caches{nullptr};

    // A builder without an index buffer gives an empty list.
    static std::vector<uint32_t> indices(const GsMeshBuilder& builder) {
        std::vector<uint32_t> all;
        for (uint32_t i = 0; builder.indexBuffer() && i < builder.indexBuffer()->IndexCount(); ++i)
            all.push_back(builder.indexBuffer()->At(i));
        return all;
    }
    // Reads the first stream only. VertexSize() counts 32-bit words, not bytes, as the sum on the
    // pointer shows.
    static std::vector<uint32_t> words(const GsMeshBuilder& builder) {
        AVertexBuffer* buffer = builder.vertexBuffer()->SubBuffer(0);
        const auto* data = static_cast<const uint32_t*>(buffer->MapRead());
        return {data, data + buffer->VertexCount() * buffer->VertexSize()};
    }
    // Copies the bits instead of converting the numbers, so an entry here and the one at the same
    // place in words() are the same word. A float pointer into the integers would break the
    // aliasing rules.
    static std::vector<float> floats(const GsMeshBuilder& builder) {
        const std::vector<uint32_t> data = words(builder);
        std::vector<float> values(data.size());
        std::memcpy(values.data(), data.data(), data.size() * 4);
        return values;
    }
};

// Marks the end of a list entry's run by complementing it. Unlike a minus sign this works for 0 as
// well: last(0) is -1 and last(2) is -3.
constexpr int32_t last(int32_t word) { return ~word; }
// The corners go in zigzag, (0,0), (1,0), (0,1), (1,1), as a strip needs them, not around the
// square.
const float square[] = {0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0};

} // namespace

TEST_F(MeshBuilder, edgesShareVerticesUntilTheyHaveColors) {
    // After the first vertex come pairs of a vertex and an edge: edge 7 leads from 0 to 1, edge 9
    // from 1 to 2. The last pair has both numbers complemented.
    const int32_t chain[] = {0, 1, 7, last(2), last(9)};
    std::vector<uint32_t> colors(10);
    colors[7] = 70, colors[9] = 90;
    GsEdgeMeshDescriptor d;
    d.content = GsMeshDescriptor::kPositions;
    d.singlePrecision = true;
    d.singlePositions = square;
    d.vertexCount = 3;
    d.list = chain;
    {
        GsMeshBuilder builder(caches, kPosition, kLineList);
        d.builder = &builder;
        builder.buildEdgeLines(d);
        EXPECT_THAT(indices(builder), ElementsAre(0, 1, 1, 2));
        EXPECT_THAT(floats(builder), ElementsAre(0, 0, 0, 1, 0, 0, 0, 1, 0));
    }
    d.content |= GsMeshDescriptor::kColors;
    d.edgeColors = colors.data();
    GsMeshBuilder builder(caches, kPosition | kColorWord, kLineList);
    // The first builder ended with its block, so the descriptor needs the new one before it is
    // used again.
    d.builder = &builder;
    builder.buildEdgeLines(d);
    // Vertex 1 belongs to two edges of different colours, so it is stored twice and four vertices
    // result.
    EXPECT_THAT(indices(builder), ElementsAre(0, 1, 2, 3));
    const std::vector<uint32_t> data = words(builder);
    // A vertex has 4 words, three for the position and one for the colour. Word 3 is the colour of
    // the first vertex, word 15 that of the fourth.
    EXPECT_EQ(data[3], 70u);
    EXPECT_EQ(data[15], 90u);
    EXPECT_TRUE(builder.finish(false));
}

TEST_F(MeshBuilder, trianglesFaceAgainstTheirNormals) {
    const float up[] = {0, 0, 1}, down[] = {0, 0, -1};
    // Three vertices are followed by the number of their face. In the strip, each further vertex
    // brings its own face number.
    const int32_t one[] = {0, 1, last(2), last(0)};
    const int32_t strip[] = {0, 1, 2, 0, last(3), last(0)};
    struct Case {
        const char* name;
        const int32_t* list;
        const float* normals;
        bool everyTriangle;
        std::vector<uint32_t> expected;
    } cases[] = {
        {"towards the normal", one, up, false, {1, 0, 2}},
        {"against the normal", one, down, false, {0, 1, 2}},
        {"a strip without normals alternates", strip, nullptr, false, {0, 1, 2, 2, 1, 3}},
        {"unless every triangle is tested", strip, nullptr, true, {0, 1, 2, 1, 2, 3}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        GsMeshBuilder builder(caches, kPosition, kTriangleList);
        GsFaceMeshDescriptor d;
        d.content = GsMeshDescriptor::kPositions;
        d.singlePrecision = true;
        d.singlePositions = square;
        d.vertexCount = 4;
        d.list = c.list;
        d.faceNormals = c.normals;
        d.testEveryTriangle = c.everyTriangle;
        d.builder = &builder;
        builder.buildFaceTriangles(d);
        EXPECT_EQ(indices(builder), c.expected);
    }
}

TEST_F(MeshBuilder, cornersCarryFaceDataTexturesAndOverrides) {
    // Far from the origin, positions are relative to the first point.
    const double far[] = {1e7, 2e7, 0, 1e7 + 1, 2e7, 0, 1e7, 2e7 + 1, 0, 1e7 + 1, 2e7 + 1, 0};
    const float coordinates[] = {0.25f, 0.75f, 9};
    const uint8_t flags[] = {1, 0, 1, 0, 0, 0};
    // Each face starts with its number of corners: 3 for 0, 1, 2 and 3 for 2, 1, 3. The leading
    // counts are part of the length of 8.
    const int32_t faces[] = {3, 0, 1, 2, 3, 2, 1, 3};
    const uint32_t colors[] = {5, 6};
    GsMeshBuilder builder(caches, kPosition | kColorWord | kTexCoord1 | kTexCoord3, kTriangleList);
    GsFaceMeshDescriptor d;
    d.content = GsMeshDescriptor::kPositions | GsMeshDescriptor::kColors;
    d.doublePositions = far;
    d.vertexCount = 4;
    d.faceList = faces;
    d.faceListLength = 8;
    d.faceColors = colors;
    d.textures[0] = {coordinates, 2, 0};
    d.overrideFlags = flags;
    d.overrideDefault = 99;
    d.builder = &builder;
    builder.buildFaceTriangles(d);
    // Corners aren't shared, since the colour goes by face and the override by corner: two
    // triangles give six vertices.
    EXPECT_THAT(indices(builder), ElementsAre(0, 1, 2, 3, 4, 5));
    EXPECT_EQ(d.overrideCount, 6);
    const std::vector<uint32_t> data = words(builder);
    const std::vector<float> values = floats(builder);
    // Six vertices of 8 words: position in 0 to 2, colour in 3, the texture pair in 4 and 5, the
    // override in 6.
    ASSERT_EQ(data.size(), 48u);
    // Floats near 2e7 are 2 apart and couldn't hold 2e7 + 1, so this 1 survives only because the
    // first point is subtracted in double precision.
    EXPECT_EQ(values[5 * 8], 1.0f); // the last corner is the far corner of the square
    EXPECT_EQ(values[5 * 8 + 1], 1.0f);
    EXPECT_THAT((std::vector{data[3], data[5 * 8 + 3]}), ElementsAre(5, 6));
    EXPECT_THAT((std::vector{values[4], values[5]}), ElementsAre(0.25f, 0.25f));
    // A corner whose flag is set gets the default of 99, the others 0.
    EXPECT_THAT((std::vector{data[6], data[8 + 6], data[16 + 6], data[7]}), ElementsAre(99, 0, 99, 0));
}

TEST_F(MeshBuilder, stripsTakeTheirDataThroughMaps) {
    // The list maps the strips' corners to points of the square, and the lengths 4 and 3 add up to
    // its 7 entries.
    const int32_t positions[] = {3, 0, 1, 2, 2, 1, 0}, lengths[] = {4, 3};
    GsMeshBuilder builder(caches, kPosition, kTriangleList);
    GsStripMeshDescriptor d;
    d.content = GsMeshDescriptor::kPositions;
    d.singlePrecision = true;
    d.singlePositions = square;
    d.list = positions;
    d.vertexCount = 7;
    d.stripCount = 2;
    d.stripLengths = lengths;
    d.builder = &builder;
    builder.buildStripTriangles(d);
    // Indices count strip corners, not points. Each triangle names its newest corner first, and
    // the second strip starts afresh at 4, so no triangle joins the strips.
    EXPECT_THAT(indices(builder), ElementsAre(2, 0, 1, 3, 1, 2, 6, 4, 5));
    // The first corner maps to point 3, whose x is 1.
    EXPECT_EQ(floats(builder)[0], 1.0f);
}

TEST_F(MeshBuilder, indicesAreWideOnlyWhenVerticesNeedIt) {
    const int32_t triangle[] = {0, 1, last(2), last(0)};
    std::vector<float> points(65537 * 3);
    // With 65536 vertices the highest index is 65535, the last that fits 16 bits. The count of
    // vertices decides, although the triangle uses just three.
    for (int32_t count : {65536, 65537}) {
        GsMeshBuilder builder(caches, kPosition, kTriangleList);
        GsFaceMeshDescriptor d;
        d.content = GsMeshDescriptor::kPositions;
        d.singlePrecision = true;
        d.singlePositions = points.data();
        d.vertexCount = count;
        d.list = triangle;
        d.builder = &builder;
        builder.buildFaceTriangles(d);
        EXPECT_EQ(builder.indexBuffer()->Is32Bit(), count > 65536);
    }
}

TEST_F(MeshBuilder, streamsWithoutFieldsHaveNoBuffer) {
    AutoPtr<VertexFormat> format = new VertexFormat;
    // The first number is the stream. Streams 2 and 0 are named, so the list has three entries and
    // the one between has no format.
    format->AddField({2, 0, 0, 0});
    format->AddField({0, 5, 0, 2});
    GsMeshBuilder builder(caches, *format, kTriangleList);
    builder.allocateVertices(2);
    ASSERT_EQ(builder.streams().size(), 3u);
    EXPECT_FALSE(builder.streams()[1].format);
    // Buffers are numbered without the empty stream, so stream 2 uses buffer 1.
    EXPECT_EQ(builder.streams()[2].buffer, 1);
    // Allocating vertices isn't enough for a box: no position has been appended yet.
    EXPECT_FALSE(builder.hasBox());
}

TEST_F(MeshBuilder, dumpNamesFieldsAndValues) {
    GsMeshBuilder builder(caches, kPosition | kColorWord, kTriangleList);
    builder.allocateVertices(1);
    builder.appendPosition(1, 2.5f, 3);
    // The dump prints the bytes of a colour word from the lowest up: 0, 1, 2, 255.
    builder.appendWord(0xFF020100);
    builder.allocateIndices(2, true);
    builder.appendSequence(2);
    testing::internal::CaptureStdout();
    GsMeshDump::dumpVertexBuffers(builder);
    GsMeshDump::dumpIndexBuffer(builder);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "Vertex Buffer 0 (1 vertices):\nP(1 2.5 3) / C(0 1 2 255)\n"
                                                      "32-bit Index Buffer (2 indices): 0 1\n");
}

TEST(RecordedLines, anyPartReadsAsTheWholeDoes) {
    const auto lines = std::make_shared<GsRecordedShapes>();
    // Sets of 1, 2 and 3 points give 6 points in all, but 0 + 1 + 2 = 3 segments.
    for (uint32_t set = 0; set < 3; ++set) {
        const std::vector<ZxGePoint3d> points = {{1e6 + set, 0, 0}, {1e6, 1.0 + set, 0}, {1e6, 0, 2.0 + set}};
        const GsPtr<GsPolyline> line(new GsPolyline(set + 1, points.data(), 0));
        lines->add(*line, set); // the first is a point without lines
    }
    ASSERT_EQ(lines->pointCount(), 6u);
    ASSERT_EQ(lines->segmentCount(), 3u);
    const AutoPtr<AVertexBuffer> vertices = BufferCache().Acquire(FormatCache().Acquire(kPosition).Get(), 6, lines);
    const AutoPtr<AIndexBuffer> indices = BufferCache().Acquire(6, true, lines);
    const auto read = [&](uint32_t from, uint32_t to) {
        std::vector<float> corners;
        // A new reader for each call, so nothing read for an earlier range can help a later one.
        // Read() gets the same range of segments as the walk that follows.
        MeshReader reader(vertices, indices, false);
        reader.Read(from, to);
        reader.Segments(
            kLineList,
            [&](uint32_t, uint32_t a, uint32_t b) {
                for (const uint32_t vertex : {a, b})
                    for (int axis = 0; axis < 3; ++axis)
                        corners.push_back(reader.Position(vertex)[axis]);
                return true;
            },
            from, to);
        return corners;
    };
    // Positions are relative to the first recorded point, at x = 1e6. Segment 0 is the only one of
    // the second set, from x = 1 to y = 2; segment 2 is the last of the third set.
    const auto first = ElementsAre(1, 0, 0, 0, 2, 0), last = ElementsAre(0, 3, 0, 0, 0, 4);
    EXPECT_THAT(read(0, 1), first);
    EXPECT_THAT(read(2, 3), last);
    const std::vector<float> all = read(0, 3);
    EXPECT_EQ(all.size(), 18u);
    // Once mapped, the buffers hold the same themselves.
    EXPECT_EQ(static_cast<const float*>(vertices->MapRead())[3], 1);
    // At this point the vertices are mapped and the indices aren't yet, so the reader has to cope
    // with one of each.
    EXPECT_EQ(read(0, 3), all);
    // The segments join points 1-2, 3-4 and 4-5, so the sixth index is 5.
    EXPECT_EQ(static_cast<const uint16_t*>(indices->MapRead())[5], 5);
    EXPECT_EQ(read(0, 3), all);
    EXPECT_THAT(read(2, 3), last);
}
