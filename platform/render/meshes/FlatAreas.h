// The flat areas of a world, for straight lines to find those that they lie on. Draw thread.
#pragma once

#include "render/geometry/Matrix4.h"
#include "render/meshes/FlatPlace.h"

#include <vector>

namespace VYR::Devices {

class FlatAreas {
public:
    // Answers its number. The place is that in the world.
    int Add(const FlatPlace& place, const SBox3& box);
    void Remove(int number);
    // Whether any isn't level: else nobody has to ask which one a line lies on.
    bool HaveSlopes() const { return mSlopeCount > 0; }

    // Calls f(place) for each area that the straight line may touch and in whose plane it lies, also in the world.
    template <class F>
    void Below(const FlatPlace& line, F f) {
        if (mLate.size() > kMostLate)
            Build();
        const double3 half = line.way * (line.size / 2);
        SBox3 box;
        box.IncludePoint(line.middle - half);
        box.IncludePoint(line.middle + half);
        const double3 wider = double3(1, 1, 1) * (kFlat * line.size + line.rounded);
        box = {box.mMin - wider, box.mMax + wider};
        const auto test = [&](int number) {
            const Area& area = mAreas[static_cast<std::size_t>(number)];
            if (DoMeet(area.box, box) && LiesIn(area.place, line))
                f(area.place);
        };
        Find(0, 0, mOrder.size(), box, test);
        for (const int number : mLate)
            test(number);
    }

private:
    static constexpr std::size_t kLeaf = 8, kMostLate = 64;
    static constexpr double kFlat = 1e-6; // of the size
    struct Area {
        FlatPlace place;
        SBox3 box; // empty: it is gone
    };

    static bool IsSlope(const FlatPlace& place);
    static bool DoMeet(const SBox3& a, const SBox3& b);
    static bool LiesIn(const FlatPlace& area, const FlatPlace& line);
    void Build();
    void Build(std::size_t branch, std::size_t first, std::size_t count);
    template <class F>
    void Find(std::size_t branch, std::size_t first, std::size_t count, const SBox3& box, const F& test) const {
        if (count == 0 || !DoMeet(mBoxes[branch], box))
            return;
        if (count > kLeaf) {
            Find(2 * branch + 1, first, count / 2, box, test);
            Find(2 * branch + 2, first + count / 2, count - count / 2, box, test);
            return;
        }
        for (std::size_t i = first; i < first + count; ++i)
            test(mOrder[i]);
    }

    std::vector<Area> mAreas;  // by their numbers
    std::vector<int> mFree;    // numbers that nothing in the order has
    std::vector<int> mOrder;   // neighbours stand together
    std::vector<SBox3> mBoxes; // of all in the order, of both halves, of their halves
    std::vector<int> mLate;    // added since
    int mSlopeCount = 0;
};

} // namespace VYR::Devices
