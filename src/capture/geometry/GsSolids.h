#pragma once

#include "capture/geometry/GsCurveSampler.h"
#include "host/ZxCmEntityColor.h"
#include "host/ZxCmTransparency.h"
#include "host/ZxGeKnotVector.h"
#include "host/ZxGeNurbCurve3d.h"
#include "host/ZxGeVector3d.h"
#include "host/ZxGiDrawableTraits.h"
#include "host/ZxGiVertexData.h"
#include "render/geometry/ASolid.h"

#include <vector>

/// Polygon sets, solids and splines of host entities as the faces and lines that they consist of. Both collectors draw
/// them with this.
namespace solids {

inline VYR::Objects::double3 toDouble3(const ZxGePoint3d& p) { return {p.x, p.y, p.z}; }
inline VYR::Objects::double3 toDouble3(const ZxGeVector3d& v) { return {v.x, v.y, v.z}; }

template <typename Collector>
bool draw(Collector& collector, const VYR::Objects::ASolid<double>& solid) {
    std::vector<VYR::Objects::double3> positions;
    std::vector<VYR::Objects::float3> directions;
    std::vector<uint32_t> indices;
    solid.Triangulate(positions, directions, indices);
    std::vector<ZxGePoint3d> points;
    std::vector<ZxGeVector3d> normals;
    std::vector<int32_t> faces;
    for (const auto& p : positions)
        points.push_back({p.x, p.y, p.z});
    for (const auto& n : directions)
        normals.push_back({n.x, n.y, n.z});
    for (size_t i = 0; i + 2 < indices.size(); i += 3)
        faces.insert(faces.end(), {3, int32_t(indices[i]), int32_t(indices[i + 1]), int32_t(indices[i + 2])});
    if (faces.empty())
        return false;
    ZxGiVertexData data;
    if (normals.size() == points.size())
        data.setNormals(normals.data());
    collector.shell(uint32_t(points.size()), points.data(), uint32_t(faces.size()), faces.data(), nullptr, nullptr,
                    &data, false);
    return false;
}

template <typename Collector>
bool torus(Collector& collector, const ZxGePoint3d& centre, double major, double minor, const ZxGeVector3d& axis) {
    return draw(collector, VYR::Objects::Torus<double>(toDouble3(centre), major, minor, toDouble3(axis)));
}
template <typename Collector>
bool cylinder(Collector& collector, const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) {
    return draw(collector, VYR::Objects::Cylinder<double>(toDouble3(base), toDouble3(axis), axis.length(), radius));
}
template <typename Collector>
bool cone(Collector& collector, const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) {
    return draw(collector, VYR::Objects::Cone<double>(toDouble3(base), toDouble3(axis), axis.length(), radius));
}
template <typename Collector>
bool box(Collector& collector, const ZxGePoint3d& corner, const ZxGeVector3d& e1, const ZxGeVector3d& e2,
         const ZxGeVector3d& e3) {
    return draw(collector, VYR::Objects::Box<double>(toDouble3(corner), toDouble3(e1), toDouble3(e2), toDouble3(e3),
                                                     e1.length(), e2.length(), e3.length()));
}
template <typename Collector>
bool sphere(Collector& collector, const ZxGePoint3d& centre, double radius) {
    return draw(collector, VYR::Objects::Sphere<double>(toDouble3(centre), radius));
}

template <typename Collector>
void spline(Collector& collector, uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints,
            const ZxArray<double>& knots, const ZxArray<double>& weights) {
    const ZxGeKnotVector knotVector(int(knots.length()), knots.data());
    const ZxGeNurbCurve3d curve(int(degree), knotVector, controlPoints, weights,
                                knots.length() == controlPoints.length() + 1);
    ZxArray<ZxGePoint3d> points;
    sampleCurvePoints(collector.draw(), curve, points);
    collector.polylineWithNormal(uint32_t(points.length()), points.data(), nullptr, -1);
}

/// A set of polygons, each drawn at one or more positions, with a filled inside and an outline of their own.
struct PolygonSet {
    uint32_t count;
    const uint32_t* positionCounts;
    const ZxGePoint3d* positions;
    const uint32_t* pointCounts;
    const ZxGePoint3d* points;
    // May be null.
    const ZxCmEntityColor* outlineColors;
    const uint32_t* outlineTypes;
    const ZxCmEntityColor* fillColors;
    const ZxCmTransparency* fillOpacities;

    bool isComplete() const { return count > 0 && positionCounts && positions && pointCounts && points; }
};

template <typename Collector>
void draw(Collector& collector, PolygonSet set) {
    constexpr uint32_t kNoOutline = 31;
    constexpr double kLeastOpacity = 1 / 256.0;
    ZxGiDrawableTraits& traits = collector.traits();
    const ZxCmTransparency transparencyBefore = traits.transparency();
    for (uint32_t i = 0; i < set.count; set.points += set.pointCounts[i], set.positions += set.positionCounts[i], ++i) {
        const uint32_t corners = set.pointCounts[i];
        std::vector<ZxGePoint3d> all;
        std::vector<int32_t> faces;
        for (uint32_t copy = 0; copy < set.positionCounts[i]; ++copy) {
            faces.push_back(int32_t(corners));
            for (uint32_t k = 0; k < corners; ++k) {
                faces.push_back(int32_t(all.size()));
                all.push_back(set.points[k] + (set.positions[copy] - ZxGePoint3d()));
            }
        }
        const bool hasOpacity = set.fillOpacities && set.fillOpacities[i].isByAlpha();
        if (corners > 2 && !all.empty() &&
            (hasOpacity ? set.fillOpacities[i].alphaPercent() > kLeastOpacity : traits.fillType() == kFillAlways)) {
            if (set.fillColors)
                traits.setTrueColor(set.fillColors[i]);
            if (hasOpacity)
                traits.setTransparency(set.fillOpacities[i]);
            collector.isFilledArea = true;
            collector.shell(uint32_t(all.size()), all.data(), uint32_t(faces.size()), faces.data(), nullptr, nullptr,
                            nullptr, false);
            collector.isFilledArea = false;
            if (hasOpacity)
                traits.setTransparency(transparencyBefore);
        }
        if (set.outlineTypes && set.outlineTypes[i] == kNoOutline)
            continue;
        if (set.outlineColors)
            traits.setTrueColor(set.outlineColors[i]);
        if (set.outlineTypes)
            traits.setLinePattern(set.outlineTypes[i]);
        for (size_t first = 0; corners > 1 && first < all.size(); first += corners) {
            std::vector<ZxGePoint3d> ring(all.begin() + std::ptrdiff_t(first),
                                          all.begin() + std::ptrdiff_t(first + corners));
            ring.push_back(ring.front());
            collector.polylineWithNormal(uint32_t(ring.size()), ring.data(), nullptr, -1);
        }
        collector.endFigure();
    }
}

} // namespace solids
