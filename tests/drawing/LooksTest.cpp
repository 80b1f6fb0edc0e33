/*
 * Draws small scenes through a view and checks the resulting pixels: which colours appear, how
 * often and where. A test sets traits on a visual style, hands the style to the view, adds
 * scripted entities, calls draw() and then reads pixel(), frame() or count(). A trait that changes
 * later only counts once the style has been handed over again, so the tests repeat setVisualStyle
 * before the next draw(). Expected values are often measured first, in a reference picture of the
 * same scene, and then compared with a second one. The whole suite runs twice, once for each value
 * of its boolean parameter.
 */
#include "drawing/DrawingFixture.h"
#include "support/MaterialTools.h"

#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGeLineSeg2d.h"
#include "host/ZxGiClipBoundary.h"
#include "host/ZxGiEdgeData.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiGradientFill.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiVisualStyleTraits.h"

#include <numbers>
#include <set>

namespace {

// count() compares exact colours, so a shaded or blended pixel doesn't match. Tests of lit faces
// therefore use red() and blue() with thresholds, while tests of lines, letters and edges can
// count. The top byte is masked off before the comparison: 0xFF00FF00 and 0x0000FF00 both count as
// 0x00FF00.
struct Looks : DrawingFixture {
    static int red(uint32_t c) { return int(c >> 16 & 255); }
    static int blue(uint32_t c) { return int(c & 255); }
    int count(uint32_t color) const {
        const std::vector<uint32_t> picture = frame();
        return int(std::ranges::count_if(picture, [=](uint32_t c) { return (c & 0xFFFFFF) == color; }));
    }
};

} // namespace

// The sphere itself is green, so red and blue can come only from the stripes. Because count()
// takes exact colours, more than 300 pixels of each must stay unshaded even at the smooth lighting
// level.
TEST_P(Looks, stylesWithStripesShowThem) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kFaces, Style::kStripedFaces);
    style.setTrait(Style::kStripeDensity, 7.0);
    style.setTrait(Style::kStripeColor, ZxCmColor(255, 0, 0));
    style.setTrait(Style::kOtherStripeColor, ZxCmColor(0, 0, 255));
    const auto shown = [&] { return std::pair(count(kRed), count(kBlue)); };
    add({}, trueColor(kGreen), [](auto&, auto& geometry) { geometry.sphere({50, 50, 0}, 40); });
    for (const int level : {Style::kSmooth, Style::kUnlit}) {
        style.setTrait(Style::kFaceLighting, level);
        view->setVisualStyle(style);
        draw();
        EXPECT_GT(shown().first, 300) << level;
        EXPECT_GT(shown().second, 300) << level;
    }
}

TEST_P(Looks, plainWireframesAreStylesToo) {
    // The database takes ownership and the raw pointer stays in use for the id. The object has no
    // style of its own; it fills one into the traits whenever its attributes are asked for.
    auto* style = db.add(std::make_unique<ScriptedEntity<ZxDbObject>>(), ZxDbObjectId());
    style->attributes = {
        [](ZxGiDrawableTraits& traits) { static_cast<ZxGiVisualStyleTraits&>(traits).setStyle(ZxGiVisualStyle(2)); }};
    const auto plain = [id = style->objectId()](ZxGiSubEntityTraits& traits, auto&) { traits.setVisualStyle(id); };
    add({}, trueColor(kGreen), face(10, 10, 40, 40));
    add({}, trueColor(kGreen), plain, face(60, 10, 90, 40));
    ZxGiVisualStyle red(8);
    red.setTrait(Style::kFaceColors, Style::kOneColor);
    red.setTrait(Style::kFaceColor, ZxCmColor(255, 0, 0));
    // The view's style paints faces in one red. The first face has no style of its own and must
    // turn red, the second names a style by id and must stay green.
    view->setVisualStyle(red);
    draw();
    // The local style named red hides the helper of that name, so the call has to be qualified.
    EXPECT_GT(Looks::red(pixel(25, 25)), 200);
    EXPECT_EQ(pixel(75, 25), kGreen) << "the entity's own style";
    // Setting a style by id replaces the one that was set by value. Were the old one still in
    // force, the left face would stay red.
    view->setVisualStyleId(style->objectId());
    draw();
    EXPECT_EQ(pixel(25, 25), kGreen) << "the view's new style";
}

// The curves are drawn once before the style is set, so what was prepared for the first picture
// has to follow the change as well. The shapes are a circle, a full ellipse and a sector from 0 to
// 4 radians.
TEST_P(Looks, filledCurvesFollowTheStyle) {
    add({}, trueColor(kGreen), script::fill(kFillAlways), [](auto&, auto& geometry) {
        geometry.circle({25, 25, 0}, 15, {0, 0, 1});
        geometry.ellipticalArc({75, 25, 0}, {0, 0, 1}, 15, 10, 0, 2 * std::numbers::pi, 0, kArcSector);
        geometry.ellipticalArc({25, 75, 0}, {0, 0, 1}, 15, 10, 0, 4, 0, kArcSector);
    });
    draw();
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kFaceColors, Style::kOneColor);
    style.setTrait(Style::kFaceColor, ZxCmColor(255, 0, 0));
    view->setVisualStyle(style);
    draw();
    // The sector is probed three pixels above its centre, since the centre itself is the tip where
    // its straight sides meet. Straight up is 1.57 radians, which lies between 0 and 4, and 3 is
    // well inside the smaller radius of 10.
    for (const auto& [x, y] : {std::pair(25, 25), {75, 25}, {25, 78}}) {
        // Together with the next check this asks for pure red: at least 0xF0 in the red byte and
        // nothing in the green and blue bytes.
        EXPECT_GT(pixel(x, y), 0xF00000u) << x << ", " << y;
        EXPECT_EQ(pixel(x, y) & 0xFFFF, 0u) << x << ", " << y;
    }
}

TEST_P(Looks, tiltedDiscsLieAsBeforeAfterAStyleWithLight) {
    add({}, trueColor(kRed), rectangle(20, 20, 80, 80));
    // The normal has length 1 (0.36 + 0.64) and tilts the disc through the plane of the rectangle.
    // Its farthest point at y 70 lies at z -15, as 0.6 * 20 - 0.8 * 15 is 0, so half of the disc
    // is below the rectangle and depth matters to the picture.
    add({}, trueColor(kGreen), script::fill(kFillAlways), script::circle({50, 50, 0}, 25, {0, 0.6, 0.8}));
    draw();
    const std::vector<uint32_t> flat = frame();
    // A round trip: a style with light, then back to the flat one. The last picture must equal the
    // first pixel for pixel, so nothing that the lit style needed may remain in the drawing.
    view->setVisualStyle(Style(Style::kRendered));
    draw();
    view->setVisualStyle(Style(Style::kFlat));
    draw();
    EXPECT_EQ(frame(), flat);
}

TEST_P(Looks, facesThatStandForFillsAndLinesKeepTheirColors) {
    ZxGiVisualStyle red(8);
    red.setTrait(Style::kFaceColors, Style::kOneColor);
    red.setTrait(Style::kFaceColor, ZxCmColor(255, 0, 0));
    view->setVisualStyle(red);
    const auto flags = [](uint32_t value) {
        return [value](ZxGiSubEntityTraits& traits, auto&) { traits.setDrawFlags(value); };
    };
    // Draw flags hold for the geometry that follows them within the entity, hence one call before
    // each face. Only the face with flags 0 takes the red of the style; those with 0x8 and 0x10
    // keep their blue.
    add({}, trueColor(kBlue), flags(0), face(0, 10, 30, 40), flags(0x8), face(35, 10, 65, 40), flags(0x10),
        face(70, 10, 100, 40));
    draw();
    EXPECT_GT(Looks::red(pixel(15, 25)), 200);
    for (int x : {50, 85}) {
        EXPECT_EQ(Looks::red(pixel(x, 25)), 0) << x;
        EXPECT_GT(blue(pixel(x, 25)), 200) << x;
    }
}

TEST_P(Looks, halosLeaveGapsAroundTheEdgesOfBodies) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor | Style::kLeavesGaps);
    style.setTrait(Style::kEdgeColor, ZxCmColor(0, 0, 255));
    style.setTrait(Style::kHaloGap, 20);
    view->setVisualStyle(style);
    // At y 50.5 the line runs through the middle of pixel row 50 and not along a border between
    // two rows. At z -5 it passes behind the left edge of the shell, which is at z 0.
    add({}, trueColor(kGreen), script::line({0, 50.5, -5}, {99, 50.5, -5}));
    add({}, trueColor(kRed), // falls to the right
        script::shell({{40, 20, 0}, {80, 20, -15}, {80, 80, -15}, {40, 80, 0}}, {4, 0, 1, 2, 3}));
    draw();
    // The gap has to begin between x 30 and x 37 and end at the edge near x 40. The loop then
    // makes sure that the halo cuts only what lies behind and takes nothing from the face it
    // belongs to.
    EXPECT_EQ(pixel(30, 50), kGreen);
    EXPECT_EQ(pixel(37, 50), kBackground);
    EXPECT_TRUE(pixel(39, 50) == kBlue || pixel(40, 50) == kBlue);
    for (int x = 42; x < 78; ++x)
        EXPECT_GT(red(pixel(x, 30)), 100) << x;
}

