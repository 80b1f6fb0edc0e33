/*
 * Adapts the spatial Bezier-piece spline to the plane: control points go in with z = 0, and
 * results come back with z dropped. The piece object does the arithmetic, so the code here
 * converts types and supplies the parameter range.
 */
#include "host/ZxGeSplineEnt2d.h"

namespace {
ZxArray<ZxGePoint3d> raised(const ZxArray<ZxGePoint2d>& points) {
    ZxArray<ZxGePoint3d> result(points.length());
    for (const ZxGePoint2d& p : points)
        result.append({p.x, p.y, 0});
    return result;
}
} // namespace

ZxGeSplineEnt2d::ZxGeSplineEnt2d(int degree, const ZxGeKnotVector& knots, const ZxArray<ZxGePoint2d>& controlPoints,
                                 const ZxArray<double>& weights, bool periodic)
    : m_pieces(degree, knots, raised(controlPoints), weights, periodic) {}

void ZxGeSplineEnt2d::getInterval(ZxGeInterval& interval, ZxGePoint2d& start, ZxGePoint2d& end) const {
    // Without pieces both parameters are 0, so the interval is 0 to 0 and start and end are the
    // same point.
    interval.set(startParam(), endParam());
    start = evaluate(startParam());
    end = evaluate(endParam());
}

ZxGeBoundBlock2d ZxGeSplineEnt2d::boundBlock() const {
    ZxGePoint3d min, max;
    m_pieces.bounds(startParam(), endParam(), min, max);
    return {{min.x, min.y}, {max.x, max.y}};
}

void ZxGeSplineEnt2d::getSamplePoints(double from, double to, double deviation, ZxArray<ZxGePoint2d>& points,
                                      ZxArray<double>& params) const {
    ZxArray<ZxGePoint3d> samples;
    m_pieces.sample(from, to, deviation, samples, params);
    // The sampler has already emptied and refilled `params`; `points` is rebuilt here in the same
    // order, so equal indices belong together.
    points.clear();
    points.reserve(samples.length());
    for (const ZxGePoint3d& p : samples)
        points.append({p.x, p.y});
}

ZxGePoint2d ZxGeSplineEnt2d::evaluate(double param) const {
    const ZxGePoint3d p = m_pieces.evaluate(param);
    return {p.x, p.y};
}
std::vector<double> ZxGeSplineEnt2d::monotonePieces(const ZxGeVector2d& direction) const {
    return m_pieces.monotonePieces({direction.x, direction.y, 0}, startParam(), endParam());
}
