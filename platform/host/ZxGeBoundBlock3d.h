/*
 * Carries the two corner points of a box in space to the caller, stored unsorted and unchecked.
 */
#pragma once

#include "host/ZxGePoint3d.h"

/// Bounds of a curve in space.
class ZxGeBoundBlock3d {
public:
    ZxGeBoundBlock3d(const ZxGePoint3d& min, const ZxGePoint3d& max) : m_min(min), m_max(max) {}
    void getMinMaxPoints(ZxGePoint3d& min, ZxGePoint3d& max) const {
        min = m_min;
        max = m_max;
    }

private:
    ZxGePoint3d m_min, m_max;
};
