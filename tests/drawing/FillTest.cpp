/*
 * Draws hatch patterns, gradients and plain fills into a view and holds the frame against geometry
 * that the test works out itself. A test builds a fill, wraps it with a boundary into a step that
 * an entity replays when it is drawn, then reads pixels or picks at places whose answer is known.
 * One shape serves both sides: it sends its curves to the geometry and also tells how deep inside
 * the area a pixel lies, so the two halves must change together. Where fill, boundary and camera
 * take the same scale, expectations stay in pixels wherever the view looks.
 */
#include "drawing/PickFixture.h"
#include "host/ZxGeCircArc2d.h"
#include "host/ZxGeSplineEnt2d.h"
#include "host/ZxGiGradientFill.h"
#include "host/ZxGiHatchPattern.h"

#include <cmath>
#include <memory>
#include <numbers>

namespace {

constexpr double kDegree = std::numbers::pi / 180;

// One family of parallel lines. The angle is in degrees, the rest are lengths: a positive dash is
// drawn, a negative one is a gap, zero is a dot, and no dashes at all means unbroken lines.
struct Family {
    double angle, baseX, baseY, offsetX, offsetY;
    std::vector<double> dashes;
};

class Fills : public PickFixture {
protected:
    using Fill = std::shared_ptr<ZxGiFill>;

    // Scales every length but not the angle, so a pattern keeps its size in pixels when shape and
    // camera use the same scale. With a scale of 0.05 an offset of 2 becomes 0.1 units, which is
    // again two pixels.
    static Fill pattern(const std::vector<Family>& families, double scale = 1) {
        auto fill = std::make_shared<ZxGiHatchPattern>();
        ZxArray<ZxGiHatchPatternDefinition> lines;
        for (const Family& f : families) {
            ZxArray<double> dashes;
            for (double dash : f.dashes)
                dashes.append(dash * scale);
            lines.append(ZxGiHatchPatternDefinition(f.angle * kDegree, f.baseX * scale, f.baseY * scale,
                                                    f.offsetX * scale, f.offsetY * scale, dashes));
        }
        fill->setPatternLines(lines);
        return fill;
    }
    static Fill gradient() {
        auto fill = std::make_shared<ZxGiGradientFill>();
        ZxArray<ZxCmColor> colors;
        colors.append(ZxCmColor(255, 0, 0));
        colors.append(ZxCmColor(0, 0, 255));
        fill->setGradient(0, 0.5, 0, colors);
        return fill;
    }
    // The step holds the shared pointer by value, because setFill() gets a bare pointer and the
    // entity replays the step long after the caller's own copy is gone. The fill is taken off at
    // the end so that later steps of the same entity aren't filled too.
    static auto filled(Fill fill, std::function<void(ZxGiSubEntityTraits&, ZxGiWorldGeometry&)> boundary) {
        return [=](ZxGiSubEntityTraits& traits, ZxGiWorldGeometry& geometry) {
            traits.setFill(fill.get());
            boundary(traits, geometry);
            traits.setFill(nullptr);
        };
    }
    // Passes one closed boundary to edge(). The curves stay the caller's and only their addresses
    // are handed on, so they must live until the call returns.
    static void loop(ZxGiWorldGeometry& geometry, std::initializer_list<ZxGeCurve2d*> curves) {
        ZxArray<ZxGeCurve2d*> loop;
        for (ZxGeCurve2d* curve : curves)
            loop.append(curve);
        geometry.edge(loop);
    }

    /// A square with a bulge, in it an island with another area inside, an ellipse, and a cut-out that reaches outside.
    /// The corner lies anywhere; a unit is a pixel times the scale.
    struct Shape {
        ZxGePoint2d corner{0, 0};
        double scale = 1;

