// Circles, ellipses, arcs, splines and model transforms of host entities.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/geometry/GsCurveSampler.h"
#include "capture/geometry/GsCurveShapes.h"
#include "capture/geometry/GsSolids.h"
#include "common/GsMatrixHelpers.h"
#include "drawables/attributes/GsAttributeCache.h"
#include "drawables/attributes/GsTransforms.h"
#include "drawables/primitives/GsCircle.h"
#include "drawables/primitives/GsCircularArc.h"
#include "drawables/primitives/GsElliptical.h"
#include "host/Spanlet.h"
#include "host/ZxGeCircArc3d.h"
#include "host/ZxGeContext.h"
#include "host/ZxGeEllipArc3d.h"
#include "host/ZxGiCommonDraw.h"
#include "scene/GsContainer.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

// Turns circles, arcs, ellipses and splines into drawables, and transforms into pushes and pops. A
// curve must pass beginPrimitive or canDraw; circles, arcs and ellipses without size become
// points. Then settleLinetypeDecision chooses: if it answers true, the curve is sampled into
// points and drawn in pieces, otherwise one drawable with its exact values is added. Filled
// circles, arcs and ellipses skip that question. Once drawn, a curve leaves linetypeDecision at
// kUndecided, so that the next one is settled anew. Pushes and pops are matched by two counters,
// one for recorded transforms and one for those from an undefined matrix inwards.
bool isFinite(const ZxGeCircArc3d& arc) {
    const ZxGePoint3d centre = arc.center();
    const ZxGeVector3d normal = arc.normal();
    return std::isfinite(centre.x + centre.y + centre.z + normal.x + normal.y + normal.z + arc.radius() +
                         arc.startAng() + arc.endAng());
}

// One infinite or NaN entry makes the sum of its row infinite or NaN, so a single test covers four
// entries. Finite entries so large that their sum overflows are turned down as well.
bool isFinite(const ZxGeMatrix3d& matrix) {
    const auto isFiniteRow = [](const double(&row)[4]) { return std::isfinite(row[0] + row[1] + row[2] + row[3]); };
    return std::all_of(std::begin(matrix.entry), std::end(matrix.entry), isFiniteRow);
}

} // namespace

bool GsGeometryCollector::circle(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal) {
    if (!beginPrimitive())
        return false;
    // A radius of 1e-7 or -1e-7 ends here as a point at the centre. NaN isn't below the limit, so
    // it goes on to drawCircle, where isFinite drops it.
    if (hasNoSize(radius))
        return point(centre, normal, -1);
    return drawCircle(ZxGeCircArc3d(centre, normal, radius));
}

bool GsGeometryCollector::circleByThreePoints(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3) {
    // The points are tested before the open fill is flushed, so three points in a line leave that
    // fill open.
    if (!canDraw() || areCollinear(p1, p2, p3))
        return false;
    flushOpenFill();
    ZxGeCircArc3d circle(p1, p2, p3);
    // Whatever angles the constructor took from the three points, sampling must run over the full
    // turn, or a part of the circle would be missing.
    circle.setAngles(0, kTurn);
    return drawCircle(circle);
}

bool GsGeometryCollector::circularArc(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal,
                                      const ZxGeVector3d& start, double sweep, uint32_t arcType) {
    if (!beginPrimitive())
        return false;
    // A start vector of zero gives no direction to count the angles from, so it is treated like a
    // missing radius.
    if (hasNoSize(radius) || start.isEqualTo(ZxGeVector3d()))
        return point(centre, normal, -1);
    // Up to ten turns (about 62.83) the sweep passes unchanged. A sweep of 70 is cut to what is
    // left after eleven turns, 70 - 69.115 = 0.885.
    return drawArc(ZxGeCircArc3d(centre, normal, start, radius, 0, limitedSweep(sweep)), arcType);
}

bool GsGeometryCollector::circularArcByThreePoints(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3,
                                                   uint32_t arcType) {
    if (!beginPrimitive() || areCollinear(p1, p2, p3))
        return false;
    return drawArc(ZxGeCircArc3d(p1, p2, p3), arcType);
}

