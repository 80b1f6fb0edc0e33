#include "fills/tessellateFillBoundary.h"

#include "fills/GsFillEdgeLoops.h"
#include "host/ZxGeCurve2d.h"
#include "host/ZxGeEntityType.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

/// Without the last point: the next piece starts there.
void appendPoints(const GsFillEdgeLoops::Piece& piece, double deviation, ZxArray<ZxGePoint2d>& points) {
    ZxGeInterval interval;
    ZxGePoint2d start, end;
    piece.curve->getInterval(interval, start, end);
    const int type = piece.curve->type();
    if (type == kLine2d || type == kLineSeg2d) {
        points.append(piece.isReversed ? end : start);
        return;
    }
    ZxArray<ZxGePoint2d> samples;
    ZxArray<double> parameters;
    const double from = interval.lowerBound();
    double to = interval.upperBound();
    // Two more turns of an arc enclose what it enclosed before.
    constexpr double kTwoTurns = 4 * std::numbers::pi;
    if ((type == kCircArc2d || type == kEllipArc2d) && to - from > 2 * kTwoTurns)
        to = from + kTwoTurns + std::fmod(to - from, kTwoTurns);
    piece.curve->getSamplePoints(from, to, deviation, samples, parameters);
    if (piece.isReversed)
        samples.reverse();
    for (int i = 0; i + 1 < samples.length(); ++i)
        points.append(samples[i]);
}

void mergeDuplicates(ZxArray<ZxGePoint2d>& points, int first) {
    const double tolerance = duplicatePointTolerance(points, first, points.length() - 1);
    int kept = first;
    for (int i = first + 1; i < points.length(); ++i) {
        const ZxGeVector2d step = points[i] - points[kept];
        if (!(step.dotProduct(step) < tolerance))
            points[++kept] = points[i];
    }
    points.setLogicalLength(std::min(kept + 1, points.length()));
}

} // namespace

double duplicatePointTolerance(const ZxArray<ZxGePoint2d>& points, int first, int last) {
    constexpr int kLong = 7500;
    if (first < 0 || last < first || last >= points.length())
        return 0;
    if (last - first < kLong)
        return 1e-20;
    ZxGePoint2d low = points[first], high = low;
    for (int i = first; i <= last; ++i) {
        low = {std::min(low.x, points[i].x), std::min(low.y, points[i].y)};
        high = {std::max(high.x, points[i].x), std::max(high.y, points[i].y)};
    }
    const double least = low.distanceTo(high) / 3000;
    return least * least;
}

bool tessellateFillBoundary(const GsFillEdgeLoops& loops, double deviation, FillBoundary& boundary) {
    boundary = {};
    ZxArray<ZxGePoint2d>& points = boundary.points;
    int32_t position = 0;
    const auto closeRing = [&](int first, int32_t tag) {
        mergeDuplicates(points, first);
        const int count = points.length() - first;
        if (count < 3) {
            points.setLogicalLength(first);
            return;
        }
        boundary.faceList.append(count);
        for (int i = 0; i < count; ++i)
            boundary.faceList.append(first + i);
        if (tag != 0)
            boundary.cutOuts.append(position);
        ++position;
    };
    for (const GsFillEdgeLoops::Loop& loop : loops.loops()) {
        int first = points.length();
        for (const GsFillEdgeLoops::Piece& piece : loop.pieces) {
            appendPoints(piece, deviation, points);
            if (piece.isRing) {
                closeRing(first, loop.tag);
                first = points.length();
            }
        }
        closeRing(first, loop.tag);
    }
    return !boundary.faceList.isEmpty();
}
