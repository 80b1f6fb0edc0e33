#pragma once

#include "host/ZxGeCurve3d.h"

#include <numbers>

/// Circle or arc in space by value: centre + radius (cos t r + sin t (n x r)), n the normal, r the reference vector.
class ZxGeCircArc3d : public ZxGeCurve3d {
public:
    using ZxGeCurve3d::getSamplePoints;
    ZxGeCircArc3d() : ZxGeCircArc3d(ZxGePoint3d(), ZxGeVector3d::kZAxis, 0) {}
    ZxGeCircArc3d(const ZxGePoint3d& centre, const ZxGeVector3d& normal, double radius)
        : ZxGeCircArc3d(centre, normal, normal.perpVector(), radius, 0, 2 * std::numbers::pi) {}
    /// Angles are kept as given: a negative sweep runs clockwise, a long one several times round.
    ZxGeCircArc3d(const ZxGePoint3d& centre, const ZxGeVector3d& normal, const ZxGeVector3d& refVec, double radius,
                  double startAng, double endAng);
    /// From the first through the second to the third point, counter-clockwise about its normal. Radius 0 at the first
    /// point when they lie on one line.
    ZxGeCircArc3d(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3);

    ZxGePoint3d center() const { return m_centre; }
    ZxGeVector3d normal() const { return m_normal; }
    double radius() const { return m_radius; }
    double startAng() const { return m_startAng; }
    double endAng() const { return m_endAng; }
    ZxGePoint3d startPoint() const { return evaluate(m_startAng); }
    ZxGePoint3d endPoint() const;
    void setAngles(double startAng, double endAng) {
        m_startAng = startAng;
        m_endAng = endAng;
    }

    void getInterval(ZxGeInterval& interval) const override { interval.set(m_startAng, m_endAng); }
    ZxGeBoundBlock3d boundBlock(const ZxGeInterval& interval) const override;
    void getSamplePoints(double from, double to, double deviation, ZxArray<ZxGePoint3d>& points,
                         ZxArray<double>& params, bool forceResampling = false) const override;
    /// When the sweep is one whole turn.
    bool isPeriodic() const override;
    /// A mirrored arc keeps its points in order.
    ZxGeCircArc3d& transformBy(const ZxGeMatrix3d& matrix) override;

protected:
    ZxGeCircArc3d* doCopy() const override { return new ZxGeCircArc3d(*this); }

private:
    ZxGePoint3d evaluate(double param) const override;

    ZxGePoint3d m_centre;
    ZxGeVector3d m_normal, m_reference;
    double m_radius = 0, m_startAng = 0, m_endAng = 0;
};
