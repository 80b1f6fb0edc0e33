#include "host/ZxGeMatrix3d.h"

#include <algorithm>
#include <utility>

ZxGeMatrix3d ZxGeMatrix3d::operator*(const ZxGeMatrix3d& right) const {
    ZxGeMatrix3d result;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j) {
            double sum = 0;
            for (int k = 0; k < 4; ++k)
                sum += entry[i][k] * right.entry[k][j];
            result.entry[i][j] = sum;
        }
    return result;
}

namespace {
// Brings `left` to the identity with row operations, the same ones applied to `right`; answers the determinant.
double eliminate(double (&left)[4][4], double (&right)[4][4]) {
    double determinant = 1;
    for (int column = 0; column < 4; ++column) {
        int pivot = column;
        for (int row = column + 1; row < 4; ++row)
            if (std::abs(left[row][column]) > std::abs(left[pivot][column]))
                pivot = row;
        const double value = left[pivot][column];
        if (value == 0 || !std::isfinite(value))
            return 0;
        if (pivot != column) {
            std::swap(left[pivot], left[column]);
            std::swap(right[pivot], right[column]);
            determinant = -determinant;
        }
        determinant *= value;
        for (int j = 0; j < 4; ++j) {
            left[column][j] /= value;
            right[column][j] /= value;
        }
        for (int row = 0; row < 4; ++row) {
            const double factor = left[row][column];
            if (row == column || factor == 0)
                continue;
            for (int j = 0; j < 4; ++j) {
                left[row][j] -= factor * left[column][j];
                right[row][j] -= factor * right[column][j];
            }
        }
    }
    return determinant;
}
} // namespace

ZxGeMatrix3d ZxGeMatrix3d::inverse(const ZxGeTol&) const {
    ZxGeMatrix3d left = *this, right;
    // The determinant may underflow for a sound matrix, so only the elimination itself tells a singular one.
    eliminate(left.entry, right.entry);
    for (int i = 0; i < 4; ++i)
        if (left.entry[i][i] != 1)
            return kIdentity;
    for (const auto& row : right.entry)
        for (double value : row)
            if (!std::isfinite(value))
                return kIdentity;
    return right;
}

double ZxGeMatrix3d::det() const {
    ZxGeMatrix3d left = *this, right;
    return eliminate(left.entry, right.entry);
}

double ZxGeMatrix3d::norm() const {
    double sum = 0;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            sum += entry[i][j] * entry[i][j];
    return std::sqrt(sum);
}

bool ZxGeMatrix3d::isEqualTo(const ZxGeMatrix3d& other, const ZxGeTol& tol) const {
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            if (!(std::abs(entry[i][j] - other.entry[i][j]) <= tol.equalVector))
                return false;
    return true;
}

bool ZxGeMatrix3d::isUniScaledOrtho(const ZxGeTol& tol) const {
    if (entry[3][0] != 0 || entry[3][1] != 0 || entry[3][2] != 0 || entry[3][3] != 1)
        return false;
    ZxGePoint3d origin;
    ZxGeVector3d x, y, z;
    getCoordSystem(origin, x, y, z);
    const double size = x.length();
    const auto sameLength = [&](const ZxGeVector3d& v) {
        return std::abs(v.length() - size) <= tol.equalVector * size;
    };
    return size > 0 && sameLength(y) && sameLength(z) && x.isPerpendicularTo(y, tol) && y.isPerpendicularTo(z, tol) &&
           z.isPerpendicularTo(x, tol);
}

void ZxGeMatrix3d::getCoordSystem(ZxGePoint3d& origin, ZxGeVector3d& x, ZxGeVector3d& y, ZxGeVector3d& z) const {
    x = {entry[0][0], entry[1][0], entry[2][0]};
    y = {entry[0][1], entry[1][1], entry[2][1]};
    z = {entry[0][2], entry[1][2], entry[2][2]};
    origin = {entry[0][3], entry[1][3], entry[2][3]};
}

ZxGeMatrix3d& ZxGeMatrix3d::setCoordSystem(const ZxGePoint3d& origin, const ZxGeVector3d& x, const ZxGeVector3d& y,
                                           const ZxGeVector3d& z) {
    return *this = {{{x.x, y.x, z.x, origin.x}, {x.y, y.y, z.y, origin.y}, {x.z, y.z, z.z, origin.z}, {0, 0, 0, 1}}};
}

ZxGeMatrix3d& ZxGeMatrix3d::setToAlignCoordSys(const ZxGePoint3d& fromOrigin, const ZxGeVector3d& fromX,
                                               const ZxGeVector3d& fromY, const ZxGeVector3d& fromZ,
                                               const ZxGePoint3d& toOrigin, const ZxGeVector3d& toX,
                                               const ZxGeVector3d& toY, const ZxGeVector3d& toZ) {
    ZxGeMatrix3d from, to;
    from.setCoordSystem(fromOrigin, fromX, fromY, fromZ);
    to.setCoordSystem(toOrigin, toX, toY, toZ);
    return *this = to * from.inverse();
}

ZxGeMatrix3d& ZxGeMatrix3d::setToRotation(double angle, const ZxGeVector3d& axis, const ZxGePoint3d& centre) {
    const ZxGeVector3d a = axis.normal(ZxGeTol{0, 0});
    const double c = std::cos(angle), s = std::sin(angle), d = 1 - c;
    const ZxGeMatrix3d turn{{{c + a.x * a.x * d, a.x * a.y * d - a.z * s, a.x * a.z * d + a.y * s, 0},
                             {a.y * a.x * d + a.z * s, c + a.y * a.y * d, a.y * a.z * d - a.x * s, 0},
                             {a.z * a.x * d - a.y * s, a.z * a.y * d + a.x * s, c + a.z * a.z * d, 0},
                             {0, 0, 0, 1}}};
    const ZxGeVector3d offset = centre - ZxGePoint3d();
    return *this = translation(offset) * turn * translation(-offset);
}

ZxGeMatrix3d ZxGeMatrix3d::translation(const ZxGeVector3d& v) {
    return {{{1, 0, 0, v.x}, {0, 1, 0, v.y}, {0, 0, 1, v.z}, {0, 0, 0, 1}}};
}

ZxGeMatrix3d ZxGeMatrix3d::scaling(double sx, double sy, double sz) {
    return {{{sx, 0, 0, 0}, {0, sy, 0, 0}, {0, 0, sz, 0}, {0, 0, 0, 1}}};
}
