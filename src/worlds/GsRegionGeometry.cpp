#include "worlds/GsRegionGeometry.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

namespace GsRegionGeometry {

namespace {

constexpr float kClose = 1e-6f;

bool isClose(float a, float b) { return std::abs(a - b) < kClose; }
bool isClose(Point a, Point b) { return isClose(a.x, b.x) && isClose(a.y, b.y); }

float heightAt(Point a, Point b, float x) { return a.x == b.x ? a.y : a.y + (b.y - a.y) * ((x - a.x) / (b.x - a.x)); }
Point crossingAtX(Point a, Point b, float x) { return {x, heightAt(a, b, x)}; }
Point crossingAtY(Point a, Point b, float y) {
    return {a.y == b.y ? a.x : a.x + (b.x - a.x) * ((y - a.y) / (b.y - a.y)), y};
}

/// Searches a triangle, sorted by x and cut at the rectangle's left side, for a point in the rectangle.
struct OverlapSearch {
    const Rectangle& r;

    bool inRange(float y) const { return y >= r.minY && y <= r.maxY; }

    std::optional<Point> pointInYRange(Point p0, Point p1, Point p2) const {
        for (Point p : {p0, p1, p2})
            if (inRange(p.y))
                return p;
        const bool below = p0.y < r.minY;
        if (below ? (p1.y < r.minY && p2.y < r.minY) : (p1.y > r.maxY && p2.y > r.maxY))
            return std::nullopt;
        const float bound = below ? r.minY : r.maxY;
        const bool firstCrosses = below ? p1.y > bound : p1.y < bound;
        return crossingAtY(p0, firstCrosses ? p1 : p2, bound);
    }

