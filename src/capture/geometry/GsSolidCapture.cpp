// Polygon sets and solids of host entities.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/geometry/GsSolids.h"
#include "scene/GsViewState.h"

bool GsGeometryCollector::polyPolygon(uint32_t count, const uint32_t* positionCounts, const ZxGePoint3d* positions,
                                      const uint32_t* pointCounts, const ZxGePoint3d* points,
                                      const ZxCmEntityColor* outlineColors, const uint32_t* outlineTypes,
                                      const ZxCmEntityColor* fillColors, const ZxCmTransparency* fillOpacities) {
    const solids::PolygonSet set{count,         positionCounts, positions,  pointCounts,  points,
                                 outlineColors, outlineTypes,   fillColors, fillOpacities};
    // An incomplete set is the one case that returns true, and it does so before a primitive is
    // begun.
    if (!set.isComplete())
        return true;
    if (!beginPrimitive())
        return false;
    // A chain of earlier lines still waiting for its linetype has to end before the set changes
    // colours and draws its fills.
    endFigure();
    solids::draw(*this, set);
    return false;
}

// The drawing of a polygon set calls this after each outlined polygon too, so that its rings don't
// wait on into the next one.
void GsGeometryCollector::endFigure() { m_pending.tessellateWithLinetype(); }

// Drops the shape silently when its bounds are empty or too far out: a centre at x = 1e31 exceeds
// the limit of 1e30.
void GsGeometryCollector::addShape(GsPtr<GsGeometry> shape) {
    if (solids::isPlaced(*shape))
        add(std::move(shape));
}

bool GsGeometryCollector::torus(const ZxGePoint3d& centre, double majorRadius, double minorRadius,
                                const ZxGeVector3d& axis) {
    // The axis is tested by itself because bounds can leave out a NaN. The test comes first, so a
    // bad axis doesn't begin a primitive.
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
    // There is no vector to test here, so the check of the bounds in addShape() has to do.
    if (beginPrimitive())
        addShape(new GsSphere(centre, radius, traits().drawFlags()));
    return false;
}