// Callers set curvePieceKind to kCurve first. The pending polyline has to be tessellated before
// the kind goes back to kOrdinary, or its pieces would no longer be known as parts of a curve.
void GsGeometryCollector::drawSampled(ZxArray<ZxGePoint3d>& points, const ZxGeVector3d& normal) {
    polylineWithNormal(uint32_t(points.length()), points.data(), &normal, -1);
    m_pending.tessellateWithLinetype();
    curvePieceKind = kOrdinary;
    linetypeDecision = kUndecided;
}

// Answers false whether the circle was drawn or dropped, so callers can't tell the two apart.
bool GsGeometryCollector::drawCircle(const ZxGeCircArc3d& circle) {
    m_pending.tessellateWithLinetype();
    if (!isFinite(circle))
        return false;
    const bool filled = traits().fillType() == kFillAlways;
    // For a filled circle settleLinetypeDecision isn't even called: it goes on as one GsCircle
    // that carries the fill.
    if (!filled && settleLinetypeDecision(circle.normal())) {
        curvePieceKind = kCurve;
        curvePolyline = true;
        ZxArray<ZxGePoint3d> points;
        // With walls the points count as final, which asks for finer chords. If half the diagonal
        // of the bounds is 10 and the deviation 0.01, that is 4 * 0.025 * 10 / 0.01 = 100 chords a
        // turn, within the limits of 60 and 6000.
        sampleCurvePoints(draw(), circle, points, hasWalls());
        drawSampled(points, circle.normal());
        return false;
    }
    if (!traits().closedLoop())
        traits().setClosedLoop(true);
    add(GsPtr<GsGeometry>(
        new GsCircle(circle.center(), circle.radius(), circle.normal(), filled, traits().drawFlags())));
    linetypeDecision = kUndecided;
    return false;
}

bool GsGeometryCollector::drawArc(const ZxGeCircArc3d& arc, uint32_t arcType) {
    m_pending.tessellateWithLinetype();
    if (!isFinite(arc))
        return false;
    // A simple arc encloses no area, so the fill of the traits counts for sectors and chords
    // alone.
    const bool filled = traits().fillType() == kFillAlways && (arcType == kArcSector || arcType == kArcChord);
    if (!filled && settleLinetypeDecision(arc.normal())) {
        curvePieceKind = kCurve;
        ZxArray<ZxGePoint3d> points;
        sampleCurvePoints(draw(), arc, points, hasWalls());
        // A sector's outline runs along the arc, to the centre and back to the start. A quarter
        // from (1,0) to (0,1) about the origin ends with (0,1), (0,0), (1,0); the same arc as a
        // chord ends with (0,1), (1,0).
        if (arcType == kArcSector && (points.isEmpty() || !points.last().isEqualTo(arc.center())))
            points.append(arc.center());
        if (arcType == kArcSector || arcType == kArcChord)
            points.append(arc.startPoint());
        drawSampled(points, arc.normal());
        return false;
    }
    add(GsPtr<GsGeometry>(new GsCircularArc(arc.center(), arc.startPoint(), arc.normal(), arcType, arc.radius(),
                                            arc.startAng(), arc.endAng(), filled, traits().drawFlags())));
    linetypeDecision = kUndecided;
    return false;
}

// Draws an arc as part of a longer line. drawArc sets linetypeDecision back to kUndecided, so the
// decision is kept aside and put back: the segments that follow go by the same one. The selection
// marker stays set.
void GsGeometryCollector::drawArcSegment(const ZxGeCircArc3d& arc, int64_t marker) {
    const auto decision = linetypeDecision;
    traits().setSelectionMarker(marker);
    drawArc(arc, kArcSimple);
    linetypeDecision = decision;
}

void GsGeometryCollector::pushTransform(GsPtr<GsViewRelatedAttribute> push) {
    // Inside an undefined transform a push is counted but not applied, so that its pop finds a
    // match. An undefined push followed by a good one counts 1, then 2, and two pops lead back to
    // 0.
    if (m_undefinedTransforms > 0) {
        ++m_undefinedTransforms;
        return;
    }
    // Without a container to record into, the push takes effect on the view at once and isn't
    // counted in m_openTransforms.
    if (!target()) {
        push->draw(view());
        return;
    }
    m_batcher.addDrawableBatched(push);
    ++m_openTransforms;
    // The entity may ask where it is, also while nothing is drawn.
    if (!m_batcher.drawImmediately) {
        // The push is worked out for this view before pushedOnto takes its result to enter it.
        push->updateForView(view());
        view().transforms().enter(push->pushedOnto(view()), view().parameters());
    }
}

