#pragma once

#include "host/ZxGeCurve3d.h"
#include "host/ZxGeKnotVector.h"
#include "host/ZxGeSplinePieces.h"

/// NURBS curve in space. Weights count only when there is one for each control point.
class ZxGeNurbCurve3d : public ZxGeCurve3d {
public:
    using ZxGeCurve3d::getSamplePoints;
    ZxGeNurbCurve3d(int degree, const ZxGeKnotVector& knots, const ZxArray<ZxGePoint3d>& controlPoints,
                    const ZxArray<double>& weights, bool periodic)
        : m_pieces(degree, knots, controlPoints, weights, periodic), m_periodic(periodic) {}

    void getInterval(ZxGeInterval& interval) const override {
        interval.set(m_pieces.startParam(), m_pieces.endParam());
    }
    ZxGeBoundBlock3d boundBlock(const ZxGeInterval& interval) const override;
    void getSamplePoints(double from, double to, double deviation, ZxArray<ZxGePoint3d>& points,
                         ZxArray<double>& params, bool = false) const override {
        m_pieces.sample(from, to, deviation, points, params);
    }
    bool isPeriodic() const override { return m_periodic; }
    ZxGeNurbCurve3d& transformBy(const ZxGeMatrix3d& matrix) override {
        m_pieces.transformBy(matrix);
        return *this;
    }

protected:
    ZxGeNurbCurve3d* doCopy() const override { return new ZxGeNurbCurve3d(*this); }

private:
    ZxGePoint3d evaluate(double param) const override { return m_pieces.evaluate(param); }

    ZxGeSplinePieces m_pieces;
    bool m_periodic;
};
