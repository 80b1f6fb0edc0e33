/*
 * Finds a box that follows the main directions of a point cloud. It sums the products of the
 * points' offsets from their mean into a symmetric matrix, whose eigenvectors become the axes. The
 * points are then measured in that frame to get the corner and the side lengths.
 * GsNode::fitTristrips() feeds it the points of a node's tristrips.
 */
#include "model/fitOrientedBox.h"

#include "drawables/primitives/appendTristripPoints.h"
#include "host/ZxGeMatrix3d.h"
#include "scene/GsNode.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace {

constexpr double kTiny = 1e-9;

using Matrix3 = std::array<std::array<double, 3>, 3>;

/// Cyclic Jacobi rotations: makes the symmetric matrix diagonal and answers its eigenvectors as columns. False when
/// that takes too long.
bool diagonalize(Matrix3& a, Matrix3& vectors) {
    // The sum of the off-diagonal elements is tested before each sweep, so the tenth one still
    // gets its result checked.
    constexpr int kMaxSweeps = 10;
    constexpr std::pair<int, int> kElements[] = {{0, 1}, {0, 2}, {1, 2}};
    vectors = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    for (int sweep = 1;; ++sweep) {
        const double rest = std::abs(a[0][1]) + std::abs(a[0][2]) + std::abs(a[1][2]);
        if (rest < kTiny)
            return true;
        if (sweep > kMaxSweeps)
            return false;
        for (const auto& [p, q] : kElements) {
            const double element = a[p][q];
            if (sweep > 5 && std::abs(element) < kTiny) {
                a[p][q] = a[q][p] = 0;
                continue;
            }
            // Early sweeps leave elements alone that are at most 5% of the sum at the start of the
            // sweep, so the work goes into the large ones first. Later ones turn every element
            // that isn't zero.
            if (sweep <= 4 ? std::abs(element) <= 0.05 * rest : element == 0)
                continue;
            // The rotation that makes a[p][q] zero; t is the tangent of its angle. With 2 on both
            // diagonal places and 1 beside them, theta is 0 and t is 1, which leaves 1 and 3 on
            // the diagonal.
            const double theta = (a[q][q] - a[p][p]) / (2 * element);
            double t = 1 / (std::abs(theta) + std::sqrt(theta * theta + 1));
            if (theta > 999999999.9999999)
                t = 1 / (2 * theta);
            else if (theta < 0)
                t = -t;
            const double c = 1 / std::sqrt(t * t + 1);
            const double s = t * c;
            const double tau = s / (1 + c);
            // Needs the former x for both results, hence the copy.
            const auto rotate = [&](double& x, double& y) {
                const double former = x;
                x -= s * (y + tau * x);
                y += s * (former - tau * y);
            };
            a[p][p] -= t * element;
            a[q][q] += t * element;
            a[p][q] = a[q][p] = 0;
            // The index that is neither p nor q: for 0 and 2 it is 1.
            const int other = 3 - p - q;
            rotate(a[other][p], a[other][q]);
            a[p][other] = a[other][p];
            a[q][other] = a[other][q];
            for (auto& row : vectors)
                rotate(row[p], row[q]);
        }
    }
}

/// Flat boxes get their missing direction last.
std::array<int, 3> axisOrder(const Matrix3& eigenvalues) {
    const std::array<double, 3> e = {eigenvalues[0][0], eigenvalues[1][1], eigenvalues[2][2]};
    const auto isZero = [&](int i) { return std::abs(e[i]) < kTiny; };
    // Exactly one zero means a flat cloud. Eigenvalues 0, 5, 2 give the order 1, 2, 0, so the flat
    // direction becomes the third axis.
    if (isZero(0) + isZero(1) + isZero(2) == 1) {
        if (isZero(0))
            return {1, 2, 0};
        return isZero(1) ? std::array{0, 2, 1} : std::array{0, 1, 2};
    }
    // Puts two equal eigenvalues side by side: 4, 9, 4 gives the order 0, 2, 1.
    if (std::abs(e[0] - e[1]) > kTiny && std::abs(e[0] - e[2]) < kTiny)
        return {0, 2, 1};
    return {0, 1, 2};
}

} // namespace