// The counterpart of the recorded part of pushTransform. The condition on drawImmediately is the
// same there, so enter and leave stay paired as long as it doesn't change between push and pop.
// The caller makes sure that a recorded push is open, or the counter would fall below zero.
void GsGeometryCollector::recordPop() {
    m_batcher.addDrawableBatched(GsAttributeCache::get().popTransform);
    --m_openTransforms;
    if (!m_batcher.drawImmediately)
        view().transforms().leave();
}

bool GsGeometryCollector::pushModelTransform(const ZxGeMatrix3d& matrix) {
    if (Spanlet::global()->config()->geometrySuppressed)
        return false;
    // The open fill and the pending polyline were given under the transform in force so far, so
    // both are finished before it changes.
    flushOpenFill();
    m_pending.tessellateWithLinetype();
    // A matrix with NaN or infinity isn't recorded, but the answer is still true and the counter
    // remembers it for the pop. Once the counter stands above zero, further matrices aren't
    // tested: pushTransform just counts them.
    if (m_undefinedTransforms == 0 && !isFinite(matrix)) {
        m_undefinedTransforms = 1;
        return true;
    }
    pushTransform(GsPtr<GsViewRelatedAttribute>(new GsPushTransform(matrix)));
    return true;
}

// Builds a coordinate system at the origin with the normal as its z axis, some perpendicular as x,
// and y from z cross x, which makes it right-handed. The normal goes in with the length that it
// has, so callers pass one of length 1 to keep sizes along it.
bool GsGeometryCollector::pushModelTransformFromNormal(const ZxGeVector3d& normal) {
    const ZxGeVector3d x = normal.perpVector();
    ZxGeMatrix3d matrix;
    matrix.setCoordSystem({0, 0, 0}, x, normal.crossProduct(x).normal(), normal);
    return pushModelTransform(matrix);
}

bool GsGeometryCollector::popModelTransform() {
    if (Spanlet::global()->config()->geometrySuppressed)
        return false;
    flushOpenFill();
    m_pending.tessellateWithLinetype();
    // Undefined transforms are the innermost ones, since every push after the first of them is
    // counted here too. They must therefore be used up before a recorded push is popped.
    if (m_undefinedTransforms > 0) {
        --m_undefinedTransforms;
        return true;
    }
    // While recording, a pop beyond the pushes recorded so far adds nothing, so that it can't undo
    // a transform from outside this container. The answer is true all the same.
    if (!target())
        GsAttributeCache::get().popTransform->draw(view());
    else if (m_openTransforms > 0)
        recordPop();
    return true;
}

// The common way of the position, scale and orientation pushes; Push names the attribute to make.
// The matrix is read after pushTransform, because that may first work it out for the view. Inside
// an undefined transform the push is just counted, and its matrix is read as the constructor left
// it.
template <typename Push, typename... Arguments>
ZxGeMatrix3d GsGeometryCollector::captureViewTransform(Arguments&&... arguments) {
    if (Spanlet::global()->config()->geometrySuppressed)
        return {};
    flushOpenFill();
    m_pending.tessellateWithLinetype();
    const GsPtr<Push> push(new Push(std::forward<Arguments>(arguments)...));
    pushTransform(push);
    return copyKvMatrixToGeMatrix(push->matrix());
}

ZxGeMatrix3d GsGeometryCollector::pushPositionTransform(uint32_t behaviour, const ZxGePoint3d& position) {
    enum Flag : uint32_t { kFollowsViewport = 0x100 };
    const GsSceneModel* current = view().walk().model;
    const bool followsViewport =
        behaviour == GsPushPositionTransform::kViewport || behaviour == GsPushPositionTransform::kDevice;
    // The container is marked before the push is captured, and only for the two behaviours tied to
    // the viewport or device. Without a model in the walk its flags stay as they are.
    if (target() && followsViewport && current && current->renderType() >= 2)
        target()->setFlags(kFollowsViewport);
    return captureViewTransform<GsPushPositionTransform>(behaviour, position);
}

