/*
 * Checks the value types: arrays, matrices, vectors, planes, boxes, colours and line weights. Each
 * test builds its own values and compares them with results worked out by hand or with a round
 * trip, such as a matrix followed by its inverse or an index turned into a weight and back.
 * Degenerate input gets its own checks, among them singular matrices, zero vectors and empty
 * boxes.
 */
#include "host/ZxArray.h"
#include "host/ZxCmColor.h"
#include "host/ZxCmTransparency.h"
#include "host/ZxDbExtents.h"
#include "host/ZxGePlane.h"
#include "host/ZxGiLineAttrUtils.h"

#include <gtest/gtest.h>

#include <memory>
#include <numbers>

namespace {
constexpr double pi = std::numbers::pi;

void expectNear(const ZxGePoint3d& a, const ZxGePoint3d& b, double tolerance = 1e-12) {
    EXPECT_LE(a.distanceTo(b), tolerance)
        << a.x << ' ' << a.y << ' ' << a.z << " instead of " << b.x << ' ' << b.y << ' ' << b.z;
}
} // namespace

TEST(ZxArray, growsByTheStepThenDoublesThenByAMebibyte) {
    struct Point {
        double x, y, z;
    };
    const auto grown = [](int capacity, int step) {
        ZxArray<Point> array(capacity, step);
        // Fills the array to its capacity, so the append that follows has to grow it.
        array.setLogicalLength(capacity);
        array.append({});
        return array.physicalLength();
    };
    EXPECT_EQ(grown(0, 8), 8);
    EXPECT_EQ(grown(8, 128), 136);
    EXPECT_EQ(grown(100, 8), 200);
    // A Point takes 24 bytes, so 43691 of them exceed a mebibyte. Growth is then by 1048576 / 24 =
    // 43690 elements instead of a doubling.
    EXPECT_EQ(grown(43691, 8), 43691 + 43690);

    ZxArray<int> hatch(0, 100);
    hatch.reserve(hatch.physicalLength() + hatch.growLength());
    EXPECT_EQ(hatch.physicalLength(), 100);
}

TEST(ZxArray, ownsAndMovesItsElements) {
    ZxArray<std::unique_ptr<int>> single;
    for (int i = 0; i < 20; ++i)
        single.insertAt(0, std::make_unique<int>(i));
    // Inserting at the front left the values running from 19 down to 0, so removing the first
    // leaves 18 ahead.
    single.removeAt(0);
    EXPECT_EQ(*single[0], 18);
    EXPECT_EQ(*single.last(), 0);

    ZxArray<ZxArray<int>> nested;
    nested.append(ZxArray<int>());
    nested[0].append(1);
    ZxArray<ZxArray<int>> copy = nested;
    copy[0].append(nested[0][0]);
    // Source and target are the same array: its two elements must be read correctly even if the
    // storage moves while it grows to four.
    copy[0].appendAll(copy[0]);
    EXPECT_EQ(nested[0].length(), 1);
    EXPECT_EQ(copy[0].length(), 4);
    copy.clear();
    // Clearing keeps the storage for reuse; release gives it up.
    EXPECT_GT(copy.physicalLength(), 0);
    copy.release();
    EXPECT_EQ(copy.data(), nullptr);
}

TEST(ZxGeMatrix3d, inverseTakesEveryPointBack) {
    ZxGeMatrix3d perspective;
    // Makes the divisor 1 - z / 4, so points come back only if both directions divide by it.
    perspective(3, 2) = -0.25;
    perspective(2, 3) = 3;
    const ZxGePoint3d point(1, -2, 0.5);
    // The tiny scale has a determinant of -2e-270 and must still be inverted, so smallness alone
    // does not make a matrix singular.
    for (const ZxGeMatrix3d& matrix :
         {ZxGeMatrix3d().setToRotation(0.7, {1, 2, 3}, {4, 5, 6}), ZxGeMatrix3d::scaling(1e-90, 2e-90, -1e-90),
          ZxGeMatrix3d::translation({1e6, 0, 0}) * ZxGeMatrix3d::scaling(1, 2, 3), perspective}) {
        expectNear(matrix.inverse() * (matrix * point), point, 1e-9);
        EXPECT_TRUE((matrix * matrix.inverse()).isEqualTo(ZxGeMatrix3d::kIdentity, {0, 1e-9}));
    }
    // A singular matrix yields the identity.
    EXPECT_TRUE(ZxGeMatrix3d::scaling(1, 0, 1).inverse().isEqualTo(ZxGeMatrix3d::kIdentity));
    // The perspective part contributes 1 - 3 * -0.25 = 1.75.
    EXPECT_DOUBLE_EQ((ZxGeMatrix3d::scaling(2, 3, -4) * perspective).det(), -24 * 1.75);
}

TEST(ZxGeMatrix3d, alignsSystemsWithTheirAxisLengths) {
    const double w = 4, h = 2;
    const ZxGePoint3d o(10, 20, 30);
    const ZxGeVector3d x(8, 0, 0), y(0, 4, 0);
    ZxGeMatrix3d matrix;
    // Lengths count as well as directions: 4 units along x land on 8. The y axis is reversed, so
    // o, at the far end of it, comes back as y = 2 - 0.5 = 1.5.
    matrix.setToAlignCoordSys({-0.5, -0.5, 0}, {w, 0, 0}, {0, h, 0}, {0, 0, 1}, o + y, x, -y, {0, 0, 1});
    const ZxGeMatrix3d back = matrix.inverse();
    expectNear(back * o, {-0.5, h - 0.5, 0});
    expectNear(back * (o + x), {w - 0.5, h - 0.5, 0});
    expectNear(back * (o + x + y), {w - 0.5, -0.5, 0});
    expectNear(back * (o + y), {-0.5, -0.5, 0});
}

