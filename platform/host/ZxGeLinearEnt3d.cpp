#include "host/ZxGeLinearEnt3d.h"

namespace {
// Rounding far from the origin opens a gap between lines that meet.
double allowedGap(const ZxGePoint3d& a, const ZxGePoint3d& b, const ZxGeTol& tol) {
    const double size =
        std::max({std::abs(a.x), std::abs(a.y), std::abs(a.z), std::abs(b.x), std::abs(b.y), std::abs(b.z)});
    return std::max(tol.equalPoint, 1e-12 * size);
}
bool within(double param, double length, double gap, bool endless) {
    return endless || (param * length >= -gap && (param - 1) * length <= gap);
}
} // namespace

bool ZxGeLinearEnt3d::intersectWith(const ZxGeLinearEnt3d& other, ZxGePoint3d& at, const ZxGeTol& tol) const {
    const ZxGeVector3d mine = m_end - m_start, theirs = other.m_end - other.m_start, offset = other.m_start - m_start;
    const ZxGeVector3d normal = mine.crossProduct(theirs);
    const double square = normal.dotProduct(normal);
    if (mine.isParallelTo(theirs, tol) || square == 0)
        return false;
    const double t = offset.crossProduct(theirs).dotProduct(normal) / square;
    const double s = offset.crossProduct(mine).dotProduct(normal) / square;
    const ZxGePoint3d point = evaluate(t), partner = other.evaluate(s);
    const double gap = std::max(allowedGap(m_start, m_end, tol), allowedGap(other.m_start, other.m_end, tol));
    if (!(point.distanceTo(partner) <= gap) || !within(t, mine.length(), gap, m_endless) ||
        !within(s, theirs.length(), gap, other.m_endless))
        return false;
    at = point;
    return true;
}

bool ZxGeLinearEnt3d::intersectWith(const ZxGePlanarEnt& plane, ZxGePoint3d& at, const ZxGeTol& tol) const {
    ZxGeVector3d normal;
    double distance;
    plane.getCoefficients(normal.x, normal.y, normal.z, distance);
    const ZxGeVector3d along = m_end - m_start;
    const double rise = normal.dotProduct(along);
    if (!(std::abs(rise) > tol.equalVector * normal.length() * along.length()))
        return false;
    const double t = -(normal.dotProduct(m_start - ZxGePoint3d()) + distance) / rise;
    if (!within(t, along.length(), allowedGap(m_start, m_end, tol), m_endless))
        return false;
    at = evaluate(t);
    return true;
}

ZxGeBoundBlock3d ZxGeLinearEnt3d::boundBlock(const ZxGeInterval& interval) const {
    const ZxGePoint3d a = evaluate(interval.lowerBound()), b = evaluate(interval.upperBound());
    return {{std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)},
            {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)}};
}

void ZxGeLinearEnt3d::getSamplePoints(double from, double to, double, ZxArray<ZxGePoint3d>& points,
                                      ZxArray<double>& params, bool) const {
    points.clear();
    params.clear();
    for (double param : {from, to}) {
        params.append(param);
        points.append(param == 1 ? m_end : evaluate(param));
    }
}

ZxGeLinearEnt3d& ZxGeLinearEnt3d::transformBy(const ZxGeMatrix3d& matrix) {
    m_start.transformBy(matrix);
    m_end.transformBy(matrix);
    return *this;
}
