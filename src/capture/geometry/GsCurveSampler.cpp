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
