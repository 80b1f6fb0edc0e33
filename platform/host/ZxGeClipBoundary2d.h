#pragma once

#include "host/ZxArray.h"
#include "host/ZxGeClipCondition.h"
#include "host/ZxGePoint2d.h"

/// Rectangular clipper of the metafile painters.
class ZxGeClipBoundary2d {
public:
    /// Corners in any order.
    ZxGeClipBoundary2d(const ZxGePoint2d& cornerA, const ZxGePoint2d& cornerB);
    /// The part inside, edges included, in input order.
    ZxGeClipCondition clipPolyline(const ZxArray<ZxGePoint2d>& in, ZxArray<ZxGePoint2d>& out) const;
    /// The polygon inside, the first point not repeated.
    ZxGeClipCondition clipPolygon(const ZxArray<ZxGePoint2d>& in, ZxArray<ZxGePoint2d>& out) const;

private:
    ZxGePoint2d m_min, m_max;
};
