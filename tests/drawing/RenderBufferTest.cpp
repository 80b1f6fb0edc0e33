/*
 * Hands ready-made vertex buffers to the geometry interface and checks how they are drawn, picked,
 * clipped, coloured and refused. The fixture makes them in two ways: as a flat description that
 * points to the caller's floats, and as a buffer object whose positions and markers lie in
 * separate streams. Entities pass them on while they are being drawn, so results show after
 * draw(). The last two tests need no window and check the storage with its locks and versions, and
 * the vertex format with its rules against duplicates.
 */
#include "drawables/buffers/ZxGiRenderBuffer.h"
#include "drawing/PickFixture.h"
#include "host/ZxGiClipBoundary.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiPointCloud.h"
#include "host/ZxGiRenderBufferDescription.h"
#include "render/device/GeometryCodes.h"

#include <bit>
#include <thread>

using namespace QOR::ZxGi;

namespace {

struct Buffers : PickFixture {
    // Three floats and a 32-bit colour fill 16 bytes without gaps, so an array of these can be
    // passed as four floats per vertex. The fourth one carries the bits of the colour, not a
    // number; a new member would break describe.
    struct Vertex {
        float x, y, z;
        uint32_t color;
    };
    static constexpr uint32_t kOpaque = 0xFF000000;