// Builds a blunt cone with radius 40 at the bottom and 30 at the top, and compares pictures with
// and without halos. As nothing else is in the scene, a halo has nothing to cut and the two
// pictures must agree.
TEST_P(Looks, halosLeaveTheirOwnBodyWhole) {
    constexpr int kSides = 40;
    std::vector<ZxGePoint3d> points;
    std::vector<int32_t> faces;
    for (const int level : {0, 1})
        for (int i = 0; i < kSides; ++i) {
            const double angle = 2 * std::numbers::pi * i / kSides, radius = level ? 30 : 40;
            points.emplace_back(50 + radius * std::cos(angle), 50 + radius * std::sin(angle), level * 30);
        }
    // Points 0 to 39 form the lower ring and 40 to 79 the upper one. The lower ring is listed
    // backwards so that both lids face outwards.
    for (const int level : {0, 1}) {
        faces.push_back(kSides);
        for (int i = 0; i < kSides; ++i)
            faces.push_back(level ? kSides + i : kSides - 1 - i);
    }
    for (int i = 0; i < kSides; ++i) {
        // The last side wraps round to the first points: for i = 39 the face is 39, 0, 40, 79.
        const int next = (i + 1) % kSides;
        faces.insert(faces.end(), {4, i, next, kSides + next, kSides + i});
    }
    add({}, trueColor(kRed), script::shell(points, faces));
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    // Neighbouring sides turn by less than 10 degrees and get no edge. The sides meet the upper
    // lid at about 72 degrees and the lower one at about 108, so only the two rims are drawn.
    style.setTrait(Style::kCreaseAngle, 40.0);
    style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor);
    style.setTrait(Style::kEdgeColor, ZxCmColor(0, 0, 255));
    for (const double height : {30.0, 80.0}) {
        view->setView({50, -50, height}, {50, 50, 15}, {0, 0, 1}, kSize, kSize, ZxGsView::kParallel);
        view->setVisualStyle(style);
        draw();
        const std::vector<uint32_t> plain = frame();
        // The copy differs from the plain style in its gaps alone, so a pixel that changes must be
        // due to them. The plain style is set again at the start of the next round.
        ZxGiVisualStyle halo = style;
        halo.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor | Style::kLeavesGaps);
        halo.setTrait(Style::kHaloGap, 30);
        view->setVisualStyle(halo);
        draw();
        const std::vector<uint32_t> cut = frame();
        int lost = 0;
        for (size_t i = 0; i < plain.size(); ++i)
            lost += plain[i] != cut[i];
        EXPECT_LE(lost, 2) << height; // where an outline ends on a circle
    }
}

/// Also where one only touches the other: rounding doesn't decide.
TEST_P(Looks, facesThatStandOnOthersMeetThemInALine) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdgeDisplay, Style::kIntersections);
    style.setTrait(Style::kIntersectionColor, ZxCmColor(0, 255, 0));
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kCreaseAngle, 180.0); // no others
    view->setVisualStyle(style);
    add({}, trueColor(kRed), face(5, 5, 95, 95));
    // The twelve directions run from 0.1 to 5.71 radians, almost a full turn. The odd steps keep
    // the foot of the wall off the pixel grid, so rounding differs from turn to turn.
    for (int turn = 0; turn < 12; ++turn) {
        const double angle = 0.1 + turn * 0.51;
        const ZxGeVector3d along(std::cos(angle), std::sin(angle), 0), across(-along.y, along.x, 0);
        // The foot lies exactly in the plane of the face at z 0 while the upper side leans away,
        // so the two share a line without crossing.
        const ZxGePoint3d foot(47.3, 51.7, 0), top = foot + across * 10 + ZxGeVector3d(0, 0, 15);
        Entity* wall = add(
            {}, trueColor(kRed),
            script::shell({foot - along * 30, foot + along * 30, top + along * 30, top - along * 30}, {4, 0, 1, 2, 3}));
        draw();
        // The foot is 60 long. Even at 45 degrees, where a line takes the fewest pixels for its
        // length, it spans about 42 columns, which leaves some room above 35.
        EXPECT_GT(count(kGreen), 35) << turn;
        // The wall has to go before the next turn, or its line would be counted again.
        db.erase(wall->objectId());
    }
}

/// Also where the ball's own edges lie in the face.
TEST_P(Looks, linesWhereRoundThingsMeetHaveDashes) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdgeDisplay, Style::kIntersections);
    style.setTrait(Style::kIntersectionColor, ZxCmColor(0, 255, 0));
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kCreaseAngle, 180.0); // no others
    add({}, trueColor(kRed), face(5, 5, 95, 95));
    // At height 0 the face cuts the ball at its equator, where the circle has the full radius of
    // 30. At -7 the circle is a little smaller, with a radius of about 29.2, and lies between the
    // ball's rings or wherever they happen to be.
    for (const double height : {0, -7}) {
        const Entity* ball = add({}, trueColor(kRed), [=](auto&, auto& geometry) {
            geometry.sphere({50, 50, height}, 30);
        });
        const auto seen = [&](int pattern) {
            style.setTrait(Style::kIntersectionPattern, pattern);
            view->setVisualStyle(style);
            draw();
            return count(kGreen);
        };
        const int solid = seen(Style::kSolid);
        EXPECT_GT(solid, 50) << height;
        // Dashes must leave about two thirds of the solid line. Multiplying before dividing keeps
        // the rounding small: 180 solid pixels give 120, with 22 allowed either way.
        EXPECT_NEAR(seen(Style::kDashed), solid * 2 / 3, solid / 8) << height;
        db.erase(ball->objectId());
    }
}

/// Shelves and the sides between which they stand, seen from the front.
TEST_P(Looks, hiddenEdgesLeaveTheGapsOfThoseBehindThemFree) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeDisplay, Style::kHiddenEdges);
    style.setTrait(Style::kHiddenEdgeColor, ZxCmColor(0, 255, 0));
    add({}, trueColor(kRed), [](auto&, auto& geometry) {
        // This lid spans x 2 to 98 and y 2 to 98 at height 40. The highest shelf ends at 18, so
        // the edges of the shelves are all hidden ones.
        geometry.box({2, 2, 40}, {96, 0, 0}, {0, 96, 0}, {0, 0, 2});
        // The shelves shrink from 84 to 66 in width, but their long sides stay at y 30 and y 70.
        // Seen from above, up to four hidden edges run over each other there.
        for (int i = 0; i < 4; ++i) // their long sides lie on two lines
            geometry.box({8.0 + 3 * i, 30, 5.0 * i}, {84.0 - 6 * i, 0, 0}, {0, 40, 0}, {0, 0, 3});
    });
    const auto seen = [&](int pattern) {
        style.setTrait(Style::kHiddenEdgePattern, pattern);
        view->setVisualStyle(style);
        draw();
        return count(kGreen);
    };
    const int solid = seen(Style::kSolid);
    EXPECT_GT(solid, 300);
    // If each of those edges brought its own dashes, one would fill the gaps of another and the
    // count would come close to the solid one. Two thirds are left only if the gaps stay free
    // along the shared lines.
    EXPECT_NEAR(seen(Style::kDashed), solid * 2 / 3, solid / 12);
}

/// Also round ones in a plane that is seen from its side, where half a pixel is a long way down.
TEST_P(Looks, edgesBehindFacesStayHidden) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kCreaseAngle, 20.0);
    style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor);
    style.setTrait(Style::kEdgeColor, ZxCmColor(0, 0, 255));
    view->setVisualStyle(style);
    add({}, trueColor(kRed), [](auto&, auto& geometry) {
        // The lid's own edges give the blue count to start with. Its underside is at z 9, and the
        // cones added later reach up to almost 8 and stay inside its outline, so they must not add
        // a single pixel.
        geometry.box({10, 10, 9}, {80, 0, 0}, {0, 80, 0}, {0, 0, 2});
    });
    draw();
    const int before = count(kBlue);
    for (int i = 0; i < 8; ++i)
        add({}, trueColor(kRed), [i](auto&, auto& geometry) {
            // The axis rises 1.2 over 20, so the round base stands nearly upright. Within its
            // plane a step of half a pixel in y is a step of about 8 in depth, and an edge whose
            // depth is taken that far from its true place could come out above the lid.
            geometry.cone({25.0 + 7 * i, 20 + 5.13 * i, 0}, {0, 20, 1.2}, 8);
        });
    draw();
    EXPECT_EQ(count(kBlue), before);
}

