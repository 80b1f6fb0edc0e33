/*
 * Checks how triangles, edges and polygons are tested for meeting in the plane. Random triangles
 * are judged twice, by intersectTriangle and by a plain clipping routine written here, and both
 * must agree. Edges and polygons are compared with answers worked out by hand, including the
 * parameter at which they meet.
 */
#include "worlds/GsRegionGeometry.h"

#include <gtest/gtest.h>

#include <array>
#include <random>

using namespace GsRegionGeometry;

namespace {

constexpr Rectangle kRectangle{10, 10, 20, 20};

/// By clipping the triangle at the four sides.
bool overlaps(const Rectangle& r, std::array<Point, 3> triangle) {
    std::vector<Point> polygon(triangle.begin(), triangle.end());
    // Cuts the polygon at one line, where distance is positive on the side to keep. Each call goes
    // on from what the last one left, and an empty polygon stays empty.
    const auto clip = [&](auto distance) {
        std::vector<Point> kept;
        for (size_t i = 0; i < polygon.size(); ++i) {
            const Point a = polygon[i], b = polygon[(i + 1) % polygon.size()];
            const float da = distance(a), db = distance(b);
            // Zero counts as inside, so a triangle that only touches a side still overlaps.
            if (da >= 0)
                kept.push_back(a);
            // One end is inside and the other is not, so da - db cannot be zero. With da = 5 and
            // db = -15 the new corner lies a quarter of the way from a to b.
            if ((da >= 0) != (db >= 0))
                kept.push_back({a.x + (b.x - a.x) * da / (da - db), a.y + (b.y - a.y) * da / (da - db)});
        }
        polygon = kept;
    };
    clip([&](Point p) { return p.x - r.minX; });
    clip([&](Point p) { return r.maxX - p.x; });
    clip([&](Point p) { return p.y - r.minY; });
    clip([&](Point p) { return r.maxY - p.y; });
    return !polygon.empty();
}

} // namespace

TEST(GsRegionGeometry, TrianglesMeetARectangleExactlyWhenTheyOverlapIt) {
    std::mt19937 random(7);
    std::uniform_real_distribution<float> place(0, 30);
    int hits = 0;
    for (int i = 0; i < 20000; ++i) {
        const std::array<Point, 3> t{Point{place(random), place(random)}, Point{place(random), place(random)},
                                     Point{place(random), place(random)}};
        const bool hit = intersectTriangle(kRectangle, t[0], t[1], t[2]).has_value();
        ASSERT_EQ(hit, overlaps(kRectangle, t))
            << t[0].x << "," << t[0].y << " " << t[1].x << "," << t[1].y << " " << t[2].x << "," << t[2].y;
        hits += hit;
    }
    // Both answers must turn up often, or their agreement would prove little.
    EXPECT_GT(hits, 5000);
    EXPECT_LT(hits, 19000);
}

TEST(GsRegionGeometry, EdgesAnswerWhereTheyEnterARectangle) {
    struct Case {
        Point a, b;
        std::optional<float> parameter;
    };
    // The parameter counts from a to b, yet the point found is the same both ways: from 0 to 40 it
    // is 10 / 40 = 0.25, backwards 0.75, and both mean x = 10.
    const Case cases[] = {
        {{0, 15}, {40, 15}, 0.25f},        // through, from the left
        {{40, 15}, {0, 15}, 0.75f},        // the same edge the other way round
        {{15, 15}, {40, 15}, 0.0f},        // begins inside
        {{40, 15}, {15, 15}, 1.0f},        // ends inside
        {{0, 0}, {40, 40}, 0.25f},         // through the corner
        {{0, 15}, {30, 60}, std::nullopt}, // past the upper left corner
        {{0, 0}, {5, 30}, std::nullopt},   {{12, 0}, {18, 5}, std::nullopt},
        {{15, 0}, {15, 40}, 0.25f}, // from below to above
    };
    for (const Case& c : cases) {
        const std::optional<float> found = intersectEdge(kRectangle, c.a, c.b);
        ASSERT_EQ(found.has_value(), c.parameter.has_value()) << c.a.x << "," << c.a.y;
        EXPECT_NEAR(found.value_or(-1), c.parameter.value_or(-1), 1e-5) << c.a.x << "," << c.a.y;
    }
}

TEST(GsRegionGeometry, PolygonsAnswerWhereTheirEdgesCross) {
    const std::array<Point, 4> square{Point{0, 0}, Point{10, 0}, Point{10, 10}, Point{0, 10}};
    const Polygon closed{square, true, {0, 0, 10, 10}};
    const Polygon fence{square, false, {0, 0, 10, 10}};
    EXPECT_FALSE(crossTriangle(closed, {4, 4}, {6, 4}, {5, 6}));
    EXPECT_FALSE(crossEdge(closed, {4, 4}, {6, 4}));
    // The left side closes the polygon; a fence lacks it.
    EXPECT_EQ(crossEdge(closed, {-5, 5}, {5, 5}), 0.5f);
    EXPECT_FALSE(crossEdge(fence, {-5, 5}, {5, 5}));
    // s counts along the side from the first to the second corner: (5, -5) + 0.5 * (0, 10) is (5,
    // 0), on the bottom side.
    const auto crossed = crossTriangle(fence, {5, -5}, {5, 5}, {20, 30});
    ASSERT_TRUE(crossed);
    EXPECT_NEAR(crossed->s, 0.5, 1e-5);
    EXPECT_NEAR(crossed->t, 0, 1e-5);
    // Level edges far from the origin, and long ones, cross like all others.
    std::mt19937 random(3);
    std::uniform_real_distribution<float> place(0, 1000);
    for (int i = 0; i < 1000; ++i) {
        const float y = place(random), x = place(random);
        EXPECT_TRUE(segmentCrossing({x, y - 50}, {x + place(random) / 100, y + 70}, {x - 300, y}, {x + 300, y}));
    }
    // Edges on one line meet where the first end lies on the other.
    const auto shared = segmentCrossing({0, 0}, {10, 0}, {5, 0}, {20, 0});
    ASSERT_TRUE(shared);
    // The edges share x = 5 to 10. The start at 0 is off the other edge, so the end at 10 is the
    // answer.
    EXPECT_EQ(shared->x, 10);
}
