#include "drawables/primitives/GsSolidPrimitive.h"

#include "host/ZxArray.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector3d.h"

using namespace VYR::Objects;

namespace {

double3 toDouble3(const ZxGePoint3d& p) { return {p.x, p.y, p.z}; }
double3 toDouble3(const ZxGeVector3d& v) { return {v.x, v.y, v.z}; }

NurbsCurve<double>* makeCurve(uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints, const ZxArray<double>& knots,
                              const ZxArray<double>& weights, double tolerance) {
    std::vector<double3> points;
    for (int i = 0; i < controlPoints.length(); ++i)
        points.push_back(toDouble3(controlPoints[i]));
    return new NurbsCurve<double>(int(degree), int(points.size()), points.data(), knots.length(), knots.data(),
                                  weights.length() == controlPoints.length(), weights.data(), tolerance);
}

} // namespace

GsTorus::GsTorus(const ZxGePoint3d& centre, double majorRadius, double minorRadius, const ZxGeVector3d& normal,
                 uint32_t drawFlags)
    : GsShapePrimitive(new Torus<double>(toDouble3(centre), majorRadius, minorRadius, toDouble3(normal)), drawFlags) {}

GsCylinder::GsCylinder(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius, uint32_t drawFlags)
    : GsShapePrimitive(new Cylinder<double>(toDouble3(base), toDouble3(axis), axis.length(), radius), drawFlags) {}

GsCone::GsCone(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius, uint32_t drawFlags)
    : GsShapePrimitive(new Cone<double>(toDouble3(base), toDouble3(axis), axis.length(), radius), drawFlags) {}

GsBox::GsBox(const ZxGePoint3d& corner, const ZxGeVector3d& edge1, const ZxGeVector3d& edge2, const ZxGeVector3d& edge3,
             uint32_t drawFlags)
    : GsShapePrimitive(new Box<double>(toDouble3(corner), toDouble3(edge1), toDouble3(edge2), toDouble3(edge3),
                                       edge1.length(), edge2.length(), edge3.length()),
                       drawFlags) {}

GsSphere::GsSphere(const ZxGePoint3d& centre, double radius, uint32_t drawFlags)
    : GsShapePrimitive(new Sphere<double>(toDouble3(centre), radius), drawFlags) {}

GsSpline::GsSpline(uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints, const ZxArray<double>& knots,
                   const ZxArray<double>& weights, double tolerance, uint32_t drawFlags)
    : GsShapePrimitive(makeCurve(degree, controlPoints, knots, weights, tolerance), drawFlags) {}

void GsSpline::draw(GsViewState& view) {
    if (!skipForElaborateLinetype(view))
        GsGeometry::draw(view);
}
