/*
 * Cuts endless lines to the stretch a view shows, in homogeneous clip coordinates. Both classes
 * hand their two points to clipLine, which finds where the line crosses the sides of the view
 * volume and moves the points there; a ray differs only in that its start is never moved
 * backwards.
 */
#include "drawables/primitives/GsEndlessLine.h"

#include <algorithm>
#include <cmath>

using VYR::Objects::double3;
using VYR::Objects::double4;

namespace {

double3 toDouble3(const ZxGePoint3d& p) { return {p.x, p.y, p.z}; }

/// The part of the line from start (0) to end (1) that the view shows, between opposite sides of its volume.
bool clipLine(double4& start, double4& end, bool atNear, bool atFar, bool isRay) {
    constexpr double none = std::numeric_limits<double>::max();
    const double4 from = start, way = end - start;
    const auto at = [&](double t) { return from + way * t; };
    const auto distances = [&](const double4& p) {
        // Positive on the inner side of each plane; opposite sides are neighbours, so pair n has
        // the places 2n and 2n + 1.
        return std::array{p.x + p.w, p.w - p.x, p.y + p.w, p.w - p.y, p.z, p.w - p.z};
    };
    const auto d0 = distances(start), d1 = distances(end);
    std::array<double, 6> crossing;
    crossing.fill(none);
    const bool asked[] = {true, true, true, true, atNear, atFar};
    // A line parallel to a plane keeps none, which also avoids dividing by almost nothing.
    // Distances 1 and -1 cross at 0.5; 1 and 3 cross at -0.5, before the start.
    for (size_t i = 0; i < crossing.size(); ++i)
        if (asked[i] && std::abs(d0[i] - d1[i]) > 1e-15)
            crossing[i] = d0[i] / (d0[i] - d1[i]);
    if (std::ranges::all_of(crossing, [](double t) { return t == none; }))
        return std::all_of(d0.begin(), d0.begin() + 4, [](double d) { return d > 0; });

    // Crossings behind the eye don't count.
    const auto isUsable = [&](size_t pair) {
        const double a = crossing[2 * pair], b = crossing[2 * pair + 1];
        return a != none && b != none && at(a).w > 0 && at(b).w > 0;
    };
    size_t first = 0;
    while (first < 3 && !isUsable(first))
        ++first;
    if (first == 3)
        return false;
    double low = 0, high = 0;
    for (size_t i = 0; i < 3 && isUsable((first + i) % 3); ++i) {
        const size_t pair = (first + i) % 3;
        const auto [a, b] = std::minmax({crossing[2 * pair], crossing[2 * pair + 1]});
        if (i == 0) {
            low = a;
            high = b;
        } else if (b > low && high > a) {
            low = std::max(low, a);
            high = std::min(high, b);
        }
    }
    // With low -0.5 and high 3 a line moves both points, while a ray keeps its start and moves its
    // end to 3. Both are reckoned from the copies above, so the order doesn't matter.
    if (!isRay || high > 1)
        end = at(high);
    if (!isRay || low > 0)
        start = at(low);
    return true;
}

} // namespace

GsXLine::GsXLine(const ZxGePoint3d& point, const ZxGePoint3d& through, uint32_t drawFlags)
    : GsAbstractLine(point, through, drawFlags),
      m_line(new VYR::Objects::XLine<double>(toDouble3(point), toDouble3(through) - toDouble3(point))) {}

bool GsXLine::clipHomogeneous(double4& start, double4& end, bool atNear, bool atFar) const {
    return clipLine(start, end, atNear, atFar, false);
}

GsRay::GsRay(const ZxGePoint3d& start, const ZxGePoint3d& through, uint32_t drawFlags)
    : GsAbstractLine(start, through, drawFlags),
      m_line(new VYR::Objects::Ray<double>(toDouble3(start), toDouble3(through) - toDouble3(start))) {}

bool GsRay::clipHomogeneous(double4& start, double4& end, bool atNear, bool atFar) const {
    return clipLine(start, end, atNear, atFar, true);
}
