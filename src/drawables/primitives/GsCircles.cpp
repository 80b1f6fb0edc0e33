/*
 * Keeps circles, ellipses and their arcs as exact curves and cuts them into points only on
 * request. Constructors translate the host's points, vectors and arc types into a curve, and
 * bounds come straight from that curve. A transform of a circle or circular arc builds a new curve
 * and drops the points made from the old one. pointsOfCurve serves all curves alike: open ones
 * become a polyline, fillable ones a mesh of triangles with a single normal.
 */
#include "drawables/primitives/GsCircle.h"
#include "drawables/primitives/GsCircularArc.h"
#include "drawables/primitives/GsElliptical.h"

#include "common/GsMatrixHelpers.h"
#include "drawables/attributes/renderModels.h"
#include "drawables/primitives/KvPointSets.h"
#include "host/ZxGeCircArc3d.h"
#include "render/device/Image.h"
#include "render/scene/APrimitiveNode.h"
#include "scene/GsViewState.h"

#include <cmath>

using VYR::Objects::AutoPtr;
using VYR::Objects::Circle;
using VYR::Objects::CircleArc;
using VYR::Objects::double3;

namespace {

double3 toDouble3(const ZxGePoint3d& p) { return {p.x, p.y, p.z}; }
double3 toDouble3(const ZxGeVector3d& v) { return {v.x, v.y, v.z}; }
ZxGePoint3d toPoint(const double3& v) { return {v.x, v.y, v.z}; }
ZxGeVector3d toVector(const double3& v) { return {v.x, v.y, v.z}; }

/// Sector and chord; any other arc of the host is open.
int toArcType(uint32_t host) { return host == 1 || host == 2 ? int(host) : 0; }

AutoPtr<Circle<double>> newCircle(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal, bool filled) {
    AutoPtr<Circle<double>> circle(new Circle<double>(toDouble3(centre), radius, toDouble3(normal)));
    circle->Fillable(filled);
    return circle;
}

AutoPtr<CircleArc<double>> newCircularArc(const ZxGePoint3d& centre, const ZxGePoint3d& start,
                                          const ZxGeVector3d& normal, int arcType, double radius, double startAngle,
                                          double endAngle, bool filled) {
    AutoPtr<CircleArc<double>> arc(
        new CircleArc<double>(toDouble3(centre), toDouble3(start), toDouble3(normal), radius, startAngle, endAngle));
    arc->ArcType(arcType);
    arc->Fillable(filled);
    return arc;
}

} // namespace

KV_Segment_Set pointsOfCurve(const VYR::Objects::Curve<double>& curve, double pixels) {
    VYR::Objects::ListOfPoints3D<double> points;
    curve.Tessellate(points, curve.SampleCount(pixels));
    // The list is read as host points in place, without a copy, so both types must have the same
    // size and order of coordinates.
    static_assert(sizeof(double3) == sizeof(ZxGePoint3d));
    const auto* const places = reinterpret_cast<const ZxGePoint3d*>(points.data());
    if (!curve.Fillable())
        return makePolylinePointSet(uint32_t(points.size()), places);
    // A polygon of n points has n - 2 triangles of three corners: 5 points need 9 entries. The
    // lower limit of 2 keeps the unsigned subtraction from wrapping round when there are fewer
    // points.
    std::vector<uint32_t> corners((std::max(points.size(), size_t(2)) - 2) * 3);
    // Without triangles, or when the polygon can't be cut, the result is an empty set, which
    // callers must expect.
    if (corners.empty() ||
        !VYR::Objects::MeshSupplement::TriangulatePolygon(points.data(), int(points.size()), corners.data()))
        return {};
    std::vector<int32_t> strips;
    // Four entries for each triangle: two corners, the complement of the third, and the triangle's
    // number. Corners 0, 1, 2 of the first triangle give 0, 1, -3, 0.
    for (size_t i = 0; i < corners.size(); i += 3)
        strips.insert(strips.end(),
                      {int32_t(corners[i]), int32_t(corners[i + 1]), ~int32_t(corners[i + 2]), int32_t(i / 3)});
    // The very last entry is complemented too: with three triangles it changes from 2 to -3. There
    // is at least one triangle here, so back() is valid.
    strips.back() = ~strips.back();
    KV_Segment_Set disc = makePointSet(uint32_t(points.size()), places, strips);
    // Front faces are clockwise.
    const double3 &first = points[corners[0]], way = points[corners[2]] - first, other = points[corners[1]] - first;
    // The third corner's side comes first in the product, which turns the usual normal round.
    // Corners (0,0,0), (1,0,0), (0,1,0) give (0,0,-1). One triangle is enough to tell it, as the
    // whole disc is flat.
    const double3 normal = Normalize(Cross(way, other));
    const KV_Point ofAll{float(normal.x), float(normal.y), float(normal.z)};
    disc.object()->set_segment_normals(1, &ofAll);
    return disc;
}
KV_Segment_Set plainPointsOfCurve(const VYR::Objects::Curve<double>& curve) {
    return pointsOfCurve(curve, VYR::Graphics::ALineNode<double>::kPlainSize);
}

