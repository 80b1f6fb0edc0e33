// Highlighting as a host uses it: a model for it in the view, and paths from picks.

#include "drawables/buffers/ZxGiRenderBuffer.h"
#include "drawing/OtherWindow.h"
#include "drawing/PickFixture.h"

#include "host/OwnerDraw.h"
#include "host/OwnerDrawSelector.h"
#include "host/ZxDbImageDefinition.h"
#include "host/ZxDbRasterImage.h"
#include "host/ZxGiClipBoundary.h"
#include "host/ZxGiEdgeData.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiPolyline.h"
#include "host/ZxGiSymbol.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "host/ZxQorIntModel.h"
#include "imaging/DataModel.h"
#include "imaging/Image.h"
#include "older/KV_Shared_Image.h"
#include "render/device/GeometryCodes.h"

#include <gmock/gmock.h>

#include <set>

namespace {

using Path = ZxArray<ZxGsDrawableLink>;

// Adds highlighting to the pick fixture: a second model, and a root drawable from it that is put
// into the same view. Tests pick a Part with at(), pass it to highlight() and compare frames
// before, during and after.
struct HighlightTest : PickFixture {
    HighlightTest() { view->add(root, highlights); }
    // Takes apart in reverse order: the root leaves the view, then it is destroyed by its model,
    // then the model goes. The base class still has its view and kernel at this point.
    ~HighlightTest() override {
        view->erase(root);
        highlights->destroyHighlightDrawable(root);
        kernel->deleteModel(highlights);
    }

    // What a pick found: the way to the entity and the marker of the piece that was hit. An empty
    // path means nothing was found.
    struct Part {
        Path path;
        int64_t marker = 0;
    };
    /// What lies at a place.
    Part at(int x, int y) {
        Part found;
        ZxQorSelectionRequest request;
        // A box of two pixels to each side. Rows count from the top here, so y becomes kSize - 1 -
        // y, and the two pixels are taken off and added to that.
        const int32_t rect[] = {x - 2, kSize - 3 - y, x + 2, kSize + 1 - y};
        std::copy(std::begin(rect), std::end(rect), request.rect);
        request.singleHit = true;
        request.mode = kCrossing;
        request.context = &found;
        // The lambda captures nothing, so that it can serve as a plain callback; the result
        // travels through the context pointer, which refers to a local and is used during select()
        // only.
        request.hit = [](void* context, ZxQorSelectionData* data, GsSelectionHit* hit) {
            auto& part = *static_cast<Part*>(context);
            // The first hit with a flag of 0 wins, and later ones leave it alone.
            if (hit->flag == 0 && part.path.isEmpty())
                part = {data->drawablePath(), data->marker()};
            return false;
        };
        EXPECT_TRUE(GetQorInternalServicesInstance()->select(view, request));
        EXPECT_FALSE(found.path.isEmpty());
        return found;
    }
    // Marker 0 stands for the whole entity; otherwise just the piece with the part's marker lights
    // up.
    void highlight(const Part& part, uint32_t style = 6, bool wholeEntity = true) {
        EXPECT_TRUE(highlights->highlightPath(part.path, wholeEntity ? 0 : part.marker, GS::HighlightStyle(style), view,
                                              false, false));
    }
    ZxQorIntModel* highlights = static_cast<ZxQorIntModel*>(
        kernel->createModel(ZxGsModel::kHighlight, &db, &zxdbOpenDrawable, &zxdbCloseDrawable));
    // Must stay declared after the model, because members are initialised in the order of their
    // declaration and this one calls it.
    ZxGiDrawable* root = highlights->createHighlightDrawable(nullptr, 0, 1, view);
};
INSTANTIATE_TEST_SUITE_P(Threading, HighlightTest, testing::Bool());

// Each style has to look different from the others and from the plain picture, and taking it off
// has to restore the plain picture exactly.
TEST_P(HighlightTest, showsEveryStyleAndGoesWithoutATrace) {
    add({}, trueColor(kGreen), script::polyline({{10, 20, 0}, {90, 20, 0}}));
    add({}, trueColor(kRed), DrawingFixture::rectangle(10, 40, 50, 80));
    draw();
    const std::vector<uint32_t> plain = frame();
    const Part line = at(50, 20), face = at(30, 60);
    // insert() reports false for a frame that is already there, so a style that looks like an
    // earlier one fails.
    std::set<std::vector<uint32_t>> looks;
    for (uint32_t style : {0, 1, 2, 5, 6}) {
        SCOPED_TRACE(style);
        highlight(line, style);
        highlight(face, style);
        draw();
        EXPECT_TRUE(highlights->isPathHighlightedInView(line.path, nullptr, view));
        EXPECT_TRUE(looks.insert(frame()).second);
        // Taken off path by path here; further down unhighlightAll() has to do the same in one
        // call.
        highlights->unhighlightPath(line.path, 0, view);
        highlights->unhighlightPath(face.path, 0, view);
        draw();
        EXPECT_EQ(frame(), plain);
    }
    EXPECT_FALSE(looks.contains(plain));

    // On top of each other.
    highlight(line, 1);
    // The same path now carries two styles at once, and one call has to remove both.
    highlight(line, 6);
    draw();
    EXPECT_TRUE(looks.insert(frame()).second);
    highlights->unhighlightAll(view);
    draw();
    EXPECT_EQ(frame(), plain);
}

// Goes through several kinds of content with styles 0 to 6, flat and shaded. Each highlight must
// change enough pixels to be noticed and leave nothing behind.
TEST_P(HighlightTest, everyStyleShowsOnEveryContent) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    // The text entity's step refers to this object and doesn't copy it, so the style has to
    // outlive each draw of that entity.
    ZxGiTextStyle font;
    font.setTextSize(40);
    font.setFont(L"DejaVu Sans", false, false, 0, kPitchDefault, kFamilyDoNotCare);
    const auto wide = [](ZxGiSubEntityTraits& traits, auto&) { traits.setLineWeight(100); };
    const auto slope = script::line({20, 20, 0}, {80, 60, 0});
    // Functions and not entities, because each content is made anew for the flat and for the
    // shaded pass, and is alone in the picture.
    const std::pair<const char*, std::function<Entity*()>> contents[] = {
        {"line", [&] { return add({}, trueColor(kGreen), slope); }},
        {"wide line", [&] { return add({}, trueColor(kGreen), wide, slope); }},
        {"disc",
         [&] {
             return add({}, trueColor(kGreen), script::fill(kFillAlways), script::circle({50, 40, 0}, 20));
         }},
        {"area", [&] { return add({}, trueColor(kGreen), DrawingFixture::rectangle(20, 20, 80, 60)); }},
        {"body", [&] { return add({}, trueColor(kGreen), face(20, 20, 80, 60)); }},
        {"points",
         [&] {
             return add({}, trueColor(kGreen), [](auto&, auto& geometry) {
                 const ZxGePoint3d points[] = {{30, 30, 0}, {40, 40, 0}, {50, 30, 0}};
                 const int64_t markers[] = {1, 2, 3};
                 geometry.polypoint(3, points, nullptr, markers);
             });
         }},
        {"text",
         [&] {
             return add({}, trueColor(kGreen), [&](auto&, auto& geometry) {
                 geometry.text({20, 20, 0}, {0, 0, 1}, {1, 0, 0}, L"HI", -1, false, font);
             });
         }},
        {"text of strokes",
         [&] {
             return add({}, trueColor(kGreen), [](auto&, auto& geometry) {
                 // No font is set on this style, unlike the one above, which names a typeface.
                 ZxGiTextStyle strokes;
                 strokes.setTextSize(40);
                 geometry.text({20, 20, 0}, {0, 0, 1}, {1, 0, 0}, L"HI", -1, false, strokes);
             });
         }},
    };
    // Both pictures must have the same size; the length of the first one is used for both.
    const auto differences = [](const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) {
        size_t count = 0;
        for (size_t i = 0; i < a.size(); ++i)
            count += a[i] != b[i];
        return count;
    };
    for (const bool shaded : {false, true}) {
        // The shaded pass comes last, so the changed view needn't be set back.
        if (shaded) { // and seen from the side
            view->setVisualStyle(ZxGiVisualStyle(8));
            view->setView({50, -60, 80}, {50, 40, 0}, {0, 0, 1}, 90, 90, ZxGsView::kPerspective);
        }
        for (const auto& [name, make] : contents) {
            Entity* entity = make();
            draw();
            const std::vector<uint32_t> plain = frame();
            // Takes the first pixel for background and counts those that differ, which gives the
            // size of the content in pixels. The limits below are shares of it.
            const size_t size = differences(plain, std::vector<uint32_t>(plain.size(), plain[0]));
            Part part;
            // Built by hand, model space first and then the entity, so the test doesn't depend on
            // a pick hitting each kind of content.
            part.path.append({db.modelSpace(), nullptr, nullptr});
            part.path.append({entity->objectId(), nullptr, nullptr});
            for (uint32_t style = 0; style <= 6; ++style) {
                SCOPED_TRACE(testing::Message() << name << " style " << style << " shaded " << shaded);
                highlight(part, style);
                draw();
                const std::vector<uint32_t> lit = frame();
                // Content that covers 400 pixels has to change in more than 100.
                EXPECT_GT(differences(lit, plain), size / 4);
                // Pixels that showed the content and now have the background's colour. For text at
                // most a tenth may vanish like this, or letters would dissolve.
                size_t lost = 0;
                for (size_t i = 0; i < plain.size(); ++i)
                    lost += plain[i] != plain[0] && lit[i] == plain[0];
                if (std::string_view(name).starts_with("text")) // it can still be read
                    EXPECT_LE(lost, size / 10);
                highlights->unhighlightAll(view);
                draw();
                EXPECT_EQ(frame(), plain);
            }
            db.erase(entity->objectId());
        }
    }
}

