/*
 * Holds the default answers of the render item interface and the ordinary item that overrides many
 * of them. An item refers to its geometry, effect, matrix and planes through counted pointers, so
 * copies made by Clone or Copy share these objects. Look and IsLike serve to find items that draw
 * the same: Look gives a quick number from part of the state, and IsLike decides.
 */
#include "render/effects/RenderItem.h"

#include <bit>
#include <tuple>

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

// The copy constructor relies on this too, so a new field has to be added here, and to IsLike if
// it changes what is drawn. The matrix is shared, not duplicated: changing its numbers shows in
// both items.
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

bool RenderItem::IsLike(const RenderItem& other) const {
    const auto rest = [](const RenderItem& item) {
        return std::tuple(item.mGeometry.Get(), item.mEffect.Get(), item.mPlanes.Get(), item.mDrawCallback,
                          item.mStyleId, item.mRenderHidden, item.mIgnoreParentTransform);
    };
    // Matrices are compared by their numbers, as two items may each have their own with the same
    // content; the rest goes by pointer or value. An item without a matrix isn't like one with an
    // identity matrix.
    const bool isInPlace = mMatrix && other.mMatrix ? mMatrix->Equals(*other.mMatrix) : !mMatrix && !other.mMatrix;
    return isInPlace && rest(*this) == rest(other);
}

std::uint64_t RenderItem::Look() const {
    std::uint64_t look = 0;
    // The multiplier is odd, so a step loses nothing of the 64 bits, and multiplying after each
    // part makes the order of the parts count.
    const auto mix = [&](std::uint64_t part) { look = (look ^ part) * 0x9E3779B97F4A7C15u; };
    mix(reinterpret_cast<std::uintptr_t>(mGeometry.Get()));
    mix(reinterpret_cast<std::uintptr_t>(mEffect.Get()));
    // Planes, style, callback and flags aren't mixed in, so items that differ only there get the
    // same number and need IsLike to tell them apart.
    for (int i = 0; mMatrix && i < 16; ++i)
        mix(std::bit_cast<std::uint32_t>(mMatrix->Data()[i]));
    return look;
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
    // The same format object has the same fields, which saves the search.
    if (!required || !present || required == present)
        return false;
    // One missing field is enough. Fields the mesh has beyond those required don't matter.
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
    // A callback takes the place of the standard draw entirely; it has to call StdDraw itself if
    // it only wants to add to it.
    if (mDrawCallback)
        mDrawCallback(context);
    else
        DrawManager::StdDraw(context);
}

} // namespace VYR::Devices
