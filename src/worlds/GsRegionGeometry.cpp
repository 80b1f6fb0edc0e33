/*
 * Finds where a selection region meets a triangle or an edge, and answers the place as parameters
 * on that triangle or edge. The rectangle counts as a filled area: triangles are cut down to it
 * and edges are narrowed to the part within. The polygon counts as an outline here: after a quick
 * look at its box, its edges are tried in turn until one crosses. Points come as floats, while the
 * arithmetic runs in doubles.
 */
#include "worlds/GsRegionGeometry.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace GsRegionGeometry {

namespace {

using Exact = VYR::Objects::Vec2<double>;

/// Pixels; what lies closer counts as touching.
constexpr double kClose = 1e-4;

Exact exact(Point p) { return {p.x, p.y}; }
double cross(Exact a, Exact b) { return a.x * b.y - a.y * b.x; }
double dot(Exact a, Exact b) { return a.x * b.x + a.y * b.y; }
double length(Exact a) { return std::sqrt(dot(a, a)); }

/// Where the point lies along a-b.
double parameterOf(Exact p, Exact a, Exact b) {
    const Exact along = b - a;
    const double square = dot(along, along);
    // Not clamped: for a = (0, 0), b = (10, 0) and p = (3, 4) it is 30 / 100 = 0.3, and beyond the
    // ends it leaves 0 to 1. Equal ends give 0 instead of a division by zero.
    return square == 0 ? 0 : dot(p - a, along) / square;
}

/// Calls visit(from, to) for the polygon's edges until it answers true.
template <typename Visit>
bool forEachEdge(const Polygon& polygon, Visit visit) {
    const auto& v = polygon.vertices;
    if (v.size() < 2)
        return false;
    // The closing edge comes first, which matters because callers stop at the first crossing.
    if (polygon.closed && visit(v.back(), v.front()))
        return true;
    for (size_t i = 1; i < v.size(); ++i)
        if (visit(v[i - 1], v[i]))
            return true;
    return false;
}

/// Where the first segment meets the second, as a parameter along the first.
std::optional<double> crossingAlong(Exact a, Exact b, Exact c, Exact d) {
    const Exact first = b - a, second = d - c;
    const double firstLength = length(first), secondLength = length(second);
    const double area = cross(first, second);
    // The cross product is both lengths times the sine of the angle, so this limits the angle
    // whatever the lengths. A segment of length zero fails too, which keeps the divisions below
    // valid.
    if (std::abs(area) > 1e-9 * firstLength * secondLength) {
        const double t = cross(c - a, second) / area;
        const double u = cross(c - a, first) / area;
        // Turns the pixel tolerance into parameters: on a segment of 100 pixels, 1e-4 becomes
        // 1e-6.
        const double near = kClose / firstLength, nearOther = kClose / secondLength;
        const bool meet = t >= -near && t <= 1 + near && u >= -nearOther && u <= 1 + nearOther;
        return meet ? std::optional(std::clamp(t, 0.0, 1.0)) : std::nullopt;
    }
    // On one line, or one of them is a point: they meet where an end lies on the other.
    const auto isOn = [](Exact p, Exact from, Exact to) {
        const double t = std::clamp(parameterOf(p, from, to), 0.0, 1.0);
        return length(from + (to - from) * t - p) <= kClose;
    };
    // The ends of a-b are tried first, so an overlap need not be answered where it begins: with a
    // = 0, b = 10, c = 4 and d = 20 on one line the answer is 1, not 0.4.
    if (isOn(a, c, d))
        return 0.0;
    if (isOn(b, c, d))
        return 1.0;
    for (const Exact& p : {c, d})
        if (isOn(p, a, b))
            return std::clamp(parameterOf(p, a, b), 0.0, 1.0);
    return std::nullopt;
}

/// A triangle cut at the sides of a rectangle has at most seven corners.
struct CutTriangle {
    std::array<Exact, 8> corners;
    size_t count = 3;

    // Keeps the part where the distance is not negative; a corner exactly on the side stays. Each
    // cut of a convex shape adds at most one corner, so four cuts bring three to seven.
    template <typename Distance>
    void cut(Distance distance) {
        std::array<Exact, 8> kept;
        size_t keptCount = 0;
        for (size_t i = 0; i < count; ++i) {
            const Exact &a = corners[i], &b = corners[(i + 1) % count];
            const double da = distance(a), db = distance(b);
            if (da >= 0)
                kept[keptCount++] = a;
            // The edge changes sides, so the divisor is not zero. Distances of 3 and -1 put the
            // new corner at 3 / 4 of the way.
            if ((da >= 0) != (db >= 0) && keptCount < kept.size())
                kept[keptCount++] = a + (b - a) * (da / (da - db));
        }
        corners = kept;
        count = keptCount;
    }
};

} // namespace

