/*
 * Derives a camera's place, axes, extent and depth range from its matrices at each call, so
 * nothing goes stale when one is replaced. With row vectors the view's columns are the camera's
 * axes in world space, and its inverse holds the eye. Activate passes the same matrices on to a
 * context.
 */
#include "render/device/ARenderCamera.h"

#include "render/device/ADrawContext.h"

#include <cmath>

namespace VYR::Devices {

void ARenderCamera::ViewMatrix(const Matrix4<double>& matrix, ALocaleStrategy* strategy) {
    mView = matrix;
    // Null keeps the strategy set before.
    if (strategy)
        mStrategy = strategy;
}

float3 ARenderCamera::Position() const {
    const Matrix4<double> world = WorldMatrix();
    return float3(double3(world.m[3][0], world.m[3][1], world.m[3][2]));
}
float3 ARenderCamera::Direction() const { return float3(double3(mView.m[0][2], mView.m[1][2], mView.m[2][2])); }
float3 ARenderCamera::Right() const {
    // The view's x axis points left unless the projection leaves it as it is.
    const double side = mProjection.m[0][0] < 0 ? -1 : 1;
    return float3(double3(mView.m[0][0], mView.m[1][0], mView.m[2][0]) * side);
}

double ARenderCamera::HorizontalExtent() const {
    const double scale = std::abs(mProjection.m[0][0]);
    if (scale == 0)
        return 0;
    // With m[2][3] = 1, m[3][3] = 0, distance 10 and a scale of 2, w is 10 and the width 10.
    const double w = mProjection.m[2][3] * mTargetDistance + mProjection.m[3][3];
    return 2 * w / scale;
}

// Depth z' / w' is 0 at the near plane and 1 at the far one.
float ARenderCamera::Near() const {
    const double slope = mProjection.m[2][2];
    return slope == 0 ? 0 : static_cast<float>(-mProjection.m[3][2] / slope);
}
float ARenderCamera::Far() const {
    const double slope = mProjection.m[2][2] - mProjection.m[2][3];
    // Solves z' = w' for z.
    return slope == 0 ? 0 : static_cast<float>((mProjection.m[3][3] - mProjection.m[3][2]) / slope);
}

// Strategy and target distance stay this camera's own.
void ARenderCamera::CopyView(const ARenderCamera& other) {
    mView = other.mView;
    mProjection = other.mProjection;
}

void ARenderCamera::Activate(ADrawContext& context) {
    context.ViewLocaleMatrix(mView);
    context.ProjectionMatrix(mProjection);
    context.ViewLocale(Locale());
}

} // namespace VYR::Devices
