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
        sz = maxDepth * (perspective ? depthScale : 0.5);
        tz = perspective ? maxDepth - sz : sz;
    }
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
    return 1 / std::max(std::abs((projection(0, 0) + projection(1, 1)) / 2 * scale), ZxGeTol().equalVector);
}

bool decomposeTransform(const ZxGeMatrix3d& matrix, ZxGeVector3d& scale, ZxGeVector3d& rotation,
                        ZxGeVector3d& translation) {
    const double weight = matrix(3, 3);
    if (weight == 0)
        return false;
    ZxGeMatrix3d normalised;
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 4; ++column)
            normalised(row, column) = matrix(row, column) / weight;
    if (normalised.det() == 0)
        return false;
    ZxGePoint3d origin;
    ZxGeVector3d c0, c1, c2;
    normalised.getCoordSystem(origin, c0, c1, c2);
    translation = origin - ZxGePoint3d();
    constexpr double least = 1e-50;
    if (c0.length() <= least || c1.length() <= least || c2.length() <= least)
        return false;

    const auto unit = [](ZxGeVector3d& axis) {
        const double length = axis.length();
        axis.normalize({0, 0});
        return length;
    };
    scale.x = unit(c0);
    c1 = c1 - c0 * c0.dotProduct(c1);
    scale.y = unit(c1);
    c2 = c2 - c0 * c0.dotProduct(c2);
    c2 = c2 - c1 * c1.dotProduct(c2);
    scale.z = unit(c2);

    // An axis that stands at a right angle to its old place has no sign of its own and counts as not mirrored.
    const auto signedScale = [](double size, double along) {
        const double value = along < 0 ? -size : size;
        return std::abs(value) < 1e-15 ? 1e-15 : value;
    };
    scale = {signedScale(scale.x, c0.x), signedScale(scale.y, c1.y), signedScale(scale.z, c2.z)};

    rotation.y = std::asin(std::clamp(-c0.z, -1.0, 1.0));
    if (std::cos(rotation.y) < 1e-12) { // the other two angles turn about one axis
        rotation.x = std::atan2(c1.x, std::abs(c1.y));
        rotation.z = 0;
    } else {
        rotation.x = std::atan2(c1.z, std::abs(c2.z));
        rotation.z = std::atan2(c0.y, std::abs(c0.x));
    }
    return true;
}

double visibleExtentSize(const GsBounds& box, const ZxGeMatrix3d& model, const ZxGeMatrix3d& device,
                         const GsIntRect& deviceRect) {
    if (box.isEmpty())
        return 0;
    const GsBounds world = transformBoxByMatrix(box, model);
    const double diagonal =
        std::hypot(world.max[0] - world.min[0], world.max[1] - world.min[1], world.max[2] - world.min[2]);
    const GsBounds seen = transformBoxByMatrix(world, device);
    const auto pixel = [](double value) {
        constexpr double most = 1 << 26;
        return value == value ? int32_t(std::clamp(value, -most, most - 1)) : 0;
    };
    const GsIntRect rect{pixel(seen.min[0]), pixel(seen.min[1]), pixel(seen.max[0]), pixel(seen.max[1])};
    const auto halfGirth = [](const GsIntRect& r) { return double(r.maxX) - r.minX + (double(r.maxY) - r.minY); };
    GsIntRect shown = rect;
    intersectIntRect(shown, deviceRect);
    if (halfGirth(rect) == 0 || shown == GsIntRect() || shown == rect)
        return diagonal;
    return diagonal * std::max(0.1, 3 * halfGirth(shown) / (4 * halfGirth(rect)));
}

std::vector<float> gaussianKernel(double scale, double offset, double sigma, int32_t count, double step) {
    std::vector<float> weights;
    float sum = 0;
    for (int32_t i = 0; i < count; ++i) {
        const double x = (i - count / 2) / step - offset;
        const double variance = sigma * sigma;
        weights.push_back(float(std::exp(-x * x / (2 * variance)) / std::sqrt(2 * std::numbers::pi * variance)));
        sum += weights.back();
    }
    for (float& weight : weights)
        weight = float(weight / sum * scale);
    return weights;
}

std::array<ZxGePoint3d, 4> groundPlaneCorners(const GsPlaneFrame& frame, const ZxGeVector3d& direction) {
    const ZxGePoint3d centre = frame.origin + direction.normal() * frame.origin.distanceTo(frame.target);
    const ZxGeVector3d first = frame.firstAxis.normal() * (frame.firstSize / 2);
    const ZxGeVector3d second = frame.secondAxis.normal() * (frame.secondSize / 2);
    return {centre + first + second, centre + first - second, centre - first - second, centre - first + second};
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
