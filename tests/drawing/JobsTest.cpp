/*
 * Draws the same calls twice, once with gsPath off and once with it on, and checks that the
 * pictures and the markers found by picking agree. A test hands compare a list of lambdas; see
 * packs them into one entity, gives each a cell of its own, draws, picks cell by cell and erases
 * the entity again. compareOn then looks at the two results cell by cell, so a failure names the
 * call by its index. Two tests check fixed pixels instead and set gsPath themselves. The flag sits
 * in a global configuration, so the fixture resets it at its end.
 */
#include "drawing/PickFixture.h"

#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGiClipBoundary.h"
#include "host/ZxGiEdgeData.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiFill.h"
#include "host/ZxGiImageBGRA32.h"
#include "host/ZxGiMapper.h"
#include "host/ZxGiPolyline.h"
#include "host/ZxGiRenderBufferDescription.h"
#include "host/ZxGiTextStyle.h"

#include <tuple>

namespace {

using Traits = ZxGiSubEntityTraits;

/// Entities draw for a view or for jobs: what is seen and picked is the same.
struct BothRoads : PickFixture {
    // The configuration outlives the fixture and see leaves gsPath as it last set it, so without
    // this reset the tests that follow would inherit the job road.
    ~BothRoads() override { Spanlet::global()->config()->gsPath = false; }

    /// A place in a field of cells, so that all calls of one entity lie side by side.
    struct Cell {
        // The lower left corner from which a call draws. Shapes reach at most about 14 units from
        // it, which together with the margin of 2.5 stays inside the 20 units of a cell.
        double x, y;
        ZxGePoint3d at(double dx, double dy) const { return {x + dx, y + dy, 0}; }
    };
    // The geometry is a parameter so that one see and one compareOn serve both world and viewport
    // drawing. The tests pass generic lambdas, whose auto parameters take their types from this
    // signature.
    template <typename Geometry>
    using CallOn = std::function<void(Traits&, Geometry&, const Cell&)>;
    using Call = CallOn<ZxGiWorldGeometry>;
    using ViewportCall = CallOn<ZxGiViewportGeometry>;

    // What one run leaves to compare. The picture is the whole frame in rows from the top down;
    // the markers are sorted and free of duplicates, so two cells can be compared with a plain ==.
    struct Seen {
        std::vector<uint32_t> picture;
        std::vector<std::vector<int64_t>> markers; // of each cell
    };
    // The field has kRow cells on each side, so one list holds at most kRow * kRow calls;
    // compareOn asserts this before it draws.
    static constexpr int kCell = 20, kRow = kSize / kCell;

    // Draws all calls as one entity over one of the two roads and returns the frame and the
    // markers. The entity's function refers to calls and not to a copy, so the entity has to be
    // erased before this method returns.
    template <typename Geometry>
    Seen see(const std::vector<CallOn<Geometry>>& calls, bool byJobs) {
        Spanlet::global()->config()->gsPath = byJobs;
        const auto drawAll = [&](Traits& traits, Geometry& geometry) {
            for (size_t i = 0; i < calls.size(); ++i) {
                // Color, marker and fill are set anew before each call. Other traits carry over to
                // the next call, which is why the calls put back thickness, linetype or layer
                // themselves. Call 7, for example, gets color 2 and marker 107.
                traits.setColor(uint16_t(i % 6 + 1));
                traits.setSelectionMarker(int64_t(i) + 100);
                traits.setFillType(kFillNever);
                // Calls fill the field row by row from the lower left. Call kRow + 2 stands in
                // column 2 of row 1, so its corner is (42.5, 22.5).
                calls[i](traits, geometry, {double(i % kRow * kCell) + 2.5, double(i / kRow * kCell) + 2.5});
            }
        };
        auto drawn = std::make_unique<Entity>();
        // drawAll accepts just one kind of geometry, so the branch must be chosen while compiling;
        // with an ordinary if, the assignment for the other kind would not compile.
        if constexpr (std::is_same_v<Geometry, ZxGiWorldGeometry>) {
            drawn->world = {drawAll};
        } else {
            drawn->viewport = {drawAll};
            // In the usual CAD drawing protocol an entity whose world drawing is complete isn't
            // asked to draw for viewports, so this has to be false for the calls to run.
            drawn->worldComplete = false;
        }
        Entity* entity = db.addEntity(std::move(drawn), {});
        // The first drawing uses a field twice as wide as the one the cells are laid out for. The
        // picture that counts comes after the camera has moved, so calls recorded for the first
        // view have to come out right in the second.
        view->setView({50, 50, 100}, {50, 50, 0}, {0, 1, 0}, 2 * kSize, 2 * kSize, ZxGsView::kParallel);
        draw();
        lookAt({0, 0, 0});
        draw(); // what is recorded follows the camera
        Seen seen{frame(), {}};
        for (size_t i = 0; i < calls.size(); ++i) {
            const int x = int(i) % kRow * kCell, y = int(i) / kRow * kCell;
            std::vector<int64_t>& markers = seen.markers.emplace_back();
            // The picking rectangle stays one pixel inside the cell on each side, so that it
            // doesn't catch what a neighbor draws at the border.
            for (const Hit& hit : rectangle(kCrossing, x + 1, y + 1, x + kCell - 1, y + kCell - 1))
                markers.push_back(hit.marker);
            // Neither the order of hits nor how often a marker is hit matters, only which markers
            // are found: hits 32, 31, 32 become 31, 32.
            std::ranges::sort(markers);
            markers.erase(std::unique(markers.begin(), markers.end()), markers.end());
        }
        // The next run must start from an empty picture, or it would show and pick this entity as
        // well.
        db.erase(entity->objectId());
        draw();
        return seen;
    }

