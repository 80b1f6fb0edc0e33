#pragma once

#include "host/ZxGeEntity3d.h"

/// Plane as its equation a x + b y + c z + d = 0.
class ZxGePlanarEnt : public ZxGeEntity3d {
public:
    bool isKindOf(int kind) const override { return kind == kPlanarEnt; }
    /// Exactly the numbers of the constructor, sign kept.
    void getCoefficients(double& a, double& b, double& c, double& d) const {
        a = m_normal.x;
        b = m_normal.y;
        c = m_normal.z;
        d = m_distance;
    }
    ZxGePlanarEnt& transformBy(const ZxGeMatrix3d& matrix) override;

protected:
    ZxGePlanarEnt(const ZxGeVector3d& normal, double distance) : m_normal(normal), m_distance(distance) {}
    ZxGePlanarEnt* doCopy() const override = 0;

private:
    ZxGeVector3d m_normal;
    double m_distance;
};
