#include "host/ZxGeCircArc2d.h"
#include "host/ZxGeHatch.h"
#include "host/ZxGeLineSeg2d.h"
#include "host/ZxGeSplineEnt2d.h"

#include <gmock/gmock.h>

#include <memory>

namespace {
using ::testing::ElementsAre;
using ::testing::ElementsAreArray;

// What line `index` of a horizontal family answers: codes, and the x coordinates.
struct Line {
    std::vector<int> codes;
    std::vector<double> x;
};

class Boundary {
public:
    void add(std::unique_ptr<ZxGeCurve2d> curve) {
        m_curves.append(curve.get());
        m_owned.push_back(std::move(curve));
    }
    static Boundary loop(std::vector<ZxGePoint2d> corners) {
        Boundary boundary;
        for (size_t i = 0; i < corners.size(); ++i)
            boundary.add(std::make_unique<ZxGeLineSeg2d>(corners[i], corners[(i + 1) % corners.size()]));
        return boundary;
    }
    Line at(int index, double spacing = 1) const {
        ZxGeHatch hatch({0, 0}, {1, 1}, 1);
        hatch.set({0, 0}, {1, 0}, spacing, m_curves);
        ZxArray<ZxGePoint2d> points;
        ZxArray<int> codes, curves;
        --index;
        hatch.getNextLine(index, points, codes, curves);
        Line line{{codes.begin(), codes.end()}, {}};
        for (const ZxGePoint2d& p : points)
            line.x.push_back(p.x);
        return line;
    }
    const ZxArray<ZxGeCurve2d*>& curves() const { return m_curves; }

private:
    std::vector<std::unique_ptr<ZxGeCurve2d>> m_owned;
    ZxArray<ZxGeCurve2d*> m_curves;
};
} // namespace

TEST(ZxGeHatch, polygonEdgesAndCorners) {
    // Lines of a horizontal family are counted downwards, to the right of their direction.
    const Boundary tooth = Boundary::loop({{0, 0}, {4, 0}, {4, 2}, {2, 1}, {0, 2}});
    EXPECT_THAT(tooth.at(-1, 0.5).codes, ElementsAre(kCrossToRight, kCrossToLeft));
    // Through the lower corner between the teeth: both its edges leave to the left, where they came from.
    EXPECT_THAT(tooth.at(-1).codes, ElementsAre(kCrossToRight, kEndOnLineLeft, kStartOnLineLeft, kCrossToLeft));
    // Along the bottom edge: overlap, and the neighbours' ends beside it.
    EXPECT_THAT(tooth.at(0).codes,
                ::testing::UnorderedElementsAre(kOverlapBegin, kOverlapEnd, kStartOnLineLeft, kEndOnLineLeft));
    EXPECT_THAT(tooth.at(-2).codes,
                ElementsAre(kEndOnLineRight, kStartOnLineRight, kEndOnLineRight, kStartOnLineRight));
    EXPECT_TRUE(tooth.at(-3).codes.empty());
}

TEST(ZxGeHatch, curves) {
    Boundary circle;
    circle.add(std::make_unique<ZxGeCircArc2d>(ZxGePoint2d(3, 0), 2));
    const Line middle = circle.at(-1);
    EXPECT_THAT(middle.codes, ElementsAre(kCrossToRight, kCrossToLeft));
    EXPECT_NEAR(middle.x[0], 3 - std::sqrt(3), 1e-9);
    EXPECT_NEAR(middle.x[1], 3 + std::sqrt(3), 1e-9);
    EXPECT_TRUE(circle.at(-2).codes.empty()); // only touched
    // Through the seam, where the circle starts upwards and ends from below.
    EXPECT_THAT(circle.at(0).codes, ElementsAre(kCrossToRight, kStartOnLineLeft, kEndOnLineRight));

    // A cubic wave that crosses the axis three times.
    const double knots[] = {0, 0, 0, 0, 1, 1, 1, 1};
    ZxArray<ZxGePoint2d> points;
    for (const ZxGePoint2d& p : {ZxGePoint2d(0, -1), ZxGePoint2d(1, 3.5), ZxGePoint2d(2, -3.5), ZxGePoint2d(3, 1)})
        points.append(p);
    Boundary wave;
    wave.add(std::make_unique<ZxGeSplineEnt2d>(3, ZxGeKnotVector(8, knots), points, ZxArray<double>()));
    const Line axis = wave.at(0);
    EXPECT_THAT(axis.codes, ElementsAre(kCrossToLeft, kCrossToRight, kCrossToLeft));
    EXPECT_NEAR(axis.x[1], 1.5, 1e-9);
}

TEST(ZxGeHatch, countsTheLinesThatMeetTheBoundary) {
    const Boundary square = Boundary::loop({{0, 0}, {10, 0}, {10, 10}, {0, 10}});
    ZxGeHatch hatch({0, 0}, {1, 1}, 1);
    int first = 0, last = 0;
    EXPECT_FALSE(hatch.getIndexRange(first, last));
    hatch.set({0, 0}, {1, 0}, 3, square.curves());
    EXPECT_TRUE(hatch.getIndexRange(first, last));
    EXPECT_EQ(first, -3);
    EXPECT_EQ(last, 0);
    hatch.set({0, 0}, {1, 0}, 1e-12, square.curves());
    EXPECT_TRUE(hatch.getIndexRange(first, last));
    EXPECT_EQ(first, -1'000'000'000);
    hatch.set({0, 5}, {1, 0}, 100, square.curves());
    EXPECT_TRUE(hatch.getIndexRange(first, last));
    hatch.set({0, 50}, {1, 0}, 100, square.curves());
    EXPECT_FALSE(hatch.getIndexRange(first, last));
}
