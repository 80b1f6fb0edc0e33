#include "capture/geometry/PlineSegment.h"

#include "host/ZxDbPolyline.h"
#include "host/ZxGeContext.h"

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
