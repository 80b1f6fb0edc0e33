/*
 * Plays scripted drawing calls through a Recording and compares the text of the captured tree with
 * what is expected. The table in the first test covers single primitives and how neighbours are
 * joined; the later tests take arcs in polylines, text, bounds, bad input, linetypes and device
 * coordinates. One Recording serves several scripts in a row, as record() starts each with a new
 * container and reset traits. A linetype, however, stays in force until another is set, and the
 * suppression flag is global and has to be put back.
 */
#include "capture/Recording.h"
#include "host/Spanlet.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiPolyline.h"
#include "host/ZxGiTextStyle.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <limits>
#include <numbers>

namespace {

using Traits = ZxGiSubEntityTraits;
using Geometry = ZxGiWorldGeometry;
using Steps = std::vector<Recording::Step>;

constexpr double pi = std::numbers::pi;
// Closed figures are filled unless a script begins with this; the same polygon call then gives
// lines instead of triangles.
const auto unfilled = script::fill(kFillNever);
const ZxGeVector3d up = ZxGeVector3d::kZAxis;

// The value is captured by copy, as the step runs long after this call has returned.
Recording::Step thickness(double value) {
    return [=](Traits& traits, Geometry&) { traits.setThickness(value); };
}

// Counter-clockwise. Cases that need fewer points pass a smaller count with the same data, so the
// first two are 0,0 and 1,0.
const std::vector<ZxGePoint3d> square = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};

} // namespace