// An endless line has no ends to build a highlight between. One made just for the first view would
// run out when the camera moves 500 units along.
TEST_P(HighlightTest, followsEndlessLinesAcrossTheView) {
    add({}, trueColor(kRed), script::line({40, 20, 0}, {60, 20, 0}));
    add({}, trueColor(kRed), [](auto&, auto& geometry) { geometry.xline({50, 60, 0}, {51, 60, 0}); });
    draw();
    highlight(at(50, 20));
    highlight(at(50, 60));
    for (double x : {0.0, 90.0, 500.0}) {
        SCOPED_TRACE(x);
        lookAt({x, 0, 0});
        draw();
        // The line is at y = 60, so row 61 lies beside it and is coloured by the highlight. The
        // columns are near both borders and in the middle.
        for (int column : {2, 50, 97})
            EXPECT_NE(pixel(column, 61), kBackground) << column;
    }
}

// Two boxes of the same height share the space from x = 30 to 35. A highlight has to win against
// the depth of the other body at a place where they are close.
TEST_P(HighlightTest, tintsBodiesThatReachIntoOthers) {
    const auto wall = [](ZxGePoint3d corner, double x, double y) {
        return [=](auto&, auto& geometry) { geometry.box(corner, {x, 0, 0}, {0, y, 0}, {0, 0, 30}); };
    };
    add({}, trueColor(kGreen), wall({10, 45, 0}, 25, 10));
    add({}, trueColor(kRed), wall({30, 10, 0}, 10, 80));
    view->setVisualStyle(ZxGiVisualStyle(ZxGiVisualStyle::kRendered));
    view->setView({150, -20, 100}, {50, 50, 0}, {0, 0, 1}, 130, 130, ZxGsView::kParallel);
    draw();
    const uint32_t plain = pixel(43, 57);
    // Makes sure that the place shows a body at all before its colour is compared.
    EXPECT_NE(plain, kBackground);
    highlight(at(43, 57));
    draw();
    EXPECT_NE(pixel(43, 57), plain);
}

