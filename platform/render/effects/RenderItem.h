// The ordinary render item: geometry, effect, own matrix, style id and clipping planes.
#pragma once

#include "render/device/IRenderItem.h"
#include "render/geometry/XPlaneSet.h"
#include "render/objects/AFlags.h"
#include "render/objects/ARefCounted.h"

namespace VYR::Devices {

class RenderItem : public IRenderItem, public NetObjectCountImpl<RenderItem> {
    VYR_INTERFACE(RenderItem, IRenderItem, L"RenderItem")
    RenderItem();
    RenderItem(const RenderItem&);
    ~RenderItem() override;
    /// Takes over everything of the other item; what is shared stays shared.
    void Copy(const RenderItem&);
    /// Whether both look the same and stand in the same place.
    bool IsLike(const RenderItem&) const;
    /// A number that such items have in common, and hardly any others.
    std::uint64_t Look() const;

    int CurObjectCount() const override;

    using IRenderItem::EffectInst;
    using IRenderItem::RenderGeometry;
    using IRenderItem::WorldMatrix;
    IRenderGeom* RenderGeometry() const override { return mGeometry.Get(); }
    void RenderGeometry(IRenderGeom*) override;
    EffectInstance* EffectInst() const override { return mEffect.Get(); }
    void EffectInst(EffectInstance*) override;
    SharedMatrix* WorldMatrix() const override { return mMatrix.Get(); }
    void WorldMatrix(SharedMatrix*) override;
    RenderItem* Clone() override;
    bool NeedsMissingChannels() const override;
    void ValidateMissingChannels(AVertexFormat* required) override;
    void Draw(ADrawContext&) override;

    RenderItem* Ordinary() final { return this; }
    /// Replaces the standard draw.
    void DrawCallback(void (*callback)(ADrawContext&)) { mDrawCallback = callback; }
    /// 0 = the view's own style.
    std::uint8_t StyleID() const { return mStyleId; }
    void StyleID(std::uint8_t id) { mStyleId = id; }
    /// World-space planes that cut this item only.
    XPlaneSet<double>* ClippingPlanes() const { return mPlanes.Get(); }
    void ClippingPlanes(XPlaneSet<double>*);
    /// True: writes depth only and so hides what lies behind.
    bool RenderHidden() const { return mRenderHidden; }
    void RenderHidden(bool on) { mRenderHidden = on; }
    /// True: the node's matrix is not applied.
    bool IgnoreParentTransform() const { return mIgnoreParentTransform; }
    void IgnoreParentTransform(bool on) { mIgnoreParentTransform = on; }

private:
    AutoPtr<IRenderGeom> mGeometry;
    AutoPtr<EffectInstance> mEffect;
    AutoPtr<SharedMatrix> mMatrix;
    AutoPtr<XPlaneSet<double>> mPlanes;
    void (*mDrawCallback)(ADrawContext&) = nullptr;
    std::uint8_t mStyleId = 0;
    bool mRenderHidden = false;
    bool mIgnoreParentTransform = false;
};

} // namespace VYR::Devices