bool fitOrientedBox(const std::vector<ZxGePoint3d>& points, ZxGeMatrix3d& box) {
    if (points.empty())
        return false;
    ZxGeVector3d mean;
    for (const ZxGePoint3d& point : points)
        mean += point - ZxGePoint3d();
    mean *= 1.0 / double(points.size());

    ZxGeMatrix3d scatter;
    Matrix3 a{};
    for (const ZxGePoint3d& point : points) {
        const ZxGeVector3d offset = point - ZxGePoint3d() - mean;
        const std::array<double, 3> d = {offset.x, offset.y, offset.z};
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 3; ++column)
                scatter(row, column) = a[row][column] += d[row] * d[column];
    }
    const double norm = scatter.norm();
    // Written as a negation so that a norm that is not a number ends here too.
    if (!(norm >= kTiny) || !std::isfinite(norm))
        return false;
    // Drops rounding noise relative to the size of the matrix. A cloud along the coordinate axes
    // then has a diagonal matrix and keeps exactly those axes.
    for (const auto& [p, q] : {std::pair(0, 1), std::pair(0, 2), std::pair(1, 2)})
        if (std::abs(a[p][q]) / norm < kTiny)
            a[p][q] = a[q][p] = 0;

    Matrix3 vectors;
    if (!diagonalize(a, vectors))
        return false;
    std::array<ZxGeVector3d, 3> axes;
    const std::array<int, 3> order = axisOrder(a);
    for (int i = 0; i < 3; ++i)
        axes[i] = {vectors[0][order[i]], vectors[1][order[i]], vectors[2][order[i]]};
    // Reordering can leave a left-handed frame: x, z, y has a triple product of -1, so the third
    // axis becomes -y.
    if (axes[2].dotProduct(axes[0].crossProduct(axes[1])) < 0)
        axes[2] = -axes[2];
    for (ZxGeVector3d& axis : axes)
        axis.normalize(ZxGeTol{kTiny, kTiny});

    ZxGeMatrix3d frame;
    frame.setCoordSystem(ZxGePoint3d(), axes[0], axes[1], axes[2]);
    const ZxGeMatrix3d toFrame = frame.inverse();
    // Starts from a real point, as starting from zero would pull the origin of the frame into the
    // box.
    ZxGePoint3d min = toFrame * points.front();
    ZxGePoint3d max = min;
    for (const ZxGePoint3d& point : points) {
        const ZxGePoint3d local = toFrame * point;
        min = {std::min(min.x, local.x), std::min(min.y, local.y), std::min(min.z, local.z)};
        max = {std::max(max.x, local.x), std::max(max.y, local.y), std::max(max.z, local.z)};
    }
    // A flat direction gets length 1, because a zero axis would leave a matrix without an inverse.
    const auto extent = [](double size) { return std::abs(size) < kTiny ? 1.0 : size; };
    // The corners (0,0,0), (4,0,0), (0,2,0) and (4,2,0) give axes x, y, z and extents 4, 2 and 0,
    // so the box starts at the origin and measures 4 by 2 by 1.
    box.setCoordSystem(frame * min, axes[0] * extent(max.x - min.x), axes[1] * extent(max.y - min.y),
                       axes[2] * extent(max.z - min.z));
    return true;
}

bool GsNode::fitTristrips(ZxGeMatrix3d& box) const {
    GsDrawableList strips;
    selectTristrips(strips);
    std::vector<ZxGePoint3d> points;
    appendTristripPoints(strips, points);
    // Without any strip points this answers false and leaves the box untouched.
    return fitOrientedBox(points, box);
}
