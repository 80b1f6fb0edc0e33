/*
 * Checks how lines are drawn, mostly by reading the pixels of a small picture: order and depth,
 * clipping, widths, round curves, and the dashes, dots, shapes and texts of linetypes. A test adds
 * entities, sets the view, calls draw() and then looks at pixel() or frame(), which give what the
 * last draw left. An entity or layer that is edited in place has to be told with changed() before
 * the next draw. Many tests look from afar first and from near afterwards, because curves and
 * dashes prepared for one size must be right at the other.
 */
#include "drawing/DrawingFixture.h"
#include "drawing/OtherWindow.h"
#include "host/QorInternalServices.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxDbViewport.h"
#include "host/ZxGiClipBoundary.h"
#include "host/ZxGiPolyline.h"
#include "host/ZxGiTextStyle.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"
#include "host/ZxQorIntGraphicsKernel.h"
#include "host/ZxQorIntModel.h"
#include "scene/GsContainer.h"
#include "scene/GsNode.h"
#include "scene/GsNodeRegistry.h"

#include <numbers>
#include <set>

namespace {

// Its add() for polylines hides the one of the base class, so tests call DrawingFixture::add by
// its full name when they want an entity made of script steps.
class Lines : public DrawingFixture {
protected:
    // Puts a polyline on the red layer. With plinegen the dashes run on through the vertices,
    // without it each segment starts the pattern anew. The database takes the polyline over; the
    // pointer returned is for later edits and for erasing.
    ZxDbPolyline* add(std::vector<ZxDbPolyline::Vertex> vertices, ZxDbObjectId linetype, bool plinegen,
                      double thickness = 0) {
        auto polyline = std::make_unique<ZxDbPolyline>();
        polyline->vertices = std::move(vertices);
        polyline->setPlinegen(plinegen);
        polyline->setThickness(thickness);
        polyline->setLinetypeId(linetype);
        return db.addEntity(std::move(polyline), red);
    }
    // Looks at the pixel and its eight neighbours, so a line may be rounded by one pixel. A false
    // result says more than one about a single pixel: all nine are background.
    bool isDrawn(int x, int y) {
        for (int dx = -1; dx <= 1; ++dx)
            for (int dy = -1; dy <= 1; ++dy)
                if (pixel(x + dx, y + dy) != kBackground)
                    return true;
        return false;
    }

    // Both corners belong to the area: count(12, 12, 20, 18) looks at 9 * 7 = 63 pixels.
    int count(int x0, int y0, int x1, int y1) {
        int n = 0;
        for (int y = y0; y <= y1; ++y)
            for (int x = x0; x <= x1; ++x)
                n += pixel(x, y) != kBackground;
        return n;
    }

    ZxDbObjectId red = db.addLayer(L"Red", ZxCmEntityColor(0xC2FF0000))->objectId();
    // A dash of 12 and a gap of 8. At one unit a pixel, a line that starts at x = 10 has dashes
    // from 10 to 22, 30 to 42, 50 to 62 and so on, which is where the pixels checked below come
    // from.
    ZxDbLinetypeTableRecord* dashed = db.addLinetype(L"DASHED", {12, -8});
};

// Each red line lies on the middle of a green one that is added after it. It runs the other way
// and lacks the vertex at 0.37, so the depths of the two are rounded differently; the green one
// must win all the same, in both projections.
TEST_P(Lines, laterOnesCoverThoseTheyLieOnInTiltedViews) {
    for (int i = 0; i < 8; ++i) {
        const ZxGePoint3d start(10 + i, 8.0 * i, 0);
        const ZxGeVector3d way(70 + i, 37 - 2.5 * i, 0);
        DrawingFixture::add({}, trueColor(kRed), script::line(start + way * 0.9, start + way * 0.1));
        DrawingFixture::add({}, trueColor(kGreen), script::polyline({start, start + way * 0.37, start + way}));
    }
    for (const auto projection : {ZxGsView::kParallel, ZxGsView::kPerspective}) {
        view->setView({70, -40, 90}, {50, 40, 0}, {0, 0, 1}, 130, 130, projection);
        draw();
        int red = 0, green = 0;
        // The top byte is masked off, as the colours compared with have none.
        for (const uint32_t color : frame()) {
            red += (color & 0xFFFFFF) == kRed;
            green += (color & 0xFFFFFF) == kGreen;
        }
        EXPECT_LE(red, 2) << projection; // a step of the earlier line may lie one pixel farther on
        EXPECT_GT(green, 300) << projection;
    }
}

// The point given twice makes a segment without length, which has no direction to build a width
// from. The boundary's two points are corners of a rectangle from x = 20 to 60, so 30 and 50 show
// and 10 and 80 don't.
TEST_P(Lines, wideOnesWithDoubledPointsCanBeClipped) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    ZxGiClipBoundary boundary;
    boundary.points.append({20, 0});
    boundary.points.append({60, 100});
    DrawingFixture::add(
        {}, [=](auto&, auto& geometry) { geometry.pushClipBoundary(&boundary); },
        script::polyline({{10, 50, 0}, {40, 50, 0}, {40, 50, 0}, {90, 50, 0}}),
        [](auto&, auto& geometry) { geometry.popClipBoundary(); })
        ->setLineWeight(100);
    draw();
    EXPECT_EQ(pixel(10, 50), kBackground);
    EXPECT_NE(pixel(30, 50), kBackground);
    EXPECT_NE(pixel(50, 50), kBackground);
    EXPECT_EQ(pixel(80, 50), kBackground);
}

/// Thin lines on a boundary are kept, and rounding, which differs from mesh to mesh, has no say in it. Heavy ones show
/// the half that lies within, as at the edge of a window.
TEST_P(Lines, onAClipBoundaryShowWhatLiesWithin) {
    // The lines come in four kinds, by i % 4: a thin one along the boundary at x = 50.3, a heavy
    // one along it, and heavy ones that lead away from it to the left and to the right. Pixel 49
    // has its centre within the boundary, pixel 50, with its centre at 50.5, just outside.
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    ZxGiClipBoundary boundary;
    boundary.points.append({10.1, 0});
    boundary.points.append({50.3, 100});
    // Scales first and shifts after that. The factor of a third can't be stored exactly, which
    // brings in the rounding that mustn't matter.
    const auto place = [](double x, double y) {
        return ZxGeMatrix3d::translation({x, y, 0}) * ZxGeMatrix3d::scaling(1 / 3.0, 1 / 3.0, 1);
    };
    for (int i = 0; i < 12; ++i) {
        const double y = 6.5 + 8 * i;
        // After scaling, the upright lines are 4 units high and the level ones 20 long. The one to
        // the left ends at 30.3, so of the four kinds it alone reaches pixel 40.
        const auto line = i % 4 < 2    ? script::polyline({{0, -6, 0}, {0, 6, 0}})
                          : i % 4 == 2 ? script::polyline({{0, 0, 0}, {-60, 0, 0}})
                                       : script::polyline({{0, 0, 0}, {60, 0, 0}});
        DrawingFixture::add(
            {}, [=](auto&, auto& geometry) { geometry.pushClipBoundary(&boundary); },
            script::pushTransform(place(50.3, y)), line, script::popTransform(),
            [](auto&, auto& geometry) { geometry.popClipBoundary(); })
            ->setLineWeight(i % 4 == 0 ? 0 : 100);
    }
    draw();
    for (int i = 0; i < 12; ++i) {
        const int y = 6 + 8 * i;
        EXPECT_EQ(pixel(50, y) != kBackground, i % 4 == 0) << i << ": a thin line";
        EXPECT_EQ(pixel(49, y) != kBackground, i % 4 != 0) << i << ": half a line, or of its round end";
        EXPECT_EQ(pixel(51, y), kBackground) << i;
        EXPECT_EQ(pixel(40, y) != kBackground, i % 4 == 2) << i;
    }
}

