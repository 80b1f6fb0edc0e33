#pragma once

#include "host/ZxArray.h"
#include "host/ZxGePoint2d.h"
#include "host/ZxGePoint3d.h"

#include <cstdint>
#include <vector>

/// An area as loops of points: for each loop a count and that many indices.
struct FillBoundary {
    ZxArray<ZxGePoint2d> points;
    ZxArray<int32_t> faceList;
    ZxArray<int32_t> cutOuts; ///< which loops, counted from 0 and ascending, are cut out of the others
};

/// Appends the triangles of the area: three vertices of its own for each, and in the list a 3 and their indices,
/// clockwise. False when there were none. Any thread.
bool triangulateFillArea(const FillBoundary& boundary, std::vector<ZxGePoint3d>& vertices,
                         std::vector<int32_t>& triangles);