        void operator()(ZxGiSubEntityTraits& traits, ZxGiWorldGeometry& geometry) const {
            const auto at = [&](double x, double y) { return ZxGePoint2d(corner.x + x * scale, corner.y + y * scale); };
            // The left side runs upwards although the loop arrives at its upper end: top stops at
            // (10, 90) and left starts at (10, 10). A fill therefore has to join curves whose
            // directions disagree.
            ZxGeLineSeg2d bottom(at(10, 10), at(80, 10)), top(at(80, 90), at(10, 90)), left(at(10, 10), at(10, 90));
            // The half circle from (80, 10) over (120, 50) to (80, 90) stands in for the square's
            // right side.
            ZxGeCircArc2d bulge(at(80, 50), 40 * scale, -90 * kDegree, 90 * kDegree);
            ZxGeCircArc2d island(at(35, 60), 20 * scale), inner(at(35, 60), 10 * scale), cutOut(at(60, 10), 15 * scale);
            ZxGeEllipArc2d ellipse(at(75, 60), {0, 1}, {-1, 0}, 20 * scale, 10 * scale);
            loop(geometry, {&bottom, &bulge, &top, &left});
            loop(geometry, {&island});
            loop(geometry, {&inner});
            loop(geometry, {&ellipse});
            // The lower half of the cut-out lies below the square, where counting crossings alone
            // would fill it. The flags set this loop apart from the others; depth() expects its
            // whole disc to stay empty.
            traits.setDrawFlags(0x100);
            loop(geometry, {&cutOut});
            traits.setDrawFlags(0x200);
        }
        /// How far inside the area a pixel lies; negative outside.
        static double depth(double x, double y) {
            // Distance to a circle's edge, positive inside it and negative outside.
            const auto disc = [&](double cx, double cy, double radius) { return radius - std::hypot(x - cx, y - cy); };
            // The half disc and the three straight sides meet at x = 80 without an edge between
            // them. At (80, 50) the sides give min(70, 40, 40) = 40, and the disc gives its
            // radius, 40, as well.
            const double outer = x > 80 ? disc(80, 50, 40) : std::min({x - 10, y - 10, 90 - y});
            // Exact across the narrow axis only. Two units above the top, at (75, 82), it gives (1
            // - 1.1) * 10 = -1 and not -2, so along the tall axis the tolerances of the tests are
            // wider than they look.
            const double oval = (1 - std::hypot((x - 75) / 10, (y - 60) / 20)) * 10;
            // Filled inside the inner circle or beyond the island. At the centre this is max(10,
            // -20) = 10; at (50, 60), between the circles, both terms are -5.
            const double ring = std::max(disc(35, 60, 10), -disc(35, 60, 20));
            return std::min({outer, ring, -oval, -disc(60, 10, 15)});
        }
    };

    // Looks straight down with the corner at the lower left of the picture and a pixel as wide as
    // the scale. The projection is parallel, so the camera's height of 100 has no influence on
    // sizes.
    void lookAtScaled(const ZxGePoint2d& corner, double scale) {
        const ZxGePoint3d middle(corner.x + kSize / 2 * scale, corner.y + kSize / 2 * scale, 0);
        view->setView(middle + ZxGeVector3d(0, 0, 100), middle, ZxGeVector3d(0, 1, 0), kSize * scale, kSize * scale,
                      ZxGsView::kParallel);
    }
    // The top byte is masked off, since kBackground holds the colour alone.
    int lit(const std::vector<uint32_t>& picture) const {
        return int(std::ranges::count_if(picture, [](uint32_t p) { return (p & 0xFFFFFF) != kBackground; }));
    }
};

} // namespace

