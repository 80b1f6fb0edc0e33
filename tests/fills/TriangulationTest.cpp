/*
 * Checks that areas bounded by loops are cut into triangles that cover the right points once and
 * face one way. Area collects loops, runs the triangulation and measures the outcome by its size
 * or by asking whether a point is covered. Expected values come from hand-made shapes, from an
 * independent even-odd test on random loops, and from formulas for very large inputs. Ordinary
 * loops flip between inside and outside, while a cut-out removes whatever it covers.
 */
#include "fills/triangulateFillArea.h"
#include "fills/triangulateSegments.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numbers>
#include <random>

namespace {

using Loop = std::vector<ZxGePoint2d>;

// Input and output of one run. triangles comes in groups of four: the number 3, then three indices
// into vertices.
struct Area {
    FillBoundary boundary;
    std::vector<ZxGePoint3d> vertices;
    std::vector<int32_t> triangles;

    // A loop is stored as its number of corners and then their indices into points, so a first
    // square gives 4, 0, 1, 2, 3. A cut-out is named by the loop's number, so it has to be noted
    // before m_loops moves on.
    Area& loop(const Loop& corners, bool isCutOut = false) {
        if (isCutOut)
            boundary.cutOuts.append(m_loops);
        ++m_loops;
        boundary.faceList.append(int32_t(corners.size()));
        for (const ZxGePoint2d& corner : corners)
            boundary.faceList.append(boundary.points.append(corner));
        return *this;
    }
    Area& run() {
        triangulateFillArea(boundary, vertices, triangles);
        return *this;
    }
    double size() const {
        double sum = 0;
        for (size_t i = 0; i < triangles.size(); i += 4) {
            const ZxGePoint3d &a = vertices[triangles[i + 1]], &b = vertices[triangles[i + 2]],
                              &c = vertices[triangles[i + 3]];
            // Twice the area, positive for clockwise corners: (0, 1), (1, 0), (0, 0) gives 1. A
            // turned triangle would be subtracted and could hide an overlap, hence the check; the
            // small tolerance allows for rounding.
            const double twice = (c.x - a.x) * (b.y - a.y) - (c.y - a.y) * (b.x - a.x);
            EXPECT_GE(twice, -1e-9) << "turned";
            sum += twice / 2;
        }
        return sum;
    }
    bool holds(const ZxGePoint2d& p) const {
        int in = 0;
        for (size_t i = 0; i < triangles.size(); i += 4) {
            int sides = 0;
            for (int k = 0; k < 3; ++k) {
                const ZxGePoint3d &a = vertices[triangles[i + 1 + k]], &b = vertices[triangles[i + 1 + (k + 1) % 3]];
                // Counts the sides that have p on their right. Three of them put p inside a
                // clockwise triangle; a point exactly on a side is in neither neighbour.
                sides += (b.x - a.x) * (p.y - a.y) - (b.y - a.y) * (p.x - a.x) < 0;
            }
            in += sides == 3;
        }
        EXPECT_LE(in, 1) << "covered twice";
        return in > 0;
    }

private:
    int32_t m_loops = 0;
};

Loop square(double from, double to) { return {{from, from}, {to, from}, {to, to}, {from, to}}; }
Loop circle(double x, double y, double radius, int corners = 32) {
    Loop loop;
    for (int i = 0; i < corners; ++i) {
        const double angle = 2 * std::numbers::pi * i / corners;
        loop.push_back({x + radius * std::cos(angle), y + radius * std::sin(angle)});
    }
    return loop;
}

// Even-odd rule: each side that crosses the level line to the right of p flips the answer. A level
// side fails the first comparison, so the division is never by zero, and a corner at p's height
// isn't counted twice when the line passes through it.
bool isInside(const Loop& loop, const ZxGePoint2d& p) {
    bool inside = false;
    for (size_t i = 0; i < loop.size(); ++i) {
        const ZxGePoint2d &a = loop[i], &b = loop[(i + 1) % loop.size()];
        if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y))
            inside = !inside;
    }
    return inside;
}

} // namespace

