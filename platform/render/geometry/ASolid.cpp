/*
 * Works out the boxes of the solids and turns them into triangles. Except for the box, a
 * Triangulate takes a Frame, adds points through a Surface that writes into the caller's vectors,
 * and joins them by index. Vertices go behind whatever the vectors already hold, so indices count
 * from the size found on entry. Unit and FromUnit form a pair: the matrix must carry the unit
 * solid's mesh onto the surface of the solid it came from.
 */
#include "render/geometry/ASolid.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace VYR::Objects {

namespace {

// Three unit vectors with `axis` as z.
struct Frame {
    double3 x, y, z;
    explicit Frame(const double3& axis) : z(Normalize(axis)) {
        if (z == double3())
            z = {0, 0, 1};
        // Crossing with a nearly parallel vector would give almost nothing, so y replaces x as
        // helper once the axis leans far towards x. The three are right-handed, on which the
        // winding of the triangles depends. For axis (0, 0, 1) this gives x = (0, -1, 0) and y =
        // (1, 0, 0), not the coordinate axes.
        x = Normalize(Cross(std::abs(z.x) < 0.7 ? double3(1, 0, 0) : double3(0, 1, 0), z));
        y = Cross(z, x);
    }
    double3 Around(std::uint32_t step, std::uint32_t steps) const {
        // The remainder sends the closing step back to angle 0: step 48 of 48 equals step 0 to the
        // last bit, so the seam has no gap.
        const double angle = 2 * std::numbers::pi * (step % steps) / steps;
        return x * std::cos(angle) + y * std::sin(angle);
    }
    /// With these lengths along its axes.
    Matrix4<double> At(const double3& origin, double across, double along) const {
        // Axes are rows and the origin is the last one, so a point multiplies from the left: (0,
        // 0, 0.5) lands at origin + z * along / 2.
        Matrix4<double> place;
        const double3 rows[] = {x * across, y * across, z * along, origin};
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 3; ++column)
                place.m[row][column] = rows[row][column];
        return place;
    }
};

// Half of the size, along a coordinate axis, of a circle of radius 1 square to the unit normal.
double3 Spread(const double3& n) {
    // Rounding can push a part just past 1; without the max the root would be NaN. Normal (0.6, 0,
    // 0.8) gives (0.8, 1, 0.6).
    const auto along = [](double part) { return std::sqrt(std::max(0.0, 1 - part * part)); };
    return {along(n.x), along(n.y), along(n.z)};
}

template <class T>
struct Surface {
    std::vector<Vec3<T>>& positions;
    std::vector<float3>& normals;
    std::vector<std::uint32_t>& indices;
    std::uint32_t around = 4;
    std::uint32_t step = 1; // from one corner to the next that is used
    std::vector<std::uint32_t>* facets = nullptr;
    std::uint32_t facet = 0;

    std::uint32_t Add(const double3& position, const double3& normal) {
        positions.emplace_back(position);
        normals.emplace_back(Normalize(normal));
        return static_cast<std::uint32_t>(positions.size()) - 1;
    }
    void Triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) {
        indices.insert(indices.end(), {a, b, c});
        if (facets)
            facets->push_back(facet);
    }
    // That of the plain solid which a finer one's is part of.
    void Facet(std::uint32_t row, std::uint32_t i) {
        // With 192 corners finer is 4, so row 9 and corner 10 give 2 * 192 + 2 = 386, shared by
        // the 4 by 4 small quads there. The max avoids dividing by zero below 48 corners.
        const std::uint32_t finer = std::max(around / ASolid<T>::kPlainCorners, 1u);
        facet = row / finer * around + i / finer;
    }
    // So many rows of around + 1 vertices; each next row lies on the left of the way around, seen from outside. Those
    // at the ends may be one point each.
    void Rows(std::uint32_t first, std::uint32_t rows, bool isPointed = false) {
        // A row holds the seam point twice, hence around + 1. With two rows, as on a cylinder,
        // nothing can be skipped upwards; otherwise step must divide rows - 1, or the last indices
        // run past the end.
        const std::uint32_t width = around + 1, up = rows > 2 ? step : 1;
        for (std::uint32_t row = 0; row + 1 < rows; row += up)
            for (std::uint32_t i = 0; i + 1 < width; i += step) {
                const std::uint32_t a = first + row * width + i, b = a + step;
                Facet(row, i);
                // In a pointed end row the corners a and b coincide, so one triangle of the quad
                // has no area and is left out.
                if (!isPointed || row > 0)
                    Triangle(a, b, b + up * width);
                if (!isPointed || row + up + 1 < rows)
                    Triangle(a, b + up * width, a + up * width);
            }
    }
    // A disc with the normal of the frame, or the opposite.
    void Disc(const double3& centre, const Frame& frame, double radius, bool up) {
        const double3 normal = up ? frame.z : -frame.z;
        const std::uint32_t middle = Add(centre, normal);
        for (std::uint32_t i = 0; i <= around; ++i)
            Add(centre + frame.Around(i, around) * radius, normal);
        facet = up ? ~1u : ~2u;
        // Seen from the far side the way around runs backwards, so the lower disc swaps two
        // corners.
        for (std::uint32_t i = middle + 1; i < middle + 1 + around; i += step)
            up ? Triangle(middle, i, i + step) : Triangle(middle, i + step, i);
    }
};

