/*
 * Carries the two corner points of a box from a curve to its caller, stored unsorted and
 * unchecked.
 */
#pragma once

#include "host/ZxGePoint2d.h"

/// Bounds of a plane curve.
class ZxGeBoundBlock2d {
public:
    ZxGeBoundBlock2d(const ZxGePoint2d& min, const ZxGePoint2d& max) : m_min(min), m_max(max) {}
    void getMinMaxPoints(ZxGePoint2d& min, ZxGePoint2d& max) const {
        min = m_min;
        max = m_max;
    }

private:
    ZxGePoint2d m_min, m_max;
};
