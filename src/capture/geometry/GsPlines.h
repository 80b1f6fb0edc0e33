#pragma once

#include "capture/geometry/GsCurveSampler.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGeCircArc3d.h"
#include "host/ZxGeContext.h"
#include "host/ZxGeLineSeg3d.h"
#include "host/ZxGiCommonDraw.h"
#include "host/ZxGiSubEntityTraits.h"

#include <algorithm>
#include <array>
#include <cmath>

/// Lightweight polylines of host entities: runs of thin segments become polylines, wide ones filled bands. Both
/// collectors draw them with this.
namespace plines {

/// A straight piece of a band with the half widths at its ends.
struct Band {
    ZxGePoint3d from, to;
    double fromHalf, toHalf;
    int64_t marker;
};

inline ZxGeVector3d sideOf(const Band& band, const ZxGeVector3d& normal) {
    return normal.crossProduct(band.to - band.from).normal();
}

/// The corners of a band's end, seen from the centre line.
struct Corners {
    ZxGeVector3d left, right;
};

/// Where two bands meet they share their corners; without a usable neighbour the band ends squarely.
inline Corners cornersAt(const Band& band, bool atEnd, const Band* next, const ZxGeVector3d& normal) {
    const ZxGeVector3d side = sideOf(band, normal);
    const double half = atEnd ? band.toHalf : band.fromHalf;
    const Corners square{side * half, side * -half};
    if (!next || std::abs(half - (atEnd ? next->fromHalf : next->toHalf)) > ZxGeContext::gTol.equalPoint)
        return square;
    const ZxGeVector3d other = sideOf(*next, normal);
    // Bands that nearly turn back would have an endless spike.
    const double together = 1 + side.dotProduct(other);
    if (together <= 0.1)
        return square;
    const ZxGeVector3d corner = (side + other) * (half / together);
    // The inner corner lies back along both bands. Where one is too short for that, they overlap there instead.
    const ZxGeVector3d way = band.to - band.from, nextWay = next->to - next->from;
    const double back = corner.dotProduct(way.normal());
    if (std::abs(back) <= std::min(way.length(), nextWay.length()) / 2)
        return {corner, corner * -1.0};
    return (back < 0) == atEnd ? Corners{square.left, corner * -1.0} : Corners{corner, square.right};
}

/// Points of one segment, from its start to its end; empty when the host has none.
inline ZxArray<ZxGePoint3d> pointsOf(const ZxGiCommonDraw& draw, const ZxDbPolyline& polyline, unsigned index) {
    ZxArray<ZxGePoint3d> points;
    if (polyline.segType(index) == ZxDbPolyline::kLine) {
        ZxGeLineSeg3d line;
        if (polyline.getLineSegAt(index, line) == Quor::ErrorStatus::eOk) {
            points.append(line.startPoint());
            points.append(line.endPoint());
        }
    } else if (polyline.segType(index) == ZxDbPolyline::kArc) {
        ZxGeCircArc3d arc(ZxGePoint3d(), ZxGeVector3d::kZAxis, 1);
        if (polyline.getArcSegAt(index, arc) == Quor::ErrorStatus::eOk)
            sampleCurvePoints(draw, arc, points);
    }
    return points;
}

/// True when there is nothing to draw.
template <typename Collector>
bool draw(Collector& collector, const ZxDbPolyline& polyline, uint32_t fromIndex, uint32_t segmentCount) {
    const uint32_t vertices = polyline.numVerts();
    if (segmentCount == 0 && vertices < 2)
        return true;
    const uint32_t wanted = segmentCount ? segmentCount : vertices - (polyline.isClosed() ? 0 : 1);
    const uint32_t end = fromIndex < vertices ? fromIndex + std::min(wanted, vertices - fromIndex) : fromIndex;
    const ZxGeVector3d normal = polyline.normal().normal();
    const double tolerance = ZxGeContext::gTol.equalPoint;

    ZxGiSubEntityTraits& traits = collector.traits();
    const ZxGiCommonDraw& target = collector.draw();
    ZxArray<ZxGePoint3d> run;
    int64_t runMarker = fromIndex + 1;
    std::vector<Band> bands;
    bool isDot = true;
    const auto drawRun = [&] {
        if (!run.isEmpty())
            collector.polylineWithNormal(uint32_t(run.length()), run.data(), &normal, runMarker);
        run = {};
    };
    for (uint32_t i = fromIndex; i < end; ++i) {
        double startWidth = 0, endWidth = 0;
        if (polyline.getWidthsAt(i, startWidth, endWidth) != Quor::ErrorStatus::eOk)
            continue;
        const ZxArray<ZxGePoint3d> points = pointsOf(target, polyline, i);
        const int count = int(points.length());
        if (count < 2)
            continue;
        isDot = false;
        if (startWidth >= tolerance || endWidth >= tolerance) {
            drawRun();
            const auto halfAt = [&](int k) { return (startWidth + (endWidth - startWidth) * k / (count - 1)) / 2; };
            for (int k = 0; k + 1 < count; ++k)
                bands.push_back({points[k], points[k + 1], halfAt(k), halfAt(k + 1), int64_t(i) + 1});
            continue;
        }
        // An arc is one segment to pick, however many points it has.
        const bool isArc = polyline.segType(i) == ZxDbPolyline::kArc;
        if (isArc) {
            drawRun();
            traits.setSelectionMarker(int64_t(i) + 1);
            collector.polylineWithNormal(uint32_t(count), points.data(), &normal, -1);
            continue;
        }
        if (run.isEmpty()) {
            runMarker = int64_t(i) + 1;
            run.append(points[0]);
        }
        run.append(points[1]);
    }
    ZxGePoint3d start;
    if (isDot && polyline.getStartPoint(start) == Quor::ErrorStatus::eOk) {
        run.append(start);
        run.append(start);
    }
    drawRun();

    // Far from the origin a vertex is only nearly the same for an arc and a line.
    const auto follows = [&](const Band& band, const Band& next) {
        return (next.from - band.to).length() <= std::max(tolerance, band.toHalf * 1e-3);
    };
    const auto kind = std::exchange(collector.curvePieceKind, Collector::kBand);
    for (size_t first = 0, last; first < bands.size(); first = last) {
        std::vector<ZxGePoint3d> corners;
        std::vector<int32_t> faces;
        for (last = first; last < bands.size() && bands[last].marker == bands[first].marker; ++last) {
            const Band& band = bands[last];
            const Band& before = bands[(last + bands.size() - 1) % bands.size()];
            const Band& after = bands[(last + 1) % bands.size()];
            const Corners a = cornersAt(band, false, follows(before, band) ? &before : nullptr, normal);
            const Corners b = cornersAt(band, true, follows(band, after) ? &after : nullptr, normal);
            const auto base = int32_t(corners.size());
            corners.insert(corners.end(),
                           {band.from + a.right, band.to + b.right, band.to + b.left, band.from + a.left});
            faces.insert(faces.end(), {4, base, base + 1, base + 2, base + 3});
        }
        traits.setSelectionMarker(bands[first].marker);
        collector.shell(uint32_t(corners.size()), corners.data(), uint32_t(faces.size()), faces.data(), nullptr,
                        nullptr, nullptr, false);
    }
    collector.curvePieceKind = kind;
    return false;
}

} // namespace plines
