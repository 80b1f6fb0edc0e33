#pragma once

#include <cstdint>
#include <span>

/// A straight piece of a boundary.
struct FillSegment {
    double x1, y1, x2, y2;
};

/// Gets one triangle after the other.
using FillTriangleCallback = void (*)(void* data, double x0, double y0, double x1, double y1, double x2, double y2);

/// Cuts the area that the fill segments enclose into triangles: what lies inside an odd number of their loops, without
/// what lies inside a cut-out, wherever that reaches to. Loops may cross, touch and lie on each other. Each cut-out
/// segment comes with the number of its loop. Answers how many triangles there were. Any thread.
uint32_t triangulateSegments(std::span<const FillSegment> fill, std::span<const FillSegment> cutOuts,
                             std::span<const uint32_t> cutOutLoops, FillTriangleCallback callback, void* data);