TEST(GeometryCapture, recordsWhatTheEntityDraws) {
    struct Case {
        const char* name;
        Steps steps;
        const char* tree;
    };
    // In the trees a bar starts a new run of points and #n gives the marker where it changes. In
    // the first case two lines share 1,0 and make one run; the third lies apart and is a second
    // run of the same strip, with marker 7.
    const std::vector<Case> cases = {
        {"lines that meet are joined, others kept beside them with their markers",
         {script::line({0, 0, 0}, {1, 0, 0}), script::line({1, 0, 0}, {2, 0, 0}), script::marker(7),
          script::line({5, 0, 0}, {6, 0, 0})},
         "GsLinestrip 0,0 1,0 2,0 | 5,0 6,0#7\n"},
        {"segments count on from the base marker",
         {script::polyline({{5, 5, 0}, {6, 5, 0}, {6, 6, 0}}, 10), script::polyline({{5, 7, 0}, {6, 7, 0}}, 20)},
         "GsLinestrip 5,5 6,5#10 6,6#11 | 5,7 6,7#20\n"},
        {"a polyline leaves the marker as it was, and what that has switched",
         {script::marker(-2147483647), // highlighting goes off, once
          [](Traits&, Geometry& g) {
              ZxDbPolyline polyline;
              polyline.vertices = {{{0, 0}}, {{1, 0}}, {{1, 1}}};
              // Its two segments are numbered 1 and 2, whatever marker is in force. The line after
              // it must show -2147483647 again, and the attribute must come once, not again behind
              // the polyline.
              g.pline(polyline);
          },
          script::line({5, 5, 0}, {6, 5, 0})},
         "GsAttribute\nGsLinestrip 0,0 1,0#1 1,1#2 | 5,5 6,5#-2147483647\n"},
        {"a closed outline begins with its closing line",
         {unfilled, script::polygon({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}})},
         "GsLinestrip 4,4 0,0 4,0 4,4\n"},
        {"a filled polygon is a face", {script::polygon(square)}, "GsTristrip (0,0 0,1 1,1) (0,0 1,0 1,1)\n"},
        {"circles, and the point that a tiny one is; three points on a line are none",
         {unfilled, script::circle({0, 0, 0}, 2), script::circle({9, 9, 0}, 5e-7),
          [](Traits&, Geometry& g) {
              // These lie on the unit circle, hence r1 about 0,0.
              g.circleByThreePoints({1, 0, 0}, {0, 1, 0}, {-1, 0, 0});
              // No circle passes through three points of one line, so this adds nothing to the
              // tree.
              g.circleByThreePoints({1, 0, 0}, {2, 0, 0}, {3, 0, 0});
          }},
         "GsClosedLoop\nGsCircle 0,0 r2#0\nGsPoint 9,9#0\nGsCircle 0,0 r1#0\n"},
        {"arcs: beyond ten turns only the rest counts, a simple arc is never filled",
         {[](Traits&, Geometry& g) {
             // Nine and a half turns are kept whole: 19 * 180 = 3420 degrees.
             g.circularArc({0, 0, 0}, 1, up, {1, 0, 0}, 19 * pi, kArcSimple);
             // Ten and a half turns are beyond the limit; the ten full ones are dropped and 180
             // degrees are left.
             g.circularArc({0, 0, 0}, 1, up, {1, 0, 0}, 21 * pi, kArcSector);
             // A start vector without length gives no direction to begin in, so the centre is all
             // that is drawn.
             g.circularArc({1, 2, 0}, 1, up, {0, 0, 0}, 1, kArcSimple);
             // From 1,0 over 0,1 to -1,0 is half a turn about the origin.
             g.circularArcByThreePoints({1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, kArcChord);
         }},
         "GsCircularArc 0,0 from 1,0 by 3420 type 0\nGsCircularArc 0,0 from 1,0 by 180 type 1 filled\n"
         "GsPoint 1,2#0\nGsCircularArc 0,0 from 1,0 by 180 type 2 filled\n"},
        {"any marker for any segment",
         {[](Traits&, Geometry& g) {
             // Four points have three segments, which take 4, 4 and 5; the last entry has no
             // segment in an open line. The text shows changes only, so the second 4 doesn't
             // appear.
             const int64_t markers[] = {4, 4, 5, 0};
             ZxGiPolyline line(4, square.data());
             line.setPerVertexMarkers(markers);
             g.polyline(line);
         }},
         "GsPolylineWithMarkers 0,0 1,0#4 1,1 0,1#5\n"},
        {"points",
         {[](Traits&, Geometry& g) {
              // One marker for each point, unlike the polyline, where they belong to segments. The
              // line that follows has no length and becomes a point.
              const int64_t markers[] = {3, 4};
              g.polypoint(2, square.data(), nullptr, markers);
          },
          script::line({5, 5, 0}, {5, 5, 0})},
         "GsPolypoint 0,0#3 1,0#4\nGsPoint 5,5#0\n"},
        {"points with thickness are lines",
         {thickness(2),
          [](Traits&, Geometry& g) {
              // The last argument is the step, so the dots are at 0,0 and 1,0. Thickness 2 draws
              // each up to z = 2.
              g.rowOfDots(2, {0, 0, 0}, {1, 0, 0});
          }},
         "GsThickness\nGsLinestrip 0,0 0,0,2 | 1,0 1,0,2\n"},
        {"a line with thickness is a band with two edges",
         {thickness(2), script::line({0, 0, 0}, {1, 0, 0})},
         "GsThickness\nGsTristrip (0,0 0,0,2 1,0) (0,0,2 1,0 1,0,2)\n"
         "GsLinestrip 0,0,2 1,0,2 | 0,0 1,0\n"},
        {"transforms end the run before them; a pop too many changes nothing",
         {script::pushTransform(ZxGeMatrix3d::translation({5, 0, 0})),
          script::pushTransform(ZxGeMatrix3d::translation({0, 3, 0})), script::line({0, 0, 0}, {1, 0, 0}),
          script::popTransform(), script::popTransform(), script::popTransform(), script::line({0, 0, 0}, {1, 0, 0})},
         "GsPushTransform 5,0\nGsPushTransform 0,3\nGsPolyline 0,0 1,0\nGsPopTransform\nGsPopTransform\n"
         "GsPolyline 0,0 1,0\n"},
        {"a colour that is in force already ends no run",
         {script::color(1), script::line({0, 0, 0}, {1, 0, 0}), script::color(1), script::line({3, 0, 0}, {4, 0, 0}),
          script::color(256), script::line({3, 0, 0}, {4, 0, 0}), script::color(300)},
         "GsColorAttribute 3:1\nGsLinestrip 0,0 1,0 | 3,0 4,0\nGsColorAttribute 2:0\nGsPolyline 3,0 4,0\n"},
        {"shells and meshes of a kind become one",
         {script::shell(square, {4, 0, 1, 2, 3}), script::marker(9), script::shell(square, {3, 0, 1, 2})},
         "GsTristrip (0,0 0,1 1,1) (0,0 1,0 1,1) (0,0 1,0 1,1)#9\n"},
        {"two triangles a mesh cell, both with its marker",
         {[](Traits&, Geometry& g) {
             const ZxGePoint3d grid[] = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {0, 1, 0}, {1, 1, 0}, {2, 1, 0}};
             // Two rows of three points enclose two cells, so there are two face markers. Each
             // cell is cut in two: the first along the diagonal from 1,0 to 0,1, the second from
             // 2,0 to 1,1.
             const int64_t markers[] = {5, 6};
             ZxGiFaceData faces;
             faces.setSelectionMarkers(markers);
             g.mesh(2, 3, grid, nullptr, &faces, nullptr, true);
         }},
         "GsTristrip (0,0 0,1 1,0)#5 (0,1 1,0 1,1)#5 (1,0 1,1 2,0)#6 (1,1 2,0 2,1)#6\n"},
    };
    // Shared on purpose by the cases, so that state which outlives its script shows in the next
    // tree. If the unfilled outline left its fill mode behind, the filled polygon after it would
    // come out as lines.
    Recording recording;
    for (const Case& c : cases)
        EXPECT_EQ(recording.record(c.steps), c.tree) << c.name;
}

