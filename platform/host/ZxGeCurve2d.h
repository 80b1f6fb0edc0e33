#pragma once

#include "host/ZxArray.h"
#include "host/ZxGeBoundBlock2d.h"
#include "host/ZxGeEntity2d.h"
#include "host/ZxGeInterval.h"

#include <vector>

/// Boundary piece of a fill. Parameter: the angle of arcs, the knot range of splines, 0 to 1 from the first to the
/// second point of lines. Const operations may run on several threads.
class ZxGeCurve2d : public ZxGeEntity2d {
public:
    std::unique_ptr<ZxGeCurve2d> copy() const { return std::unique_ptr<ZxGeCurve2d>(doCopy()); }
    /// The interval and the points at its ends: both the same for a full circle, the defining points of a line.
    virtual void getInterval(ZxGeInterval& interval, ZxGePoint2d& start, ZxGePoint2d& end) const = 0;
    /// True bounds of the curve piece.
    virtual ZxGeBoundBlock2d boundBlock() const = 0;
    /// Start and end exist and coincide, and the curve is longer than a point.
    bool isClosed(const ZxGeTol& tol = ZxGeContext::gTol) const;
    /// False for ends that run to infinity.
    virtual bool hasStartPoint(ZxGePoint2d& point) const;
    virtual bool hasEndPoint(ZxGePoint2d& point) const;
    /// Replaces both lists. Both ends are included exactly and no chord leaves the curve by more than the deviation;
    /// arcs get at least 8 chords a whole turn, splines a sample at every knot. At most 10,000 chords, which are also
    /// the answer to a deviation that means nothing.
    virtual void getSamplePoints(double from, double to, double deviation, ZxArray<ZxGePoint2d>& points,
                                 ZxArray<double>& params) const = 0;

protected:
    ZxGeCurve2d* doCopy() const override = 0;

private:
    friend class ZxGeHatch;
    virtual ZxGePoint2d evaluate(double param) const;
    /// Parameters from start to end that cut the curve into pieces along which the distance in `direction` only grows
    /// or only shrinks. None: the curve meets no hatch line.
    virtual std::vector<double> monotonePieces(const ZxGeVector2d& direction) const;
};
