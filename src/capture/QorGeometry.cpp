/*
 * Draws figures that need a transform of their own around them, and passes boundary curves to an
 * open fill. Lines and polygons in world, eye and DC space all go through drawPlaced, which checks
 * the figure, pushes the attribute for its space, draws and pops again. The minimum point count
 * travels along and also selects the figure: 3 for a polygon, otherwise a polyline.
 */
#include "capture/QorGeometry.h"

#include "capture/QorSubEntityTraits.h"
#include "common/GsGlobals.h"
#include "drawables/attributes/GsTransforms.h"
#include "fills/GsFillEdgeLoops.h"
#include "host/Spanlet.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <vector>

void GsGeometryCollector::getModelToWorld(ZxGeMatrix3d& matrix) const {
    matrix = view().transforms().refreshedStackProduct(view().parameters());
}

// The caller's matrix first receives the forward transform and is then inverted in place. It is a
// copy, so later pushes don't change it.
void GsGeometryCollector::getWorldToModel(ZxGeMatrix3d& matrix) const {
    getModelToWorld(matrix);
    matrix.invert();
}

// Null points end the call before a transform is allocated. The result is false in either case,
// since drawPlaced returns nothing else.
bool GsGeometryCollector::worldLine(const ZxGePoint3d points[2]) {
    return points && drawPlaced(GsPtr<GsViewRelatedAttribute>(new GsPushModifyWorldTransform), 2, points, 2);
}

// Each call adds one loop to the open fill and draws nothing itself. Without an open fill that
// holds a host fill the curves are dropped, so setFill has to come first.
bool GsGeometryCollector::edge(const ZxArray<ZxGeCurve2d*>& curves) {
    if (Spanlet::global()->config()->geometrySuppressed)
        return false;
    if (GsOpenFill* fill = view().traits().openFill(); fill && fill->fill)
        fill->loops->addLoop(curves);
    return false;
}

bool GsGeometryCollector::symbolWithTransforms(ZxGiSymbol& symbol, uint32_t count, const int64_t* markers,
                                               const ZxGeMatrix3d* transforms, const ZxCmEntityColor* colors) {
    QorSubEntityTraitsBase& traits = this->traits();
    for (uint32_t i = 0; i < count; ++i) {
        // Without transforms an identity is pushed all the same, so that the pop at the end of
        // each round has its match.
        pushModelTransform(transforms ? transforms[i] : ZxGeMatrix3d::kIdentity);
        if (colors)
            traits.setTrueColor(colors[i]);
        if (markers)
            traits.setSelectionMarker(markers[i]);
        this->symbol(symbol);
        popModelTransform();
    }
    return false;
}

// Refuses a figure with too few points, such as a polygon of two, before the user break is polled.
bool GsGeometryCollector::canDrawFigure(uint32_t count, const ZxGePoint3d* points, uint32_t least) {
    GsViewState& view = this->view();
    if (Spanlet::global()->config()->geometrySuppressed || count < least || !points ||
        GsGlobals::get().pollUserBreak(view.isDrawing()))
        return false;
    // Comes before the layer test, so even a figure that is then found hidden ends the open fill.
    flushOpenFill();
    // What is recorded shows as soon as its layer does.
    return target() || (view.traits().bundle().common().layerState.value & GsAttributeBundle::kShown) != 0;
}

bool GsGeometryCollector::drawFigure(uint32_t count, const ZxGePoint3d* points, uint32_t least) {
    return least == 3 ? polygon(count, points) : polylineWithNormal(count, points, nullptr, -1);
}

bool GsGeometryCollector::drawPlaced(GsPtr<GsViewRelatedAttribute> place, uint32_t count, const ZxGePoint3d* points,
                                     uint32_t least) {
    if (!canDrawFigure(count, points, least))
        return false;
    // Pushed only after the check has passed, so the early return above needs no pop.
    pushTransform(std::move(place));
    drawFigure(count, points, least);
    popModelTransform();
    return false;
}

// polylineEye passes 2 and polygonEye 3; the number is both the smallest count accepted and the
// choice of figure.
bool GsGeometryCollector::drawEye(uint32_t count, const ZxGePoint3d* points, uint32_t least) {
    return drawPlaced(GsPtr<GsViewRelatedAttribute>(new GsPushModifyEyeTransform), count, points, least);
}

bool GsGeometryCollector::drawDc(uint32_t count, const ZxGePoint3d* points, uint32_t least) {
    return drawPlaced(GsPtr<GsViewRelatedAttribute>(new GsPushModifyDcTransform), count, points, least);
}
