#pragma once

#include "host/ZxGeLinearEnt2d.h"

/// Plane ray: it has no end point.
class ZxGeRay2d : public ZxGeLinearEnt2d {
public:
    ZxGeRay2d(const ZxGePoint2d& from, const ZxGePoint2d& through) : ZxGeLinearEnt2d(from, through, false, true) {}
    int type() const override { return kOther; }
    bool hasEndPoint(ZxGePoint2d&) const override { return false; }

protected:
    ZxGeRay2d* doCopy() const override { return new ZxGeRay2d(*this); }
};