/// To the pixel, whatever the boundary is like and however one looks at it.
TEST_P(Lines, heavyOnesAreCutAsAreasAre) {
    // Draws the same heavy lines whole and cut, and an area cut by the same boundaries. A pixel of
    // the cut lines should be red just where both the whole lines and the area are.
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    // Ten points, in turn at full and at half reach, 36 degrees apart. The extra 0.1 turns the
    // star so that its edges don't run along rows or columns of pixels.
    const auto star = [](double size) {
        ZxGiClipBoundary boundary;
        for (int i = 0; i < 10; ++i) {
            const double angle = i * std::numbers::pi / 5 + 0.1, reach = i % 2 ? size / 2 : size;
            boundary.points.append({50 + reach * std::cos(angle), 50 + reach * std::sin(angle)});
        }
        return boundary;
    };
    ZxGiClipBoundary box;
    box.points.append({25, 25}), box.points.append({75, 70});
    struct Case {
        const char* name;
        std::vector<ZxGiClipBoundary> boundaries;
        bool isInverted = false;
    };
    const Case cases[]{{"a rectangle", {box}},
                       {"a star", {star(45)}},
                       {"a hole", {star(30)}, true},
                       {"a star in a rectangle", {box, star(40)}}};
    for (const Case& one : cases) {
        const char* const name = one.name;
        // The switch belongs to the kernel and outlasts a case, so every case sets it and the test
        // puts it back to 0 at the end.
        kernel->setGlobalSwitch(one.isInverted);
        // The entity keeps a copy of the boundaries, as it draws later than this call. The area is
        // larger than the view, so it shows the boundary's whole inside. As many boundaries are
        // popped as were pushed.
        const auto add = [&](bool isCut, bool isArea) {
            Entity* const made = DrawingFixture::add(
                {}, trueColor(kRed), [=, boundaries = one.boundaries](auto& traits, auto& geometry) {
                    for (const ZxGiClipBoundary& boundary : boundaries)
                        if (isCut)
                            geometry.pushClipBoundary(&boundary);
                    if (isArea)
                        rectangle(-200, -200, 300, 300)(traits, geometry);
                    for (int i = 0; i < 10 && !isArea; ++i)
                        script::polyline({{5, 8.0 + i * 9, 0}, {i * 10.0, 50, 0}, {95, 91.0 - i * 9, 0}})(traits,
                                                                                                          geometry);
                    for (size_t i = 0; i < boundaries.size() && isCut; ++i)
                        geometry.popClipBoundary();
                });
            made->setLineWeight(100);
            return made;
        };
        Entity* const things[]{add(false, false), add(true, false), add(true, true)};
        for (const bool isTilted : {false, true}) {
            if (isTilted)
                view->setView({50, -60, 120}, {50, 50, 0}, {0, 0, 1}, 100, 100, ZxGsView::kPerspective);
            else
                lookAt({0, 0, 0});
            std::vector<uint32_t> whole, cut, area;
            for (std::vector<uint32_t>* const picture : {&whole, &cut, &area}) {
                // The second argument of erase says whether the thing goes or comes back. All but
                // one go, so each of the three pictures shows a single thing.
                for (Entity* const thing : things)
                    db.erase(thing->objectId(), thing != things[picture == &whole ? 0 : picture == &cut ? 1 : 2]);
                draw();
                *picture = frame();
            }
            int beside = 0, missing = 0;
            // The first and last row are left out, so the neighbours one row up and down stay
            // inside of the picture.
            for (int at = kSize + 1; at < kSize * kSize - kSize - 1; ++at) {
                // Counts the pixel and its four neighbours in the area. With 0 it lies well
                // outside, where no line may show; with 5 it lies well inside, where no line may
                // be missing. Between them is the rim, and no error is counted there.
                int around = 0; // at the rim of the area both may round
                for (const int step : {-kSize, -1, 0, 1, kSize})
                    around += (area[size_t(at + step)] & 0xFFFFFF) == kRed;
                const bool isShown = (cut[size_t(at)] & 0xFFFFFF) == kRed;
                beside += around == 0 && isShown;
                missing += around == 5 && !isShown && (whole[size_t(at)] & 0xFFFFFF) == kRed;
            }
            EXPECT_EQ(beside, 0) << name << isTilted;
            EXPECT_LE(missing, 2) << name << isTilted; // rims of lines may round, too
            // The whole lines meet the middle of the picture at a vertex, so the pixel there gives
            // their colour. Without this check, two empty pictures would pass.
            EXPECT_GT(std::ranges::count(cut, whole[kSize * 50 + 50]), 200) << name << isTilted;
        }
        for (Entity* const thing : things)
            db.erase(thing->objectId());
    }
    kernel->setGlobalSwitch(0);
}

/// A seam, a ring or a waterline: seen steeply, half of its width lies behind the body, as far as its plane goes.
TEST_P(Lines, levelOnesShowWholeOnBodies) {
    // The line runs at a height of 25 along the two sides of the box that face the eye. Its green
    // pixels are counted without a body first, and that number must hold within three percent with
    // a body added before the line and with one added after it.
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    const auto body = [&] {
        return DrawingFixture::add({}, trueColor(kBlue), [](auto&, auto& geometry) {
            geometry.box({20, 20, 0}, {60, 0, 0}, {0, 60, 0}, {0, 0, 40});
        });
    };
    const auto greens = [&] {
        draw();
        return double(std::ranges::count(frame(), 0xFF000000 | kGreen));
    };
    // Two equal boxes, one on either side of the line in the order of drawing. Erasing and
    // restoring them chooses which one is there, without changing that order.
    Entity* const before = body();
    Entity* const line =
        DrawingFixture::add({}, trueColor(kGreen), script::polyline({{20, 20, 25}, {80, 20, 25}, {80, 80, 25}}));
    Entity* const after = body();
    for (const int weight : {0, 200}) {
        line->setLineWeight(weight);
        line->changed();
        for (const ZxGsView::Projection projection : {ZxGsView::kParallel, ZxGsView::kPerspective}) {
            SCOPED_TRACE(testing::Message() << "weight " << weight << ", projection " << projection);
            view->setView({160, -150, 50}, {50, 50, 20}, {0, 0, 1}, 100, 100, projection);
            db.erase(before->objectId(), true);
            db.erase(after->objectId(), true);
            const double whole = greens();
            ASSERT_GT(whole, 50);
            db.erase(before->objectId(), false);
            EXPECT_NEAR(greens(), whole, 0.03 * whole) << "on a body";
            db.erase(before->objectId(), true);
            db.erase(after->objectId(), false);
            EXPECT_NEAR(greens(), whole, 0.03 * whole) << "on one that is drawn later";
        }
    }
    // What spares the line from bodies must not go too far: a later area in the line's own plane
    // covers it completely.
    DrawingFixture::add({}, trueColor(kRed), script::fill(kFillAlways),
                        script::polygon({{-200, -200, 25}, {300, -200, 25}, {300, 300, 25}, {-200, 300, 25}}));
    EXPECT_EQ(greens(), 0) << "below an area of its plane";
    db.erase(line->objectId(), true);
    // This line runs 5 units behind the faces and 5 below the top of the box, so it has to stay
    // hidden however wide the allowance for lines on faces is drawn by weight or view.
    DrawingFixture::add({}, trueColor(kGreen), script::polyline({{25, 25, 35}, {75, 25, 35}, {75, 75, 35}}));
    view->setView({160, -150, 50}, {50, 50, 20}, {0, 0, 1}, 100, 100, ZxGsView::kParallel);
    EXPECT_EQ(greens(), 0) << "within a body";
}

/// Their edges, kerbs and feet lie on the ground as well, which must not cover half of them.
TEST_P(Lines, heavyOnesOfSlopesShowWholeInPlans) {
    // The ramp rises from 0 at y = 30 to 20 at y = 70, and its foot lies in the plane of the blue
    // ground. Seen from above, the heavy line at the foot has one half over the ramp and the other
    // over the ground, and neither may hide its half.
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    const std::vector<ZxGePoint3d> ramp{{10, 30, 0}, {90, 30, 0}, {90, 70, 20}, {10, 70, 20}};
    std::vector<ZxGePoint3d> frame = ramp;
    frame.push_back(ramp.front());
    const auto area = [&] {
        return DrawingFixture::add({}, trueColor(kRed), script::fill(kFillAlways), script::polygon(ramp));
    };
    const auto line = [&](std::vector<ZxGePoint3d> points) {
        Entity* const made = DrawingFixture::add({}, trueColor(kGreen), script::polyline(std::move(points)));
        made->setLineWeight(200);
        return made;
    };
    DrawingFixture::add({}, trueColor(kBlue), rectangle(0, 0, 100, 100));
    // Counts green along the column x = 50, from y = 10 to 49. The outline's upper edge at y = 70
    // and its sides at x = 10 and 90 are out of reach, so the number is the width of the line at
    // the foot.
    const auto greenAtTheFoot = [&] {
        draw();
        int count = 0;
        for (int y = 10; y < 50; ++y)
            count += pixel(50, y) == kGreen;
        return count;
    };
    Entity* const level = line({{10, 30, 0}, {90, 30, 0}});
    const int width = greenAtTheFoot();
    EXPECT_GT(width, 5);
    Entity* const filled = area();
    EXPECT_NEAR(greenAtTheFoot(), width, 1) << "at the foot of a ramp";
    db.erase(level->objectId());
    EXPECT_EQ(greenAtTheFoot(), 0);
    line(frame);
    EXPECT_NEAR(greenAtTheFoot(), width, 1) << "around a ramp";
    db.erase(filled->objectId());
    EXPECT_NEAR(greenAtTheFoot(), width, 1) << "alone";
    area();
    // The outline lies in the plane of the ramp, so a ramp drawn after it covers the inner half,
    // and the half on the ground remains.
    EXPECT_NEAR(greenAtTheFoot(), width / 2, 1) << "below a ramp that is drawn later";
}

TEST_P(Lines, endlessOnesReachTheHorizon) {
    // The line has no end in either direction. Looked at along its way, it should run from the
    // lower part of the picture up to the horizon, in a strip of eleven columns that leaves room
    // for rounding.
    DrawingFixture::add({}, trueColor(kRed), [](auto&, auto& geometry) { geometry.xline({50.5, 0, 0}, {50.5, 1, 0}); });
    view->setView({50, -30, 12}, {50, 0, 0}, {0, 0, 1}, 40, 40, ZxGsView::kPerspective);
    draw();
    EXPECT_GT(count(45, 0, 55, 99), 60);
}

