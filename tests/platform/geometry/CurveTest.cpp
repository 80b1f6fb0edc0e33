/*
 * Checks curve sampling, intersection and clipping against results that can be worked out by hand.
 * The sampling tests take points and their parameters from arcs and splines, then measure how far
 * the chord middles stray from the true circle. The other tests look at both the answer and the
 * output argument, including what a failed intersection leaves in it. Output arrays and points are
 * reused from call to call, so a check after a loop sees the result of the last pass.
 */
#include "host/ZxGeCircArc2d.h"
#include "host/ZxGeCircArc3d.h"
#include "host/ZxGeClipBoundary2d.h"
#include "host/ZxGeEllipArc3d.h"
#include "host/ZxGeLine3d.h"
#include "host/ZxGeLineSeg2d.h"
#include "host/ZxGeLineSeg3d.h"
#include "host/ZxGeNurbCurve3d.h"
#include "host/ZxGePlane.h"
#include "host/ZxGeRay2d.h"
#include "host/ZxGeSplineEnt2d.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {
constexpr double pi = std::numbers::pi;

ZxArray<ZxGePoint2d> polygon(std::initializer_list<ZxGePoint2d> points) {
    ZxArray<ZxGePoint2d> result;
    for (const ZxGePoint2d& p : points)
        result.append(p);
    return result;
}

// Sums the cross products of neighbouring corners, which gives a signed area: positive for a
// counterclockwise loop. The modulo joins the last corner to the first, so the first need not be
// repeated.
double area(const ZxArray<ZxGePoint2d>& loop) {
    double sum = 0;
    for (int i = 0; i < loop.length(); ++i) {
        const ZxGePoint2d &a = loop[i], &b = loop[(i + 1) % loop.length()];
        sum += a.x * b.y - a.y * b.x;
    }
    return sum / 2;
}

// A quarter circle of radius 1 as a rational parabola, then a straight piece down from (0, 1).
ZxGeNurbCurve3d quarterAndLine() {
    // Five control points of degree 2 need 5 + 2 + 1 = 8 knots. The doubled knot at 1 makes the
    // curve pass through (0, 1) and lets it turn a corner there.
    const double knots[] = {0, 0, 0, 1, 1, 2, 2, 2};
    ZxArray<ZxGePoint3d> points;
    for (const ZxGePoint3d& p : {ZxGePoint3d(1, 0, 0), ZxGePoint3d(1, 1, 0), ZxGePoint3d(0, 1, 0),
                                 ZxGePoint3d(0, 0.5, 0), ZxGePoint3d(0, 0, 0)})
        points.append(p);
    ZxArray<double> weights;
    // The middle weight is the cosine of 45 degrees, which makes the first span an exact circle,
    // so distances from the origin can be compared with 1.
    for (double w : {1.0, std::sqrt(0.5), 1.0, 1.0, 1.0})
        weights.append(w);
    return ZxGeNurbCurve3d(2, ZxGeKnotVector(8, knots), points, weights, false);
}
} // namespace

TEST(Sampling, chordsStayWithinTheDeviation) {
    ZxArray<ZxGePoint3d> points;
    ZxArray<double> params;
    struct Case {
        double from, to, deviation;
        int least, most;
    };
    // On radius 2 a deviation of 0.2 allows steps of about 0.90 radians, or 7 chords, but 9 points
    // are expected: a step stays within pi / 4, and 2 pi takes 8 of those. Likewise 20 pi takes 80
    // chords, however coarse the deviation. A deviation of zero, NAN or next to nothing ends at
    // the limit of 10000 chords.
    for (const Case& c : {Case{0, 2 * pi, 0.2, 9, 9}, Case{0, 2 * pi, 0.001, 100, 130}, Case{pi, -pi / 2, 0.01, 20, 34},
                          Case{0, 20 * pi, 5, 81, 81}, Case{0, 1, 0, 10001, 10001}, Case{0, 1, NAN, 10001, 10001},
                          Case{0, 1, 1e-30, 10001, 10001}}) {
        const ZxGeCircArc3d arc({5, 0, 0}, {0, 1, 0}, {1, 0, 0}, 2, c.from, c.to);
        arc.getSamplePoints(c.from, c.to, c.deviation, points, params);
        EXPECT_GE(points.length(), c.least);
        EXPECT_LE(points.length(), c.most);
        EXPECT_EQ(points.length(), params.length());
        EXPECT_LE(points[0].distanceTo(arc.startPoint()), 1e-12);
        EXPECT_LE(points.last().distanceTo(arc.endPoint()), 1e-12);
        // The deviation test in the condition skips the cases that run into the limit; it is false
        // for NAN too.
        for (int i = 1; i < points.length() && c.deviation > 1e-9; ++i) {
            const ZxGePoint3d middle = points[i - 1] + (points[i] - points[i - 1]) * 0.5;
            EXPECT_LE(2 - middle.distanceTo(arc.center()), std::max(c.deviation, 1e-12) * 1.0001);
        }
    }
}

