#pragma once

#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector3d.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// What both ways of capture make of the curves that entities describe.

constexpr double kTurn = 2 * std::numbers::pi;

/// Circles and arcs of no size are points.
inline bool hasNoSize(double radius) { return std::abs(radius) < 1e-6; }

/// Three points that no circle goes through.
inline bool areCollinear(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3) {
    constexpr double smallest = 1e-6;
    const ZxGeVector3d cross = (p2 - p1).crossProduct(p3 - p2);
    return !(std::abs(cross.x) >= smallest || std::abs(cross.y) >= smallest || std::abs(cross.z) >= smallest);
}

/// Beyond ten turns only the rest of a turn can be meant.
inline double limitedSweep(double sweep) { return std::abs(sweep) > 10 * kTurn ? std::fmod(sweep, kTurn) : sweep; }

/// The same direction from 0 to a turn.
inline double withinTurn(double angle) {
    const double rest = std::fmod(angle, kTurn);
    return rest < 0 ? rest + kTurn : rest;
}

/// What an elliptical arc between two angles covers, the lesser first: it begins within the first turn and may end
/// beyond. Whole turns are from 0 to a turn, wherever they begin.
struct EllipseSpan {
    EllipseSpan(double from, double to, double tolerance) {
        const double sweep = std::fmod(std::abs(to - from), kTurn);
        isWhole = sweep < tolerance || kTurn - sweep < tolerance;
        start = isWhole ? 0 : withinTurn(std::min(from, to));
        end = isWhole ? kTurn : start + sweep;
    }
    double start, end;
    bool isWhole;
};

/// The directions of an ellipse's axes: turned by the tilt in the plane of the normal, or in that of x and y.
struct EllipseAxes {
    EllipseAxes(const ZxGeVector3d& normal, double tilt)
        : major(std::cos(tilt), std::sin(tilt), 0), minor(-std::sin(tilt), std::cos(tilt), 0) {
        if (!(normal.length() > 0))
            return;
        const ZxGeVector3d z = normal.normal(), x = z.perpVector(), y = z.crossProduct(x).normal();
        major = x * major.x + y * major.y;
        minor = z.crossProduct(major);
    }
    ZxGeVector3d major, minor;
};