/// What is laid over a heavy line has one colour, also at its corner, and gaps between dashes don't show the window's
/// background where an area lies below.
TEST_P(HighlightTest, heavyLinesHaveNoPatches) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    add({}, trueColor(kGreen), DrawingFixture::rectangle(5, 5, 95, 95));
    add({}, trueColor(kRed), [](auto& traits, auto& geometry) {
        traits.setLineWeight(211);
        script::polyline({{20, 20, 0}, {70, 20, 0}, {70, 80, 0}})(traits, geometry);
    });
    draw();
    const std::vector<uint32_t> plain = frame();
    // The pick is on the lower stretch, away from the corner at (70, 20) that is checked later.
    const Part line = at(45, 20);
    for (const uint32_t style : {0, 2, 3, 4, 6}) {
        SCOPED_TRACE(style);
        highlight(line, style);
        draw();
        EXPECT_NE(frame(), plain);
        // The area below reaches from 5 to 95, so no pixel in this range may show the background.
        // ASSERT stops at the first one and doesn't report thousands.
        for (int y = 10; y < 90; ++y)
            for (int x = 10; x < 90; ++x)
                ASSERT_NE(pixel(x, y), kBackground) << x << ", " << y;
        // Two stretches painted over each other would be tinted twice where they meet, so the
        // corner is held against the middle of a stretch.
        if (style >= 3)
            EXPECT_EQ(pixel(70, 20), pixel(45, 20)) << "corner";
        highlights->unhighlightPath(line.path, 0, view);
    }
}

TEST_P(HighlightTest, endsWhereItsEntityIsClipped) {
    // Two points give the corners of a rectangle, here the left half up to x = 50. The boundary is
    // pushed in the first step and popped in the entity's last one, so it holds for what lies
    // between.
    const auto clip = [](auto&, auto& geometry) {
        ZxGiClipBoundary boundary;
        boundary.points.append(ZxGePoint2d(0, 0));
        boundary.points.append(ZxGePoint2d(50, 100));
        geometry.pushClipBoundary(&boundary);
    };
    add({}, clip, script::line({10, 20.5, 0}, {90, 20.5, 0}), script::fill(kFillAlways),
        script::circle({50, 60, 0}, 25), [](auto&, auto& geometry) { geometry.popClipBoundary(); });
    draw();
    const Part part = at(20, 20);
    for (uint32_t style = 0; style < 6; ++style) {
        highlight(part, style);
        draw();
        EXPECT_NE(pixel(20, 20) | pixel(24, 20), kBackground) << style; // one may lie between dashes
        // Starts at 55 to leave a few pixels for rounding at the clip edge. Both the line and the
        // disc would reach this far without it.
        for (int x = 55; x < 95; ++x) {
            EXPECT_EQ(pixel(x, 20), kBackground) << style;
            EXPECT_EQ(pixel(x, 60), kBackground) << style;
        }
        highlights->unhighlightAll(view);
    }
}

// Highlights a single segment, then one entity inside nested blocks, then a whole insert, and
// checks each time that equal content elsewhere stays dark.
TEST_P(HighlightTest, reachesPartsAndNestedContent) {
    add({}, script::polyline({{10, 10.5, 0}, {50, 10.5, 0}, {90, 10.5, 0}}, 5));
    auto* inner = db.addBlock(L"Inner");
    auto* outer = db.addBlock(L"Outer");
    // Puts an entity with the given steps into a block, so it shows only where the block is drawn.
    const auto put = [&](ZxDbBlockTableRecord* block, auto... steps) {
        auto entity = std::make_unique<Entity>();
        entity->world = {steps...};
        db.addEntity(std::move(entity), {}, block->objectId());
    };
    // The inner block has two squares at y = 30 to 40. The outer one is drawn twice, as it is and
    // moved up by 40, so the same squares also show at 70 to 80.
    put(inner, DrawingFixture::rectangle(10, 30, 20, 40));
    put(inner, DrawingFixture::rectangle(30, 30, 40, 40));
    put(outer, script::draw(inner));
    add({}, script::draw(outer));
    add({}, script::pushTransform(ZxGeMatrix3d::translation({0, 40, 0})), script::draw(outer), script::popTransform());
    draw();
    // The content here is white until it is highlighted. The test makes sense only at places that
    // are covered by content, as the bare background differs from white as well.
    const auto lit = [&](int x, int y) { return pixel(x, y) != 0xFFFFFF; };

    // Numbering starts at 5 for the first segment, so the second one, from x = 50 to 90, answers
    // with 6.
    const Part segment = at(70, 10);
    EXPECT_EQ(segment.marker, 6);
    highlight(segment, 6, false);
    const Part nested = at(35, 75);
    highlight(nested);
    draw();
    // The left segment is part of the same entity and must stay as it was.
    EXPECT_FALSE(lit(30, 10));
    EXPECT_TRUE(lit(70, 10));
    EXPECT_TRUE(lit(35, 75)); // in the one insert only
    EXPECT_FALSE(lit(35, 35));
    EXPECT_FALSE(lit(15, 75));
    EXPECT_TRUE(highlights->isPathHighlighted(segment.path, &segment.marker, view));

    // What isn't highlighted itself takes nothing else along when it goes.
    EXPECT_TRUE(highlights->unhighlightPath(at(15, 75).path, 0, view));
    draw();
    EXPECT_TRUE(lit(35, 75));
    // Cut to two links, the path ends at the insert and names none of its contents. Highlighting
    // it lights up both squares of this insert, while the other insert stays dark.
    Part insert = nested;
    insert.path.setLogicalLength(2);
    highlight(insert);
    draw();
    EXPECT_TRUE(lit(15, 75));
    EXPECT_FALSE(lit(15, 35));
}

