#include "render/meshes/FlatAreas.h"

#include <algorithm>
#include <cmath>

namespace VYR::Devices {

int FlatAreas::Add(const FlatPlace& place, const SBox3& box) {
    int number = static_cast<int>(mAreas.size());
    if (mFree.empty()) {
        mAreas.emplace_back();
    } else {
        number = mFree.back();
        mFree.pop_back();
    }
    mAreas[static_cast<std::size_t>(number)] = {place, box};
    mLate.push_back(number);
    mSlopeCount += IsSlope(place);
    return number;
}

void FlatAreas::Remove(int number) {
    Area& area = mAreas[static_cast<std::size_t>(number)];
    mSlopeCount -= IsSlope(area.place);
    area.box = {};
}

void FlatAreas::Build() {
    mOrder.clear();
    mLate.clear();
    mFree.clear();
    for (int number = 0; number < static_cast<int>(mAreas.size()); ++number)
        (mAreas[static_cast<std::size_t>(number)].box.IsEmpty() ? mFree : mOrder).push_back(number);
    mBoxes.clear();
    Build(0, 0, mOrder.size());
}

void FlatAreas::Build(std::size_t branch, std::size_t first, std::size_t count) {
    const auto boxOf = [&](int number) -> const SBox3& { return mAreas[static_cast<std::size_t>(number)].box; };
    SBox3 box;
    for (std::size_t i = first; i < first + count; ++i)
        box.IncludeBox(boxOf(mOrder[i]));
    if (mBoxes.size() <= branch)
        mBoxes.resize(branch + 1);
    mBoxes[branch] = box;
    if (count <= kLeaf)
        return;
    const double3 size = box.mMax - box.mMin;
    const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    const auto begin = mOrder.begin() + static_cast<std::ptrdiff_t>(first);
    std::ranges::nth_element(begin, begin + static_cast<std::ptrdiff_t>(count / 2),
                             begin + static_cast<std::ptrdiff_t>(count), {},
                             [&](int number) { return boxOf(number).mMin[axis] + boxOf(number).mMax[axis]; });
    Build(2 * branch + 1, first, count / 2);
    Build(2 * branch + 2, first + count / 2, count - count / 2);
}

bool FlatAreas::IsSlope(const FlatPlace& place) { return 1 - std::abs(place.normal.z) > 1e-9; }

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
