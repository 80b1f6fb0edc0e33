// Two sets of clipping planes in one, as far as there is room.
#pragma once

#include "render/geometry/XPlaneSet.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Objects {

inline AutoPtr<XPlaneSet<double>> JoinPlanes(const APlaneSetBase& first, const APlaneSetBase& second) {
    const AutoPtr<XPlaneSet<double>> both = new XPlaneSet<double>;
    int count = 0;
    for (const APlaneSetBase* set : {&first, &second}) {
        double4 planes[8];
        const int active = set->ActivePlanes(planes);
        for (int i = 0; i < active && count < 8; ++i, ++count) {
            both->mPlane[count].Set(planes[i].x, planes[i].y, planes[i].z, planes[i].w);
            both->mMask = static_cast<std::uint16_t>(both->mMask | 1 << count);
        }
    }
    return both;
}

} // namespace VYR::Objects