TEST(GeometryCapture, followsArcsInsidePolylines) {
    Recording recording;
    const auto record = [&](bool endToEnd) {
        return recording.record({[=](Traits&, Geometry& g) {
            const ZxGePoint3d points[] = {{0, 0, 0}, {1, 0, 0}, {2, 1, 0}, {3, 0, 0}, {4, 0, 0}};
            // The flag is on the middle one of three points: the arc goes from 1,0 through 2,1 to
            // 3,0. It counts as one segment, so the base marker 10 gives 10 to the first line, 11
            // to the arc and 12 to the last line.
            const uint8_t arcs[] = {0, 0, 1, 0, 0};
            ZxGiPolyline line(5, points, nullptr, 10);
            line.setPerVertexArcFlags(arcs);
            line.setLinetypeGeneration(endToEnd);
            g.polyline(line);
        }});
    };
    // Without linetype generation each part is a drawable of its own, beginning where the last one
    // ended. How many points the arc gets is left open; the pattern only demands that no second
    // marker comes among them.
    EXPECT_THAT(record(false),
                testing::MatchesRegex("GsPolylineWithMarkers 0,0 1,0#10\nGsPolylineWithMarkers 1,0 [^#]*#11[^#]* 3,0\n"
                                      "GsPolylineWithMarkers 3,0 4,0#12\n"));
    // With generation on, the same points are one polyline, and 1,0 and 3,0 are no longer
    // repeated.
    EXPECT_THAT(record(true), testing::MatchesRegex("GsPolylineWithMarkers 0,0 1,0#10 [^#]*#11[^#]* 3,0 4,0#12\n"));
}

TEST(GeometryCapture, joinsTheStrokesOfATextToOneStrip) {
    const std::string strokes = Recording().record({[](Traits&, Geometry& g) {
        g.text({0, 0, 0}, up, {1, 0, 0}, L"The quick brown fox", -1, false, ZxGiTextStyle());
    }});
    // Each drawable ends in a line break, so one line break means one strip for all letters.
    EXPECT_EQ(std::ranges::count(strokes, '\n'), 1) << strokes;
}

TEST(GeometryCapture, boundsAreTight) {
    Recording recording;
    recording.record({unfilled, script::pushTransform(ZxGeMatrix3d::translation({10, 0, 0})),
                      script::circle({0, 0, 0}, 2), script::popTransform(), script::line({0, 1, 0}, {3, 1, 5}),
                      script::line({3, 1, 5}, {4, 1, 0}), script::shell(square, {4, 0, 1, 2, 3})});
    const GsBounds box = recording.container->bounds();
    // The circle of radius 2 is moved by 10 and gives x up to 12 and y from -2 to 2; the lines
    // give z = 5 and x = 0. If the transform were ignored, x would end at 4.
    const std::array<double, 3> min{0, -2, 0}, max{12, 2, 5};
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(box.min[i], min[i], 1e-6);
        EXPECT_NEAR(box.max[i], max[i], 1e-6);
    }
}

TEST(GeometryCapture, refusesWhatCannotBeDrawn) {
    constexpr double nan = std::numeric_limits<double>::quiet_NaN();
    constexpr double infinity = std::numeric_limits<double>::infinity();
    Recording recording;
    // Each step must be dropped whole. Among the shells, one has a count of 4 with three corners
    // behind it, one names point 4 of 0 to 3, one a negative point, and one begins with an empty
    // face, which spoils the good triangle after it. A mesh of one row has no cells.
    const Steps bad = {
        script::polyline({}),
        script::polyline({{1, 1, 0}}),
        script::line({0, 0, 0}, {nan, 0, 0}),
        script::line({0, infinity, 0}, {1, 0, 0}),
        script::circle({0, 0, 0}, nan),
        script::polygon({{0, 0, 0}, {1, 0, 0}}),
        script::shell(square, {4, 0, 1, 2}),
        script::shell(square, {3, 0, 1, 4}),
        script::shell(square, {3, 0, 1, -1}),
        script::shell(square, {0, 3, 0, 1, 2}),
        script::shell({{0, 0, 0}, {1, 0, 0}, {1, nan, 0}}, {3, 0, 1, 2}),
        script::mesh(1, 4, square),
        [](Traits&, Geometry& g) {
            // Counts without data, or data with a count of zero, must be refused before anything
            // is read.
            g.polylineWithNormal(3, nullptr, nullptr, -1);
            g.polypoint(0, square.data(), nullptr, nullptr);
            g.polyPolyline(2, nullptr);
            g.shell(4, nullptr, 0, nullptr, nullptr, nullptr, nullptr, nullptr, true);
            // The number of points must not be computed in 32 bits: there the product of these two
            // counts wraps round to 1, which would pass for a tiny mesh.
            g.mesh(~0u, ~0u, square.data(), nullptr, nullptr, nullptr, true);
            g.draw(nullptr);
        },
    };
    // An empty text also means that no attribute was left behind by the refused call.
    for (size_t i = 0; i < bad.size(); ++i)
        EXPECT_EQ(recording.record({unfilled, bad[i]}), "") << "step " << i;

    // Shared by the whole process, so the flag must be cleared again below or later tests would
    // record nothing.
    Spanlet::Config& config = *Spanlet::global()->config();
    config.geometrySuppressed = true;
    EXPECT_EQ(recording.record({script::polygon(square), script::popTransform()}), "");
    config.geometrySuppressed = false;
}

