// Cameras: view and projection as row-vector matrices in double precision. Made on any thread, not changed while drawn
// with.
#pragma once

#include "render/geometry/ALocale.h"
#include "render/objects/AAttachable.h"

namespace VYR::Devices {

class IRenderCamera : public ARefCounted {};

class ARenderCamera : public IRenderCamera, public AAttachable {
public:
    ARenderCamera() = default;
    // The projection is used as given, x mirrored or not.
    ARenderCamera(const Matrix4<double>& view, ALocaleStrategy* strategy, const Matrix4<double>& projection)
        : mView(view), mProjection(projection), mStrategy(strategy) {}

    const Matrix4<double>& ViewMatrix() const { return mView; }
    void ViewMatrix(const Matrix4<double>& matrix, ALocaleStrategy* strategy = nullptr);
    const Matrix4<double>& ProjectionMatrix() const { return mProjection; }
    void ProjectionMatrix(const Matrix4<double>& matrix) { mProjection = matrix; }
    ALocale* Locale() const { return mStrategy ? mStrategy->Locale() : nullptr; }

    // Inverse of the view: rows x axis, y axis, z axis, eye.
    Matrix4<double> WorldMatrix() const { return mView.Inverse(); }
    float3 Position() const;
    float3 Direction() const;
    float3 Right() const;
    // Width of the view in world units at the target distance.
    double HorizontalExtent() const;
    void TargetDistance(float distance) { mTargetDistance = distance; }
    float TargetDistance() const { return mTargetDistance; }
    float Near() const;
    float Far() const;

    void CopyView(const ARenderCamera& other);
    // Sets view, projection and locale on the context.
    void Activate(ADrawContext& context);

private:
    Matrix4<double> mView, mProjection;
    AutoPtr<ALocaleStrategy> mStrategy;
    float mTargetDistance = 1;
};

} // namespace VYR::Devices
