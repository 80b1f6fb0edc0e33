/*
 * Supplies default end points, both read from getInterval, and the closed test that combines them
 * with the bounds. The default evaluate and monotonePieces keep a curve out of hatching until a
 * derived class overrides them.
 */
#include "host/ZxGeCurve2d.h"

bool ZxGeCurve2d::isClosed(const ZxGeTol& tol) const {
    ZxGePoint2d start, end, min, max;
    if (!hasStartPoint(start) || !hasEndPoint(end) || !start.isEqualTo(end, tol))
        return false;
    // A curve shrunk to one point has equal ends too, so the bounds decide.
    boundBlock().getMinMaxPoints(min, max);
    return !min.isEqualTo(max, tol);
}

bool ZxGeCurve2d::hasStartPoint(ZxGePoint2d& point) const {
    ZxGeInterval interval;
    ZxGePoint2d end;
    getInterval(interval, point, end);
    return true;
}

bool ZxGeCurve2d::hasEndPoint(ZxGePoint2d& point) const {
    ZxGeInterval interval;
    ZxGePoint2d start;
    getInterval(interval, start, point);
    return true;
}

ZxGePoint2d ZxGeCurve2d::evaluate(double) const { return {}; }
std::vector<double> ZxGeCurve2d::monotonePieces(const ZxGeVector2d&) const { return {}; }
