/*
 * Builds small drawings, draws them and compares picks with the entities, markers or places that
 * should answer, often with the pixels of the same picture as the measure. The usual path is add()
 * with script steps, draw(), then a rectangle, point or polygon pick. After a change to entities,
 * layers or the view the tests mostly draw again before they pick, since picks are to agree with
 * the picture. Coordinates in the drawing mostly equal pixels counted from below, so the numbers
 * of an entity can be read as places to click. The suite runs once for either value of its bool
 * parameter.
 */
#include "drawing/PickFixture.h"

#include "host/ZxDbEntityClasses.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGiClipBoundary.h"
#include "host/ZxGiEdgeData.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiTextStyle.h"

#include <cmath>
#include <gmock/gmock.h>
#include <numbers>
#include <random>

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

// Gives the suite its name. PickFixture::rectangle, which picks, hides DrawingFixture::rectangle,
// which makes a script step, so the tests must spell out the class when they want the step.
struct Pick : PickFixture {};

} // namespace

// At y = 50 the triangle reaches from x = 8.75, on its side from (5, 40) to (20, 80), to x = 50,
// on its side from (60, 40) to (20, 80). It therefore holds the left line, 10 to 30, and cuts the
// right one, 40 to 90, with the same outcome as the rectangle from 5 to 60. The click at 35 covers
// columns 34 to 36, in the gap between the lines.
TEST_P(Pick, regionsFindWhatTheyShould) {
    const ZxDbObjectId left = add({}, script::line({10, 50, 0}, {30, 50, 0}))->objectId();
    const ZxDbObjectId right = add({}, script::line({40, 50, 0}, {90, 50, 0}))->objectId();
    draw();
    EXPECT_THAT(entities(point(20, 50)), ElementsAre(left));
    EXPECT_THAT(entities(point(35, 50)), IsEmpty());
    EXPECT_THAT(entities(rectangle(kWindow, 5, 40, 60, 60)), ElementsAre(left));
    EXPECT_THAT(entities(rectangle(kCrossing, 5, 40, 60, 60)), UnorderedElementsAre(left, right));
    const std::vector<int32_t> triangle = {5, 40, 60, 40, 20, 80};
    EXPECT_THAT(entities(polygon(kWindowPolygon, triangle)), ElementsAre(left));
    EXPECT_THAT(entities(polygon(kCrossingPolygon, triangle)), UnorderedElementsAre(left, right));

    // Places in the drawing instead of pixels.
    lookAt({-20, 10, 0});
    draw();
    // The first corner is repeated to close the polygon. The fence takes three points and stays
    // open: its first leg runs along y = 40, below both lines, and its second passes y = 50 at x =
    // 50, where the right line lies but not the left one.
    const ZxGePoint3d corners[] = {{5, 40, 0}, {60, 40, 0}, {20, 80, 0}, {5, 40, 0}};
    const auto inDrawing = [&](Mode mode, int32_t count) {
        ZxQorSelectionRequest request;
        request.worldPoints = 1;
        request.pointCount = count;
        request.worldPointArray = corners;
        return entities(select(request, mode));
    };
    EXPECT_THAT(inDrawing(kWindowPolygon, 4), ElementsAre(left));
    EXPECT_THAT(inDrawing(kCrossingPolygon, 4), UnorderedElementsAre(left, right));
    EXPECT_THAT(inDrawing(kFence, 3), ElementsAre(right));
    EXPECT_THAT(inDrawing(kCrossing, 2), IsEmpty()); // corners of a rectangle without height
}

// The regions lie deep inside the area, at least 20 from its border, so nothing but its filling
// can answer. A crossing pick finds it from there; a window pick doesn't, because the area reaches
// far beyond the triangle.
TEST_P(Pick, areasAreFoundFromTheirInside) {
    const ZxDbObjectId area = add({}, DrawingFixture::rectangle(10, 10, 90, 90))->objectId();
    draw();
    const std::vector<int32_t> triangle = {40, 30, 50, 30, 45, 35};
    EXPECT_THAT(entities(rectangle(kCrossing, 40, 30, 50, 35)), ElementsAre(area));
    EXPECT_THAT(entities(polygon(kCrossingPolygon, triangle)), ElementsAre(area));
    EXPECT_THAT(entities(polygon(kWindowPolygon, triangle)), IsEmpty());
}

// The first window holds the lower leg of the bent line, but the other leg climbs to y = 80. The
// ring spans x from 55 to 85, so a right side at 75 cuts it and one at 90 holds it. The polyline
// has no markers here and answers as a whole; with markers its segments answer one by one, as in
// dashedAndClippedLinesAnswerTheirSegments.
TEST_P(Pick, windowsWantAllPiecesOfALineInside) {
    const ZxDbObjectId bent = add({}, script::polyline({{20, 20, 0}, {40, 20, 0}, {40, 80, 0}}))->objectId();
    const ZxDbObjectId ring = add({}, script::fill(kFillNever), script::circle({70, 30, 0}, 15))->objectId();
    draw();
    EXPECT_THAT(entities(rectangle(kWindow, 10, 10, 75, 50)), IsEmpty());
    EXPECT_THAT(entities(rectangle(kWindow, 10, 10, 90, 50)), ElementsAre(ring));
    EXPECT_THAT(entities(rectangle(kWindow, 10, 10, 90, 90)), UnorderedElementsAre(bent, ring));
}

// The middle piece is 0.2 long and lights neither of the pixels checked at its place. It stands at
// x = 60, outside the window that ends at 41, and yet the entity counts as held, because both
// pieces that show are inside. Moving the left side to 25 cuts those two, which begin at 20, and
// then nothing is found.
TEST_P(Pick, windowsNeedNotHoldPiecesThatLightNoPixel) {
    const ZxDbObjectId id = add({}, script::line({20, 50.5, 0}, {40, 50.5, 0}),
                                script::line({60, 50, 0}, {60.2, 50, 0}), script::line({20, 40.5, 0}, {40, 40.5, 0}))
                                ->objectId();
    draw();
    EXPECT_EQ(pixel(60, 50), kBackground);
    EXPECT_EQ(pixel(59, 49), kBackground);
    for (const bool nearestFirst : {false, true}) {
        EXPECT_THAT(entities(rectangle(kWindow, 19, 39, 41, 51, nearestFirst)), Contains(id));
        EXPECT_THAT(entities(rectangle(kWindow, 25, 39, 41, 51, true)), IsEmpty());
    }
}

TEST_P(Pick, onePixelFindsWhatLightsIt) {
    add({}, script::line({50.5, 0, 0}, {50.5, 100, 0}), script::line({0, 30.5, 0}, {100, 30.5, 0}));
    draw();
    for (int i = 20; i < 60; ++i) {
        EXPECT_EQ(!rectangle(kCrossing, i, 5, i, 5).empty(), pixel(i, 5) != 0) << "column " << i;
        EXPECT_EQ(!rectangle(kCrossing, 5, i, 5, i).empty(), pixel(5, i) != 0) << "row " << i;
    }
}

// Both clicks cover three columns around the shared border at x = 50 and so touch both areas. The
// order follows the area under the middle column: 49 belongs to the left one, 50 to the right one.
TEST_P(Pick, whatIsClickedComesBeforeItsNeighbours) {
    const ZxDbObjectId left = add({}, DrawingFixture::rectangle(10, 10, 50, 50))->objectId();
    const ZxDbObjectId right = add({}, DrawingFixture::rectangle(50, 10, 90, 50))->objectId();
    draw();
    EXPECT_THAT(entities(point(49, 30, true)), ElementsAre(left, right));
    EXPECT_THAT(entities(point(50, 30, true)), ElementsAre(right, left));
    // Of a round thing its neighbours reach nearer to the eye.
    std::vector<ZxGePoint3d> points;
    std::vector<int32_t> faces;
    constexpr int kSides = 64;
    // Half a tube of radius 40 around an axis along y, with its ridge at x = 50, z = 40. Every
    // step adds two points, one at either end, so point 2 * i lies at y = 10 and its partner 2 * i
    // + 1 at y = 90.
    for (int i = 0; i <= kSides / 2; ++i)
        for (const double y : {10.0, 90.0}) {
            const double angle = 2 * M_PI * i / kSides;
            points.push_back({50 + 40 * std::cos(angle), y, 40 * std::sin(angle)});
        }
    // A side joins two neighbouring pairs of points. Naming them i, i + 1, i + 3, i + 2 goes
    // around the quad; in plain order its outline would cross itself. The last side starts at 62
    // and ends with point 65, the last of the 66.
    for (int i = 0; i < kSides; i += 2)
        faces.insert(faces.end(), {4, i, i + 1, i + 3, i + 2});
    add({}, script::shell(points, faces));
    draw();
    for (int x = 15; x < 90; x += 10) {
        const std::vector<Hit> hits = rectangle(kCrossing, x - 3, 47, x + 3, 53, true);
        ASSERT_FALSE(hits.empty()) << x;
        // Away from the ridge, the part of the tube at the rim of the 7 pixel click is nearer to
        // the eye than the part under its middle. A hit placed there would be 3 off, so the
        // tolerance of 1 tells the two apart.
        EXPECT_NEAR(hits[0].place.x, x + 0.5, 1);
    }
}

