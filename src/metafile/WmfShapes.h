#pragma once

#include "render/geometry/Vec.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

/// Shapes on a page, and what lies between their sides.
namespace wmfShapes {

/// Pixels of the page, and a depth that grows away from the eye.
using Place = VYR::Objects::double3;
using Polygon = std::vector<Place>;

/// Faces that meet leave no gap between them, and what lies on a slanting one keeps clear of it; in pixels.
inline constexpr double kReach = 0.02, kClearance = 0.25;
/// Less than that is left by rounding.
inline constexpr double kLeastLength = 1, kLeastArea = 0.05;

/// Above 0 on one side of a line, or below a plane.
struct Side {
    double x, y, z, w;
    double operator()(const Place& p) const { return x * p.x + y * p.y + z * p.z + w; }
};
using Sides = std::array<Side, 4>; ///< what is above 0 for all of them lies within

/// Twice its area; above 0 when it runs clockwise on the page.
inline double turnOf(const Place& a, const Place& b, const Place& c) {
    return (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
}
/// False for what is seen from its edge.
inline bool isSeen(const Place& a, const Place& b, const Place& c) { return std::abs(turnOf(a, b, c)) > 1e-6; }

/// What lies behind a triangle.
struct Behind {
    Sides sides; ///< the last is that of its plane, and keeps clear of what lies on it
    double room; ///< by so much
};
/// False for one that is seen from its edge.
bool findBehind(const std::array<Place, 3>& corners, Behind& behind);

struct Box {
    Place low, high;
};
Box boxOf(const Place* places, size_t count);

struct Rect {
    double left, top, right, bottom;
    std::array<Place, 4> corners() const;
    Rect quarter(uint32_t i) const;
    Sides sides() const;
    bool meets(const Box& box) const {
        return box.low.x <= right && box.high.x >= left && box.low.y <= bottom && box.high.y >= top;
    }
};

/// Above 0 inside. None for what has no area.
std::vector<Side> sidesOf(const Polygon& polygon);

inline double areaOf(const Polygon& polygon) {
    double area = 0;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Place &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        area += a.x * b.y - b.x * a.y;
    }
    return std::abs(area) / 2;
}

/// What lies above 0 and below.
template <typename Side>
std::pair<Polygon, Polygon> split(const Polygon& polygon, const Side& side) {
    std::pair<Polygon, Polygon> parts;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Place &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        const double from = side(a), to = side(b);
        (from > 0 ? parts.first : parts.second).push_back(a);
        if ((from > 0) != (to > 0)) {
            const Place between = a + (b - a) * (from / (from - to));
            parts.first.push_back(between);
            parts.second.push_back(between);
        }
    }
    return parts;
}

/// How much of it lies above 0 for all sides.
template <typename Sides>
double areaWithin(const Sides& sides, const Polygon& polygon) {
    thread_local Polygon inside, rest; // asked millions of times
    rest = polygon;
    for (const auto& side : sides) {
        inside.clear();
        for (size_t i = 0; i < rest.size(); ++i) {
            const Place &a = rest[i], &b = rest[(i + 1) % rest.size()];
            const double from = side(a), to = side(b);
            if (from > 0)
                inside.push_back(a);
            if ((from > 0) != (to > 0))
                inside.push_back(a + (b - a) * (from / (from - to)));
        }
        std::swap(inside, rest);
    }
    return areaOf(rest);
}

/// How much deeper it lies for each step to the right and down; the third is 0 where that can't be told.
inline Place slopeOf(const Polygon& polygon) {
    Place normal;
    for (size_t i = 2; i < polygon.size(); ++i) {
        const Place a = polygon[i - 1] - polygon[0], b = polygon[i] - polygon[0];
        normal = normal + Place(a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x);
    }
    return std::abs(normal.z) > 1e-6 ? Place(-normal.x / normal.z, -normal.y / normal.z, 1) : Place();
}

/// Whether something between those sides may lie in a cell.
template <typename Sides>
bool touches(const Sides& sides, const std::array<Place, 4>& corners) {
    return std::ranges::none_of(sides, [&](const auto& side) {
        return side.z == 0 && std::ranges::all_of(corners, [&](const Place& corner) { return side(corner) <= 0; });
    });
}

template <typename Sides>
bool coversAll(const Sides& sides, const std::array<Place, 4>& corners) {
    return std::ranges::all_of(corners, [&](const Place& corner) {
        return sides[0](corner) > 0 && sides[1](corner) > 0 && sides[2](corner) > 0;
    });
}

/// Whether all of it lies below 0 for one of them.
template <typename Sides>
bool isOutside(const Sides& sides, const Polygon& polygon) {
    return std::ranges::any_of(sides, [&](const auto& side) {
        return std::ranges::all_of(polygon, [&](const Place& place) { return side(place) <= 0; });
    });
}

/// The part of a line that is above 0 for all sides, from 0 to 1; empty when it ends before it starts.
template <typename Sides>
std::pair<double, double> partWithin(const Sides& sides, const Place& a, const Place& b) {
    double start = 0, end = 1;
    for (const auto& side : sides) {
        const double first = side(a), last = side(b);
        if (first <= 0 && last <= 0)
            return {1, 0};
        if (first <= 0)
            start = std::max(start, first / (first - last));
        else if (last <= 0)
            end = std::min(end, first / (first - last));
    }
    return {start, end};
}

} // namespace wmfShapes
