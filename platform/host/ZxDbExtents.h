#pragma once

#include "host/ZxGeMatrix3d.h"

/// Axis-aligned box in space, empty by default.
class ZxDbExtents {
public:
    ZxDbExtents() = default;
    ZxDbExtents(const ZxGePoint3d& a, const ZxGePoint3d& b) { set(a, b); }
    /// Two corners in any order.
    void set(const ZxGePoint3d& a, const ZxGePoint3d& b);
    const ZxGePoint3d& minPoint() const { return m_min; }
    const ZxGePoint3d& maxPoint() const { return m_max; }
    void addPoint(const ZxGePoint3d& point);
    /// The box of the eight transformed corners; an empty box stays empty.
    void transformBy(const ZxGeMatrix3d& matrix);

private:
    ZxGePoint3d m_min{1e20, 1e20, 1e20};
    ZxGePoint3d m_max{-1e20, -1e20, -1e20};
};