// For a small click, distance from the cursor counts before nearness to the eye. The pairs are
// laid out so that the two rules disagree: the high box is 20 above the low one, and the second
// line is 9 above the first. The whole is repeated with facet edges, since edges near the cursor
// bring further candidates into the click.
TEST_P(Pick, whatIsClickedComesBeforeWhatIsNearerToTheEye) {
    const auto box = [&](double x, double z) {
        return add({},
                   [=](auto&, auto& geometry) {
                       geometry.box({x, 10, z}, {20, 0, 0}, {0, 30, 0}, {0, 0, 5});
                   })
            ->objectId();
    };
    const auto dot = [&](double x) {
        return add({},
                   [=](auto&, auto& geometry) {
                       const ZxGePoint3d place(x, 85.5, 0);
                       geometry.polypoint(1, &place, nullptr, nullptr);
                   })
            ->objectId();
    };
    const ZxDbObjectId low = box(10, 0), high = box(30, 20);
    add({}, script::line({49.5, 12, 0}, {49.5, 18, 0})); // hidden
    const ZxDbObjectId dots[]{dot(50.5), dot(52.5)};
    const ZxDbObjectId first = add({}, script::line({10, 70.5, 0}, {90, 70.5, 0}))->objectId();
    const ZxDbObjectId second = add({}, script::line({10, 72.5, 9}, {90, 72.5, 9}))->objectId();
    const ZxDbObjectId floor = add({}, DrawingFixture::rectangle(60, 10, 90, 50))->objectId();
    const ZxDbObjectId onFloor = add({}, script::line({75.5, 10, 0}, {75.5, 50, 0}))->objectId();
    // Reaches 3 pixels to every side, so clicked(28, 25) covers columns 25 to 31 and touches both
    // boxes, which meet at x = 30.
    const auto clicked = [&](int x, int y) { return entities(rectangle(kCrossing, x - 3, y - 3, x + 3, y + 3, true)); };
    for (const Style::EdgeLook edges : {Style::kNoEdges, Style::kFacetEdges}) {
        Style style(Style::kRendered);
        style.setTrait(Style::kEdges, edges);
        view->setVisualStyle(style);
        draw();
        EXPECT_THAT(clicked(28, 25), ElementsAre(low, high)) << edges;
        EXPECT_THAT(clicked(31, 25), ElementsAre(high, low)) << edges;
        EXPECT_THAT(clicked(50, 70), ElementsAre(first, second)) << edges;
        EXPECT_THAT(clicked(50, 72), ElementsAre(second, first)) << edges;
        EXPECT_THAT(clicked(50, 85), ElementsAre(dots[0], dots[1])) << edges;
        EXPECT_THAT(clicked(52, 85), ElementsAre(dots[1], dots[0])) << edges;
        // The floor lies right under the cursor and the line two columns beside it, at 75. The
        // line still comes first: were the area to win wherever it is under the cursor, a line
        // drawn on it would be hard to click.
        EXPECT_THAT(clicked(73, 30), ElementsAre(onFloor, floor)) << edges; // within reach
        // Column 52 is beyond the box, which ends at x = 50, so both the box and the line hidden
        // beneath it are merely within reach. What is hidden must not come before what covers it.
        EXPECT_EQ(clicked(52, 15)[0], high) << edges;
        // The middle of this region, at x = 28, is over the low box, as in the first click above.
        // But the region is far larger than a click, and here the box nearer to the eye comes
        // first.
        EXPECT_THAT(entities(rectangle(kCrossing, 11, 11, 45, 35, true)), ElementsAre(high, low)) << edges;
    }
}