// The block shows twice in one entity, directly and through a drawable that isn't in the database.
// A path can't name that drawable, so the highlighter has to find the way through it.
TEST_P(HighlightTest, findsTheWayThroughDrawablesThatPathsDoNotName) {
    auto* block = db.addBlock(L"Block");
    auto part = std::make_unique<Entity>();
    part->world = {DrawingFixture::rectangle(10, 10, 20, 20)};
    db.addEntity(std::move(part), {}, block->objectId());
    // Lives on the stack while the entity keeps its address, so no frame may be drawn after the
    // test's body ends.
    Entity around; // of the host's own
    around.world = {script::pushTransform(ZxGeMatrix3d::translation({50, 0, 0})), script::draw(block),
                    script::popTransform()};
    add({}, script::draw(block), script::draw(&around));
    draw();
    const uint32_t plain = pixel(15, 15);
    // Both copies must start with one colour, because a single plain value is used for both below.
    ASSERT_EQ(pixel(65, 15), plain);
    highlight(at(65, 15));
    draw();
    // The path fits both copies, so it is enough that one of them lights up.
    EXPECT_TRUE(pixel(15, 15) != plain || pixel(65, 15) != plain);
}

// Two pieces with markers of their own, 5 on the left and 6 on the right, as every call takes them.
TEST_P(HighlightTest, reachesPiecesWithAnyMarkers) {
    const std::function<void(ZxGiSubEntityTraits&, ZxGiWorldGeometry&)> pieces[] = {
        [](auto&, auto& geometry) {
            const ZxGePoint3d points[] = {{10, 20, 0}, {50, 20, 0}, {90, 20, 0}};
            // One marker for each segment, so two for three points.
            const int64_t markers[] = {5, 6};
            ZxGiPolyline line(3, points);
            line.setPerVertexMarkers(markers);
            geometry.polyline(line);
        },
        [](auto&, auto& geometry) {
            // A line list takes two points per line, which is why the middle one is there twice.
            // Markers belong to points here, so each is repeated too: 5, 5, 6, 6.
            const float points[] = {10, 20, 0, 50, 20, 0, 50, 20, 0, 90, 20, 0};
            const int64_t markers[] = {5, 5, 6, 6};
            using namespace QOR::ZxGi;
            VertexFormat format;
            format.addElement({VertexElement::kFloat3, VertexElement::kPosition, 0});
            // Two floats take eight bytes, the size of one 64-bit marker. The marker's bits are
            // copied in as they are; they aren't converted to floats.
            format.addElement({VertexElement::kFloat2, VertexElement::kMarker, 0, 1});
            const VertexBuffer vertices = createVertexBuffer(format);
            // Stream 0 gets the positions, 12 floats or 48 bytes, and stream 1 the markers, 32
            // bytes. The count of four points has to be set before the memory is written.
            for (const uint32_t stream : {0, 1}) {
                vertices->stream(stream)->setCount(4);
                std::memcpy(vertices->stream(stream)->lockForWrite(), stream ? (const void*)markers : points,
                            stream ? sizeof markers : sizeof points);
                vertices->stream(stream)->unlock();
            }
            QOR::ZxGiRenderBuffer buffer;
            buffer.contentsForWrite().primitiveType = VYR::Objects::kLineList;
            buffer.contentsForWrite().addVertexBuffer(vertices);
            geometry.renderBuffer2(buffer, nullptr, nullptr);
        },
    };
    for (const auto& draws : pieces) {
        Entity* entity = add({}, trueColor(kGreen), draws);
        draw();
        const Part right = at(70, 20);
        EXPECT_EQ(right.marker, 6);
        highlight(right, 6, false);
        draw();
        // The line is at y = 20, so row 21 belongs to the highlight alone. It must appear above
        // the right piece and not above the left one.
        EXPECT_EQ(pixel(30, 21), kBackground);
        EXPECT_NE(pixel(70, 21), kBackground);
        highlights->unhighlightAll(view);
        db.erase(entity->objectId());
    }
}

// A slope of two faces, once as a shell and once as a mesh: each edge has a name, whoever draws it.
TEST_P(HighlightTest, reachesTheEdgesOfFaces) {
    // Both calls take the same six points, three in a row at y = 10 and three at y = 40, with the
    // middle ones raised to form a ridge.
    const auto faces = [](bool asMesh) {
        return [=](ZxGiSubEntityTraits&, auto& geometry) {
            const ZxGePoint3d points[] = {{10, 10, 0}, {50, 10, 40}, {90, 10, 0},
                                          {10, 40, 0}, {50, 40, 40}, {90, 40, 0}};
            const int32_t list[] = {4, 0, 1, 4, 3, 4, 1, 2, 5, 4};
            // A shell lists edges face by face, so the ridge comes twice, as 15: once from point 1
            // to 4 and once back from 4 to 1. A mesh lists the edges along its rows first and then
            // those across, each once: 11 and 12, 13 and 16, then 14, 15, 17.
            const int64_t ofShell[] = {11, 15, 13, 14, 12, 17, 16, 15}, ofMesh[] = {11, 12, 13, 16, 14, 15, 17};
            const int64_t ofFaces[] = {1, 2};
            ZxGiEdgeData edges;
            edges.setSelectionMarkers(asMesh ? ofMesh : ofShell);
            ZxGiFaceData data;
            data.setSelectionMarkers(ofFaces);
            if (asMesh)
                geometry.mesh(2, 3, points, &edges, &data, nullptr, false);
            else
                geometry.shell(6, points, 10, list, &edges, &data, nullptr, nullptr, false);
        };
    };
    ZxGiVisualStyle edged(8);
    edged.setTrait(7, 2);
    const ZxGiVisualStyle styles[] = {ZxGiVisualStyle(2), ZxGiVisualStyle(8), edged};
    for (const bool asMesh : {false, true}) {
        // Moved up by 50, so the slope lies between y = 60 and 90 and the places below are 50
        // higher than the points above.
        Entity* entity = add({}, script::pushTransform(ZxGeMatrix3d::translation({0, 50, 0})), faces(asMesh),
                             script::popTransform());
        for (const ZxGiVisualStyle& style : styles) {
            SCOPED_TRACE(testing::Message() << asMesh << " " << &style - styles);
            view->setVisualStyle(style);
            draw();
            const std::vector<uint32_t> plain = frame();
            // Away from the edges a pick gives the marker of the face.
            EXPECT_EQ(at(30, 75).marker, 1);
            struct Place {
                int x, y;
                int64_t marker;
            };
            // The lower left edge, the ridge and the right border. An edge must be found ahead of
            // the faces it bounds, also in styles that may not draw it.
            for (const auto& [x, y, marker] : std::initializer_list<Place>{{30, 60, 11}, {50, 75, 15}, {90, 75, 17}}) {
                const Part edge = at(x, y);
                EXPECT_EQ(edge.marker, marker);
                highlight(edge, 6, false);
                draw();
                const std::vector<uint32_t> lit = frame();
                EXPECT_NE(lit, plain);
                for (size_t i = 0; i < lit.size(); ++i) {
                    const int across = int(i) % kSize, up = kSize - 1 - int(i) / kSize;
                    // Edge 11 is level, so distance is measured upwards; the other two are upright
                    // and are measured across.
                    const int away = marker == 11 ? std::abs(up - y) : std::abs(across - x);
                    // Six or more pixels away nothing may change, so a highlight that took in
                    // another edge or a face would be noticed.
                    EXPECT_TRUE(away < 6 || lit[i] == plain[i]) << across << " " << up;
                }
                highlights->unhighlightAll(view);
                draw();
                EXPECT_EQ(frame(), plain);
            }
        }
        db.erase(entity->objectId());
    }
}

