/*
 * Clips polylines and polygons to an axis-aligned rectangle and reports how much is left.
 * Polylines are cut segment by segment by narrowing a parameter range; polygons are cut at the
 * four sides in turn, and the remaining area then tells outside, cut and covering apart. Both
 * entry points copy the input before they clear the output, so one array may serve as both. Too
 * few points or a coordinate that is not finite fails with an empty output.
 */
#include "host/ZxGeClipBoundary2d.h"

#include <algorithm>
#include <cmath>

namespace {
using Points = ZxArray<ZxGePoint2d>;

bool usable(const Points& points, int least) {
    return points.length() >= least && std::all_of(points.begin(), points.end(), [](const ZxGePoint2d& p) {
               return std::isfinite(p.x) && std::isfinite(p.y);
           });
}

// Signed area, positive when counter-clockwise, summed over a fan of triangles from the first
// point. Fewer than three points give 0.
double area(const Points& polygon) {
    double sum = 0;
    for (int i = 1; i + 1 < polygon.length(); ++i) {
        const ZxGeVector2d a = polygon[i] - polygon[0], b = polygon[i + 1] - polygon[0];
        sum += a.x * b.y - a.y * b.x;
    }
    return sum / 2;
}

Points withoutClosingPoint(const Points& polygon) {
    Points result = polygon;
    while (result.length() > 1 && result.last().isEqualTo(result[0]))
        result.removeAt(result.length() - 1);
    return result;
}

// Cuts a polygon at each side of a convex one that runs counter-clockwise.
Points cutAt(Points polygon, const Points& convex) {
    for (int side = 0; side < convex.length() && !polygon.isEmpty(); ++side) {
        const ZxGePoint2d& a = convex[side];
        const ZxGeVector2d along = convex[(side + 1) % convex.length()] - a;
        // Positive to the left of the side, which is the inner side of a counter-clockwise
        // polygon. It is scaled by the side's length, which cancels in the ratio below.
        const auto height = [&](const ZxGePoint2d& p) { return along.x * (p.y - a.y) - along.y * (p.x - a.x); };
        Points result;
        for (int i = 0; i < polygon.length(); ++i) {
            const ZxGePoint2d &p = polygon[i], &q = polygon[(i + 1) % polygon.length()];
            const double from = height(p), to = height(q);
            if (from >= 0)
                result.append(p);
            // Only a strict change of sign makes a cut: a vertex on the side was already kept as
            // it is and must not appear twice. With heights 3 and -1 the cut lies at 3/4 of the
            // edge.
            if ((from > 0 && to < 0) || (from < 0 && to > 0)) {
                ZxGePoint2d cut = p + (q - p) * (from / (from - to));
                if (along.x == 0) // the side's own number, free of rounding
                    cut.x = a.x;
                if (along.y == 0)
                    cut.y = a.y;
                result.append(cut);
            }
        }
        polygon = std::move(result);
    }
    return polygon;
}
} // namespace

ZxGeClipBoundary2d::ZxGeClipBoundary2d(const ZxGePoint2d& a, const ZxGePoint2d& b)
    : m_min(std::min(a.x, b.x), std::min(a.y, b.y)), m_max(std::max(a.x, b.x), std::max(a.y, b.y)) {}

ZxGeClipCondition ZxGeClipBoundary2d::clipPolyline(const Points& in, Points& out) const {
    const Points points = in;
    out.clear();
    if (!usable(points, 2))
        return ZxGeClipCondition::failed;
    bool cut = false;
    for (int i = 0; i + 1 < points.length(); ++i) {
        const ZxGePoint2d &a = points[i], &b = points[i + 1];
        const ZxGeVector2d along = b - a;
        double first = 0, last = 1;
        const auto narrow = [&](double start, double step, double low, double high) {
            // A segment parallel to these edges is either wholly between them or wholly out; last
            // = -1 then makes the range empty, as first is at least 0.
            if (step == 0) {
                if (start < low || start > high)
                    last = -1;
                return;
            }
            // Parameters where the segment meets both edges, sorted because the step may be
            // negative. From x = -5 with step 20 and edges 0 and 10 they are 0.25 and 0.75.
            const double to = (low - start) / step, from = (high - start) / step;
            first = std::max(first, std::min(to, from));
            last = std::min(last, std::max(to, from));
        };
        narrow(a.x, along.x, m_min.x, m_max.x);
        narrow(a.y, along.y, m_min.y, m_max.y);
        // Recorded before the skip, so that a segment lost entirely also counts as a cut.
        cut |= first > 0 || last < 1;
        if (first > last)
            continue;
        // A cut lies on an edge exactly, free of rounding.
        const auto coordinate = [](double start, double step, double t, double low, double high) {
            const double value = start + step * t, rounding = 1e-12 * (std::abs(start) + std::abs(step));
            return value <= low + rounding ? low : value >= high - rounding ? high : value;
        };
        const auto at = [&](double t) {
            return ZxGePoint2d(coordinate(a.x, along.x, t, m_min.x, m_max.x),
                               coordinate(a.y, along.y, t, m_min.y, m_max.y));
        };
        // A segment that starts inside continues from the end point the previous one appended.
        // After a gap the new entry point follows in the same list, so separate pieces are not
        // marked.
        if (out.isEmpty() || first > 0)
            out.append(first > 0 ? at(first) : a);
        out.append(last < 1 ? at(last) : b);
    }
    if (out.isEmpty())
        return ZxGeClipCondition::outside;
    return cut ? ZxGeClipCondition::cut : ZxGeClipCondition::inside;
}

ZxGeClipCondition ZxGeClipBoundary2d::clipPolygon(const Points& in, Points& out) const {
    const Points polygon = withoutClosingPoint(in);
    out.clear();
    if (!usable(polygon, 3))
        return ZxGeClipCondition::failed;
    // The rectangle is convex, so a polygon with all its vertices inside lies inside entirely.
    const bool inside = std::all_of(polygon.begin(), polygon.end(), [&](const ZxGePoint2d& p) {
        return p.x >= m_min.x && p.x <= m_max.x && p.y >= m_min.y && p.y <= m_max.y;
    });
    if (inside) {
        out = polygon;
        return ZxGeClipCondition::inside;
    }
    Points boundary;
    for (const ZxGePoint2d& corner : {m_min, ZxGePoint2d(m_max.x, m_min.y), m_max, ZxGePoint2d(m_min.x, m_max.y)})
        boundary.append(corner);
    Points rest = cutAt(polygon, boundary);
    const double whole = area(boundary), left = std::abs(area(rest));
    // Relative to the rectangle's area, so a polygon that only touches an edge counts as outside.
    // A rectangle without area ends here too.
    if (left <= 1e-12 * whole)
        return ZxGeClipCondition::outside;
    if (left >= whole * (1 - 1e-12)) {
        // The answer keeps the turning direction of the input polygon.
        if (area(polygon) < 0)
            boundary.reverse();
        out = boundary;
        return ZxGeClipCondition::coversBoundary;
    }
    out = std::move(rest);
    return ZxGeClipCondition::cut;
}