    // Callers pass a braced list of lambdas, from which no geometry can be deduced. This names the
    // world geometry for them; viewport tests call compareOn with their type written out.
    void compare(const std::vector<Call>& calls) { compareOn<ZxGiWorldGeometry>(calls); }
    template <typename Geometry>
    void compareOn(const std::vector<CallOn<Geometry>>& calls) {
        // Beyond this number the cells would lie outside the frame, and the index into the picture
        // below would leave its range.
        ASSERT_LE(calls.size(), size_t(kRow * kRow));
        const Seen byView = see(calls, false), byJobs = see(calls, true);
        for (size_t i = 0; i < calls.size(); ++i) {
            int different = 0, drawn = 0;
            for (int y = 0; y < kCell; ++y)
                for (int x = 0; x < kCell; ++x) {
                    // Cells count rows from the bottom, the picture from the top, hence the flip.
                    // For call 0 the pixel x = 0, y = 0 is at (kSize - 1) * kSize, the start of
                    // the last row. The mask below drops the top byte, so only the three color
                    // bytes are compared.
                    const size_t at =
                        size_t(kSize - 1 - (int(i) / kRow * kCell + y)) * kSize + size_t(int(i) % kRow * kCell + x);
                    different += (byView.picture[at] & 0xFFFFFF) != (byJobs.picture[at] & 0xFFFFFF);
                    drawn += (byView.picture[at] & 0xFFFFFF) != kBackground;
                }
            EXPECT_LE(different, 1) << "call " << i; // the corner of two lines is rounded either way
            // Two empty cells would be equal too. A call must therefore leave at least one pixel
            // that isn't background, which is why some calls below add a plain line to what may
            // stay invisible.
            EXPECT_GT(drawn, 0) << "call " << i;
            EXPECT_EQ(byView.markers[i], byJobs.markers[i]) << "call " << i;
        }
    }
};

} // namespace