TEST_P(Looks, objectsShowHiddenAndCommonEdgesAsTheirOwnStyleSays) {
    ZxGiVisualStyle without(8), with(8);
    for (ZxGiVisualStyle* style : {&without, &with})
        style->setTrait(Style::kEdges, Style::kFacetEdges);
    with.setTrait(Style::kEdgeDisplay, Style::kHiddenEdges | Style::kIntersections);
    with.setTrait(Style::kHiddenEdgeColor, ZxCmColor(0, 0, 255));
    with.setTrait(Style::kIntersectionColor, ZxCmColor(0, 255, 0));
    auto* own = db.add(std::make_unique<ScriptedEntity<ZxDbObject>>(), {});
    const auto ownStyle = [id = own->objectId()](auto& traits, auto&) { traits.setVisualStyle(id); };
    add({}, trueColor(kRed), ownStyle, face(20, 20, 60, 60, 0));
    add({}, trueColor(kRed), ownStyle, face(10, 10, 70, 70, 10));
    add({}, trueColor(kRed), ownStyle,
        script::shell({{30, 30, -20}, {50, 30, -20}, {50, 50, 40}, {30, 50, 40}}, {4, 0, 1, 2, 3}));
    // The same scene is drawn with the two styles exchanged. Hidden edges and intersections must
    // depend on the objects' style alone, whatever the view has.
    for (const auto& [ofView, ofObjects] : {std::pair(&without, &with), std::pair(&with, &without)}) {
        view->setVisualStyle(*ofView);
        // The pointer is captured by value, because the name ofObjects is gone after this round
        // while the script stays with the object. The styles themselves live to the end of the
        // test.
        own->attributes = {[&, style = ofObjects](ZxGiDrawableTraits& traits) {
            dynamic_cast<ZxGiVisualStyleTraits&>(traits).setStyle(*style);
        }};
        // The entities only hold the id of the style object. This call announces that what stands
        // behind the id is different now.
        own->changed();
        draw();
        // Comparing two truth values checks both directions at once: enough pixels when the
        // objects have the full style, and too few when only the view has it.
        EXPECT_EQ(count(kBlue) > 100, ofObjects == &with) << count(kBlue);
        EXPECT_EQ(count(kGreen) > 15, ofObjects == &with) << count(kGreen);
    }
}

/// However thin, and whatever colour the edges have along which they run.
TEST_P(Looks, outlinesHaveNoGaps) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdgeDisplay, Style::kSilhouettes);
    style.setTrait(Style::kSilhouetteColor, ZxCmColor(0, 0, 255));
    style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor);
    style.setTrait(Style::kEdgeColor, ZxCmColor(0, 255, 0));
    view->setView({-250, -950, 750}, {50, 50, 0}, {0, 0, 1}, kSize, kSize, ZxGsView::kParallel);
    const auto look = [&](int width, int edges) {
        style.setTrait(Style::kSilhouetteWidth, width);
        style.setTrait(Style::kEdges, edges);
        view->setVisualStyle(style);
        draw();
    };
    const Entity* ball = add({}, trueColor(kRed), [](auto&, auto& geometry) { geometry.sphere({50, 50, 0}, 40); });
    for (const int width : {1, 2, 3}) {
        look(width, Style::kNoEdges);
        int gaps = 0;
        for (int along = 25; along <= 75; ++along)
            for (const int start : {5, 75}) { // on all four sides
                const auto isOutline = [&](bool isRow) {
                    for (int i = start; i < start + 20; ++i)
                        if (pixel(isRow ? i : along, isRow ? along : i) == kBlue)
                            return true;
                    return false;
                };
                // Each place is looked at twice, once down a column and once along a row, which
                // covers the left, right, lower and upper parts of the outline. One missing pixel
                // across the strip counts as a gap.
                gaps += !isOutline(false) + !isOutline(true);
            }
        EXPECT_EQ(gaps, 0) << width;
    }
    db.erase(ball->objectId());

    add({}, trueColor(kRed), [](auto&, auto& geometry) {
        geometry.box({25, 25, -10}, {50, 0, 0}, {0, 50, 0}, {0, 0, 25});
    });
    look(9, Style::kNoEdges);
    const int outline = count(kBlue);
    EXPECT_GT(outline, 200);
    // Facet edges are green and run along the same lines as the wide blue outline. At most a
    // fifteenth of the outline may be lost to them.
    look(9, Style::kFacetEdges);
    EXPECT_GT(count(kBlue), outline * 14 / 15);
}

TEST_P(Looks, outlinesThatBeginBesideTheEyeStayOnTheirSide) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdgeDisplay, Style::kSilhouettes);
    style.setTrait(Style::kSilhouetteColor, ZxCmColor(0, 0, 255));
    view->setVisualStyle(style);
    // The eye is at y 0 and looks along y, so the walls, which begin at y -0.3, 0.1 or 0.3, start
    // just behind or just before the plane of the eye.
    view->setView({50, 0, 20}, {50, 40, 20}, {0, 0, 1}, 60, 60, ZxGsView::kPerspective);
    // For a corner behind the eye the division by depth changes sign: at y -0.3 the corner at the
    // right and below would land at the left and above. An outline has to be cut at the eye before
    // it is projected.
    for (const double start : {-0.3, 0.1, 0.3}) {
        Entity* const wall = add({}, trueColor(kRed), [=](auto&, auto& geometry) {
            geometry.box({70, start, 0}, {10, 0, 0}, {0, 90, 0}, {0, 0, 10});
        });
        draw();
        int below = 0;
        for (int y = 0; y < kSize; ++y)
            for (int x = 0; x < kSize; ++x) {
                const bool isOutline = pixel(x, y) == kBlue;
                below += isOutline;
                // The wall is right of the eye and below it, so its outline may only touch the
                // lower right quarter. Rows count from below, therefore y over 50 is the upper
                // half.
                EXPECT_FALSE(isOutline && (y > 50 || x < 50)) << start << ": " << x << ' ' << y;
            }
        EXPECT_GT(below, 30) << start;
        db.erase(wall->objectId());
    }
}

/// Where a long side meets several short ones faces without area lie between them, also two along the same line.
TEST_P(Looks, outlinesLeaveFlatFacesFree) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdgeDisplay, Style::kSilhouettes);
    style.setTrait(Style::kSilhouetteColor, ZxCmColor(0, 0, 255));
    view->setVisualStyle(style);
    add({}, trueColor(kRed), [](auto&, auto& geometry) {
        const ZxGePoint3d points[]{{10, 50, 0}, {30, 50, 0}, {70, 50, 0}, {90, 50, 0}, {50, 90, 0}, {50, 10, 0}};
        // Six triangles, each with a leading 3. The upper half splits the middle line at x 30 and
        // the lower half splits it at x 70. The triangles 0 3 1 and 0 2 3 have no area and close
        // the seam between these two divisions.
        const int32_t faces[]{3, 0, 1, 4, 3, 1, 3, 4, 3, 0, 3, 1, 3, 2, 0, 5, 3, 3, 2, 5, 3, 0, 2, 3};
        geometry.shell(6, points, int(std::size(faces)), faces, nullptr, nullptr, nullptr, nullptr, false);
    });
    draw();
    EXPECT_GT(count(kBlue), 150);
    // The seam runs at y 50 through the middle of a flat surface. A triangle without area has no
    // usable direction, and taking it for a face turned away would draw an outline here.
    for (int y = 45; y < 55; ++y)
        EXPECT_NE(pixel(50, y), kBlue) << y;
}

TEST_P(Looks, smallRoundThingsHaveOutlinesBehindFaces) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kCreaseAngle, 20.0);
    style.setTrait(Style::kEdgeDisplay, Style::kHiddenEdges | Style::kSilhouettes);
    style.setTrait(Style::kHiddenEdgeColor, ZxCmColor(0, 0, 255));
    view->setVisualStyle(style);
    add({}, trueColor(kRed), face(10, 10, 90, 90, 50));
    // The ball has a radius of 5 and lies wholly behind the face at z 50. Its outline is about 31
    // long and must appear in the colour of hidden edges, though no other trait asks for outlines
    // in blue.
    add({}, trueColor(kRed), [](auto&, auto& geometry) { geometry.sphere({50, 50, 0}, 5); });
    draw();
    EXPECT_GT(count(kBlue), 15);
}

TEST_P(Looks, edgesTakeTheWeightOfLines) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor);
    style.setTrait(Style::kEdgeColor, ZxCmColor(0, 0, 255));
    view->setVisualStyle(style);
    const auto heavy = [](ZxGiSubEntityTraits& traits, auto&) { traits.setLineWeight(100); };
    Entity* entity = add({}, trueColor(kRed), heavy, face(30, 30, 70, 70));
    draw();
    const int thin = count(kBlue);
    // The weight is set on the entity from the start, but it only widens edges once the display of
    // line weights is on. The picture before this call gives the thin count.
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    draw();
    EXPECT_GT(count(kBlue), 2 * thin);
    // The second step of the script is the one that sets the weight. Without it the edges must be
    // as thin as before although the display of weights is still on.
    change(entity, [](Entity& e) { e.world.erase(e.world.begin() + 1); });
    draw();
    EXPECT_EQ(count(kBlue), thin);
}

