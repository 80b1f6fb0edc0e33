/*
 * Feeds the linetype engine, the text engine and polylines with shapes small enough to work out by
 * hand. The linetype engine sends its pieces to a RecordingDraw, where each dash, dot or symbol
 * stroke becomes a polyline to count and measure. The text engine hands contours to a callback,
 * which gathers them through a context pointer. Polylines answer directly, with segments and
 * bounds that include elevation and width.
 */
#include "host/ZxDbDatabase.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGeCircArc3d.h"
#include "host/ZxGeLineSeg3d.h"
#include "host/ZxGiLinetypeEngine.h"
#include "host/ZxGiTextEngine.h"
#include "host/ZxGiTextStyle.h"
#include "support/RecordingDraw.h"

#include <gtest/gtest.h>

#include <numbers>
#include <numeric>
#include <span>

using Quor::ErrorStatus;

namespace {

// Adds up the distances between neighbours. Fewer than two points give 0, and so does a dot whose
// points coincide.
double lengthOf(const std::vector<ZxGePoint3d>& points) {
    double length = 0;
    for (size_t i = 1; i < points.size(); ++i)
        length += points[i - 1].distanceTo(points[i]);
    return length;
}

} // namespace

TEST(LinetypeEngine, patternRunsOnAcrossVertices) {
    ZxDbDatabase db;
    // Positive numbers are dashes, negative ones gaps and zero is a dot, so one repeat takes 2 + 1
    // + 0 + 1 = 4 units. The path below is 10 units long.
    const ZxDbObjectId dashDot = db.addLinetype(L"DashDot", {2, -1, 0, -1})->objectId();
    const ZxGePoint3d corner[] = {{0, 0, 0}, {5, 0, 0}, {5, 5, 0}};
    RecordingDraw draw;
    EXPECT_EQ(ZxGiLinetypeEngine().tessellate(false, false, 3, corner, draw, dashDot, 1, nullptr, true),
              ErrorStatus::eOk);
    // Dashes at 0-2, 4-6 (round the corner) and 8-10, dots at 3 and 7.
    const auto& lines = draw.recorded.polylines;
    ASSERT_EQ(lines.size(), 5u);
    EXPECT_TRUE(lines[0][1].isEqualTo({2, 0, 0}));
    EXPECT_TRUE(lines[1][0].isEqualTo({3, 0, 0}));
    EXPECT_EQ(lengthOf(lines[1]), 0);
    // The dash that turns the corner stays one polyline, with the vertex as its middle point;
    // split in two it would lose its join.
    ASSERT_EQ(lines[2].size(), 3u);
    EXPECT_TRUE(lines[2][1].isEqualTo({5, 0, 0}));
    EXPECT_TRUE(lines[2][2].isEqualTo({5, 1, 0}));
    EXPECT_TRUE(lines[3][0].isEqualTo({5, 2, 0}));
    EXPECT_TRUE(lines[4][1].isEqualTo({5, 5, 0}));

    // Or it starts anew at each.
    RecordingDraw again;
    // Each side of 5 units now begins with a full dash: 0-2, a dot at 3, and 4-5 cut off by the
    // vertex. That makes three pieces a side, and the fourth is the first dash of the second side.
    ZxGiLinetypeEngine().tessellate(false, false, 3, corner, again, dashDot, 1, nullptr, false);
    ASSERT_EQ(again.recorded.polylines.size(), 6u);
    EXPECT_TRUE(again.recorded.polylines[3][1].isEqualTo({5, 2, 0}));
}

TEST(LinetypeEngine, linesGoOnToTheirEndWhereASymbolHasNoPlace) {
    ZxDbDatabase db;
    ZxDbLinetypeTableRecord* gas = db.addLinetype(L"Gas", {4});
    // The symbol comes after a gap of 1 and is a single stroke 2 units long, so behind the dash of
    // 4 it covers 5 to 7.
    gas->addSymbol(-1, gas->objectId(), {L"", 1, {{{0, 0}, {2, 0}}}});
    gas->addDash(-3);
    for (const double length : {7.0, 6.9}) {
        const ZxGePoint3d line[] = {{0, 0, 0}, {length, 0, 0}};
        RecordingDraw draw;
        ZxGiLinetypeEngine().tessellate(false, false, 2, line, draw, gas->objectId(), 1, nullptr, false);
        ASSERT_EQ(draw.recorded.polylines.size(), 2u);
        const auto& last = draw.recorded.polylines[1];
        // At 7 units the stroke just fits and is the last piece, starting at 5. At 6.9 it would
        // reach past the end, so the line itself goes on from 4, where the dash stopped.
        EXPECT_TRUE(last.front().isEqualTo({length == 7 ? 5. : 4., 0, 0})) << length;
        EXPECT_TRUE(last.back().isEqualTo(line[1])) << length;
    }
}