TEST_P(BothRoads, drawLinesAlike) {
    // A dash of 2 and a gap of 2, so the pattern repeats every 4 units and several times along a
    // side of 14.
    const ZxDbObjectId dashed = db.addLinetype(L"DASHED", {2, -2})->objectId();
    compare({
        [](auto&, auto& g, auto& c) {
            const ZxGePoint3d line[] = {c.at(0, 0), c.at(14, 9), c.at(3, 14)};
            g.polylineWithNormal(3, line, nullptr, 7);
        },
        [&](auto& t, auto& g, auto& c) {
            t.setLineType(dashed);
            const ZxGePoint3d line[] = {c.at(0, 0), c.at(14, 0), c.at(14, 14)};
            g.polylineWithNormal(3, line, nullptr, -1);
            t.setLineType(db.continuousLinetype());
        },
        [](auto&, auto& g, auto& c) {
            const ZxGePoint3d corners[] = {c.at(0, 0), c.at(14, 0), c.at(7, 14)};
            g.polygon(3, corners);
        },
        [](auto& t, auto& g, auto& c) {
            t.setFillType(kFillAlways);
            const ZxGePoint3d corners[] = {c.at(0, 0), c.at(14, 0), c.at(7, 14)};
            g.polygon(3, corners);
        },
        [](auto&, auto& g, auto& c) {
            const ZxGePoint3d dots[] = {c.at(1, 1), c.at(5, 5), c.at(9, 9)};
            // One marker for each dot instead of one for the whole call, so picking the cell has
            // to find the dots apart on both roads.
            const int64_t markers[] = {31, 32, 33};
            g.polypoint(3, dots, nullptr, markers);
        },
        [](auto&, auto& g, auto& c) {
            g.rowOfDots(5, c.at(0, 3), {3, 0, 0});
        },
        [](auto& t, auto& g, auto& c) {
            t.setThickness(5);
            const ZxGePoint3d line[] = {c.at(0, 0), c.at(14, 9)};
            g.polylineWithNormal(2, line, nullptr, -1);
            t.setThickness(0);
        },
        [](auto&, auto& g, auto& c) {
            const ZxGePoint3d line[] = {c.at(0, 14), c.at(14, 0)};
            g.worldLine(line);
        },
        [](auto&, auto& g, auto& c) {
            // The translation brings the cell to the origin, so the line below is given without c.
            // Two transforms are pushed and two must be popped, or the calls after this one would
            // be displaced.
            g.pushModelTransform(ZxGeMatrix3d::translation({c.x, c.y, 0}));
            g.pushModelTransformFromNormal({0, 0, 1});
            const ZxGePoint3d line[] = {{0, 0, 0}, {9, 9, 0}};
            g.polylineWithNormal(2, line, nullptr, -1);
            g.popModelTransform();
            g.popModelTransform();
        },
        [](auto&, auto& g, auto& c) {
            const ZxGePoint3d points[] = {c.at(0, 0), c.at(7, 12), c.at(14, 0), c.at(0, 0)};
            // Flags and markers are given as bare arrays without a length, so each needs an entry
            // for each of the 4 points.
            const uint8_t arcs[] = {0, 1, 0, 0};
            const int64_t markers[] = {51, 52, 53, 54};
            ZxGiPolyline whole(4, points);
            whole.setPerVertexArcFlags(arcs);
            whole.setPerVertexMarkers(markers);
            g.polyPolyline(1, &whole);
        },
        [&](auto& t, auto& g, auto& c) {
            t.setLineType(dashed);
            ZxDbPolyline polyline;
            polyline.vertices = {{{c.x, c.y}, 0.5}, {{c.x + 10, c.y}}, {{c.x + 10, c.y + 13}}};
            g.pline(polyline);
            t.setLineType(db.continuousLinetype());
        },
        [](auto&, auto& g, auto& c) {
            ZxDbPolyline polyline;
            polyline.vertices = {
                {{c.x, c.y}, 0.5}, {{c.x + 10, c.y}}, {{c.x + 10, c.y + 10}, 0, 3, 3}, {{c.x, c.y + 10}}};
            g.pline(polyline);
        },
    });
}
TEST_P(BothRoads, drawWithAllTraitsAlike) {
    const ZxDbObjectId dashed = db.addLinetype(L"DASHED", {2, -2})->objectId();
    // The layer that calls return to after trying another one. Colors with 0xC2 in the top byte
    // carry their red, green and blue in the lower three.
    auto* shown = db.addLayer(L"Shown", ZxCmEntityColor(0xC2FFFFFF));
    auto* green = db.addLayer(L"Green", ZxCmEntityColor(0xC2000000 | kGreen));
    auto* hidden = db.addLayer(L"Off", ZxCmEntityColor(0xC2000000 | kRed));
    hidden->setOff(true);
    // A line low in the cell and, below, a filled square: the two shapes on which the traits are
    // tried. The square turns filling on itself because see turns it off before each call.
    const auto line = [](auto& g, auto& c, int64_t marker = -1) {
        const ZxGePoint3d points[] = {c.at(0, 3), c.at(14, 3)};
        g.polylineWithNormal(2, points, nullptr, marker);
    };
    const auto square = [](auto& t, auto& g, auto& c) {
        t.setFillType(kFillAlways);
        const ZxGePoint3d corners[] = {c.at(2, 2), c.at(12, 2), c.at(12, 12), c.at(2, 12)};
        g.polygon(4, corners);
    };
    compare({
        [&](auto& t, auto& g, auto& c) {
            t.setTrueColor(ZxCmEntityColor(0xC2123456));
            square(t, g, c);
        },
        [&](auto& t, auto& g, auto& c) {
            // Color 256 means that the layer decides, so the square becomes green only if the
            // layer set next is taken into account.
            t.setColor(256);
            t.setLayer(green->objectId());
            square(t, g, c);
            t.setLayer(shown->objectId());
        },
        [&](auto& t, auto& g, auto& c) {
            t.setLineWeight(200);
            line(g, c);
            t.setLineWeight2(0);
        },
        [&](auto& t, auto& g, auto& c) {
            t.setLineType(dashed);
            t.setLineTypeScale(2);
            line(g, c);
            t.setLineTypeScale(1);
            t.setLineType(db.continuousLinetype());
        },
        [&](auto& t, auto& g, auto& c) {
            t.setTransparency(ZxCmTransparency(0x02000064u));
            square(t, g, c);
            t.setTransparency({});
        },
        [&](auto& t, auto& g, auto& c) {
            t.setDrawFlags(0x20);
            t.setLineWeight(200);
            line(g, c);
            t.setLineWeight(0);
            t.setDrawFlags(0);
        },
        [&](auto& t, auto& g, auto& c) {
            t.setShadowFlags(3);
            t.setSectionable(true);
            t.setMapper(nullptr);
            square(t, g, c);
            t.setSectionable(false);
            t.setShadowFlags(0);
        },
        [&](auto& t, auto& g, auto& c) {
            t.pushMarkerOverride(true, 77);
            // The line brings marker 5 while an override of 77 is in force. The test doesn't say
            // which one wins, only that picking finds the same on both roads.
            line(g, c, 5);
            t.popMarkerOverride();
            t.clearMarkerOverride();
        },
        [&](auto& t, auto& g, auto& c) {
            // The cast is unchecked and relies on the traits handed to an entity being drawable
            // traits. The last call of this test relies on the same.
            auto& drawable = static_cast<ZxGiDrawableTraits&>(t);
            drawable.setLinePattern(1);
            line(g, c);
            drawable.setLinePattern(0);
        },
        [&](auto& t, auto& g, auto& c) {
            // The square goes to a layer that is switched off. This line, drawn before on the
            // visible layer, gives the cell the pixels that compareOn asks for.
            line(g, c);
            t.setColor(256);
            t.setLayer(hidden->objectId());
            square(t, g, c);
            t.setLayer(shown->objectId());
        },
        [&](auto& t, auto& g, auto& c) {
            t.setMaterial(db.globalMaterial());
            t.setColor(3);
            square(t, g, c);
        },
        [&](auto& t, auto& g, auto& c) {
            t.setSelectionGeom(true);
            square(t, g, c);
            t.setSelectionGeom(false);
            // Drawn with the trait off again, so the cell isn't empty even if the square serves
            // picking alone.
            line(g, c);
        },
        [&](auto& t, auto& g, auto& c) {
            // 0 here and 300 below lie outside the 1 to 6 that see hands out by turns, so both
            // roads must also agree on colors at the edge of the range and beyond it.
            t.setColor(0);
            square(t, g, c);
        },
        [&](auto& t, auto& g, auto& c) {
            t.setColor(300);
            square(t, g, c);
        },
        [&](auto& t, auto& g, auto& c) {
            static_cast<ZxGiDrawableTraits&>(t).setSelectionFlags(1);
            static_cast<ZxGiDrawableTraits&>(t).setVariantValue(ZxGiVariant(3));
            line(g, c);
        },
    });
}

