/*
 * Inverts a matrix by reducing it to the identity while the same row steps turn an identity beside
 * it into the inverse, and instantiates the float and double matrices.
 */
#include "render/geometry/Matrix4.h"

#include <utility>

namespace VYR::Objects {

template <class T>
Matrix4<T> Matrix4<T>::Inverse() const {
    // Gauss-Jordan elimination with the largest pivot, always in double precision.
    double a[4][8] = {};
    for (int r = 0; r < 4; ++r) {
        for (int c = 0; c < 4; ++c)
            a[r][c] = m[r][c];
        a[r][4 + r] = 1;
    }
    for (int column = 0; column < 4; ++column) {
        int pivot = column;
        for (int r = column + 1; r < 4; ++r)
            if (std::abs(a[r][column]) > std::abs(a[pivot][column]))
                pivot = r;
        // Negated so that a NaN pivot is caught too; {} is the identity.
        if (!(std::abs(a[pivot][column]) > 1e-300))
            return {};
        std::swap(a[column], a[pivot]);
        const double scale = 1 / a[column][column];
        for (double& value : a[column])
            value *= scale;
        // Clears the column above the pivot as well as below, so no back substitution follows.
        for (int r = 0; r < 4; ++r) {
            const double factor = a[r][column];
            if (r == column || factor == 0)
                continue;
            // Left of `column` the pivot row is already zero.
            for (int c = column; c < 8; ++c)
                a[r][c] -= factor * a[column][c];
        }
    }
    Matrix4 result;
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c)
            result.m[r][c] = static_cast<T>(a[r][4 + c]);
    return result;
}

template struct Matrix4<float>;
template struct Matrix4<double>;

} // namespace VYR::Objects
