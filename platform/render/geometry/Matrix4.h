// Row-vector 4 x 4 matrix, p' = p * M, translation in the fourth row, first factor applies first. Identity by default.
#pragma once

#include "render/geometry/Vec.h"
#include "render/objects/ARefCounted.h"

#include <cstring>

namespace VYR::Objects {

template <class T>
struct Matrix4 {
    // Indexed [row][column] and stored row by row, an order that Data() and the constructor from
    // sixteen values share. Translation sits at places 12 to 14.
    T m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

    Matrix4() = default;
    // Needs sixteen readable values; there is no check for null.
    explicit Matrix4(const T* sixteen) { std::memcpy(m, sixteen, sizeof m); }
    template <class U>
    explicit Matrix4(const Matrix4<U>& other) {
        for (int r = 0; r < 4; ++r)
            for (int c = 0; c < 4; ++c)
                m[r][c] = static_cast<T>(other.m[r][c]);
    }
    const T* Data() const { return &m[0][0]; }

// Names count from 1 and indices from 0, so M41 is m[3][0], the x translation.
#define VYR_ELEMENT(name, r, c)                                                                                        \
    T& name() { return m[r][c]; }                                                                                      \
    T name() const { return m[r][c]; }
    VYR_ELEMENT(M11, 0, 0)
    VYR_ELEMENT(M12, 0, 1)
    VYR_ELEMENT(M13, 0, 2)
    VYR_ELEMENT(M14, 0, 3)
    VYR_ELEMENT(M21, 1, 0)
    VYR_ELEMENT(M22, 1, 1)
    VYR_ELEMENT(M23, 1, 2)
    VYR_ELEMENT(M24, 1, 3)
    VYR_ELEMENT(M31, 2, 0)
    VYR_ELEMENT(M32, 2, 1)
    VYR_ELEMENT(M33, 2, 2)
    VYR_ELEMENT(M34, 2, 3)
    VYR_ELEMENT(M41, 3, 0)
    VYR_ELEMENT(M42, 3, 1)
    VYR_ELEMENT(M43, 3, 2)
    VYR_ELEMENT(M44, 3, 3)
#undef VYR_ELEMENT

    // The arguments may be the target itself.
    void SetMultiply(const Matrix4& a, const Matrix4& b) { *this = a * b; }
    // Builds the product in a local, which is what lets SetMultiply write over its own arguments.
    // Order matters: moving by 1 and then scaling by 2 takes x = 0 to 2, the reverse takes it to
    // 1.
    Matrix4 operator*(const Matrix4& b) const {
        Matrix4 result;
        for (int r = 0; r < 4; ++r)
            for (int c = 0; c < 4; ++c)
                result.m[r][c] = m[r][0] * b.m[0][c] + m[r][1] * b.m[1][c] + m[r][2] * b.m[2][c] + m[r][3] * b.m[3][c];
        return result;
    }
    // Compares elements exactly, without tolerance; a NaN makes a matrix unequal even to itself.
    bool operator==(const Matrix4&) const = default;

    // A singular matrix has the identity as its inverse.
    Matrix4 Inverse() const;

    // With translation, without perspective division.
    Vec3<T> TransformPoint(const Vec3<T>& p) const {
        return {p.x * m[0][0] + p.y * m[1][0] + p.z * m[2][0] + m[3][0],
                p.x * m[0][1] + p.y * m[1][1] + p.z * m[2][1] + m[3][1],
                p.x * m[0][2] + p.y * m[1][2] + p.z * m[2][2] + m[3][2]};
    }
    // Leaves out the fourth row, so directions turn and scale but do not move.
    Vec3<T> TransformVector(const Vec3<T>& v) const {
        return {v.x * m[0][0] + v.y * m[1][0] + v.z * m[2][0], v.x * m[0][1] + v.y * m[1][1] + v.z * m[2][1],
                v.x * m[0][2] + v.y * m[1][2] + v.z * m[2][2]};
    }
    // Keeps w as it comes out; after a perspective matrix the caller still has to divide by it.
    Vec4<T> Transform(const Vec4<T>& v) const {
        Vec4<T> result;
        for (int c = 0; c < 4; ++c)
            result[c] = v.x * m[0][c] + v.y * m[1][c] + v.z * m[2][c] + v.w * m[3][c];
        return result;
    }

