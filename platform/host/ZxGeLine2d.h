#pragma once

#include "host/ZxGeLinearEnt2d.h"

/// Plane line without ends.
class ZxGeLine2d : public ZxGeLinearEnt2d {
public:
    ZxGeLine2d(const ZxGePoint2d& a, const ZxGePoint2d& b) : ZxGeLinearEnt2d(a, b, true, true) {}
    int type() const override { return kLine2d; }
    bool hasStartPoint(ZxGePoint2d&) const override { return false; }
    bool hasEndPoint(ZxGePoint2d&) const override { return false; }

protected:
    ZxGeLine2d* doCopy() const override { return new ZxGeLine2d(*this); }
};
