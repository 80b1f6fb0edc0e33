// How distances from a plane change from pixel to pixel for what lies square to the view, as the width of lines does.
#pragma once

#include "render/device/ADrawContext.h"
#include "render/geometry/Matrix4.h"

#include <algorithm>

namespace VYR::Devices {

class PixelSteps {
public:
    PixelSteps() = default;
    explicit PixelSteps(const ADrawContext& context) {
        const Matrix4<double> back = context.ExactViewProjection().Inverse();
        const SBox2 view = context.Viewport();
        const double size[] = {std::max(1.0, double(view.maxX) - view.minX),
                               std::max(1.0, double(view.maxY) - view.minY)};
        for (int axis = 0; axis < 2; ++axis)
            mSteps[axis] = double3(back.m[axis][0], back.m[axis][1], back.m[axis][2]) * (2 / size[axis]);
    }
    // To the right and up, for each unit of the place's fourth coordinate in clip space.
    double4 Of(const double4& plane) const {
        const double3 normal(plane.x, plane.y, plane.z);
        return {Dot(normal, mSteps[0]), Dot(normal, mSteps[1]), 0, 0};
    }

private:
    double3 mSteps[2];
};

} // namespace VYR::Devices