TEST_P(BothRoads, drawCurvesAlike) {
    compare({
        [](auto&, auto& g, auto& c) {
            g.circle(c.at(7, 7), 6, {0, 0, 1});
        },
        [](auto& t, auto& g, auto& c) {
            t.setFillType(kFillAlways);
            // The three points lie on the circle of the call before: center (7, 7), radius 6. Here
            // it is filled.
            g.circleByThreePoints(c.at(1, 7), c.at(7, 13), c.at(13, 7));
        },
        [](auto&, auto& g, auto& c) {
            ZxArray<ZxGePoint3d> control;
            ZxArray<double> knots, weights;
            for (const ZxGePoint3d& point : {c.at(0, 0), c.at(7, 14), c.at(14, 0)})
                control.append(point);
            // Degree 2 with 3 control points needs 3 + 2 + 1 = 6 knots. With no weights and these
            // knots the curve is a parabola that peaks at (7, 7), halfway up to the middle control
            // point.
            for (double knot : {0, 0, 0, 1, 1, 1})
                knots.append(knot);
            g.spline(2, control, knots, weights, 0);
        },
        [](auto&, auto& g, auto& c) {
            g.circularArc(c.at(7, 7), 6, {0, 0, 1}, {1, 0, 0}, 4, kArcSimple);
        },
        [](auto& t, auto& g, auto& c) {
            t.setFillType(kFillAlways);
            g.circularArcByThreePoints(c.at(1, 7), c.at(7, 13), c.at(13, 7), kArcChord);
        },
        [](auto&, auto& g, auto& c) {
            // From 0 to a full turn the ellipse closes, whereas the next call stops at 4 and stays
            // open. Both are tilted by 0.5.
            g.ellipticalArc(c.at(7, 7), {0, 0, 1}, 6, 3, 0, 6.283185307179586, 0.5, kArcSimple);
        },
        [](auto&, auto& g, auto& c) {
            g.ellipticalArc(c.at(7, 7), {0, 0, 1}, 6, 3, 1, 4, 0.5, kArcSimple);
        },
    });
}