TEST(Sampling, splinesPassEveryKnot) {
    const ZxGeNurbCurve3d curve = quarterAndLine();
    ZxArray<ZxGePoint3d> points;
    ZxArray<double> params;
    for (double deviation : {1.0, 0.001, 0.0}) {
        curve.getSamplePoints(0, 2, deviation, points, params);
        // An exact comparison: the knot itself has to be among the parameters, or a chord could
        // cut the corner.
        EXPECT_NE(std::find(params.begin(), params.end(), 1.0), params.end());
        EXPECT_EQ(params.last(), 2);
        // Past parameter 1 the curve is straight and its points are no longer at distance 1.
        for (int i = 0; i + 1 < points.length() && params[i + 1] <= 1; ++i) {
            EXPECT_NEAR(points[i].distanceTo({}), 1, 1e-12);
            const ZxGePoint3d middle = points[i] + (points[i + 1] - points[i]) * 0.5;
            EXPECT_LE(1 - middle.distanceTo({}), std::max(deviation, 1e-6));
        }
    }
    // The last pass had deviation 0, so the arrays still hold the full limit.
    EXPECT_EQ(points.length(), 10001);
    // A range given backwards is sampled backwards, from the middle of the straight piece to the
    // middle of the arc, where x equals y.
    curve.getSamplePoints(1.5, 0.5, 0.01, points, params);
    EXPECT_LE(points[0].distanceTo({0, 0.5, 0}), 1e-12);
    EXPECT_NEAR(points.last().x, points.last().y, 1e-12);
}

TEST(Sampling, periodicSplineRunsRound) {
    const double knots[] = {0, 1, 2, 3, 4};
    ZxArray<ZxGePoint3d> points;
    for (const ZxGePoint3d& p :
         {ZxGePoint3d(1, 1, 0), ZxGePoint3d(-1, 1, 0), ZxGePoint3d(-1, -1, 0), ZxGePoint3d(1, -1, 0)})
        points.append(p);
    const ZxGeNurbCurve3d curve(3, ZxGeKnotVector(5, knots), points, {}, true);
    ZxArray<ZxGePoint3d> samples;
    curve.getSamplePoints(4, samples);
    ASSERT_EQ(samples.length(), 4);
    // A uniform cubic over a square passes through sixths of its corners: 4/6 p1 + 1/6 (p0 + p2).
    for (const ZxGePoint3d& p : samples)
        EXPECT_NEAR(std::max(std::abs(p.x), std::abs(p.y)), 2.0 / 3, 1e-12);
    // The samples do not repeat the start at the end: first and last are neighbouring corners 4/3
    // apart.
    EXPECT_GT(samples[0].distanceTo(samples[3]), 1);
    ZxGeInterval interval;
    curve.getInterval(interval);
    ZxGePoint3d min, max;
    curve.boundBlock(interval).getMinMaxPoints(min, max);
    EXPECT_NEAR(min.x, -max.x, 1e-12);
    EXPECT_NEAR(max.x, max.y, 1e-12);
    // The box may be wider than the curve, so its size is bounded from below only.
    EXPECT_GE(max.x, 2.0 / 3);

    // Without periodicity, 4 points of degree 3 need 8 knots. With 4 given, the interval ends at
    // 0.
    const ZxGeNurbCurve3d broken(3, ZxGeKnotVector(4, knots), points, {}, false);
    broken.getInterval(interval);
    EXPECT_EQ(interval.upperBound(), 0);
    ZxArray<double> params;
    broken.getSamplePoints(0, 0, 0.1, samples, params);
    EXPECT_EQ(samples.length(), 4);
}

TEST(ZxGeCircArc3d, throughThreePointsAndMirrored) {
    // Starts at the first point, passes the second and ends at the third, three quarters of a turn
    // on. Points on one line give radius 0.
    ZxGeCircArc3d arc({1, 0, 2}, {0, 1, 2}, {0, -1, 2});
    EXPECT_TRUE(arc.normal().isEqualTo({0, 0, 1}));
    EXPECT_NEAR(arc.radius(), 1, 1e-12);
    EXPECT_NEAR(arc.endAng(), 1.5 * pi, 1e-12);
    EXPECT_EQ(ZxGeCircArc3d({1, 1, 1}, {2, 2, 2}, {3, 3, 3}).radius(), 0);

    // The negative y factor mirrors the arc, so the end moves from (0, -1) to (0, 2) while the
    // radius doubles.
    arc.transformBy(ZxGeMatrix3d::scaling(2, -2, 2));
    EXPECT_NEAR(arc.radius(), 2, 1e-12);
    EXPECT_LE(arc.startPoint().distanceTo({2, 0, 4}), 1e-12);
    EXPECT_LE(arc.endPoint().distanceTo({0, 2, 4}), 1e-12);
    ZxGePoint3d min, max;
    ZxGeInterval interval;
    arc.getInterval(interval);
    arc.boundBlock(interval).getMinMaxPoints(min, max);
    EXPECT_LE(min.distanceTo({-2, -2, 4}) + max.distanceTo({2, 2, 4}), 1e-12);
}

