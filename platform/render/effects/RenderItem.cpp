#include "render/effects/RenderItem.h"

#include "render/device/IRenderEffect.h"
#include "render/device/Sys.h"
#include "render/meshes/SimpleMesh.h"

namespace VYR::Devices {

IRenderGeom* IRenderItem::RenderGeometry() const { return nullptr; }
void IRenderItem::RenderGeometry(IRenderGeom*) {}
EffectInstance* IRenderItem::EffectInst() const { return nullptr; }
void IRenderItem::EffectInst(EffectInstance*) {}
SharedMatrix* IRenderItem::WorldMatrix() const { return nullptr; }
void IRenderItem::WorldMatrix(SharedMatrix*) {}
bool IRenderItem::NeedsMissingChannels() const { return false; }
void IRenderItem::ValidateMissingChannels(AVertexFormat*) {}
void IRenderItem::Draw(ADrawContext& context) { DrawManager::StdDraw(context); }

RenderItem::RenderItem() = default;
RenderItem::RenderItem(const RenderItem& other) : IRenderItem(), NetObjectCountImpl<RenderItem>(other) { Copy(other); }
RenderItem::~RenderItem() = default;

void RenderItem::Copy(const RenderItem& other) {
    mGeometry = other.mGeometry;
    mEffect = other.mEffect;
    mMatrix = other.mMatrix;
    mPlanes = other.mPlanes;
    mDrawCallback = other.mDrawCallback;
    mStyleId = other.mStyleId;
    mRenderHidden = other.mRenderHidden;
    mIgnoreParentTransform = other.mIgnoreParentTransform;
}

int RenderItem::CurObjectCount() const { return NetObjectCountImpl<RenderItem>::mNetObjectCount; }
void RenderItem::RenderGeometry(IRenderGeom* geometry) { mGeometry = geometry; }
void RenderItem::EffectInst(EffectInstance* effect) { mEffect = effect; }
void RenderItem::WorldMatrix(SharedMatrix* matrix) { mMatrix = matrix; }
void RenderItem::ClippingPlanes(XPlaneSet<double>* planes) { mPlanes = planes; }
RenderItem* RenderItem::Clone() { return new RenderItem(*this); }

bool RenderItem::NeedsMissingChannels() const {
    if (!mGeometry || !mEffect)
        return false;
    const AVertexFormat* required = mEffect->RequiredVertexFormat();
    const AVertexFormat* present = mGeometry->VertexFormat();
    if (!required || !present || required == present)
        return false;
    for (const VertexField& field : required->Fields())
        if (!present->Field(field.Usage, field.UsageIndex))
            return true;
    return false;
}

void RenderItem::ValidateMissingChannels(AVertexFormat* required) {
    if (mGeometry && required)
        mGeometry->RequireVertexFormat(required, true);
}

void RenderItem::Draw(ADrawContext& context) {
    if (mDrawCallback)
        mDrawCallback(context);
    else
        DrawManager::StdDraw(context);
}

} // namespace VYR::Devices