TEST_P(BothRoads, drawWhatHasNoSizeOrBecomesAnotherThingAlike) {
    // The 0 stands for a dot, so a dash without length has to survive both roads. One pattern is
    // 2.5 + 1 + 0 + 1 = 4.5 long.
    const ZxDbObjectId dashDot = db.addLinetype(L"DASHDOT", {2.5, -1, 0, -1})->objectId();
    compare({
        [](auto&, auto& g, auto& c) {
            g.circle(c.at(7, 7), -6, {0, 0, 1});
        },
        [](auto&, auto& g, auto& c) {
            g.circle(c.at(7, 7), 0, {0, 0, 1});
        },
        [](auto& t, auto& g, auto& c) {
            t.setThickness(5);
            // The normal points along y, so the thickness lies in the plane of the picture. A
            // circle without radius becomes a line from (7, 3) to (7, 8) instead of a dot.
            g.circle(c.at(7, 3), 0, {0, 1, 0});
            t.setThickness(0);
        },
        [](auto&, auto& g, auto& c) {
            const ZxGePoint3d line[] = {c.at(7, 7), c.at(7, 7)};
            g.polylineWithNormal(2, line, nullptr, 7);
        },
        [&](auto& t, auto& g, auto& c) {
            t.setLineType(dashDot);
            // The sides are about 11, 13, 11.4 and 10 long, and none is a multiple of the 4.5 of
            // the pattern, so the corners fall in the midst of it.
            const ZxGePoint3d corners[] = {c.at(0, 0), c.at(11, 0), c.at(12, 13), c.at(1, 10)};
            g.polygon(4, corners);
            t.setLineType(db.continuousLinetype());
        },
        [](auto& t, auto& g, auto& c) {
            const ZxGePoint3d line[] = {c.at(0, 5), c.at(14, 5)}, other[] = {c.at(0, 9), c.at(14, 9)};
            g.polygon(2, other); // nothing
            // This is call 5, so the color is 6 and the 1 expected below can't be left over from
            // before. Setting a true color that holds an index changes color(), and setting the
            // index shows in trueColor(), while drawing on either road.
            const uint16_t color = t.color();
            t.setTrueColor(ZxCmEntityColor(0xC3000001));
            EXPECT_EQ(t.color(), 1);
            t.setColor(color);
            EXPECT_EQ(t.trueColor().colorIndex(), color);
            g.polylineWithNormal(2, line, nullptr, -1);
        },
    });
}

