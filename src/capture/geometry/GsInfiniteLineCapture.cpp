// Lines without end of host entities.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/geometry/RunningDashes.h"
#include "drawables/primitives/GsEndlessLine.h"
#include "host/ZxGeContext.h"
#include "host/ZxGeMatrix3d.h"
#include "scene/GsContainer.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsNode.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <cmath>

namespace {

using VYR::Objects::double4;

// Captures lines that run on in one direction or both. By default they are added as endless
// drawables. If the linetype decision hands them to the host's engine, the line is taken to clip
// space, cut to what the view shows and brought back to the model, then drawn as a polyline of two
// points, or as the endless line where its dashes would be too small to see. As that result fits
// one view, the container is marked for a single draw.
double4 transformed(const ZxGeMatrix3d& m, const double4& p) {
    const auto row = [&](int i) { return m(i, 0) * p.x + m(i, 1) * p.y + m(i, 2) * p.z + m(i, 3) * p.w; };
    return {row(0), row(1), row(2), row(3)};
}

// Divides by w: (4,2,0,2) becomes (2,1,0). With w next to zero the point lies at infinity, and a
// default point stands in for it.
ZxGePoint3d toPoint(const double4& p) {
    return std::abs(p.w) > 1e-50 ? ZxGePoint3d(p.x / p.w, p.y / p.w, p.z / p.w) : ZxGePoint3d();
}

/// Whether the view has pixels for the dashes of a line that runs right through it.
bool showsDashes(GsViewState& view, double scale, double length) {
    constexpr double fewestPixels = 2; // from one to the next
    const GsNode* linetype = view.traits().top().linetypeNode.value;
    const RunningDashes dashes(linetype ? linetype->objectId() : ZxDbObjectId(), scale, length);
    ZxGsDCRect window;
    view.host().getViewport(window);
    const double pixels = std::hypot(window.right - window.left, window.top - window.bottom);
    // The diagonal of the window is the longest that a line can appear, so period * pixels /
    // length is the pixels per period. With 2000 pixels and a length of 1000, a period of 2 gives
    // 4 and shows; one of 0.5 gives 1 and doesn't.
    return !dashes.isEmpty() && dashes.period() * pixels > length * fewestPixels;
}

} // namespace

bool GsGeometryCollector::xline(const ZxGePoint3d& p1, const ZxGePoint3d& p2) {
    // Two equal points give no direction. While an interactive render runs, beginPrimitive isn't
    // called either, so the open state stays untouched.
    if (!view().host().isInteractiveRenderRunning() && beginPrimitive() && !p1.isEqualTo(p2))
        addInfiniteLine(new GsXLine(p1, p2, traits().drawFlags()));
    return false;
}
bool GsGeometryCollector::ray(const ZxGePoint3d& p1, const ZxGePoint3d& p2) {
    if (!view().host().isInteractiveRenderRunning() && beginPrimitive() && !p1.isEqualTo(p2))
        addInfiniteLine(new GsRay(p1, p2, traits().drawFlags()));
    return false;
}

void GsGeometryCollector::addInfiniteLine(GsPtr<GsAbstractLine> line) {
    if (!settleLinetypeDecision()) {
        add(line);
        linetypeDecision = kUndecided;
        return;
    }
    // The host's engine can only cut what has an end: the part that the view shows now.
    GsViewTransforms& transforms = view().transforms();
    const GsViewParameters& parameters = view().parameters();
    const ZxGeMatrix3d toClip = transforms.deviceFromModel(parameters);
    const auto clipped = [&](const ZxGePoint3d& p) { return transformed(toClip, {p.x, p.y, p.z, 1}); };
    // Both ends keep their w until the line is cut. In perspective a point behind the eye has the
    // opposite sign of w, and dividing earlier would put it on the wrong side.
    double4 start = clipped(line->basePoint), end = clipped(line->throughPoint);
    const bool perspective = view().host().isPerspective();
    if (line->clipHomogeneous(start, end, perspective || parameters.frontClipOn,
                              perspective || parameters.backClipOn)) {
        const ZxGeMatrix3d& toModel = transforms.modelFromDevice();
        const ZxGePoint3d points[] = {toPoint(transformed(toModel, start)), toPoint(transformed(toModel, end))};
        CapturedPolyline visible{.count = 2, .points = points, .endToEnd = composite && plinegen};
        if (showsDashes(view(), GsLinetypeNode::scaleInForce(view()), points[0].distanceTo(points[1])))
            drawPolyline(visible);
        else
            add(line);
        // Inside a composite figure the piece stays pending until that figure is finished. Outside
        // one it is tessellated at once, with composite set just for that call.
        if (!composite) {
            composite = true;
            m_pending.tessellateWithLinetype();
            composite = false;
        }
    }
    // This also holds if nothing of the line was visible: the next view may show some of it.
    if (target()) {
        target()->markDirty();
        target()->setFlags(GsContainer::kMadeForOneDraw);
    }
    linetypeDecision = kUndecided;
}
