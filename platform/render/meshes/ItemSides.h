// A rectangle of the view as planes in a mesh's own space: tells quickly which of many items can lie in it. Internal to
// the library.
#pragma once

#include "render/geometry/Matrix4.h"

#include <algorithm>
#include <iterator>

namespace VYR::Devices {

class ItemSides {
public:
    enum Place { kOutside, kPartly, kInside };

    // Borders from -1 to 1 over the view.
    ItemSides(const Matrix4<double>& toClip, double left, double right, double bottom, double top) {
        const double borders[4] = {-left, right, -bottom, top};
        for (int side = 0; side < 4; ++side)
            for (int r = 0; r < 4; ++r)
                mSides[side][r] = toClip.m[r][3] * borders[side] + (side % 2 ? -1 : 1) * toClip.m[r][side / 2];
    }

    // Box: minimum, maximum.
    Place Find(const float box[6]) const {
        Place answer = kInside;
        for (const double4& side : mSides) {
            double most = side.w, least = side.w;
            for (int axis = 0; axis < 3; ++axis) {
                const double a = side[axis] * box[axis], b = side[axis] * box[axis + 3];
                most += std::max(a, b);
                least += std::min(a, b);
            }
            if (most < 0)
                return kOutside;
            if (least < 0)
                answer = kPartly;
        }
        return answer;
    }

    bool Holds(const float3& point) const {
        return std::all_of(std::begin(mSides), std::end(mSides), [&](const double4& side) {
            return side.x * point.x + side.y * point.y + side.z * point.z + side.w >= 0;
        });
    }

private:
    double4 mSides[4];
};

} // namespace VYR::Devices
