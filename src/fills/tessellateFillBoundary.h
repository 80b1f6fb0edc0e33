#pragma once

#include "fills/triangulateFillArea.h"
#include "render/geometry/SBox.h"

class GsFillEdgeLoops;

/// Turns the loops into points that lie no further than the deviation from their curves. With a part of the plane they
/// are cut to what they enclose there. False when none of them has three points. Any thread.
bool tessellateFillBoundary(const GsFillEdgeLoops& loops, double deviation, FillBoundary& boundary,
                            const VYR::Objects::SBox3* part = nullptr);

/// How near, squared, neighbours among these points are merged. Only very long loops lose points that can be told
/// apart.
double duplicatePointTolerance(const ZxArray<ZxGePoint2d>& points, int first, int last);
