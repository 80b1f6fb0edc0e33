/*
 * Wraps an elliptical arc with equal radii along the x and y axes and forwards interval, bounds,
 * sampling, evaluation and monotone pieces to it, so circles and ellipses share one set of
 * formulas. Only the type code and the copy are its own.
 */
#pragma once

#include "host/ZxGeEllipArc2d.h"

/// Plane circular arc. Angles run from the x axis and are kept as given; an end below the start runs clockwise.
class ZxGeCircArc2d : public ZxGeCurve2d {
public:
    ZxGeCircArc2d(const ZxGePoint2d& centre, double radius, double startAng = 0, double endAng = 2 * std::numbers::pi)
        : m_arc(centre, {1, 0}, {0, 1}, radius, radius, startAng, endAng) {}
    int type() const override { return kCircArc2d; }
    double startAng() const { return m_arc.startAng(); }
    double endAng() const { return m_arc.endAng(); }

    void getInterval(ZxGeInterval& interval, ZxGePoint2d& start, ZxGePoint2d& end) const override {
        m_arc.getInterval(interval, start, end);
    }
    ZxGeBoundBlock2d boundBlock() const override { return m_arc.boundBlock(); }
    void getSamplePoints(double from, double to, double deviation, ZxArray<ZxGePoint2d>& points,
                         ZxArray<double>& params) const override {
        m_arc.getSamplePoints(from, to, deviation, points, params);
    }

protected:
    ZxGeCircArc2d* doCopy() const override { return new ZxGeCircArc2d(*this); }

private:
    // The ellipse's evaluate and monotonePieces are private; these calls compile because
    // ZxGeEllipArc2d names this class a friend.
    ZxGePoint2d evaluate(double param) const override { return m_arc.evaluate(param); }
    std::vector<double> monotonePieces(const ZxGeVector2d& direction) const override {
        return m_arc.monotonePieces(direction);
    }

    ZxGeEllipArc2d m_arc; ///< with equal axes
};
