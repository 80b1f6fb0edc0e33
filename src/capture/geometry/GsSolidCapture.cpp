// Polygon sets, solids, splines and symbols of host entities.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/geometry/GsSolids.h"
#include "common/GsDoor.h"
#include "drawables/containers/GsStdContainer.h"
#include "drawables/primitives/GsSymbol.h"
#include "host/ZxGiSymbol.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

bool GsGeometryCollector::polyPolygon(uint32_t count, const uint32_t* positionCounts, const ZxGePoint3d* positions,
                                      const uint32_t* pointCounts, const ZxGePoint3d* points,
                                      const ZxCmEntityColor* outlineColors, const uint32_t* outlineTypes,
                                      const ZxCmEntityColor* fillColors, const ZxCmTransparency* fillOpacities) {
    const solids::PolygonSet set{count,         positionCounts, positions,  pointCounts,  points,
                                 outlineColors, outlineTypes,   fillColors, fillOpacities};
    if (!set.isComplete())
        return true;
    if (!beginPrimitive())
        return false;
    endFigure();
    solids::draw(*this, set);
    return false;
}

void GsGeometryCollector::endFigure() { m_pending.tessellateWithLinetype(); }

void GsGeometryCollector::addShape(GsPtr<GsGeometry> shape) {
    if (solids::isPlaced(*shape))
        add(std::move(shape));
}

bool GsGeometryCollector::torus(const ZxGePoint3d& centre, double majorRadius, double minorRadius,
                                const ZxGeVector3d& axis) {
    if (solids::areFinite(axis) && beginPrimitive())
        addShape(new GsTorus(centre, majorRadius, minorRadius, axis, traits().drawFlags()));
    return false;
}
bool GsGeometryCollector::cylinder(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) {
    if (solids::areFinite(axis) && beginPrimitive())
        addShape(new GsCylinder(base, axis, radius, traits().drawFlags()));
    return false;
}
bool GsGeometryCollector::cone(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) {
    if (solids::areFinite(axis) && beginPrimitive())
        addShape(new GsCone(base, axis, radius, traits().drawFlags()));
    return false;
}
bool GsGeometryCollector::box(const ZxGePoint3d& corner, const ZxGeVector3d& e1, const ZxGeVector3d& e2,
                              const ZxGeVector3d& e3) {
    if (solids::areFinite(e1, e2, e3) && beginPrimitive())
        addShape(new GsBox(corner, e1, e2, e3, traits().drawFlags()));
    return false;
}
bool GsGeometryCollector::sphere(const ZxGePoint3d& centre, double radius) {
    if (beginPrimitive())
        addShape(new GsSphere(centre, radius, traits().drawFlags()));
    return false;
}

bool GsGeometryCollector::spline(uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints,
                                 const ZxArray<double>& knots, const ZxArray<double>& weights, double tolerance) {
    if (controlPoints.length() < 2 || knots.isEmpty() || !beginPrimitive())
        return false;
    if (settleLinetypeDecision()) {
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

bool GsGeometryCollector::symbol(ZxGiSymbol& symbol) {
    if (!beginPrimitive())
        return false;
    // Only a symbol that has drawn all of itself is kept.
    const GsPtr<GsStdContainer> content = GsStdContainer::acquire();
    bool isWhole;
    {
        // What it sets is for its own parts.
        const TraitsRecordScope scope(view().traits());
        const QorSubEntityTraitsBase::OwnValues values = traits().ownValues();
        GsContainer* const former = setTraitsDrawable(content.get(), false);
        traits().setOwnValues(values); // its parts begin with what holds for the symbol
        isWhole = GsDoor::callHost([&] { return symbol.draw(draw()); }, false);
        restoreTraitsDrawable(former);
        traits().setOwnValues(values);
    }
    if (isWhole && !content->isEmpty())
        add(new GsSymbol(content, traits().drawFlags()));
    return false;
}
