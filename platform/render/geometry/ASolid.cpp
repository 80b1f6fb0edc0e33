#include "render/geometry/ASolid.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace VYR::Objects {

namespace {

/// Corners of a circle that is smooth when the whole solid is seen so many pixels large.
std::uint32_t AroundFor(double pixels, double most) {
    return 4 * static_cast<std::uint32_t>(std::ceil(std::clamp(std::sqrt(pixels) / 2, 12.0, most / 4)));
}
constexpr double kMostRound = 512, kMostStraight = 8192; ///< for solids that are round both ways, or one

// Three unit vectors with `axis` as z.
struct Frame {
    double3 x, y, z;
    explicit Frame(const double3& axis) : z(Normalize(axis)) {
        if (z == double3())
            z = {0, 0, 1};
        x = Normalize(Cross(std::abs(z.x) < 0.7 ? double3(1, 0, 0) : double3(0, 1, 0), z));
        y = Cross(z, x);
    }
    double3 Around(std::uint32_t step, std::uint32_t steps) const {
        const double angle = 2 * std::numbers::pi * (step % steps) / steps;
        return x * std::cos(angle) + y * std::sin(angle);
    }
};

// Half of the size, along a coordinate axis, of a circle of radius 1 square to the unit normal.
double3 Spread(const double3& n) {
    const auto along = [](double part) { return std::sqrt(std::max(0.0, 1 - part * part)); };
    return {along(n.x), along(n.y), along(n.z)};
}

template <class T>
struct Surface {
    std::vector<Vec3<T>>& positions;
    std::vector<float3>& normals;
    std::vector<std::uint32_t>& indices;
    std::uint32_t around = 4;

    std::uint32_t Add(const double3& position, const double3& normal) {
        positions.emplace_back(position);
        normals.emplace_back(Normalize(normal));
        return static_cast<std::uint32_t>(positions.size()) - 1;
    }
    void Triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) { indices.insert(indices.end(), {a, b, c}); }
    // Rows of around + 1 vertices; each next row lies on the left of the way around, seen from outside.
    void Rows(std::uint32_t first, std::uint32_t rows) {
        const std::uint32_t width = around + 1;
        for (std::uint32_t row = 0; row + 1 < rows; ++row)
            for (std::uint32_t i = 0; i + 1 < width; ++i) {
                const std::uint32_t a = first + row * width + i, b = a + 1;
                Triangle(a, b, b + width);
                Triangle(a, b + width, a + width);
            }
    }
    // A disc with the normal of the frame, or the opposite.
    void Disc(const double3& centre, const Frame& frame, double radius, bool up) {
        const double3 normal = up ? frame.z : -frame.z;
        const std::uint32_t middle = Add(centre, normal);
        for (std::uint32_t i = 0; i <= around; ++i)
            Add(centre + frame.Around(i, around) * radius, normal);
        for (std::uint32_t i = 1; i <= around; ++i)
            up ? Triangle(middle, middle + i, middle + i + 1) : Triangle(middle, middle + i + 1, middle + i);
    }
};

SBox3 Around(const double3& centre, const double3& half) { return {centre - half, centre + half}; }

} // namespace

template <class T>
SBox3 Torus<T>::ModelBox() const {
    const double minor = double(mMinorRadius);
    return Around(double3(mCentre),
                  Spread(Normalize(double3(mNormal))) * double(mMajorRadius) + double3(minor, minor, minor));
}
template <class T>
void Torus<T>::Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals,
                           std::vector<std::uint32_t>& indices, double pixels) const {
    Surface<T> out{positions, normals, indices, AroundFor(pixels, kMostRound)};
    const Frame frame{double3(mNormal)};
    const std::uint32_t rows = out.around / 2;
    const auto first = static_cast<std::uint32_t>(positions.size());
    for (std::uint32_t row = 0; row <= rows; ++row) {
        const double angle = 2 * std::numbers::pi * (row % rows) / rows;
        for (std::uint32_t i = 0; i <= out.around; ++i) {
            const double3 outward = frame.Around(i, out.around),
                          normal = outward * std::cos(angle) + frame.z * std::sin(angle);
            out.Add(double3(mCentre) + outward * double(mMajorRadius) + normal * double(mMinorRadius), normal);
        }
    }
    out.Rows(first, rows + 1);
}