TEST_P(Looks, whatHasNoEdgesShowsInEveryStyle) {
    ZxGiTextStyle letters;
    letters.setFont(L"DejaVu Sans", false, false, 0, kPitchDefault, kFamilySwiss);
    letters.setTextSize(40);
    add({}, trueColor(kGreen), [&](auto&, auto& geometry) {
        geometry.text({10, 60, 0}, {0, 0, 1}, {1, 0, 0}, L"II", -1, false, letters);
    });
    add({}, trueColor(kRed), script::fill(kFillAlways), script::circle({20, 20, 0}, 10));
    auto band = std::make_unique<ZxDbPolyline>();
    band->vertices = {{{40, 20}, 0, 10, 10}, {{90, 20}, 0, 10, 10}};
    db.addEntity(std::move(band), db.addLayer(L"Blue", ZxCmEntityColor(0xC20000FF))->objectId());
    const ZxGePoint3d middle(50, 50, 0);
    // The second direction moves the eye sideways, so the letters, disc and band are seen at a
    // slant. What faces the viewer squarely could be treated as a special case.
    for (const int tilt : {0, 60}) {
        view->setView(middle + ZxGeVector3d(tilt, 0, 100), middle, ZxGeVector3d(0, 1, 0), kSize, kSize,
                      ZxGsView::kParallel);
        for (const auto& [property, value] : {std::pair(2, 1), {2, 2}, {0, 0}, {0, 1}}) {
            SCOPED_TRACE(std::to_string(tilt) + " " + std::to_string(property) + " " + std::to_string(value));
            ZxGiVisualStyle style(8);
            style.setTrait(Style::kEdges, Style::kFacetEdges);
            style.setTrait(property, value);
            view->setVisualStyle(style);
            draw();
            // Letters must keep the exact green in each style, so count() serves. The disc and the
            // band may be shaded and are recognised by one bright channel: shift 16 reads red and
            // shift 0 reads blue.
            EXPECT_GT(count(kGreen), 100) << "letters are not shaded";
            const std::vector<uint32_t> picture = frame();
            const auto seen = [&](int shift) {
                return std::ranges::count_if(picture, [=](uint32_t c) { return (c >> shift & 255) > 100; });
            };
            EXPECT_GT(seen(16), 100) << "disc";
            EXPECT_GT(seen(0), 100) << "band";
            // Half opacity is for faces; the letters must still show their exact colour. The style
            // is built anew in each round, so this trait doesn't reach the next pair.
            style.setTrait(Style::kFaceModifiers, Style::kOwnFaceOpacity);
            style.setTrait(Style::kFaceOpacity, 0.5);
            view->setVisualStyle(style);
            draw();
            EXPECT_GT(count(kGreen), 100) << "letters are not seen through";
        }
    }
}

TEST_P(Looks, gradientsRunThroughTheirColors) {
    const auto area = [](uint32_t kind, double angle, uint8_t alpha) {
        return [=](ZxGiSubEntityTraits& traits, auto& geometry) {
            ZxGiGradientFill fill;
            ZxArray<ZxCmColor> colors;
            colors.append(ZxCmColor(255, 0, 0));
            colors.append(ZxCmColor(0, 0, 255));
            fill.setGradient(kind, angle, 0, colors);
            traits.setTransparency(ZxCmTransparency(0x02000000 | alpha));
            traits.setFill(&fill);
            script::boundary({{20, 20}, {80, 20}, {80, 80}, {20, 80}})(traits, geometry);
            // The traits were given a pointer to the local fill, so it has to be withdrawn before
            // the lambda returns.
            traits.setFill(nullptr);
        };
    };
    Entity* entity = add({}, trueColor(kGreen), area(0, 0, 255));
    draw();
    // The colours run from x 20 to x 80. Pixel 22 has its middle at 22.5, about 4 percent of the
    // way, which leaves a red of 244; pixel 50 is half way and pixel 77 close to pure blue.
    EXPECT_GT(red(pixel(22, 50)), 230);
    EXPECT_NEAR(red(pixel(50, 50)), 127, 8);
    EXPECT_GT(blue(pixel(77, 50)), 230);
    change(entity, [&](Entity& e) { e.world = {area(0, std::numbers::pi / 2, 255)}; });
    draw();
    EXPECT_NEAR(red(pixel(22, 50)), 127, 8);
    // Turned by a quarter, the gradient runs along y. The checks leave open which end is red: the
    // ends must be nearly pure and differ from each other.
    EXPECT_GT(red(pixel(50, 22)) + blue(pixel(50, 22)), 230);
    EXPECT_GT(std::abs(red(pixel(50, 22)) - red(pixel(50, 77))), 200);
    change(entity, [&](Entity& e) { e.world = {area(0, 0, 128)}; });
    draw();
    // The red of 244 at this place, weighted with 128 / 255, gives about 123 over a background
    // without red.
    EXPECT_NEAR(red(pixel(22, 50)), 123, 8);
}

TEST_P(Looks, sketchedEdgesKeepTheirSizeOnScaledInserts) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeColor, ZxCmColor(0, 0, 255));
    const auto scaled = [](double factor) {
        ZxGeMatrix3d matrix;
        for (int axis = 0; axis < 3; ++axis)
            matrix(axis, axis) = factor;
        return script::pushTransform(matrix);
    };
    for (const int sketch : {Style::kJitters, Style::kWiggles}) {
        style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor | sketch);
        view->setVisualStyle(style);
        Entity* entity = add({}, trueColor(kRed), scaled(1), face(30, 30, 70, 70), script::popTransform());
        draw();
        const int plain = count(kBlue);
        EXPECT_GT(plain, 100);
        // The face is fifty times smaller and the insert fifty times larger, so it lands on 30 to
        // 70 as before. A sketch whose waves grew with the insert would change the number of blue
        // pixels.
        change(entity, [&](Entity& e) { e.world = {trueColor(kRed), scaled(50), face(.6, .6, 1.4, 1.4)}; });
        draw();
        EXPECT_NEAR(count(kBlue), plain, plain / 4) << sketch;
        db.erase(entity->objectId());
    }
}

TEST_P(Looks, edgesShowThePictureOfTheirBrush) {
    constexpr uint32_t kWhite = 0xFFFFFF;
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeColor, ZxCmColor(255, 255, 255));
    style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor | Style::kTexturedStrokes);
    // The picture is green in its left half and white in its right one. The edge colour is white
    // too, so the green can only come from the picture, and equal shares show that its whole width
    // is used.
    style.setTrait(Style::kStrokeTexture, picture("brush", 16, [](int x, int) { return x < 8 ? kGreen : kWhite; }));
    view->setVisualStyle(style);
    add({}, trueColor(kRed), face(20, 20, 80, 80));
    draw();
    EXPECT_GT(count(kGreen), 200);
    EXPECT_NEAR(count(kGreen), count(kWhite), count(kWhite) / 3);
}

TEST_P(Looks, wideLinesThatOneSeesThroughAreOfOneTone) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    const auto half = [](ZxGiSubEntityTraits& traits, auto&) {
        traits.setLineWeight(200);
        traits.setTransparency(ZxCmTransparency(0x02000080));
    };
    // The last segment crosses the first one near (32, 44), and the joints overlap as well.
    // Blending a pixel twice there would give a darker red.
    add({}, trueColor(kRed), half, script::polyline({{20, 20, 0}, {50, 80, 0}, {80, 20, 0}, {20, 50, 0}}));
    draw();
    std::set<uint32_t> tones;
    for (const uint32_t color : frame())
        tones.insert(color & 0xFFFFFF);
    // Exactly two tones: the background and one red. A third would mean an overlap that was
    // blended twice or a softened border.
    EXPECT_EQ(tones.size(), 2u);
}

TEST_P(Looks, whatLiesOnATransparentAreaIsNotDimmed) {
    const auto half = [](ZxGiSubEntityTraits& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x02000080)); };
    add({}, trueColor(kGreen), DrawingFixture::rectangle(20, 20, 40, 80));
    constexpr uint32_t kBefore = 0x00FFFF, kAfter = 0xFFFF00;
    // This line lies under the area along its full length, from 12 to 88 within 10 to 90. Its
    // exact colour must therefore vanish, which proves that the area is really blended over it.
    add({}, trueColor(kBefore), script::line({12, 15.5, 0}, {88, 15.5, 0}));
    Entity* area = add({}, trueColor(kRed), half, DrawingFixture::rectangle(10, 10, 90, 90));
    add({}, trueColor(kGreen), DrawingFixture::rectangle(60, 20, 80, 80));
    add({}, trueColor(kAfter), script::line({5, 50.5, 0}, {95, 50.5, 0}));
    // A body may stand behind the area, whatever comes first.
    auto* bodies = db.addLayer(L"Bodies", {});
    add(bodies->objectId(), trueColor(kBlue), face(45, 20, 55, 80, -20));
    // Each state comes up twice, so the body has to appear and disappear also after it was shown
    // before.
    for (const bool hidden : {true, false, true, false}) {
        db.modify<ZxDbLayerTableRecord>(bodies->objectId(), [=](auto& record) { record.setOff(hidden); });
        for (const double tilt : {0, 30}) {
            SCOPED_TRACE(testing::Message() << hidden << " " << tilt);
            view->setView({50, 50 - tilt, 100}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
            draw();
            EXPECT_GT(red(pixel(30, 60)), 100);
            EXPECT_EQ(pixel(70, 60), kGreen);
            EXPECT_EQ(count(kBefore), 0);
            // The later line is 90 long and reaches past the area on both sides. It must keep its
            // exact colour over the area, over the green rectangle and outside.
            EXPECT_NEAR(count(kAfter), 90, 1);
            EXPECT_EQ(blue(pixel(50, 60)) > 100, !hidden);
            EXPECT_GT(red(pixel(50, 60)), 100);
            // The area is announced as changed after each picture, so the next one must keep the
            // order although the area is brought anew and its neighbours are not.
            area->changed();
        }
    }
}