SBox3 Around(const double3& centre, const double3& half) { return {centre - half, centre + half}; }

} // namespace

template <class T>
SBox3 Torus<T>::ModelBox() const {
    const double minor = double(mMinorRadius);
    // The tube's middle circle, widened by the tube on all sides: radii 3 and 1 about z give half
    // sizes (4, 4, 1).
    return Around(double3(mCentre),
                  Spread(Normalize(double3(mNormal))) * double(mMajorRadius) + double3(minor, minor, minor));
}
template <class T>
AutoPtr<ASolid<T>> Torus<T>::Unit() const {
    return new Torus({}, 1, T(Proportion()), {0, 0, 1});
}
template <class T>
Matrix4<double> Torus<T>::FromUnit() const {
    // One scale for all three axes, or the tube would not stay round: radii 3 and 1 come from the
    // unit torus with 1 and 1/3.
    return Frame(double3(mNormal)).At(double3(mCentre), double(mMajorRadius), double(mMajorRadius));
}
template <class T>
void Torus<T>::Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals,
                           std::vector<std::uint32_t>& indices, std::uint32_t corners, std::uint32_t step,
                           std::vector<std::uint32_t>* facets) const {
    Surface<T> out{positions, normals, indices, corners, step, facets};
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
Matrix4<double> TurnedSolid<T>::FromUnit() const {
    const Frame frame{mAxis};
    // The unit solids reach from -0.5 to 0.5, so their middle goes halfway up the axis: with
    // length 4, z = 0.5 ends 2 above that, at the top.
    return frame.At(mBase + frame.z * (mLength / 2), mRadius, mLength);
}

template <class T>
SBox3 Cylinder<T>::ModelBox() const {
    const double3 axis = Normalize(this->mAxis), half = Spread(axis) * this->mRadius;
    SBox3 box = Around(this->mBase, half);
    box.IncludeBox(Around(this->mBase + axis * this->mLength, half));
    return box;
}
template <class T>
AutoPtr<ASolid<T>> Cylinder<T>::Unit() const {
    return new Cylinder({0, 0, T(-0.5)}, {0, 0, 1}, 1, 1);
}
template <class T>
void Cylinder<T>::Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals,
                              std::vector<std::uint32_t>& indices, std::uint32_t corners, std::uint32_t step,
                              std::vector<std::uint32_t>* facets) const {
    Surface<T> out{positions, normals, indices, corners, step, facets};
    const Frame frame{this->mAxis};
    const double3 base = this->mBase, top = base + frame.z * this->mLength;
    const auto first = static_cast<std::uint32_t>(positions.size());
    // Base before top: Rows needs the next row on the left, and the other order would turn the
    // side inside out.
    for (const double3& centre : {base, top})
        for (std::uint32_t i = 0; i <= out.around; ++i)
            out.Add(centre + frame.Around(i, out.around) * this->mRadius, frame.Around(i, out.around));
    out.Rows(first, 2);
    out.Disc(base, frame, this->mRadius, false);
    out.Disc(top, frame, this->mRadius, true);
}

