#pragma once

#include "host/ZxGePoint3d.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

/// An infinite or undefined coordinate would spoil the extents of everything around. So would one that only double
/// precision can hold, and the renderer can't.
inline bool areFinite(const ZxGePoint3d* points, size_t count) {
    return std::all_of(points, points + count, [](const ZxGePoint3d& p) {
        return std::abs(p.x) + std::abs(p.y) + std::abs(p.z) < 1e30;
    });
}