// Checks both directions for each fill: nothing may be painted clearly outside the area, and
// enough must be painted inside it.
TEST_P(Fills, keepWithinTheirArea) {
    const struct {
        const char* name;
        std::vector<Family> families;
        double least; ///< share of the area that is drawn
    } patterns[] = {
        {"lines", {{45, 0, 0, -2, 2, {}}}, 0.2},
        {"net", {{45, 0, 0, -2, 2, {}}, {135, 0, 0, -2, -2, {}}}, 0.3},
        {"bricks", {{0, 0, 0, 0, 4, {}}, {90, 0, 0, 4, 4, {4, -4}}, {90, 4, 0, 4, 4, {-4, 4}}}, 0.25},
        {"dots", {{0, 0.5, 0.5, 2, 4, {0, -4}}}, 0.04},
        {"dashes and dots", {{30, 0, 0, 1, 3, {5, -1.5, 0, -1.5}}}, 0.1},
        {"more than can be counted", {{0, 0, 0, 0, 0.00002, {}}}, 0.95},
    };
    // At 5e6 single precision moves in steps of 0.5, which is ten pixels at a scale of 0.05. A
    // fill whose coordinates lose their distance from the corner on the way would fail here.
    for (const auto& [corner, scale] : {std::pair(ZxGePoint2d(0, 0), 1.0), {ZxGePoint2d(5e6, 5e6), 0.05}}) {
        lookAtScaled(corner, scale);
        const auto check = [&, corner = corner, scale = scale](const char* name, const Fill& fill, double least) {
            SCOPED_TRACE(testing::Message() << name << " at " << corner.x);
            Entity* entity = add({}, trueColor(kRed), filled(fill, Shape{corner, scale}));
            draw();
            const std::vector<uint32_t> picture = frame();
            int inside = 0, drawn = 0;
            for (int y = 0; y < kSize; ++y)
                for (int x = 0; x < kSize; ++x) {
                    // Rows in the picture run from the top down while y runs up, so y = 0 is the
                    // last row.
                    const bool isLit = (picture[size_t(kSize - 1 - y) * kSize + x] & 0xFFFFFF) != kBackground;
                    const double depth = Shape::depth(x + 0.5, y + 0.5);
                    // A lit pixel may lie a little over one pixel outside, as lines have a width
                    // and edges are rounded to pixels.
                    EXPECT_TRUE(!isLit || depth > -1.3) << x << ' ' << y;
                    // Pixels within one pixel of an edge count neither as inside nor as drawn, so
                    // rounding can't shift the share.
                    inside += depth > 1;
                    drawn += depth > 1 && isLit;
                }
            // The comparison is strict, so a picture in which nothing lies inside fails as well.
            EXPECT_GT(drawn, least * inside);
            // The next fill must start on an empty picture, or it would be credited with these
            // pixels.
            db.erase(entity->objectId());
        };
        // The last pattern has 50,000 lines to a pixel, about four million over the height of 80.
        // It has to come out as a nearly solid area without each line being drawn.
        for (const auto& p : patterns)
            check(p.name, pattern(p.families, scale), p.least);
        // A fill without pattern or gradient must leave out less than one pixel in a thousand.
        check("one colour", std::make_shared<ZxGiFill>(), 0.999);
        check("gradient", gradient(), 0.999);
    }
}

