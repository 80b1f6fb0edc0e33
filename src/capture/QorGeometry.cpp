#include "capture/QorGeometry.h"

#include "capture/QorSubEntityTraits.h"
#include "common/GsGlobals.h"
#include "drawables/attributes/GsTransforms.h"
#include "fills/GsFillEdgeLoops.h"
#include "host/Spanlet.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <vector>

template <typename Interface>
void QorGeometry<Interface>::getModelToWorldTransform(ZxGeMatrix3d& matrix) const {
    GsViewState& view = m_collector.view();
    matrix = view.transforms().refreshedStackProduct(view.parameters());
}

template <typename Interface>
bool QorGeometry<Interface>::worldLine(const ZxGePoint3d points[2]) {
    ZxGeMatrix3d toModel;
    getWorldToModelTransform(toModel);
    const ZxGePoint3d line[] = {toModel * points[0], toModel * points[1]};
    return polylineWithNormal(2, line, nullptr, -1);
}

template <typename Interface>
bool QorGeometry<Interface>::edge(const ZxArray<ZxGeCurve2d*>& curves) {
    if (Spanlet::global()->config()->geometrySuppressed)
        return false;
    if (GsOpenFill* fill = m_collector.view().traits().openFill(); fill && fill->fill)
        fill->loops->addLoop(curves);
    return false;
}

template class QorGeometry<ZxGiWorldGeometry>;
template class QorGeometry<ZxGiViewportGeometry>;

bool WorldGeometry::symbolWithTransforms(ZxGiSymbol& symbol, uint32_t count, const int64_t* markers,
                                         const ZxGeMatrix3d* transforms, const ZxCmEntityColor* colors) {
    QorSubEntityTraitsBase& traits = m_collector.traits();
    for (uint32_t i = 0; i < count; ++i) {
        m_collector.pushModelTransform(transforms[i]);
        traits.setTrueColor(colors[i]);
        traits.setSelectionMarker(markers[i]);
        m_collector.symbol(symbol);
        m_collector.popModelTransform();
    }
    return false;
}

bool ViewportGeometry::canDraw(uint32_t count, const ZxGePoint3d* points, uint32_t least) {
    GsViewState& view = m_collector.view();
    if (Spanlet::global()->config()->geometrySuppressed || count < least || !points ||
        GsGlobals::get().pollUserBreak(view.isDrawing()))
        return false;
    m_collector.flushOpenFill();
    // What is recorded shows as soon as its layer does.
    return m_collector.target() || (view.traits().bundle().common().layerState.value & GsAttributeBundle::kShown) != 0;
}

bool ViewportGeometry::drawFigure(uint32_t count, const ZxGePoint3d* points, uint32_t least) {
    return least == 3 ? m_collector.polygon(count, points) : m_collector.polylineWithNormal(count, points, nullptr, -1);
}

bool ViewportGeometry::drawEye(uint32_t count, const ZxGePoint3d* points, uint32_t least) {
    GsViewState& view = m_collector.view();
    if (!canDraw(count, points, least) || GsGlobals::get().pollUserBreak(view.isDrawing()))
        return false;
    const ZxGeMatrix3d toModel = view.transforms().cachedMatrix(view.parameters()).inverse();
    std::vector<ZxGePoint3d> converted(points, points + count);
    for (ZxGePoint3d& point : converted)
        point.transformBy(toModel);
    return drawFigure(count, converted.data(), least);
}

bool ViewportGeometry::drawDc(uint32_t count, const ZxGePoint3d* points, uint32_t least) {
    if (!canDraw(count, points, least))
        return false;
    m_collector.pushTransform(
        GsPtr<GsViewRelatedAttribute>(new GsPushPositionTransform(GsPushPositionTransform::kDevice, {0, 0, 0})));
    drawFigure(count, points, least);
    m_collector.popModelTransform();
    return false;
}
