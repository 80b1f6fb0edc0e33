/*
 * Settles what height means on a page, and parts the flat areas of a drawing into level ones and
 * those of bodies. finish runs after everything is collected: heights come first, since veils and
 * areas are judged by them, then outlines and cells are sorted. Strokes that cover each other are
 * told by their equal way, which hide can look up only in sorted outlines.
 */
#include "metafile/WmfCovers.h"

#include <algorithm>
#include <cmath>
#include <functional>

using VYR::Objects::double3;

// Depths are left out, so strokes behind each other get the same way. Coordinates of 1.0001 and
// 1.0004 both become 1024.
WmfOutlines::Way WmfOutlines::wayOf(const Place& from, const Place& to, int penWidth) {
    constexpr double kSteps = 1024; // of a pixel: rounding errors are smaller
    return {std::round(from.x * kSteps), std::round(from.y * kSteps), std::round(to.x * kSteps),
            std::round(to.y * kSteps), double(penWidth)};
}

void WmfOutlines::sort() { std::ranges::sort(m_outlines, std::less()); }

bool WmfOutlines::hide(const Place& from, const Place& to, int penWidth) const {
    const Way way = wayOf(from, to, penWidth);
    // Looks for the stroke itself by its exact depths; one that was never entered isn't hidden.
    const auto own = std::ranges::lower_bound(m_outlines, Outline{way, from.z, to.z, 0}, std::less());
    if (own == m_outlines.end() || own->way != way || own->first != from.z || own->last != to.z)
        return false;
    const auto nearest = std::ranges::lower_bound(m_outlines, way, std::less(), &Outline::way);
    // The nearest stroke must belong to another body and be nearer at both ends, so strokes that
    // cross in depth both stay.
    return nearest->body != own->body && nearest->first < from.z - WmfHeights::kSameDepth &&
           nearest->last < to.z - WmfHeights::kSameDepth;
}

static bool isSeen(const WmfCovers::Area::Triangle& triangle) {
    const auto& [a, b, c] = triangle.corners;
    return wmfShapes::isSeen(a, b, c);
}

void WmfCovers::finish(std::vector<Area> flat, const VYR::Objects::Matrix4<double>& worldToPage) {
    // The walls of a plan don't say what level means.
    std::erase_if(flat, [](const Area& area) { return std::ranges::none_of(area.triangles, isSeen); });
    double3 usual;
    int64_t often = 0; // more than others, as far as they balance each other
    for (const Area& area : flat) {
        if (often == 0)
            usual = area.normal;
        // A vote in one pass: a normal shared by more than half of the areas is left at the end.
        // A, A, B, A counts 1, 2, 1, 2. Opposite normals are alike.
        often += std::abs(Dot(usual, area.normal)) > 1 - 1e-9 ? 1 : -1;
    }
    const auto levelWith = [&](const double3& normal) {
        return std::ranges::count_if(flat,
                                     [&](const Area& area) { return std::abs(Dot(area.normal, normal)) > 1 - 1e-9; }) +
               std::ranges::count_if(ways, [&](const double3& way) { return std::abs(Dot(way, normal)) < 1e-9; });
    };
    if (!flat.empty())
        heights = WmfHeights(usual, worldToPage);
    constexpr double3 kUp(0, 0, 1);
    // Up needs more level areas and ways than the usual normal has; a tie leaves the usual one.
    if (const WmfHeights plan(kUp, worldToPage);
        plan.areSeen() && levelWith(kUp) > (flat.empty() ? 0 : levelWith(usual)))
        heights = plan;
    for (const Area& area : flat) {
        const double height = heights(area.triangles[0].corners[0]);
        const bool isLevel = area.isPainted && std::ranges::all_of(area.triangles, [&](const Area::Triangle& triangle) {
                                 return heights.isSame(heights(triangle.corners[0]), height) &&
                                        heights.isSame(heights(triangle.corners[1]), height) &&
                                        heights.isSame(heights(triangle.corners[2]), height);
                             });
        if (isLevel)
            heightOfHidden = std::max(heightOfHidden, heights.above(height));
        for (const auto& [corners, order, colour, covers] : area.triangles)
            if (covers)
                (isLevel ? areas : bodies).add(corners[0], corners[1], corners[2], colour, order);
    }
    veils.finish(heights);
    outlines.sort();
    bodies.sortIntoCells();
    areas.sortIntoCells();
    // What is asked for is mostly the faces themselves.
    if (bodies.areCrowded() || areas.areCrowded()) {
        // One crowded set is enough to switch both.
        bodies.tellByPixels();
        areas.tellByPixels();
    }
}
