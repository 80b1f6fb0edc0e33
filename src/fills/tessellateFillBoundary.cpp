/*
 * Samples the curves of each loop into points and lists every ring of at least three points as a
 * count and its indices. appendPoints adds the points of one piece after the other; after a ring
 * piece, and once more at the end of the loop, closeRing cuts the new points to the part if there
 * is one, merges near neighbours and then lists the ring or takes its points back. Cut-outs are
 * noted by their place among the listed rings, which is how triangulateFillArea counts them.
 */
#include "fills/tessellateFillBoundary.h"

#include "fills/GsFillEdgeLoops.h"
#include "host/ZxGeCurve2d.h"
#include "host/ZxGeEntityType.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

namespace {

using VYR::Objects::SBox3;

/// A curve that doesn't reach into a part of the plane may take any way around it.
bool reaches(const ZxGeCurve2d& curve, const SBox3& part) {
    // Compares boxes only, so a curve may pass the part by and still count: that costs points but
    // loses nothing.
    ZxGePoint2d low, high;
    curve.boundBlock().getMinMaxPoints(low, high);
    return low.x <= part.mMax.x && high.x >= part.mMin.x && low.y <= part.mMax.y && high.y >= part.mMin.y;
}

/// What the ring from the first point on encloses within the part: one side of it after the other cuts off what lies
/// beyond. Where nothing does, the points stay.
void cutRing(ZxArray<ZxGePoint2d>& points, int first, const SBox3& part) {
    // Only the newest ring is replaced; the face list already holds the indices of the earlier
    // ones.
    std::vector<ZxGePoint2d> ring(points.begin() + first, points.end()), cut;
    for (int side = 0; side < 4 && !ring.empty(); ++side) {
        const auto inside = [&](const ZxGePoint2d& p) {
            return side == 0   ? p.x - part.mMin.x
                   : side == 1 ? part.mMax.x - p.x
                   : side == 2 ? p.y - part.mMin.y
                               : part.mMax.y - p.y;
        };
        cut.clear();
        // Beginning with the last point cuts the closing side of the ring too.
        const ZxGePoint2d* last = &ring.back();
        for (const ZxGePoint2d& p : ring) {
            const double from = inside(*last), to = inside(p);
            // A point on the border counts as inside. As the signs differ, the divisor can't be
            // zero: from -1 to 3 the share is 0.25.
            if ((from < 0) != (to < 0)) {
                const double share = from / (from - to);
                // The coordinate across the border is then set outright, so that rounding can't
                // leave the point beside it.
                ZxGePoint2d border(last->x + (p.x - last->x) * share, last->y + (p.y - last->y) * share);
                (side < 2 ? border.x : border.y) = side == 0   ? part.mMin.x
                                                   : side == 1 ? part.mMax.x
                                                   : side == 2 ? part.mMin.y
                                                               : part.mMax.y;
                cut.push_back(border);
            }
            if (to >= 0)
                cut.push_back(p);
            last = &p;
        }
        ring.swap(cut);
    }
    points.setLogicalLength(first);
    for (const ZxGePoint2d& p : ring)
        points.append(p);
}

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
    // Eleven turns, 22 pi, become 4 pi + 2 pi, so three: the arc ends at the same angle and an odd
    // number of turns stays odd.
    if ((type == kCircArc2d || type == kEllipArc2d) && to - from > 2 * kTwoTurns)
        to = from + kTwoTurns + std::fmod(to - from, kTwoTurns);
    piece.curve->getSamplePoints(from, to, deviation, samples, parameters);
    // Comes before the last sample is dropped, since that must be the end where the next piece
    // starts.
    if (piece.isReversed)
        samples.reverse();
    for (int i = 0; i + 1 < samples.length(); ++i)
        points.append(samples[i]);
}

void mergeDuplicates(ZxArray<ZxGePoint2d>& points, int first) {
    const double tolerance = duplicatePointTolerance(points, first, points.length() - 1);
    int kept = first;
    for (int i = first + 1; i < points.length(); ++i) {
        // Measured from the last point kept, not from the previous one, so that many tiny steps
        // add up to one that counts.
        const ZxGeVector2d step = points[i] - points[kept];
        if (!(step.dotProduct(step) < tolerance))
            points[++kept] = points[i];
    }
    // For an empty ring kept + 1 would be one point too many.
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
    // A box 6000 across gives 2, and the answer is 4 because callers compare squares.
    const double least = low.distanceTo(high) / 3000;
    return least * least;
}

bool tessellateFillBoundary(const GsFillEdgeLoops& loops, double deviation, FillBoundary& boundary, const SBox3* part) {
    boundary = {};
    ZxArray<ZxGePoint2d>& points = boundary.points;
    int32_t position = 0;
    const auto closeRing = [&](int first, int32_t tag) {
        // Cutting may put a border point on top of a point of the ring, so merging has to follow
        // it.
        if (part)
            cutRing(points, first, *part);
        mergeDuplicates(points, first);
        const int count = points.length() - first;
        // A dropped ring must not raise the position, or the numbers in cutOuts would no longer
        // fit the face list.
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
            const bool shows = !part || reaches(*piece.curve, *part);
            // A ring around the part has a box that overlaps it, so only rings beside it are
            // skipped. An open piece has to stay, however coarse, because its loop may still
            // enclose the part.
            if (piece.isRing && !shows)
                continue;
            appendPoints(piece, shows ? deviation : std::numeric_limits<double>::max(), points);
            if (piece.isRing) {
                closeRing(first, loop.tag);
                first = points.length();
            }
        }
        // Closes what follows the last ring piece; when nothing does, the empty ring is dropped.
        closeRing(first, loop.tag);
    }
    return !boundary.faceList.isEmpty();
}