template <class T>
SBox3 Cylinder<T>::ModelBox() const {
    const double3 axis = Normalize(double3(mAxis)), half = Spread(axis) * double(mRadius);
    SBox3 box = Around(double3(mBase), half);
    box.IncludeBox(Around(double3(mBase) + axis * double(mLength), half));
    return box;
}
template <class T>
void Cylinder<T>::Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals,
                              std::vector<std::uint32_t>& indices, double pixels) const {
    Surface<T> out{positions, normals, indices, AroundFor(pixels, kMostStraight)};
    const Frame frame{double3(mAxis)};
    const double3 base(mBase), top = base + frame.z * double(mLength);
    const auto first = static_cast<std::uint32_t>(positions.size());
    for (const double3& centre : {base, top})
        for (std::uint32_t i = 0; i <= out.around; ++i)
            out.Add(centre + frame.Around(i, out.around) * double(mRadius), frame.Around(i, out.around));
    out.Rows(first, 2);
    out.Disc(base, frame, double(mRadius), false);
    out.Disc(top, frame, double(mRadius), true);
}

template <class T>
SBox3 Cone<T>::ModelBox() const {
    const double3 axis = Normalize(double3(mAxis));
    SBox3 box = Around(double3(mBase), Spread(axis) * double(mRadius));
    box.IncludePoint(double3(mBase) + axis * double(mLength));
    return box;
}
template <class T>
void Cone<T>::Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals,
                          std::vector<std::uint32_t>& indices, double pixels) const {
    Surface<T> out{positions, normals, indices, AroundFor(pixels, kMostStraight)};
    const Frame frame{double3(mAxis)};
    const double3 base(mBase);
    const auto first = static_cast<std::uint32_t>(positions.size());
    for (int row = 0; row < 2; ++row)
        for (std::uint32_t i = 0; i <= out.around; ++i) {
            const double3 outward = frame.Around(i, out.around);
            const double3 normal = outward * double(mLength) + frame.z * double(mRadius);
            out.Add(row == 0 ? base + outward * double(mRadius) : base + frame.z * double(mLength), normal);
        }
    for (std::uint32_t i = 0; i < out.around; ++i)
        out.Triangle(first + i, first + i + 1, first + out.around + 1 + i);
    out.Disc(base, frame, double(mRadius), false);
}

template <class T>
SBox3 Box<T>::ModelBox() const {
    SBox3 box;
    for (int i = 0; i < 8; ++i) {
        double3 corner(mCorner);
        for (int edge = 0; edge < 3; ++edge)
            if (i >> edge & 1)
                corner = corner + double3(mEdge[edge]);
        box.IncludePoint(corner);
    }
    return box;
}
template <class T>
void Box<T>::Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals,
                         std::vector<std::uint32_t>& indices, double) const {
    Surface<T> out{positions, normals, indices};
    const double3 e[3] = {double3(mEdge[0]), double3(mEdge[1]), double3(mEdge[2])};
    const bool right = Dot(Cross(e[0], e[1]), e[2]) >= 0;
    for (int axis = 0; axis < 3; ++axis)
        for (int far = 0; far < 2; ++far) {
            double3 u = e[(axis + 1) % 3], v = e[(axis + 2) % 3];
            if ((far == 1) != right)
                std::swap(u, v); // u x v points outward
            const double3 corner = far ? double3(mCorner) + e[axis] : double3(mCorner), normal = Cross(u, v);
            const std::uint32_t first = out.Add(corner, normal);
            out.Add(corner + u, normal);
            out.Add(corner + u + v, normal);
            out.Add(corner + v, normal);
            out.Triangle(first, first + 1, first + 2);
            out.Triangle(first, first + 2, first + 3);
        }
}

template <class T>
SBox3 Sphere<T>::ModelBox() const {
    const double r = double(mRadius);
    return Around(double3(mCentre), {r, r, r});
}
template <class T>
void Sphere<T>::Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals,
                            std::vector<std::uint32_t>& indices, double pixels) const {
    Surface<T> out{positions, normals, indices, AroundFor(pixels, kMostRound)};
    const Frame frame{double3(0, 0, 1)};
    const std::uint32_t rows = out.around / 2;
    const auto first = static_cast<std::uint32_t>(positions.size());
    for (std::uint32_t row = 0; row <= rows; ++row) {
        const double angle = std::numbers::pi * (double(row) / rows - 0.5);
        for (std::uint32_t i = 0; i <= out.around; ++i) {
            const double3 normal = frame.Around(i, out.around) * std::cos(angle) + frame.z * std::sin(angle);
            out.Add(double3(mCentre) + normal * double(mRadius), normal);
        }
    }
    out.Rows(first, rows + 1);
}

#define VYR_SOLIDS(T)                                                                                                  \
    template class Torus<T>;                                                                                           \
    template class Cylinder<T>;                                                                                        \
    template class Cone<T>;                                                                                            \
    template class Box<T>;                                                                                             \
    template class Sphere<T>;
VYR_SOLIDS(float)
VYR_SOLIDS(double)

} // namespace VYR::Objects
