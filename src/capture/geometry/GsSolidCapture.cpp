// Polygon sets, solids, splines and symbols of host entities, recorded as the faces and lines that they consist of.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/geometry/GsCurveSampler.h"
#include "host/ZxCmTransparency.h"
#include "host/ZxGeKnotVector.h"
#include "host/ZxGeNurbCurve3d.h"
#include "host/ZxGiSymbol.h"
#include "host/ZxGiVertexData.h"
#include "render/geometry/ASolid.h"

namespace {

using VYR::Objects::double3;

double3 toDouble3(const ZxGePoint3d& p) { return {p.x, p.y, p.z}; }
double3 toDouble3(const ZxGeVector3d& v) { return {v.x, v.y, v.z}; }

void drawSolid(GsGeometryCollector& collector, const VYR::Objects::ASolid<double>& solid) {
    std::vector<double3> positions;
    std::vector<VYR::Objects::float3> directions;
    std::vector<uint32_t> indices;
    solid.Triangulate(positions, directions, indices);
    std::vector<ZxGePoint3d> points;
    std::vector<ZxGeVector3d> normals;
    std::vector<int32_t> faces;
    for (const double3& p : positions)
        points.push_back({p.x, p.y, p.z});
    for (const auto& n : directions)
        normals.push_back({n.x, n.y, n.z});
    for (size_t i = 0; i + 2 < indices.size(); i += 3)
        faces.insert(faces.end(), {3, int32_t(indices[i]), int32_t(indices[i + 1]), int32_t(indices[i + 2])});
    if (faces.empty())
        return;
    ZxGiVertexData data;
    if (normals.size() == points.size())
        data.setNormals(normals.data());
    collector.shell(uint32_t(points.size()), points.data(), uint32_t(faces.size()), faces.data(), nullptr, nullptr,
                    &data, false);
}

constexpr uint32_t kNoOutline = 31;
constexpr double kLeastOpacity = 1 / 256.0;

} // namespace

bool GsGeometryCollector::polyPolygon(uint32_t count, const uint32_t* positionCounts, const ZxGePoint3d* positions,
                                      const uint32_t* pointCounts, const ZxGePoint3d* points,
                                      const ZxCmEntityColor* outlineColors, const uint32_t* outlineTypes,
                                      const ZxCmEntityColor* fillColors, const ZxCmTransparency* fillOpacities) {
    if (count == 0 || !positionCounts || !positions || !pointCounts || !points)
        return true;
    if (!beginPrimitive())
        return false;
    m_pending.tessellateWithLinetype();
    const ZxCmTransparency transparencyBefore = traits().transparency();
    for (uint32_t i = 0; i < count; points += pointCounts[i], positions += positionCounts[i], ++i) {
        const uint32_t corners = pointCounts[i];
        std::vector<ZxGePoint3d> all;
        std::vector<int32_t> faces;
        for (uint32_t copy = 0; copy < positionCounts[i]; ++copy) {
            faces.push_back(int32_t(corners));
            for (uint32_t k = 0; k < corners; ++k) {
                faces.push_back(int32_t(all.size()));
                all.push_back(points[k] + (positions[copy] - ZxGePoint3d()));
            }
        }
        const bool hasOpacity = fillOpacities && fillOpacities[i].isByAlpha();
        if (corners > 2 && !all.empty() &&
            (hasOpacity ? fillOpacities[i].alphaPercent() > kLeastOpacity : traits().fillType() == kFillAlways)) {
            if (fillColors)
                traits().setTrueColor(fillColors[i]);
            if (hasOpacity)
                traits().setTransparency(fillOpacities[i]);
            isFilledArea = true;
            shell(uint32_t(all.size()), all.data(), uint32_t(faces.size()), faces.data(), nullptr, nullptr, nullptr,
                  false);
            isFilledArea = false;
            if (hasOpacity)
                traits().setTransparency(transparencyBefore);
        }
        if (outlineTypes && outlineTypes[i] == kNoOutline)
            continue;
        if (outlineColors)
            traits().setTrueColor(outlineColors[i]);
        for (size_t first = 0; corners > 1 && first < all.size(); first += corners) {
            std::vector<ZxGePoint3d> ring(all.begin() + std::ptrdiff_t(first),
                                          all.begin() + std::ptrdiff_t(first + corners));
            ring.push_back(ring.front());
            polylineWithNormal(uint32_t(ring.size()), ring.data(), nullptr, -1);
        }
        m_pending.tessellateWithLinetype();
    }
    return false;
}

bool GsGeometryCollector::torus(const ZxGePoint3d& centre, double majorRadius, double minorRadius,
                                const ZxGeVector3d& axis) {
    drawSolid(*this, VYR::Objects::Torus<double>(toDouble3(centre), majorRadius, minorRadius, toDouble3(axis)));
    return false;
}
bool GsGeometryCollector::cylinder(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) {
    drawSolid(*this, VYR::Objects::Cylinder<double>(toDouble3(base), toDouble3(axis), axis.length(), radius));
    return false;
}
bool GsGeometryCollector::cone(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) {
    drawSolid(*this, VYR::Objects::Cone<double>(toDouble3(base), toDouble3(axis), axis.length(), radius));
    return false;
}
bool GsGeometryCollector::box(const ZxGePoint3d& corner, const ZxGeVector3d& e1, const ZxGeVector3d& e2,
                              const ZxGeVector3d& e3) {
    drawSolid(*this, VYR::Objects::Box<double>(toDouble3(corner), toDouble3(e1), toDouble3(e2), toDouble3(e3),
                                               e1.length(), e2.length(), e3.length()));
    return false;
}
bool GsGeometryCollector::sphere(const ZxGePoint3d& centre, double radius) {
    drawSolid(*this, VYR::Objects::Sphere<double>(toDouble3(centre), radius));
    return false;
}

bool GsGeometryCollector::spline(uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints,
                                 const ZxArray<double>& knots, const ZxArray<double>& weights, double) {
    if (controlPoints.length() < 2 || knots.isEmpty() || !beginPrimitive())
        return false;
    m_pending.tessellateWithLinetype();
    curvePolyline = false;
    curvePieceKind = kOrdinary;
    const ZxGeKnotVector knotVector(int(knots.length()), knots.data());
    const ZxGeNurbCurve3d curve(int(degree), knotVector, controlPoints, weights,
                                knots.length() == controlPoints.length() + 1);
    ZxArray<ZxGePoint3d> points;
    sampleCurvePoints(draw(), curve, points);
    polylineWithNormal(uint32_t(points.length()), points.data(), nullptr, -1);
    m_pending.tessellateWithLinetype();
    linetypeDecision = kUndecided;
    return false;
}

bool GsGeometryCollector::symbol(ZxGiSymbol& symbol) {
    if (beginPrimitive())
        symbol.draw(draw());
    return false;
}
