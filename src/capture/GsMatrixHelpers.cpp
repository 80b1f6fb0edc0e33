/*
 * Converts matrices between the host's form and the graphics kit's, and builds the viewing and
 * device matrices from plain numbers. The two forms are transposes of each other, so both
 * converters swap rows and columns. The last two functions measure how large a model length comes
 * out after projection, and both guard their division against zero.
 */
#include "capture/GsMatrixHelpers.h"

#include <algorithm>
#include <cmath>
#include <limits>

// The host keeps a translation in its last column, the kit in its last row: a 5 at (0, 3) lands in
// rows[3][0].
KV_Matrix toKvMatrix(const ZxGeMatrix3d& matrix) {
    double rows[4][4];
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            rows[column][row] = matrix(row, column);
    KV_Matrix result;
    result.writable_double().set(rows);
    return result;
}

ZxGeMatrix3d toGeMatrix(const KV_Matrix& matrix) {
    ZxGeMatrix3d result;
    // A null matrix skips the copy and gives the result as it was default-constructed.
    if (matrix)
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column)
                result(column, row) = matrix->element(row, column);
    return result;
}

KV_Matrix multiplyKvMatrix(const KV_Matrix& a, const KV_Matrix& b) {
    KV_Matrix result;
    a.multiply(b, result);
    return result;
}

KV_Matrix translationKvMatrix(double x, double y, double z) {
    KV_Matrix result;
    result.writable_double().translate(x, y, z);
    return result;
}

KV_Matrix buildViewingMatrix(const ZxGePoint3d& eye, const ZxGeVector3d& x, const ZxGeVector3d& y,
                             const ZxGeVector3d& z) {
    KV_Matrix result;
    KV_Matrix_Double_Data& data = result.writable_double();
    // The eye goes to the origin first; after the change of basis the offset would have to be
    // given along the new axes.
    data.translate(-eye.x, -eye.y, -eye.z);
    data.change_basis({x.x, x.y, x.z}, {y.x, y.y, y.z}, {z.x, z.y, z.z});
    return result;
}

KV_Matrix buildDeviceMatrix(int32_t depthBits, int32_t left, int32_t top, int32_t right, int32_t bottom,
                            double pixelAspect, double fieldAspect, double depthScale, bool stretch, bool perspective) {
    const double width = double(right) - left;
    const double height = double(top) - bottom;
    const double deviceAspect = width == 0 ? 1.0 : height / (width * pixelAspect);
    double sx = width / 2;
    double sy = height / 2;
    // Without stretching, one axis shrinks to keep the field's height-to-width ratio. A 200 by 100
    // window with square pixels has deviceAspect 0.5; for fieldAspect 1, sx drops from 100 to 50
    // and equals sy.
    if (!stretch) {
        if (fieldAspect >= deviceAspect)
            sx *= deviceAspect / fieldAspect;
        else
            sy *= fieldAspect / deviceAspect;
    }
    const double maxDepth = depthBits < 32 ? std::ldexp(1.0, depthBits) - 1 : 2147483647.0;
    double sz = 10 * sy;
    double tz = 0;
    if (depthBits != 0) {
        // Parallel views map depths -1 to 1 onto 0 to maxDepth: with 24 bits both sz and tz are
        // 8388607.5. In perspective, depth 1 still lands on maxDepth.
        sz = maxDepth * (perspective ? depthScale : 0.5);
        tz = perspective ? maxDepth - sz : sz;
    }
    // Widened before adding, since the sum of two large int32_t edges could overflow.
    const float centreX = float(int64_t(left) + right) * 0.5f;
    const float centreY = float(int64_t(top) + bottom) * 0.5f;
    KV_Matrix result;
    KV_Matrix_Double_Data& data = result.writable_double();
    data.scale(sx, sy, sz);
    data.translate(centreX, centreY, tz);
    return result;
}

double inverseProjectedLength(const ZxGePoint3d& point, const ZxGeVector3d& step, const ZxGeMatrix3d& matrix) {
    const double weight = matrix(3, 0) * point.x + matrix(3, 1) * point.y + matrix(3, 2) * point.z + matrix(3, 3);
    // A weight near zero would make the projection divide by almost nothing. That case and a step
    // that projects to no length both give infinity; a step projected to length 4 gives 0.25.
    if (std::abs(weight) > double(1e-12f)) {
        const double distance = (matrix * point).distanceTo(matrix * (point + step));
        if (distance > 0)
            return 1 / distance;
    }
    return std::numeric_limits<double>::infinity();
}

double unitsPerDeviceUnit(const ZxGeMatrix3d& model, const ZxGeMatrix3d& projection) {
    ZxGePoint3d origin;
    ZxGeVector3d x, y, z;
    model.getCoordSystem(origin, x, y, z);
    const double scale = (x.length() + y.length() + z.length()) / 3;
    // With model axes of length 2 and both diagonal terms 10, the result is 1 / 20 = 0.05. The
    // tolerance keeps the divisor above zero.
    return 1 / std::max(std::abs((projection(0, 0) + projection(1, 1)) / 2 * scale), ZxGeTol().equalVector);
}
