// Lines without end and ellipses of host entities.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/geometry/GsCurveSampler.h"
#include "capture/geometry/GsCurveShapes.h"
#include "drawables/primitives/GsElliptical.h"
#include "drawables/primitives/GsEndlessLine.h"
#include "host/ZxGeContext.h"
#include "host/ZxGeEllipArc3d.h"
#include "host/ZxGeMatrix3d.h"
#include "scene/GsViewState.h"

#include <cmath>

bool GsGeometryCollector::xline(const ZxGePoint3d& p1, const ZxGePoint3d& p2) {
    if (!view().host().isInteractiveRenderRunning() && beginPrimitive() && !p1.isEqualTo(p2))
        add(GsPtr<GsGeometry>(new GsXLine(p1, p2, traits().drawFlags())));
    return false;
}
bool GsGeometryCollector::ray(const ZxGePoint3d& p1, const ZxGePoint3d& p2) {
    if (!view().host().isInteractiveRenderRunning() && beginPrimitive() && !p1.isEqualTo(p2))
        add(GsPtr<GsGeometry>(new GsRay(p1, p2, traits().drawFlags())));
    return false;
}

bool GsGeometryCollector::ellipticalArc(const ZxGePoint3d& centre, const ZxGeVector3d& normal, double majorRadius,
                                        double minorRadius, double startAngle, double endAngle, double tilt,
                                        uint32_t arcType) {
    const double tolerance = ZxGeContext::gTol.equalPoint;
    if (!beginPrimitive() || !std::isfinite(centre.x + centre.y + centre.z + normal.x + normal.y + normal.z +
                                            majorRadius + minorRadius + startAngle + endAngle + tilt))
        return false;
    if (!(majorRadius >= tolerance && minorRadius >= tolerance && std::abs(startAngle - endAngle) >= tolerance &&
          startAngle >= 0 && endAngle >= 0 && tilt >= 0))
        return point(centre, ZxGeVector3d::kZAxis, -1);
    const double start = std::fmod(startAngle, kTurn);
    double end = std::fmod(endAngle, kTurn);
    if (end < tolerance)
        end = kTurn;
    const auto [major, minor] = EllipseAxes(normal, std::fmod(tilt, kTurn));
    m_pending.tessellateWithLinetype();
    curvePieceKind = kOrdinary;
    const bool filled = traits().fillType() == kFillAlways && (arcType == kArcSector || arcType == kArcChord);
    if (!filled && settleLinetypeDecision()) {
        curvePieceKind = kCurve;
        const ZxGeEllipArc3d arc(centre, major, minor, majorRadius, minorRadius, start, end);
        ZxArray<ZxGePoint3d> points;
        sampleCurvePoints(draw(), arc, points);
        if (!points.isEmpty() && !points[0].isEqualTo(points.last())) {
            const ZxGePoint3d first = points[0];
            if (arcType == kArcSector)
                points.append(centre);
            if (arcType == kArcSector || arcType == kArcChord)
                points.append(first);
        }
        drawSampled(points, major.crossProduct(minor));
        return false;
    }
    if (start < tolerance && kTurn - end < tolerance)
        add(GsPtr<GsGeometry>(
            new GsElliptical(centre, major, minor, majorRadius, minorRadius, filled, traits().drawFlags())));
    else
        add(GsPtr<GsGeometry>(new GsEllipticalArc(centre, major, minor, arcType, majorRadius, minorRadius, start, end,
                                                  filled, traits().drawFlags())));
    linetypeDecision = kUndecided;
    return false;
}
