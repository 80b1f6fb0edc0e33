#pragma once

#include "host/ZxGeLinearEnt2d.h"

/// Plane segment.
class ZxGeLineSeg2d : public ZxGeLinearEnt2d {
public:
    ZxGeLineSeg2d(const ZxGePoint2d& start, const ZxGePoint2d& end) : ZxGeLinearEnt2d(start, end, false, false) {}
    int type() const override { return kLineSeg2d; }

protected:
    ZxGeLineSeg2d* doCopy() const override { return new ZxGeLineSeg2d(*this); }
};
