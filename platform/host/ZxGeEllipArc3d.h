/*
 * Keeps an elliptical arc in space as a centre, two radius-scaled axes and two angles, and lets
 * ZxGeCurve3d sample it through the private evaluate.
 */
#pragma once

#include "host/ZxGeCurve3d.h"

/// Elliptical arc in space; the parameter is the angle of ZxGeEllipArc2d.
class ZxGeEllipArc3d : public ZxGeCurve3d {
public:
    using ZxGeCurve3d::getSamplePoints;
    // The directions may have any length above zero; the constructor normalises them before it
    // applies the radii.
    ZxGeEllipArc3d(const ZxGePoint3d& centre, const ZxGeVector3d& majorDir, const ZxGeVector3d& minorDir,
                   double majorRadius, double minorRadius, double startAng, double endAng);

    void getInterval(ZxGeInterval& interval) const override { interval.set(m_startAng, m_endAng); }
    ZxGeBoundBlock3d boundBlock(const ZxGeInterval& interval) const override;
    void getSamplePoints(double from, double to, double deviation, ZxArray<ZxGePoint3d>& points,
                         ZxArray<double>& params, bool forceResampling = false) const override;
    /// When the sweep is one whole turn.
    bool isPeriodic() const override;
    ZxGeEllipArc3d& transformBy(const ZxGeMatrix3d& matrix) override;

protected:
    ZxGeEllipArc3d* doCopy() const override { return new ZxGeEllipArc3d(*this); }

private:
    ZxGePoint3d evaluate(double param) const override;

    ZxGePoint3d m_centre;
    // Their lengths are the radii. transformBy may leave them at any angle to each other.
    ZxGeVector3d m_major, m_minor;
    // Unchanged by transformBy: the same parameter finds the moved point, because only the centre
    // and axes move.
    double m_startAng, m_endAng;
};
