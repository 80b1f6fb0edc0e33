#pragma once

#include "host/ZxGeCurve3d.h"
#include "host/ZxGePlanarEnt.h"

/// Common base of space line and segment.
class ZxGeLinearEnt3d : public ZxGeCurve3d {
public:
    using ZxGeCurve3d::getSamplePoints;
    /// True where both come together inside their extents; otherwise `at` is not written. The gap allowed grows with
    /// the coordinates, or mitres would fail far from the origin.
    bool intersectWith(const ZxGeLinearEnt3d& other, ZxGePoint3d& at, const ZxGeTol& tol = ZxGeContext::gTol) const;
    bool intersectWith(const ZxGePlanarEnt& plane, ZxGePoint3d& at, const ZxGeTol& tol = ZxGeContext::gTol) const;

    void getInterval(ZxGeInterval& interval) const override { interval.set(0, 1); }
    ZxGeBoundBlock3d boundBlock(const ZxGeInterval& interval) const override;
    void getSamplePoints(double from, double to, double deviation, ZxArray<ZxGePoint3d>& points,
                         ZxArray<double>& params, bool forceResampling = false) const override;
    ZxGeLinearEnt3d& transformBy(const ZxGeMatrix3d& matrix) override;

protected:
    ZxGeLinearEnt3d(const ZxGePoint3d& start, const ZxGePoint3d& end, bool endless)
        : m_start(start), m_end(end), m_endless(endless) {}
    ZxGeLinearEnt3d* doCopy() const override = 0;

    ZxGePoint3d m_start, m_end;

private:
    ZxGePoint3d evaluate(double param) const override { return m_start + (m_end - m_start) * param; }

    bool m_endless;
};
