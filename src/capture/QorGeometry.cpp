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

void GsGeometryCollector::getWorldToModel(ZxGeMatrix3d& matrix) const {
    getModelToWorld(matrix);
    matrix.invert();
}

bool GsGeometryCollector::worldLine(const ZxGePoint3d points[2]) {
    if (!points)
        return false;
    ZxGeMatrix3d toModel;
    getWorldToModel(toModel);
    const ZxGePoint3d line[] = {toModel * points[0], toModel * points[1]};
    return polylineWithNormal(2, line, nullptr, -1);
}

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

bool GsGeometryCollector::canDrawFigure(uint32_t count, const ZxGePoint3d* points, uint32_t least) {
    GsViewState& view = this->view();
    if (Spanlet::global()->config()->geometrySuppressed || count < least || !points ||
        GsGlobals::get().pollUserBreak(view.isDrawing()))
        return false;
    flushOpenFill();
    // What is recorded shows as soon as its layer does.
    return target() || (view.traits().bundle().common().layerState.value & GsAttributeBundle::kShown) != 0;
}

bool GsGeometryCollector::drawFigure(uint32_t count, const ZxGePoint3d* points, uint32_t least) {
    return least == 3 ? polygon(count, points) : polylineWithNormal(count, points, nullptr, -1);
}

bool GsGeometryCollector::drawEye(uint32_t count, const ZxGePoint3d* points, uint32_t least) {
    GsViewState& view = this->view();
    if (!canDrawFigure(count, points, least) || GsGlobals::get().pollUserBreak(view.isDrawing()))
        return false;
    const ZxGeMatrix3d toModel = view.transforms().cachedMatrix(view.parameters()).inverse();
    std::vector<ZxGePoint3d> converted(points, points + count);
    for (ZxGePoint3d& point : converted)
        point.transformBy(toModel);
    return drawFigure(count, converted.data(), least);
}

bool GsGeometryCollector::drawDc(uint32_t count, const ZxGePoint3d* points, uint32_t least) {
    if (!canDrawFigure(count, points, least))
        return false;
    pushTransform(
        GsPtr<GsViewRelatedAttribute>(new GsPushPositionTransform(GsPushPositionTransform::kDevice, {0, 0, 0})));
    drawFigure(count, points, least);
    popModelTransform();
    return false;
}
