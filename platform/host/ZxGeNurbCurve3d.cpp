#include "host/ZxGeNurbCurve3d.h"

ZxGeBoundBlock3d ZxGeNurbCurve3d::boundBlock(const ZxGeInterval& interval) const {
    ZxGePoint3d min, max;
    m_pieces.bounds(interval.lowerBound(), interval.upperBound(), min, max);
    return {min, max};
}