/// A plane of copper: an area with thousands of round holes, of which those that show are as round as they can be.
TEST_P(Fills, areRoundFromNear) {
    // The holes lie right of x = 200, while the shape ends at 120, so depth() needn't know them.
    // They are 0.5 wide and one unit apart, in rows of 60.
    const auto withHoles = [](ZxGiSubEntityTraits& traits, ZxGiWorldGeometry& geometry) {
        Shape()(traits, geometry);
        for (int hole = 0; hole < 1000; ++hole) {
            ZxGeCircArc2d round({200.5 + hole % 60, 0.5 + hole / 60}, 0.25);
            loop(geometry, {&round});
        }
    };
    const auto colorAt = [](const std::vector<uint32_t>& picture, int x, int y) {
        return picture[size_t(kSize - 1 - y) * kSize + size_t(x)] & 0xFFFFFF;
    };
    for (const Fill& fill : {std::make_shared<ZxGiFill>(), gradient()}) {
        Entity* area = add({}, trueColor(kRed), filled(fill, withHoles));
        draw();
        const std::vector<uint32_t> whole = frame();
        // At a scale of 0.00002 the island's radius of 20 is a million pixels, so chords that did
        // for the whole picture would show as straight lines far off the curve. Each of the four
        // places lies on a circle: (47, 76) is 12 across and 16 up from the island's centre, which
        // makes 20.
        for (const double scale : {0.00002, 0.02})
            for (const ZxGePoint2d& edge :
                 {ZxGePoint2d(25, 60), {35, 80}, {35 + 20 * 0.6, 60 + 20 * 0.8}, {60 - 9, 10 + 12}}) {
                const ZxGePoint2d corner(edge.x - scale * kSize / 2, edge.y - scale * kSize / 2);
                lookAtScaled(corner, scale);
                draw();
                const std::vector<uint32_t> near = frame();
                int inside = 0;
                for (int y = 5; y < kSize; y += 10)
                    for (int x = 5; x < kSize; x += 10) {
                        const double depth = Shape::depth(corner.x + (x + 0.5) * scale, corner.y + (y + 0.5) * scale);
                        // The shape is at scale 1 here, so depth is in units and three pixels are
                        // 3 * scale. Closer to the edge than that, either answer is accepted.
                        if (std::abs(depth) < 3 * scale)
                            continue;
                        EXPECT_EQ(colorAt(near, x, y) != kBackground, depth > 0)
                            << edge.x << ' ' << edge.y << " at " << scale << ": " << x << ' ' << y;
                        // Picks have to follow the true curve as closely as the picture does.
                        if (x == y)
                            EXPECT_EQ(point(x, y).empty(), depth < 0);
                        inside += depth > 0;
                    }
                // Proves that the edge really crosses the view. Without it, a camera that looked
                // at the wrong place could satisfy the checks above.
                EXPECT_TRUE(inside > 20 && inside < 80) << "an edge in the middle";
            }
        // What was refined for the near views must not change the picture when the camera returns.
        lookAt({0, 0, 0});
        draw();
        EXPECT_EQ(frame(), whole);
        db.erase(area->objectId());
    }
}

TEST_P(Fills, patternsThatMakeNoSenseDrawNothingAtOnce) {
    // In order: no lines; lines that don't move on; lines that move only along themselves; a
    // single tiny gap; close lines with gaps only; dots at no distance; then NaN or infinity as
    // angle, base and dash. A loop that steps by such a length might never end.
    const std::vector<std::vector<Family>> patterns = {
        {},
        {{0, 0, 0, 0, 0, {}}},
        {{0, 0, 0, 5, 0, {}}},
        {{0, 0, 0, 0, 5, {-1e-9}}},
        {{0, 0, 0, 0, 1e-4, {-1, -2}}},
        {{0, 0, 0, 0, 5, {0, 0}}},
        {{std::nan(""), 0, 0, 0, 5, {}}},
        {{0, HUGE_VAL, 0, 0, 5, {}}},
        {{0, 0, 0, 0, 5, {std::nan("")}}},
    };
    for (const auto& families : patterns)
        add({}, trueColor(kRed), filled(pattern(families), Shape()));
    // Going out and back again also covers pictures that are made after the first one.
    for (const double scale : {1, 20, 1}) {
        lookAtScaled({0, 0}, scale);
        draw();
        EXPECT_EQ(lit(frame()), 0) << scale;
    }
    // The base may be anywhere, and dashes of any size.
    add({}, trueColor(kRed), filled(pattern({{0, 1e12, -1e12, 0, 5, {}}}), Shape()));
    // The base is 2e11 line distances away from the shape, so the first line in view has to be
    // computed; stepping there from the base would take forever.
    draw();
    EXPECT_GT(lit(frame()), 500);
    add({}, trueColor(kRed), filled(pattern({{0, 0, 0, 0, 5, {1e-14, -1e-14}}}), Shape()));
    draw();
    // Nor do boundaries of damaged drawings hold up anything.
    add({}, filled(pattern({{0.7 / kDegree, 0, 0, -2, 3, {}}}), [](auto&, ZxGiWorldGeometry& geometry) {
            // The loop isn't closed: the second line ends at (80, 99), away from the arc, and the
            // arc's end angle amounts to an absurd number of turns.
            ZxGeLineSeg2d one({50, 70}, {70, 10}), two({70, 10}, {80, 99});
            ZxGeCircArc2d arc({68, 52}, 16, -2, 1e308);
            loop(geometry, {&one, &two, &arc});
        }));
    // Nothing is compared; the test passes if drawing comes back.
    draw();
}