// The second box is 2 smaller on its four sides and spans z from 6 to 9, so it lies wholly within
// the slab, which spans 0 to 16. The view looks down at a slant, and the clicks climb from the
// slab's side across its upper rim to its top. At no step may the enclosed box come first, though
// its own rims run close behind the visible faces.
TEST_P(Pick, whatIsClickedComesBeforeWhatIsInIt) {
    const auto box = [&](double inner, double z, double height) {
        return add({},
                   [=](auto&, auto& geometry) {
                       geometry.box({10 + inner, 20 + inner, z}, {80 - 2 * inner, 0, 0}, {0, 40 - 2 * inner, 0},
                                    {0, 0, height});
                   })
            ->objectId();
    };
    const ZxDbObjectId slab = box(0, 0, 16);
    add({}, script::line({10, 90, 0}, {90, 90, 0}));
    box(2, 6, 3);
    view->setVisualStyle(Style(Style::kRendered));
    view->setView({50, -400, 400}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    draw();
    for (int y = 32; y < 62; y += 3) // from its side to its top
        EXPECT_EQ(entities(rectangle(kCrossing, 27, y - 3, 33, y + 3, true))[0], slab) << y;
}

// The polyline between the two straight lines numbers its segments itself. Those numbers must end
// with it: the line at y = 80 still has to answer 9, the marker set before the polyline, not the
// number of a segment. Changing the linetype there and back must not disturb the marker either.
TEST_P(Pick, partsAnswerTheirMarkers) {
    const ZxDbObjectId dashes = db.addLinetype(L"Dashes", {6, -3})->objectId();
    const auto polyline = [](auto&, auto& geometry) { // its segments have their own
        ZxDbPolyline wave;
        wave.vertices = {{{10, 50}, 0.3}, {{50, 50}}, {{90, 50}}};
        geometry.pline(wave);
    };
    const ZxDbObjectId entity =
        add({}, script::marker(7), script::line({10, 20, 0}, {90, 20, 0}), script::marker(9), script::linetype(dashes),
            polyline, script::linetype(db.continuousLinetype()), script::line({10, 80, 0}, {90, 80, 0}))
            ->objectId();
    draw();
    for (const auto& [y, marker] : {std::pair(20, 7), std::pair(80, 9)}) {
        const std::vector<Hit> hits = point(50, y);
        ASSERT_FALSE(hits.empty());
        EXPECT_EQ(hits[0].entity, entity);
        EXPECT_EQ(hits[0].marker, marker);
    }
}

// The markers count up from 100: segment 100 runs from x = 5 to 20, segment 101 from 20 to 80, and
// segment 102 climbs at x = 80. The boundary starts at x = 30, so nothing is left of 100 and its
// place is empty. Clipping and dashing break the polyline into many pieces, which must keep the
// number of the segment they come from.
TEST_P(Pick, dashedAndClippedLinesAnswerTheirSegments) {
    const ZxDbObjectId dashes = db.addLinetype(L"Dashes", {4, -3})->objectId();
    const auto clip = [](auto&, auto& geometry) {
        ZxGiClipBoundary boundary;
        for (const ZxGePoint2d& corner :
             {ZxGePoint2d(30, 0), ZxGePoint2d(99, 0), ZxGePoint2d(99, 99), ZxGePoint2d(30, 99)})
            boundary.points.append(corner);
        geometry.pushClipBoundary(&boundary);
    };
    add({}, clip, script::linetype(dashes), script::polyline({{5, 10, 0}, {20, 10, 0}, {80, 10, 0}, {80, 80, 0}}, 100),
        [](auto&, auto& geometry) { geometry.popClipBoundary(); });
    draw();
    const auto markers = [&](Mode mode, int x0, int y0, int x1, int y1) {
        std::vector<int64_t> found;
        for (const Hit& hit : rectangle(mode, x0, y0, x1, y1))
            found.push_back(hit.marker);
        return found;
    };
    EXPECT_THAT(markers(kCrossing, 2, 5, 25, 15), IsEmpty());
    EXPECT_THAT(markers(kCrossing, 40, 5, 60, 15), ElementsAre(101));
    EXPECT_THAT(markers(kCrossing, 75, 40, 85, 60), ElementsAre(102));
    // What is left of 101 runs from 30 to 80 and fits the window, while 102 climbs to 80, beyond
    // the upper side at 60. The single 101 also shows that a segment is told once, not once for
    // each of its dashes.
    EXPECT_THAT(markers(kWindow, 25, 5, 90, 60), ElementsAre(101));
}

// The vertices at 10, 40, 40 and 90 make three segments, the second without length. It draws
// nothing but uses up number 2, so the part from 40 to 90 has to answer 3. Code that drops doubled
// vertices before it counts would answer 2. Solid, dashed and running-on patterns are all tried.
TEST_P(Pick, segmentsBehindADoubledVertexKeepTheirNumbers) {
    const ZxDbObjectId dashes = db.addLinetype(L"Dashes", {6, -2})->objectId();
    double y = 10;
    for (const bool isDashed : {false, true})
        for (const bool runsOn : {false, true}) {
            add({}, isDashed ? script::linetype(dashes) : script::linetype({}), [=](auto&, auto& geometry) {
                ZxDbPolyline polyline;
                for (const double x : {10, 40, 40, 90})
                    polyline.vertices.push_back({{x, y}, 0, 0, 0});
                polyline.setPlinegen(runsOn);
                geometry.pline(polyline);
            });
            draw();
            for (const auto& [x, marker] : {std::pair(25, 1), std::pair(65, 3)}) {
                // The click is 11 columns wide, more than the gap of 2 in the pattern, so it meets
                // a dash wherever the pattern happens to start.
                const std::vector<Hit> hits = rectangle(kCrossing, x - 5, int(y) - 2, x + 5, int(y) + 2);
                ASSERT_FALSE(hits.empty()) << isDashed << runsOn;
                EXPECT_EQ(hits[0].marker, marker) << isDashed << runsOn;
            }
            // A row of its own for each of the four polylines, at y = 10, 30, 50 and 70, keeps the
            // earlier ones out of the click.
            y += 20;
        }
}

// The pattern mixes dashes, dots and a diamond symbol. Wherever the picture shows any of them in
// row 50, the click has to name the segment it stands on: 100 left of the vertex at x = 45, 101
// right of it.
TEST_P(Pick, dotsBetweenShapesAnswerTheirSegments) {
    auto* linetype = db.addLinetype(L"Diamonds", {6, -4, 0, -4});
    const std::vector<ZxGePoint2d> diamond{{-1, 0}, {0, 1}, {1, 0}, {0, -1}, {-1, 0}};
    linetype->addSymbol(0, db.byLayerLinetype(), {L"", 1, {diamond}, 0, 0});
    linetype->addDash(-4);
    add({}, script::linetype(linetype->objectId()),
        script::polyline({{5, 50.5, 0}, {45, 50.5, 0}, {95, 50.5, 0}}, 100));
    draw();
    int clicks = 0;
    for (int x = 7; x < 94; ++x) {
        // Near the vertex the click could touch pieces of both segments, so columns 42 to 48 are
        // left out.
        if (pixel(x, 50) == kBackground || std::abs(x - 45) < 4)
            continue;
        const std::vector<Hit> hits = rectangle(kCrossing, x - 1, 48, x + 1, 52, true);
        ASSERT_FALSE(hits.empty()) << x;
        EXPECT_EQ(hits[0].marker, x < 45 ? 100 : 101) << x;
        ++clicks;
    }
    // Guards against a loop that passes because it skipped nearly everything, as when the line
    // isn't drawn.
    EXPECT_GT(clicks, 30);
}

// The symbol is a stroke from 9 below the line to 9 above it. Since the loop visits the whole
// picture, lit pixels far from the line itself are clicked too, and they must answer with the
// marker of the segment that carries the tick.
TEST_P(Pick, symbolsOfLinetypesAreFoundWhereTheyShow) {
    auto* linetype = db.addLinetype(L"Ticks", {6});
    linetype->addSymbol(-6, db.byLayerLinetype(), {L"", 1, {{{0, -9}, {0, 9}}}});
    std::vector<ZxDbObjectId> lines;
    for (const double y : {20.5, 80.5})
        lines.push_back(
            add({}, script::linetype(linetype->objectId()), script::polyline({{5, y, 0}, {45, y, 0}, {95, y, 0}}, 100))
                ->objectId());
    draw();
    int beside = 0;
    for (int y = 1; y < kSize - 1; ++y)
        for (int x = 7; x < 94; ++x) {
            if (pixel(x, y) == kBackground || std::abs(x - 45) < 4)
                continue;
            const std::vector<Hit> hits = rectangle(kCrossing, x - 1, y - 1, x + 1, y + 1, true);
            ASSERT_FALSE(hits.empty()) << x << ' ' << y;
            EXPECT_EQ(hits[0].marker, x < 45 ? 100 : 101) << x << ' ' << y;
            // Counts lit pixels with a dark one to their left. The inside of a horizontal stroke
            // adds nothing, an upright tick adds about one for each row, so a high count shows
            // that the ticks were drawn and clicked.
            beside += pixel(x - 1, y) == kBackground;
        }
    EXPECT_GT(beside, 150) << "on the ticks";
    // Around the line at 20.5 the ticks span 11.5 to 29.5. Rows 5 to 35 hold them; rows 14 to 26
    // hold the line but cut its ticks, so the line isn't told.
    EXPECT_EQ(entities(rectangle(kWindow, 0, 5, kSize, 35)), std::vector{lines[0]}) << "with its ticks";
    EXPECT_EQ(entities(rectangle(kWindow, 0, 14, kSize, 26)), std::vector<ZxDbObjectId>{});
}

// The path in a request limits the pick to what lies below its last link. The block's line lands
// at y = 20 from x = 10 to 50, and the plain line at x = 20 crosses the same rectangle; being
// outside the path, it must stay unheard. The callback here replaces the fixture's, because the
// whole path matters and not just its last link.
TEST_P(Pick, pathsLeadIntoBlocksAndLimitPicks) {
    ZxDbBlockTableRecord* block = db.addBlock(L"Part");
    auto line = std::make_unique<Entity>();
    line->world = {script::line({0, 0, 0}, {40, 0, 0})};
    Entity* inner = db.addEntity(std::move(line), ZxDbObjectId(), block->objectId());
    Entity* insert = add({}, script::pushTransform(ZxGeMatrix3d::translation({10, 20, 0})), script::draw(block),
                         script::popTransform());
    add({}, script::line({20, 10, 0}, {20, 40, 0}));
    draw();

    using Paths = std::vector<std::vector<ZxDbObjectId>>;
    Paths found;
    ZxQorSelectionRequest request;
    request.mode = kCrossing;
    const int32_t rect[] = {5, kSize - 45, 60, kSize - 5};
    std::copy(std::begin(rect), std::end(rect), request.rect);
    request.context = &found;
    request.hit = [](void* context, ZxQorSelectionData* data, GsSelectionHit*) {
        std::vector<ZxDbObjectId> path;
        for (int i = 0; i < data->drawablePath().length(); ++i)
            path.push_back(data->drawablePath()[i].id);
        static_cast<Paths*>(context)->push_back(path);
        return false;
    };
    const auto pickBelow = [&](ZxGiDrawable* second) {
        ZxDbBlockTableRecord* space = nullptr;
        EXPECT_EQ(zxdbOpenObject(space, db.modelSpace(), ZxDbOpenMode::kForRead), Quor::ErrorStatus::eOk);
        // The request holds the address of this local array, so it is good for the one select()
        // below, and a later pick has to set the path anew. The space stays open until select()
        // returns because its link carries the pointer as well as the id.
        ZxArray<ZxGsDrawableLink> path;
        path.append({space->objectId(), space});
        path.append({{}, second});
        request.path = &path;
        found.clear();
        const bool done = GetQorInternalServicesInstance()->select(view, request);
        space->close();
        return done;
    };
    EXPECT_TRUE(pickBelow(insert));
    EXPECT_THAT(found,
                ElementsAre(ElementsAre(db.modelSpace(), insert->objectId(), block->objectId(), inner->objectId())));
    // A copy, because the next pickBelow() clears found.
    const std::vector<ZxDbObjectId> told = found.front();
    EXPECT_FALSE(pickBelow(inner)); // stands in the block, not in the space
    EXPECT_THAT(found, IsEmpty());
    // As a hit tells it, after everything has been closed.
    ZxArray<ZxGsDrawableLink> path;
    // These links carry ids without pointers and lead down to the innermost line. The pick has to
    // find the objects by their ids and answer with the very same path. found is still empty from
    // the failed pick, so it needs no clearing.
    for (ZxDbObjectId id : told)
        path.append({id});
    request.path = &path;
    EXPECT_TRUE(GetQorInternalServicesInstance()->select(view, request));
    EXPECT_THAT(found, ElementsAre(told));
}

// Every insert is put into the block made one step before and draws a new one, which makes a chain
// of 150 blocks with the line in the last. The insert must be added before around moves on, or it
// would stand in the block that it draws. The depth is a trial for anything that limits or
// recurses over nesting.
TEST_P(Pick, whatLiesDeepInBlocksIsFound) {
    constexpr int kDeep = 150;
    ZxDbObjectId around; // model space
    for (int level = 0; level < kDeep; ++level) {
        ZxDbBlockTableRecord* block = db.addBlock(L"Level");
        auto insert = std::make_unique<Entity>();
        insert->world = {script::draw(block)};
        db.addEntity(std::move(insert), ZxDbObjectId(), around);
        around = block->objectId();
    }
    auto line = std::make_unique<Entity>();
    line->world = {script::line({10, 20, 0}, {50, 20, 0})};
    db.addEntity(std::move(line), ZxDbObjectId(), around);
    draw();
    EXPECT_FALSE(PickFixture::rectangle(kCrossing, 28, 18, 32, 22, true).empty());
}

// Moved by (10, 20), the block's lines run from x = 10 to 30 and from 60 to 80. The window ends at
// 40, so the second line keeps the block from being held as long as it shows. Freezing its layer,
// or excluding the layer in this view alone, takes it out of the reckoning, and undoing the freeze
// brings it back.
TEST_P(Pick, windowsNeedNotHoldWhatIsHiddenInABlock) {
    ZxDbBlockTableRecord* block = db.addBlock(L"Part");
    ZxDbLayerTableRecord* notes = db.addLayer(L"Notes");
    for (double x : {0.0, 50.0}) {
        auto line = std::make_unique<Entity>();
        line->world = {script::line({x, 0, 0}, {x + 20, 0, 0})};
        db.addEntity(std::move(line), x > 0 ? notes->objectId() : ZxDbObjectId(), block->objectId());
    }
    add({}, script::pushTransform(ZxGeMatrix3d::translation({10, 20, 0})), script::draw(block), script::popTransform());
    const auto isInWindow = [&] {
        draw();
        return !PickFixture::rectangle(kWindow, 5, 10, 40, 30, true).empty();
    };
    EXPECT_FALSE(isInWindow());
    notes->setFrozen(true);
    EXPECT_TRUE(isInWindow());
    notes->setFrozen(false);
    EXPECT_FALSE(isInWindow());
    view->excludeLayer(notes->objectId());
    EXPECT_TRUE(isInWindow());
}

/// Cut away by the view or by a boundary, in the block itself or deeper.
TEST_P(Pick, windowsNeedNotHoldWhatIsCutOffABlock) {
    // The first face lies inside the window from 5 to 35. The other two stand outside at z = 40,
    // one in the block itself and one in a block within it, and either is enough to keep the
    // insert from being held. So both have to be gone before the window finds it.
    ZxDbBlockTableRecord *part = db.addBlock(L"Part"), *whole = db.addBlock(L"Whole");
    const auto put = [&](ZxDbBlockTableRecord* into, auto... steps) {
        auto entity = std::make_unique<Entity>();
        entity->world = {steps...};
        db.addEntity(std::move(entity), ZxDbObjectId(), into->objectId());
    };
    put(whole, face(10, 10, 30, 30));
    put(whole, face(60, 10, 80, 30, 40));
    put(whole, script::draw(part));
    put(part, face(60, 50, 80, 70, 40));
    bool isClipped = false;
    Entity* insert = add(
        {},
        [&](auto&, auto& geometry) {
            ZxGiClipBoundary boundary;
            // Two points are the opposite corners of a rectangle. With the right side at 40 the
            // faces that start at x = 60 are gone; with 99 the whole block is left.
            boundary.points.append({0, 0}), boundary.points.append({isClipped ? 40. : 99., 99});
            geometry.pushClipBoundary(&boundary);
        },
        script::draw(whole), [](auto&, auto& geometry) { geometry.popClipBoundary(); });
    const auto isInWindow = [&] {
        draw();
        return !PickFixture::rectangle(kWindow, 5, 5, 35, 35, true).empty();
    };
    EXPECT_FALSE(isInWindow());
    // Cuts off the faces at z = 40 and leaves the one at z = 0.
    view->setFrontClipDistance(20);
    view->setFrontClipOn(true);
    EXPECT_TRUE(isInWindow());
    view->setFrontClipOn(false);
    EXPECT_FALSE(isInWindow());
    isClipped = true;
    // The script reads isClipped by reference, and a changed flag doesn't tell the drawing
    // anything. Without this call the geometry made with the old boundary could stay in use.
    insert->changed();
    EXPECT_TRUE(isInWindow());
}

// The boundaries end at x = 10, 40 and 99, while the area and the clipped line run from 20 to 60.
// The first boundary leaves nothing, the second a part, the third everything, so two entities are
// expected from each of the last two. With the three unclipped lines that makes seven. The ids are
// those of the entities in the space, also where the area comes out of the block.
TEST_P(Pick, windowsAroundTheDrawingFindAllThatBoundariesLeave) {
    ZxDbBlockTableRecord* block = db.addBlock(L"Part");
    auto part = std::make_unique<Entity>();
    part->world = {DrawingFixture::rectangle(20, 20, 60, 40)};
    db.addEntity(std::move(part), {}, block->objectId());
    std::vector<ZxDbObjectId> seen;
    for (const double right : {10, 40, 99}) { // of each boundary
        const auto clip = [=](auto&, auto& geometry) {
            ZxGiClipBoundary boundary;
            boundary.points.append({0, 0}), boundary.points.append({right, 99});
            geometry.pushClipBoundary(&boundary);
        };
        const auto unclip = [](auto&, auto& geometry) { geometry.popClipBoundary(); };
        const Entity* const clipped[] = {add({}, clip, script::draw(block), unclip),
                                         add({}, clip, script::line({20, 70, 0}, {60, 70, 0}), unclip)};
        if (right > 20)
            for (const Entity* entity : clipped)
                seen.push_back(entity->objectId());
        seen.push_back(add({}, script::line({5, 50, 0}, {95, 50, 0}))->objectId());
    }
    draw();
    for (const Mode mode : {kWindow, kCrossing}) {
        // The hits are kept as they come, without entities(), so that an entity told twice would
        // fail as well.
        std::vector<ZxDbObjectId> hits;
        for (const Hit& hit : PickFixture::rectangle(mode, 0, 0, 99, 99, true))
            hits.push_back(hit.entity);
        EXPECT_THAT(hits, testing::UnorderedElementsAreArray(seen));
    }
}

/// A boundary cuts the upper one into triangles, of which a click touches several.
TEST_P(Pick, clippedAreasAreFoundWhereTheyCoverOthers) {
    // The picture is the judge: where it is red the lower area has to come first, where it is blue
    // the upper one. Places with another colour are skipped. The click covers 3 by 3 pixels and
    // may touch several triangles of the cut area as well as the lower one, and a neighbouring
    // triangle must not change which entity leads.
    const ZxDbObjectId lower = add({}, trueColor(kRed), DrawingFixture::rectangle(0, 30, 60, 70))->objectId();
    const ZxDbObjectId upper =
        add(
            {}, trueColor(kBlue),
            [](auto&, auto& geometry) {
                ZxGiClipBoundary boundary;
                for (const ZxGePoint2d& corner : {ZxGePoint2d(20, 10), ZxGePoint2d(85, 15), ZxGePoint2d(50, 90)})
                    boundary.points.append(corner);
                geometry.pushClipBoundary(&boundary);
            },
            DrawingFixture::rectangle(25, 20, 75, 80), [](auto&, auto& geometry) { geometry.popClipBoundary(); })
            ->objectId();
    draw();
    const std::vector<uint32_t> picture = frame();
    for (int y = 32; y < 70; y += 3)
        for (int x = 2; x < 60; x += 3) {
            // The frame counts rows from the top, the clicks from below, hence the turned row; the
            // mask drops the highest byte, which isn't part of the colour.
            const uint32_t seen = picture[size_t(kSize - 1 - y) * kSize + x] & 0xFFFFFF;
            if (const std::vector<Hit> hits = point(x, y, true); seen == kRed || seen == kBlue)
                EXPECT_EQ(hits.at(0).entity, seen == kRed ? lower : upper) << x << ", " << y;
        }
}

// Two equal faces, 30 apart in height, are seen from z = 200. Depth is scaled differently in
// perspective, and the order must come out the same in both projections.
TEST_P(Pick, nearestComesFirstAlsoInPerspective) {
    const ZxDbObjectId low = add({}, face(20, 20, 80, 80, 0))->objectId();
    const ZxDbObjectId high = add({}, face(20, 20, 80, 80, 30))->objectId();
    view->setVisualStyle(ZxGiVisualStyle(8));
    for (auto projection : {ZxGsView::kParallel, ZxGsView::kPerspective}) {
        view->setView({50, 50, 200}, {50, 50, 0}, {0, 1, 0}, 100, 100, projection);
        draw();
        EXPECT_THAT(entities(point(50, 50, true)), ElementsAre(high, low)) << projection;
    }
}

// The tube rises to z = 8 and the ball around its middle to z = 20. Both are under the click and
// both are told, the ball first. Its place has to be on the side facing the eye, near (50, 50),
// not somewhere on its outline.
TEST_P(Pick, solidsAreFoundWhereTheyAreNearest) {
    add({}, trueColor(kRed), [](auto&, auto& geometry) { geometry.cylinder({0, 50, 0}, {100, 0, 0}, 8); });
    Entity* sphere = add({}, trueColor(kRed), [](auto&, auto& geometry) { geometry.sphere({50, 50, 0}, 20); });
    view->setVisualStyle(ZxGiVisualStyle(ZxGiVisualStyle::kRendered));
    draw();
    const std::vector<Hit> hits = point(50, 50, true);
    ASSERT_EQ(entities(hits).size(), 2u);
    EXPECT_EQ(hits[0].entity, sphere->objectId());
    EXPECT_NEAR(hits[0].place.x, 50, 2);
    EXPECT_NEAR(hits[0].place.y, 50, 2);
}

// The geometry between push and pop is given in pixels of the view, so the camera must not move
// it. The ring with centre (70, 70) and radius 10 is clicked at its leftmost point, (60, 70). The
// three cameras differ in direction and target, so a pick that relied on places from an earlier
// view would miss.
TEST_P(Pick, whatStaysInItsPlaceOnTheScreenIsFoundAfterEveryCameraMove) {
    const auto pinned = [&](const auto& step) {
        return add({},
                   [=](auto& traits, auto& geometry) {
                       constexpr uint32_t toView = 2; // in pixels
                       geometry.pushPositionTransform(toView, {0, 0, 0});
                       step(traits, geometry);
                       geometry.popModelTransform();
                   })
            ->objectId();
    };
    const ZxDbObjectId line = pinned(script::line({20, 20, 0}, {40, 20, 0}));
    const ZxDbObjectId ring = pinned(script::circle({70, 70, 0}, 10));
    for (const ZxGeVector3d& from : {ZxGeVector3d(0, 0, 100), {-60, -80, 60}, {900, -300, 200}}) {
        const ZxGePoint3d target(from.x * 2, from.y, 0);
        view->setView(target + from, target, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
        draw();
        EXPECT_THAT(entities(point(30, 20)), ElementsAre(line)) << from.x;
        EXPECT_THAT(entities(point(60, 70)), ElementsAre(ring)) << from.x;
    }
}

// The eye stands 20 above a net that reaches 300 to every side, and it looks level. Much of the
// net is therefore beside or behind the eye, where dividing by depth without clipping would mirror
// points into the upper half of the picture. Below the middle a click finds the ground once, above
// it nothing. The far rim of the net shows a few pixels below the middle, so the click at y = 50
// is clear of it.
TEST_P(Pick, theGroundBesideAndBehindTheEyeIsNotUnderTheCursor) {
    add({}, [](auto&, auto& geometry) {
        constexpr int kPoints = 21;
        std::vector<ZxGePoint3d> net;
        for (int i = 0; i < kPoints * kPoints; ++i)
            net.push_back({i % kPoints * 30 - 300.0, i / kPoints * 30 - 300.0, i % 3 * 0.5});
        geometry.mesh(kPoints, kPoints, net.data(), nullptr, nullptr, nullptr, true);
    });
    view->setVisualStyle(ZxGiVisualStyle(8));
    view->setView({3, -4, 20}, {60, 70, 20}, {0, 0, 1}, 100, 100, ZxGsView::kPerspective);
    draw();
    for (int y = 5; y < 100; y += 15)
        for (int x = 5; x < 100; x += 15)
            EXPECT_EQ(point(x, y, true).size(), y < 50 ? 1u : 0u) << x << ' ' << y; // the sky begins in the middle
}

/// However flat the view is, and whatever else the drawing holds far away.
TEST_P(Pick, linesOnTheGroundAreSeenAndFoundBeforeIt) {
    // The red lines run through the very points of the net, along its rows 1, 4, 7, 10 and 13, so
    // ground and lines share their depth and neither is in front by measure. A view at 5 degrees
    // makes this harder, because depth then changes fast from one pixel to the next.
    constexpr int kPoints = 15;
    std::vector<ZxGePoint3d> net;
    for (int i = 0; i < kPoints * kPoints; ++i) {
        const double x = i % kPoints * 12 - 30, y = i / kPoints * 12 - 30;
        net.push_back({x, y, 0.3 * std::sin(x / 13) * std::cos(y / 11)});
    }
    Entity* const ground = add({}, [&](auto&, auto& geometry) {
        geometry.mesh(kPoints, kPoints, net.data(), nullptr, nullptr, nullptr, true);
    });
    std::vector<ZxDbObjectId> lines;
    for (int row = 1; row < kPoints; row += 3)
        lines.push_back(
            add({}, trueColor(kRed), script::polyline({net.begin() + row * kPoints, net.begin() + (row + 1) * kPoints}))
                ->objectId());
    std::vector<ZxGePoint3d> pipe; // below the ground
    // Follows the points of rows 2 to 12, lowered by 1. A leeway that lifts lines onto the ground
    // must stay small enough not to lift this one through it.
    for (int i = 2 * kPoints; i < (kPoints - 2) * kPoints; ++i)
        pipe.push_back(net[size_t(i)] - ZxGeVector3d(0, 0, 1));
    const ZxDbObjectId buried = add({}, trueColor(kGreen), script::polyline(pipe))->objectId();
    // Stretches the extents of the drawing to millions of units, which leaves less precision for
    // depth near the middle if the depth range follows the extents.
    add({}, face(-6e6, -6e6, -6e6 + 10, -6e6 + 10));
    const ZxGePoint3d middle(50, 50, 0);
    for (const double up : {5.0, 20.0})
        for (const auto projection : {ZxGsView::kParallel, ZxGsView::kPerspective}) {
            const double angle = up * std::numbers::pi / 180;
            // The eye is about 151 away along the ground, so a height of 150 * tan(angle) gives
            // very nearly the wanted angle above it.
            view->setView(middle + ZxGeVector3d(20, -150, 150 * std::tan(angle)), middle, {0, 0, 1}, 60, 60,
                          projection);
            const auto reds = [&] {
                draw();
                std::vector<int> places;
                const std::vector<uint32_t> picture = frame();
                for (size_t i = 0; i < picture.size(); ++i)
                    if ((picture[i] & 0xFFFFFF) == kRed)
                        places.push_back(int(i));
                return places;
            };
            const std::vector<int> seen = reds();
            db.erase(ground->objectId());
            // Without the ground nothing can cover the red lines, so that picture is the measure:
            // more than 49 of 50 of its red pixels have to show with the ground in place.
            EXPECT_GT(seen.size(), reds().size() * 49 / 50) << up << ' ' << projection;
            // Takes the erasing back, since the views that follow need the ground again.
            db.erase(ground->objectId(), false);
            int wrong = 0;
            for (size_t i = 0; i < seen.size(); i += 40) {
                // A place is an index into the frame, counted from the top: its remainder is the
                // column, and its quotient, turned round, the row from below.
                const std::vector<Hit> hits = point(seen[i] % kSize, kSize - 1 - seen[i] / kSize, true);
                wrong += hits.empty() || std::ranges::find(lines, hits[0].entity) == lines.end();
            }
            EXPECT_EQ(wrong, 0) << up << ' ' << projection;
            // Looks where the buried line would be if the ground were clear. Points near the
            // border of the picture are left out, and finding nothing is fine; naming the buried
            // line first is not.
            for (const ZxGePoint3d& below : pipe)
                if (const ZxGePoint3d at = view->worldToDeviceMatrix() * below;
                    at.x > 5 && at.x < kSize - 5 && at.y > 5 && at.y < kSize - 5)
                    if (const std::vector<Hit> hits = point(int(at.x), int(at.y), true); !hits.empty())
                        EXPECT_NE(hits[0].entity, buried) << up << ' ' << projection << ' ' << at.x << ' ' << at.y;
        }
}

// Three letters and a circle are many separate strokes of one entity. With singleHit the callback
// must be called once for the entity and not once for a stroke, hence the count of the raw hits
// besides the ids.
TEST_P(Pick, aSinglePickHearsOnceOfAnEntityWithManyPieces) {
    const ZxDbObjectId text = add({}, [](auto&, auto& geometry) {
                                  ZxGiTextStyle strokes;
                                  strokes.setTextSize(20);
                                  geometry.text({10, 40, 0}, {0, 0, 1}, {1, 0, 0}, L"EKX", -1, false, strokes);
                                  geometry.circle({50, 20, 0}, 10, {0, 0, 1});
                              })->objectId();
    draw();
    for (const Mode mode : {kWindow, kCrossing}) {
        const std::vector<Hit> hits = rectangle(mode, 1, 1, 98, 98, true);
        EXPECT_EQ(hits.size(), 1u) << mode;
        EXPECT_THAT(entities(hits), ElementsAre(text)) << mode;
    }
}

// Depth can't decide between things in one plane, so the order of adding does: what is drawn later
// covers what was drawn before. The blue line comes last although lines may go before the area
// they lie on, because here both areas were drawn over it.
TEST_P(Pick, whatIsSeenOnTopComesFirst) {
    // All in one plane.
    Entity* const blue = add({}, trueColor(kBlue), script::line({10, 50.5, 0}, {90, 50.5, 0}));
    Entity* const red = add({}, trueColor(kRed), DrawingFixture::rectangle(20, 20, 80, 80));
    Entity* const green = add({}, trueColor(kGreen), DrawingFixture::rectangle(30, 30, 90, 90));
    const auto onTop = [&] { return entities(point(70, 50, true)); };
    draw();
    EXPECT_EQ(pixel(70, 50), kGreen);
    EXPECT_THAT(onTop(), ElementsAre(green->objectId(), red->objectId(), blue->objectId()));
    // The marker comes after the geometry and changes nothing to be seen, but the entity has to be
    // made anew. It must return to its old place in the order and not land on top of green.
    change(red, [](Entity& entity) { entity.world.push_back(script::marker(3)); }); // keeps its place
    draw();
    EXPECT_EQ(pixel(70, 50), kGreen);
    EXPECT_THAT(onTop(), ElementsAre(green->objectId(), red->objectId(), blue->objectId()));
}

/// Any number of areas in one plane, some of them clear: the order of drawing decides, and a click names what is seen.
TEST_P(Pick, areasInOnePlaneCoverEachOtherFromEverySide) {
    // Holds what is needed to work out the right colour without the drawing code. holds() leaves
    // out the border itself.
    struct Area {
        double x, y, size, opacity;
        uint32_t color;
        ZxDbObjectId id;
        bool holds(double px, double py) const { return px > x && px < x + size && py > y && py < y + size; }
    };
    std::vector<Area> areas;
    // A fixed seed gives the same areas in each run. The braces below evaluate their members from
    // left to right, so x, y, size and colour also draw their numbers in a fixed order.
    std::mt19937 random(1);
    for (int i = 0; i < 60; ++i) {
        Area area{double(random() % 70), double(random() % 70),         10 + double(random() % 20),
                  i % 4 ? 1.0 : 0.5,     uint32_t(random() & 0xFFFFFF), {}};
        const auto clear = [area](ZxGiSubEntityTraits& traits, auto&) {
            traits.setTransparency(ZxCmTransparency(0x02000000 | uint32_t(std::lround(area.opacity * 255))));
        };
        area.id = add({}, trueColor(area.color), clear,
                      DrawingFixture::rectangle(area.x, area.y, area.x + area.size, area.y + area.size))
                      ->objectId();
        areas.push_back(area);
    }
    const ZxGePoint3d middle(50, 50, 0);
    for (const double tilt : {0.0, 0.1, 2.0, 40.0, 60.0})
        for (const auto projection : {ZxGsView::kParallel, ZxGsView::kPerspective}) {
            // A tilted plane appears shortened along y by the cosine. To stay about 2 pixels off
            // an edge, a step along y has to grow by the same factor: at 60 degrees it is 4 units.
            const double angle = tilt * std::numbers::pi / 180, edge = 2 / std::cos(angle);
            view->setView(middle + ZxGeVector3d(0, -std::sin(angle), std::cos(angle)) * 150, middle, {0, 1, 0}, kSize,
                          kSize, projection);
            draw();
            int looked = 0, wrong = 0, misnamed = 0;
            for (double y = 3; y < 97; y += 2.3)
                for (double x = 3; x < 97; x += 2.3) {
                    std::array<double, 3> color{};
                    const Area* top = nullptr;
                    bool isEdge = false;
                    for (const Area& area : areas) {
                        for (const double right : {-2.0, 0.0, 2.0})
                            for (const double up : {-edge, 0.0, edge})
                                isEdge = isEdge || area.holds(x, y) != area.holds(x + right, y + up);
                        if (!area.holds(x, y))
                            continue;
                        // The areas are visited in their order of drawing, so the last one that
                        // holds the place stays on top, even a half clear one.
                        top = &area;
                        for (size_t i = 0; i < 3; ++i)
                            color[i] += ((area.color >> (16 - 8 * i) & 255) - color[i]) * area.opacity;
                    }
                    const ZxGePoint3d at = view->worldToDeviceMatrix() * ZxGePoint3d(x, y, 0);
                    if (isEdge || !top || at.x < 2 || at.y < 2 || at.x > kSize - 3 || at.y > kSize - 3)
                        continue;
                    ++looked;
                    const uint32_t seen = pixel(int(at.x), int(at.y));
                    for (size_t i = 0; i < 3; ++i)
                        if (std::abs((seen >> (16 - 8 * i) & 255) - color[i]) > 6) {
                            ++wrong;
                            break;
                        }
                    const auto named = entities(point(int(at.x), int(at.y), true));
                    misnamed += named.empty() || named[0] != top->id;
                }
            // Without enough places examined, the zeros below would prove nothing.
            EXPECT_GT(looked, 20) << tilt;
            EXPECT_EQ(wrong, 0) << tilt << " degrees of " << looked;
            EXPECT_EQ(misnamed, 0) << tilt << " degrees of " << looked;
        }
}

/// Files round the corners of a wall and of what is painted on it, each for itself. What is exact lies where it says.
TEST_P(Pick, whatLiesOnATurnedWallShowsThoughCornersAreRounded) {
    // How far the painted parts stand behind the wall, and the step to which x and y are rounded.
    // In the wall's plane they have to show although rounding shifts the corners. At 0.1 behind,
    // well beyond the rounding, they are hidden, and so they are at 0.02 when the corners are
    // exact. A fixed leeway wide enough for every rounding would fail the last case.
    struct Case {
        double behind, rounded;
    };
    for (const int degrees : {10, 25, 50})
        for (const Case& c : {Case{0, 0.01}, Case{0.1, 0.01}, Case{0.02, 1e-9}}) {
            const double angle = degrees * std::numbers::pi / 180;
            // right runs along the wall and back points away from the eye, at a right angle to it.
            const ZxGeVector3d right(std::cos(angle), std::sin(angle), 0), back(-right.y, right.x, 0);
            const auto at = [=](double x, double z, double far = 0) {
                const ZxGePoint3d exact = ZxGePoint3d(3.21, 7.65, z) + right * x + back * far;
                // Rounding x and y to a step of 0.01 can move a corner by 0.005 in both, so wall
                // and window no longer share an exact plane once the wall is turned.
                return ZxGePoint3d(std::round(exact.x / c.rounded) * c.rounded,
                                   std::round(exact.y / c.rounded) * c.rounded, z);
            };
            const auto area = [&](double from, double to, double low, double high, double far) {
                return script::polygon({at(from, low, far), at(to, low, far), at(to, high, far), at(from, high, far)});
            };
            Entity* const wall = add({}, trueColor(kRed), script::fill(kFillAlways), area(0, 100, 0, 100, 0));
            Entity* const window = add({}, trueColor(kBlue), script::fill(kFillAlways), area(30, 70, 30, 70, c.behind));
            Entity* const post =
                add({}, trueColor(0xFFFF00), script::fill(kFillAlways), area(80, 81, 10, 90, c.behind));
            Entity* const sill = add({}, trueColor(kGreen), script::line(at(30, 40.5), at(70, 40.5)));
            view->setView(at(50, 50) - back * 200, at(50, 50), {0, 0, 1}, kSize, kSize, ZxGsView::kParallel);
            draw();
            const std::vector<uint32_t> picture = frame();
            const auto count = [&](uint32_t color) {
                return std::ranges::count_if(picture, [=](uint32_t c) { return (c & 0xFFFFFF) == color; });
            };
            // The window covers 40 by 40 pixels, less the one row that the sill takes, which makes
            // 39 * 40. The post is one unit wide and 80 high. The sill stands in the wall's own
            // plane in all cases and must show in all of them.
            EXPECT_NEAR(count(kBlue), c.behind > 0 ? 0 : 39 * 40, c.behind > 0 ? 0 : 90) << degrees;
            EXPECT_EQ(count(0xFFFF00), c.behind > 0 ? 0 : 80) << degrees;
            EXPECT_NEAR(count(kGreen), 40, 2) << degrees;
            EXPECT_EQ(entities(point(50, 50, true)).at(0), (c.behind > 0 ? wall : window)->objectId()) << degrees;
            // The next case has to start with an empty drawing.
            for (const Entity* entity : {wall, window, post, sill})
                db.erase(entity->objectId());
        }
}

// The style shows edges but no faces. The filled rectangle, the solid block glyph and the entity
// of class ZxDbSolid are flat areas that stay filled, each around one of the columns 20, 50 and
// 80. The plain face at the top left loses its inside, in the picture as well as for the pick, and
// answers at its edge alone.
TEST_P(Pick, areasAreFilledAndFoundWhereFacesAreHidden) {
    ZxGiVisualStyle edgesOnly(8);
    edgesOnly.setTrait(Style::kFaces, Style::kNoFaces);
    edgesOnly.setTrait(Style::kEdges, Style::kFacetEdges);
    view->setVisualStyle(edgesOnly);
    add({}, trueColor(kRed), DrawingFixture::rectangle(10, 10, 30, 30));
    add({}, trueColor(kRed), [](auto&, auto& geometry) {
        ZxGiTextStyle style;
        style.setFont(L"DejaVu Sans", true, false, 0, kPitchDefault, kFamilySwiss);
        style.setTextSize(40);
        geometry.text({36, 10, 0}, {0, 0, 1}, {1, 0, 0}, L"\u2588", -1, true, style);
    });
    auto flat = std::make_unique<ScriptedEntity<ZxDbSolid>>();
    flat->world = {trueColor(kRed), face(70, 10, 90, 30)};
    db.addEntity(std::move(flat));
    add({}, trueColor(kRed), face(10, 60, 30, 80));
    draw();
    // Builds its own request because rectangle() leaves no way to set flags; the rows are turned
    // as there, y + 1 giving kSize - 2 - y.
    const auto pick = [&](int x, int y) {
        ZxQorSelectionRequest request;
        const int32_t rect[] = {x - 1, kSize - 2 - y, x + 1, kSize - y};
        std::copy(std::begin(rect), std::end(rect), request.rect);
        request.flags[1] = 1;
        return !select(request, kCrossing).empty();
    };
    for (int x : {20, 50, 80}) {
        EXPECT_EQ(pixel(x, 20), kRed) << x;
        EXPECT_TRUE(pick(x, 20)) << x;
    }
    EXPECT_EQ(pixel(20, 70), kBackground);
    EXPECT_FALSE(pick(20, 70));
    EXPECT_TRUE(pick(10, 70)); // its edge
}

// Two quads side by side carry markers on their faces, 11 on the left and 12 on the right, and
// none are given for the edges. An edge must then answer with the marker of its face, whether
// faces are shown or not. The clicks are at the outer edges, x = 10 and x = 90, which belong to
// one face each.
TEST_P(Pick, edgesNameTheirFaces) {
    add({}, [](auto&, auto& geometry) {
        const ZxGePoint3d points[] = {{10, 10, 0}, {50, 10, 0}, {90, 10, 0}, {10, 50, 0}, {50, 50, 0}, {90, 50, 0}};
        const int64_t markers[] = {11, 12};
        ZxGiFaceData faces;
        faces.setSelectionMarkers(markers);
        geometry.mesh(2, 3, points, nullptr, &faces, nullptr, true);
    });
    for (bool showsFaces : {false, true}) {
        ZxGiVisualStyle style(8);
        style.setTrait(Style::kFaces, showsFaces ? Style::kMaterialFaces : Style::kNoFaces);
        style.setTrait(Style::kEdges, Style::kFacetEdges);
        view->setVisualStyle(style);
        draw();
        for (const auto& [x, marker] : {std::pair(10, 11), std::pair(90, 12)}) {
            const std::vector<Hit> hits = point(x, 30);
            EXPECT_FALSE(hits.empty());
            for (const Hit& hit : hits)
                EXPECT_EQ(hit.marker, marker) << x << showsFaces;
        }
    }
}

/// Of a block only what is on top is told: also at its rim that is an edge, or else a face.
TEST_P(Pick, edgesWithMarkersAreFoundInBlocks) {
    // A box of 60 by 40 by 9 with markers on both edges and faces. The clicks aim at edges, so an
    // edge's own marker has to come before the 1 to 6 of the faces that meet there.
    auto* const block = db.addBlock(L"Board");
    db.addEntity(
        [](ZxGiWorldDraw& draw) {
            const ZxGePoint3d points[] = {{0, 0, 0}, {60, 0, 0}, {60, 40, 0}, {0, 40, 0},
                                          {0, 0, 9}, {60, 0, 9}, {60, 40, 9}, {0, 40, 9}};
            const int32_t faces[] = {4, 3, 2, 1, 0, 4, 4, 5, 6, 7, 4, 0, 1, 5, 4,
                                     4, 1, 2, 6, 5, 4, 2, 3, 7, 6, 4, 3, 0, 4, 7};
            std::vector<int64_t> markers; // of an edge: its ends
            for (size_t face = 0; face < std::size(faces); face += 5)
                for (size_t i = 0; i < 4; ++i) {
                    // Sorting the ends gives an edge the same marker from both faces that share
                    // it: from 4 to 5 or from 5 to 4, it is 145.
                    const auto [a, b] = std::minmax(faces[face + 1 + i], faces[face + 1 + (i + 1) % 4]);
                    markers.push_back(100 + a * 10 + b);
                }
            const int64_t faceMarkers[] = {1, 2, 3, 4, 5, 6};
            ZxGiEdgeData edges;
            edges.setSelectionMarkers(markers.data());
            ZxGiFaceData data;
            data.setSelectionMarkers(faceMarkers);
            draw.geometry().shell(8, points, int32_t(std::size(faces)), faces, &edges, &data, nullptr, nullptr, false);
            return true;
        },
        {}, block->objectId());
    add({}, script::pushTransform(ZxGeMatrix3d::translation({20, 30, 0})), script::draw(block), script::popTransform());
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    view->setVisualStyle(style);
    view->setView({50, -50, 100}, {50, 50, 0}, {0, 0, 1}, kSize, kSize, ZxGsView::kParallel);
    draw();
    // The block stands at (20, 30), so (45, 30, 0) is on the edge from point 0 to point 1, marker
    // 101, and (45, 70, 9) on the one from 6 to 7, marker 167. worldToDeviceMatrix() tells where
    // these places appear in the slanted view.
    for (const auto& [place, marker] : {std::pair(ZxGePoint3d(45, 30, 0), 101),
                                        {{45, 30, 9}, 145},
                                        {{45, 70, 9}, 167},
                                        {{20, 45, 9}, 147},
                                        {{80, 45, 9}, 156}}) {
        const ZxGePoint3d seen = view->worldToDeviceMatrix() * place;
        const std::vector<Hit> hits = point(int(seen.x), int(seen.y), true);
        ASSERT_FALSE(hits.empty()) << marker;
        EXPECT_EQ(hits[0].marker, marker);
    }
}

// Four ways to disappear or return are tried in turn: the view excludes the layer, includes it
// again, the layer itself is switched off, and an entity is erased. The first two concern this
// view alone. At the end both lines are gone, for different reasons.
TEST_P(Pick, hiddenLayersAndErasedEntitiesAreNotFound) {
    auto* layer = db.addLayer(L"Layer");
    add(layer->objectId(), script::line({10, 20, 0}, {90, 20, 0}));
    const ZxDbObjectId erased = add({}, script::line({10, 80, 0}, {90, 80, 0}))->objectId();
    draw();
    EXPECT_EQ(point(50, 20).size(), 1u);
    const auto all = [&] { return entities(rectangle(kWindow, 1, 1, 99, 99, true)); };
    EXPECT_EQ(all().size(), 2u);
    view->excludeLayer(layer->objectId());
    model->invalidate(ZxGsModel::kHintLayers);
    draw();
    EXPECT_THAT(all(), ElementsAre(erased));
    view->includeLayer(layer->objectId());
    layer->setOff(true);
    db.erase(erased);
    draw();
    EXPECT_THAT(entities(point(50, 20)), IsEmpty());
    EXPECT_THAT(entities(point(50, 80)), IsEmpty());
}

// The layer that counts is the one in force when a piece is drawn, not the one the entity was
// added on. The first entity moves itself to the shown layer and is seen at 10; the second moves
// to the hidden one and vanishes at 30. The third changes layers between its lines, so 50 is
// hidden and 70 is seen.
TEST_P(Pick, whatLeavesAHiddenLayerIsShownAndFound) {
    const ZxDbObjectId hidden = db.addLayer(L"Hidden")->objectId(), shown = db.addLayer(L"Shown")->objectId();
    const auto line = [](double y) { return script::line({10, y, 0}, {90, y, 0}); };
    const auto moveTo = [](ZxDbObjectId layer) {
        return [layer](ZxGiDrawableTraits& traits) { static_cast<ZxGiSubEntityTraits&>(traits).setLayer(layer); };
    };
    add(hidden, trueColor(kRed), line(10.5))->attributes = {moveTo(shown)};
    add(shown, trueColor(kRed), line(30.5))->attributes = {moveTo(hidden)};
    add(shown, trueColor(kRed), script::layer(hidden), line(50.5), script::layer(shown), line(70.5));
    view->excludeLayer(hidden);
    // The first pass draws while the layer is hidden from the start. The second follows a picture
    // in which everything showed, so pieces kept from that picture must be hidden again.
    for (const bool drawnBefore : {false, true}) {
        draw();
        for (const int y : {10, 30, 50, 70}) {
            const bool isSeen = y == 10 || y == 70;
            EXPECT_EQ(pixel(40, y), isSeen ? kRed : kBackground) << y << drawnBefore;
            EXPECT_EQ(point(40, y).size(), size_t(isSeen)) << y << drawnBefore;
        }
        view->includeLayer(hidden);
        draw();
        EXPECT_EQ(pixel(40, 30), kRed);
        view->excludeLayer(hidden);
    }
}

// The faces overlap between 40 and 60, one at z = 30 and one at z = 0. The front clip at 10 takes
// the upper one away, and a click through the overlap then has to reach the lower one. Switching
// the clip off must bring the upper one back without any change to the entity.
TEST_P(Pick, whatTheViewCutsAwayIsNotFound) {
    const ZxDbObjectId high = add({}, face(20, 20, 60, 60, 30))->objectId();
    const ZxDbObjectId middle = add({}, face(40, 40, 80, 80, 0))->objectId();
    draw();
    EXPECT_THAT(entities(point(50, 50, true)), ElementsAre(high, middle));
    view->setFrontClipOn(true);
    view->setFrontClipDistance(10);
    draw();
    EXPECT_THAT(entities(point(50, 50, true)), ElementsAre(middle));
    EXPECT_THAT(entities(rectangle(kCrossing, 1, 1, 99, 99, true)), ElementsAre(middle));
    view->setFrontClipOn(false);
    draw();
    EXPECT_THAT(entities(rectangle(kWindow, 1, 1, 99, 99, true)), UnorderedElementsAre(high, middle));
}

// The diamond holds the places whose distances from 50 in x and y add up to 40 or less. At y = 40
// it ends at x = 80, so the second line, 50 to 95, is cut there: found at 60, not at 93. The third
// line is wholly outside. Unlike a clip boundary in the drawing, this region keeps a cut line from
// being held by a window, even one around the whole view.
TEST_P(Pick, whatAClipRegionHidesIsNotFound) {
    const ZxDbObjectId shown = add({}, script::line({40, 50, 0}, {60, 50, 0}))->objectId();
    const ZxDbObjectId part = add({}, script::line({50, 40, 0}, {95, 40, 0}))->objectId();
    const ZxDbObjectId hidden = add({}, script::line({5, 10, 0}, {20, 10, 0}))->objectId();
    draw();
    EXPECT_THAT(entities(rectangle(kWindow, 0, 0, 99, 99)), UnorderedElementsAre(shown, part, hidden));
    const ZxGsDCPoint diamond[] = {{50, 10}, {90, 50}, {50, 90}, {10, 50}};
    const uint32_t four = 4;
    view->setClipRegion(1, &four, diamond);
    draw();
    EXPECT_THAT(entities(rectangle(kCrossing, 0, 0, 99, 99)), UnorderedElementsAre(shown, part));
    EXPECT_THAT(entities(rectangle(kWindow, 0, 0, 99, 99)), ElementsAre(shown));
    EXPECT_THAT(entities(polygon(kCrossingPolygon, {1, 1, 99, 1, 99, 99, 1, 99})), UnorderedElementsAre(shown, part));
    EXPECT_THAT(entities(point(60, 40)), ElementsAre(part));
    EXPECT_THAT(entities(point(93, 40)), IsEmpty());
    EXPECT_THAT(entities(point(10, 10)), IsEmpty());
}

// The body has one triangle at z = 0 and another above it at z = 30, which the front clip at 10
// removes. What is left is enough for the window to hold the body, but it has to be held in full:
// a right side at 30 cuts the lower triangle, which reaches to 40. The separate face at z = 30 has
// nothing left and isn't told.
TEST_P(Pick, windowsHoldBodiesOfWhichTheViewCutsPartsAway) {
    const ZxDbObjectId cut =
        add({}, script::shell({{20, 20, 0}, {40, 20, 0}, {40, 40, 0}, {20, 20, 30}, {40, 20, 30}, {40, 40, 30}},
                              {3, 0, 1, 2, 3, 3, 4, 5}))
            ->objectId();
    add({}, face(60, 60, 80, 80, 30)); // wholly gone
    view->setFrontClipOn(true);
    view->setFrontClipDistance(10);
    draw();
    for (const bool nearestFirst : {false, true}) {
        EXPECT_THAT(entities(rectangle(kWindow, 1, 1, 99, 99, nearestFirst)), ElementsAre(cut));
        EXPECT_THAT(entities(rectangle(kWindow, 1, 1, 30, 99, nearestFirst)), IsEmpty());
    }
}

TEST_P(Pick, wideLinesAreFoundWhereTheyAreSeen) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    const auto wide = [](ZxGiSubEntityTraits& traits, auto&) { traits.setLineWeight(200); };
    const auto isSeen = [&](int x, int y) { return pixel(x, y) == kGreen; };
    // Compares picture and pick on a grid. Where the 5 by 5 pixels around a place are all green,
    // the line has to come first; where none is, it must not. Mixed places are on the border and
    // are skipped, as the click's own reach of 1 could go either way there.
    const auto check = [&](ZxDbObjectId line) {
        draw();
        int wrong = 0, seen = 0;
        for (int y = 10; y < 90; y += 4)
            for (int x = 10; x < 90; x += 4) {
                bool any = false, all = true;
                for (int i = -2; i <= 2; ++i)
                    for (int j = -2; j <= 2; ++j) {
                        any |= isSeen(x + i, y + j);
                        all &= isSeen(x + i, y + j);
                    }
                if (any != all)
                    continue; // on its border
                seen += all;
                const std::vector<Hit> hits = point(x, y, true);
                wrong += (!hits.empty() && hits.front().entity == line) != all;
            }
        EXPECT_GT(seen, 5);
        EXPECT_EQ(wrong, 0);
    };
    const ZxDbObjectId first = add({}, trueColor(kGreen), wide, script::line({30, 30, 0}, {70, 60, 0}))->objectId();
    check(first);
    // The second line is checked by the same colour, so the first has to be gone.
    db.erase(first);

    // On a body that hides half of the width if one goes by the line's plane.
    add({}, trueColor(kBlue), [](auto&, auto& geometry) {
        geometry.box({20, 20, 0}, {60, 0, 0}, {0, 60, 0}, {0, 0, 40});
    });
    // Shows the two sides of the box, y = 20 and x = 80, along which the next line runs.
    view->setView({160, -150, 50}, {50, 50, 20}, {0, 0, 1}, 100, 100, ZxGsView::kParallel);
    check(add({}, trueColor(kGreen), wide, script::polyline({{20, 20, 25}, {80, 20, 25}, {80, 80, 25}}))->objectId());
}

// The boundary must cut the line at its full width, not just along its middle. The first line, at
// y = 38, has its middle inside a boundary that ends at 40. The second, at y = 72, is outside
// where the boundary ends at 70, yet its lower half reaches in and has to be found there.
TEST_P(Pick, heavyLinesAreFoundWhereBoundariesLeaveThem) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    const auto heavy = [&](std::vector<ZxGePoint2d> corners, std::vector<ZxGePoint3d> line) {
        ZxGiClipBoundary boundary;
        for (const ZxGePoint2d& corner : corners)
            boundary.points.append(corner);
        Entity* const made = add(
            {}, [=](auto&, auto& geometry) { geometry.pushClipBoundary(&boundary); }, script::polyline(line),
            [](auto&, auto& geometry) { geometry.popClipBoundary(); });
        made->setLineWeight(211);
        return made->objectId();
    };
    // One just inside, and one just outside a concave boundary.
    const ZxDbObjectId inside = heavy({{10, 10}, {90, 40}}, {{5, 38, 0}, {95, 38, 0}});
    const ZxDbObjectId outside =
        heavy({{10, 60}, {90, 60}, {90, 90}, {70, 90}, {70, 70}, {10, 70}}, {{5, 72, 0}, {95, 72, 0}});
    draw();
    for (const int x : {30, 50, 80}) {
        EXPECT_EQ(entities(rectangle(kCrossing, x, 36, x, 38)), std::vector{inside});
        EXPECT_TRUE(rectangle(kCrossing, x, 41, x, 42).empty()) << x << ": cut off";
        EXPECT_EQ(entities(rectangle(kCrossing, x, 68, x, 69)), std::vector{outside});
        // Right of x = 70 the boundary rises to 90 and takes in the line itself, so column 80
        // finds it in rows 71 to 73 while columns 30 and 50 don't.
        EXPECT_EQ(rectangle(kCrossing, x, 71, x, 73).empty(), x < 70) << x;
    }
    EXPECT_TRUE(rectangle(kCrossing, 4, 36, 8, 74).empty());
    // Both lines run from 5 to 95, beyond this window, but their boundaries leave 10 to 90 of
    // them, which fits.
    EXPECT_EQ(entities(rectangle(kWindow, 8, 8, 92, 92)).size(), 2) << "all that is seen of them";
}

