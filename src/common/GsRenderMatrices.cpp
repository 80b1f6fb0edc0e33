/*
 * Converts matrices between the older library and the render library and applies them to points.
 * Points are computed in double, but with matrix elements already rounded to float.
 */
#include "common/GsRenderMatrices.h"

#include "render/geometry/AModel.h"

using namespace VYR::Objects;

void copyMatrixToFloat4x4(const KV_Matrix& matrix, float (&elements)[16]) {
    // Element 7 is row 1, column 3. Without a matrix, i % 5 == 0 picks 0, 5, 10 and 15, the
    // diagonal.
    for (int i = 0; i < 16; ++i)
        elements[i] = matrix ? float(matrix->element(i / 4, i % 4)) : float(i % 5 == 0);
}

AutoPtr<SharedMatrix> makeSharedMatrix(const KV_Matrix& matrix) {
    float elements[16];
    copyMatrixToFloat4x4(matrix, elements);
    return new SharedMatrix(ADevMatrix(elements));
}

KV_Matrix toKvMatrix(const Matrix4<double>& matrix) {
    KV_Matrix result;
    result.writable_double().set(matrix.m);
    return result;
}

double3 transformPointByDevMatrix(const ADevMatrix& matrix, const double3& p) {
    // Row 3 holds the translation: with 5, 0, 0 there and an identity otherwise, (1, 2, 3) becomes
    // (6, 2, 3). The fourth column is ignored, so there is no perspective division.
    const auto column = [&](int i) {
        return double(matrix.m[0][i]) * p.x + double(matrix.m[1][i]) * p.y + double(matrix.m[2][i]) * p.z +
               double(matrix.m[3][i]);
    };
    return {column(0), column(1), column(2)};
}

void transformPolypointByMatrix(PointArray<double>& points, const KV_Matrix& matrix) {
    const AutoPtr<SharedMatrix> shared = makeSharedMatrix(matrix);
    for (int i = 0; i < points.Count(); ++i)
        points[i] = transformPointByDevMatrix(*shared, points[i]);
}