TEST(GeometryCapture, cutsLinesIntoDashesThroughTheHost) {
    Recording recording;
    // The render library draws dashes and shapes that lie flat.
    ZxDbLinetypeTableRecord* fence = recording.database.addLinetype(L"FENCE", {1});
    fence->addDash(-1, fence->objectId());
    // Stays in force for the next recording as well, which sees the change made to the same record
    // in between.
    recording.linetype(fence->objectId());
    EXPECT_EQ(recording.record({script::line({0, 0, 0}, {4, 0, 0})}), "GsPolyline 0,0 4,0\n");
    // Those that are fitted to the line are the host's; its pattern runs on round the corners of a figure.
    fence->setScaledToFit(true);
    // Dashes and gaps are 1 long, measured from 4,3 along the closing line. That line is 5 long
    // and ends with a dash, so the next side opens with a gap and its first dash runs from 1,0 to
    // 2,0. The side ends with a dash, too, hence the gap up to 4,1.
    EXPECT_EQ(recording.record({unfilled, script::polygon({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}})}),
              "GsElaborateLinetypeWithVYR\n"
              "GsLinestrip 4,3 3.2,2.4 | 2.4,1.8 1.6,1.2 | 0.8,0.6 0,0 | 1,0 2,0 | 3,0 4,0 | 4,1 4,2\n");
    // However many strokes its symbols have, they are one thing with the dashes, each with the marker of its segment.
    ZxDbLinetypeTableRecord* gas = recording.database.addLinetype(L"GAS", {1});
    // Two strokes, at -0.5 and -0.25 from the symbol's origin, which comes to lie at the end of
    // the gap. With the gap from 1 to 2 they stand at 1.5 and 1.75. On the second segment they are
    // turned by a quarter with the line: -0.5,-1 goes to 5,1.5. The gap that ends at the corner
    // 4,0 gets no symbol.
    gas->addSymbol(-1, gas->objectId(),
                   {L"", 1, {{{-0.5, -1}, {-0.5, 1}}, {{-0.25, -1}, {-0.25, 0}, {-0.25, 1}}}, 0, 0});
    gas->setScaledToFit(true);
    recording.linetype(gas->objectId());
    EXPECT_EQ(recording.record({[](Traits&, Geometry& g) {
        const ZxGePoint3d corners[] = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}};
        // The base marker 7 gives the segments 7 and 8. The strokes show no marker, because theirs
        // is that of the dash before them.
        g.polyline(ZxGiPolyline(3, corners, &up, 7));
    }}),
              "GsElaborateLinetypeWithVYR\n"
              "GsLinestrip 0,0 1,0#7 | 1.5,-1 1.5,1 | 1.75,-1 1.75,0 1.75,1 | 2,0 3,0 | 4,0 4,1#8 | 5,1.5 3,1.5 | "
              "5,1.75 4,1.75 3,1.75 | 4,2 4,3\n");
}

TEST(GeometryCapture, drawsDeviceCoordinatesUnderATransformOfTheirOwn) {
    Recording recording;
    // Taken before the calls, since the device transform has to be undone on the view's stack as
    // well as in the tree.
    const size_t depth = recording.view.transforms().depth();
    const KV_Matrix top = recording.view.transforms().top();
    GsContainer* former = recording.viewportDraw.setTraitsDrawable(recording.container.get(), true);
    recording.viewportDraw.geometry().polylineDc(2, square.data());
    // A single point is no line: neither it nor a transform for it may be recorded.
    recording.viewportDraw.geometry().polylineDc(1, square.data());
    recording.viewportDraw.restoreTraitsDrawable(former);
    EXPECT_THAT(describeChildren(*recording.container),
                testing::MatchesRegex("GsPushModifyDcTransform\nGsPolyline 0,0 1,0\nGsPopTransform\n"));
    EXPECT_EQ(recording.view.transforms().depth(), depth);
    EXPECT_EQ(recording.view.transforms().top(), top);
}
