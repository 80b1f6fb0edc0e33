// Curves and solids that entities draw for a job, and how precise they have to be.

#include "capture/geometry/GsCurveShapes.h"
#include "capture/geometry/GsSolids.h"
#include "capture/jobs/GsDrawContext.h"
#include "common/GsHostQueries.h"
#include "common/GsMatrixHelpers.h"
#include "drawables/primitives/GsCircle.h"
#include "drawables/primitives/GsCircularArc.h"
#include "drawables/primitives/GsElliptical.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbGlobals.h"
#include "host/ZxGeCircArc3d.h"
#include "host/ZxGiDrawable.h"
#include "scene/state/GsViewportSnapshot.h"

#include <algorithm>

namespace {

template <typename... Numbers>
bool areFinite(const ZxGePoint3d& p, const ZxGeVector3d& v, Numbers... numbers) {
    const double sum = p.x + p.y + p.z + v.x + v.y + v.z;
    return std::isfinite((sum + ... + numbers));
}

bool areFinitePoints(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3) {
    return std::isfinite(p1.x + p1.y + p1.z + p2.x + p2.y + p2.z + p3.x + p3.y + p3.z);
}

bool encloses(uint32_t arcType) { return arcType == kArcSector || arcType == kArcChord; }

} // namespace

void GsCommonGeometry::drawCurve(GsPtr<GsGeometry> curve) {
    if (std::abs(traits().thickness()) >= ZxGeContext::gTol.equalPoint)
        leaveToView();
    add(std::move(curve));
}

void GsCommonGeometry::drawArcSegment(const ZxGeCircArc3d& arc, int64_t marker) {
    add(new GsCircularArc(arc.center(), arc.startPoint(), arc.normal(), kArcSimple, arc.radius(), arc.startAng(),
                          arc.endAng(), false, traits().drawFlags()),
        marker);
}

bool GsCommonGeometry::isFilled() const { return traits().fillType() == kFillAlways; }

bool GsCommonGeometry::circle(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal) {
    if (!areFinite(centre, normal, radius) || isSkipped())
        return false;
    if (hasNoSize(radius))
        return point(centre);
    drawCurve(new GsCircle(centre, radius, normal, isFilled(), traits().drawFlags()));
    return false;
}

bool GsCommonGeometry::circleByThreePoints(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3) {
    if (!areFinitePoints(p1, p2, p3) || isSkipped() || areCollinear(p1, p2, p3))
        return false;
    if (p1.isEqualTo(p2) || p1.isEqualTo(p3))
        return point(p1);
    if (p2.isEqualTo(p3))
        return point(p2);
    drawCurve(new GsCircle(p1, p2, p3, isFilled()));
    return false;
}

bool GsCommonGeometry::circularArc(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal,
                                   const ZxGeVector3d& start, double sweep, uint32_t arcType) {
    if (!areFinite(centre, normal, radius, start.x, start.y, start.z, sweep) || isSkipped())
        return false;
    if (hasNoSize(radius) || start.isEqualTo(ZxGeVector3d()))
        return point(centre);
    const ZxGeCircArc3d arc(centre, normal, start, radius, 0, limitedSweep(sweep));
    drawCurve(new GsCircularArc(arc.center(), arc.startPoint(), arc.normal(), arcType, arc.radius(), arc.startAng(),
                                arc.endAng(), isFilled() && encloses(arcType), traits().drawFlags()));
    return false;
}

bool GsCommonGeometry::circularArcByThreePoints(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3,
                                                uint32_t arcType) {
    if (!areFinitePoints(p1, p2, p3) || isSkipped() || areCollinear(p1, p2, p3))
        return false;
    const ZxGeCircArc3d arc(p1, p2, p3);
    drawCurve(new GsCircularArc(arc.center(), arc.startPoint(), arc.normal(), arcType, arc.radius(), arc.startAng(),
                                arc.endAng(), isFilled() && encloses(arcType), traits().drawFlags()));
    return false;
}

