/*
 * Applies several boundaries to lines, one after the other, so that only what lies within all of
 * them is left. Each boundary has a matrix into its own plane, where its clip answers. Thin lines
 * are cut along their length, while the area that a pen covers is cut as a polygon, whose corners
 * first have to be laid into the plane of each boundary.
 */
#include "render/meshes/PenBorder.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace VYR::Graphics {

const UString* PenBorder::ForAllKey() {
    static const UString* const key = Intern(L"BordersForAllLines");
    return key;
}

bool IsWithin(const std::vector<PenBorder>& borders, const double3& place) {
    return std::ranges::all_of(borders, [&](const PenBorder& border) {
        const double3 there = border.ToPlane.TransformPoint(place);
        return border.Clip->Keeps({there.x, there.y});
    });
}

std::vector<ThinPart> PartsOfThin(const std::vector<PenBorder>* orNull, const double3& from, const double3& to,
                                  int cutEnds) {
    std::vector<ThinPart> parts{{from, to, cutEnds}};
    // Shares count along what earlier borders left, not along the whole line. For a line from 0 to
    // 10, a first border that keeps 0.2 to 1 leaves 2 to 10; a second that keeps 0 to 0.5 of this
    // leaves 2 to 6, with both ends cut.
    for (std::size_t i = 0; orNull && i < orNull->size(); ++i)
        for (const auto& [a, b, ends] : std::exchange(parts, {})) {
            const PenBorder& border = (*orNull)[i];
            const std::vector<double> kept =
                border.Clip->KeptOfThin(border.ToPlane.TransformPoint(a), border.ToPlane.TransformPoint(b));
            for (std::size_t k = 0; k + 1 < kept.size(); k += 2)
                parts.push_back({a + (b - a) * kept[k], kept[k + 1] < 1 ? a + (b - a) * kept[k + 1] : b,
                                 ends | (kept[k] > 0 ? 1 : 0) | (kept[k + 1] < 1 ? 2 : 0)});
        }
    return parts;
}

PenBand::PenBand(const Matrix4<double>& toSeen) : mToSeen(toSeen) {}

double3 PenBand::Beside(const double3& middle, const double2& way) const {
    constexpr double kLevel = 0.1; // sine between the sight and a plane that is still seen as one
    const auto column = [&](int c) { return double3(mToSeen.m[0][c], mToSeen.m[1][c], mToSeen.m[2][c]); };
    const double4 seen = mToSeen.Transform(double4(middle, 1));
    const double3 depth = column(3);
    // Solves for a step in the plane that moves the seen place by the wanted way, with the change
    // of depth counted in: its products with right and up must be the way times w, and that with
    // the normal 0.
    const double3 right = column(0) - depth * (seen.x / seen.w + way.x);
    const double3 up = column(1) - depth * (seen.y / seen.w + way.y);
    const double3 sight = Cross(right, up);
    const double level = sight.z / Length(sight);
    double3 normal(0, 0, 1);
    // Seen nearly along the plane, the step would grow without limit. Below the level the normal
    // therefore leans towards the sight: at a sine of 0.05, half of each is taken.
    if (const double share = std::abs(level) / kLevel; share < 1)
        normal = normal * share + sight * ((1 - share) * (level < 0 ? -1 : 1) / Length(sight));
    const double3 step = (Cross(up, normal) * way.x + Cross(normal, right) * way.y) * (seen.w / Dot(normal, sight));
    const double w = std::max(seen.w + Dot(depth, step), 1e-4 * seen.w); // before the eye
    return double3(middle.x + step.x, middle.y + step.y, 1) * (1 / w);
}

std::vector<std::vector<double3>> PartsWithin(const std::vector<PenBorder>& borders, const Matrix4<double>& worldToSeen,
                                              std::span<const PenCorner> area) {
    std::vector<std::vector<PolygonClip::Corner>> parts(1);
    for (const PenCorner& corner : area)
        parts[0].push_back({corner.Seen, {}});
    for (std::size_t i = 0; i < borders.size(); ++i) {
        const Matrix4<double> toSeen = borders[i].Clip->FromPlane() * worldToSeen;
        const PenBand band(toSeen);
        for (std::size_t k = 0; k < area.size(); ++k) {
            const double3 middle = borders[i].ToPlane.TransformPoint(area[k].Middle);
            const double4 seen = toSeen.Transform(double4(middle, 1));
            // Each boundary's places are set while the area is still whole, because later cuts mix
            // them together with the seen corners.
            parts[0][k].Places[i] =
                band.Beside(middle, {area[k].Seen.x - seen.x / seen.w, area[k].Seen.y - seen.y / seen.w});
        }
    }
    for (std::size_t i = 0; i < borders.size(); ++i)
        for (auto& whole : std::exchange(parts, {}))
            std::ranges::move(borders[i].Clip->Parts(std::move(whole), i), std::back_inserter(parts));
    std::vector<std::vector<double3>> seen(parts.size());
    for (std::size_t i = 0; i < parts.size(); ++i)
        std::ranges::transform(parts[i], std::back_inserter(seen[i]), &PolygonClip::Corner::Seen);
    return seen;
}

} // namespace VYR::Graphics
