// Vectors of two to four numbers: plain values, zero by default.
#pragma once

#include "render/Forward.h"

#include <cmath>

namespace VYR::Objects {

template <class T>
struct Vec2 {
    T x{}, y{};

    constexpr Vec2() = default;
    constexpr Vec2(T x, T y) : x(x), y(y) {}
    // Explicit, since going from double to float loses digits: the call has to name the type it
    // wants.
    template <class U>
    constexpr explicit Vec2(const Vec2<U>& o) : x(static_cast<T>(o.x)), y(static_cast<T>(o.y)) {}

    // 0 gives x; whatever else is asked for gives y, with no check of the range.
    constexpr T& operator[](int i) { return i == 0 ? x : y; }
    constexpr const T& operator[](int i) const { return i == 0 ? x : y; }
    constexpr Vec2 operator+(const Vec2& o) const { return {x + o.x, y + o.y}; }
    constexpr Vec2 operator-(const Vec2& o) const { return {x - o.x, y - o.y}; }
    constexpr Vec2 operator-() const { return {-x, -y}; }
    constexpr Vec2 operator*(T s) const { return {x * s, y * s}; }
    // Compares exactly, number by number, with no tolerance: in double 0.1 + 0.2 and 0.3 differ,
    // -0.0 and 0.0 are equal, and a NaN equals nothing.
    constexpr bool operator==(const Vec2&) const = default;
};

template <class T>
struct Vec3 {
    T x{}, y{}, z{};

    constexpr Vec3() = default;
    constexpr Vec3(T x, T y, T z) : x(x), y(y), z(z) {}
    template <class U>
    constexpr explicit Vec3(const Vec3<U>& o)
        : x(static_cast<T>(o.x)), y(static_cast<T>(o.y)), z(static_cast<T>(o.z)) {}

    constexpr T& operator[](int i) { return i == 0 ? x : i == 1 ? y : z; }
    constexpr const T& operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }
    constexpr Vec3 operator+(const Vec3& o) const { return {x + o.x, y + o.y, z + o.z}; }
    constexpr Vec3 operator-(const Vec3& o) const { return {x - o.x, y - o.y, z - o.z}; }
    constexpr Vec3 operator-() const { return {-x, -y, -z}; }
    constexpr Vec3 operator*(T s) const { return {x * s, y * s, z * s}; }
    constexpr bool operator==(const Vec3&) const = default;
};

template <class T>
struct Vec4 {
    T x{}, y{}, z{}, w{};

    constexpr Vec4() = default;
    constexpr Vec4(T x, T y, T z, T w) : x(x), y(y), z(z), w(w) {}
    constexpr Vec4(const Vec3<T>& v, T w) : x(v.x), y(v.y), z(v.z), w(w) {}
    template <class U>
    constexpr explicit Vec4(const Vec4<U>& o)
        : x(static_cast<T>(o.x)), y(static_cast<T>(o.y)), z(static_cast<T>(o.z)), w(static_cast<T>(o.w)) {}

    constexpr T& operator[](int i) { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    constexpr const T& operator[](int i) const { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    // The fourth number takes part like the others, so the sum of two points with w = 1 has w = 2.
    constexpr Vec4 operator+(const Vec4& o) const { return {x + o.x, y + o.y, z + o.z, w + o.w}; }
    constexpr Vec4 operator-(const Vec4& o) const { return {x - o.x, y - o.y, z - o.z, w - o.w}; }
    constexpr Vec4 operator-() const { return {-x, -y, -z, -w}; }
    constexpr Vec4 operator*(T s) const { return {x * s, y * s, z * s, w * s}; }
    constexpr bool operator==(const Vec4&) const = default;
};

template <class T>
constexpr T Dot(const Vec2<T>& a, const Vec2<T>& b) {
    return a.x * b.x + a.y * b.y;
}
template <class T>
constexpr T Dot(const Vec3<T>& a, const Vec3<T>& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
// For a plane (a, b, c, d) and a point (x, y, z, 1) this is ax + by + cz + d, which is 0 or more
// on the side that XPlane keeps.
template <class T>
constexpr T Dot(const Vec4<T>& a, const Vec4<T>& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}
// At right angles to both, and zero when they are parallel. The order counts: x cross y is z, y
// cross x is -z.
template <class T>
constexpr Vec3<T> Cross(const Vec3<T>& a, const Vec3<T>& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
// Takes any vector that has a Dot: (3, 4) gives 9 + 16 = 25 and then 5.
template <class V>
auto Length(const V& v) {
    return std::sqrt(Dot(v, v));
}
// A zero vector stays zero.
template <class V>
V Normalize(const V& v) {
    auto length = Length(v);
    // A NaN length fails this test as well, so such a vector comes back as it is.
    return length > 0 ? v * (1 / length) : v;
}

} // namespace VYR::Objects
