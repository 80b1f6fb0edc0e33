/*
 * Declares a plane curve that keeps its spline geometry in one piece object and asks it for range,
 * points and turning places.
 */
#pragma once

#include "host/ZxGeCurve2d.h"
#include "host/ZxGeKnotVector.h"
#include "host/ZxGeSplinePieces.h"

/// Plane B-spline, rational when there are weights. Made by hosts.
class ZxGeSplineEnt2d : public ZxGeCurve2d {
public:
    ZxGeSplineEnt2d(int degree, const ZxGeKnotVector& knots, const ZxArray<ZxGePoint2d>& controlPoints,
                    const ZxArray<double>& weights, bool periodic = false);
    int type() const override { return kSplineEnt2d; }
    // Start and end are both 0 when the constructor's input could not be cut into pieces.
    double startParam() const { return m_pieces.startParam(); }
    double endParam() const { return m_pieces.endParam(); }

    void getInterval(ZxGeInterval& interval, ZxGePoint2d& start, ZxGePoint2d& end) const override;
    ZxGeBoundBlock2d boundBlock() const override;
    void getSamplePoints(double from, double to, double deviation, ZxArray<ZxGePoint2d>& points,
                         ZxArray<double>& params) const override;

protected:
    // The pieces are held by value, so the copy gets its own points. The caller receives the bare
    // pointer from `new`.
    ZxGeSplineEnt2d* doCopy() const override { return new ZxGeSplineEnt2d(*this); }

private:
    ZxGePoint2d evaluate(double param) const override;
    std::vector<double> monotonePieces(const ZxGeVector2d& direction) const override;

    ZxGeSplinePieces m_pieces;
};
