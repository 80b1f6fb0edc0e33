#pragma once

#include "host/ZxGeCurve2d.h"

/// Common base of plane line, ray and segment.
class ZxGeLinearEnt2d : public ZxGeCurve2d {
public:
    /// First defining point.
    ZxGePoint2d startPoint() const { return m_start; }
    /// True only inside the extent of both, ends included; otherwise `at` is not written.
    bool intersectWith(const ZxGeLinearEnt2d& other, ZxGePoint2d& at, const ZxGeTol& tol = ZxGeContext::gTol) const;

    void getInterval(ZxGeInterval& interval, ZxGePoint2d& start, ZxGePoint2d& end) const override;
    ZxGeBoundBlock2d boundBlock() const override;
    void getSamplePoints(double from, double to, double deviation, ZxArray<ZxGePoint2d>& points,
                         ZxArray<double>& params) const override;

protected:
    ZxGeLinearEnt2d(const ZxGePoint2d& start, const ZxGePoint2d& end, bool endlessBefore, bool endlessBehind)
        : m_start(start), m_end(end), m_endlessBefore(endlessBefore), m_endlessBehind(endlessBehind) {}

private:
    ZxGePoint2d evaluate(double param) const override;
    std::vector<double> monotonePieces(const ZxGeVector2d& direction) const override;

    ZxGePoint2d m_start, m_end;
    bool m_endlessBefore, m_endlessBehind;
};