// Uneven scaling or shear would make an ellipse, which neither a circle nor a circular arc can
// hold.
bool keepsCirclesRound(const KV_Matrix& matrix) { return copyKvMatrixToGeMatrix(matrix).isUniScaledOrtho(); }

GsCircle::GsCircle(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal, bool filled,
                   uint32_t drawFlags)
    : GsGeometry(drawFlags), m_curve(newCircle(centre, radius, normal, filled)) {}

GsCircle::GsCircle(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3, bool filled)
    : m_curve(new Circle<double>(toDouble3(p1), toDouble3(p2), toDouble3(p3))) {
    m_curve->Fillable(filled);
}

void GsCircle::draw(GsViewState& view) { drawLine(view); }
// There is no array of markers for single segments, so the selection marker stands for the whole
// circle.
bool GsCircle::segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const {
    return segmentsForMarkerArray(nullptr, 0, selectionMarker, markers, indices);
}
bool GsCircle::canTransformBy(const KV_Matrix& matrix) const { return keepsCirclesRound(matrix); }
// Replaces what the caller's box held before; it doesn't extend it.
void GsCircle::computeBounds(GsBounds& bounds) const { bounds = toBounds(m_curve->ModelBox()); }

// Relies on a matrix that canTransformBy accepts, since the new radius is measured in one
// direction only.
void GsCircle::transformBy(const KV_Matrix& matrix) {
    if (changesNothing(matrix))
        return;
    const ZxGeMatrix3d host = copyKvMatrixToGeMatrix(matrix);
    const double3& normal = m_curve->Norm();
    const KV_Vector_D turned = matrix->transform_normal({normal.x, normal.y, normal.z});
    const double radius = m_curve->Radius();
    // Transforms a vector as long as the radius: radius 2 under a uniform scale of 3 gives length
    // 6. Being a vector, it isn't affected by the matrix's translation.
    const double scaled = (host * ZxGeVector3d(radius, 0, 0)).length();
    // A difference this small is rounding, and keeping the old radius stops it from adding up over
    // repeated moves. The normal is brought back to length 1, as scaling may have changed it.
    m_curve = newCircle(host * toPoint(m_curve->Centre()), std::abs(radius - scaled) < 1e-15 ? radius : scaled,
                        ZxGeVector3d(turned.x, turned.y, turned.z).normal(), m_curve->Fillable());
    // points() makes the set again from the new curve when it is next asked for.
    m_points = {};
    resetInstances();
}

GsCircularArc::GsCircularArc(const ZxGePoint3d& centre, const ZxGePoint3d& start, const ZxGeVector3d& normal,
                             uint32_t arcType, double radius, double startAngle, double endAngle, bool filled,
                             uint32_t drawFlags)
    : GsGeometry(drawFlags),
      m_curve(newCircularArc(centre, start, normal, toArcType(arcType), radius, startAngle, endAngle, filled)) {}