    // Two triangles, a b c and a c d, with the shared corners repeated because no indices go with
    // them.
    static std::vector<Vertex> square(float x, float y, float size, uint32_t color) {
        const Vertex a{x, y, 0, color}, b{x + size, y, 0, color}, c{x + size, y + size, 0, color},
            d{x, y + size, 0, color};
        return {a, b, c, a, c, d};
    }
    // The description points into the vector, which has to be non-empty and must outlive its use.
    // The six vertices of a square give a valueCount of 24.
    static ZxGiRenderBufferDescription describe(const std::vector<Vertex>& vertices) {
        ZxGiRenderBufferDescription d;
        d.kind = 3;
        d.layout = 1;
        d.valuesPerVertex = 4;
        d.values = &vertices[0].x;
        d.valueCount = int32_t(vertices.size() * 4);
        return d;
    }
    static auto buffer(std::vector<Vertex> vertices) {
        // The lambda keeps its own copy of the vertices, so the pointer made by describe is valid
        // whenever the entity is drawn.
        return [=](ZxGiSubEntityTraits&, ZxGiWorldGeometry& geometry) { geometry.renderBuffer(describe(vertices)); };
    }
    /// Positions with markers in a stream of their own.
    static QOR::ZxGiRenderBuffer marked(uint32_t type, const std::vector<std::array<float, 3>>& points,
                                        const std::vector<int64_t>& markers) {
        VertexFormat format;
        format.addElement({VertexElement::kFloat3, VertexElement::kPosition, 0});
        // Two floats take 8 bytes, exactly one int64_t marker. The element begins at offset 0 of
        // stream 1, while the positions fill stream 0.
        format.addElement({VertexElement::kFloat2, VertexElement::kMarker, 0, 1});
        const VertexBuffer vertices = createVertexBuffer(format);
        QOR::ZxGiRenderBuffer buffer;
        // The count is set before locking, so that the stream has room for the copy. Six points
        // are 6 * 12 = 72 bytes, six markers 6 * 8 = 48; the element sizes have to match the
        // format above, since memcpy checks nothing.
        const auto fill = [&](uint32_t stream, const auto& data) {
            vertices->stream(stream)->setCount(uint32_t(data.size()));
            std::memcpy(vertices->stream(stream)->lockForWrite(), data.data(), data.size() * sizeof data[0]);
            vertices->stream(stream)->unlock();
        };
        fill(0, points);
        fill(1, markers);
        buffer.contentsForWrite().primitiveType = type;
        buffer.contentsForWrite().addVertexBuffer(vertices);
        return buffer;
    }
};

TEST_P(Buffers, areDrawnPickedAndErased) {
    // Two buffers in one entity: a pick on either finds the same id, and erasing the entity
    // removes both.
    auto* both = add({}, buffer(square(10, 10, 10, kOpaque | kRed)), buffer(square(30, 10, 10, kOpaque | kGreen)));
    auto* plain = add({}, trueColor(kBlue), [](ZxGiSubEntityTraits&, ZxGiWorldGeometry& geometry) {
        // Positions alone, 12 values for 4 corners, with 6 indices for the two triangles. As the
        // buffer has no colours, the entity's blue applies.
        const float corners[] = {50, 10, 0, 60, 10, 0, 60, 20, 0, 50, 20, 0};
        const uint16_t indices[] = {0, 1, 2, 0, 2, 3};
        ZxGiRenderBufferDescription d;
        d.kind = 3;
        d.valuesPerVertex = 3;
        d.values = corners;
        d.valueCount = 12;
        d.indices = indices;
        d.indexCount = 6;
        d.indices16 = true;
        geometry.renderBuffer(d);
    });
    draw();
    EXPECT_EQ(pixel(15, 15), kRed);
    EXPECT_EQ(pixel(35, 15), kGreen);
    EXPECT_EQ(pixel(55, 15), kBlue);
    // x = 25 lies in the gap between the squares, which cover 10 to 20 and 30 to 40.
    EXPECT_EQ(pixel(25, 15), kBackground);
    EXPECT_EQ(entities(point(15, 15)), std::vector{both->objectId()});
    EXPECT_EQ(entities(point(55, 15)), std::vector{plain->objectId()});
    EXPECT_TRUE(point(25, 15).empty());
    db.erase(both->objectId());
    draw();
    EXPECT_EQ(pixel(15, 15), kBackground);
    EXPECT_EQ(pixel(55, 15), kBlue);
}

TEST_P(Buffers, areClippedAlsoWhenTheyAreLit) {
    auto* block = db.addBlock(L"Block");
    db.addEntity(
        [](ZxGiWorldDraw& draw) {
            // Without normals in the buffer, lighting depends on what is computed for it. The
            // array may be local because it is read during the call.
            const float corners[] = {0, 0, 0, 40, 0, 0, 0, 40, 0};
            return draw.geometry().renderBuffer({.kind = 3, .valuesPerVertex = 3, .values = corners, .valueCount = 9});
        },
        {}, block->objectId());
    add({}, script::draw(block)); // whole: what is computed for its lights serves all inserts
    add(
        {}, script::pushTransform(ZxGeMatrix3d::translation({50, 50, 0})),
        [](auto&, auto& geometry) {
            ZxGiClipBoundary boundary;
            // Two points are opposite corners of a rectangle. In the window it covers 50 to 60
            // both ways.
            boundary.points.append(ZxGePoint2d(0, 0));
            boundary.points.append(ZxGePoint2d(10, 10));
            geometry.pushClipBoundary(&boundary);
        },
        script::draw(block),
        [](auto&, auto& geometry) {
            // Taken back in the reverse order of pushing: the boundary was pushed inside the
            // transform.
            geometry.popClipBoundary();
            geometry.popModelTransform();
        });
    view->setVisualStyle(Style(Style::kRendered));
    // The second pass follows an invalidation and a drawing in the flat style, so it checks that
    // the lit and clipped state is built again correctly.
    for (int frame = 0; frame < 2; ++frame) {
        draw();
        EXPECT_NE(pixel(15, 15), kBackground);
        EXPECT_NE(pixel(55, 55), kBackground);
        // In the block this is (15, 15), well inside the triangle, as 15 + 15 is less than 40, but
        // beyond the clip at 10. So an empty pixel here is due to the boundary.
        EXPECT_EQ(pixel(65, 65), kBackground);
        model->invalidate(ZxGsModel::kHintViews);
        view->setVisualStyle(Style(Style::kFlat));
        draw();
        view->setVisualStyle(Style(Style::kRendered));
    }
}

TEST_P(Buffers, facesHaveTheColorsAndMarkersOfTheHost) {
    const std::vector<std::array<float, 3>> points = {{10, 10, 0}, {30, 10, 0}, {10, 30, 0},
                                                      {50, 10, 0}, {70, 10, 0}, {50, 30, 0}};
    auto* layer = db.addLayer(L"Faces", ZxCmEntityColor(0xC2000000 | kGreen));
    add(layer->objectId(), [&](ZxGiSubEntityTraits&, ZxGiWorldGeometry& geometry) {
        // The colour index 256 stands for the layer's colour, so the green of the layer has to
        // appear.
        const int16_t byLayer[] = {256, 256, 256};
        ZxGiFaceData faces;
        faces.setColors(byLayer);
        geometry.renderBuffer2(marked(VYR::Objects::kTriangleList, {{10, 60, 0}, {30, 60, 0}, {10, 80, 0}}, {1, 1, 1}),
                               &faces, nullptr);
    });
    add({}, trueColor(kBlue), [&](ZxGiSubEntityTraits&, ZxGiWorldGeometry& geometry) {
        // There are six entries for two triangles, in step with the vertices. Colour 1 is red;
        // colour 3 must not appear, because the second triangle doesn't use its own.
        const int16_t colors[] = {1, 1, 1, 3, 3, 3};
        // Where this is 0, the colour of the entity is used in place of the one above, so the
        // second triangle is blue.
        const uint8_t own[] = {1, 1, 1, 0, 0, 0};
        ZxGiFaceData faces;
        faces.setColors(colors);
        faces.setVisibility(own);
        geometry.renderBuffer2(marked(VYR::Objects::kTriangleList, points, {7, 7, 7, 8, 8, 8}), &faces, nullptr);
    });
    draw();
    EXPECT_EQ(pixel(14, 14), kRed);
    EXPECT_EQ(pixel(54, 14), kBlue);
    EXPECT_EQ(pixel(14, 64), kGreen);
    // The entity itself is unchanged. The colour by layer therefore has to be looked up again when
    // the layer changes, not fixed in the buffer.
    layer->setColor(ZxCmEntityColor(0xC2000000 | kRed));
    draw();
    EXPECT_EQ(pixel(14, 64), kRed);
    // Gives the marker of the first hit, or -1 if nothing is there.
    const auto markerAt = [&](int x, int y) {
        const std::vector<Hit> hits = point(x, y);
        return hits.empty() ? -1 : hits.front().marker;
    };
    EXPECT_EQ(markerAt(14, 14), 7);
    EXPECT_EQ(markerAt(54, 14), 8);
}

TEST_P(Buffers, thatDontFitAreRefusedWhole) {
    const std::vector<Vertex> good = square(10, 10, 10, kOpaque | kRed);
    // The square has six vertices, so 5 is the highest valid index and the last entry is one too
    // many. The first triangle alone would be fine, yet nothing of the buffer may be drawn.
    const uint32_t beyond[] = {0, 1, 2, 0, 2, 6};
    // Each function spoils one thing in a description that is otherwise valid, so a refusal can be
    // traced to that fault. For example, 22 values at 4 per vertex would be five and a half
    // vertices.
    const std::pair<const char*, std::function<void(ZxGiRenderBufferDescription&)>> faults[] = {
        {"no values per vertex", [](auto& d) { d.valuesPerVertex = 0; }},
        {"values per vertex against the layout", [](auto& d) { d.valuesPerVertex = 7; }},
        {"negative count", [](auto& d) { d.valueCount = -4; }},
        {"half a vertex", [](auto& d) { d.valueCount = 22; }},
        {"no values", [](auto& d) { d.values = nullptr; }},
        {"negative index count", [](auto& d) { d.indexCount = -1; }},
        {"no indices", [](auto& d) { d.indexCount = 3; }},
        {"an index beyond the vertices",
         [&](auto& d) {
             d.indices = beyond;
             d.indexCount = 6;
         }},
        {"no such primitive", [](auto& d) { d.kind = 9; }},
    };
    for (const auto& [name, spoil] : faults) {
        // The function is copied into the lambda by an init-capture, so the step doesn't depend on
        // the loop's binding. The check inside runs during draw().
        auto* entity = add({}, [&, spoil = spoil](ZxGiSubEntityTraits&, ZxGiWorldGeometry& geometry) {
            ZxGiRenderBufferDescription d = describe(good);
            spoil(d);
            EXPECT_FALSE(geometry.renderBuffer(d));
        });
        draw();
        EXPECT_EQ(pixel(15, 15), kBackground) << name;
        db.erase(entity->objectId());
    }
    // Streams of different length.
    add({}, [&](ZxGiSubEntityTraits&, ZxGiWorldGeometry& geometry) {
        // Three positions but two markers: the third vertex would read past the end of its stream.
        // The empty point cloud that follows must not draw anything either.
        geometry.renderBuffer2(marked(VYR::Objects::kTriangleList, {{10, 10, 0}, {30, 10, 0}, {10, 30, 0}}, {1, 2}),
                               nullptr, nullptr);
        geometry.pointCloud(ZxGiPointCloud());
    });
    draw();
    EXPECT_EQ(pixel(14, 14), kBackground);
}

INSTANTIATE_TEST_SUITE_P(Threading, Buffers, testing::Bool());

TEST(RenderBufferStorage, isReadByManyAndWrittenByOne) {
    // Two elements of 4 bytes each.
    BufferStorage storage(4, 2);
    const uint32_t version = storage.version();
    ASSERT_TRUE(storage.lockForRead());
    EXPECT_TRUE(storage.lockForRead()) << "again by the same thread";
    EXPECT_FALSE(storage.lockForWrite()) << "would wait for itself";
    // Gives back one of the two read locks. The other still keeps writers out.
    storage.unlock();
    std::thread writer([&] {
        static_cast<uint32_t*>(storage.lockForWrite())[1] = 5;
        // The writer can't read its own storage either while it holds the write lock; waiting
        // would block it forever.
        EXPECT_FALSE(storage.lockForRead());
        storage.unlock();
    });
    // Holds whether or not the thread has started yet, since the remaining read lock makes it wait
    // before it can change anything.
    EXPECT_EQ(storage.version(), version);
    storage.unlock();
    // The version may be compared only once the writer is done.
    writer.join();
    EXPECT_NE(storage.version(), version);
    const BufferStorage copy(storage);
    storage.setCount(0);
    // The copy has elements of its own, so emptying the original leaves it alone.
    EXPECT_EQ(copy.count(), 2u);
    uint32_t callers[] = {7, 8, 9};
    BufferStorage borrowed(4, 3, callers);
    borrowed.setCount(2);
    EXPECT_EQ(borrowed.count(), 2u);
    // Storage over the caller's array works in place: shrinking it from 3 to 2 changes the count
    // but not the address.
    EXPECT_EQ(borrowed.lockForRead(), callers);
}

TEST(RenderBufferFormat, refusesWhatIsThereAlready) {
    VertexFormat format;
    EXPECT_EQ(format.addElement({VertexElement::kFloat3, VertexElement::kPosition, 0}), 0);
    EXPECT_EQ(format.addElement({VertexElement::kBytes4, VertexElement::kColorWord, 12}), 1);
    // Refused with -1, because the colour word already supplies the colour, though in another form
    // and at another offset.
    EXPECT_EQ(format.addElement({VertexElement::kFloat4, VertexElement::kColor, 16}), -1);
    EXPECT_EQ(format.addElement({VertexElement::kFloat2, VertexElement::kTexture, 16}), 2);
    // 12 bytes of position, 4 of colour and 8 of texture make 24. The refused element adds
    // nothing, which is also why offset 16 was still free.
    EXPECT_EQ(format.strides(), std::vector<uint32_t>{24});

    const auto other = [](uint32_t usage, uint32_t index) {
        VertexFormat f;
        f.addElement({VertexElement::kFloat2, usage, 0, 0, index});
        return createVertexBuffer(f);
    };
    QOR::ZxGiRenderBufferImp buffer;
    buffer.addVertexBuffer(createVertexBuffer(format));
    // This second set of texture coordinates has index 1 and so doesn't clash with index 0 in the
    // first buffer. The search returns the first buffer that has the usage.
    buffer.addVertexBuffer(other(VertexElement::kTexture, 1));
    EXPECT_EQ(buffer.findVertexBufferWithUsage(VertexElement::kTexture), 0);
    buffer.addVertexBuffer(other(VertexElement::kColor, 3));
    // The clash makes the whole set of buffers invalid, so even the texture coordinates that were
    // found before are not found any more.
    EXPECT_EQ(buffer.findVertexBufferWithUsage(VertexElement::kTexture), -1) << "colours twice";
}

} // namespace
