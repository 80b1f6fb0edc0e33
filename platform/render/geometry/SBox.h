// Axis-aligned boxes in two and three dimensions; a default one is empty.
#pragma once

#include "render/geometry/Vec.h"

namespace VYR::Objects {

struct SBox2 {
    float minX = 2e30f, minY = 2e30f, maxX = -2e30f, maxY = -2e30f;

    bool operator==(const SBox2&) const = default;
};

struct SBox3 {
    static constexpr double mInfinity = 6981463572480.0;

    double3 mMin{mInfinity, mInfinity, mInfinity};
    double3 mMax{-mInfinity, -mInfinity, -mInfinity};

    SBox3() = default;
    SBox3(const double3& min, const double3& max) : mMin(min), mMax(max) {}
    explicit SBox3(const float* sixValues);

    // The box of what fills all space.
    static SBox3 Whole();

    bool IsEmpty() const { return mMin.x > mMax.x; }
    bool IsBounded() const;
    void IncludeBox(const SBox3& box);
    void IncludePoint(const double3& point);
    // Bit 0 of the corner's number stands for the greater x, bit 1 for y, bit 2 for z.
    double3 operator[](int corner) const;
    // Becomes the box of its eight transformed corners; empty and whole boxes stay as they are.
    template <class T>
    void TransformAndRebox(const Matrix4<T>& matrix);
    bool operator==(const SBox3&) const = default;
};

} // namespace VYR::Objects
