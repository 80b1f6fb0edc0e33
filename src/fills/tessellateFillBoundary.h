#pragma once

#include "fills/triangulateFillArea.h"

class GsFillEdgeLoops;

/// Turns the loops into points that lie no further than the deviation from their curves. False when none of them has
/// three. Any thread.
bool tessellateFillBoundary(const GsFillEdgeLoops& loops, double deviation, FillBoundary& boundary);

/// How near, squared, neighbours among these points are merged. Only very long loops lose points that can be told
/// apart.
double duplicatePointTolerance(const ZxArray<ZxGePoint2d>& points, int first, int last);
