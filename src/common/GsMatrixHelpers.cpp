/*
 * Converts matrices between the host's layout and the older library's, builds the viewing and
 * device matrices, and measures how large a model unit appears on the device. The two converters
 * swap row and column, while the builders work directly in the older form. The measuring functions
 * fall back to infinity, a tolerance or 1 where a projection gives no usable length.
 */
#include "common/GsMatrixHelpers.h"

#include "common/GsBounds.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

KV_Matrix toKvMatrix(const ZxGeMatrix3d& matrix) {
    double rows[4][4];
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            rows[column][row] = matrix(row, column);
    KV_Matrix result;
    result.writable_double().set(rows);
    return result;
}

ZxGeMatrix3d copyKvMatrixToGeMatrix(const KV_Matrix& matrix) {
    ZxGeMatrix3d result;
    const auto copy = [&]<class Data>(const Data& data) {
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column)
                result(column, row) = data.Data::element(row, column);
    };
    // The cast has to fit how the handle stores its numbers, which precision() tells; an empty
    // handle skips both copies.
    if (matrix && matrix->precision())
        copy(static_cast<const KV_Matrix_Double_Data&>(*matrix.get()));
    else if (matrix)
        copy(static_cast<const KV_Matrix_Single_Data&>(*matrix.get()));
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
    // The shift comes first, because the eye is given in world coordinates and not along the new
    // axes.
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
    // Without stretching, the field keeps its shape and one side is shortened: a viewport 800 wide
    // and 400 high has the aspect 0.5, so with square pixels and a field aspect of 1, sx shrinks
    // from 400 to 200 and equals sy.
    if (!stretch) {
        if (fieldAspect >= deviceAspect)
            sx *= deviceAspect / fieldAspect;
        else
            sy *= fieldAspect / deviceAspect;
    }
    const double maxDepth = depthBits < 32 ? std::ldexp(1.0, depthBits) - 1 : 2147483647.0;
    double sz = 10 * sy;
    double tz = 0;
    // In a parallel view the depths -1 to 1 fill the range from 0 to maxDepth. In perspective,
    // depth 1 lands on maxDepth and depthScale sets how much of the range one unit of depth takes.
    if (depthBits != 0) {
        sz = maxDepth * (perspective ? depthScale : 0.5);
        tz = perspective ? maxDepth - sz : sz;
    }
    // The sum is taken in 64 bits, where two large 32-bit edges can't overflow.
    const float centreX = float(int64_t(left) + right) * 0.5f;
    const float centreY = float(int64_t(top) + bottom) * 0.5f;
    KV_Matrix result;
    KV_Matrix_Double_Data& data = result.writable_double();
    data.scale(sx, sy, sz);
    data.translate(centreX, centreY, tz);
    return result;
}

// Only a step one unit long gives model units per device unit: if it covers 4 device units, the
// answer is 0.25.
double inverseProjectedLength(const ZxGePoint3d& point, const ZxGeVector3d& step, const ZxGeMatrix3d& matrix) {
    const double weight = matrix(3, 0) * point.x + matrix(3, 1) * point.y + matrix(3, 2) * point.z + matrix(3, 3);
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
    // Axes of length 2 and projection scales of 100 give 1/200 = 0.005; the tolerance keeps a
    // vanishing scale from dividing by zero.
    return 1 / std::max(std::abs((projection(0, 0) + projection(1, 1)) / 2 * scale), ZxGeTol().equalVector);
}

std::vector<float> gaussianKernel(double scale, double offset, double sigma, int32_t count, double step) {
    std::vector<float> weights;
    float sum = 0;
    for (int32_t i = 0; i < count; ++i) {
        // The middle sample is count / 2 in whole numbers: with a step of 1 and no offset, five
        // samples run from -2 to 2, four from -2 to 1.
        const double x = (i - count / 2) / step - offset;
        const double variance = sigma * sigma;
        weights.push_back(float(std::exp(-x * x / (2 * variance)) / std::sqrt(2 * std::numbers::pi * variance)));
        sum += weights.back();
    }
    for (float& weight : weights)
        weight = float(weight / sum * scale);
    return weights;
}

ZxGePoint2d pixelsPerUnit(const ZxGePoint3d& point, const GsLineOfSight& sight, const ZxGeMatrix3d& toField,
                          const ZxGeMatrix3d& toDevice) {
    const ZxGeVector3d direction = (sight.target - sight.eye).normal(sight.tolerance);
    const ZxGeVector3d side = sight.up.crossProduct(direction).normal(sight.tolerance);
    const ZxGeVector3d up = direction.crossProduct(side).normal(sight.tolerance); // as the screen shows it
    const auto length = [&](const ZxGeVector3d& axis, double& result) {
        const ZxGePoint3d ends[2] = {point - axis * 0.5, point + axis * 0.5};
        for (const ZxGePoint3d& end : ends) {
            const double weight = toField(3, 0) * end.x + toField(3, 1) * end.y + toField(3, 2) * end.z + toField(3, 3);
            if (std::abs(weight) <= double(1e-12f))
                return false;
        }
        const ZxGeVector3d shown = toDevice * (toField * ends[1] - toField * ends[0]);
        result = std::hypot(shown.x, shown.y); // the depth is no length
        return true;
    };
    ZxGePoint2d scale{1, 1};
    // If the side axis fails, the other isn't tried and both stay 1; if only the up axis fails, x
    // keeps its measured value.
    if (length(side, scale.x))
        length(up, scale.y);
    return scale;
}

bool isFiniteNumber(double value) noexcept { return std::isfinite(value); }

bool isFinitePoint(const ZxGePoint3d& point) noexcept {
    return isFiniteNumber(point.x) && isFiniteNumber(point.y) && isFiniteNumber(point.z);
}

GsBounds transformBoxByMatrix(const GsBounds& box, const ZxGeMatrix3d& matrix) {
    if (box.isEmpty())
        return box;
    // Starts as the translated origin; then each matrix entry adds its smaller product to the
    // minimum and its larger one to the maximum, which spares transforming eight corners. An entry
    // of -2 over a range from 1 to 3 adds -6 and -2.
    GsBounds result({matrix(0, 3), matrix(1, 3), matrix(2, 3)}, {matrix(0, 3), matrix(1, 3), matrix(2, 3)});
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) {
            const double a = matrix(i, j) * box.min[j];
            const double b = matrix(i, j) * box.max[j];
            result.min[i] += std::min(a, b);
            result.max[i] += std::max(a, b);
        }
    return result;
}
