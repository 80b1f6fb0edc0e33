#pragma once

#include "host/ZxGePoint3d.h"

/// 4 x 4 matrix for column vectors: the translation stands in the last column and (A * B) * p is A * (B * p).
struct ZxGeMatrix3d {
    double entry[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    static const ZxGeMatrix3d kIdentity;

    double& operator()(int row, int column) { return entry[row][column]; }
    double operator()(int row, int column) const { return entry[row][column]; }

    ZxGeMatrix3d operator*(const ZxGeMatrix3d& right) const;
    ZxGeMatrix3d& postMultBy(const ZxGeMatrix3d& right) { return *this = *this * right; }
    ZxGeMatrix3d& preMultBy(const ZxGeMatrix3d& left) { return *this = left * *this; }
    /// Divides by the weight when there is one.
    ZxGePoint3d operator*(const ZxGePoint3d& p) const {
        const auto row = [&](int i) { return entry[i][0] * p.x + entry[i][1] * p.y + entry[i][2] * p.z + entry[i][3]; };
        const double w = row(3);
        if (w == 1 || w == 0)
            return {row(0), row(1), row(2)};
        return {row(0) / w, row(1) / w, row(2) / w};
    }
    /// Turns and scales only.
    ZxGeVector3d operator*(const ZxGeVector3d& v) const {
        const auto row = [&](int i) { return entry[i][0] * v.x + entry[i][1] * v.y + entry[i][2] * v.z; };
        return {row(0), row(1), row(2)};
    }

    /// Perspective included; the identity for a singular matrix. A merely small scale is no reason to refuse.
    ZxGeMatrix3d inverse(const ZxGeTol& tol = ZxGeContext::gTol) const;
    ZxGeMatrix3d& invert() { return *this = inverse(); }
    double det() const;
    /// Of the upper 3 x 3.
    double norm() const;
    bool isEqualTo(const ZxGeMatrix3d& other, const ZxGeTol& tol = ZxGeContext::gTol) const;
    /// Perpendicular axes of one length; mirrored ones count.
    bool isUniScaledOrtho(const ZxGeTol& tol = ZxGeContext::gTol) const;

    void getCoordSystem(ZxGePoint3d& origin, ZxGeVector3d& x, ZxGeVector3d& y, ZxGeVector3d& z) const;
    ZxGeMatrix3d& setCoordSystem(const ZxGePoint3d& origin, const ZxGeVector3d& x, const ZxGeVector3d& y,
                                 const ZxGeVector3d& z);
    ZxGeMatrix3d& setToAlignCoordSys(const ZxGePoint3d& fromOrigin, const ZxGeVector3d& fromX,
                                     const ZxGeVector3d& fromY, const ZxGeVector3d& fromZ, const ZxGePoint3d& toOrigin,
                                     const ZxGeVector3d& toX, const ZxGeVector3d& toY, const ZxGeVector3d& toZ);
    /// Right-handed; the axis need not be a unit vector.
    ZxGeMatrix3d& setToRotation(double angle, const ZxGeVector3d& axis, const ZxGePoint3d& centre = ZxGePoint3d());
    static ZxGeMatrix3d translation(const ZxGeVector3d& offset);
    static ZxGeMatrix3d scaling(double sx, double sy, double sz);
};

inline constexpr ZxGeMatrix3d ZxGeMatrix3d::kIdentity{};

inline ZxGePoint3d& ZxGePoint3d::transformBy(const ZxGeMatrix3d& matrix) { return *this = matrix * *this; }