// Changes the scene step by step while things are highlighted. After each step the frame must
// equal the one that appears when the highlights are removed and set again.
TEST_P(HighlightTest, followsWhatHappensToTheScene) {
    auto* layer = db.addLayer(L"Layer");
    auto* block = db.addBlock(L"Block");
    auto part = std::make_unique<Entity>();
    part->world = {DrawingFixture::rectangle(60, 60, 70, 70)};
    Entity* nested = db.addEntity(std::move(part), {}, block->objectId());
    Entity* face = add(layer->objectId(), DrawingFixture::rectangle(10, 40, 30, 60));
    Entity* line = add({}, script::line({10, 20, 0}, {50, 20, 0}));
    add({}, trueColor(kBlue), script::line({40, 10, 0}, {40, 30, 0})); // covers the other
    add({}, script::draw(block));
    draw();
    // A face, a line, the blue line that crosses it, picked away from the crossing, and an insert.
    std::vector<Part> parts = {at(20, 50), at(30, 20), at(40, 12), at(65, 65)};
    parts.back().path.setLogicalLength(2); // the insert
    const auto highlightAll = [&](uint32_t style) {
        for (const Part& each : parts)
            highlight(each, style);
    };
    ZxGsModel* previews = kernel->createModel(ZxGsModel::kSprite, nullptr, &zxdbOpenDrawable, &zxdbCloseDrawable);
    ZxGsModel* marks = kernel->createModel(ZxGsModel::kDirect, nullptr, &zxdbOpenDrawable, &zxdbCloseDrawable);
    // These belong to the test and not to the database. The last step takes both out of the view
    // before they go out of scope.
    Entity preview, mark;
    preview.world = {trueColor(kGreen), DrawingFixture::face(15, 30, 25, 70, 10)};
    mark.world = {trueColor(kRed), DrawingFixture::rectangle(30, 45, 50, 50)};
    // The steps build on each other, and the second round starts with what the first one left.
    // Whatever is erased, switched off or frozen is therefore brought back by a later step.
    const std::pair<const char*, std::function<void()>> steps[] = {
        {"moved", [&] { change(face, [](Entity& e) { e.world = {DrawingFixture::rectangle(20, 40, 45, 60)}; }); }},
        {"recoloured", [&] { change(line, [](Entity& e) { e.world.insert(e.world.begin(), trueColor(kRed)); }); }},
        {"erased", [&] { db.erase(face->objectId()); }},
        {"brought back", [&] { db.erase(face->objectId(), false); }},
        {"block edited", [&] { change(nested, [](Entity& e) {
                                   e.world = {script::circle({70, 70, 0}, 12)};
                               }); }},
        {"block grown",
         [&] {
             auto more = std::make_unique<Entity>();
             more->world = {DrawingFixture::rectangle(80, 80, 90, 90)};
             db.addEntity(std::move(more), {}, block->objectId());
         }},
        {"layer off", [&] { layer->setOff(true); }},
        {"layer on", [&] { layer->setOff(false); }},
        {"layer frozen", [&] { layer->setFrozen(true); }},
        {"layer thawed", [&] { layer->setFrozen(false); }},
        {"another background", [&] { device->setBackgroundColor(0xFFFFFFFF); }},
        {"camera moved",
         [&] {
             lookAt({5, 5, 0});
         }},
        {"shaded", [&] { view->setVisualStyle(ZxGiVisualStyle(8)); }},
        {"drawn anew", [&] { model->invalidate(ZxGsModel::kHintAll); }},
        {"a preview before it", [&] { view->add(&preview, previews); }},
        {"the preview moved",
         [&] {
             previews->setTransform(ZxGeMatrix3d::translation({8, 0, 0}));
         }},
        {"a mark over it", [&] { view->add(&mark, marks); }},
        {"both gone",
         [&] {
             view->erase(&preview);
             view->erase(&mark);
             previews->setTransform({});
         }},
    };
    // While the face is erased its path is still highlighted again, and highlight() expects that
    // to succeed.
    for (uint32_t style : {5, 6}) {
        highlightAll(style);
        draw();
        for (const auto& [name, step] : steps) {
            SCOPED_TRACE(name);
            step();
            draw();
            // What the highlights became by following the step, to be compared with newly made
            // ones.
            const std::vector<uint32_t> followed = frame();
            highlights->unhighlightAll(view);
            draw();
            // If the highlights had been lost in the step, this frame would equal the bare scene.
            EXPECT_NE(followed, frame());
            highlightAll(style);
            draw();
            EXPECT_EQ(followed, frame());
        }
        highlights->unhighlightAll(view);
    }
    // The models go last, when the view no longer shows anything of theirs.
    kernel->deleteModel(previews);
    kernel->deleteModel(marks);
}

