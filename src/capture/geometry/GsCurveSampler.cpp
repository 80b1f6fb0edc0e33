#include "capture/geometry/GsCurveSampler.h"

#include "host/ZxGeCircArc3d.h"
#include "host/ZxGiCommonDraw.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr uint32_t kCurveDeviation = 1;
/// A lasting arc's chords in a full turn: at least, at most, and by the radius in deviations of the view. An arc that
/// is large already is the one whose parts are looked at from near; there are never many. Four times as many stand for
/// those that nobody makes finer later, and fewer will do where finer meshes replace them.
constexpr double kFewestReplaced = 24, kFewestChords = 60, kMostChords = 1500, kChordsBySize = 0.025, kFinal = 4;

struct Extent {
    explicit Extent(const ZxGeCurve3d& curve) {
        curve.getInterval(interval);
        curve.boundBlock(interval).getMinMaxPoints(min, max);
    }
    ZxGePoint3d centre() const { return min + (max - min) * 0.5; }

    ZxGeInterval interval{1e-12};
    ZxGePoint3d min, max;
};

void sample(const ZxGeCurve3d& curve, const Extent& extent, double deviation, ZxArray<ZxGePoint3d>& points) {
    ZxArray<ZxGePoint3d> sampled;
    ZxArray<double> parameters;
    curve.getSamplePoints(extent.interval.lowerBound(), extent.interval.upperBound(), deviation, sampled, parameters);
    points.appendAll(sampled);
    if (curve.isPeriodic() && !points.isEmpty() && !points.last().isEqualTo(points[0]))
        points.append(points[0]);
}

void sampleLasting(const ZxGiCommonDraw& draw, const ZxGeCurve3d& curve, const Extent& extent, double radius,
                   ZxArray<ZxGePoint3d>& points, ChordsFate fate) {
    const double deviation = draw.deviation(kCurveDeviation, extent.centre());
    const double more = fate == ChordsFate::kFinal ? kFinal : 1;
    const double fewest = fate == ChordsFate::kReplaced ? kFewestReplaced : kFewestChords;
    const double chords = std::clamp(more * kChordsBySize * radius / deviation, fewest, more * kMostChords);
    const double half = std::numbers::pi / chords;
    sample(curve, extent, std::min(deviation, radius * half * half / 2), points);
}

} // namespace

void sampleCurvePoints(const ZxGiCommonDraw& draw, const ZxGeCurve3d& curve, ZxArray<ZxGePoint3d>& points,
                       bool isFinal) {
    const Extent extent(curve);
    if (isFinal)
        sampleLasting(draw, curve, extent, extent.min.distanceTo(extent.max) / 2, points, ChordsFate::kFinal);
    else
        sample(curve, extent, draw.deviation(kCurveDeviation, extent.centre()), points);
}

void sampleLastingArc(const ZxGiCommonDraw& draw, const ZxGeCircArc3d& arc, ZxArray<ZxGePoint3d>& points,
                      ChordsFate fate) {
    sampleLasting(draw, arc, Extent(arc), std::abs(arc.radius()), points, fate);
}

GsArcChain::Arc sampleArcOfChain(const ZxGiCommonDraw& draw, const ZxGeCircArc3d& arc, ZxArray<ZxGePoint3d>& points) {
    const int first = points.length();
    sampleLastingArc(draw, arc, points);
    if (points.length() - first == 2) { // no chord tells what it belongs to
        ZxGeCircArc3d half = arc;
        half.setAngles(arc.startAng(), (arc.startAng() + arc.endAng()) / 2);
        const ZxGePoint3d end = points.last();
        points[first + 1] = half.endPoint();
        points.append(end);
    }
    return {size_t(first), size_t(points.length() - 1)};
}
