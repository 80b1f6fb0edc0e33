/*
 * Samples a space curve at even parameter steps through the derived class's evaluate.
 */
#include "host/ZxGeCurve3d.h"

void ZxGeCurve3d::getSamplePoints(int count, ZxArray<ZxGePoint3d>& points) const {
    count = std::clamp(count, 2, 1500);
    ZxGeInterval interval;
    getInterval(interval);
    const double from = interval.lowerBound(), to = interval.upperBound();
    const int steps = isPeriodic() ? count : count - 1;
    points.clear();
    points.reserve(count);
    // An open curve ends at `to` itself, free of rounding; a periodic one with count 4 stops at
    // three quarters.
    for (int i = 0; i < count; ++i)
        points.append(evaluate(i < steps ? from + (to - from) * i / steps : to));
}