// Sets and removes 200 highlights in three ways: with a frame between, with half of the entities
// erased meanwhile, and without a frame between. The plain picture must return each time.
TEST_P(HighlightTest, manyAtOnceOutliveWhatTheyName) {
    std::vector<Entity*> entities;
    for (int i = 0; i < 200; ++i)
        entities.push_back(add({}, DrawingFixture::rectangle(i % 20 * 5, i / 20 * 5, i % 20 * 5 + 3, i / 20 * 5 + 3)));
    draw();
    const std::vector<uint32_t> plain = frame();
    std::vector<Part> parts;
    // Squares are 3 wide and 5 apart, so the pick box of two pixels around the middle stays clear
    // of the neighbours.
    for (int i = 0; i < 200; ++i)
        parts.push_back(at(i % 20 * 5 + 1, i / 20 * 5 + 1));
    for (int round = 0; round < 3; ++round) {
        for (const Part& part : parts)
            highlight(part);
        // Every second entity goes after it was highlighted, so a frame is drawn and paths are
        // removed for entities that are erased.
        if (round == 1)
            for (size_t i = 0; i < entities.size(); i += 2)
                db.erase(entities[i]->objectId());
        // In the last round the highlights are withdrawn before a frame could show them.
        if (round != 2)
            draw();
        for (const Part& part : parts)
            highlights->unhighlightPath(part.path, 0, view);
        // Brought back after their highlights were removed, and they must return without any.
        if (round == 1)
            for (size_t i = 0; i < entities.size(); i += 2)
                db.erase(entities[i]->objectId(), false);
        draw();
        EXPECT_EQ(frame(), plain);
    }
    for (const Part& part : parts)
        highlight(part); // still on their way when everything goes
}

/// With highlights of its own, that can lose any of its parts first.
struct HighlightedWindow : OtherWindow {
    // The highlight model is declared before the root, so it exists when the root is asked for.
    HighlightedWindow(const GsKernelFixture& kernel, ZxDbDatabase& db)
        : OtherWindow(kernel, db), marks(static_cast<ZxQorIntModel*>(kernel->createModel(
                                       ZxGsModel::kHighlight, &db, &zxdbOpenDrawable, &zxdbCloseDrawable))),
          root(marks->createHighlightDrawable(nullptr, 0, 1, view)) {
        view->add(root, marks);
    }
    // Loses whatever is left. A part that the test already took away comes by a second time here,
    // so losing must be harmless when repeated.
    ~HighlightedWindow() {
        for (const char part : {'v', 'd', 'm', 'h'})
            lose(part);
    }
    void lose(char part) {
        // The view leaves the device first, if there still is one: a test may have closed the
        // device before.
        if (part == 'v' && view) {
            if (device)
                device->erase(view);
            closeView();
        } else if (part == 'd') {
            closeDevice();
        } else if (part == 'm') {
            closeModel();
        } else if (part == 'h' && marks) {
            // The root is destroyed through its model while that still exists. Exchanging the
            // pointer for null turns a second call into nothing.
            marks->destroyHighlightDrawable(root);
            kernel.deleteModel(std::exchange(marks, nullptr));
        }
    }
    /// How many pixels differ from the corner's.
    size_t drawn() {
        draw();
        const std::vector<uint32_t> shown = frame();
        // Relies on the upper left corner being bare. When nothing is shown, all pixels equal it
        // and the result is 0.
        return shown.size() - size_t(std::ranges::count(shown, shown.front()));
    }

    ZxQorIntModel* marks;
    ZxGiDrawable* root;
};

// Takes away view, device, model or highlights of a second window, before or after it has shown
// them, and checks that the first window, with the same entities highlighted, isn't touched.
TEST_P(HighlightTest, endsWithWhatShowsIt) {
    std::vector<Part> parts;
    for (int i = 0; i < 40; ++i) { // more than are highlighted at once
        const double x = i % 10 * 10, y = i / 10 * 10;
        const ZxDbObjectId id = add({}, DrawingFixture::rectangle(x, y, x + 6, y + 6))->objectId();
        // The path is made from ids, so it serves both windows and no pick is needed.
        parts.emplace_back().path.append({db.modelSpace(), nullptr, nullptr});
        parts.back().path.append({id, nullptr, nullptr});
    }
    draw();
    const std::vector<uint32_t> plain = frame();
    for (const Part& part : parts)
        highlight(part);
    draw();
    const std::vector<uint32_t> lit = frame();
    EXPECT_NE(lit, plain);

    for (const bool isShown : {false, true})
        for (const char lost : {'v', 'd', 'm', 'h'}) {
            SCOPED_TRACE(testing::Message() << lost << (isShown ? " after" : " before") << " its frame");
            HighlightedWindow other(kernel, db);
            // The area without highlights, which is the measure for what follows.
            const size_t area = other.drawn();
            EXPECT_GT(area, 0u);
            // The same paths as in the first window, but in this window's own highlight model and
            // for its view.
            for (const Part& part : parts)
                other.marks->highlightPath(part.path, 0, GS::HighlightStyle(6), other.view, false, false);
            if (isShown)
                EXPECT_GT(other.drawn(), area); // by the halos
            other.lose(lost);
            // Without the view nothing is left, and without the highlights just the plain area.
            // For a lost device nothing is asked of this window.
            if (lost == 'v')
                EXPECT_EQ(other.drawn(), 0u);
            else if (lost == 'h')
                EXPECT_EQ(other.drawn(), area);
            else if (lost == 'm') // stays while the view shows it
                EXPECT_GT(other.drawn(), area);
            // The first window is drawn while the other one still stands there with a part
            // missing.
            draw();
            EXPECT_EQ(frame(), lit);
        }
    highlights->unhighlightAll(view);
    draw();
    EXPECT_EQ(frame(), plain);
}