TEST_P(Looks, whatLiesOnATransparentAreaOfAWallIsNotDimmedEither) {
    const auto half = [](ZxGiSubEntityTraits& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x02000080)); };
    // Everything in this test lies in the upright plane y = 50, so depth can't tell what is in
    // front. Only the order in which the entities were added decides.
    const auto at = [](double x, double z) { return ZxGePoint3d(x, 50, z); };
    const auto panel = [&](double x0, double z0, double x1, double z1) {
        return [=](ZxGiSubEntityTraits& traits, auto& geometry) {
            const ZxGePoint3d corners[] = {at(x0, z0), at(x1, z0), at(x1, z1), at(x0, z1)};
            traits.setFillType(kFillAlways);
            geometry.polygon(4, corners);
        };
    };
    const auto cross = [&](double z) { return script::polyline({at(30, z), at(70, z + 8), at(30, z + 8)}); };
    constexpr uint32_t kBefore = 0x00FFFF, kAfter = 0xFFFF00;
    const auto expectOrder = [&] {
        // One direction is close to the front and one far from it, as rounding of depth shows more
        // on a slanted plane.
        for (const ZxGeVector3d& way : {ZxGeVector3d(20, -100, 10), ZxGeVector3d(-40, -80, 40)}) {
            view->setView(at(50, 50) + way, at(50, 50), {0, 0, 1}, 110, 110, ZxGsView::kParallel);
            draw();
            EXPECT_EQ(count(kBefore), 0);
            EXPECT_GT(count(kAfter), 60);
        }
    };
    // The elements of a braced list are evaluated from left to right, so the entities are added in
    // the order in which they stand here. The checks depend on it.
    Entity* steps[] = {add({}, trueColor(kBefore), panel(20, 20, 45, 80)),
                       add({}, trueColor(kRed), half, panel(10, 10, 90, 90)),
                       add({}, trueColor(kAfter), panel(55, 20, 80, 80))};
    expectOrder();
    for (Entity* step : steps)
        db.erase(step->objectId());
    add({}, trueColor(kBefore), cross(30));
    Entity* disc =
        add({}, trueColor(kRed), half, script::fill(kFillAlways), script::circle({50, 50, 50}, 45, {0, 1, 0}));
    add({}, trueColor(kAfter), cross(60));
    expectOrder();
    // On several areas that lie apart.
    db.erase(disc->objectId());
    // The areas cover x 10 to 45 and 55 to 90. The line from 12 to 88 lies on both and crosses the
    // free strip between them, so it has to come after the two of them.
    for (const double x : {10, 55})
        add({}, trueColor(kRed), half, panel(x, 10, x + 35, 90));
    add({}, trueColor(kAfter), script::line(at(12, 20), at(88, 20)));
    for (const double side : {-40, 40}) {
        view->setView(at(50, 50) + ZxGeVector3d(side, -100, 0), at(50, 50), {0, 0, 1}, 110, 110, ZxGsView::kParallel);
        draw();
        EXPECT_GT(count(kAfter), 60) << side;
    }
}

TEST_P(Looks, screenEffectsShowWhatClipPlanesLeave) {
    // The face is at z -20 and the front plane at -10, so the face lies beyond the plane and must
    // remain. The tint works on the finished picture and must not lose it.
    add({}, trueColor(kRed), face(10, 10, 40, 90, -20));
    view->setFrontClipOn(true);
    view->setFrontClipDistance(-10);
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kTints, true);
    style.setTrait(Style::kTintColor, ZxCmColor(255, 255, 255));
    view->setVisualStyle(style);
    draw();
    EXPECT_GT(red(pixel(25, 50)), 150);
}

TEST_P(Looks, textsAndDashedLinesMayKeepTheirColorsInTintedViews) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kTintColor, ZxCmColor(255, 128, 0));
    ZxGiTextStyle letters;
    letters.setTextSize(30);
    letters.setFont(L"DejaVu Sans", true, false, 0, kPitchDefault, kFamilyDoNotCare);
    // Gives the entities a style of their own, which is what exempts them from the tint. White
    // would otherwise lose part of its green and blue.
    const auto plain = [](auto& traits, auto&) {
        GetQorInternalServicesInstance()->copyVisualStyle(&traits, ZxGiVisualStyle(2));
    };
    Entity* const text = add({}, trueColor(0xFFFFFF), plain, [=](auto&, auto& geometry) {
        geometry.text({10, 40, 0}, {0, 0, 1}, {1, 0, 0}, L"HH", -1, true, letters);
    });
    // The first dash is 8 long and begins at x 10, so pixel 14 is in the middle of it and not in a
    // gap.
    add({}, trueColor(0xFFFFFF), plain, script::linetype(db.addLinetype(L"Dashes", {8, -4})->objectId()),
        script::line({10, 10.5, 0}, {30, 10.5, 0}));
    const auto whites = [&] {
        const std::vector<uint32_t> seen = frame();
        return std::ranges::count_if(seen, [](uint32_t p) { return (p & 0xFFFFFF) == 0xFFFFFF; });
    };
    // Switching on and off twice shows that neither state leaves something behind for the other.
    for (const bool isTinted : {false, true, false, true}) {
        style.setTrait(Style::kTints, isTinted);
        view->setVisualStyle(style);
        draw();
        EXPECT_GT(whites(), 50) << isTinted;
        EXPECT_EQ(pixel(14, 10), 0xFFFFFFu) << isTinted;
    }
    db.erase(text->objectId());
}

TEST_P(Looks, previewsLieInThePictureThatAnEffectChanged) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kTints, true);
    style.setTrait(Style::kTintColor, ZxCmColor(255, 255, 255));
    view->setVisualStyle(style);
    add({}, trueColor(kRed), face(10, 10, 50, 90));
    // The left face is at z 0 and the right one at -20, while the preview lies between them at
    // -10. It must be hidden on the left and seen on the right, which needs the depths of the
    // scene after the effect has run.
    add({}, trueColor(kRed), face(50, 10, 90, 90, -20));
    draw();
    ZxGsModel* previews = kernel->createModel(ZxGsModel::kSprite, nullptr, &zxdbOpenDrawable, &zxdbCloseDrawable);
    Entity preview;
    const auto half = [](ZxGiSubEntityTraits& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x02000080)); };
    // The first preview face is opaque; the transparency that follows holds only for the second
    // one.
    preview.world = {trueColor(kBlue), face(20, 20, 80, 40, -10), half, face(20, 50, 80, 70, -10)};
    view->add(&preview, previews);
    draw();
    // Pixel (30, 80) is on the left face and away from the preview. It gives the colour that the
    // place of the hidden preview has to match.
    const uint32_t plain = pixel(30, 80);
    EXPECT_GT(red(plain), 150);
    EXPECT_EQ(pixel(30, 30), plain) << "hidden";
    EXPECT_GT(blue(pixel(70, 30)), 150);
    EXPECT_GT(red(pixel(70, 60)), 50) << "seen through";
    // The preview is a local object that the view refers to, so it must be taken out before the
    // function ends. One more picture is drawn without it, and only then is its model deleted.
    view->erase(&preview);
    draw();
    kernel->deleteModel(previews);
}

TEST_P(Looks, parallelViewsAreLitAlikeFromEveryDistance) {
    view->setVisualStyle(ZxGiVisualStyle(8));
    add({}, trueColor(kRed), [](auto&, auto& geometry) { geometry.sphere({50, 50, 0}, 40); });
    const auto pictureFrom = [&](double distance) {
        // The direction (0.6, 0, 0.8) has length 1, so the factor is the true distance. At
        // distance 1 the eye is inside the ball, yet in a parallel view it stands for a direction
        // only and the pictures must be identical.
        view->setView(ZxGePoint3d(50, 50, 0) + ZxGeVector3d(.6, 0, .8) * distance, {50, 50, 0}, {0, 1, 0}, kSize, kSize,
                      ZxGsView::kParallel);
        draw();
        return frame();
    };
    EXPECT_EQ(pictureFrom(1), pictureFrom(500));
}

