/*
 * Describes an elliptical arc by a centre, two axis vectors and two angles that are set in the
 * constructor. Its const methods compute their answers from these and cache nothing.
 */
#pragma once

#include "host/ZxGeCurve2d.h"

#include <numbers>

/// Plane elliptical arc: centre + majorRadius cos t majorDir + minorRadius sin t minorDir.
class ZxGeEllipArc2d : public ZxGeCurve2d {
public:
    ZxGeEllipArc2d(const ZxGePoint2d& centre, const ZxGeVector2d& majorDir, const ZxGeVector2d& minorDir,
                   double majorRadius, double minorRadius, double startAng = 0, double endAng = 2 * std::numbers::pi);
    int type() const override { return kEllipArc2d; }
    double startAng() const { return m_startAng; }
    double endAng() const { return m_endAng; }

    void getInterval(ZxGeInterval& interval, ZxGePoint2d& start, ZxGePoint2d& end) const override;
    ZxGeBoundBlock2d boundBlock() const override;
    void getSamplePoints(double from, double to, double deviation, ZxArray<ZxGePoint2d>& points,
                         ZxArray<double>& params) const override;

protected:
    ZxGeEllipArc2d* doCopy() const override { return new ZxGeEllipArc2d(*this); }

private:
    // The circle holds one of these arcs and calls the two private overrides below.
    friend class ZxGeCircArc2d;
    ZxGePoint2d evaluate(double param) const override;
    std::vector<double> monotonePieces(const ZxGeVector2d& direction) const override;

    ZxGePoint2d m_centre;
    // Each direction already multiplied by its radius, so no separate radii are kept.
    ZxGeVector2d m_major, m_minor;
    // Radians in the cosine and sine formula, not the polar angle of the point: radii 4 and 2 put
    // pi/4 at about (2.83, 1.41).
    double m_startAng, m_endAng;
};