// One line has no end, the other a start at (50, 60) and no end, and they lie at z = -500 and 300,
// far from the plane the view looks at. Moving the view by 70000 must still find the first, so it
// can't stand for a long but limited line. The click at y = 45 is below the start of the ray and
// finds nothing. A window can't hold either, since they go on beyond any side.
TEST_P(Pick, endlessLinesAreFoundAtAnyElevation) {
    const ZxDbObjectId low = add({}, [](auto&, auto& geometry) {
                                 geometry.xline({20, 30, -500}, {21, 30, -500});
                             })->objectId();
    const ZxDbObjectId high = add({}, [](auto&, auto& geometry) {
                                  geometry.ray({50, 60, 300}, {50, 61, 300});
                              })->objectId();
    for (double x : {0.0, 70000.0}) {
        lookAt({x, 0, 0});
        draw();
        EXPECT_THAT(entities(point(80, 30)), ElementsAre(low));
    }
    lookAt({0, 0, 0});
    draw();
    EXPECT_THAT(entities(point(50, 90)), ElementsAre(high));
    EXPECT_THAT(entities(point(50, 45)), IsEmpty());
    EXPECT_THAT(entities(rectangle(kWindow, 1, 1, 99, 99)), IsEmpty());
    EXPECT_THAT(entities(rectangle(kCrossing, 40, 20, 60, 80)), UnorderedElementsAre(low, high));
    // A window around all that has an end doesn't hold them either.
    const ZxDbObjectId inside = add({}, script::line({70, 70, 0}, {80, 80, 0}))->objectId();
    draw();
    for (bool nearestFirst : {false, true})
        EXPECT_THAT(entities(rectangle(kWindow, 65, 65, 85, 85, nearestFirst)), ElementsAre(inside));
}

