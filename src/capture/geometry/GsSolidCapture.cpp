// Polygon sets, solids, splines and symbols of host entities.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/geometry/GsSolids.h"
#include "host/ZxGiSymbol.h"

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

bool GsGeometryCollector::torus(const ZxGePoint3d& centre, double majorRadius, double minorRadius,
                                const ZxGeVector3d& axis) {
    return solids::torus(*this, centre, majorRadius, minorRadius, axis);
}
bool GsGeometryCollector::cylinder(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) {
    return solids::cylinder(*this, base, axis, radius);
}
bool GsGeometryCollector::cone(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) {
    return solids::cone(*this, base, axis, radius);
}
bool GsGeometryCollector::box(const ZxGePoint3d& corner, const ZxGeVector3d& e1, const ZxGeVector3d& e2,
                              const ZxGeVector3d& e3) {
    return solids::box(*this, corner, e1, e2, e3);
}
bool GsGeometryCollector::sphere(const ZxGePoint3d& centre, double radius) {
    return solids::sphere(*this, centre, radius);
}

bool GsGeometryCollector::spline(uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints,
                                 const ZxArray<double>& knots, const ZxArray<double>& weights, double) {
    if (controlPoints.length() < 2 || knots.isEmpty() || !beginPrimitive())
        return false;
    endFigure();
    curvePolyline = false;
    curvePieceKind = kOrdinary;
    solids::spline(*this, degree, controlPoints, knots, weights);
    endFigure();
    linetypeDecision = kUndecided;
    return false;
}

bool GsGeometryCollector::symbol(ZxGiSymbol& symbol) {
    if (beginPrimitive())
        symbol.draw(draw());
    return false;
}