TEST_P(BothRoads, drawFacesTextsAndImagesAlike) {
    ZxGiTextStyle letters;
    letters.setFont(L"DejaVu Sans", true, false, 0, kPitchDefault, kFamilySwiss);
    letters.setTextSize(8);
    ZxGiTextStyle strokes;
    strokes.setTextSize(8);
    // Static because lambdas without captures use these arrays below. Each has one entry for each
    // of the two faces; 0xC0 in the top byte leaves the color to the layer.
    static const ZxCmEntityColor colors[] = {ZxCmEntityColor(0xC2FF00FF), ZxCmEntityColor(0xC0000000)};
    static const int16_t indices[] = {3, 0};
    static const int64_t markers[] = {41, 42};
    // Draws two squares that share an edge, with face data filled in by describe just before the
    // call. The face list gives the number of corners and then their indices: 4, 0, 1, 4, 3 is the
    // left square, 4, 1, 2, 5, 4 the right one.
    const auto twoFaces = [](auto& g, auto& c, auto&& describe) {
        const ZxGePoint3d points[] = {c.at(0, 0), c.at(7, 0), c.at(14, 0), c.at(0, 14), c.at(7, 14), c.at(14, 14)};
        const int32_t faces[] = {4, 0, 1, 4, 3, 4, 1, 2, 5, 4};
        ZxGiFaceData data;
        describe(data);
        g.shell(6, points, 10, faces, nullptr, &data, nullptr, nullptr, true);
    };
    auto* red = db.addLayer(L"Red", ZxCmEntityColor(0xC2000000 | kRed));
    const ZxDbObjectId layers[] = {db.baseLayer(), red->objectId()};
    Entity* part = new Entity;
    part->world = {trueColor(kGreen), script::circle({5, 5, 0}, 4)};
    // Nothing else owns the nested entity, as it isn't added to the database. It has to live until
    // compare returns, because both runs draw it.
    const std::unique_ptr<Entity> owned(part);
    compare({
        [&](auto&, auto& g, auto& c) { twoFaces(g, c, [](auto& data) { data.setSelectionMarkers(markers); }); },
        [&](auto&, auto& g, auto& c) { twoFaces(g, c, [](auto& data) { data.setTrueColors(colors); }); },
        [&](auto&, auto& g, auto& c) { twoFaces(g, c, [](auto& data) { data.setColors(indices); }); },
        [&](auto&, auto& g, auto& c) {
            // Both faces leave their color to the layer and lie on different layers, so each must
            // look up its own and not that of the entity.
            static const ZxCmEntityColor byLayer[] = {ZxCmEntityColor(0xC0000000), ZxCmEntityColor(0xC0000000)};
            twoFaces(g, c, [&](auto& data) {
                data.setTrueColors(byLayer);
                data.setLayerIds(layers);
            });
        },
        [](auto&, auto& g, auto& c) {
            // 2 rows of 3 points make (2 - 1) * (3 - 1) = 2 faces, as many as there are markers.
            const ZxGePoint3d grid[] = {c.at(0, 0), c.at(7, 0), c.at(14, 0), c.at(0, 14), c.at(7, 12), c.at(14, 14)};
            ZxGiFaceData data;
            data.setSelectionMarkers(markers);
            g.mesh(2, 3, grid, nullptr, &data, nullptr, true);
        },
        [](auto&, auto& g, auto& c) { g.sphere(c.at(7, 7), 6); },
        [](auto&, auto& g, auto& c) {
            g.torus(c.at(7, 7), 5, 2, {0, 1, 1});
        },
        [](auto&, auto& g, auto& c) {
            g.cylinder(c.at(3, 3), {5, 5, 5}, 3);
        },
        [](auto&, auto& g, auto& c) {
            g.cone(c.at(3, 3), {5, 5, 5}, 3);
        },
        [](auto&, auto& g, auto& c) {
            g.box(c.at(2, 2), {9, 0, 0}, {0, 9, 0}, {0, 0, 5});
        },
        [](auto&, auto& g, auto& c) {
            const uint32_t copies = 2, corners = 4;
            // The square is given relative to its places. The second copy starts at (8, 8) and
            // ends at (14, 14), still within the cell.
            const ZxGePoint3d places[] = {c.at(0, 0), c.at(8, 8)},
                              square[] = {{0, 0, 0}, {6, 0, 0}, {6, 6, 0}, {0, 6, 0}};
            const ZxCmEntityColor outline(0xC2000000 | kGreen), fill(0xC2000000 | kBlue);
            const ZxCmTransparency half(uint8_t(128));
            g.polyPolygon(1, &copies, places, &corners, square, &outline, nullptr, &fill, &half);
        },
        [&](auto&, auto& g, auto& c) {
            g.text(c.at(0, 2), {0, 0, 1}, {1, 0, 0}, L"A%%uB", -1, false, letters);
        },
        [&](auto&, auto& g, auto& c) {
            g.text(c.at(0, 2), {0, 0, 1}, {1, 0, 0}, L"AB", -1, false, strokes);
        },
        [](auto&, auto& g, auto& c) {
            // Four different pixels, so an image that is mirrored or turned on one road shows up
            // as a difference.
            const uint32_t pixels[] = {0xFFFF0000, 0xFF0000FF, 0xFF00FF00, 0xFFFFFFFF};
            g.image({2, 2, pixels}, c.at(0, 0), {14, 0, 0}, {0, 14, 0}, 0);
        },
        [&](auto&, auto& g, auto& c) {
            g.pushModelTransform(ZxGeMatrix3d::translation({c.x, c.y, 0}));
            g.draw(part);
            g.popModelTransform();
        },
    });
}