GsCircularArc::GsCircularArc(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3, bool filled)
    : m_curve(new CircleArc<double>(toDouble3(p1), toDouble3(p2), toDouble3(p3))) {
    m_curve->Fillable(filled);
}

void GsCircularArc::draw(GsViewState& view) { drawLine(view); }
bool GsCircularArc::segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const {
    return segmentsForMarkerArray(nullptr, 0, selectionMarker, markers, indices);
}
bool GsCircularArc::canTransformBy(const KV_Matrix& matrix) const { return keepsCirclesRound(matrix); }
void GsCircularArc::computeBounds(GsBounds& bounds) const { bounds = toBounds(m_curve->ModelBox()); }

void GsCircularArc::transformBy(const KV_Matrix& matrix) {
    if (changesNothing(matrix))
        return;
    const ZxGePoint3d centre = toPoint(m_curve->Centre());
    // The direction to the start point becomes angle zero, so only the sweep is left to pass on:
    // angles from 0.5 to 2 become 0 to 1.5. The host's arc then works out centre, normal, radius
    // and angles under the matrix together.
    ZxGeCircArc3d arc(centre, toVector(m_curve->Norm()), (toPoint(m_curve->StartPoint()) - centre).normal(),
                      m_curve->Radius(), 0, m_curve->EndAngle() - m_curve->StartAngle());
    arc.transformBy(copyKvMatrixToGeMatrix(matrix));
    // The arc type comes from the old curve and is already translated, so it must not go through
    // toArcType again. The old curve is read completely before the assignment replaces it.
    m_curve = newCircularArc(arc.center(), arc.startPoint(), arc.normal(), m_curve->ArcType(), arc.radius(),
                             arc.startAng(), arc.endAng(), m_curve->Fillable());
    m_points = {};
    resetInstances();
}

GsElliptical::GsElliptical(const ZxGePoint3d& centre, const ZxGeVector3d& majorAxis, const ZxGeVector3d& minorAxis,
                           double majorRadius, double minorRadius, bool filled, uint32_t drawFlags)
    : GsGeometry(drawFlags),
      m_curve(new VYR::Objects::Ellipse<double>(toDouble3(centre), toDouble3(majorAxis), toDouble3(minorAxis),
                                                majorRadius, minorRadius)) {
    m_curve->Fillable(filled);
}

void GsElliptical::draw(GsViewState& view) {
    // When the check answers true, this call draws nothing. Circles and circular arcs go through
    // drawLine instead.
    if (!skipForElaborateLinetype(view))
        GsGeometry::draw(view);
}
void GsElliptical::computeBounds(GsBounds& bounds) const { bounds = toBounds(m_curve->ModelBox()); }

// The host's arc type is translated on the way into the curve: 1 and 2 stay, while a 3 would
// become 0, an open arc.
GsEllipticalArc::GsEllipticalArc(const ZxGePoint3d& centre, const ZxGeVector3d& majorAxis,
                                 const ZxGeVector3d& minorAxis, uint32_t arcType, double majorRadius,
                                 double minorRadius, double startAngle, double endAngle, bool filled,
                                 uint32_t drawFlags)
    : GsGeometry(drawFlags),
      m_curve(new VYR::Objects::EllipseArc<double>(toDouble3(centre), toDouble3(majorAxis), toDouble3(minorAxis),
                                                   majorRadius, minorRadius, startAngle, endAngle,
                                                   toArcType(arcType))) {
    m_curve->Fillable(filled);
}

void GsEllipticalArc::draw(GsViewState& view) {
    if (!skipForElaborateLinetype(view))
        GsGeometry::draw(view);
}
// The box is that of the curve itself, so no points have to be made for it.
void GsEllipticalArc::computeBounds(GsBounds& bounds) const { bounds = toBounds(m_curve->ModelBox()); }