TEST_P(Looks, facesWithOwnColorsFollowStylesAndTransparency) {
    const auto colored = [](uint8_t alpha) {
        return [=](ZxGiSubEntityTraits& traits, auto& geometry) {
            traits.setTransparency(ZxCmTransparency(0x02000000 | alpha));
            const ZxGePoint3d corners[] = {{10, 10, 5}, {90, 10, 5}, {90, 90, 5}, {10, 90, 5}};
            const int32_t list[] = {4, 0, 1, 2, 3};
            const ZxCmEntityColor color(0xC2000000 | kRed);
            ZxGiFaceData faces;
            // The array holds one colour for each face, which is a single one here.
            faces.setTrueColors(&color);
            geometry.shell(4, corners, 5, list, nullptr, &faces, nullptr, nullptr, false);
        };
    };
    add({}, trueColor(kBlue), face(10, 10, 50, 90));
    Entity* entity = add({}, colored(128));
    draw();
    EXPECT_GT(red(pixel(25, 50)), 50);
    EXPECT_GT(blue(pixel(25, 50)), 50);
    change(entity, [&](Entity& e) { e.world = {colored(255)}; });
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kFaceColors, Style::kOneColor);
    style.setTrait(Style::kFaceColor, ZxCmColor(0, 0, 255));
    view->setVisualStyle(style);
    draw();
    // Column 75 is beside the blue face, which ends at x 50. Blue there can only come from the
    // style, and no red means that it also replaces colours given face by face.
    EXPECT_EQ(red(pixel(75, 50)), 0);
    EXPECT_GT(blue(pixel(75, 50)), 150);
    style.setTrait(Style::kFaceColors, Style::kPale);
    view->setVisualStyle(style);
    draw();
    // The face colour has no blue at all. What is found here comes from making it paler, while red
    // must remain visible.
    EXPECT_GT(red(pixel(75, 50)), 100);
    EXPECT_GT(blue(pixel(75, 50)), 20);
}

TEST_P(Looks, bodiesThatOneSeesThroughCoverEachOtherInDepth) {
    const auto half = [](ZxGiSubEntityTraits& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x020000C0)); };
    const auto box = [](double x, double y, double z, double size, double height) {
        return script::shell(
            {{x, y, z},
             {x + size, y, z},
             {x + size, y + size, z},
             {x, y + size, z},
             {x, y, z + height},
             {x + size, y, z + height},
             {x + size, y + size, z + height},
             {x, y + size, z + height}},
            {4, 3, 2, 1, 0, 4, 4, 5, 6, 7, 4, 0, 1, 5, 4, 4, 1, 2, 6, 5, 4, 2, 3, 7, 6, 4, 3, 0, 4, 7});
    };
    // What stands far back on a slab, drawn before it and after a wire.
    add({}, trueColor(kGreen), script::line({0, 0, 0}, {1, 1, 0}));
    add({}, trueColor(kRed), half, box(40, 70, 0, 20, 20));
    // The slab's top is at z 0, where the red box stands. It was added later, so blending in the
    // order of adding would lay the slab over the box.
    add({}, trueColor(kBlue), half, box(0, 0, -5, 100, 5));
    const ZxGePoint3d middle(50, 80, 10);
    view->setView(middle + ZxGeVector3d(0, -50, 50), middle, {0, 0, 1}, kSize, kSize, ZxGsView::kParallel);
    draw();
    // With an opacity of 0xC0, about 75 percent, a front face of red lets through only a quarter
    // of what is behind it. More than twice as much red as blue means that the box was blended
    // last.
    EXPECT_GT(red(pixel(50, 50)), 2 * blue(pixel(50, 50)));
    // Mirrored bodies look the same.
    ZxGeMatrix3d mirror;
    // Maps x to 100 - x, so the box from 40 to 60 falls onto itself. Only the winding of its faces
    // is reversed, and the picture must not show that.
    mirror(0, 0) = -1;
    mirror(0, 3) = 100;
    Entity* other = add({}, trueColor(kGreen), half, box(40, 55, 0, 20, 20));
    draw();
    const std::vector<uint32_t> plain = frame();
    change(other, [&](Entity& e) { e.world.insert(e.world.begin(), script::pushTransform(mirror)); });
    draw();
    EXPECT_EQ(frame(), plain);
    // In a plan the higher one covers the lower one, whichever comes first.
    add({}, trueColor(kRed), half, box(10, 20, 0, 30, 25));
    add({}, trueColor(kBlue), half, box(20, 10, 0, 30, 12));
    view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, kSize, kSize, ZxGsView::kParallel);
    draw();
    EXPECT_GT(red(pixel(30, 30)), blue(pixel(30, 30)));
}

TEST_P(Looks, seeThroughFrontsCoverWhatIsBehindThemFromAnyAngle) {
    const auto half = [](ZxGiSubEntityTraits& traits, auto&) { traits.setTransparency(ZxCmTransparency(0x02000080)); };
    // The wall runs along the diagonal x = y and the box stands on one side of it. Their distances
    // can't be compared by coordinates along one axis, only along the line of sight.
    add({}, trueColor(kRed), half, script::fill(kFillAlways),
        script::polygon({{10, 10, 0}, {90, 90, 0}, {90, 90, 40}, {10, 10, 40}}));
    add({}, trueColor(kBlue), half, [](auto&, auto& geometry) {
        geometry.box({35, 55, 0}, {10, 0, 0}, {0, 10, 0}, {0, 0, 20});
    });
    // The eye moves to the other side of the wall while the entities stay as they are. Which of
    // them is blended last has to be decided anew for each direction.
    for (const bool isBehind : {true, false}) {
        const ZxGePoint3d middle(40, 60, 10);
        view->setView(middle + ZxGeVector3d(100, -100, 0) * (isBehind ? 1 : -1), middle, {0, 0, 1}, kSize, kSize,
                      ZxGsView::kParallel);
        draw();
        EXPECT_EQ(red(pixel(50, 50)) > blue(pixel(50, 50)), isBehind);
    }
}

TEST_P(Looks, edgesAreThoseOfTheWholeSurface) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor);
    style.setTrait(Style::kEdgeColor, ZxCmColor(0, 0, 255));
    view->setVisualStyle(style);
    ZxGiClipBoundary boundary;
    // This boundary has an inward corner at (50, 50), so clipping to it can split a face into
    // several pieces.
    for (const ZxGePoint2d& p : {ZxGePoint2d(50, 50), {90, 20}, {95, 90}, {5, 60}})
        boundary.points.append(p);
    // A negative count starts a hole: the outer ring is followed by two holes of four points. They
    // lie side by side between y 30 and y 50.
    const auto withHoles = script::shell({{10.1, 10, 0},
                                          {90.3, 10, 0},
                                          {90.3, 90, 0},
                                          {10.1, 90, 0},
                                          {20.7, 30, 0},
                                          {40.2, 30, 0},
                                          {40.2, 50, 0},
                                          {20.7, 50, 0},
                                          {50.6, 30, 0},
                                          {80.9, 30, 0},
                                          {80.9, 50, 0},
                                          {50.6, 50, 0}},
                                         {4, 0, 1, 2, 3, -4, 7, 6, 5, 4, -4, 11, 10, 9, 8});
    add({}, trueColor(kRed), withHoles);
    draw();
    // A face with holes has to be divided to be filled, and cuts may run from one hole to the
    // other. These columns lie between the holes, and no cut may show as an edge there.
    for (int x = 42; x < 50; ++x)
        for (int y : {30, 50})
            EXPECT_EQ(blue(pixel(x, y)), 0) << x << " " << y;
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    const auto heavy = [](ZxGiSubEntityTraits& traits, auto&) { traits.setLineWeight(100); };
    add(
        {}, trueColor(kGreen), [=](auto&, auto& geometry) { geometry.pushClipBoundary(&boundary); }, heavy,
        script::line({60, 55, 20}, {80, 55, 20}), [](auto&, auto& geometry) { geometry.popClipBoundary(); });
    // Edges between faces of one plane go with the first degree.
    style.setTrait(Style::kCreaseAngle, 1.0);
    view->setVisualStyle(style);
    // A corner of the boundary lies on a corner of the faces.
    add(
        {}, trueColor(kRed), [=](auto&, auto& geometry) { geometry.pushClipBoundary(&boundary); },
        script::shell({{10, 10, 9}, {50, 50, 9}, {90, 10, 9}, {90, 90, 9}, {10, 90, 9}},
                      {3, 0, 2, 1, 3, 2, 3, 1, 3, 3, 4, 1, 3, 4, 0, 1}),
        [](auto&, auto& geometry) { geometry.popClipBoundary(); });
    draw();
    // In this column the diagonal from (50, 50) to (90, 90) passes at row 60, and the upper side
    // of the boundary at about row 78. Neither a seam within one plane nor a cut made by clipping
    // is an edge.
    for (int y = 60; y < 85; ++y)
        EXPECT_GT(red(pixel(60, y)), 100) << y;
    EXPECT_GT(count(kGreen), 20) << "a wide line";
}