// After each edit the picture is kept, everything is invalidated and drawn again, and both must
// match. A part that missed the edit shows as a difference.
TEST_P(Fills, lookAfterAnyEditAsInAFreshView) {
    auto* layer = db.addLayer(L"Walls", ZxCmEntityColor(0xC2000000 | kGreen));
    auto* block = db.addBlock(L"Room");
    auto content = std::make_unique<Entity>();
    const Fill net = pattern({{45, 0, 0, -4, 4, {}}, {0, 0, 0, 0, 10, {6, -2}}});
    content->world = {filled(net, Shape{{0, 0}, 0.4}), filled(gradient(), Shape{{40, 0}, 0.4})};
    auto* inner = db.addEntity(std::move(content), layer->objectId(), block->objectId());
    // Turns, stretches along the block's own x axis and then moves. A negative scaleX mirrors:
    // with no turn, a scaleX of -1 and x = 90, a point at 4 lands on 86.
    const auto insert = [&](double turn, double scaleX, double x, double y) {
        ZxGeMatrix3d matrix;
        const double c = std::cos(turn), s = std::sin(turn);
        matrix.entry[0][0] = c * scaleX, matrix.entry[0][1] = -s, matrix.entry[0][3] = x;
        matrix.entry[1][0] = s * scaleX, matrix.entry[1][1] = c, matrix.entry[1][3] = y;
        return std::vector<std::function<void(ZxGiSubEntityTraits&, ZxGiWorldGeometry&)>>{
            script::pushTransform(matrix), script::draw(block), script::popTransform()};
    };
    Entity* turned = add({}, trueColor(kRed));
    turned->world = insert(0.4, 1, 15, 5);
    Entity* mirrored = add({}, trueColor(kRed));
    mirrored->world = insert(0, -1, 90, 55);
    const auto expectFresh = [&](const char* what) {
        draw();
        const std::vector<uint32_t> edited = frame();
        // Two empty pictures would be equal too, so something has to show first.
        EXPECT_GT(lit(edited), 800) << what;
        model->invalidate(ZxGsModel::kHintAll);
        draw();
        EXPECT_EQ(frame(), edited) << what;
    };
    expectFresh("first");
    // Setting the value tells nobody; changed() is what announces it.
    layer->values.color = ZxCmEntityColor(0xC2000000 | kBlue);
    layer->changed();
    expectFresh("layer");
    change(mirrored, [&](Entity& e) { e.world = insert(0.2, -0.7, 80, 40); });
    expectFresh("insert");
    // The step goes in front so that it holds for both shapes. The entity sits in the block, so
    // both inserts have to follow.
    change(inner, [&](Entity& e) {
        e.world.insert(e.world.begin(), [](ZxGiSubEntityTraits& traits, auto&) {
            traits.setTransparency(ZxCmTransparency(0x02000080));
        });
    });
    expectFresh("transparency");
}

