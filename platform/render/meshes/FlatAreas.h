// The flat areas of a world, for straight lines to find those that they lie on. Never changes: any thread.
#pragma once

#include "render/geometry/Matrix4.h"
#include "render/meshes/FlatPlace.h"

#include <vector>

namespace VYR::Devices {

class FlatAreas {
public:
    struct Area {
        FlatPlace place; // in the world
        SBox3 box;
    };
    explicit FlatAreas(std::vector<Area> areas);

    // Calls f(place) for each area that the straight line may touch and in whose plane it lies, also in the world.
    template <class F>
    void Below(const FlatPlace& line, F f) const {
        const double3 half = line.way * (line.size / 2);
        SBox3 box;
        box.IncludePoint(line.middle - half);
        box.IncludePoint(line.middle + half);
        const double3 wider = double3(1, 1, 1) * (kFlat * line.size + line.rounded);
        Find(0, 0, mAreas.size(), {box.mMin - wider, box.mMax + wider}, [&](const Area& area) {
            if (LiesIn(area.place, line))
                f(area.place);
        });
    }

private:
    static constexpr std::size_t kLeaf = 8;
    static constexpr double kFlat = 1e-6; // of the size

    static bool DoMeet(const SBox3& a, const SBox3& b);
    static bool LiesIn(const FlatPlace& area, const FlatPlace& line);
    void Build(std::size_t branch, std::size_t first, std::size_t count);
    template <class F>
    void Find(std::size_t branch, std::size_t first, std::size_t count, const SBox3& box, F f) const {
        if (!DoMeet(mBoxes[branch], box))
            return;
        if (count > kLeaf) {
            Find(2 * branch + 1, first, count / 2, box, f);
            Find(2 * branch + 2, first + count / 2, count - count / 2, box, f);
            return;
        }
        for (std::size_t i = first; i < first + count; ++i)
            if (DoMeet(mAreas[i].box, box))
                f(mAreas[i]);
    }

    std::vector<Area> mAreas;  // neighbours stand together
    std::vector<SBox3> mBoxes; // of all, of both halves, of their halves
};

} // namespace VYR::Devices
