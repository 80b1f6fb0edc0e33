// Clipping planes of nodes, items and draw contexts; compared by pointer. A plane keeps points with ax + by + cz + d >=
// 0 in world space.
#pragma once

#include "render/geometry/Vec.h"
#include "render/objects/ARefCounted.h"

namespace VYR::Objects {

template <class T>
struct XPlane {
    T a = 0, b = 0, c = 0, d = 0;

    XPlane() = default;
    XPlane(T a, T b, T c, T d) : a(a), b(b), c(c), d(d) {}
    void Set(T newA, T newB, T newC, T newD) { *this = XPlane(newA, newB, newC, newD); }
};

class APlaneSetBase : public ARefCounted {
public:
    // Writes the planes in force and answers their count.
    virtual int ActivePlanes(double4 (&out)[8]) const { return 0; }
};

template <class T>
class XPlaneSet : public APlaneSetBase {
public:
    // Plane i counts when i < mCount and bit i of the mask is set.
    XPlane<T> mPlane[8];
    int mCount = 8;
    std::uint16_t mMask = 0;

    int ActivePlanes(double4 (&out)[8]) const override {
        int active = 0;
        for (int i = 0; i < 8 && i < mCount; ++i)
            if (mMask >> i & 1)
                out[active++] = double4(mPlane[i].a, mPlane[i].b, mPlane[i].c, mPlane[i].d);
        return active;
    }
};

} // namespace VYR::Objects