TEST(LinetypeEngine, whatHasNoVisiblePatternIsDrawnWhole) {
    ZxDbDatabase db;
    const ZxDbObjectId dashes = db.addLinetype(L"Dashes", {1, -1})->objectId();
    const ZxGePoint3d line[] = {{0, 0, 0}, {100, 0, 0}};
    // Continuous, no linetype at all, a pattern too fine to see, and a scale of zero. At 1e-9 a
    // repeat is 2e-9 long, which would make 5e10 dashes on this line.
    for (auto [linetype, scale] : {std::pair(db.continuousLinetype(), 1.0), std::pair(ZxDbObjectId(), 1.0),
                                   std::pair(dashes, 1e-9), std::pair(dashes, 0.0)}) {
        RecordingDraw draw;
        ZxGiLinetypeEngine().tessellate(false, false, 2, line, draw, linetype, scale, nullptr, false);
        ASSERT_EQ(draw.recorded.polylines.size(), 1u);
        EXPECT_EQ(lengthOf(draw.recorded.polylines[0]), 100);
    }
}

TEST(TextEngine, drawsUnitHighCharactersFromTheOrigin) {
    struct Drawn {
        int contours = 0;
        // The box starts inside out, so the first point replaces both corners. Assigning {}
        // restores this state between the texts below.
        ZxGePoint3d low{1e9, 1e9, 0}, high{-1e9, -1e9, 0};
    } drawn;
    // Captures nothing; the box arrives as the context. The points of all contours lie one after
    // another, so the pointer keeps running through both loops.
    const auto collect = [](int32_t count, const int32_t* counts, const ZxGePoint3d* points, void* context) {
        auto& all = *static_cast<Drawn*>(context);
        all.contours += count;
        for (int32_t c = 0; c < count; ++c)
            for (int32_t i = 0; i < counts[c]; ++i, ++points) {
                all.low = {std::min(all.low.x, points->x), std::min(all.low.y, points->y), 0};
                all.high = {std::max(all.high.x, points->x), std::max(all.high.y, points->y), 0};
            }
    };
    const auto engine = ZxGiTextEngine::create();
    // The length of 2 stops before the x, which is neither counted nor drawn.
    EXPECT_EQ(engine->tessellate(ZxGiTextStyle(), L"HLx", 2, false, 0, &drawn, collect), 2);
    EXPECT_EQ(drawn.contours, 4);
    EXPECT_EQ(drawn.low.x, 0);
    EXPECT_EQ(drawn.low.y, 0);
    EXPECT_DOUBLE_EQ(drawn.high.y, 1);
    EXPECT_EQ(engine->tessellate(ZxGiTextStyle(), L"", -1, true, 0, &drawn, collect), 0);

    drawn = {};
    // A length of -1 reads up to the terminator. With the fourth argument false the %% codes are
    // interpreted: %%u switches underlining on and draws no character, %%c is one sign and %%072
    // is the character with code 72, an H. Twelve characters of input thus count as 3.
    EXPECT_EQ(engine->tessellate(ZxGiTextStyle(), L"%%uI%%c%%072", -1, false, 0, &drawn, collect), 3);
    EXPECT_LT(drawn.low.y, 0) << "underlined";
    ZxGiTextStyle vertical;
    vertical.setVertical(true);
    drawn = {};
    engine->tessellate(vertical, L"HH", -1, false, 0, &drawn, collect);
    // Vertical text hangs down from the origin: its top is at 0, the second character ends below
    // -2, and each is centred on x = 0.
    EXPECT_DOUBLE_EQ(drawn.high.y, 0);
    EXPECT_LT(drawn.low.y, -2);
    EXPECT_DOUBLE_EQ(drawn.low.x, -drawn.high.x);
    ZxGiTextStyle spaced;
    spaced.setTrackingPercent(1.5);
    drawn = {};
    engine->tessellate(spaced, L"HHH", -1, false, 0, &drawn, collect);
    // Characters advance by 1 times the tracking, so the third H starts at 2 * 1.5 = 3 and adds
    // its own width of 4/6.
    EXPECT_DOUBLE_EQ(drawn.high.x, 2 * 1.5 + 4 / 6.0);
}

