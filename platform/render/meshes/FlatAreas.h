// The flat areas of a world, for straight lines to find those that they lie on, and where its bodies are. Draw thread.
#pragma once

#include "render/geometry/Matrix4.h"
#include "render/meshes/FlatPlace.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <vector>

namespace VYR::Devices {

class FlatAreas {
public:
    // Answers its number. The place is that in the world. The node must stay until the area is removed. Lines show on
    // pictures wherever they lie: for these alone they search no areas.
    int Add(const FlatPlace& place, const SBox3& box, Graphics::ARenderNode& node, double order = 0,
            bool isPicture = false);
    // What isn't flat, and what lines may lie on as well.
    int AddBody(const SBox3& box, Graphics::ARenderNode& node);
    void Remove(int number);
    // Tells nodes that aren't drawn although their flags don't say so. Null: there are none.
    static bool (*isHidden)(Graphics::ARenderNode*);
    // Whether any isn't level: else nobody has to ask which one a line lies on.
    bool HaveSlopes() const { return mSlopeCount > 0; }

    // Calls f(place, whether it does so exactly) for each area that is seen, that the straight line may touch and
    // in whose plane it lies but for the rounding of files, also in the world.
    template <class F>
    void Below(const FlatPlace& line, F f) {
        const double3 half = line.way * (line.size / 2);
        SBox3 box;
        box.IncludePoint(line.middle - half);
        box.IncludePoint(line.middle + half);
        Any(Wider(box, kFlat * line.size + line.moved), true, [&](const Area& area) {
            const bool isIn = LiesIn(area.place, line);
            if ((isIn || (IsTurned(area.place, line) && LiesOn(area.place, line))) && IsDrawn(*area.node))
                f(area.place, isIn);
            return false;
        });
    }
    // Calls f(place, whether it does so exactly) for each larger area that is seen and on which the middle of the thing
    // lies but for the rounding of files, until it answers true.
    template <class F>
    void Under(const FlatPlace& thing, F f) {
        Any({thing.middle, thing.middle}, true, [&](const Area& area) {
            return area.place.size > thing.size && LiesOn(area.place, thing) && IsDrawn(*area.node) &&
                   f(area.place,
                     Away(area.place, thing) + Lean(area.place, thing) <= area.place.rounded + thing.rounded);
        });
    }
    // How much farther from the area's plane one end of the thing is than its middle.
    static double Lean(const FlatPlace& area, const FlatPlace& thing);
    // Rounding turns things: what is parallel to an area, but not in its plane, lies where it says.
    static bool IsTurned(const FlatPlace& area, const FlatPlace& thing);
    // Calls f(place) for each that is seen and meets the box, until it answers true.
    template <class F>
    void In(const SBox3& box, F f) {
        Any(Wider(box, kFlat * Length(box.mMax - box.mMin)), true,
            [&](const Area& area) { return IsDrawn(*area.node) && f(area.place); });
    }
    // Whether any meets the box; that of things which all lie level asks for those that don't.
    bool Meet(const SBox3& box, bool isLevel) {
        return Any(Wider(box, kFlat * Length(box.mMax - box.mMin)), !isLevel, [](const Area&) { return true; });
    }
    // Whether one that is seen lies in that plane, meets the box and is drawn after the place in the order.
    bool HaveIn(const double3& normal, double distance, const SBox3& box, double after) {
        const bool isLevel = !IsSlope(normal);
        return (isLevel || HaveSlopes()) && Any(box, isLevel, [&](const Area& area) {
                   const double away = std::abs(Dot(normal, area.place.middle) - distance);
                   return area.order > after && std::abs(Dot(normal, area.place.normal)) > 1 - 1e-9 &&
                          away <= area.place.rounded + 4 * kFlat * area.place.size && IsDrawn(*area.node);
               });
    }
    bool HaveBodies() const { return mBodyCount > 0; }
    // Whether any that is seen meets the box.
    bool HaveBodyIn(const SBox3& box) {
        const auto isSeen = [](const Area& body) { return IsDrawn(*body.node); };
        return HaveBodies() && Any(box, {&mBodies}, isSeen, true);
    }
    static bool IsSlope(const double3& normal) { return 1 - std::abs(normal.z) > 1e-9; }

private:
    static constexpr std::size_t kLeaf = 8, kMostLate = 64;
    static constexpr double kFlat = 1e-6; // of the size
    struct Area {
        FlatPlace place;
        SBox3 box; // empty: it is gone
        Graphics::ARenderNode* node = nullptr;
        double order = 0;
        bool isBody = false, isPicture = false;
        bool IsSearched() const { return isBody || (!isPicture && IsSlope(place.normal)); }
    };

    // Neighbours stand together.
    struct Tree {
        std::vector<int> order;
        std::vector<SBox3> boxes; // of all in the order, of both halves, of their halves
    };

    static SBox3 Wider(const SBox3& box, double by) {
        return {box.mMin - double3(by, by, by), box.mMax + double3(by, by, by)};
    }
    static bool DoMeet(const SBox3& a, const SBox3& b);
    static bool LiesIn(const FlatPlace& area, const FlatPlace& line);
    static bool LiesOn(const FlatPlace& area, const FlatPlace& thing);
    // How far the middle of the thing lies from the area's plane.
    static double Away(const FlatPlace& area, const FlatPlace& thing);
    static bool IsDrawn(Graphics::ARenderNode& node);
    int Add(const Area& area);
    void Build();
    void Build(Tree& tree, std::size_t branch, std::size_t first, std::size_t count);
    // Whether the test answers true for an area that meets the box; it ends the search.
    template <class F>
    bool Any(const SBox3& box, bool andLevel, const F& test) {
        return Any(box, {&mSlopes, andLevel ? &mLevel : nullptr}, test, false);
    }
    template <class F>
    bool Any(const SBox3& box, std::initializer_list<const Tree*> trees, const F& test, bool areBodies) {
        if (mLate.size() > kMostLate)
            Build();
        const auto isFound = [&](int number) {
            const Area& area = mAreas[static_cast<std::size_t>(number)];
            return area.isBody == areBodies && DoMeet(area.box, box) && test(area);
        };
        return std::ranges::any_of(
                   trees,
                   [&](const Tree* tree) { return tree && Any(*tree, 0, 0, tree->order.size(), box, isFound); }) ||
               std::ranges::any_of(mLate, isFound);
    }
    template <class F>
    static bool Any(const Tree& tree, std::size_t branch, std::size_t first, std::size_t count, const SBox3& box,
                    const F& isFound) {
        if (count == 0 || !DoMeet(tree.boxes[branch], box))
            return false;
        if (count > kLeaf)
            return Any(tree, 2 * branch + 1, first, count / 2, box, isFound) ||
                   Any(tree, 2 * branch + 2, first + count / 2, count - count / 2, box, isFound);
        return std::any_of(tree.order.begin() + static_cast<std::ptrdiff_t>(first),
                           tree.order.begin() + static_cast<std::ptrdiff_t>(first + count), isFound);
    }

    std::vector<Area> mAreas; // by their numbers
    std::vector<int> mFree;   // numbers that no tree has
    std::size_t mGone = 0;    // since they were told
    Tree mSlopes, mLevel, mBodies;
    std::vector<int> mLate; // added since
    int mSlopeCount = 0, mBodyCount = 0;
};

} // namespace VYR::Devices
