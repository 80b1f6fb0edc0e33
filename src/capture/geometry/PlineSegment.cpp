/*
 * Reads one segment of a host polyline into a value of its own, measures it and cuts pieces from
 * it. A failed read leaves the kind at none, which has length 0. Places for a cut are distances
 * along the segment; divided by the length they become fractions for points, angles and widths
 * alike.
 */
#include "capture/geometry/PlineSegment.h"

#include "host/ZxDbPolyline.h"
#include "host/ZxGeContext.h"

#include <cmath>

PlineSegment PlineSegment::at(const ZxDbPolyline& polyline, unsigned index) {
    PlineSegment segment;
    if (polyline.getWidthsAt(index, segment.startWidth, segment.endWidth) != Quor::ErrorStatus::eOk)
        return segment;
    const double tolerance = ZxGeContext::gTol.equalPoint;
    segment.isWide = segment.startWidth >= tolerance || segment.endWidth >= tolerance;
    if (polyline.segType(index) == ZxDbPolyline::kLine) {
        if (polyline.getLineSegAt(index, segment.line) == Quor::ErrorStatus::eOk)
            segment.kind = kLine;
    } else if (polyline.segType(index) == ZxDbPolyline::kArc) {
        if (polyline.getArcSegAt(index, segment.arc) == Quor::ErrorStatus::eOk)
            segment.kind = kArc;
    }
    return segment;
}

double PlineSegment::length() const {
    return kind == kLine  ? line.startPoint().distanceTo(line.endPoint())
           : kind == kArc ? std::abs(arc.endAng() - arc.startAng()) * arc.radius()
                          : 0;
}

PlineSegment PlineSegment::part(double begin, double end) const {
    PlineSegment piece = *this;
    // The length must be above 0. An end at or past it becomes exactly 1, so a line's last piece
    // stops on its very end point. With length 10 and widths 0 to 2, part(2.5, 5) gets widths 0.5
    // to 1.
    const double whole = length(), from = begin / whole, to = end >= whole ? 1 : end / whole;
    piece.startWidth = std::lerp(startWidth, endWidth, from);
    piece.endWidth = std::lerp(startWidth, endWidth, to);
    if (kind == kLine) {
        const ZxGePoint3d start = line.startPoint(), stop = line.endPoint();
        piece.line = ZxGeLineSeg3d(start + (stop - start) * from, to == 1 ? stop : start + (stop - start) * to);
    } else {
        piece.arc.setAngles(std::lerp(arc.startAng(), arc.endAng(), from), std::lerp(arc.startAng(), arc.endAng(), to));
    }
    return piece;
}
