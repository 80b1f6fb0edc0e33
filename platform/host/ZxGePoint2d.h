#pragma once

#include "host/ZxGeVector2d.h"

/// Point in the plane.
struct ZxGePoint2d {
    double x = 0, y = 0;
    constexpr ZxGePoint2d() {}
    constexpr ZxGePoint2d(double x, double y) : x(x), y(y) {}

    constexpr ZxGeVector2d operator-(const ZxGePoint2d& p) const { return {x - p.x, y - p.y}; }
    constexpr ZxGePoint2d operator+(const ZxGeVector2d& v) const { return {x + v.x, y + v.y}; }
    constexpr ZxGePoint2d operator-(const ZxGeVector2d& v) const { return {x - v.x, y - v.y}; }
    double distanceTo(const ZxGePoint2d& p) const { return (*this - p).length(); }
    bool isEqualTo(const ZxGePoint2d& p, const ZxGeTol& tol = ZxGeContext::gTol) const {
        return distanceTo(p) <= tol.equalPoint;
    }
};