TEST(TextEngine, knowsAllCharactersOfPlans) {
    // Returns the points of one character in drawing order. The text is a lone wchar_t without
    // terminator, so the length of 1 is required, and the fourth argument is true to have a %
    // taken as it is.
    const auto strokesOf = [](wchar_t character) {
        std::vector<std::pair<double, double>> points;
        ZxGiTextEngine::create()->tessellate(
            ZxGiTextStyle(), &character, 1, true, 0, &points,
            [](int32_t contours, const int32_t* counts, const ZxGePoint3d* drawn, void* context) {
                for (const ZxGePoint3d& p : std::span(drawn, size_t(std::accumulate(counts, counts + contours, 0))))
                    static_cast<std::vector<std::pair<double, double>>*>(context)->emplace_back(p.x, p.y);
            });
        return points;
    };
    // Serves as the shape of a character the engine doesn't know; a character that yields the same
    // points has no strokes of its own.
    const auto unknown = strokesOf(L'\u4E2D');
    std::wstring characters = L"\u00B0\u00B1\u00B2\u00B3\u00D7\u00D8\u20AC";
    for (wchar_t c = L'!'; c <= L'~'; ++c)
        characters += c;
    for (const wchar_t c : characters)
        EXPECT_NE(strokesOf(c), unknown) << int(c);
}

TEST(Polyline, answersSegmentsInWorldCoordinates) {
    ZxDbPolyline polyline;
    ZxGePoint3d start;
    EXPECT_NE(polyline.getStartPoint(start), ErrorStatus::eOk);
    // The first vertex has a bulge of 1 and a width of 0.5 at both ends. The next two coincide,
    // which makes segment 1 empty.
    polyline.vertices = {{{0, 0}, 1, 0.5, 0.5}, {{2, 0}}, {{2, 0}}, {{2, 3}}};
    polyline.setElevation(4);
    EXPECT_EQ(polyline.segType(0), ZxDbPolyline::kArc);
    EXPECT_EQ(polyline.segType(1), ZxDbPolyline::kNone);
    EXPECT_EQ(polyline.segType(2), ZxDbPolyline::kLine);
    // Nothing follows the last vertex of an open polyline. Closing it adds the segment back to the
    // first.
    EXPECT_EQ(polyline.segType(3), ZxDbPolyline::kNone);
    polyline.setClosed(true);
    EXPECT_EQ(polyline.segType(3), ZxDbPolyline::kLine);

    // A positive bulge of 1 is a counter-clockwise half circle: it hangs below a chord that runs to the right.
    ZxGeCircArc3d arc;
    ASSERT_EQ(polyline.getArcSegAt(0, arc), ErrorStatus::eOk);
    // The chord runs from 0 to 2, so the centre is at 1 and the radius is 1; the elevation
    // supplies z.
    EXPECT_TRUE(arc.center().isEqualTo({1, 0, 4}));
    EXPECT_NEAR(arc.radius(), 1, 1e-12);
    EXPECT_GT(arc.normal().z, 0);
    ZxGeLineSeg3d line;
    // A segment is only given out as what it is: asking for the arc as a line fails.
    EXPECT_NE(polyline.getLineSegAt(0, line), ErrorStatus::eOk);
    ASSERT_EQ(polyline.getLineSegAt(2, line), ErrorStatus::eOk);
    EXPECT_TRUE(line.endPoint().isEqualTo({2, 3, 4}));
    ZxDbExtents box;
    ASSERT_TRUE(polyline.bounds(box));
    // The arc reaches down to -1 and half the width adds 0.25.
    EXPECT_NEAR(box.minPoint().y, -1.25, 1e-9);
}
