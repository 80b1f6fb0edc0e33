/*
 * Keeps flat areas and bodies in three trees of boxes, for sloping areas, level ones and bodies,
 * so that searches skip whole branches that don't meet a box. New entries wait in mLate, which
 * searches go through one by one until it grows too long and Build sorts everything anew. A number
 * is an index into mAreas and stays the same through that. The tests at the end decide whether a
 * thing lies on an area that a search came across.
 */
#include "render/meshes/FlatAreas.h"

#include "render/scene/ARenderNode.h"

namespace VYR::Devices {

// Level areas and pictures go into the trees as well, but don't count as slopes, so HaveSlopes
// stays false for them alone.
int FlatAreas::Add(const FlatPlace& place, const SBox3& box, Graphics::ARenderNode& node, double order,
                   bool isPicture) {
    const Area area{place, box, &node, order, false, isPicture};
    mSlopeCount += area.IsSearched();
    return Add(area);
}

int FlatAreas::AddBody(const SBox3& box, Graphics::ARenderNode& node) {
    ++mBodyCount;
    return Add({{}, box, &node, 0, true});
}

int FlatAreas::Add(const Area& area) {
    // With 200 numbers this happens once 165 are gone. It comes before the choice of a number, so
    // that those it frees can be taken at once.
    if (mGone > mAreas.size() / 2 + kMostLate) // nobody may ever ask for those that are here
        Build();
    int number = static_cast<int>(mAreas.size());
    if (mFree.empty()) {
        mAreas.emplace_back();
    } else {
        number = mFree.back();
        mFree.pop_back();
    }
    mAreas[static_cast<std::size_t>(number)] = area;
    mLate.push_back(number);
    return number;
}

// The empty box keeps searches from finding it, while its number stays in the tree or in mLate
// until Build frees it. Given away sooner, the number could be found twice. Remove each number
// once.
void FlatAreas::Remove(int number) {
    Area& area = mAreas[static_cast<std::size_t>(number)];
    (area.isBody ? mBodyCount : mSlopeCount) -= area.IsSearched();
    area.box = {};
    ++mGone;
}

void FlatAreas::Build() {
    mSlopes.order.clear();
    mLevel.order.clear();
    mBodies.order.clear();
    mLate.clear();
    mFree.clear();
    mGone = 0;
    for (int number = 0; number < static_cast<int>(mAreas.size()); ++number) {
        const Area& area = mAreas[static_cast<std::size_t>(number)];
        Tree& tree = area.isBody ? mBodies : IsSlope(area.place.normal) ? mSlopes : mLevel;
        (area.box.IsEmpty() ? mFree : tree.order).push_back(number);
    }
    for (Tree* tree : {&mSlopes, &mLevel, &mBodies}) {
        tree->boxes.clear();
        Build(*tree, 0, 0, tree->order.size());
    }
}

// The halves of a branch b are 2b + 1 and 2b + 2, and Any splits the counts in the same way;
// change both together. 17 areas become leaves of 8, 4 and 5 at branches 1, 5 and 6.
void FlatAreas::Build(Tree& tree, std::size_t branch, std::size_t first, std::size_t count) {
    const auto boxOf = [&](int number) -> const SBox3& { return mAreas[static_cast<std::size_t>(number)].box; };
    SBox3 box;
    for (std::size_t i = first; i < first + count; ++i)
        box.IncludeBox(boxOf(tree.order[i]));
    if (tree.boxes.size() <= branch)
        tree.boxes.resize(branch + 1);
    tree.boxes[branch] = box;
    if (count <= kLeaf)
        return;
    const double3 size = box.mMax - box.mMin;
    const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    const auto begin = tree.order.begin() + static_cast<std::ptrdiff_t>(first);
    // Puts the half with the lower centres first, without sorting further. Least plus greatest is
    // twice the centre, which orders them just as well.
    std::ranges::nth_element(begin, begin + static_cast<std::ptrdiff_t>(count / 2),
                             begin + static_cast<std::ptrdiff_t>(count), {},
                             [&](int number) { return boxOf(number).mMin[axis] + boxOf(number).mMax[axis]; });
    Build(tree, 2 * branch + 1, first, count / 2);
    Build(tree, 2 * branch + 2, first + count / 2, count - count / 2);
}

// The stored box goes first, as b isn't tested for being empty. Boxes that just touch do meet, so
// a single point can be searched for.
bool FlatAreas::DoMeet(const SBox3& a, const SBox3& b) {
    // The limits of an empty box are numbers, too, which others may lie beyond.
    return !a.IsEmpty() && a.mMin.x <= b.mMax.x && a.mMin.y <= b.mMax.y && a.mMin.z <= b.mMax.z &&
           b.mMin.x <= a.mMax.x && b.mMin.y <= a.mMax.y && b.mMin.z <= a.mMax.z;
}

double FlatAreas::Lean(const FlatPlace& area, const FlatPlace& thing) {
    if (!(thing.way == double3()))
        return thing.size / 2 * std::abs(Dot(area.normal, thing.way));
    // Without the part along its own normal, a thing parallel to a slope would seem to lean. For a
    // level area, a normal of (0, 0.6, 0.8) and a box of (2, 4, 3), the turn is (0, -0.48, 0.36)
    // and the lean (1.92 + 1.08) / 2 = 1.5.
    const double3 turn = area.normal - thing.normal * Dot(area.normal, thing.normal);
    return (std::abs(turn.x) * thing.box.x + std::abs(turn.y) * thing.box.y + std::abs(turn.z) * thing.box.z) / 2;
}

bool FlatAreas::IsTurned(const FlatPlace& area, const FlatPlace& thing) {
    return Lean(area, thing) > thing.rounded + thing.moved;
}

double FlatAreas::Away(const FlatPlace& area, const FlatPlace& thing) {
    return std::abs(Dot(area.normal, thing.middle - area.middle));
}

// The middle's distance and the lean share one allowance: for an area of size 10 it is 0.002, so a
// middle 0.0015 away leaves 0.0005 for the lean.
bool FlatAreas::LiesOn(const FlatPlace& area, const FlatPlace& thing) {
    constexpr double kRounded = 1.0 / 5000; // two millimetres for a wall of ten metres
    const double room = kRounded * area.size - Away(area, thing);
    return room >= 0 && Lean(area, thing) <= room;
}

// Stricter than LiesOn. The first test is on the rise over the whole length, where both ends may
// have moved, hence twice.
bool FlatAreas::LiesIn(const FlatPlace& area, const FlatPlace& line) {
    return std::abs(Dot(area.normal, line.way)) * line.size < 4 * kFlat * line.size + 2 * line.moved &&
           std::abs(Dot(area.normal, line.middle - area.middle)) <
               line.moved + area.rounded + 4 * kFlat * std::max(line.size, area.size);
}

bool (*FlatAreas::isHidden)(Graphics::ARenderNode*) = nullptr;

// Asked at each search, so a node may be hidden or shown without a new Build.
bool FlatAreas::IsDrawn(Graphics::ARenderNode& node) {
    return !(node.mFlags & Graphics::NotDrawn) && !(isHidden && isHidden(&node));
}

} // namespace VYR::Devices
