/*
 * Turns the host's points, vectors and arrays into shapes of the render library, which
 * GsShapePrimitive then holds. Lengths that the library wants separately are taken from the
 * vectors themselves. A box can also give its corners and triangles as a point set, made once and
 * kept, and a spline may leave out a draw because of its linetype.
 */
#include "drawables/primitives/GsSolidPrimitive.h"

#include "host/ZxArray.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector3d.h"

using namespace VYR::Objects;

namespace {

double3 toDouble3(const ZxGePoint3d& p) { return {p.x, p.y, p.z}; }
double3 toDouble3(const ZxGeVector3d& v) { return {v.x, v.y, v.z}; }

// Returns a new curve that the caller has to take over; GsSpline passes it straight to its base.
// Four control points with four weights make the weights count, while an empty weight array leaves
// them out.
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

// The axis is passed on at full length, not as a unit vector; (0, 0, 5) arrives as it is, with 5
// as the height.
GsCylinder::GsCylinder(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius, uint32_t drawFlags)
    : GsShapePrimitive(new Cylinder<double>(toDouble3(base), toDouble3(axis), axis.length(), radius), drawFlags) {}

GsCone::GsCone(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius, uint32_t drawFlags)
    : GsShapePrimitive(new Cone<double>(toDouble3(base), toDouble3(axis), axis.length(), radius), drawFlags) {}

GsBox::GsBox(const ZxGePoint3d& corner, const ZxGeVector3d& edge1, const ZxGeVector3d& edge2, const ZxGeVector3d& edge3,
             uint32_t drawFlags)
    : GsShapePrimitive(new Box<double>(toDouble3(corner), toDouble3(edge1), toDouble3(edge2), toDouble3(edge3),
                                       edge1.length(), edge2.length(), edge3.length()),
                       drawFlags) {}

// The reference is to a member, so it lasts no longer than the box. Later calls return the same
// set without triangulating again.
const KV_Segment_Set& GsBox::points() const {
    if (m_points)
        return m_points;
    std::vector<double3> corners;
    std::vector<float3> normals;
    std::vector<uint32_t> triangles;
    m_shape->Triangulate(corners, normals, triangles);
    // All boxes have the same.
    static const std::vector<int32_t> list = [&] {
        std::vector<int32_t> strips;
        // Four entries for each triangle: two corners, the complement of the third, and the
        // triangle's number. A first triangle 0, 1, 2 becomes 0, 1, -3, 0.
        for (size_t i = 0; i < triangles.size(); i += 3)
            strips.insert(strips.end(), {int32_t(triangles[i]), int32_t(triangles[i + 1]), ~int32_t(triangles[i + 2]),
                                         int32_t(i / 3)});
        // The very last entry is complemented as well; with 12 triangles, number 11 ends the list
        // as -12.
        strips.back() = ~strips.back();
        return strips;
    }();
    // The arrays are handed over by casting their pointers, which works only while both libraries
    // lay out their points alike; a difference in size stops the build here.
    static_assert(sizeof(KV_Point_D) == sizeof(double3) && sizeof(KV_Point) == sizeof(float3));
    m_points = KV_Segment_Set(int(corners.size()), reinterpret_cast<const KV_Point_D*>(corners.data()));
    KV_Segment_Set_Data& set = *m_points.object();
    set.set_connectivity(int(list.size()), list.data(), false);
    set.set_vertex_normals(int(normals.size()), reinterpret_cast<const KV_Point*>(normals.data()));
    return m_points;
}

GsSphere::GsSphere(const ZxGePoint3d& centre, double radius, uint32_t drawFlags)
    : GsShapePrimitive(new Sphere<double>(toDouble3(centre), radius), drawFlags) {}

GsSpline::GsSpline(uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints, const ZxArray<double>& knots,
                   const ZxArray<double>& weights, double tolerance, uint32_t drawFlags)
    : GsShapePrimitive(makeCurve(degree, controlPoints, knots, weights, tolerance), drawFlags) {}

void GsSpline::draw(GsViewState& view) {
    if (!skipForElaborateLinetype(view))
        GsGeometry::draw(view);
}
