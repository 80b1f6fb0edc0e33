#pragma once

#include "capture/geometry/GsCurveSampler.h"
#include "drawables/primitives/GsSolidPrimitive.h"
#include "host/ZxCmEntityColor.h"
#include "host/ZxCmTransparency.h"
#include "host/ZxGeKnotVector.h"
#include "host/ZxGeNurbCurve3d.h"
#include "host/ZxGeVector3d.h"
#include "host/ZxGiDrawableTraits.h"

#include <cmath>
#include <vector>

/// What both collectors have in common where entities draw polygon sets, solids and splines.
namespace solids {

/// Bounds don't tell: they leave out what isn't a number.
template <typename... Vectors>
bool areFinite(const Vectors&... vectors) {
    return std::isfinite((0.0 + ... + (std::abs(vectors.x) + std::abs(vectors.y) + std::abs(vectors.z))));
}

/// Whether a solid or spline lies somewhere: an infinite or undefined place would spoil the extents of everything
/// around.
inline bool isPlaced(const GsGeometry& shape) {
    const GsBounds box = shape.bounds();
    double sum = 0;
    for (int axis = 0; axis < 3; ++axis)
        sum += std::abs(box.min[axis]) + std::abs(box.max[axis]);
    return sum < 1e30; // false for an empty box
}

/// As the points of a polyline, for the host's linetype engine.
template <typename Collector>
void sampledSpline(Collector& collector, uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints,
                   const ZxArray<double>& knots, const ZxArray<double>& weights) {
    const ZxGeKnotVector knotVector(int(knots.length()), knots.data());
    const ZxGeNurbCurve3d curve(int(degree), knotVector, controlPoints, weights,
                                knots.length() == controlPoints.length() + 1);
    ZxArray<ZxGePoint3d> points;
    sampleCurvePoints(collector.draw(), curve, points, collector.hasWalls());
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
