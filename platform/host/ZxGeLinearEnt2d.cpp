#include "host/ZxGeLinearEnt2d.h"

bool ZxGeLinearEnt2d::intersectWith(const ZxGeLinearEnt2d& other, ZxGePoint2d& at, const ZxGeTol& tol) const {
    const ZxGeVector2d mine = m_end - m_start, theirs = other.m_end - other.m_start, offset = other.m_start - m_start;
    const double area = mine.x * theirs.y - mine.y * theirs.x;
    if (mine.isParallelTo(theirs, tol) || area == 0)
        return false;
    const auto within = [&](const ZxGeLinearEnt2d& line, double param, double length) {
        const double slack = tol.equalPoint / length;
        return (line.m_endlessBefore || param >= -slack) && (line.m_endlessBehind || param <= 1 + slack);
    };
    const double t = (offset.x * theirs.y - offset.y * theirs.x) / area;
    const double s = (offset.x * mine.y - offset.y * mine.x) / area;
    if (!within(*this, t, mine.length()) || !within(other, s, theirs.length()))
        return false;
    at = evaluate(t);
    return true;
}

void ZxGeLinearEnt2d::getInterval(ZxGeInterval& interval, ZxGePoint2d& start, ZxGePoint2d& end) const {
    interval.set(0, 1);
    start = m_start;
    end = m_end;
}

ZxGeBoundBlock2d ZxGeLinearEnt2d::boundBlock() const {
    return {{std::min(m_start.x, m_end.x), std::min(m_start.y, m_end.y)},
            {std::max(m_start.x, m_end.x), std::max(m_start.y, m_end.y)}};
}

void ZxGeLinearEnt2d::getSamplePoints(double from, double to, double, ZxArray<ZxGePoint2d>& points,
                                      ZxArray<double>& params) const {
    points.clear();
    params.clear();
    for (double param : {from, to}) {
        params.append(param);
        points.append(evaluate(param));
    }
}

ZxGePoint2d ZxGeLinearEnt2d::evaluate(double param) const {
    return param == 1 ? m_end : m_start + (m_end - m_start) * param;
}
std::vector<double> ZxGeLinearEnt2d::monotonePieces(const ZxGeVector2d&) const { return {0, 1}; }