/// Walls and tracks in a whole plan: as wide as thin lines, and no wider.
TEST_P(Fills, thinnerThanAPixelStayWhole) {
    const auto outlined = [&](std::vector<ZxGePoint3d> corners) {
        return add({}, trueColor(kRed), script::fill(kFillAlways), script::polygon(std::move(corners)));
    };
    // A strip 0.1 high that climbs 20 over a length of 80. Hardly any pixel centre falls into it,
    // so plain filling would leave gaps.
    const Entity* const wall = outlined({{10, 10.1, 0}, {90, 30.1, 0}, {90, 30.2, 0}, {10, 10.2, 0}});
    // An L that is 0.2 wide, with its upright at x = 80.6 to 80.8.
    const Entity* const corner =
        outlined({{10, 50.6, 0}, {80.8, 50.6, 0}, {80.8, 90, 0}, {80.6, 90, 0}, {80.6, 50.8, 0}, {10, 50.8, 0}});
    const Entity* const dot = add({}, trueColor(kRed), script::fill(kFillAlways), script::circle({20, 80, 0}, 0.1));
    // See-through, so a pixel painted twice would stand out by its colour.
    outlined({{20, 40.1, 0}, {80, 40.1, 0}, {80, 40.2, 0}, {20, 40.2, 0}})
        ->setTransparency(ZxCmTransparency(0x02000080));
    add({}, trueColor(kGreen), DrawingFixture::rectangle(60, 0, 70, 60)); // drawn later
    std::vector<ZxGePoint3d> corners; // of what is painted on a road that goes over a crest
    std::vector<int32_t> faces;
    for (int i = 0; i < 12; ++i) {
        // Each piece gets four corners of its own, row by row, and shares none with its neighbour.
        for (const double y : {95.1, 95.2})
            for (const int x : {20 + 5 * i, 25 + 5 * i})
                corners.push_back({double(x), y, std::sin(x / 20.)});
        // A face starts with its corner count. The last two are swapped because the corners were
        // stored in rows; in stored order the outline would cross itself.
        faces.insert(faces.end(), {4, 4 * i, 4 * i + 1, 4 * i + 3, 4 * i + 2});
    }
    add({}, trueColor(kRed), script::shell(corners, faces));
    draw();
    const std::vector<uint32_t> seen = frame();
    const auto at = [&](int x, int y) { return seen[size_t((kSize - 1 - y) * kSize + x)] & 0xFFFFFF; };
    // Counts what is neither background nor the green cover, with both ends of the ranges
    // included.
    const auto redIn = [&](int x0, int y0, int x1, int y1) {
        int count = 0;
        for (int y = y0; y <= y1; ++y)
            for (int x = x0; x <= x1; ++x)
                count += at(x, y) != kBackground && at(x, y) != kGreen;
        return count;
    };
    // The wall rises a quarter pixel per column, so it may touch two pixels in one column. Where
    // the green area lies on top, a widened strip must not push through.
    for (int x = 12; x < 80; ++x) {
        const bool isCovered = x >= 60 && x < 70;
        const int height = redIn(x, 5, x, 35);
        EXPECT_TRUE(isCovered ? height == 0 : height == 1 || height == 2) << x << ' ' << height;
        EXPECT_EQ(redIn(x, 45, x, 55), isCovered ? 0 : 1) << x;
    }
    for (int y = 52; y < 89; ++y)
        EXPECT_EQ(redIn(75, y, 85, y), 1) << y;
    // The dot's centre is the point where four pixels meet, hence up to four.
    EXPECT_GE(redIn(15, 75, 25, 85), 1);
    EXPECT_LE(redIn(15, 75, 25, 85), 4);
    for (int x = 22; x < 60; ++x)
        EXPECT_EQ(at(x, 40), at(30, 40)) << x << ": see-through ones cover each pixel once";
    for (int x = 22; x < 78; ++x)
        EXPECT_EQ(redIn(x, 92, x, 98), 1) << x;
    // At x = 50 the wall lies between 20.1 and 20.2, so the pick has to reach something thinner
    // than its pixel.
    EXPECT_EQ(entities(point(50, 20)), std::vector{wall->objectId()});
    EXPECT_EQ(entities(point(81, 70)), std::vector{corner->objectId()});
    EXPECT_EQ(entities(point(20, 80)), std::vector{dot->objectId()});
}