TEST(Intersection, plane) {
    const ZxGeLineSeg2d segment({0, 0}, {2, 0});
    ZxGePoint2d at(7, 7);
    EXPECT_TRUE(segment.intersectWith(ZxGeLineSeg2d({2, 0}, {2, 5}), at));
    EXPECT_TRUE(at.isEqualTo({2, 0}));
    EXPECT_FALSE(segment.intersectWith(ZxGeRay2d({1, 1}, {1, 2}), at));
    // Overlapping segments share no single point, so the answer is false, and a failed call leaves
    // the output as it was.
    EXPECT_FALSE(segment.intersectWith(ZxGeLineSeg2d({0, 0}, {1, 0}), at));
    EXPECT_TRUE(at.isEqualTo({2, 0}));
    EXPECT_TRUE(segment.intersectWith(ZxGeRay2d({1, 2}, {1, 1}), at));
    EXPECT_TRUE(at.isEqualTo({1, 0}));
}

TEST(Intersection, space) {
    // Doubles near 3e8 are about 6e-8 apart, so lines built to meet here miss each other by
    // rounding and must still count as crossing.
    const ZxGePoint3d corner(3e8 + 0.1, 1e8 / 3, 1e8 / 7);
    const ZxGeLine3d a(corner + ZxGeVector3d(1, 2, 3) * 0.3, {1, 2, 3}),
        b(corner + ZxGeVector3d(3, 1, 1) * 0.7, {3, 1, 1});
    ZxGePoint3d at;
    EXPECT_TRUE(a.intersectWith(b, at));
    EXPECT_LE(at.distanceTo(corner), 1e-6);
    EXPECT_FALSE(ZxGeLineSeg3d({0, 0, 0}, {1, 0, 0}).intersectWith(ZxGeLineSeg3d({0.5, -1, 1}, {0.5, 1, 1}), at));
    // The coefficients are not of unit length: 2z - 6 = 0 puts the plane at z = 3. The segment
    // below stops at z = 4, short of it.
    EXPECT_TRUE(ZxGeLine3d({1, 1, 9}, {0, 0, -1}).intersectWith(ZxGePlane(0, 0, 2, -6), at));
    EXPECT_LE(at.distanceTo({1, 1, 3}), 1e-12);
    EXPECT_FALSE(ZxGeLineSeg3d({1, 1, 9}, {1, 1, 4}).intersectWith(ZxGePlane(0, 0, 2, -6), at));
}

TEST(Clip, linesAndPolygons) {
    const ZxGeClipBoundary2d target({1000, 500}, {0, 0});
    ZxArray<ZxGePoint2d> out;
    EXPECT_EQ(target.clipPolyline(polygon({{10, 10}, {40000, 10}}), out), ZxGeClipCondition::cut);
    ASSERT_EQ(out.length(), 2);
    EXPECT_EQ(out[1].x, 1000);
    EXPECT_EQ(target.clipPolyline(polygon({{0, 0}, {1000, 500}}), out), ZxGeClipCondition::inside);
    // This line passes the corner at the origin from outside: at x = 0 it is already at y = -5.67.
    EXPECT_EQ(target.clipPolyline(polygon({{-10, 5}, {5, -11}}), out), ZxGeClipCondition::outside);
    EXPECT_EQ(target.clipPolyline(polygon({{NAN, 5}, {5, 1}}), out), ZxGeClipCondition::failed);

    EXPECT_EQ(target.clipPolygon(polygon({{0, 0}, {100, 0}, {0, 100}, {0, 0}}), out), ZxGeClipCondition::inside);
    EXPECT_EQ(out.length(), 3);
    EXPECT_EQ(target.clipPolygon(polygon({{900, 0}, {1100, 0}, {900, 200}}), out), ZxGeClipCondition::cut);
    // The triangle has area 20000 and loses a corner with legs of 100 beyond x = 1000, which is
    // 5000.
    EXPECT_DOUBLE_EQ(area(out), 15000);
    EXPECT_EQ(target.clipPolygon(polygon({{-9000, -9000}, {9000, -9000}, {0, 9000}}), out),
              ZxGeClipCondition::coversBoundary);
    EXPECT_DOUBLE_EQ(area(out), 500000);
    EXPECT_EQ(target.clipPolygon(polygon({{2000, 0}, {3000, 0}, {2000, 100}}), out), ZxGeClipCondition::outside);
}