/// Draws itself through the services, as the host's own images do.
struct ShownImage : ZxDbRasterImage {
    bool worldDraw(ZxGiWorldDraw* draw) override {
        GetQorInternalServicesInstance()->drawImage(draw, this);
        return true;
    }
};

// A picture keeps its colours when highlighted, and a frame around it lights up. That frame
// follows the picture's layer and neither shows nor is picked when unlit.
TEST_P(HighlightTest, picturesLightUpAtTheirBorder) {
    std::vector<uint32_t> pixels(16, 0xFF808080);
    auto definition = std::make_unique<ZxDbImageDefinition>();
    definition->setImage(std::make_shared<Imvo::Image>(
        Imvo::Image(pixels.data(), pixels.size() * 4, 16, {4, 4}, std::make_shared<Imvo::RgbModel>(1, 2))));
    auto image = std::make_unique<ShownImage>();
    image->setImageSize({4, 4});
    // The picture spans 20 to 80 both ways, so (20, 50) and (50, 80) are at its border and (50,
    // 50) is in its middle.
    image->setPlacement({20, 20, 0}, {60, 0, 0}, {0, 60, 0});
    // The definition has to be in the database first, because the image refers to it by id.
    image->setDefinitionId(db.add(std::move(definition), db.modelSpace())->objectId());
    ShownImage* const shown = db.addEntity(std::move(image));
    draw();
    const std::vector<uint32_t> plain = frame();
    const uint32_t grey = pixel(50, 50);
    EXPECT_NE(grey, kBackground);
    for (const uint32_t style : {1, 6}) {
        highlight(at(50, 50), style);
        draw();
        EXPECT_EQ(pixel(50, 50), grey);
        EXPECT_NE(pixel(20, 50), plain[50 * kSize + 20] & 0xFFFFFF);
        EXPECT_NE(pixel(50, 80), plain[20 * kSize + 50] & 0xFFFFFF);
        // When the layer is hidden in this view, the highlight at the border must go too.
        view->excludeLayer(db.baseLayer());
        draw();
        EXPECT_EQ(pixel(20, 50), kBackground);
        view->clearExcludedLayers();
        highlights->unhighlightAll(view);
        draw();
        EXPECT_EQ(frame(), plain);
    }
    // Unlit it doesn't show, however wide the entity's lines are.
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    db.modify<ZxDbEntity>(shown->objectId(), [](ZxDbEntity& entity) { entity.setLineWeight(200); });
    draw();
    EXPECT_EQ(frame(), plain);
    // Four units left of the border, where a frame of the entity's line weight could still be hit.
    EXPECT_TRUE(point(16, 50).empty());
}

/// Tells which of its parts it has drawn highlighted.
struct SelfDrawn final : OwnerDraw {
    // Keeps a reference to the caller's list, which therefore has to outlive this object.
    explicit SelfDrawn(std::vector<uint64_t>& highlighted) : highlighted(highlighted) {}
    // Leaves no record, so the list tells about highlighting alone.
    void draw(OwnerDrawContext&) override {}
    void drawHighlighted(OwnerDrawContext&, uint8_t, uint64_t marker) override { highlighted.push_back(marker); }
    bool drawsToImage() const override { return false; }
    KV_Shared_Image drawToImage(OwnerDrawContext&, int32_t*, bool&) override { return {}; }
    bool supportsHighlight() const override { return true; }
    std::unique_ptr<OwnerDrawSelector> selector() override {
        // Offers exactly one part, with marker 7 and the same extent that the test passes to
        // ownerDraw2d().
        struct Part final : OwnerDrawSelector {
            bool given = false;
            const float box[6] = {10, 10, 0, 30, 30, 0};
            bool needsContext() override { return false; }
            bool begin(const ZxGePoint3d&, const ZxGePoint3d&, const KV_Matrix&, OwnerDrawContext*) override {
                return true;
            }
            uint64_t currentMarker() override { return 7; }
            const float* currentBox() override { return box; }
            // True on the first call and false from then on, as exchange() returns the old value:
            // the selector moves to its single part and then ends.
            bool next() override { return !std::exchange(given, true); }
            bool isDone() override { return false; }
        };
        return std::make_unique<Part>();
    }
    bool hasPixelExtent() const override { return true; }
    int32_t pixelWidth() const override { return 10; }
    int32_t pixelHeight() const override { return 10; }
    std::vector<uint64_t>& highlighted;
};

TEST_P(HighlightTest, whatDrawsItselfIsToldItsParts) {
    std::vector<uint64_t> highlighted;
    Entity* entity = add({});
    change(entity, [&](Entity& e) {
        // Leaves the drawing to the steps for the viewport, which are the ones that hold the
        // owner-drawn content.
        e.worldComplete = false;
        e.viewport = {[&](auto&, auto& geometry) {
            geometry.ownerDraw2d({10, 10, 0}, {30, 30, 0}, new SelfDrawn(highlighted));
        }};
    });
    draw();
    EXPECT_TRUE(highlighted.empty());
    const Part part = at(20, 20);
    EXPECT_EQ(part.marker, 7);
    highlight(part, 6, true);
    draw();
    // Highlighted as a whole, it is told marker 0. Each() also accepts an empty list, so the next
    // line is needed.
    EXPECT_THAT(highlighted, testing::Each(0));
    EXPECT_FALSE(highlighted.empty());
    highlights->unhighlightAll(view);
    draw();
    // Cleared after a frame without highlights, so calls for the first highlight can't mix with
    // those for the second.
    highlighted.clear();
    highlight(part, 6, false);
    draw();
    EXPECT_THAT(highlighted, testing::Each(7));
    EXPECT_FALSE(highlighted.empty());
}