// The view is 200 wide and starts 50 left of the window, so a place in the view is 50 further left
// in the window: the red area from 110 to 130 shows at 60 to 80. Pixels are read in window
// columns, picks are given in columns of the view, which is why 120 finds the line and 70, its
// column in the window, doesn't.
TEST_P(Pick, viewsLargerThanTheWindowShowAndFindTheirPart) {
    add({}, trueColor(kRed), DrawingFixture::rectangle(110, 40, 130, 60));
    const ZxDbObjectId shown = add({}, script::line({120, 20, 0}, {120, 80, 0}))->objectId();
    add({}, trueColor(kGreen), DrawingFixture::rectangle(165, 40, 175, 60));
    view->setViewport({-50, 0, 149, 99});
    for (auto projection : {ZxGsView::kPerspective, ZxGsView::kParallel}) {
        view->setView({100, 50, 300}, {100, 50, 0}, {0, 1, 0}, 200, 100, projection);
        draw();
        EXPECT_EQ(pixel(62, 50), kRed);
        EXPECT_EQ(pixel(78, 50), kRed);
        EXPECT_EQ(pixel(58, 50), kBackground);
        EXPECT_EQ(pixel(82, 50), kBackground);
        EXPECT_THAT(entities(point(120, 75)), ElementsAre(shown)); // counted from the view's corner
        EXPECT_THAT(entities(point(70, 75)), IsEmpty());
        for (bool nearestFirst : {false, true})
            for (const Hit& hit : point(120, 75, nearestFirst)) {
                EXPECT_NEAR(hit.place.x, 120, 1);
                EXPECT_NEAR(hit.place.y, 75, 2);
            }
    }
    // The window grows, the view stays.
    window.resize(2 * kSize, kSize);
    device->onSize(2 * kSize, kSize);
    view->setViewport({-50, 0, 149, 99});
    draw();
    EXPECT_EQ(pixel(70, 50), kRed);
    EXPECT_EQ(pixel(120, 50), kGreen);
    EXPECT_THAT(entities(point(120, 75)), ElementsAre(shown));
}

// Runs the suite with false as inPlace and with true as threaded, so that a failure names the mode
// in which it happened.
INSTANTIATE_TEST_SUITE_P(Threading, Pick, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });
