/*
 * Evaluates, bounds, samples and transforms an elliptical arc in space, held as a centre and two
 * axis vectors that include their radii. Bounds and samples cover the range the caller passes,
 * which need not be the arc's own; the whole-turn test uses the stored angles.
 */
#include "host/ZxGeEllipArc3d.h"

#include "host/ZxGeArc.h"

ZxGeEllipArc3d::ZxGeEllipArc3d(const ZxGePoint3d& centre, const ZxGeVector3d& majorDir, const ZxGeVector3d& minorDir,
                               double majorRadius, double minorRadius, double startAng, double endAng)
    : m_centre(centre), m_major(majorDir.normal(ZxGeTol{0, 0}) * majorRadius),
      m_minor(minorDir.normal(ZxGeTol{0, 0}) * minorRadius), m_startAng(startAng), m_endAng(endAng) {}

ZxGeBoundBlock3d ZxGeEllipArc3d::boundBlock(const ZxGeInterval& interval) const {
    ZxGePoint3d min = evaluate(interval.lowerBound()), max = min;
    // Along one coordinate axis the curve is a cos t + b sin t, with a and b the axis components
    // of the two vectors. Its extremes lie at the ends of the monotone pieces, as in the plane.
    for (const ZxGeVector3d& axis : {ZxGeVector3d(1, 0, 0), ZxGeVector3d(0, 1, 0), ZxGeVector3d(0, 0, 1)})
        for (double param : ZxGeArc::monotonePieces(axis.dotProduct(m_major), axis.dotProduct(m_minor),
                                                    interval.lowerBound(), interval.upperBound())) {
            const ZxGePoint3d p = evaluate(param);
            min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
            max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
        }
    return {min, max};
}

void ZxGeEllipArc3d::getSamplePoints(double from, double to, double deviation, ZxArray<ZxGePoint3d>& points,
                                     ZxArray<double>& params, bool) const {
    ZxGeArc::sample(from, to, std::max(m_major.length(), m_minor.length()), deviation, points, params,
                    [this](double param) { return evaluate(param); });
}

bool ZxGeEllipArc3d::isPeriodic() const { return ZxGeArc::isWholeTurn(m_startAng, m_endAng); }

ZxGeEllipArc3d& ZxGeEllipArc3d::transformBy(const ZxGeMatrix3d& matrix) {
    m_centre.transformBy(matrix);
    // The vectors are not normalised again, since their lengths are the radii. Uneven scaling is
    // thus kept, and the two may stop being perpendicular; evaluate does not need them to be.
    m_major = matrix * m_major;
    m_minor = matrix * m_minor;
    return *this;
}

ZxGePoint3d ZxGeEllipArc3d::evaluate(double param) const {
    return m_centre + m_major * std::cos(param) + m_minor * std::sin(param);
}
