/*
 * Evaluates a circle in the plane frame made of the reference vector and normal x reference,
 * scaled by the radius. Bounds come from a temporary ellipse with equal radii, samples and the
 * whole-turn test from ZxGeArc. Constructors and transformBy normalise the frame, because evaluate
 * multiplies by the radius alone.
 */
#include "host/ZxGeCircArc3d.h"

#include "host/ZxGeArc.h"
#include "host/ZxGeEllipArc3d.h"

namespace {
constexpr ZxGeTol exact{0, 0};
}

ZxGeCircArc3d::ZxGeCircArc3d(const ZxGePoint3d& centre, const ZxGeVector3d& normal, const ZxGeVector3d& refVec,
                             double radius, double startAng, double endAng)
    : m_centre(centre), m_normal(normal.normal(exact)), m_reference(refVec.normal(exact)), m_radius(radius),
      m_startAng(startAng), m_endAng(endAng) {}

ZxGeCircArc3d::ZxGeCircArc3d(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3)
    : ZxGeCircArc3d(p1, ZxGeVector3d::kZAxis, 0) {
    const ZxGeVector3d a = p2 - p1, b = p3 - p1, across = a.crossProduct(b);
    const double square = across.dotProduct(across);
    // The negated comparison also catches lengths that are not numbers, and the second test
    // catches a square that underflows to 0 and would be divided by below.
    if (!(across.length() > 1e-12 * a.length() * b.length()) || square == 0)
        return;
    // Circumcentre as an offset from p1. For (0,0,0), (2,0,0), (0,2,0): across is (0,0,4), square
    // 16, the sum (32,32,0), so the centre is (1,1,0).
    m_centre +=
        (across.crossProduct(a) * b.dotProduct(b) + b.crossProduct(across) * a.dotProduct(a)) * (1 / (2 * square));
    m_normal = across.normal(exact);
    m_radius = m_centre.distanceTo(p1);
    m_reference = (p1 - m_centre).normal(exact);
    const ZxGeVector3d end = p3 - m_centre;
    m_endAng = std::atan2(end.dotProduct(m_normal.crossProduct(m_reference)), end.dotProduct(m_reference));
    // The arc starts at angle 0 on p1, so a negative answer of atan2 gets a full turn to keep the
    // sweep counter-clockwise. In the example above -pi/2 becomes 3 pi/2.
    if (m_endAng <= 0)
        m_endAng += 2 * std::numbers::pi;
}

ZxGePoint3d ZxGeCircArc3d::endPoint() const { return isPeriodic() ? startPoint() : evaluate(m_endAng); }

ZxGeBoundBlock3d ZxGeCircArc3d::boundBlock(const ZxGeInterval& interval) const {
    return ZxGeEllipArc3d(m_centre, m_reference, m_normal.crossProduct(m_reference), m_radius, m_radius, m_startAng,
                          m_endAng)
        .boundBlock(interval);
}

void ZxGeCircArc3d::getSamplePoints(double from, double to, double deviation, ZxArray<ZxGePoint3d>& points,
                                    ZxArray<double>& params, bool) const {
    ZxGeArc::sample(from, to, m_radius, deviation, points, params, [this](double param) { return evaluate(param); });
}

bool ZxGeCircArc3d::isPeriodic() const { return ZxGeArc::isWholeTurn(m_startAng, m_endAng); }

ZxGeCircArc3d& ZxGeCircArc3d::transformBy(const ZxGeMatrix3d& matrix) {
    // The new normal is rebuilt from the two moved plane vectors, so that normal x reference still
    // points along the moved side when the matrix mirrors. The radius follows the reference's
    // length alone, so the matrix must scale evenly in the plane.
    const ZxGeVector3d reference = matrix * m_reference, side = matrix * m_normal.crossProduct(m_reference);
    m_centre.transformBy(matrix);
    m_radius *= reference.length();
    m_reference = reference.normal(exact);
    m_normal = reference.crossProduct(side).normal(exact);
    return *this;
}

ZxGePoint3d ZxGeCircArc3d::evaluate(double param) const {
    return m_centre + (m_reference * std::cos(param) + m_normal.crossProduct(m_reference) * std::sin(param)) * m_radius;
}