// Dots and lines are both 200 apart, so exactly one dot, at (50, 50), falls into the square. What
// is lit belongs to it.
TEST_P(Fills, haveDotsAsWideAsTheirLines) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    const auto heavy = [](ZxGiSubEntityTraits& traits, auto&) { traits.setLineWeight(100); };
    add({}, trueColor(kRed), heavy,
        filled(pattern({{0, 50, 50, 0, 200, {0, -200}}}), script::boundary({{10, 10}, {90, 10}, {90, 90}, {10, 90}})));
    draw();
    EXPECT_EQ(pixel(51, 51), kRed);
    EXPECT_GT(lit(frame()), 6);
}

// The only line in the square is at y = 50. Row 52 is reached by its weight alone, in the picture,
// in a pick and after the camera has come closer.
TEST_P(Fills, keepTheirLineWeightForPicksAndWhenTheyAreSeenFromNearAfterwards) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    const auto heavy = [](ZxGiSubEntityTraits& traits, auto&) { traits.setLineWeight(100); };
    Entity* hatch =
        add({}, trueColor(kRed), heavy,
            filled(pattern({{0, 0, 50, 0, 200, {}}}), script::boundary({{10, 10}, {90, 10}, {90, 90}, {10, 90}})));
    draw();
    EXPECT_EQ(pixel(50, 52), kRed);
    EXPECT_EQ(entities(rectangle(kCrossing, 50, 52, 50, 52, true)), std::vector{hatch->objectId()});
    view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, 25, 25, ZxGsView::kParallel);
    draw();
    EXPECT_EQ(pixel(50, 52), kRed);
}

// The lines lie at y = 5, 15, 25 and so on. (20, 25) is on one and (20, 30) between two; (22, 65)
// is on one too, but about 14 from the island's centre and so between its circles.
TEST_P(Fills, arePickedWhereTheyShow) {
    Entity* hatch = add({}, trueColor(kRed), script::marker(7), filled(pattern({{0, 0, 5, 0, 10, {}}}), Shape()));
    draw();
    EXPECT_EQ(entities(point(20, 25)), std::vector{hatch->objectId()});
    EXPECT_EQ(point(20, 25)[0].marker, 7);
    EXPECT_TRUE(point(20, 30).empty()) << "between the lines";
    EXPECT_TRUE(point(22, 65).empty()) << "island";
    change(hatch, [&](Entity& entity) {
        entity.world = {filled(pattern({{0, 0, 5, 0, 10, {}}}), script::boundary({{10, 10}, {90, 10}, {50, 90}}))};
    });
    // A window takes only what it holds completely. The triangle reaches x = 90, so a window that
    // ends at 70 must not find it.
    EXPECT_EQ(entities(rectangle(kWindow, 5, 5, 95, 95)), std::vector{hatch->objectId()});
    EXPECT_TRUE(rectangle(kWindow, 5, 5, 70, 95).empty());
    db.erase(hatch->objectId());
    for (const Fill& fill : {std::make_shared<ZxGiFill>(), gradient()}) {
        Entity* area = add({}, trueColor(kRed), filled(fill, Shape()));
        draw();
        EXPECT_EQ(entities(point(20, 30)), std::vector{area->objectId()});
        // The island is a ring: its middle belongs to the area again and is picked.
        EXPECT_EQ(entities(point(35, 60)), std::vector{area->objectId()}) << "inside the island";
        EXPECT_TRUE(point(22, 65).empty()) << "island";
        EXPECT_TRUE(point(60, 15).empty()) << "cut-out";
        db.erase(area->objectId());
    }
}

// Runs each test once with either value and names the runs.
INSTANTIATE_TEST_SUITE_P(Threading, Fills, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });
