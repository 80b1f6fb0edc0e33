#pragma once

#include "host/ZxArray.h"
#include "host/ZxGePoint3d.h"

#include <cstdint>

class ZxGeCircArc3d;
class ZxGeCurve3d;
class ZxGiCommonDraw;

// How finely the curves of entities are drawn: as the draw's deviation at the middle of the curve asks. Main thread.

/// Appends the curve's sample points; a closed curve's list ends where it starts.
void sampleCurvePoints(const ZxGiCommonDraw& draw, const ZxGeCurve3d& curve, ZxArray<ZxGePoint3d>& points);
/// 2 to 1500.
int32_t arcSampleCount(const ZxGiCommonDraw& draw, const ZxGeCircArc3d& arc);
