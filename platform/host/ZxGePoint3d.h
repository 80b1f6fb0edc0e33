#pragma once

#include "host/ZxGeVector3d.h"

struct ZxGeMatrix3d;

/// Point in space.
struct ZxGePoint3d {
    double x = 0, y = 0, z = 0;
    constexpr ZxGePoint3d() {}
    constexpr ZxGePoint3d(double x, double y, double z) : x(x), y(y), z(z) {}

    constexpr ZxGeVector3d operator-(const ZxGePoint3d& p) const { return {x - p.x, y - p.y, z - p.z}; }
    constexpr ZxGePoint3d operator+(const ZxGeVector3d& v) const { return {x + v.x, y + v.y, z + v.z}; }
    constexpr ZxGePoint3d operator-(const ZxGeVector3d& v) const { return {x - v.x, y - v.y, z - v.z}; }
    constexpr ZxGePoint3d& operator+=(const ZxGeVector3d& v) { return *this = *this + v; }
    double distanceTo(const ZxGePoint3d& p) const { return (*this - p).length(); }
    ZxGePoint3d& transformBy(const ZxGeMatrix3d& matrix);
    bool isEqualTo(const ZxGePoint3d& p, const ZxGeTol& tol = ZxGeContext::gTol) const {
        return distanceTo(p) <= tol.equalPoint;
    }
};