TEST(ZxGeMatrix3d, tellsUniformScales) {
    const ZxGeMatrix3d turn = ZxGeMatrix3d().setToRotation(1, {1, 1, 0});
    // Mirroring one axis keeps the scale uniform; a zero scale does not qualify.
    EXPECT_TRUE((turn * ZxGeMatrix3d::scaling(3, -3, 3)).isUniScaledOrtho());
    EXPECT_FALSE((turn * ZxGeMatrix3d::scaling(3, 3, 3.01)).isUniScaledOrtho());
    EXPECT_FALSE(ZxGeMatrix3d::scaling(0, 0, 0).isUniScaledOrtho());
}

TEST(ZxGeVector3d, normalisesAndFindsItsPerpendicular) {
    EXPECT_EQ(ZxGeVector3d(0, 0, 5).perpVector(), ZxGeVector3d(1, 0, 0));
    EXPECT_EQ(ZxGeVector3d(2, 0, 0).perpVector(), ZxGeVector3d(0, 1, 0));
    // Below the default tolerance a vector comes back unchanged instead of being divided by its
    // tiny length. The next line passes a smaller tolerance and gets a unit vector.
    EXPECT_EQ(ZxGeVector3d(0, 0, 1e-11).normal(), ZxGeVector3d(0, 0, 1e-11));
    EXPECT_EQ(ZxGeVector3d(0, 0, 1e-60).normal({1e-99, 1e-99}), ZxGeVector3d(0, 0, 1));
    EXPECT_FALSE(ZxGeVector3d().isParallelTo({1, 0, 0}));
    EXPECT_FALSE(ZxGeVector3d().isPerpendicularTo({1, 0, 0}));
}

TEST(ZxDbExtents, boxOfTransformedCorners) {
    ZxDbExtents box;
    box.transformBy(ZxGeMatrix3d::translation({5, 0, 0}));
    // An empty box has its minimum above its maximum and must stay so when moved.
    EXPECT_GT(box.minPoint().x, box.maxPoint().x);
    // The corners are given out of order and get sorted. The quarter turn sends (x, y) to (-y, x),
    // so y from -1 to 1 becomes the range of x.
    box.set({1, 1, 1}, {0, -1, 0});
    box.transformBy(ZxGeMatrix3d().setToRotation(pi / 2, ZxGeVector3d::kZAxis));
    expectNear(box.minPoint(), {-1, 0, 0});
    expectNear(box.maxPoint(), {1, 1, 1});
}

TEST(ZxGePlane, movesWithItsPoints) {
    const ZxGeVector3d normal(0, 0.6, 0.8);
    ZxGePlane plane({0, 5, 0}, normal);
    const ZxGeMatrix3d matrix = ZxGeMatrix3d().setToRotation(0.3, {1, 2, 3}, {7, 0, 1});
    // (9, 5, 0) lies on the plane, since its offset of (9, 0, 0) is perpendicular to the normal.
    const ZxGePoint3d moved = matrix * ZxGePoint3d(9, 5, 0);
    plane.transformBy(matrix);
    double a, b, c, d;
    plane.getCoefficients(a, b, c, d);
    EXPECT_NEAR(a * moved.x + b * moved.y + c * moved.z + d, 0, 1e-12);
    EXPECT_TRUE(ZxGeVector3d(a, b, c).isEqualTo(matrix * normal));
    EXPECT_TRUE(plane.copy()->isKindOf(kPlanarEnt));
}

TEST(Colours, wordsKeepTheirMeaning) {
    ZxCmEntityColor color(0xC3000005);
    color.makeRGB();
    // The top byte changes from C3 to C2 as index 5 is replaced by its colour, blue.
    EXPECT_EQ(color.word, 0xC20000FFu);
    color.setColorIndex(256);
    color.makeRGB();
    EXPECT_EQ(color.word, 0xC2FFFFFFu);
    ZxCmColor indexed;
    indexed.setColorIndex(2);
    EXPECT_EQ(indexed.red() << 16 | indexed.green() << 8 | indexed.blue(), 0xFFFF00);
    // The cast truncates, so a fraction even slightly too low would come out one step short.
    for (uint32_t alpha = 0; alpha < 256; ++alpha)
        EXPECT_EQ(int(ZxCmTransparency(0x02000000 | alpha).alphaPercent() * 255), int(alpha));
}

TEST(LineWeights, nearestStep) {
    // A value halfway between two steps goes to the heavier: 45, between 40 and 50, gives 12.
    // Negative weights give 0, and those past the top step stay at 24.
    const int cases[][2] = {{-3, 0}, {0, 1}, {2, 1}, {3, 2}, {25, 8}, {45, 12}, {65, 15}, {211, 24}, {5000, 24}};
    for (const auto& [weight, index] : cases)
        EXPECT_EQ(zxgiLineWeightToIndex(weight), index) << weight;
    for (int index = 1; index <= 24; ++index)
        EXPECT_EQ(zxgiLineWeightToIndex(zxgiIndexToLineWeight(index)), index);
}