    // +z points away from the eye along the direction, x to the viewer's left in a right-handed world.
    template <class U>
    static Matrix4<U> ComputeViewMatrix(const Vec3<U>& eye, const Vec3<U>& direction, const Vec3<U>& up) {
        // A direction that normalizes to zero is replaced by +z, so the axes below can still be
        // built.
        Vec3<U> z = Normalize(direction);
        if (z == Vec3<U>())
            z = {0, 0, 1};
        Vec3<U> x = Cross(Normalize(up), z);
        // With `up` along the direction the cross product vanishes. The y axis takes its place, or
        // the x axis when the direction is itself close to y.
        if (Length(x) < U(1e-6))
            x = Cross(std::abs(z.y) < U(0.9) ? Vec3<U>(0, 1, 0) : Vec3<U>(1, 0, 0), z);
        x = Normalize(x);
        // Already of unit length, as z and x are unit vectors at right angles.
        const Vec3<U> y = Cross(z, x);
        Matrix4<U> result;
        // The axes fill the columns because points are rows: each result coordinate is then the
        // dot product with one axis.
        for (int r = 0; r < 3; ++r) {
            result.m[r][0] = x[r];
            result.m[r][1] = y[r];
            result.m[r][2] = z[r];
        }
        // Moves the eye to the origin: its dot product with each axis cancels against this row.
        result.m[3][0] = -Dot(x, eye);
        result.m[3][1] = -Dot(y, eye);
        result.m[3][2] = -Dot(z, eye);
        return result;
    }
    // Depth near..far goes to 0..1; x is mirrored unless `handed`.
    template <class U>
    static Matrix4<U> ComputeOrthoProjection(U width, U height, U near, U far, bool handed) {
        // Width, height and far - near must not be 0. With near 1 and far 5, depth 1 gives 0.25 -
        // 0.25 = 0 and depth 5 gives 1.25 - 0.25 = 1.
        Matrix4<U> result;
        result.m[0][0] = (handed ? 2 : -2) / width;
        result.m[1][1] = 2 / height;
        result.m[2][2] = 1 / (far - near);
        result.m[3][2] = -near / (far - near);
        return result;
    }
    // Full vertical angle in radians; x is not mirrored.
    template <class U>
    static Matrix4<U> ComputeFOVProjection(U fov, U aspect, U near, U far) {
        // w receives the view depth, so dividing by it shrinks what is far away. With near 1 and
        // far 5, depth 5 gives z = 6.25 - 1.25 = 5 and w = 5, hence 1; depth 1 gives 0.
        Matrix4<U> result;
        result.m[1][1] = 1 / std::tan(fov / 2);
        result.m[0][0] = result.m[1][1] / aspect;
        result.m[2][2] = far / (far - near);
        result.m[2][3] = 1;
        result.m[3][2] = -near * far / (far - near);
        result.m[3][3] = 0;
        return result;
    }
};

// Matrix4.cpp holds these instantiations together with the body of Inverse, so another element
// type would find no Inverse to link.
extern template struct Matrix4<float>;
extern template struct Matrix4<double>;

// A matrix that several nodes or items hold.
class SharedMatrix : public ARefCounted, public ADevMatrix {
    VYR_INTERFACE(SharedMatrix, ARefCounted, L"SharedMatrix")
    SharedMatrix() = default;
    explicit SharedMatrix(const ADevMatrix& matrix) : ADevMatrix(matrix) {}

    // The cast picks the comparison of the matrix base, so the reference count plays no part.
    bool Equals(const ADevMatrix& other) const { return static_cast<const ADevMatrix&>(*this) == other; }
};

} // namespace VYR::Objects