TEST_P(BothRoads, drawForViewportsAlike) {
    compareOn<ZxGiViewportGeometry>({
        [](auto&, auto& g, auto& c) {
            const ZxGePoint3d line[] = {c.at(0, 0), c.at(14, 9), c.at(3, 14)};
            g.polylineWithNormal(3, line, nullptr, -1);
        },
        // The eye looks at the middle; devices count from the lower left corner to the upper right one.
        [](auto&, auto& g, auto& c) {
            // Eye coordinates have their origin where the view looks, at (50, 50), so 50 is taken
            // off: the cell corner (22.5, 2.5) of this call becomes (-27.5, -47.5).
            const ZxGePoint3d line[] = {c.at(0 - 50, 0 - 50), c.at(14 - 50, 9 - 50)};
            g.polylineEye(2, line);
        },
        [](auto& t, auto& g, auto& c) {
            t.setFillType(kFillAlways);
            const ZxGePoint3d corners[] = {c.at(0 - 50, 0 - 50), c.at(14 - 50, 0 - 50), c.at(7 - 50, 14 - 50)};
            g.polygonEye(3, corners);
        },
        [](auto&, auto& g, auto& c) {
            const ZxGePoint3d line[] = {c.at(0, 0), c.at(14, 9)};
            g.polylineDc(2, line);
        },
        [](auto& t, auto& g, auto& c) {
            t.setFillType(kFillAlways);
            const ZxGePoint3d corners[] = {c.at(0, 0), c.at(14, 0), c.at(7, 14)};
            g.polygonDc(3, corners);
        },
        [](auto&, auto& g, auto& c) {
            g.pushPositionTransform(0, c.at(7, 7));
            g.pushScaleTransform(2, {5, 5, 1});
            g.pushOrientationTransform(1);
            // Given around the origin, since the transforms above place and enlarge it. The loop
            // below pops as many transforms as were pushed.
            const ZxGePoint3d cross[] = {{-1, -1, 0}, {1, 1, 0}};
            g.polylineWithNormal(2, cross, nullptr, -1);
            for (int i = 0; i < 3; ++i)
                g.popModelTransform();
        },
    });
}

/// Calls that a job can't record, because they need a place in a view or what the services know about it.
TEST_P(BothRoads, drawAlikeWhatNeedsAView) {
    ZxGiFill plain;
    ZxGiClipBoundary boundary;
    const auto line = [](auto& g, auto& c) {
        const ZxGePoint3d points[] = {c.at(0, 3), c.at(14, 3)};
        g.polylineWithNormal(2, points, nullptr, -1);
    };
    const std::vector<Call> calls{
        [&](auto& t, auto& g, auto& c) {
            t.setFill(&plain);
            script::boundary({{c.x, c.y}, {c.x + 14, c.y}, {c.x + 7, c.y + 14}})(t, g);
            t.setFill(nullptr);
        },
        [&](auto&, auto& g, auto& c) {
            // One boundary serves each drawing of this call, so it is emptied first, or its points
            // would pile up. Two points span a rectangle 7 wide, which cuts the line of 14 in
            // half.
            boundary.points = {};
            boundary.points.append(ZxGePoint2d(c.x, c.y));
            boundary.points.append(ZxGePoint2d(c.x + 7, c.y + 14));
            g.pushClipBoundary(&boundary);
            line(g, c);
            g.popClipBoundary();
        },
        [](auto&, auto& g, auto& c) {
            const float values[] = {float(c.x), float(c.y),      0, float(c.x + 14), float(c.y), 0,
                                    float(c.x), float(c.y + 14), 0};
            g.renderBuffer({.kind = 3, .valuesPerVertex = 3, .values = values, .valueCount = 9});
        },
        [](auto&, auto& g, auto& c) {
            g.textStandardStyle(c.at(0, 2), {0, 0, 1}, {1, 0, 0}, 8, 1, 0, L"AB");
        },
        [&](auto& t, auto& g, auto& c) {
            t.setThickness(5);
            // Seen from the side because its normal lies along y: a radius of 4 and a thickness of
            // 5 give a shape 8 wide and 5 high.
            g.circle(c.at(7, 5), 4, {0, 1, 0});
            t.setThickness(0);
        },
        [&](auto&, auto& g, auto& c) {
            ZxGeMatrix3d place;
            g.pushModelTransform(ZxGeMatrix3d::translation({c.x, c.y, 0}));
            g.getWorldToModelTransform(place);
            // Takes the pushed translation off again with the matrix just asked for. With the cell
            // at (2.5, 2.5), the first point becomes (0, 0) in the model and is drawn at (2.5,
            // 2.5). A wrong answer from the geometry would move the line.
            const ZxGePoint3d points[] = {place * c.at(0, 0), place * c.at(14, 14)};
            g.polylineWithNormal(2, points, nullptr, -1);
            g.popModelTransform();
        },
        [&](auto& t, auto& g, auto& c) {
            GetQorInternalServicesInstance()->pushMarkerOverride(&t, true, 77);
            line(g, c);
            GetQorInternalServicesInstance()->popMarkerOverride(&t);
        },
    };
    // In the full list one such call might be enough to change the road for the whole entity and
    // hide that another goes unnoticed. Alone, each stands in cell 0.
    for (const Call& call : calls) // one after the other: each by itself must lead there
        compare({call});
    compare(calls);
}