TEST(TriangulateFillArea, trianglesOfSimpleShapes) {
    const Area unit = Area().loop(square(0, 1)).run();
    std::vector<std::array<double, 3>> vertices;
    for (const ZxGePoint3d& p : unit.vertices)
        vertices.push_back({p.x, p.y, p.z});
    using V = std::array<double, 3>;
    EXPECT_THAT(vertices, testing::ElementsAre(V{0, 1, 0}, V{0, 0, 0}, V{1, 0, 0}, V{0, 1, 0}, V{1, 1, 0}, V{1, 0, 0}));
    EXPECT_THAT(unit.triangles, testing::ElementsAre(3, 0, 2, 1, 3, 3, 4, 5));

    // Sizes follow from the squares. An area in an island is 81 - 49 + 25 = 57, but within a
    // cut-out the inner loop adds nothing and 81 - 49 = 32 remain. Two cut-outs of 9 that share 1
    // remove 17. A count of -1 leaves the number of triangles open.
    const struct {
        const char* name;
        Area area;
        double size;
        int triangles;
    } cases[] = {
        {"crossing itself", Area().loop({{0, 0}, {1, 1}, {1, 0}, {0, 1}}), 0.5, 4},
        {"on one line", Area().loop({{0, 0}, {1, 0}, {2, 0}}), 0, 0},
        {"island", Area().loop(square(0, 4)).loop(square(1, 2)), 15, 8},
        {"area in the island", Area().loop(square(0, 9)).loop(square(1, 8)).loop(square(2, 7)), 57, 10},
        {"cut-out", Area().loop(square(0, 4)).loop(square(1, 2), true), 15, 8},
        {"cut-out that reaches outside", Area().loop(square(0, 4)).loop(square(2, 6), true), 12, 4},
        {"area within a cut-out", Area().loop(square(0, 9)).loop(square(1, 8), true).loop(square(2, 7)), 32, 8},
        {"cut-outs over each other", Area().loop(square(0, 9)).loop(square(1, 4), true).loop(square(3, 6), true),
         81 - 17, -1},
        {"nothing but a cut-out", Area().loop(square(0, 4), true), 0, 0},
        {"the same loop twice", Area().loop(square(0, 4)).loop(square(0, 4)), 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Area area = c.area;
        area.run();
        EXPECT_NEAR(area.size(), c.size, 1e-9);
        if (c.triangles >= 0) {
            EXPECT_EQ(int(area.triangles.size()) / 4, c.triangles);
        }
    }
}

TEST(TriangulateFillArea, coversWhatLiesInsideAnOddNumberOfLoops) {
    std::mt19937 random(1);
    for (int run = 0; run < 300; ++run) {
        // On a coarse grid corners, sides and whole loops meet all the time.
        const bool coarse = run % 2;
        // Every third run lies far from the origin, where less precision is left for the
        // fractions.
        const double far = run % 3 == 0 ? 5e6 : 0;
        const auto place = [&] { return far + (coarse ? double(random() % 9) : random() % 100000 / 1e4); };
        std::vector<Loop> loops(1 + random() % 4);
        Area area;
        for (size_t i = 0; i < loops.size(); ++i) {
            for (size_t k = 3 + random() % 7; k > 0; --k)
                loops[i].push_back({place(), place()});
            // The fourth loop, if there is one, is the cut-out. Being last, it can be applied
            // after the others have flipped the expected answer.
            area.loop(loops[i], i == 3);
        }
        area.run();
        for (int k = 0; k < 60; ++k) {
            // Corners lie on steps of 0.0001 or coarser, so the added fractions keep p off the
            // corners and off upright and level sides, where the answer would be open.
            const ZxGePoint2d p(far + random() % 100000 / 1e4 + 3.1e-5, far + random() % 100000 / 1e4 + 1.7e-5);
            bool expected = false;
            for (size_t i = 0; i < loops.size(); ++i)
                expected = i == 3 ? expected && !isInside(loops[i], p) : expected != isInside(loops[i], p);
            ASSERT_EQ(area.holds(p), expected) << run << ": " << p.x - far << ' ' << p.y - far;
        }
    }
}

TEST(TriangulateFillArea, endsSoonWhateverItIsGiven) {
    Area islands;
    islands.loop(square(-5, 455));
    for (int i = 0; i < 2000; ++i)
        islands.loop(circle(i % 45 * 10 + 5, i / 45 * 10 + 5, 4));
    islands.run();
    // A polygon of 32 corners and radius 4 covers 32 / 2 * 4 * 4 * sin(2 * pi / 32), which is the
    // term taken off 2000 times.
    EXPECT_NEAR(islands.size(), 460 * 460 - 2000 * 16 * 16 * std::sin(std::numbers::pi / 16), 1e-3);
    EXPECT_LT(islands.triangles.size() / 4, 4u * 2000 * 32);

    // More than two million crossings.
    std::mt19937 random(2);
    Loop noise;
    for (int i = 0; i < 3000; ++i)
        noise.push_back({double(random()), double(random())});
    Area scribble;
    scribble.loop(noise).run();
    // Lines this dense leave about half of the 2^32 by 2^32 square inside. The wide tolerance
    // means that the cover needn't be exact at each crossing.
    EXPECT_NEAR(scribble.size() / std::pow(2.0, 64), 0.5, 0.05);
    EXPECT_LT(scribble.triangles.size() / 4, 500'000u);
    // The results aren't looked at; the calls just have to return. Products of coordinates like
    // 1e300 overflow to infinity, and comparisons with NaN are false.
    Area().loop({{0, 0}, {std::nan(""), 1}, {1, 1}}).run();
    Area().loop({{0, 0}, {1e300, 1}, {1, -1e300}}).run();
}