/// Whether they end just below the view or go on behind the eye makes no difference to what is seen.
TEST_P(Lines, withWidthsMayRunPastTheEye) {
    // The eye stands at y = 0 and the lines come towards it from y = 200. Ending at 5 or at -500
    // must give nearly the same picture, though in the second case part of each line lies behind
    // the eye, where it can't be projected.
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    view->setView({50, 0, 17}, {50, 40, 10}, {0, 0, 1}, 60, 60, ZxGsView::kPerspective);
    struct Kind {
        const char* name;
        int weight, otherWeight;
        double width;
    };
    for (const Kind& kind :
         {Kind{"heavy", 100, 100, 0}, Kind{"light and heavy", 0, 100, 0}, Kind{"bands", 0, 0, 0.05}}) {
        // Erases its lines again before it returns. No draw follows, so frame() still holds the
        // picture with them, and the next call starts without lines.
        const auto shown = [&](double end) {
            std::vector<ZxDbObjectId> lines;
            for (int x = 30; x <= 70; x += 10) {
                const auto vertex = [&](double y) {
                    return ZxDbPolyline::Vertex{{double(x), y}, 0, kind.width, kind.width};
                };
                auto* const line = add({vertex(200), vertex(100), vertex(end)}, {}, false);
                // Lines at x = 30, 50 and 70 get the first weight, those at 40 and 60 the other,
                // so in the second case light and heavy lines take turns.
                line->setLineWeight(x % 20 ? kind.weight : kind.otherWeight);
                lines.push_back(line->objectId());
            }
            draw();
            for (const ZxDbObjectId line : lines)
                db.erase(line);
            return frame();
        };
        const std::vector<uint32_t> cut = shown(5), whole = shown(-500);
        int differing = 0;
        for (size_t i = 0; i < cut.size(); ++i)
            differing += cut[i] != whole[i];
        EXPECT_GT(std::ranges::count(cut, 0xFFFF0000), 100) << kind.name;
        EXPECT_LE(differing, 80) << kind.name; // a pixel's rounding
    }
}

// Both rings belong to one entity and measure 0.2 units, a fifth of a pixel. If simplifying them
// to dots joined one to the other, a line of some 80 pixels would lie between them; at most 4 may
// be lit in all.
TEST_P(Lines, farApartStayApartWhereEachIsADot) {
    const auto ring = [](double x) {
        std::vector<ZxGePoint3d> points;
        for (int i = 0; i <= 12; ++i)
            points.emplace_back(x + 0.1 * std::cos(i * std::numbers::pi / 6),
                                50.5 + 0.1 * std::sin(i * std::numbers::pi / 6), 0);
        return script::polyline(points);
    };
    DrawingFixture::add({}, trueColor(kRed), ring(10), ring(90));
    draw();
    EXPECT_GT(count(8, 48, 12, 52), 0);
    EXPECT_GT(count(88, 48, 92, 52), 0);
    EXPECT_LE(count(0, 0, 99, 99), 4);
}

TEST_P(Lines, lettersHaveNoDashes) {
    const auto text = [](auto&, auto& geometry) {
        ZxGiTextStyle style;
        style.setTextSize(20);
        geometry.text({10, 40, 0}, ZxGeVector3d::kZAxis, {1, 0, 0}, L"MW", -1, false, style);
    };
    // Drawn without a linetype first, to learn how many pixels the letters have. With the dashed
    // one the number must be the same, as a gap in a stroke would lower it.
    Entity* whole = DrawingFixture::add({}, trueColor(kRed), text);
    draw();
    const auto shown = count(0, 0, 99, 99);
    EXPECT_GT(shown, 50);
    db.erase(whole->objectId());
    DrawingFixture::add({}, trueColor(kRed), script::linetype(dashed->objectId()), text);
    draw();
    EXPECT_EQ(count(0, 0, 99, 99), shown);
}

/// The host cuts dashes only of what has an end: of endless lines it gets what the view shows.
TEST_P(Lines, endlessLinesHaveTheDashesOfTheHost) {
    // The pattern is 12 on and 8 off, so about 60 of 100 pixels in a row should be lit. The limits
    // of 45 and 75 leave room for where the pattern happens to begin, yet neither a solid line nor
    // a missing one fits between them.
    ZxDbLinetypeTableRecord* fence = db.addLinetype(L"FENCE", {12});
    fence->addDash(-8, fence->objectId());
    const auto line = [&](double y, bool isRay) {
        DrawingFixture::add({}, trueColor(kRed), script::linetype(fence->objectId()), [=](auto&, auto& geometry) {
            isRay ? geometry.ray({50, y, 0}, {51, y, 0}) : geometry.xline({50, y, 0}, {51, y, 0});
        });
    };
    line(20.5, false);
    line(40.5, true);
    line(5020.5, false);
    // Each view has its own part.
    view->setViewport({0, 0, 99, 49});
    ZxGsView* other = kernel->createView();
    other->setViewport({0, 50, 99, 99});
    device->add(other);
    showModelSpace(db, other, model);
    // The two views look at places 2000 units apart, each 50 units high with y = 25 in its middle.
    // The line at y = 20.5 therefore lies in row 20 of the lower half and in row 70 of the
    // picture.
    other->setView({-2000, 25, 100}, {-2000, 25, 0}, {0, 1, 0}, 100, 50, ZxGsView::kParallel);
    view->setView({50, 25, 100}, {50, 25, 0}, {0, 1, 0}, 100, 50, ZxGsView::kParallel);
    draw();
    for (const int y : {20, 70}) {
        EXPECT_GT(count(0, y, 99, y), 45);
        EXPECT_LT(count(0, y, 99, y), 75);
    }
    device->erase(other);
    kernel->deleteView(other);
    view->setViewport({0, 0, kSize - 1, kSize - 1});
    // Each corner is a place far along one of the lines: at x = 3000 the view lies wholly on the
    // ray, and at y = 5000 the third line takes the place of the first in row 20.
    for (const ZxGePoint3d& corner : {ZxGePoint3d(0, 0, 0), ZxGePoint3d(3000, 0, 0), ZxGePoint3d(0, 5000, 0)}) {
        lookAt(corner);
        draw();
        const int shown = count(0, 20, 99, 20);
        EXPECT_GT(shown, 45) << corner.x;
        EXPECT_LT(shown, 75) << corner.x;
        // The ray starts at x = 50. From the first corner it fills the right half alone, from x =
        // 3000 both halves, and from y = 5000 it is out of sight.
        EXPECT_EQ(count(0, 40, 48, 40) > 0, corner.x > 0);
        EXPECT_EQ(count(52, 40, 99, 40) > 0, corner.y == 0);
    }
}

TEST_P(Lines, endlessLinesWithTheDashesOfTheHostShowInEveryInsert) {
    // One block holds the endless line and three inserts show it, 30 units apart. The dashes are
    // made for what a view shows, so they must be there for each insert, and again after the view
    // has moved up by 300.
    ZxDbLinetypeTableRecord* fence = db.addLinetype(L"FENCE", {12});
    fence->addDash(-8, fence->objectId());
    auto* block = db.addBlock(L"Fence");
    auto entity = std::make_unique<Entity>();
    entity->setLinetypeId(fence->objectId());
    entity->world = {[](auto&, auto& geometry) { geometry.xline({20.5, 0, 0}, {20.5, 1, 0}); }};
    db.addEntity(std::move(entity), red, block->objectId());
    for (const double x : {0, 30, 60})
        DrawingFixture::add({}, script::pushTransform(ZxGeMatrix3d::translation({x, 0, 0})), script::draw(block),
                            script::popTransform());
    for (const double up : {0, 300}) {
        lookAt({0, up, 0});
        draw();
        for (const int x : {20, 50, 80}) {
            EXPECT_GT(count(x, 0, x, 99), 45) << x << ' ' << up;
            EXPECT_LT(count(x, 0, x, 99), 75) << x << ' ' << up;
        }
    }
}

// A bulge is the tangent of a quarter of the arc's angle, so 1 makes half a circle and two of them
// the ring of radius 40 about (50, 50). It is drawn thin, with a width, and with dashes that run
// on, whose single dash of 1000 outlasts the ring's 251 units.
TEST_P(Lines, roundPolylinesStayRoundFromNear) {
    const ZxDbObjectId unbroken = db.addLinetype(L"LONG", {1000, -1})->objectId();
    for (const auto& [width, runsOn] : {std::pair(0.0, false), {0.02, false}, {0.0, true}}) {
        ZxDbPolyline* ring = add({{{10, 50}, 1, width, width}, {{90, 50}, 1, width, width}},
                                 runsOn ? unbroken : db.continuousLinetype(), runsOn);
        ring->setClosed(true);
        ring->changed();
        lookAt({0, 0, 0});
        draw();
        // A hundred times nearer, half way between the quarters.
        const ZxGePoint3d place(50 + 40 * std::cos(1.1), 50 + 40 * std::sin(1.1), 0);
        // The up direction points away from the ring's centre, so the ring crosses the picture
        // from left to right at half height. A pixel is 0.01 units here: a ring of 64 sides would
        // lie up to 0.048 units inside of the circle, nearly 5 pixels, and be missed.
        view->setView(place + ZxGeVector3d(0, 0, 100), place, {std::cos(1.1), std::sin(1.1), 0}, 1, 1,
                      ZxGsView::kParallel);
        draw();
        for (const int x : {5, 50, 95})
            EXPECT_TRUE(isDrawn(x, 50)) << x;
        db.erase(ring->objectId());
    }
}

