#include "capture/geometry/GsCurveSampler.h"

#include "host/ZxGeCircArc3d.h"
#include "host/ZxGiCommonDraw.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr uint32_t kCurveDeviation = 1;

struct Extent {
    explicit Extent(const ZxGeCurve3d& curve) {
        curve.getInterval(interval);
        curve.boundBlock(interval).getMinMaxPoints(min, max);
    }
    ZxGePoint3d centre() const { return min + (max - min) * 0.5; }

    ZxGeInterval interval{1e-12};
    ZxGePoint3d min, max;
};

} // namespace

void sampleCurvePoints(const ZxGiCommonDraw& draw, const ZxGeCurve3d& curve, ZxArray<ZxGePoint3d>& points) {
    const Extent extent(curve);
    const double deviation = draw.deviation(kCurveDeviation, extent.centre());
    ZxArray<ZxGePoint3d> sampled;
    ZxArray<double> parameters;
    curve.getSamplePoints(extent.interval.lowerBound(), extent.interval.upperBound(), deviation, sampled, parameters);
    points.appendAll(sampled);
    if (curve.isPeriodic() && !points.isEmpty() && !points.last().isEqualTo(points[0]))
        points.append(points[0]);
}

int32_t arcSampleCount(const ZxGiCommonDraw& draw, const ZxGeCircArc3d& arc) {
    constexpr double smallest = 1e-50;
    constexpr int32_t most = 1500;
    const Extent extent(arc);
    const double deviation = draw.deviation(kCurveDeviation, extent.centre());
    double radius = extent.centre().distanceTo(extent.min);
    if (radius <= smallest)
        radius = 2 * smallest;
    // Half of what a chord with this much sagitta spans.
    const double angle = std::acos(std::max(-1.0, (radius - deviation) / radius));
    if (!(std::abs(angle) >= smallest))
        return most;
    const double count = std::abs(arc.endAng() - arc.startAng()) / (2 * angle) + 1;
    return count > most ? most : int32_t(std::max(count, 2.0));
}
