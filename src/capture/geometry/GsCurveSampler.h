#pragma once

#include "host/ZxArray.h"
#include "host/ZxGePoint3d.h"

#include <cstdint>

class ZxGeCircArc3d;
class ZxGeCurve3d;
class ZxGiCommonDraw;

// Curves as points, as fine as the draw asks for at the middle of the curve.

/// Appends; a closed curve ends on its first point.
void sampleCurvePoints(const ZxGiCommonDraw& draw, const ZxGeCurve3d& curve, ZxArray<ZxGePoint3d>& points);
