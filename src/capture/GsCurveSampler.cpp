/*
 * Measures a curve by its bounding box and the draw's deviation at the middle of that box, then
 * derives sample points or an arc's number of samples from it.
 */
#include "capture/GsCurveSampler.h"

#include "host/ZxGeCircArc3d.h"
#include "host/ZxGiCommonDraw.h"

#include <algorithm>
#include <cmath>

namespace {
// The interval, half the diagonal of the curve's box, and the deviation at its middle.
struct Extent {
    ZxGeInterval interval{1e-12};
    double radius, deviation;

    Extent(const ZxGiCommonDraw& draw, const ZxGeCurve3d& curve) {
        curve.getInterval(interval);
        ZxGePoint3d min, max;
        curve.boundBlock(interval).getMinMaxPoints(min, max);
        const ZxGePoint3d centre = min + (max - min) * 0.5;
        radius = centre.distanceTo(min);
        constexpr uint32_t curveKind = 1;
        deviation = draw.deviation(curveKind, centre);
    }
};
} // namespace

void sampleCurvePoints(const ZxGiCommonDraw& draw, const ZxGeCurve3d& curve, ZxArray<ZxGePoint3d>& points) {
    const Extent extent(draw, curve);
    ZxArray<ZxGePoint3d> samples;
    ZxArray<double> params;
    curve.getSamplePoints(extent.interval.lowerBound(), extent.interval.upperBound(), extent.deviation, samples, params,
                          false);
    points.appendAll(samples);
    // The first point is repeated only if the curve doesn't already end there, since a second copy
    // would add a segment of no length.
    if (curve.isPeriodic() && !points.isEmpty() && !points.last().isEqualTo(points[0]))
        points.append(points[0]);
}

int32_t arcSampleCount(const ZxGiCommonDraw& draw, const ZxGeCircArc3d& arc) {
    constexpr double most = 1500;
    const Extent extent(draw, arc);
    const double radius = extent.radius > 1e-50 ? extent.radius : 2e-50;
    // Half the angle of a chord that stays within the deviation.
    const double angle = std::acos(std::clamp((radius - extent.deviation) / radius, -1.0, 1.0));
    // A deviation of zero gives the angle 0, and NaN fails this comparison too. Both take the most
    // samples.
    if (!(angle >= 1e-50))
        return int32_t(most);
    // One more point than chords. Radius 10 and deviation 0.1 give the angle acos(0.99) = 0.1415,
    // so a full circle has 6.283 / 0.283 + 1 = 23.2, cut to 23.
    return int32_t(std::clamp(std::abs(arc.endAng() - arc.startAng()) / (2 * angle) + 1, 2.0, most));
}
