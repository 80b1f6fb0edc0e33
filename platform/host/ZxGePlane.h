#pragma once

#include "host/ZxGePlanarEnt.h"

/// Plane by value; the XY plane at first.
class ZxGePlane : public ZxGePlanarEnt {
public:
    ZxGePlane() : ZxGePlane(0, 0, 1, 0) {}
    ZxGePlane(double a, double b, double c, double d) : ZxGePlanarEnt({a, b, c}, d) {}
    ZxGePlane(const ZxGePoint3d& point, const ZxGeVector3d& normal)
        : ZxGePlanarEnt(normal, -normal.dotProduct(point - ZxGePoint3d())) {}
    ZxGePlane(const ZxGePoint3d& point, const ZxGeVector3d& u, const ZxGeVector3d& v)
        : ZxGePlane(point, u.crossProduct(v).normal(ZxGeTol{0, 0})) {}

protected:
    ZxGePlane* doCopy() const override { return new ZxGePlane(*this); }
};