// With a thickness the curve becomes a wall, seen from above as a thin line. It is first shown
// where the whole circle is 7 pixels wide and then where its radius is 875 pixels, so corners
// chosen for the first view would stand out in the second.
TEST_P(Lines, curvesWithWallsAreRoundThoughTheyWereSmallAtFirst) {
    constexpr double kRadius = 35, kPixel = 0.04;
    const auto thickness = [](auto& traits, auto&) { traits.setThickness(20); };
    const auto circle = script::circle({50, 50, 0}, kRadius);
    const auto ellipse = [](auto&, auto& geometry) {
        geometry.ellipticalArc({50, 50, 0}, {0, 0, 1}, kRadius, kRadius, 0, 3, 0, kArcSimple);
    };
    for (const bool isEllipse : {false, true}) {
        const auto draws = [&](auto curve) {
            return DrawingFixture::add({}, trueColor(kRed), script::fill(kFillNever), thickness, curve);
        };
        const Entity* entity = isEllipse ? draws(ellipse) : draws(circle);
        const auto show = [&](const ZxGePoint3d& place, double pixel) {
            view->setView(place + ZxGeVector3d(0, 0, 100), place, {0, 1, 0}, kSize * pixel, kSize * pixel,
                          ZxGsView::kParallel);
            draw();
        };
        show({50, 50, 0}, 10);
        const ZxGePoint3d place(50 + kRadius * std::cos(1.234), 50 + kRadius * std::sin(1.234), 0);
        show(place, kPixel);
        EXPECT_GT(count(0, 0, 99, 99), 80) << isEllipse;
        for (int y = 0; y < kSize; ++y)
            for (int x = 0; x < kSize; ++x)
                if (pixel(x, y) != kBackground) {
                    // Turns the pixel into a place in the drawing: its centre lies x - 49.5 pixels
                    // beside the middle of the view. The distance to the circle's centre may then
                    // differ from the radius by 2.5 pixels.
                    const ZxGePoint3d drawn = place + ZxGeVector3d(x - 49.5, y - 49.5, 0) * kPixel;
                    ASSERT_NEAR(drawn.distanceTo({50, 50, 0}) / kPixel, kRadius / kPixel, 2.5) << isEllipse;
                }
        db.erase(entity->objectId());
    }
}

/// Their walls are flat up to the corners, and round along bends.
TEST_P(Lines, withThicknessLookLikeWhatTheyShow) {
    // Row 45 is read across the walls of a ring with 4 sides and of one with 48. Corners of 90
    // degrees must leave each wall in a shade of its own, while steps of 7.5 degrees count as a
    // bend, whose shade changes from pixel to pixel.
    view->setVisualStyle(Style(Style::kRendered));
    view->setView({50, -300, 90}, {50, 50, 10}, {0, 0, 1}, kSize, kSize, ZxGsView::kParallel);
    for (const int sides : {4, 48}) {
        std::vector<ZxGePoint3d> corners;
        // Runs to sides inclusive, which repeats the first corner and closes the ring.
        for (int i = 0; i <= sides; ++i) {
            const double angle = 2 * std::numbers::pi * i / sides + 0.5;
            corners.push_back({50 + 40 * std::cos(angle), 50 + 40 * std::sin(angle), 0});
        }
        const Entity* const ring = DrawingFixture::add(
            {}, trueColor(0xC0C0C0), script::fill(kFillNever), [](auto& traits, auto&) { traits.setThickness(30); },
            script::polyline(corners));
        draw();
        std::set<uint32_t> shades;
        for (int x = 15; x < 85; ++x)
            shades.insert(pixel(x, 45));
        EXPECT_TRUE(sides == 4 ? shades.size() < 5 : shades.size() > 20) << sides << ' ' << shades.size();
        db.erase(ring->objectId());
    }
}

TEST_P(Lines, ringsWithWidthsOrRunningDashesAreRoundWhenSeenNearer) {
    auto* unbroken = db.addLinetype(L"LONG", {1000, -1});
    // A ring of radius 1 from two half circles. The widths are set after add(), so changed() has
    // to follow. The dash of 1000 is far longer than the ring, which is thus closed with either
    // linetype.
    const auto ring = [&](double x, double width, ZxDbObjectId linetype) {
        ZxDbPolyline* made = add({{{x - 1, 50}, 1}, {{x + 1, 50}, 1}}, linetype, true);
        for (ZxDbPolyline::Vertex& vertex : made->vertices)
            vertex.startWidth = vertex.endWidth = width;
        made->setClosed(true);
        made->changed();
    };
    ring(20, 0.05, db.continuousLinetype());
    ring(50, 0, unbroken->objectId());
    ring(80, 0.05, unbroken->objectId());
    draw();
    for (const double x : {20, 50, 80}) {
        // The rings were about 2 pixels wide in the first draw. Now a unit takes 40 pixels, so the
        // points looked at below lie 40 pixels from the middle.
        view->setView({x, 50, 100}, {x, 50, 0}, {0, 1, 0}, 2.5, 2.5, ZxGsView::kParallel);
        draw();
        for (double angle = 0.1; angle < 2 * std::numbers::pi; angle += 0.2)
            EXPECT_TRUE(isDrawn(int(50 + 40 * std::cos(angle)), int(50 + 40 * std::sin(angle)))) << x << ' ' << angle;
    }
}

// Runs each test twice, with the parameter false and true, including the tests that come after
// this line: the test framework joins tests and parameters when the program starts.
INSTANTIATE_TEST_SUITE_P(Threading, Lines, testing::Bool(),
                         [](const auto& info) { return info.param ? "threaded" : "inPlace"; });

// The ring has a radius of 3000 and passes through (50, 50). Its 18850 units are shorter than the
// one dash of 100000, so it shows no gap with either linetype, and a missing pixel means that the
// curve lies in the wrong place.
TEST_P(Lines, largeArcsWithWidthsOrRunningDashesStayRoundWhereOneLooksFromNear) {
    constexpr double kRadius = 3000, kNear = 1.6;
    auto* unbroken = db.addLinetype(L"LONG", {100000, -1});
    for (const auto& [width, linetype, runsOn] :
         {std::tuple(0.03, db.continuousLinetype(), false), std::tuple(0.0, unbroken->objectId(), true),
          std::tuple(0.03, unbroken->objectId(), false), std::tuple(0.03, unbroken->objectId(), true)}) {
        SCOPED_TRACE(testing::Message() << width << runsOn);
        ZxDbPolyline* ring =
            add({{{50 - 2 * kRadius, 50}, 1, width, width}, {{50, 50}, 1, width, width}}, linetype, runsOn);
        ring->setClosed(true);
        ring->changed();
        lookAt({0, 0, 0});
        draw();
        // A step of 0.00111 is about 3.3 units along the ring, twice the width of the view. The
        // views thus fall between whatever corners the ring was first given, not just on them.
        for (double angle = -0.01; angle < 0.01; angle += 0.00111) {
            const ZxGePoint3d place(50 - kRadius + kRadius * std::cos(angle), 50 + kRadius * std::sin(angle), 0);
            view->setView(place + ZxGeVector3d(0, 0, 100), place, {0, 1, 0}, kNear, kNear, ZxGsView::kParallel);
            draw();
            EXPECT_TRUE(isDrawn(50, 50)) << angle;
        }
        db.erase(ring->objectId());
    }
}

TEST_P(Lines, arcsWithinPolylinesStayWhereTheyAreWhenOneLooksFromNear) {
    constexpr double kRadius = 3000, kNear = 0.4;
    // Gives a point on a circle of radius 3000 that passes through (50, 50) at angle 0.
    const auto place = [](double angle) {
        return ZxGePoint3d(50 - kRadius + kRadius * std::cos(angle), 50 + kRadius * std::sin(angle), 0);
    };
    const auto look = [&](double angle, double size) {
        view->setView(place(angle) + ZxGeVector3d(0, 0, 100), place(angle), {0, 1, 0}, size, size, ZxGsView::kParallel);
        draw();
    };
    for (const bool runsOn : {false, true}) {
        SCOPED_TRACE(runsOn);
        // The entity draws through references to place and runsOn, so it has to be erased before
        // the loop's body ends.
        auto* polyline = db.addEntity([&](ZxGiWorldDraw& draw) {
            const ZxGePoint3d points[] = {place(-0.6), place(-0.5), place(0), place(0.5)};
            // The flag of the third point makes it lie on an arc from the second point to the
            // fourth, while the piece before them stays straight. The views below follow the arc
            // on both sides of that third point.
            const uint8_t arcs[] = {0, 0, 1, 0};
            ZxGiPolyline line(4, points);
            line.setPerVertexArcFlags(arcs);
            line.setLinetypeGeneration(runsOn);
            draw.geometry().polyline(line);
            return true;
        });
        look(0, 800);
        for (double angle = -0.05; angle < 0.05; angle += 0.0037) {
            look(angle, kNear);
            EXPECT_TRUE(isDrawn(50, 50)) << angle;
        }
        db.erase(polyline->objectId());
    }
}

