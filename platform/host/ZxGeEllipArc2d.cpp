/*
 * Evaluates an ellipse as its centre plus two radius-scaled axis vectors weighted by cosine and
 * sine, and builds end points, bounds and samples on that formula. Monotone pieces come from
 * projecting both axes on the asked direction; the bounds reuse them for x and y.
 */
#include "host/ZxGeEllipArc2d.h"

#include "host/ZxGeArc.h"

namespace {
// Scales a direction to the radius: (3,4) with radius 10 gives (6,8). A zero direction stays zero
// instead of being divided by its length.
ZxGeVector2d axis(const ZxGeVector2d& direction, double radius) {
    const double length = direction.length();
    return length > 0 ? direction * (radius / length) : direction;
}
} // namespace

ZxGeEllipArc2d::ZxGeEllipArc2d(const ZxGePoint2d& centre, const ZxGeVector2d& majorDir, const ZxGeVector2d& minorDir,
                               double majorRadius, double minorRadius, double startAng, double endAng)
    : m_centre(centre), m_major(axis(majorDir, majorRadius)), m_minor(axis(minorDir, minorRadius)),
      m_startAng(startAng), m_endAng(endAng) {}

void ZxGeEllipArc2d::getInterval(ZxGeInterval& interval, ZxGePoint2d& start, ZxGePoint2d& end) const {
    interval.set(m_startAng, m_endAng);
    start = evaluate(m_startAng);
    // A whole turn copies the start, because sine and cosine one turn apart may differ by
    // rounding.
    end = ZxGeArc::isWholeTurn(m_startAng, m_endAng) ? start : evaluate(m_endAng);
}

ZxGeBoundBlock2d ZxGeEllipArc2d::boundBlock() const {
    ZxGePoint2d min = evaluate(m_startAng), max = min;
    // A coordinate has its extremes at the ends of its monotone pieces, so testing those
    // parameters is enough. A half circle of radius 2 about the origin, from 0 to pi, gets (-2,0)
    // and (2,2).
    for (const ZxGeVector2d& direction : {ZxGeVector2d(1, 0), ZxGeVector2d(0, 1)})
        for (double param : monotonePieces(direction)) {
            const ZxGePoint2d p = evaluate(param);
            min = {std::min(min.x, p.x), std::min(min.y, p.y)};
            max = {std::max(max.x, p.x), std::max(max.y, p.y)};
        }
    return {min, max};
}

void ZxGeEllipArc2d::getSamplePoints(double from, double to, double deviation, ZxArray<ZxGePoint2d>& points,
                                     ZxArray<double>& params) const {
    ZxGeArc::sample(from, to, std::max(m_major.length(), m_minor.length()), deviation, points, params,
                    [this](double param) { return evaluate(param); });
}

ZxGePoint2d ZxGeEllipArc2d::evaluate(double param) const {
    return m_centre + m_major * std::cos(param) + m_minor * std::sin(param);
}
std::vector<double> ZxGeEllipArc2d::monotonePieces(const ZxGeVector2d& direction) const {
    return ZxGeArc::monotonePieces(direction.dotProduct(m_major), direction.dotProduct(m_minor), m_startAng, m_endAng);
}