    std::optional<Point> clipTriangleAtMaxX(Point p0, Point p1, Point p2) const {
        if (p2.x > r.maxX) {
            const Point q = crossingAtX(p0, p2, r.maxX);
            if (p1.x > r.maxX) {
                p1 = crossingAtX(p0, p1, r.maxX);
                p2 = q;
                for (Point p : {p1, p2})
                    if (inRange(p.y))
                        return p;
            } else {
                if (inRange(q.y))
                    return q;
                if (auto found = pointInYRange(p0, p1, q))
                    return found;
                const Point cut = crossingAtX(p1, p2, r.maxX);
                if (inRange(cut.y))
                    return cut;
                return pointInYRange(p1, cut, q);
            }
        }
        return pointInYRange(p0, p1, p2);
    }
};

/// Calls visit(from, to) for the polygon's edges until it answers true.
template <typename Visit>
bool forEachEdge(const Polygon& polygon, Visit visit) {
    const auto& v = polygon.vertices;
    if (v.size() < 2)
        return false;
    if (polygon.closed && visit(v.back(), v.front()))
        return true;
    for (size_t i = 1; i < v.size(); ++i)
        if (visit(v[i - 1], v[i]))
            return true;
    return false;
}

bool isOn(float value, float a, float b) {
    return isClose(value, a) || isClose(value, b) || (value > std::min(a, b) && value < std::max(a, b));
}
bool isOn(Point p, Point a, Point b) { return isOn(p.x, a.x, b.x) && isOn(p.y, a.y, b.y); }

} // namespace

Coordinates triangleCoordinates(Point a, Point b, Point c, Point p) {
    const Point e1{b.x - a.x, b.y - a.y};
    const Point e2{c.x - a.x, c.y - a.y};
    const Point d{p.x - a.x, p.y - a.y};
    const float det = e2.y * e1.x - e2.x * e1.y;
    // How far along the direction, measured on its larger part.
    const auto along = [&](Point e) {
        const float part = std::abs(e.x) < kClose ? e.y : e.x;
        return part == 0 ? 0.0f : (std::abs(e.x) < kClose ? d.y : d.x) / part;
    };
    Coordinates result;
    if (std::abs(det) > kClose)
        result = {(d.x * e2.y - d.y * e2.x) / det, (d.y * e1.x - d.x * e1.y) / det};
    else if (isClose(a, b))
        result.t = along(e2);
    else if (isClose(a, c))
        result.s = along(e1);
    else if (const float s = along(e1); s >= 0 && s <= 1)
        result.s = s;
    else
        result.t = along(e2);
    result.s = std::clamp(result.s, 0.0f, 1.0f);
    result.t = std::clamp(result.t, 0.0f, 1.0f);
    if (result.s + result.t > 1 + kClose)
        result.t = 1 - result.s;
    return result;
}

std::optional<Coordinates> intersectTriangle(const Rectangle& r, Point a, Point b, Point c) {
    const OverlapSearch search{r};
    const auto coordinates = [&](std::optional<Point> p) -> std::optional<Coordinates> {
        return p ? std::optional(triangleCoordinates(a, b, c, *p)) : std::nullopt;
    };
    std::array<Point, 3> sorted{a, b, c};
    std::stable_sort(sorted.begin(), sorted.end(), [](Point p, Point q) { return p.x < q.x; });
    auto [p0, p1, p2] = sorted;
    if (p0.x > r.maxX || r.minX > p2.x)
        return std::nullopt;
    if (p0.x >= r.minX)
        return coordinates(search.clipTriangleAtMaxX(p0, p1, p2));

    const Point far = crossingAtX(p0, p2, r.minX);
    if (p1.x < r.minX) {
        const Point near = crossingAtX(p1, p2, r.minX);
        if (search.inRange(far.y))
            return Coordinates{0, 0};
        if (search.inRange(near.y))
            return Coordinates{1, 0};
        return coordinates(search.clipTriangleAtMaxX(far, near, p2));
    }
    const Point near = crossingAtX(p0, p1, r.minX);
    if (search.inRange(near.y))
        return coordinates(near);
    if (auto found = search.clipTriangleAtMaxX(near, p1, p2))
        return coordinates(found);
    if (search.inRange(far.y))
        return Coordinates{1, 0};
    // What the cut left is a quadrilateral: here is its other half.
    return coordinates(search.clipTriangleAtMaxX(near, far, p2));
}

std::optional<float> intersectEdge(const Rectangle& r, Point a, Point b) {
    constexpr uint32_t kLeft = 1, kRight = 2, kBelow = 4, kAbove = 8;
    const bool aIsLeft = a.x <= b.x;
    const Point left = aIsLeft ? a : b;
    const Point right = aIsLeft ? b : a;
    const float dx = right.x - left.x;
    const float dy = right.y - left.y;
    const bool usableDx = std::abs(dx) > kClose;
    const bool usableDy = std::abs(dy) > kClose;
    const auto vertical = [&](Point p) -> uint32_t { return p.y < r.minY ? kBelow : p.y > r.maxY ? kAbove : 0; };

    if (left.x > r.maxX)
        return std::nullopt;
    const uint32_t leftCode = (left.x < r.minX ? kLeft : 0) | vertical(left);
    if (leftCode == 0)
        return aIsLeft ? 0.0f : 1.0f;
    if (right.x < r.minX)
        return std::nullopt;
    const uint32_t rightCode = (right.x > r.maxX ? kRight : 0) | vertical(right);
    if (rightCode == 0)
        return aIsLeft ? 1.0f : 0.0f;
    if (leftCode & rightCode)
        return std::nullopt;

    if ((leftCode & kLeft) || (rightCode & kRight)) {
        // The edge enters at a vertical side, or passes it above or below and enters there.
        const float side = leftCode & kLeft ? r.minX : r.maxX;
        const uint32_t otherCode = leftCode & kLeft ? rightCode : leftCode;
        const Point end = leftCode & kLeft ? left : right;
        const float y = usableDx ? left.y + dy * ((side - left.x) / dx) : end.y;
        float x = side;
        if (y < r.minY || y > r.maxY) {
            const bool below = y < r.minY;
            if (otherCode & (below ? kBelow : kAbove))
                return std::nullopt;
            if (usableDy)
                x = left.x + dx * (((below ? r.minY : r.maxY) - left.y) / dy);
            if (x < r.minX || x > r.maxX)
                return std::nullopt;
        }
        return b.x == a.x ? 0.0f : (x - a.x) / (b.x - a.x);
    }
    // From below to above within the sides: the far end counts.
    return usableDx ? (right.x - a.x) / dx : (right.y - a.y) / dy;
}

std::optional<Point> segmentCrossing(Point a, Point b, Point c, Point d) {
    const bool abVertical = a.x == b.x;
    const bool cdVertical = c.x == d.x;
    const float abSlope = abVertical ? 0 : (b.y - a.y) / (b.x - a.x);
    const float cdSlope = cdVertical ? 0 : (d.y - c.y) / (d.x - c.x);
    const float abHeight = a.y - abSlope * a.x;
    const float cdHeight = c.y - cdSlope * c.x;
    if (abVertical != cdVertical || abSlope != cdSlope) {
        const float x = abVertical ? a.x : cdVertical ? c.x : (cdHeight - abHeight) / (abSlope - cdSlope);
        const Point crossing{x, abVertical ? cdSlope * x + cdHeight : abSlope * x + abHeight};
        return isOn(crossing, a, b) && isOn(crossing, c, d) ? std::optional(crossing) : std::nullopt;
    }
    if (!isClose(abVertical ? a.x : abHeight, cdVertical ? c.x : cdHeight))
        return std::nullopt;
    for (Point p : {a, b})
        if (isOn(p, c, d))
            return p;
    for (Point p : {c, d})
        if (isOn(p, a, b))
            return p;
    return std::nullopt;
}

std::optional<Coordinates> crossTriangle(const Polygon& polygon, Point a, Point b, Point c) {
    const auto [minX, maxX] = std::minmax({a.x, b.x, c.x});
    const auto [minY, maxY] = std::minmax({a.y, b.y, c.y});
    const Rectangle& box = polygon.box;
    if (minX > box.maxX || minY > box.maxY || maxX < box.minX || maxY < box.minY)
        return std::nullopt;
    std::optional<Point> crossing;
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
    if (std::min(a.x, b.x) > box.maxX + kClose || std::min(a.y, b.y) > box.maxY + kClose ||
        std::max(a.x, b.x) < box.minX - kClose || std::max(a.y, b.y) < box.minY - kClose)
        return std::nullopt;
    std::optional<Point> crossing;
    forEachEdge(polygon,
                [&](Point from, Point to) { return (crossing = segmentCrossing(from, to, a, b)).has_value(); });
    if (!crossing)
        return std::nullopt;
    if (a.x != b.x)
        return (crossing->x - a.x) / (b.x - a.x);
    return a.y != b.y ? (crossing->y - a.y) / (b.y - a.y) : 0.0f;
}

} // namespace GsRegionGeometry
