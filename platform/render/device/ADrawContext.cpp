/*
 * Keeps each matrix in double precision for exact products and in single precision for readers of
 * ADevMatrix, and writes both together so that they agree. A new view or projection marks the
 * cached product stale, and ExactViewProjection rebuilds it on the next read. The other setters
 * store what the run draws or picks with.
 */
#include "render/device/ADrawContext.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/IRenderItem.h"
#include "render/effects/Lights.h"
#include "render/geometry/XPlaneSet.h"
#include "render/scene/ARegion.h"

namespace VYR::Devices {

ADrawContext::ADrawContext(AVirtualDevice* device) : mDevice(device) {}
ADrawContext::~ADrawContext() = default;

// The exact form is replaced even by an equal matrix, so callers that need full precision pass the
// double one.
void ADrawContext::WorldMatrix(const ADevMatrix& matrix) {
    mWorld = matrix;
    mExactWorld = Matrix4<double>(matrix);
}
void ADrawContext::WorldMatrix(const Matrix4<double>& matrix) {
    mWorld = ADevMatrix(matrix);
    mExactWorld = matrix;
}
void ADrawContext::ProjectionMatrix(const ADevMatrix& matrix) {
    // A matrix that was read here and comes back keeps its exact form.
    if (!(matrix == mProjection))
        ProjectionMatrix(Matrix4<double>(matrix));
}
void ADrawContext::ProjectionMatrix(const Matrix4<double>& matrix) {
    mProjection = ADevMatrix(matrix);
    mExactProjection = matrix;
    mViewProjectionValid = false;
}
void ADrawContext::ViewLocaleMatrix(const ADevMatrix& matrix) {
    if (!(matrix == mView))
        ViewLocaleMatrix(Matrix4<double>(matrix));
}
void ADrawContext::ViewLocaleMatrix(const Matrix4<double>& matrix) {
    mView = ADevMatrix(matrix);
    mExactView = matrix;
    mViewProjectionValid = false;
}
const Matrix4<double>& ADrawContext::ExactViewProjection() const {
    // This const read writes the cache, so two threads must not read one context at once.
    if (!mViewProjectionValid) {
        mViewProjection = mExactView * mExactProjection;
        mViewProjectionValid = true;
    }
    return mViewProjection;
}

void ADrawContext::ViewLocale(ALocale* locale) { mViewLocale = locale; }
void ADrawContext::WorldLocale(ALocale* locale) { mWorldLocale = locale; }
SBox2 ADrawContext::Viewport() const {
    // The device may have drawn another view since the one that is picked in.
    if (mRegion && mRegion->WindowWidth() > 0)
        return {0, 0, mRegion->WindowWidth(), mRegion->WindowHeight()};
    // With neither a region of positive width nor a device, the box is all zeros.
    return mDevice ? mDevice->Viewport() : SBox2{0, 0, 0, 0};
}

EffectInstance* ADrawContext::ActiveEffect() const {
    if (mOverride)
        return mOverride;
    return mItem ? mItem->EffectInst() : nullptr;
}

void ADrawContext::OverrideEffect(EffectInstance* effect) { mOverride = effect; }
void ADrawContext::Scheme(GraphicScheme* scheme) { mScheme = scheme; }
void ADrawContext::ClippingPlanes(APlaneSetBase* planes) { mPlanes = planes; }
void ADrawContext::ItemClippingPlanes(APlaneSetBase* planes) { mItemPlanes = planes; }
void ADrawContext::Region(ARegion* region) { mRegion = region; }

GraphicScheme* ADrawContext::EmptyGraphicScheme() {
    // Made on the first call and shared by all callers, so a change to it would show everywhere.
    static const AutoPtr<GraphicScheme> empty = new GraphicScheme;
    return empty;
}

} // namespace VYR::Devices
