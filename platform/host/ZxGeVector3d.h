/*
 * A value type for directions in space. The comparisons of angle scale their tolerance by the
 * lengths, while equality and unit length use it as an absolute distance.
 */
#pragma once

#include "host/ZxGeContext.h"

#include <cmath>

/// Direction in space.
struct ZxGeVector3d {
    double x = 0, y = 0, z = 0;
    constexpr ZxGeVector3d() {}
    constexpr ZxGeVector3d(double x, double y, double z) : x(x), y(y), z(z) {}
    static const ZxGeVector3d kZAxis;

    constexpr ZxGeVector3d operator+(const ZxGeVector3d& v) const { return {x + v.x, y + v.y, z + v.z}; }
    constexpr ZxGeVector3d operator-(const ZxGeVector3d& v) const { return {x - v.x, y - v.y, z - v.z}; }
    constexpr ZxGeVector3d operator-() const { return {-x, -y, -z}; }
    constexpr ZxGeVector3d operator*(double s) const { return {x * s, y * s, z * s}; }
    constexpr ZxGeVector3d& operator+=(const ZxGeVector3d& v) { return *this = *this + v; }
    constexpr ZxGeVector3d& operator*=(double s) { return *this = *this * s; }
    constexpr double dotProduct(const ZxGeVector3d& v) const { return x * v.x + y * v.y + z * v.z; }
    // Right-handed: X cross Y gives Z, and swapping the operands turns the sign.
    constexpr ZxGeVector3d crossProduct(const ZxGeVector3d& v) const {
        return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
    }
    double length() const { return std::sqrt(dotProduct(*this)); }
    /// A vector no longer than the tolerance stays as it is.
    ZxGeVector3d& normalize(const ZxGeTol& tol = ZxGeContext::gTol) { return *this = normal(tol); }
    ZxGeVector3d normal(const ZxGeTol& tol = ZxGeContext::gTol) const {
        const double size = length();
        // The second condition still prevents a division by zero if the tolerance is negative.
        return size > tol.equalVector && size > 0 ? ZxGeVector3d(x / size, y / size, z / size) : *this;
    }
    /// The X axis of a system that has this vector as Z: one rule for the whole host.
    ZxGeVector3d perpVector() const {
        const double size = length();
        // The limit is relative to the length, so scaling the vector does not change the choice.
        // The negated form also sends a zero vector here.
        if (!(std::abs(x) > 1e-10 * size || std::abs(y) > 1e-10 * size))
            return {1, 0, 0};
        // The result is the Z axis cross this vector, brought to length 1: (3, 4, 0) has across =
        // 5 and gives (-0.8, 0.6, 0).
        const double across = std::hypot(x, y);
        return {-y / across, x / across, 0};
    }
    bool isEqualTo(const ZxGeVector3d& v, const ZxGeTol& tol = ZxGeContext::gTol) const {
        return (*this - v).length() <= tol.equalVector;
    }
    // Exact comparison of the components, without the tolerance that isEqualTo allows.
    constexpr bool operator==(const ZxGeVector3d&) const = default;
    /// A zero vector is neither parallel nor perpendicular to anything.
    bool isParallelTo(const ZxGeVector3d& v, const ZxGeTol& tol = ZxGeContext::gTol) const {
        const double lengths = length() * v.length();
        return lengths > 0 && crossProduct(v).length() <= tol.equalVector * lengths;
    }
    bool isPerpendicularTo(const ZxGeVector3d& v, const ZxGeTol& tol = ZxGeContext::gTol) const {
        // The dot product over both lengths is the cosine of the angle, so the tolerance limits
        // the cosine.
        const double lengths = length() * v.length();
        return lengths > 0 && std::abs(dotProduct(v)) <= tol.equalVector * lengths;
    }
    bool isUnitLength(const ZxGeTol& tol = ZxGeContext::gTol) const {
        return std::abs(length() - 1) <= tol.equalVector;
    }
};

// Defined after the class because the type is still incomplete inside its own body.
inline constexpr ZxGeVector3d ZxGeVector3d::kZAxis{0, 0, 1};

constexpr ZxGeVector3d operator*(double s, const ZxGeVector3d& v) { return v * s; }