bool GsCommonGeometry::ellipticalArc(const ZxGePoint3d& centre, const ZxGeVector3d& normal, double majorRadius,
                                     double minorRadius, double startAngle, double endAngle, double tilt,
                                     uint32_t arcType) {
    const double tolerance = ZxGeContext::gTol.equalPoint;
    if (!areFinite(centre, normal, majorRadius, minorRadius, startAngle, endAngle, tilt) || isSkipped())
        return false;
    if (majorRadius < tolerance || minorRadius < tolerance || std::abs(startAngle - endAngle) < tolerance)
        return point(centre);
    const EllipseSpan span(startAngle, endAngle, tolerance);
    const EllipseAxes axes(normal, std::fmod(tilt, kTurn));
    const bool filled = isFilled() && encloses(arcType);
    if (span.isWhole)
        drawCurve(
            new GsElliptical(centre, axes.major, axes.minor, majorRadius, minorRadius, filled, traits().drawFlags()));
    else
        drawCurve(new GsEllipticalArc(centre, axes.major, axes.minor, arcType, majorRadius, minorRadius, span.start,
                                      span.end, filled, traits().drawFlags()));
    return false;
}

void GsCommonGeometry::addShape(GsPtr<GsGeometry> shape) {
    if (solids::isPlaced(*shape))
        add(std::move(shape));
}

bool GsCommonGeometry::torus(const ZxGePoint3d& centre, double majorRadius, double minorRadius,
                             const ZxGeVector3d& axis) {
    if (solids::areFinite(axis) && !isSkipped())
        addShape(new GsTorus(centre, majorRadius, minorRadius, axis, traits().drawFlags()));
    return false;
}
bool GsCommonGeometry::cylinder(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) {
    if (solids::areFinite(axis) && !isSkipped())
        addShape(new GsCylinder(base, axis, radius, traits().drawFlags()));
    return false;
}
bool GsCommonGeometry::cone(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) {
    if (solids::areFinite(axis) && !isSkipped())
        addShape(new GsCone(base, axis, radius, traits().drawFlags()));
    return false;
}
bool GsCommonGeometry::box(const ZxGePoint3d& corner, const ZxGeVector3d& e1, const ZxGeVector3d& e2,
                           const ZxGeVector3d& e3) {
    if (solids::areFinite(e1, e2, e3) && !isSkipped())
        addShape(new GsBox(corner, e1, e2, e3, traits().drawFlags()));
    return false;
}
bool GsCommonGeometry::sphere(const ZxGePoint3d& centre, double radius) {
    if (!isSkipped())
        addShape(new GsSphere(centre, radius, traits().drawFlags()));
    return false;
}
bool GsCommonGeometry::spline(uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints, const ZxArray<double>& knots,
                              const ZxArray<double>& weights, double tolerance) {
    if (controlPoints.length() >= 2 && !knots.isEmpty() && !isSkipped())
        addShape(new GsSpline(degree, controlPoints, knots, weights, tolerance, traits().drawFlags()));
    return false;
}

// Precision

namespace {
constexpr uint32_t kFacets = 4;
constexpr double kSmallest = 1e-50;
} // namespace

double GsCommonGeometry::computeDeviation(uint32_t kind, const ZxGePoint3d& point) const {
    const GsViewportSnapshot& view = m_context.view;
    double pixel, factor, percentage;
    {
        const std::lock_guard lock(view.mutex);
        const ZxGeMatrix3d toField = view.projection * view.viewing * view.modelTransforms.back();
        pixel =
            view.parameters.camera.isPerspective()
                ? inverseProjectedLength(point, view.parameters.camera.sideDirection(), view.viewportDevice * toField)
                : unitsPerDeviceUnit(toField, view.viewportDevice);
        factor = kind < view.pixelSizes.size() ? view.pixelSizes[kind] : 1.0;
        percentage = view.viewportSetting;
    }
    const double size = pixel * 0.5 * factor;
    if (kind != kFacets)
        return size * (percentage > 0 ? 100 / percentage : 0.1);
    const ZxDbDatabase* database = hostGlobals().workingDatabase();
    const double resolution = database ? database->facetres() : 0.5;
    return size / (std::abs(resolution) > kSmallest ? resolution : 0.01);
}

double GsCommonGeometry::deviation(uint32_t kind, const ZxGePoint3d& point) {
    double* const known = kind < m_deviations.size() ? &m_deviations[kind] : nullptr;
    bool isPerspective = false; // there it is another one at each point
    {
        const std::lock_guard lock(m_context.view.mutex);
        isPerspective = m_context.view.parameters.camera.isPerspective();
    }
    if (known && *known >= 0 && !isPerspective)
        return *known;
    const double result = std::max(computeDeviation(kind, point), kSmallest);
    if (known)
        *known = result;
    return result;
}
