#pragma once

#include "host/ZxGeCircArc3d.h"
#include "host/ZxGeLineSeg3d.h"

class ZxDbPolyline;

/// A segment of a lightweight polyline as the host gives it, in world coordinates.
struct PlineSegment {
    /// Of no kind when the host has no widths or no segment there.
    static PlineSegment at(const ZxDbPolyline& polyline, unsigned index);

    double length() const;
    /// Between two places along the segment, with the widths there.
    PlineSegment part(double begin, double end) const;

    enum Kind { kNone, kLine, kArc } kind = kNone;
    ZxGeLineSeg3d line;
    ZxGeCircArc3d arc{ZxGePoint3d(), ZxGeVector3d::kZAxis, 1};
    double startWidth = 0, endWidth = 0;
    bool isWide = false;
};