ZxGeMatrix3d GsGeometryCollector::pushScaleTransform(uint32_t behaviour, const ZxGeVector3d& scale) {
    return captureViewTransform<GsPushScaleTransform>(behaviour, scale);
}

ZxGeMatrix3d GsGeometryCollector::pushOrientationTransform(uint32_t behaviour, const ZxGeVector3d& vector) {
    return captureViewTransform<GsPushOrientationTransform>(behaviour, vector);
}

bool GsGeometryCollector::ellipticalArc(const ZxGePoint3d& centre, const ZxGeVector3d& normal, double majorRadius,
                                        double minorRadius, double startAngle, double endAngle, double tilt,
                                        uint32_t arcType) {
    const double tolerance = ZxGeContext::gTol.equalPoint;
    if (!beginPrimitive() || !std::isfinite(centre.x + centre.y + centre.z + normal.x + normal.y + normal.z +
                                            majorRadius + minorRadius + startAngle + endAngle + tilt))
        return false;
    // Equal angles give a point, not a whole ellipse: that needs angles a turn apart, such as 0
    // and 2 pi.
    if (!(majorRadius >= tolerance && minorRadius >= tolerance && std::abs(startAngle - endAngle) >= tolerance))
        return point(centre, ZxGeVector3d::kZAxis, -1);
    // The order of the angles doesn't matter. From -90 to 90 degrees the span is 270 to 450; from
    // 180 to 540 it is whole and becomes 0 to 360.
    const EllipseSpan span(startAngle, endAngle, tolerance);
    const auto [major, minor] = EllipseAxes(normal, std::fmod(tilt, kTurn));
    m_pending.tessellateWithLinetype();
    curvePieceKind = kOrdinary;
    const bool filled = traits().fillType() == kFillAlways && (arcType == kArcSector || arcType == kArcChord);
    if (!filled && settleLinetypeDecision(normal)) {
        curvePieceKind = kCurve;
        const ZxGeEllipArc3d arc(centre, major, minor, majorRadius, minorRadius, span.start, span.end);
        ZxArray<ZxGePoint3d> points;
        sampleCurvePoints(draw(), arc, points, hasWalls());
        // A whole ellipse already ends on its first point, so it gets neither a centre nor a
        // closing line.
        if (!points.isEmpty() && !points[0].isEqualTo(points.last())) {
            // A copy, because appending the centre may move the storage that points[0] lies in.
            const ZxGePoint3d first = points[0];
            if (arcType == kArcSector)
                points.append(centre);
            if (arcType == kArcSector || arcType == kArcChord)
                points.append(first);
        }
        // The normal comes from the axes, not from the argument: with a normal of zero the axes
        // lie in the plane of x and y, and this still gives (0,0,1).
        drawSampled(points, major.crossProduct(minor));
        return false;
    }
    // Here arcType matters no more: it had its say in whether the ellipse is filled.
    if (span.isWhole)
        add(GsPtr<GsGeometry>(
            new GsElliptical(centre, major, minor, majorRadius, minorRadius, filled, traits().drawFlags())));
    else
        add(GsPtr<GsGeometry>(new GsEllipticalArc(centre, major, minor, arcType, majorRadius, minorRadius, span.start,
                                                  span.end, filled, traits().drawFlags())));
    linetypeDecision = kUndecided;
    return false;
}

bool GsGeometryCollector::spline(uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints,
                                 const ZxArray<double>& knots, const ZxArray<double>& weights, double tolerance) {
    // The counts are tested first, so a spline with one control point or without knots leaves the
    // open fill and the pending lines alone.
    if (controlPoints.length() < 2 || knots.isEmpty() || !beginPrimitive())
        return false;
    if (settleLinetypeDecision()) {
        // The figure is ended before and after, so that the sampled pieces join neither what was
        // drawn earlier nor what comes next. The tolerance isn't used on this way; it goes to
        // GsSpline alone.
        endFigure();
        curvePolyline = false;
        curvePieceKind = kOrdinary;
        solids::sampledSpline(*this, degree, controlPoints, knots, weights);
        endFigure();
    } else {
        addShape(new GsSpline(degree, controlPoints, knots, weights, tolerance, traits().drawFlags()));
    }
    linetypeDecision = kUndecided;
    return false;
}
