#pragma once

#include "host/ZxArray.h"
#include "host/ZxGeBoundBlock3d.h"
#include "host/ZxGeEntity3d.h"
#include "host/ZxGeInterval.h"

/// Space curve that the capture samples; made on the stack, sampled and dropped.
class ZxGeCurve3d : public ZxGeEntity3d {
public:
    /// Start and end parameter, in this order also when the end is lower.
    virtual void getInterval(ZxGeInterval& interval) const = 0;
    /// True axis-aligned bounds of that piece.
    virtual ZxGeBoundBlock3d boundBlock(const ZxGeInterval& interval) const = 0;
    /// Replaces both lists, by the rule of ZxGeCurve2d. The last argument has no effect.
    virtual void getSamplePoints(double from, double to, double deviation, ZxArray<ZxGePoint3d>& points,
                                 ZxArray<double>& params, bool forceResampling = false) const = 0;
    /// `count` (2 to 1500) points at even parameter steps, both ends included; a periodic curve answers different
    /// points only and leaves it to the caller to repeat the first.
    void getSamplePoints(int count, ZxArray<ZxGePoint3d>& points) const;
    virtual bool isPeriodic() const { return false; }

protected:
    ZxGeCurve3d() = default;
    ZxGeCurve3d* doCopy() const override = 0;

private:
    virtual ZxGePoint3d evaluate(double param) const = 0;
};
