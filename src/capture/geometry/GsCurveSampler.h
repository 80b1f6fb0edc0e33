#pragma once

#include "drawables/primitives/GsArcChain.h"
#include "host/ZxArray.h"
#include "host/ZxGePoint3d.h"

#include <cstdint>

class ZxGeCircArc3d;
class ZxGeCurve3d;
class ZxGiCommonDraw;

// Curves as points, as fine as the draw asks for at the middle of the curve.

/// Appends; a closed curve ends on its first point. Final: the points stay however near the view comes, as those of
/// curves with a thickness do. One that fits into the window looks round, then.
void sampleCurvePoints(const ZxGiCommonDraw& draw, const ZxGeCurve3d& curve, ZxArray<ZxGePoint3d>& points,
                       bool isFinal = false);
/// What becomes of an arc's chords when the view comes near: finer meshes replace them, they stay until the arc is
/// drawn anew, or they stay for good.
enum class ChordsFate { kReplaced, kLasting, kFinal };
/// For what keeps its points however near the view comes, like wide arcs and those with dashes that run on: an arc that
/// fits into the window looks round, and so do the parts of one that was large already.
void sampleLastingArc(const ZxGiCommonDraw& draw, const ZxGeCircArc3d& arc, ZxArray<ZxGePoint3d>& points,
                      ChordsFate fate = ChordsFate::kLasting);
/// The same of an arc in a polyline. Answers which of its segments are the chords.
GsArcChain::Arc sampleArcOfChain(const ZxGiCommonDraw& draw, const ZxGeCircArc3d& arc, ZxArray<ZxGePoint3d>& points);
