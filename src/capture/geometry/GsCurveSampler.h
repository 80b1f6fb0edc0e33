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
/// 2 to 1500.
int32_t arcSampleCount(const ZxGiCommonDraw& draw, const ZxGeCircArc3d& arc);
