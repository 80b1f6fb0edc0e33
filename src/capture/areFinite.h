#pragma once

#include "host/ZxGePoint3d.h"

#include <cmath>
#include <cstddef>

/// An infinite or undefined coordinate would spoil the extents of everything around. So would one that only double
/// precision can hold, and the renderer can't.
inline bool areFinite(const ZxGePoint3d* points, size_t count) {
    for (const ZxGePoint3d* p = points; p != points + count; ++p)
        if (!(std::abs(p->x) + std::abs(p->y) + std::abs(p->z) < 1e30))
            return false;
    return true;
}