/// A symbol is one thing in the scene; it looks, is picked, highlighted and changed like what it draws.
TEST_P(HighlightTest, symbolsShowTheirPartsLikeAnyEntity) {
    // Draws the same content in two ways: directly, or handed over as a symbol that calls back
    // draw(). The test runs one after the other and compares pictures and picks.
    struct Sign : ZxDbEntity, ZxGiSymbol {
        bool isSymbol = false;
        uint32_t color = kRed;
        ZxDbObjectId otherLayer;
        Entity nested;

        bool draw(ZxGiCommonDraw& draw) override {
            // Holds because both ways into this method come from a world draw.
            auto& world = static_cast<ZxGiWorldDraw&>(draw);
            ZxGiSubEntityTraits& traits = world.subEntityTraits();
            ZxGiWorldGeometry& geometry = world.geometry();
            // Three pieces with markers 5, 6 and 7 and their own colours. Each is 20 wide and
            // starts 15 after the last, so neighbours overlap by 5 and their order shows; the
            // middle one is filled and see-through.
            for (int i = 0; i < 3; ++i) {
                traits.setSelectionMarker(5 + i);
                traits.setTrueColor(ZxCmEntityColor(0xC2000000 | color >> 4 * i));
                traits.setFillType(i == 1 ? kFillAlways : kFillNever);
                traits.setTransparency(ZxCmTransparency(i == 1 ? 0x02000080 : 0));
                const double x = 10 + 15 * i;
                const ZxGePoint3d corners[] = {{x, 10.5, 0}, {x + 20, 10.5, 0}, {x + 20, 40.5, 10}, {x, 40.5, 10}};
                geometry.polygon(4, corners);
                geometry.circle({x + 10, 60, 0}, 8, ZxGeVector3d::kZAxis);
            }
            // From here on things lie on the other layer, so switching that off takes away a part
            // of the sign and not all of it.
            traits.setLayer(otherLayer);
            script::polyline({{10, 75, 0}, {90, 75, 0}})(traits, geometry);
            geometry.sphere({80, 30, 0}, 10);
            geometry.draw(&nested);
            return true;
        }
        bool worldDraw(ZxGiWorldDraw* draw) override {
            if (isSymbol)
                draw->geometry().symbol(*this);
            else
                this->draw(*draw);
            return true;
        }
    };
    auto* layer = db.addLayer(L"Other");
    // Index 0 collects what the direct way gives, index 1 the symbol. The order of frames must be
    // the same in both, as they are compared pairwise.
    std::vector<std::vector<uint32_t>> frames[2];
    std::vector<int64_t> markers[2];
    for (const int isSymbol : {0, 1}) {
        auto owned = std::make_unique<Sign>();
        owned->isSymbol = isSymbol;
        owned->otherLayer = layer->objectId();
        owned->nested.world = {trueColor(kBlue), DrawingFixture::rectangle(70, 60, 90, 70)};
        Sign* const sign = db.addEntity(std::move(owned), {});
        // Its look would give away traits that a sign leaves behind for what comes after.
        Entity* const after = add({}, script::polyline({{5, 85, 0}, {90, 85, 0}})); // as if there was no symbol
        const auto look = [&] {
            draw();
            frames[isSymbol].push_back(frame());
        };
        for (const bool isShaded : {false, true}) {
            view->setVisualStyle(ZxGiVisualStyle(isShaded ? 8 : 0));
            if (isShaded)
                view->setView({50, -50, 80}, {50, 50, 0}, {0, 0, 1}, 100, 100, ZxGsView::kPerspective);
            else
                lookAt({0, 0, 0});
            look();
            // The field is changed from outside, so changed() has to report it. In the shaded pass
            // the sign is green already.
            sign->color = kGreen;
            sign->changed();
            look();
            db.modify<ZxDbLayerTableRecord>(layer->objectId(), [](auto& record) { record.setOff(true); });
            look();
            db.modify<ZxDbLayerTableRecord>(layer->objectId(), [](auto& record) { record.setOff(false); });
            look();
            // Picks, highlights and hidden layers are tried in the flat pass only. That makes
            // eight frames flat, four shaded and one after everything is erased.
            if (isShaded)
                break;
            // The markers are kept in the order of the hits, so the symbol has to agree in order
            // and not just in content.
            for (const int x : {10, 50, 60})
                for (const int y : {20, 60})
                    for (const Hit& hit : point(x, y))
                        markers[isSymbol].push_back(hit.marker);
            // On the lower edge of the first polygon; the second begins at x = 25.
            const Part part = at(17, 10);
            for (const bool isWhole : {true, false}) {
                highlight(part, 6, isWhole);
                look();
                // Removes both the whole and the piece, whichever was set, so the same two calls
                // serve both rounds.
                highlights->unhighlightPath(part.path, 0, view);
                highlights->unhighlightPath(part.path, part.marker, view);
            }
            view->excludeLayer(layer->objectId());
            look();
            view->includeLayer(layer->objectId());
            look();
        }
        db.erase(sign->objectId());
        db.erase(after->objectId());
        look();
    }
    EXPECT_EQ(markers[0], markers[1]);
    for (size_t i = 0; i < frames[0].size(); ++i) {
        // Counting the pixels gives a short message; comparing the vectors directly would print
        // whole pictures.
        int different = 0;
        for (size_t p = 0; p < frames[0][i].size(); ++p)
            different += frames[0][i][p] != frames[1][i][p];
        EXPECT_EQ(different, 0) << "frame " << i;
    }
}

} // namespace