// Twisted faces have no diagonal. Without a crease angle those of one plane have edges, too.
TEST_P(Looks, edgesRunBetweenTheFacesThatTheHostDrew) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeModifiers, Style::kOwnEdgeColor);
    style.setTrait(Style::kEdgeColor, ZxCmColor(0, 0, 255));
    // The heights 0 and 20 alternate round the square, so the four corners don't lie in one plane
    // and the face must be split to be drawn. The shell lists the corners round the square, the
    // mesh takes them row by row.
    const std::vector<ZxGePoint3d> twisted{{10, 10, 0}, {45, 10, 20}, {10, 45, 20}, {45, 45, 0}};
    const std::vector<ZxGePoint3d> flat{{55, 10, 0}, {75, 10, 0}, {95, 10, 0}, {55, 45, 0}, {75, 45, 0}, {95, 45, 0}};
    add({}, trueColor(kRed), script::shell(twisted, {4, 0, 1, 3, 2}),
        script::shell(flat, {4, 0, 1, 4, 3, 4, 1, 2, 5, 4}));
    std::vector<ZxGePoint3d> above;
    for (const ZxGePoint3d& p : twisted)
        above.push_back(p + ZxGeVector3d(0, 45, 0));
    add({}, trueColor(kRed), script::mesh(2, 2, above));
    // Counts blue within a window that includes its borders. The windows keep five units away from
    // the outer edges, so only something inside a face or between two faces is found.
    const auto blueIn = [&](int x0, int y0, int x1, int y1) {
        int found = 0;
        for (int y = y0; y <= y1; ++y)
            for (int x = x0; x <= x1; ++x)
                found += pixel(x, y) == kBlue;
        return found;
    };
    for (const double crease : {0.0, 1.0}) {
        style.setTrait(Style::kCreaseAngle, crease);
        view->setVisualStyle(style);
        draw();
        EXPECT_EQ(blueIn(15, 15, 40, 40), 0) << "shell " << crease;
        EXPECT_EQ(blueIn(15, 60, 40, 85), 0) << "mesh " << crease;
        // The two flat faces meet at x 75 without an angle. With a crease angle of 0 this edge is
        // wanted, and from 1 degree on it must go.
        EXPECT_EQ(blueIn(60, 15, 90, 40) > 0, crease == 0) << "one plane " << crease;
    }
}

// Imported bodies have faces that are wound anyhow.
TEST_P(Looks, edgesAreWhereFacesMeetHoweverTheseAreWound) {
    constexpr int kSides = 36;
    std::vector<ZxGePoint3d> points;
    for (const double z : {0.0, 40.0})
        for (int i = 0; i < kSides; ++i)
            points.emplace_back(35 * std::cos(i * std::numbers::pi / 18), 35 * std::sin(i * std::numbers::pi / 18), z);
    view->setView({0, -200, 150}, {0, 0, 20}, {0, 0, 1}, kSize, kSize, ZxGsView::kParallel);
    ZxGiVisualStyle style(2);
    style.setTrait(Style::kFaces, Style::kUnlitFaces);
    style.setTrait(Style::kFaceColors, Style::kBackgroundColor);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    // Neighbouring sides differ by 10 degrees and stay without an edge. If the normal of a
    // reversed side were taken as it is, the angle would be 170 and an edge would appear.
    style.setTrait(Style::kCreaseAngle, 30.0);
    for (const int display : {0, int(Style::kSilhouettes)}) {
        style.setTrait(Style::kEdgeDisplay, display);
        view->setVisualStyle(style);
        std::vector<uint32_t> sound;
        // 0 has to come first: it builds the pipe with even winding, whose picture is the one that
        // the others are compared with.
        for (const int turned : {0, 2, 3}) { // every so many
            std::vector<int32_t> faces{kSides};
            for (int i = 0; i < kSides; ++i)
                faces.push_back(kSides + i);
            for (int i = 0; i < kSides; ++i) {
                const int next = (i + 1) % kSides;
                // The test for zero also guards the remainder from a division by zero. For i = 0 a
                // turned side is 1, 0, 36, 37 and not 0, 1, 37, 36: the same corners in the
                // opposite direction.
                const bool turns = turned && i % turned == 0;
                faces.insert(faces.end(), {4, turns ? next : i, turns ? i : next, kSides + (turns ? i : next),
                                           kSides + (turns ? next : i)});
            }
            auto* pipe = add({}, trueColor(kGreen), script::shell(points, faces));
            draw();
            db.erase(pipe->objectId());
            const std::vector<uint32_t> picture = frame();
            if (!turned)
                sound = picture;
            int others = 0;
            for (size_t i = 0; i < picture.size(); ++i)
                others += picture[i] != sound[i];
            EXPECT_LT(others, 10) << "every " << turned << ", " << display;
        }
    }
}

// An edge that the host hides stays out; by the layer's colour means nothing where the style has one for all.
TEST_P(Looks, edgesHaveColoursOfTheirOwn) {
    Entity* entity = add({}, trueColor(kRed), [](ZxGiSubEntityTraits&, auto& geometry) {
        const ZxGePoint3d corners[] = {{20, 20, 0}, {80, 20, 0}, {80, 80, 0}, {20, 80, 0}};
        const int32_t faces[] = {4, 0, 1, 2, 3};
        // One entry for each side, in the order of the corners: green, blue, by layer, and green
        // again for the side that is hidden. The hidden one has a colour so that it would be
        // noticed.
        const int16_t colors[] = {3, 5, 256, 3};
        const uint8_t visibility[] = {1, 1, 1, 0};
        ZxGiEdgeData edges;
        edges.setColors(colors);
        edges.setVisibility(visibility);
        geometry.shell(4, corners, 5, faces, &edges, nullptr, nullptr, nullptr, false);
    });
    ZxGiVisualStyle style(2);
    style.setTrait(7, 2);
    const auto sides = [&] {
        draw();
        // Looks at three pixels across a side, since its line may fall on either side of the
        // border. The first colour that is neither face nor background wins; red is the answer
        // when there is no edge.
        const auto near = [&](int x, int y) {
            for (int i = -1; i <= 1; ++i)
                if (const uint32_t color = x == 50 ? pixel(x, y + i) : pixel(x + i, y);
                    color != kRed && color != kBackground)
                    return color;
            return kRed;
        };
        return std::vector<uint32_t>{near(50, 20), near(80, 50), near(50, 80), near(20, 50)};
    };
    view->setVisualStyle(style);
    EXPECT_EQ(sides(), (std::vector<uint32_t>{kGreen, kBlue, 0xFFFFFF, kRed}));
    style.setTrait(14, 8);
    style.setTrait(15, ZxCmColor(255, 0, 255));
    view->setVisualStyle(style);
    // The style's colour replaces only the entry by layer. The entries with a colour of their own
    // stay as they are, and the hidden side stays hidden.
    EXPECT_EQ(sides(), (std::vector<uint32_t>{kGreen, kBlue, 0xFF00FF, kRed}));
    // The same result is asked for once more after the entity has been brought anew, not only
    // after a change of style.
    entity->changed();
    EXPECT_EQ(sides(), (std::vector<uint32_t>{kGreen, kBlue, 0xFF00FF, kRed}));
}

TEST_P(Looks, edgesByLayerHaveTheColoursOfTheirOwnLayers) {
    // The ids belong to the edges by position. The empty ones stand at the edges that have colour
    // 1 of their own and need no layer.
    ZxDbObjectId layers[4] = {db.addLayer(L"Green", ZxCmEntityColor(0xC2000000 | kGreen))->objectId(),
                              {},
                              db.addLayer(L"Blue", ZxCmEntityColor(0xC2000000 | kBlue))->objectId(),
                              {}};
    ZxGiVisualStyle style(2);
    style.setTrait(7, 2);
    view->setVisualStyle(style);
    for (const bool isMesh : {false, true})
        for (const bool byJobs : {false, true}) {
            SCOPED_TRACE(testing::Message() << isMesh << byJobs);
            // This setting is global and outlives the test, so it is put back to false at the end.
            Spanlet::global()->config()->gsPath = byJobs;
            Entity* entity = add({}, trueColor(kRed), [&](ZxGiSubEntityTraits&, auto& geometry) {
                const int16_t colors[] = {256, 1, 256, 1};
                ZxGiEdgeData edges;
                edges.setColors(colors);
                edges.setLayerIds(layers);
                // Below and above, then the sides, or once round.
                const ZxGePoint3d corners[] = {{20, 20, 0}, {80, 20, 0}, {20, 80, 0}, {80, 80, 0}};
                const int32_t faces[] = {4, 0, 1, 3, 2};
                if (isMesh)
                    geometry.mesh(2, 2, corners, &edges, nullptr, nullptr, false);
                else
                    geometry.shell(4, corners, 5, faces, &edges, nullptr, nullptr, nullptr, false);
            });
            draw();
            // Each side of the square is 60 long, and one side is by the green layer and one by
            // the blue. For a mesh the entries mean other sides than for a shell, but the lengths
            // are the same.
            EXPECT_NEAR(count(kGreen), 60, 2);
            EXPECT_NEAR(count(kBlue), 60, 2);
            // Only the layer changes, not the entity, and the edge must follow. The next call to
            // modify restores green, because the following rounds count it again.
            db.modify<ZxDbLayerTableRecord>(layers[0],
                                            [](auto& record) { record.setColor(ZxCmEntityColor(0xC2FF00FF)); });
            draw();
            EXPECT_NEAR(count(0xFF00FF), 60, 2);
            db.modify<ZxDbLayerTableRecord>(layers[0],
                                            [](auto& record) { record.setColor(ZxCmEntityColor(0xC200FF00)); });
            db.erase(entity->objectId());
        }
    Spanlet::global()->config()->gsPath = false;
}