// Nothing is drawn before the near view, so the road's shape is made for it at once. The arcs
// swing by a tenth of half of their 90 units, 4.5 to either side, and the road reaches 20 from its
// middle, so it must cover all of the 4 units in view and the green line with them.
TEST_P(Lines, roundBandsCoverWhatLiesBelowThemWhenFirstSeenFromNear) {
    DrawingFixture::add({}, trueColor(kGreen), script::line({0, 50, 0}, {100, 50, 0}));
    std::vector<ZxDbPolyline::Vertex> road;
    for (int i = 0; i < 12; ++i)
        road.push_back({{50, i * 90.0 - 450}, i % 2 ? 0.1 : -0.1, 40, 40});
    add(std::move(road), db.continuousLinetype(), false);
    view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, 4, 4, ZxGsView::kParallel);
    draw();
    for (const uint32_t color : frame())
        EXPECT_EQ(color & 0xFFFFFF, kRed);
}

TEST_P(Lines, dashesRunOnThroughVerticesOrStartAnewAsThePolylineAsks) {
    const auto corner = [](double y) {
        return std::vector<ZxDbPolyline::Vertex>{{{10.5, y}}, {{35.5, y}}, {{90.5, y}}};
    };
    const auto arc = [](double y) { // a quarter of a circle about (35.5, y + 10)
        return std::vector<ZxDbPolyline::Vertex>{
            {{10.5, y}}, {{35.5, y}, std::tan(std::numbers::pi / 8)}, {{45.5, y + 10}}};
    };
    for (const bool cutByHost : {false, true}) {
        auto* linetype = cutByHost ? db.addLinetype(L"FENCE", {12}) : dashed;
        if (cutByHost)
            linetype->addDash(-8, linetype->objectId());
        const auto id = linetype->objectId();
        // The first segment of 25 holds a dash, a gap and 5 units of the next dash. Where the
        // pattern runs on, this dash ends at x = 42.5 and the next begins at 50.5; started anew at
        // 35.5, it ends at 47.5 and the gap lasts until 55.5. On the arc of 15.7 units the two
        // ways give 12 or 7 units of dash.
        ZxDbPolyline* lines[] = {add(corner(10.5), id, false), add(corner(20.5), id, true), add(arc(40.5), id, false),
                                 add(arc(60.5), id, true)};
        draw();
        SCOPED_TRACE(cutByHost);
        // After 25 units the pattern is in its second dash, 5 units in.
        EXPECT_TRUE(isDrawn(44, 10)) << "anew";
        EXPECT_FALSE(isDrawn(51, 10)) << "anew";
        EXPECT_FALSE(isDrawn(46, 20)) << "on";
        EXPECT_TRUE(isDrawn(53, 20)) << "on";
        EXPECT_TRUE(isDrawn(42, 43)) << "the arc has a dash of its own";
        EXPECT_FALSE(isDrawn(43, 64)) << "which it doesn't have when the pattern runs on";
        for (ZxDbPolyline* line : lines)
            db.erase(line->objectId());
    }
}

// A transparent line darkens each place where two of its pieces overlap. Two shades, background
// and line, show that the straight parts and the arc are blended once, also where they meet.
TEST_P(Lines, roundedPolylinesAreOfOneShadeAndTakeTheDashesOfTheirLayerAsNewOnesDo) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    auto* layer = db.addLayer(L"Blue", ZxCmEntityColor(0xC20000FF));
    layer->values.linetype = db.continuousLinetype();
    const double quarter = std::tan(std::numbers::pi / 8);
    for (const bool plinegen : {false, true}) {
        auto line = std::make_unique<ZxDbPolyline>();
        line->vertices = {{{10, 10}}, {{50, 10}, quarter}, {{80, 40}}, {{80, 90}}};
        line->setPlinegen(plinegen);
        line->setLineWeight(100);
        line->setTransparency(ZxCmTransparency(0x02000080));
        ZxDbPolyline* added = db.addEntity(std::move(line), layer->objectId());
        draw();
        std::set<uint32_t> shades;
        for (const uint32_t color : frame())
            shades.insert(color & 0xFFFFFF);
        EXPECT_EQ(shades.size(), 2u) << plinegen;

        layer->values.linetype = dashed->objectId();
        layer->changed();
        draw();
        // A window that has never shown the line must give the same picture as the one that saw
        // its layer change. Whether weights show is set for each device, so the new one needs it
        // as well.
        OtherWindow fresh(kernel, db);
        GetQorInternalServicesInstance()->setLineWeightDisplay(fresh.device, true);
        fresh.draw();
        EXPECT_EQ(frame(), fresh.frame()) << plinegen;
        db.erase(added->objectId());
        layer->values.linetype = db.continuousLinetype();
        layer->changed();
    }
}

// Each line is a whole number of patterns long, so the next dash would begin exactly at its end.
// Rounding must not leave a speck of that dash there. The scales are uneven so that the rounding
// falls differently from case to case.
TEST_P(Lines, endWithTheirGapWhereTheNextDashWouldBegin) {
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true); // shows the shortest dash
    auto* fence = db.addLinetype(L"FENCE", {0.1});
    fence->addDash(-0.2, fence->objectId()); // the host cuts it
    const auto plain = db.addLinetype(L"PLAIN", {0.1, -0.2})->objectId();
    const auto wide = [](auto& traits, auto&) { traits.setLineWeight(50); };
    for (int kind = 0; kind < 8; ++kind) {
        // Two kinds share a scale: the even one has its dashes cut by the host, the odd one
        // doesn't. At 28.3 a dash is 2.83 units long and the pattern 8.49.
        const double scale = std::array{28.3, 31.0, 33.7, 37.0}[size_t(kind / 2)];
        std::vector<ZxDbObjectId> lines;
        const double period = 0.3 * scale;
        const auto linetype = script::linetype(kind % 2 ? plain : fence->objectId(), scale);
        for (int i = 1; i < 9; ++i)
            lines.push_back(DrawingFixture::add({}, trueColor(kRed), wide, linetype,
                                                script::line({2, 11.0 * i, 0}, {2 + period * i, 11.0 * i, 0}))
                                ->objectId());
        draw();
        for (int i = 1; i < 9; ++i) {
            // The last dash is over well before the end, as a gap of two thirds of the pattern
            // follows it. The three columns about the end must therefore be empty.
            const int end = int(2 + period * i);
            EXPECT_GT(count(0, 11 * i - 1, end - 2, 11 * i + 1), i) << kind << ' ' << i;
            EXPECT_EQ(count(end - 1, 11 * i - 1, end + 1, 11 * i + 1), 0) << kind << ' ' << i;
        }
        for (const ZxDbObjectId line : lines)
            db.erase(line);
    }
}

// A dash of length 0 is a dot. On the line of 79 units they stand at 0, 10 and so on to 70, which
// makes 8; the circle's 125.7 units have room for 13.
TEST_P(Lines, dotsAreAsWideAsTheLine) {
    const auto dots = db.addLinetype(L"DOTS", {0, -10})->objectId();
    add({{{10.5, 10.5}}, {{89.5, 10.5}}}, dots, false);
    DrawingFixture::add({}, trueColor(kRed), script::linetype(dots), script::fill(kFillNever),
                        script::circle({50, 60, 0}, 20));
    draw();
    EXPECT_NEAR(count(0, 8, 99, 12), 8, 1);
    EXPECT_NEAR(count(0, 30, 99, 90), 13, 2);
    GetQorInternalServicesInstance()->setLineWeightDisplay(device, true);
    DrawingFixture::add(
        {}, trueColor(kRed), script::linetype(dots, 3), [](auto& traits, auto&) { traits.setLineWeight(100); },
        script::line({15, 20, 0}, {85, 20, 0}));
    draw();
    // At a scale of 3 the dots are 30 units apart, at x = 15, 45 and 75. With a weight each covers
    // more than 9 pixels, and nothing shows between them.
    EXPECT_GT(count(10, 18, 20, 22), 9);
    EXPECT_EQ(count(25, 18, 35, 22), 0);
    EXPECT_GT(count(40, 18, 50, 22), 9);
}

TEST_P(Lines, everyDotShowsHoweverTheViewIsTurned) {
    add({{{2, 50}}, {{98, 50}}}, db.addLinetype(L"DOTS", {0, -4})->objectId(), false);
    // Half a turn brings the line back onto itself, so 180 degrees are enough. In slanted views a
    // dot may fall between two pixels; it has to light at least one of them.
    for (int degrees = 0; degrees < 180; degrees += 5) {
        const double angle = degrees * std::numbers::pi / 180;
        view->setView({50.2, 50.1, 100}, {50.2, 50.1, 0}, {std::cos(angle), std::sin(angle), 0}, kSize, kSize,
                      ZxGsView::kParallel);
        draw();
        const int lit = count(0, 0, 99, 99); // by 24 dots, some of which have two pixels
        EXPECT_TRUE(lit >= 23 && lit <= 38) << degrees << ": " << lit;
    }
}