/// Those that the entity hides don't show, whether the visual style draws edges or leaves them to the entity.
TEST_P(BothRoads, drawEdgesOfTheirOwn) {
    const ZxCmEntityColor edgeColors[] = {ZxCmEntityColor(0xC2000000 | kGreen), ZxCmEntityColor(0xC2000000 | kGreen),
                                          ZxCmEntityColor(0xC2000000 | kBlue), ZxCmEntityColor(0xC2000000 | kBlue)};
    // Edge i runs from corner i to the next one, so the hidden one is the right side, from (80,
    // 20) to (80, 80). Its green would show there if visibility were ignored.
    const uint8_t visible[] = {1, 0, 1, 1};
    for (const int look : {Style::kIsolines, Style::kFacetEdges})
        for (const bool byJobs : {false, true}) {
            SCOPED_TRACE(testing::Message() << look << (byJobs ? " by jobs" : " for views"));
            ZxGiVisualStyle style;
            style.setTrait(Style::kEdges, look);
            view->setVisualStyle(style);
            Spanlet::global()->config()->gsPath = byJobs;
            Entity* entity = add({}, [&](auto& traits, auto& geometry) {
                traits.setTrueColor(ZxCmEntityColor(0xC2000000 | kRed));
                const ZxGePoint3d corners[] = {{20, 20, 0}, {80, 20, 0}, {80, 80, 0}, {20, 80, 0}};
                const int32_t face[] = {4, 0, 1, 2, 3};
                ZxGiEdgeData edges;
                edges.setTrueColors(edgeColors);
                edges.setVisibility(visible);
                geometry.shell(4, corners, 5, face, &edges, nullptr, nullptr, nullptr, false);
            });
            draw();
            // Read from the picture, so the check of the hidden edge holds whether or not the
            // style fills the face. The edges lie on the borders between pixels and show in the
            // lower one: 20 in pixel 19, 80 in pixel 79.
            const uint32_t inside = pixel(50, 50);
            EXPECT_EQ(pixel(50, 19), kGreen);
            EXPECT_EQ(pixel(79, 50), inside);
            EXPECT_EQ(pixel(50, 79), kBlue);
            EXPECT_EQ(pixel(19, 50), kBlue);
            db.erase(entity->objectId());
        }
}

/// What a drawing of many large shells costs the user's thread.
TEST_P(BothRoads, leaveLargeShellsToTheRegenThread) {
    std::vector<ZxGePoint3d> points;
    std::vector<int32_t> faces;
    for (int y = 0; y <= 30; ++y)
        for (int x = 0; x <= 30; ++x)
            points.emplace_back(x * 3.0, y * 3.0, 0);
    for (int y = 0; y < 30; ++y)
        for (int x = 0; x < 30; ++x) {
            // There are 31 points in a row, so the corner above is 31 further on. The face at x =
            // 2, y = 1 gets corners 33, 34, 65 and 64, counterclockwise.
            const int corner = y * 31 + x;
            faces.insert(faces.end(), {4, corner, corner + 1, corner + 32, corner + 31});
        }
    // One color for each of the 30 * 30 faces. Only the pointer is handed over, so the number has
    // to match the faces built above.
    const std::vector<int16_t> colors(900, 3);
    // Two bits give four combinations: bit 0 for colors by face, bit 1 for the road. Turn 2, for
    // example, draws the plain red shell by jobs.
    for (int turn = 0; turn < 4; ++turn) {
        const bool isColored = turn & 1;
        Spanlet::global()->config()->gsPath = turn & 2;
        Entity* entity = add({}, trueColor(kRed), [&](auto&, auto& geometry) {
            ZxGiFaceData data;
            if (isColored)
                data.setColors(colors.data());
            geometry.shell(uint32_t(points.size()), points.data(), uint32_t(faces.size()), faces.data(), nullptr, &data,
                           nullptr, nullptr, false);
        });
        draw();
        EXPECT_EQ(pixel(45, 45), isColored ? kGreen : kRed);
        // The grid ends at 30 * 3 = 90, so this pixel lies beyond it and must stay empty.
        EXPECT_EQ(pixel(95, 95), kBackground);
        db.erase(entity->objectId());
    }
}

TEST_P(BothRoads, drawEndlessLinesAlike) {
    // Each is compared alone, since an endless line leaves its cell and would run through the
    // pictures and picks of others.
    compare({[](auto&, auto& g, auto& c) { g.xline(c.at(0, 0), c.at(14, 3)); }});
    compare({[](auto&, auto& g, auto& c) { g.ray(c.at(0, 0), c.at(14, 3)); }});
}

// Runs each test for both values of the parameter. The tests don't read it themselves and go over
// both roads in either case.
INSTANTIATE_TEST_SUITE_P(InlineAndThreaded, BothRoads, testing::Bool());