TEST_P(Looks, spheresHaveNoOutlinesOnTheirPoles) {
    ZxGiVisualStyle style(8);
    style.setTrait(Style::kEdges, Style::kFacetEdges);
    style.setTrait(Style::kEdgeDisplay, Style::kSilhouettes);
    style.setTrait(Style::kCreaseAngle, 40.0);
    style.setTrait(Style::kSilhouetteWidth, 6);
    view->setVisualStyle(style);
    add({}, trueColor(kRed), [](auto&, auto& geometry) { geometry.sphere({0, 0, 0}, 40); });
    // The pole at height 40 appears 40 * 40 / 64, about 25 pixels, above the middle. The window
    // from row 70 to 80 surrounds it, where the triangles of the ball are narrow and an outline
    // could start wrongly.
    view->setView({0, -40, 50}, {0, 0, 0}, {0, 0, 1}, kSize, kSize, ZxGsView::kParallel);
    draw();
    for (int x = 40; x <= 60; ++x)
        for (int y = 70; y <= 80; ++y)
            EXPECT_GT(red(pixel(x, y)), 50) << x << " " << y;
}

TEST_P(Looks, whatLiesOnUprightFacesCoversThemInTheOrderDrawn) {
    // The scripts refer to this variable and read it when they run. Changing it has no effect on
    // the picture until the entity is announced as changed, which shown() does before it draws.
    double gap = 0; // between the body's front and what lies on it
    const auto sheet = [&](double from, double to) {
        // The corners are copied because the parameters end with this call, while the gap is
        // referred to so that it can be changed later.
        return [=, &gap](ZxGiSubEntityTraits&, auto& geometry) {
            const ZxGePoint3d corners[] = {{from, -gap, from}, {to, -gap, from}, {to, -gap, to}, {from, -gap, to}};
            geometry.polygon(4, corners);
        };
    };
    const auto words = [&gap](ZxGiSubEntityTraits&, auto& geometry) {
        ZxGiTextStyle style;
        style.setFont(L"DejaVu Sans", true, false, 0, kPitchVariable, kFamilySwiss);
        style.setTextSize(20);
        geometry.text({5, -gap, 40}, {0, -1, 0}, {1, 0, 0}, L"Ab", -1, false, style);
    };
    const auto body = [](ZxGiSubEntityTraits&, auto& geometry) {
        geometry.box({0, 0, 0}, {60, 0, 0}, {0, 60, 0}, {0, 0, 60});
    };
    Entity* entity = add({}, trueColor(kBlue), body, trueColor(kRed), sheet(11.3, 35.7), trueColor(kGreen),
                         sheet(17.9, 42.1), trueColor(0xFFFFFF), words);
    const auto shown = [&](Entity& e) {
        e.changed();
        draw();
        std::array<int, 3> counts{}; // red, green, white
        for (const uint32_t c : frame()) {
            // The faces are shaded, so a channel over 80 counts as lit. Red and green exclude the
            // other channels, and white needs all three.
            const bool r = (c >> 16 & 255) > 80, g = (c >> 8 & 255) > 80, b = (c & 255) > 80;
            counts[0] += r && !g && !b;
            counts[1] += g && !r && !b;
            counts[2] += r && g && b;
        }
        return counts;
    };
    for (const int type : {2, 8})
        for (const auto projection : {ZxGsView::kParallel, ZxGsView::kPerspective}) {
            view->setVisualStyle(ZxGiVisualStyle(type));
            view->setView({110, -170, 130}, {30, 0, 30}, {0, 0, 1}, kSize, kSize, projection);
            // With half a unit of air the depths alone give the right order, which makes this the
            // reference. With no gap the sheets and letters share the plane of the body's front,
            // and the order of drawing has to give nearly the same counts.
            gap = 0.5;
            const std::array<int, 3> apart = shown(*entity);
            gap = 0;
            const std::array<int, 3> touching = shown(*entity);
            for (size_t i = 0; i < 3; ++i) {
                EXPECT_GT(apart[i], 50) << i;
                // The allowance grows with the count: for 500 pixels it is 34. The check for more
                // than 50 before it keeps an empty picture from passing.
                EXPECT_NEAR(touching[i], apart[i], 0.06 * apart[i] + 4) << i << " in style " << type;
            }
        }
}

/// However flat a face is seen: a floor, a wall and a roof.
TEST_P(Looks, textsShowOnFacesSeenFromTheSide) {
    auto* faces = db.addLayer(L"Faces");
    view->setVisualStyle(ZxGiVisualStyle(8));
    const auto redPixels = [&] {
        // Counts what is clearly red and not mixed with the blue of the face, so letters partly
        // sunk into the face would lower the number.
        draw();
        const std::vector<uint32_t> picture = frame();
        return int(std::ranges::count_if(picture, [](uint32_t c) { return red(c) > 80 && blue(c) < 40; }));
    };
    const ZxGeVector3d right(1, 0, 0);
    for (const double tilt : {0.0, 35.0, 90.0}) {
        const double radians = tilt * std::numbers::pi / 180;
        // The normal follows from the two directions of the plane: a tilt of 0 gives (0, 0, 1),
        // the floor, and 90 gives (0, -1, 0), an upright wall.
        const ZxGeVector3d up(0, std::cos(radians), std::sin(radians)), normal = right.crossProduct(up);
        const auto at = [=](double x, double y) { return ZxGePoint3d() + right * x + up * y; };
        Entity* body = add(faces->objectId(), trueColor(kBlue),
                           script::shell({at(-50, -50), at(50, -50), at(50, 50), at(-50, 50)}, {4, 0, 1, 2, 3}));
        Entity* words = add({}, trueColor(kRed), [=](auto&, auto& geometry) {
            // The first text keeps the font that a new style has, the second one sets a font of
            // its own, so both ways of drawing letters are covered if they differ.
            ZxGiTextStyle style;
            style.setTextSize(40);
            geometry.text(at(-45, 2), normal, right, L"LINE", -1, false, style);
            style.setFont(L"DejaVu Sans", true, false, 0, kPitchVariable, kFamilySwiss);
            geometry.text(at(-45, -45), normal, right, L"Area", -1, false, style);
        });
        for (const double angle : {60.0, 20.0, 8.0, 3.0})
            for (const auto projection : {ZxGsView::kParallel, ZxGsView::kPerspective}) {
                const double height = angle * std::numbers::pi / 180;
                // This direction lies within the plane. The eye is raised from it by the angle, so
                // at 3 degrees it is only about 10 units above the plane at a distance of 200.
                const ZxGeVector3d aside = (up * -2 + right).normal();
                view->setView(ZxGePoint3d() + (aside * std::cos(height) + normal * std::sin(height)) * 200, {}, normal,
                              kSize, kSize, projection);
                // First the words are counted alone with the layer of the faces switched off, then
                // with the face under them. The face may take or add only about 5 percent.
                db.modify<ZxDbLayerTableRecord>(faces->objectId(), [](auto& record) { record.setOff(true); });
                const int all = redPixels();
                db.modify<ZxDbLayerTableRecord>(faces->objectId(), [](auto& record) { record.setOff(false); });
                EXPECT_GT(all, 30);
                EXPECT_NEAR(redPixels(), all, 0.05 * all + 3) << tilt << ", seen at " << angle;
            }
        db.erase(body->objectId());
        db.erase(words->objectId());
    }
}

/// What is brought before faces doesn't show through others.
TEST_P(Looks, thinWallsHideTheFloorBehindThem) {
    view->setVisualStyle(ZxGiVisualStyle(8));
    add({}, trueColor(kBlue), [](auto&, auto& geometry) {
        geometry.box({-50, -50, -1}, {100, 0, 0}, {0, 100, 0}, {0, 0, 1});
        // The wall is only half a unit thick, and the first red line lies half a unit behind it.
        // Lines are brought towards the eye to show on the floor they lie on, and that must stay
        // less than the distance to the front of the wall.
        geometry.box({-50, -20, 0}, {100, 0, 0}, {0, 0.5, 0}, {0, 0, 30});
    });
    add({}, trueColor(kRed), [](auto&, auto& geometry) {
        // The points are a temporary array that lives until the call has returned, which is long
        // enough for the pointer passed to it.
        for (double y = -19; y < 50; y += 2)
            geometry.polylineWithNormal(2, std::array<ZxGePoint3d, 2>{{{-50, y, 0}, {50, y, 0}}}.data(), nullptr, -1);
    });
    for (const double angle : {25.0, 10.0, 3.0, 0.0}) {
        const double height = angle * std::numbers::pi / 180;
        view->setView(ZxGePoint3d(0, -200 * std::cos(height), 200 * std::sin(height)), {}, {0, 0, 1}, kSize, kSize,
                      ZxGsView::kParallel);
        draw();
        // The wall's foot, in pixels from below; up to two pixels above it belong to the floor's edge.
        const int foot = kSize / 2 + int(std::round(-20 * std::sin(height)));
        const int top = foot + int(30 * std::cos(height));
        for (int y = foot + 3; y < top - 1; ++y)
            EXPECT_LT(red(pixel(50, y)), 40) << angle << " at " << y;
    }
}

// The parameter gives each test two runs, named "threaded" for true and "inPlace" for false, so a
// failure tells in which way of working it happened.
INSTANTIATE_TEST_SUITE_P(Threading, Looks, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });
