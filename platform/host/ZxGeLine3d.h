#pragma once

#include "host/ZxGeLinearEnt3d.h"

/// Space line without ends.
class ZxGeLine3d : public ZxGeLinearEnt3d {
public:
    ZxGeLine3d(const ZxGePoint3d& point, const ZxGeVector3d& direction)
        : ZxGeLinearEnt3d(point, point + direction, true) {}

protected:
    ZxGeLine3d* doCopy() const override { return new ZxGeLine3d(*this); }
};
