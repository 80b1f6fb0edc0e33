#pragma once

#include "host/ZxGeLinearEnt3d.h"

/// Space segment by value.
class ZxGeLineSeg3d : public ZxGeLinearEnt3d {
public:
    ZxGeLineSeg3d() : ZxGeLineSeg3d(ZxGePoint3d(), ZxGePoint3d()) {}
    ZxGeLineSeg3d(const ZxGePoint3d& start, const ZxGePoint3d& end) : ZxGeLinearEnt3d(start, end, false) {}
    ZxGePoint3d startPoint() const { return m_start; }
    ZxGePoint3d endPoint() const { return m_end; }

protected:
    ZxGeLineSeg3d* doCopy() const override { return new ZxGeLineSeg3d(*this); }
};
