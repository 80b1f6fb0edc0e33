#include "render/meshes/FlatAreas.h"

#include <algorithm>
#include <cmath>

namespace VYR::Devices {

FlatAreas::FlatAreas(std::vector<Area> areas) : mAreas(std::move(areas)) { Build(0, 0, mAreas.size()); }

void FlatAreas::Build(std::size_t branch, std::size_t first, std::size_t count) {
    SBox3 box;
    for (std::size_t i = first; i < first + count; ++i)
        box.IncludeBox(mAreas[i].box);
    if (mBoxes.size() <= branch)
        mBoxes.resize(branch + 1);
    mBoxes[branch] = box;
    if (count <= kLeaf)
        return;
    const double3 size = box.mMax - box.mMin;
    const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    const auto begin = mAreas.begin() + static_cast<std::ptrdiff_t>(first);
    std::ranges::nth_element(begin, begin + static_cast<std::ptrdiff_t>(count / 2),
                             begin + static_cast<std::ptrdiff_t>(count), {},
                             [&](const Area& area) { return area.box.mMin[axis] + area.box.mMax[axis]; });
    Build(2 * branch + 1, first, count / 2);
    Build(2 * branch + 2, first + count / 2, count - count / 2);
}

bool FlatAreas::DoMeet(const SBox3& a, const SBox3& b) {
    return a.mMin.x <= b.mMax.x && a.mMin.y <= b.mMax.y && a.mMin.z <= b.mMax.z && b.mMin.x <= a.mMax.x &&
           b.mMin.y <= a.mMax.y && b.mMin.z <= a.mMax.z;
}

bool FlatAreas::LiesIn(const FlatPlace& area, const FlatPlace& line) {
    return std::abs(Dot(area.normal, line.way)) < 4 * kFlat &&
           std::abs(Dot(area.normal, line.middle - area.middle)) <
               line.rounded + area.rounded + 4 * kFlat * std::max(line.size, area.size);
}

} // namespace VYR::Devices