TEST_P(Lines, dotsStayDotsAtEveryZoom) {
    add({{{10.5, 50.5}}, {{89.5, 50.5}}}, db.addLinetype(L"DOTS", {0, -10})->objectId(), false);
    draw();
    // At 0.25 the eight dots are 2.5 pixels apart and still separate. At 10 the view spans 45 to
    // 55 and holds the dot at 50.5 alone, which must not have grown with the zoom.
    const auto dotsAt = [&](double zoom) {
        view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, kSize / zoom, kSize / zoom, ZxGsView::kParallel);
        draw();
        return count(0, 45, 99, 55);
    };
    EXPECT_NEAR(dotsAt(0.25), 8, 1);
    EXPECT_LE(dotsAt(10), 2);
}

// The pattern of 2 units would repeat 50000 times along the line. From near, with 20 pixels to a
// pattern, half of the row is lit. Once a pattern is about a pixel long or less, the line is drawn
// solid.
TEST_P(Lines, longLinesHaveTheirDashesAndNoneThatNobodySees) {
    add({{{-50000, 50}}, {{50000, 50}}}, db.addLinetype(L"FINE", {1, -1})->objectId(), false);
    const auto seenWith = [&](double unitsAPixel) {
        const double size = kSize * unitsAPixel;
        view->setView({50, 50.01, 100}, {50, 50.01, 0}, {0, 1, 0}, size, size, ZxGsView::kParallel);
        draw();
        return count(0, 45, 99, 55);
    };
    EXPECT_NEAR(seenWith(0.1), 50, 5);
    for (const double pixel : {1.97, 2.0, 4.45}) // else it would be gone, or have dashes ten times as long
        EXPECT_EQ(seenWith(pixel), kSize) << pixel;
}

TEST_P(Lines, wideDashesNeverVanish) {
    // These dashes are areas, since the band has a width of 1, and at 2 to 4.45 units a pixel the
    // band is thinner than a pixel. It must still show one unbroken row: one pixel in each column,
    // 100 in all.
    ZxDbPolyline band;
    band.vertices = {{{-5000, 50}, 0, 1, 1}, {{5000, 50}, 0, 1, 1}};
    DrawingFixture::add({}, [=](auto&, auto& geometry) {
        geometry.pline(band);
    })->setLinetypeId(db.addLinetype(L"FINE", {1, -1})->objectId());
    for (const double pixel : {2.0, 3.1, 4.45}) {
        const double size = kSize * pixel;
        view->setView({50, 50.01, 100}, {50, 50.01, 0}, {0, 1, 0}, size, size, ZxGsView::kParallel);
        draw();
        EXPECT_EQ(count(0, 45, 99, 55), kSize) << pixel;
    }
}

TEST_P(Lines, linetypesThatAreEditedShowTheirNewDashes) {
    add({{{10.5, 10.5}}, {{90.5, 10.5}}}, dashed->objectId(), false);
    draw();
    EXPECT_FALSE(isDrawn(26, 10));
    // The pattern becomes 12 on, 8 off, 30 on, so a dash runs from 30.5 to 60.5 and joins the next
    // one up to 72.5. Pixel 46 lay in a gap before, and 76 lies in one now.
    dashed->addDash(30);
    dashed->changed();
    draw();
    EXPECT_TRUE(isDrawn(46, 10));
    EXPECT_FALSE(isDrawn(76, 10));
}

// A symbol stands at the end of its gap: after a dash of 20 and a gap of 10 the box begins 30
// units on, at x = 40.5 and 6 wide, and the gap before it stays empty. On the upright line the
// same box begins at y = 60.5 and is turned by 90 degrees.
TEST_P(Lines, linetypesCarryShapesAndTexts) {
    auto* gas = db.addLinetype(L"GAS", {20});
    ZxDbLinetypeTableRecord::Symbol box, text;
    box.strokes = {{{0, -3}, {0, 3}, {6, 3}, {6, -3}, {0, -3}}};
    gas->addSymbol(-10, gas->objectId(), box);
    text.text = L"I";
    text.height = 6;
    text.x = 2;
    text.y = -3;
    gas->addSymbol(-10, gas->objectId(), text);
    add({{{10.5, 10.5}}, {{90.5, 10.5}}}, gas->objectId(), false);
    add({{{90.5, 30.5}}, {{90.5, 95.5}}}, gas->objectId(), false);
    draw();
    EXPECT_GE(count(39, 7, 47, 14), 20) << "a box, 30 units on";
    EXPECT_EQ(count(32, 7, 38, 14), 0);
    EXPECT_GE(count(50, 7, 58, 14), 5) << "a letter, 40 units on";
    EXPECT_GE(count(87, 59, 94, 67), 20) << "turned with the line";
}

/// However their places along the line were rounded: here some lie a little before the corner.
TEST_P(Lines, symbolsAtCornersTurnWithWhatBeginsThere) {
    // The pattern is 4 units long, like the first segment, so its tick falls exactly on the
    // corner. Turned with the segment that goes up it lies level and reaches to x + 3; turned with
    // the one before, it would reach down to y - 3.
    auto* ticks = db.addLinetype(L"TICKS", {3});
    ticks->addSymbol(-1, ticks->objectId(), {L"", 1, {{{0, -3}, {0, 3}}}});
    // Places 12.2 apart in seven rows of seven, so that the same corner is computed with many
    // different roundings.
    const auto place = [](int i) { return 6.1 + 12.2 * i; };
    for (int i = 0; i < 49; ++i) {
        const double x = place(i % 7), y = place(i / 7);
        add({{{x - 4, y}}, {{x, y}}, {{x, y + 3.5}}}, ticks->objectId(), true);
    }
    draw();
    for (int i = 0; i < 49; ++i) {
        const int x = int(place(i % 7)), y = int(place(i / 7));
        EXPECT_GT(count(x + 2, y - 1, x + 3, y + 1), 0) << i;
        EXPECT_EQ(count(x - 1, y - 3, x + 1, y - 2), 0) << i;
    }
}

// The lines are first drawn with plain dashes, then their layer changes to a linetype with ticks,
// which need the line's normal to know which way is up. What was kept for the dashes must not
// leave the ticks without it.
TEST_P(Lines, shapesStandInThePlaneOfTheirLineWhicheverLinetypeItHadBefore) {
    auto* ticks = db.addLinetype(L"TICKS", {4});
    ticks->addSymbol(-4, ticks->objectId(), {L"", 1, {{{0, 0}, {0, 10}}}});
    ZxDbLayerTableRecord* layer = db.addLayer(L"Pipes");
    layer->values.linetype = dashed->objectId();
    // Up is the normal crossed with the way of the line. The first gives ticks towards +y and the
    // second towards -y; the tilted one gives (0, 0.6, -0.8), so ticks of 10 units look 6 long
    // from above and have 5 rows in the area counted.
    const ZxGeVector3d normals[] = {{0, 0, 1}, {0, 0, -1}, {0, 0.8, 0.6}};
    for (int i = 0; i < 3; ++i)
        db.addEntity(
            [=](ZxGiWorldDraw& draw) {
                const ZxGePoint3d ends[] = {{10.5, 20.5 + 30 * i, 0}, {90.5, 20.5 + 30 * i, 0}};
                return draw.geometry().polylineWithNormal(2, ends, &normals[i], -1);
            },
            layer->objectId());
    draw();
    layer->values.linetype = ticks->objectId();
    layer->changed();
    draw();
    EXPECT_NEAR(count(0, 22, 99, 40), 9 * 9, 10) << "upright";
    EXPECT_EQ(count(0, 52, 99, 65), 0) << "upside down";
    EXPECT_NEAR(count(0, 35, 99, 49), 9 * 9, 10) << "upside down";
    EXPECT_NEAR(count(0, 82, 99, 99), 9 * 5, 10) << "tilted";
}

TEST_P(Lines, symbolsShowBesideLinesThatLieOutsideAndAreLinesFromAfar) {
    auto* ticks = db.addLinetype(L"TICKS", {4});
    ticks->addSymbol(-4, ticks->objectId(), {L"", 1, {{{0, -12}, {0, 12}}}});
    // The line itself lies 4 units below the picture, but its ticks reach 12 up from it and fill
    // rows 0 to 7. Leaving out the line because it is out of sight would lose them. A tick every 8
    // units makes 12 on 96.
    add({{{2, -4}}, {{98, -4}}}, ticks->objectId(), false);
    draw();
    EXPECT_NEAR(count(0, 0, 99, 7), 12 * 8, 12) << "the upper ends of the ticks";
    // However large the drawing is around them.
    add({{{-5000, 300}}, {{5000, 300}}}, ticks->objectId(), true);
    // At 80 units a pixel, ten patterns fall into one pixel. Every column must then be lit, with a
    // line in place of ticks and gaps.
    view->setView({0, 0, 100}, {0, 0, 0}, {0, 1, 0}, 8000, 8000, ZxGsView::kParallel);
    draw();
    EXPECT_GE(count(0, 0, 99, 99), 100) << "no gaps";
}