Coordinates triangleCoordinates(Point a, Point b, Point c, Point p) {
    const Exact origin = exact(a), e1 = exact(b) - origin, e2 = exact(c) - origin, d = exact(p) - origin;
    const double area = cross(e1, e2);
    double s = 0, t = 0;
    if (std::abs(area) > 1e-9 * (dot(e1, e1) + dot(e2, e2))) {
        s = cross(d, e2) / area;
        t = cross(e1, d) / area;
    } else if (dot(e1, e1) >= dot(e2, e2)) {
        // A triangle flattened to a line is measured along the longer of its sides from a, with
        // the other coordinate left at 0. If all corners coincide, both are 0.
        s = parameterOf(d, {}, e1);
    } else {
        t = parameterOf(d, {}, e2);
    }
    // t gets only what s leaves, so that the result stays in the triangle: 0.7 and 0.6 become 0.7
    // and 0.3.
    s = std::clamp(s, 0.0, 1.0);
    t = std::clamp(t, 0.0, 1 - s);
    return {float(s), float(t)};
}

std::optional<Coordinates> intersectTriangle(const Rectangle& r, Point a, Point b, Point c) {
    const auto [minX, maxX] = std::minmax({a.x, b.x, c.x});
    const auto [minY, maxY] = std::minmax({a.y, b.y, c.y});
    if (minX > r.maxX || minY > r.maxY || maxX < r.minX || maxY < r.minY)
        return std::nullopt;
    CutTriangle triangle{{exact(a), exact(b), exact(c)}};
    triangle.cut([&](Exact p) { return p.x - r.minX; });
    triangle.cut([&](Exact p) { return r.maxX - p.x; });
    triangle.cut([&](Exact p) { return p.y - r.minY; });
    triangle.cut([&](Exact p) { return r.maxY - p.y; });
    if (triangle.count == 0)
        return std::nullopt;
    // Every corner left lies in both shapes, so one is enough. When a itself is in the rectangle
    // it is still the first, and the answer is (0, 0).
    const Exact found = triangle.corners[0];
    return triangleCoordinates(a, b, c, {float(found.x), float(found.y)});
}

std::optional<float> intersectEdge(const Rectangle& r, Point a, Point b) {
    const auto holds = [&](Point p) { return p.x >= r.minX && p.x <= r.maxX && p.y >= r.minY && p.y <= r.maxY; };
    if (holds(a))
        return 0.0f;
    if (holds(b))
        return 1.0f;
    double first = 0, last = 1;
    const auto cut = [&](double from, double to, double min, double max) {
        // The edge doesn't move along this axis, so it can't be divided by. If it lies outside, a
        // last of -1 stays below first and rules out a hit.
        if (from == to) {
            if (from < min || from > max)
                last = -1;
            return;
        }
        const auto [enter, leave] = std::minmax({(min - from) / (to - from), (max - from) / (to - from)});
        first = std::max(first, double(enter));
        last = std::min(last, double(leave));
    };
    // For x from 0 to 10, an edge from x = -5 to 15 lies within between 0.25 and 0.75. The y range
    // can only narrow this further.
    cut(a.x, b.x, r.minX, r.maxX);
    cut(a.y, b.y, r.minY, r.maxY);
    // The same place whichever end comes first.
    return first <= last ? std::optional(float(a.x <= b.x ? first : last)) : std::nullopt;
}

std::optional<Point> segmentCrossing(Point a, Point b, Point c, Point d) {
    const std::optional<double> t = crossingAlong(exact(a), exact(b), exact(c), exact(d));
    if (!t)
        return std::nullopt;
    const Exact place = exact(a) + (exact(b) - exact(a)) * *t;
    return Point{float(place.x), float(place.y)};
}

std::optional<Coordinates> crossTriangle(const Polygon& polygon, Point a, Point b, Point c) {
    const auto [minX, maxX] = std::minmax({a.x, b.x, c.x});
    const auto [minY, maxY] = std::minmax({a.y, b.y, c.y});
    const Rectangle& box = polygon.box;
    if (minX > box.maxX || minY > box.maxY || maxX < box.minX || maxY < box.minY)
        return std::nullopt;
    std::optional<Point> crossing;
    // The crossing is taken on the polygon's edge and only then expressed in the triangle's
    // coordinates. The search ends at the first polygon edge that meets a side.
    forEachEdge(polygon, [&](Point from, Point to) {
        for (const auto& [p, q] : {std::pair(a, b), std::pair(a, c), std::pair(b, c)})
            if ((crossing = segmentCrossing(from, to, p, q)))
                return true;
        return false;
    });
    return crossing ? std::optional(triangleCoordinates(a, b, c, *crossing)) : std::nullopt;
}

std::optional<float> crossEdge(const Polygon& polygon, Point a, Point b) {
    const Rectangle& box = polygon.box;
    // The box is widened by the tolerance, since crossingAlong() also accepts edges that miss by
    // that much.
    if (std::min(a.x, b.x) > box.maxX + kClose || std::min(a.y, b.y) > box.maxY + kClose ||
        std::max(a.x, b.x) < box.minX - kClose || std::max(a.y, b.y) < box.minY - kClose)
        return std::nullopt;
    std::optional<double> crossing;
    forEachEdge(polygon, [&](Point from, Point to) {
        // a-b goes first because the parameter is measured along the first segment.
        return (crossing = crossingAlong(exact(a), exact(b), exact(from), exact(to))).has_value();
    });
    return crossing ? std::optional(float(*crossing)) : std::nullopt;
}

} // namespace GsRegionGeometry
