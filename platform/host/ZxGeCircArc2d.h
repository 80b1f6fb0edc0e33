#pragma once

#include "host/ZxGeCurve2d.h"

#include <numbers>

/// Plane circular arc. Angles run from the x axis and are kept as given; an end below the start runs clockwise.
class ZxGeCircArc2d : public ZxGeCurve2d {
public:
    ZxGeCircArc2d(const ZxGePoint2d& centre, double radius, double startAng = 0, double endAng = 2 * std::numbers::pi)
        : m_centre(centre), m_radius(radius), m_startAng(startAng), m_endAng(endAng) {}
    int type() const override { return kCircArc2d; }
    double startAng() const { return m_startAng; }
    double endAng() const { return m_endAng; }

    void getInterval(ZxGeInterval& interval, ZxGePoint2d& start, ZxGePoint2d& end) const override;
    ZxGeBoundBlock2d boundBlock() const override;
    void getSamplePoints(double from, double to, double deviation, ZxArray<ZxGePoint2d>& points,
                         ZxArray<double>& params) const override;

protected:
    ZxGeCircArc2d* doCopy() const override { return new ZxGeCircArc2d(*this); }

private:
    ZxGePoint2d evaluate(double param) const override;
    std::vector<double> monotonePieces(const ZxGeVector2d& direction) const override;

    ZxGePoint2d m_centre;
    double m_radius, m_startAng, m_endAng;
};