template <class T>
SBox3 Cone<T>::ModelBox() const {
    const double3 axis = Normalize(this->mAxis);
    SBox3 box = Around(this->mBase, Spread(axis) * this->mRadius);
    box.IncludePoint(this->mBase + axis * this->mLength);
    return box;
}
template <class T>
AutoPtr<ASolid<T>> Cone<T>::Unit() const {
    return new Cone({0, 0, T(-0.5)}, {0, 0, 1}, 1, 1);
}
template <class T>
void Cone<T>::Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals,
                          std::vector<std::uint32_t>& indices, std::uint32_t corners, std::uint32_t step,
                          std::vector<std::uint32_t>* facets) const {
    Surface<T> out{positions, normals, indices, corners, step, facets};
    const Frame frame{this->mAxis};
    const double3 base = this->mBase;
    const auto first = static_cast<std::uint32_t>(positions.size());
    for (std::uint32_t i = 0; i <= out.around; ++i) {
        const double3 outward = frame.Around(i, out.around);
        // Square to the slope, which runs inward by the radius while it rises by the length:
        // radius 3 and length 4 give (4, 3), that is (0.8, 0.6) once Add has normalized it.
        out.Add(base + outward * this->mRadius, outward * this->mLength + frame.z * this->mRadius);
    }
    // Every line to the tip has a normal of its own there: that of the tip counts so little that they keep it.
    constexpr float kFaint = 1e-4f;
    const std::uint32_t tip = out.Add(base + frame.z * this->mLength, frame.z);
    // Scaled after Add, which would bring it back to length 1.
    normals.back() = normals.back() * kFaint;
    for (std::uint32_t i = 0; i < out.around; i += step) {
        out.Facet(0, i);
        out.Triangle(first + i, first + i + step, tip);
    }
    out.Disc(base, frame, this->mRadius, false);
}

template <class T>
SBox3 Box<T>::ModelBox() const {
    SBox3 box;
    // The bits of i pick the edges to add: 5 is binary 101, so edges 0 and 2. Slanted edges are
    // why all eight corners are tried.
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
                         std::vector<std::uint32_t>& indices, std::uint32_t, std::uint32_t,
                         std::vector<std::uint32_t>*) const {
    Surface<T> out{positions, normals, indices};
    const double3 e[3] = {double3(mEdge[0]), double3(mEdge[1]), double3(mEdge[2])};
    // Edges may come in left-handed order; then the cross products below point the other way and
    // need the opposite swap.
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
AutoPtr<ASolid<T>> Sphere<T>::Unit() const {
    return new Sphere({}, 1);
}
template <class T>
Matrix4<double> Sphere<T>::FromUnit() const {
    // The Frame of z is a quarter turn, not the identity; as corners come in multiples of 4, they
    // still land on corners.
    return Frame(double3(0, 0, 1)).At(double3(mCentre), double(mRadius), double(mRadius));
}
template <class T>
void Sphere<T>::Triangulate(std::vector<Vec3<T>>& positions, std::vector<float3>& normals,
                            std::vector<std::uint32_t>& indices, std::uint32_t corners, std::uint32_t step,
                            std::vector<std::uint32_t>* facets) const {
    Surface<T> out{positions, normals, indices, corners, step, facets};
    const Frame frame{double3(0, 0, 1)};
    const std::uint32_t rows = out.around / 2;
    const auto first = static_cast<std::uint32_t>(positions.size());
    for (std::uint32_t row = 0; row <= rows; ++row) {
        // From pole to pole: row 0 is -90 degrees, row 12 of 24 the equator. Both poles are whole
        // rows of one repeated point, which is why Rows is told they are pointed.
        const double angle = std::numbers::pi * (double(row) / rows - 0.5);
        for (std::uint32_t i = 0; i <= out.around; ++i) {
            const double3 normal = frame.Around(i, out.around) * std::cos(angle) + frame.z * std::sin(angle);
            out.Add(double3(mCentre) + normal * double(mRadius), normal);
        }
    }
    out.Rows(first, rows + 1, true);
}

// The bodies stand in this source file, so a solid of another T would compile elsewhere but fail
// to link.
#define VYR_SOLIDS(T)                                                                                                  \
    template class TurnedSolid<T>;                                                                                     \
    template class Torus<T>;                                                                                           \
    template class Cylinder<T>;                                                                                        \
    template class Cone<T>;                                                                                            \
    template class Box<T>;                                                                                             \
    template class Sphere<T>;
VYR_SOLIDS(float)
VYR_SOLIDS(double)

} // namespace VYR::Objects
