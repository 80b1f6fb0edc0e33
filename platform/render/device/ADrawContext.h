// State of one drawing or picking run. Draw thread; the metafile painter makes its own on the main thread. Matrices are
// kept in double precision and answered in single.
#pragma once

#include "render/geometry/Matrix4.h"
#include "render/geometry/SBox.h"
#include "render/objects/AAttachable.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Devices {

class ADrawContext : public ARefCounted, public AAttachable {
public:
    explicit ADrawContext(AVirtualDevice* device); // may be null
    ~ADrawContext() override;
    AVirtualDevice* VirtualDevice() const { return mDevice.Get(); }

    const ADevMatrix& WorldMatrix() const { return mWorld; }
    void WorldMatrix(const ADevMatrix& matrix);
    void WorldMatrix(const Matrix4<double>& matrix);
    const Matrix4<double>& ExactWorldMatrix() const { return mExactWorld; }
    const ADevMatrix& ProjectionMatrix() const { return mProjection; }
    void ProjectionMatrix(const ADevMatrix& matrix);
    void ProjectionMatrix(const Matrix4<double>& matrix);
    // The view matrix.
    const ADevMatrix& ViewLocaleMatrix() const { return mView; }
    void ViewLocaleMatrix(const ADevMatrix& matrix);
    void ViewLocaleMatrix(const Matrix4<double>& matrix);
    const Matrix4<double>& ExactViewMatrix() const { return mExactView; }
    const Matrix4<double>& ExactProjectionMatrix() const { return mExactProjection; }
    const Matrix4<double>& ExactViewProjection() const;
    ALocale* ViewLocale() const { return mViewLocale.Get(); }
    void ViewLocale(ALocale* locale);
    ALocale* WorldLocale() const { return mWorldLocale.Get(); }
    void WorldLocale(ALocale* locale);
    ADevMatrix ViewProjection() const { return ADevMatrix(ExactViewProjection()); }
    // Extra transform before it.
    const ADevMatrix* ModelTransform() const { return nullptr; }

    SBox2 Viewport() const;
    bool ReversedDepth() const { return false; }

    // Set before an item is drawn; the effect is the override, else the item's.
    IRenderItem* ActiveItem() const { return mItem; }
    void ActiveItem(IRenderItem* item) { mItem = item; }
    // Whose item that is.
    Graphics::ARenderNode* ActiveNode() const { return mNode; }
    void ActiveNode(Graphics::ARenderNode* node) { mNode = node; }
    EffectInstance* ActiveEffect() const;
    EffectInstance* OverrideEffect() const { return mOverride.Get(); }
    void OverrideEffect(EffectInstance* effect);

    // For effects with an outside colour source.
    void ExtraColorAndAlpha(const float4& colour) { mExtraColor = colour; }
    const float4& ExtraColorAndAlpha() const { return mExtraColor; }
    GraphicScheme* Scheme() const { return mScheme.Get(); }
    void Scheme(GraphicScheme* scheme);
    static GraphicScheme* EmptyGraphicScheme();
    // Cut every world; together with the item's own at most 8 planes.
    APlaneSetBase* ClippingPlanes() const { return mPlanes.Get(); }
    void ClippingPlanes(APlaneSetBase* planes);
    APlaneSetBase* ItemClippingPlanes() const { return mItemPlanes.Get(); }
    void ItemClippingPlanes(APlaneSetBase* planes);
    void BackgroundColor(const float4& colour) { mBackground = colour; }
    const float4& BackgroundColor() const { return mBackground; }

    // Depth bias of the item being drawn, towards the eye.
    int Bias() const { return mBias; }
    void Bias(int bias) { mBias = bias; }
    // For effects that use it the window depth is this + the vertex's own; when both are 0 the true depth stays.
    float DrawOrderZ() const { return mDrawOrderZ; }
    void DrawOrderZ(float z) { mDrawOrderZ = z; }
    bool Deferred() const { return mDeferred; }
    void Deferred(bool deferred) { mDeferred = deferred; }
    float Antialias() const { return mAntialias; }
    void Antialias(float value) { mAntialias = value; } // exactly 0 withholds antialiased items

    // Drawn over faces that are there already, where these are in sight.
    bool IsCoat() const { return mCoat; }
    void IsCoat(bool coat) { mCoat = coat; }
    // Of plain points, in pixels.
    float PointSize() const { return mPointSize; }
    void PointSize(float pixels) { mPointSize = pixels; }

    // Shadows fall on the faces being drawn.
    bool ReceivesShadow() const { return mReceivesShadow; }
    void ReceivesShadow(bool receives) { mReceivesShadow = receives; }

    // Ends the running walk.
    bool Abort() const { return mAbort; }
    void Abort(bool abort) { mAbort = abort; }
    // Region of the running pick; null rejects every box.
    ARegion* Region() const { return mRegion.Get(); }
    void Region(ARegion* region);
    void Switch(bool on) { mSwitch = on; }

private:
    AutoPtr<AVirtualDevice> mDevice;
    ADevMatrix mWorld, mView, mProjection;
    Matrix4<double> mExactWorld, mExactView, mExactProjection;
    mutable Matrix4<double> mViewProjection;
    mutable bool mViewProjectionValid = true;
    AutoPtr<ALocale> mViewLocale, mWorldLocale;
    IRenderItem* mItem = nullptr;
    Graphics::ARenderNode* mNode = nullptr;
    AutoPtr<EffectInstance> mOverride;
    float4 mExtraColor{0, 0, 0, 1}, mBackground{0, 0, 0, 0};
    AutoPtr<GraphicScheme> mScheme;
    AutoPtr<APlaneSetBase> mPlanes, mItemPlanes;
    int mBias = 0;
    float mDrawOrderZ = 0, mAntialias = 1, mPointSize = 1;
    bool mDeferred = false, mCoat = false, mAbort = false, mSwitch = false, mReceivesShadow = true;
    AutoPtr<ARegion> mRegion;
};

} // namespace VYR::Devices
