/*
 * A small value type for plane directions, with arithmetic that returns new vectors and a parallel
 * test built on length and cross product.
 */
#pragma once

#include "host/ZxGeContext.h"

#include <cmath>

/// Direction in the plane.
struct ZxGeVector2d {
    double x = 0, y = 0;
    constexpr ZxGeVector2d() {}
    constexpr ZxGeVector2d(double x, double y) : x(x), y(y) {}

    constexpr ZxGeVector2d operator+(const ZxGeVector2d& v) const { return {x + v.x, y + v.y}; }
    constexpr ZxGeVector2d operator-(const ZxGeVector2d& v) const { return {x - v.x, y - v.y}; }
    constexpr ZxGeVector2d operator-() const { return {-x, -y}; }
    constexpr ZxGeVector2d operator*(double s) const { return {x * s, y * s}; }
    constexpr double dotProduct(const ZxGeVector2d& v) const { return x * v.x + y * v.y; }
    double length() const { return std::sqrt(dotProduct(*this)); }
    /// Same or opposite direction; false for a zero vector.
    bool isParallelTo(const ZxGeVector2d& v, const ZxGeTol& tol = ZxGeContext::gTol) const {
        // Scaling the tolerance by both lengths makes the test depend on the angle alone: at
        // 1e-10, (1000, 0) and (1000, 1e-8) give 1e-5 against a limit of 1e-4 and are parallel.
        const double lengths = length() * v.length();
        return lengths > 0 && std::abs(x * v.y - y * v.x) <= tol.equalVector * lengths;
    }
};

constexpr ZxGeVector2d operator*(double s, const ZxGeVector2d& v) { return v * s; }
