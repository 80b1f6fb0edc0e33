#pragma once

#include "render/geometry/Vec.h"

#include <optional>
#include <span>

/// Where triangles and edges in window coordinates meet a selection region. Plain arithmetic, any thread.
namespace GsRegionGeometry {

using Point = VYR::Objects::Vec2<float>;
/// Of P in the triangle (A, B, C): P = A + s (B - A) + t (C - A).
struct Coordinates {
    float s = 0, t = 0;
};
struct Rectangle {
    float minX = 0, minY = 0, maxX = 0, maxY = 0;
};
struct Polygon {
    std::span<const Point> vertices;
    bool closed = true; ///< an open one is a fence: only its edges count
    Rectangle box;
};

Coordinates triangleCoordinates(Point a, Point b, Point c, Point p);

std::optional<Coordinates> intersectTriangle(const Rectangle& rectangle, Point a, Point b, Point c);
/// Answers the parameter along a-b.
std::optional<float> intersectEdge(const Rectangle& rectangle, Point a, Point b);

// Where the polygon's edges, in their order, first cross a triangle or an edge. What lies in the polygon as a whole
// crosses none.
std::optional<Coordinates> crossTriangle(const Polygon& polygon, Point a, Point b, Point c);
std::optional<float> crossEdge(const Polygon& polygon, Point a, Point b);

std::optional<Point> segmentCrossing(Point a, Point b, Point c, Point d);

} // namespace GsRegionGeometry