// Looks at the scene instead of the pixels. The line is 160 long and its pattern 4, so the host
// gives 40 dashes and 40 symbols; these must be gathered in fewer than ten nodes. A node without a
// container counts as one.
TEST_P(Lines, whatTheHostCutsBecomesFewLinesHoweverItsPatternRuns) {
    auto* fence = db.addLinetype(L"FENCE", {2});
    fence->addSymbol(-2, fence->objectId(), {L"", 1, {{{-1, -1}, {0, 1}}}});
    for (const bool runsOn : {false, true}) {
        const ZxDbPolyline* line = add({{{10, 10}}, {{90, 10}}, {{90, 90}}}, fence->objectId(), runsOn);
        draw();
        const GsNode* node = findNodeForDrawable(line);
        ASSERT_TRUE(node);
        const GsContainer* parts = node->childContainer();
        EXPECT_LT(parts ? parts->childCount() : 1, 10u) << "40 dashes, 40 symbols; runs on: " << runsOn;
    }
}

// The pattern is a dash of 20, a gap of 10, the box and another gap of 10. On a band that starts
// at x = 10 the box has its strokes from 42 to 46 and the next dash begins at 50.
TEST_P(Lines, shapesStandBetweenTheDashesOfBands) {
    auto* boxes = db.addLinetype(L"BOXES", {20});
    ZxDbLinetypeTableRecord::Symbol box;
    box.strokes = {{{2, -2}, {2, 2}, {6, 2}, {6, -2}, {2, -2}}};
    boxes->addSymbol(-10, boxes->objectId(), box);
    boxes->addDash(-10);
    ZxDbPolyline* band = add({{{10, 10}, 0, 8, 8}, {{60, 10}, 0, 8, 8}, {{60, 95}}}, boxes->objectId(), true);
    for (const bool runsOn : {true, false}) {
        band->setPlinegen(runsOn);
        band->changed();
        draw();
        // The first segment is 50 long and ends in the middle of a dash. Running on, 10 units of
        // dash and 10 of gap are left, so the box comes after 20; started anew, it comes after 20
        // and 10. The next dash follows 10 units later.
        const int first = runsOn ? 20 : 30; // where the next box begins, from the corner on
        EXPECT_EQ(count(12, 7, 28, 12), 17 * 6) << runsOn;
        EXPECT_NEAR(count(41, 6, 48, 14), 16, 3) << runsOn;
        EXPECT_NEAR(count(56, 10 + first + 1, 64, 10 + first + 8), 16, 3) << runsOn;
        EXPECT_EQ(count(56, 10 + first + 11, 64, 10 + first + 18), 8 * 8) << "the next dash";
    }
    // These bands are 35 long. The box would start at 30 and its strokes end at 36, beyond the
    // end, so there is no box, and no gap is cut for one.
    add({{{10, 50}, 0, 8, 8}, {{45, 50}, 0, 8, 8}}, boxes->objectId(), false);
    add({{{10, 70}, 0, 8, 8}, {{35, 70}, 0, 8, 8}, {{45, 70}, 0, 8, 8}}, boxes->objectId(), true);
    draw();
    for (const int y : {50, 70})
        EXPECT_EQ(count(12, y - 3, 43, y + 2), 32 * 6) << "the band goes on where a box lacks room";
}

TEST_P(Lines, widePolylinesHaveLinetypeAndThickness) {
    // Dashes run from x = 10 to 22 and from 30 to 42, 10 units wide. The pixels counted stay clear
    // of the rims, where rounding could decide: 12 to 20 and 12 to 18 make 9 * 7.
    add({{{10, 15}, 0, 10, 10}, {{90, 15}, 0, 10, 10}}, dashed->objectId(), false);
    add({{{10, 40}, 0, 10, 10}, {{50, 40}, 0, 10, 4}, {{50, 80}, 0, 4, 4}}, db.continuousLinetype(), false, 10);
    draw();
    EXPECT_EQ(count(12, 12, 20, 18), 9 * 7);
    EXPECT_EQ(count(23, 10, 28, 20), 0) << "between dashes";
    EXPECT_EQ(count(32, 12, 40, 18), 9 * 7);
    EXPECT_EQ(count(47, 37, 50, 44), 4 * 8) << "no gap at the corner";

    // Without fill there are the outlines of the dashes.
    db.setFillmode(false);
    for (const bool plinegen : {false, true})
        add({{{10, plinegen ? 80. : 90}, 0, 6, 6}, {{90, plinegen ? 80. : 90}, 0, 6, 6}}, dashed->objectId(), plinegen);
    add({{{10, 70}, 0, 6, 6}, {{50, 70}, 0, 6, 6}}, db.continuousLinetype(), false);
    draw();
    // The bands are 6 wide, so their outlines run 3 above and below the middle, and the middle
    // itself is empty. Pixel 26 lies in the gap from 22 to 30, where just the continuous band at y
    // = 70 has an outline.
    for (const int y : {70, 80, 90}) {
        EXPECT_TRUE(isDrawn(16, y + 3)) << y;
        EXPECT_FALSE(isDrawn(16, y)) << y;
        EXPECT_TRUE(isDrawn(36, y + 3)) << y;
        EXPECT_EQ(isDrawn(26, y + 3), y == 70) << y;
    }

    // Seen from the front, it is as high as it is thick.
    view->setView({50, -100, 50}, {50, 0, 50}, {0, 0, 1}, kSize, kSize, ZxGsView::kParallel);
    // Rows now stand for heights. The line that was given a thickness of 10 fills rows up to 9
    // between x = 10 and 50, and above it nothing shows.
    draw();
    EXPECT_EQ(count(12, 1, 48, 8), 37 * 8);
    EXPECT_EQ(count(12, 12, 48, 20), 0);
}

TEST_P(Lines, dashesOfBandsRunOnRoundCorners) {
    // Up, a quarter of a circle to the right, a thin line on, and down. With 12 and 8 the dashes begin at 0, 20, 40...
    const std::vector<ZxDbPolyline::Vertex> vertices = {{{15, 10}, 0, 6, 6},
                                                        {{15, 40}, -std::tan(std::numbers::pi / 8), 6, 6},
                                                        {{35, 60}},
                                                        {{63, 60}, 0, 6, 6},
                                                        {{63, 10}}};
    // The parts are 30, 31.4 and 28 units long, so the last corner lies 89.4 units on. The dash
    // from 60 to 72 ends on the thin line near x = 45.6, the one from 80 to 92 starts there near
    // 53.6 and has 2.6 units left to go down, rows 59 to 57.
    ZxDbPolyline* band = add(vertices, dashed->objectId(), true);
    const auto isAt = [&](int x, int y) { return pixel(x, y) != kBackground; };
    draw();
    EXPECT_EQ(count(12, 10, 17, 21), 6 * 12);
    EXPECT_EQ(count(10, 23, 20, 29), 0);
    EXPECT_EQ(count(12, 30, 17, 39), 6 * 10) << "a dash of 10 up to the arc";
    EXPECT_TRUE(isAt(15, 41)) << "and 2 on it";
    EXPECT_FALSE(isAt(16, 46));
    EXPECT_TRUE(isAt(21, 54)) << "40 to 52 units on";
    EXPECT_FALSE(isAt(31, 60));
    EXPECT_TRUE(isDrawn(39, 60)) << "the thin line, 65 units on";
    EXPECT_FALSE(isDrawn(50, 60));
    EXPECT_TRUE(isDrawn(58, 60));
    EXPECT_EQ(count(60, 57, 65, 59), 6 * 3) << "the dash that came round the corner";
    EXPECT_EQ(count(60, 50, 65, 56), 0);
    const std::vector<uint32_t> fresh = frame();
    // Now the last segment begins with a dash of its own, 12 units down from y = 60. Going back
    // afterwards must give the first picture to the pixel, so nothing of this state may be left
    // over.
    band->setPlinegen(false);
    band->changed();
    draw();
    EXPECT_EQ(count(60, 50, 65, 56), 6 * 7) << "each segment has its own";
    EXPECT_NE(frame(), fresh);
    band->setPlinegen(true);
    band->changed();
    draw();
    EXPECT_EQ(frame(), fresh);
}

// One band takes its linetype from its layer, the other, inside of a block, from whatever insert
// draws it. Both must follow later changes, since the gaps of a band are cut out of its area and
// can't be switched by colour or state alone.
TEST_P(Lines, bandsFollowTheLinetypesOfLayersAndInserts) {
    auto* layer = db.addLayer(L"Blue", ZxCmEntityColor(0xC20000FF));
    layer->values.linetype = db.continuousLinetype();
    const auto band = [&](double y, ZxDbObjectId linetype, ZxDbObjectId block = {}) {
        auto polyline = std::make_unique<ZxDbPolyline>();
        polyline->vertices = {{{10, y}, 0, 6, 6}, {{90, y}, 0, 6, 6}};
        polyline->setLinetypeId(linetype);
        db.addEntity(std::move(polyline), layer->objectId(), block);
    };
    band(10, db.byLayerLinetype());
    auto* block = db.addBlock(L"Block");
    band(0, db.byBlockLinetype(), block->objectId());
    const auto insert = [&](double y, ZxDbObjectId linetype) {
        DrawingFixture::add({}, script::linetype(linetype), script::pushTransform(ZxGeMatrix3d::translation({0, y, 0})),
                            script::draw(block), script::popTransform());
    };
    insert(40, db.continuousLinetype());
    insert(60, dashed->objectId());
    // Between x = 22 and 30 the pattern has its first gap, so the pixels from 23 to 28 are empty
    // when the band is dashed and filled when it is continuous.
    const auto hasGaps = [&](int y) { return count(23, y, 28, y) == 0; };
    draw();
    EXPECT_FALSE(hasGaps(10));
    EXPECT_FALSE(hasGaps(40));
    EXPECT_TRUE(hasGaps(60));
    layer->values.linetype = dashed->objectId();
    layer->changed();
    draw();
    EXPECT_TRUE(hasGaps(10));
    layer->values.linetype = db.continuousLinetype();
    layer->changed();
    draw();
    EXPECT_FALSE(hasGaps(10));
}

