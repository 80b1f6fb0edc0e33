/*
 * Feeds the corners of known boxes to fitOrientedBox and checks that the returned matrix has the
 * same side lengths and encloses all points. Flat, linear and empty sets of points cover the cases
 * in which a box has less than three real extents.
 */
#include "model/fitOrientedBox.h"

#include "host/ZxGeMatrix3d.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

namespace {

// The axes of the matrix carry the sides as their lengths. They may come in any order, so the
// lengths are sorted before they are compared; the triple product must be positive, which also
// rules out an axis of length 0.
std::array<double, 3> sortedSizes(const ZxGeMatrix3d& box) {
    ZxGePoint3d origin;
    std::array<ZxGeVector3d, 3> axes;
    box.getCoordSystem(origin, axes[0], axes[1], axes[2]);
    EXPECT_GT(axes[0].crossProduct(axes[1]).dotProduct(axes[2]), 0) << "right-handed";
    std::array<double, 3> sizes = {axes[0].length(), axes[1].length(), axes[2].length()};
    std::ranges::sort(sizes);
    return sizes;
}

TEST(fitOrientedBox, FindsTheBoxAgain) {
    // Scaling acts first, so the unit cube becomes 2 by 3 by 5 before it is turned and moved.
    const ZxGeMatrix3d turned = ZxGeMatrix3d::translation({5, -3, 2}) *
                                ZxGeMatrix3d().setToRotation(0.7, ZxGeVector3d(1, 2, 3)) *
                                ZxGeMatrix3d::scaling(2, 3, 5);
    struct Case {
        const char* name;
        ZxGeMatrix3d placement;
        ZxGeVector3d extent;
        std::array<double, 3> sizes;
    };
    // A missing extent counts as 1: the flat box of 2 by 3 gives {1, 2, 3}, the line of length 5
    // gives {1, 1, 5}. That keeps the matrix invertible.
    const Case cases[] = {
        {"along the axes", ZxGeMatrix3d::scaling(2, 3, 5), {1, 1, 1}, {2, 3, 5}},
        {"turned", turned, {1, 1, 1}, {2, 3, 5}},
        {"flat", turned, {1, 1, 0}, {1, 2, 3}},
        {"a line", turned, {0, 0, 1}, {1, 1, 5}},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        std::vector<ZxGePoint3d> points;
        // The three bits of the number choose the corner: 5 is binary 101, so x and z are at their
        // extent and y at 0. Where an extent is 0, corners coincide, and such duplicates must do
        // no harm.
        for (int corner = 0; corner < 8; ++corner)
            points.push_back(test.placement * ZxGePoint3d((corner & 1) * test.extent.x,
                                                          (corner >> 1 & 1) * test.extent.y,
                                                          (corner >> 2) * test.extent.z));
        ZxGeMatrix3d box;
        ASSERT_TRUE(fitOrientedBox(points, box));
        const std::array<double, 3> sizes = sortedSizes(box);
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(sizes[i], test.sizes[i], 1e-6);
        // The inverse takes the box to the unit cube, so a point lies inside when all its
        // coordinates are between 0 and 1, give or take rounding.
        const ZxGeMatrix3d toUnitCube = box.inverse();
        for (const ZxGePoint3d& point : points) {
            const ZxGePoint3d local = toUnitCube * point;
            for (double value : {local.x, local.y, local.z})
                EXPECT_TRUE(value > -1e-6 && value < 1 + 1e-6);
        }
    }
}

// No points and one point given twice span nothing. The matrix must not have taken over the place
// of the points either: its x translation stays 0, not 1.
TEST(fitOrientedBox, PointsAtOnePlaceHaveNone) {
    ZxGeMatrix3d box;
    EXPECT_FALSE(fitOrientedBox({}, box));
    EXPECT_FALSE(fitOrientedBox({{1, 2, 3}, {1, 2, 3}}, box));
    EXPECT_EQ(box(0, 3), 0);
}

} // namespace