/// Dashes that the host cuts depend on the size of pixels, which perspective makes differ from insert to insert.
TEST_P(Lines, blocksDrawnSeveralTimesByOneEntityAllHaveTheirDashes) {
    auto* block = db.addBlock(L"Block");
    auto band = std::make_unique<ZxDbPolyline>();
    band->vertices = {{{0, 0}, 0, 6, 6}, {{60, 0}, 0, 6, 6}};
    band->setLinetypeId(dashed->objectId());
    db.addEntity(std::move(band), red, block->objectId());
    // Each shift is popped after its block, so the second copy lies at y = 80 and not at 90.
    const auto at = [](double y) { return script::pushTransform(ZxGeMatrix3d::translation({20, y, 0})); };
    Entity* entity = DrawingFixture::add({}, at(10), script::draw(block), script::popTransform(), at(80),
                                         script::draw(block), script::popTransform());
    view->setView({50, -60, 120}, {50, 40, 0}, {0, 0, 1}, 140, 140, ZxGsView::kPerspective);
    // The entity is marked as changed after each frame, so the dashes are made again twice. Both
    // copies must have theirs in every frame, the near one in the lower half of the picture and
    // the far one in the upper.
    for (int i = 0; i < 3; ++i) {
        draw();
        EXPECT_GT(count(0, 0, 99, 49), 20) << "near, frame " << i;
        EXPECT_GT(count(0, 50, 99, 99), 20) << "far, frame " << i;
        entity->changed();
    }
}

TEST_P(Lines, bandsAreAllThereWhenTheirEntityDrawsABlockAfterThem) {
    auto* block = db.addBlock(L"Block");
    auto line = std::make_unique<Entity>();
    line->world = {script::line({10, 20, 0}, {90, 20, 0})};
    db.addEntity(std::move(line), red, block->objectId());
    const auto band = [](double y) {
        return [y](ZxGiSubEntityTraits&, ZxGiWorldGeometry& geometry) {
            ZxDbPolyline polyline;
            polyline.vertices = {{{10, y}, 0, 6, 6}, {{90, y}, 0, 6, 6}};
            geometry.pline(polyline);
        };
    };
    // Bands, a line and a block follow each other in one entity, so the bands' areas are collected
    // while other things are drawn between them. Both bands must come out alike, with as many
    // pixels at y = 40 as at 80.
    DrawingFixture::add(red, script::linetype(dashed->objectId()), band(80), script::line({10, 60, 0}, {90, 60, 0}),
                        band(40), script::draw(block));
    draw();
    EXPECT_GT(count(0, 75, 99, 85), 100);
    EXPECT_EQ(count(0, 35, 99, 45), count(0, 75, 99, 85));
    EXPECT_GT(count(0, 55, 99, 65), 30);
    EXPECT_GT(count(0, 15, 99, 25), 30);
}

/// Wide dashes are areas that the host has cut; a band that names its linetype while it draws itself is no other.
TEST_P(Lines, wideDashesFollowTheirLinetype) {
    ZxDbPolyline* band = add({{{10, 20}, 0, 8, 8}, {{90, 20}, 0, 8, 8}}, dashed->objectId(), true);
    DrawingFixture::add({}, trueColor(kRed), script::linetype(dashed->objectId()), [](auto&, auto& geometry) {
        ZxDbPolyline inner;
        inner.vertices = {{{10, 60}, 0, 8, 8}, {{90, 60}, 0, 8, 8}};
        geometry.pline(inner);
    });
    draw();
    const int before[] = {count(0, 20, 99, 20), count(0, 60, 99, 60)};
    // A further gap of 20 makes the pattern 40 long instead of 20, so 80 units hold two dashes
    // where there were four. Neither band was changed itself; the edit has to reach them through
    // the linetype.
    db.modify<ZxDbLinetypeTableRecord>(dashed->objectId(), [](auto& linetype) { linetype.addDash(-20); });
    draw();
    EXPECT_LT(count(0, 20, 99, 20), before[0]);
    EXPECT_LT(count(0, 60, 99, 60), before[1]);
    const std::vector<uint32_t> edited = frame();
    // Drawing the band anew must change nothing, which shows that the edit had already reached it
    // in full.
    band->changed();
    draw();
    EXPECT_EQ(frame(), edited);
}

/// However near one looks at dashes that were first drawn small.
TEST_P(Lines, dashesOfWideArcsStayRound) {
    // A half ring about the origin whose middle runs at 15, so with a width of 2 its outer rim is
    // at 16. The first dash of 20 covers 1.33 radians, and the angles looked at, up to 0.5, all
    // lie on it.
    constexpr double kOuter = 16, kShown = 0.5;
    add({{{kOuter - 1, 0}, 1, 2, 2}, {{-kOuter + 1, 0}, 1, 2, 2}}, db.addLinetype(L"LONG", {20, -0.5})->objectId(),
        false);
    view->setView({0, 0, 100}, {0, 0, 0}, {0, 1, 0}, 40, 40, ZxGsView::kParallel);
    draw();
    for (const double angle : {0.2, 0.35, 0.5}) {
        const ZxGePoint3d rim(kOuter * std::cos(angle), kOuter * std::sin(angle), 0);
        // The view is now 80 times nearer than in the first draw, with the rim in its middle. One
        // pixel on the band's side must be lit and one beyond the rim must not.
        view->setView(rim + ZxGeVector3d(0, 0, 100), rim, {0, 1, 0}, kShown, kShown, ZxGsView::kParallel);
        draw();
        const auto step = [=](double pixels) { return int(kSize / 2 + pixels * std::cos(angle)); };
        const auto down = [=](double pixels) { return int(kSize / 2 - pixels * std::sin(angle)); };
        EXPECT_NE(pixel(step(-3), down(-3)), kBackground) << angle;
        EXPECT_EQ(pixel(step(3), down(3)), kBackground) << angle;
    }
}

/// Thin lines have theirs from the device; bands and walls are cut by the host's engine.
TEST_P(Lines, allDashesFollowTheScalesOfDrawingAndSheet) {
    // The view is tied to a viewport on a sheet, so dashes depend on two scales: that of the
    // drawing and that of the sheet. Thin lines, bands of both kinds and a linetype with shapes
    // must all follow both.
    auto* sheet = db.add(std::make_unique<ZxDbViewport>(), db.paperSpace());
    GetQorInternalServicesInstance()->resetTransformLink(view, sheet->objectId().value());
    auto* shapes = db.addLinetype(L"SHAPES", {8});
    shapes->addSymbol(-8, dashed->objectId(), {L"", 1, {{{0, -3}, {0, 3}}}});
    add({{{5, 20.5}}, {{95, 20.5}}}, dashed->objectId(), false);
    add({{{5, 40}, 0, 4, 4}, {{95, 40}, 0, 4, 4}}, dashed->objectId(), false);
    add({{{5, 60}, 0, 4, 4}, {{95, 60}, 0, 4, 4}}, dashed->objectId(), true);
    add({{{5, 80.5}}, {{95, 80.5}}}, shapes->objectId(), false);
    // Counts the steps from background to line along a row. It starts at x = 1 because each pixel
    // is compared with the one to its left.
    const auto dashesOf = [this](int y) {
        int dashes = 0;
        for (int x = 1; x < kSize; ++x)
            dashes += pixel(x, y) != kBackground && pixel(x - 1, y) == kBackground;
        return dashes;
    };
    draw();
    for (const int y : {20, 40, 60, 80})
        EXPECT_GE(dashesOf(y), 5) << y;
    // Twice the scale makes the pattern 24 and 16 long, so dashes begin at x = 5, 45 and 85. The
    // one with shapes goes from 16 to 32 units and has its dashes at 5, 37 and 69.
    static_cast<ZxQorIntModel*>(model)->setRefreshScale(2);
    draw();
    for (const int y : {20, 40, 60, 80})
        EXPECT_EQ(dashesOf(y), 3) << y;
    const std::vector<uint32_t> doubled = frame();
    static_cast<ZxQorIntModel*>(model)->setRefreshScale(1);
    // A sheet that shows the drawing at half size needs dashes twice as long in the drawing to
    // keep their length on paper, so the picture must equal the one with the doubled scale.
    db.modify<ZxDbViewport>(sheet->objectId(), [](auto& viewport) { viewport.setCustomScale(0.5); });
    draw();
    EXPECT_EQ(frame(), doubled);
}

} // namespace
