#include "rendernodes/GsHatchRenderNode.h"

#include "common/GsNames.h"
#include "fills/GsGradientFillData.h"
#include "fills/GsHatchTesseData.h"
#include "render/device/ADrawContext.h"
#include "render/effects/IRenderEffect.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/AttributeLODList.h"
#include "render/scene/TraversalState.h"
#include "render/scene/ViewFrustum.h"

#include <algorithm>
#include <cmath>

using namespace VYR::Graphics;

GsHatchRenderNode::GsHatchRenderNode(GsPtr<GsFillData> fill) : m_fill(std::move(fill)) {
    GeometryOffset(m_fill->referencePoint());
}
GsHatchRenderNode::~GsHatchRenderNode() = default;

SBox3 GsHatchRenderNode::WorldBox() {
    if (HasWorldBox())
        return mWorldBox;
    SBox3 box = m_fill->bounds();
    if (box.IsEmpty())
        return box;
    Matrix4<double> matrix;
    if (WorldMatrixWithoutOrigin(matrix))
        box.TransformAndRebox(matrix);
    ARenderNode::WorldBox(box);
    return box;
}

GsHatchRenderNode::Form GsHatchRenderNode::formFor(int level) const {
    const bool isFar = std::abs(kFarLevel - level) < std::abs(kNearLevel - level);
    return isFar && HasLODs() && static_cast<const GsHatchTesseData&>(*m_fill).isDense() ? kFar : kNear;
}

void GsHatchRenderNode::make(Form form, VYR::Devices::AVirtualDevice* device) {
    Items& items = m_items[form];
    const auto itemOf = [](const GsFillData::Mesh& mesh) {
        AutoPtr<VYR::Devices::RenderItem> item;
        if (mesh) {
            item = new VYR::Devices::RenderItem;
            item->RenderGeometry(mesh.Get());
        }
        return item;
    };
    if (m_fill->isSingleMesh()) {
        auto& area = static_cast<GsGradientFillData&>(*m_fill);
        items.first = itemOf(area.buildFillMesh(device));
        items.second = itemOf(area.buildOutlineMesh(device));
    } else if (auto& hatch = static_cast<GsHatchTesseData&>(*m_fill); form == kNear) {
        items.first = itemOf(hatch.getLineMesh(device));
        items.second = itemOf(hatch.getPointMesh(device));
    } else {
        items.first = itemOf(hatch.getSolidMesh(device));
    }
    items.areMade = true;
}

bool GsHatchRenderNode::isOutgrown(const Items& items, ADrawContext& context, TraversalState& state) {
    auto* area = m_fill->isSingleMesh() ? &static_cast<GsGradientFillData&>(*m_fill) : nullptr;
    if (!area || !area->hasCurves() || state.OnScreen())
        return false;
    constexpr double most = 1e8, shown = 0.25; // pixels: of the area, and of its corners
    const SBox3 box = state.PlacedBox();
    const double3 size = m_fill->bounds().mMax - m_fill->bounds().mMin;
    const double pixels = box.IsBounded() ? std::min(ViewFrustum::OfPicture(context, box).PixelSize(box), most) : 0;
    if (pixels > 0)
        area->refine(shown * std::max(size.x, size.y) / pixels);
    return items.first && items.first->RenderGeometry() != area->buildFillMesh(context.VirtualDevice()).Get();
}

bool GsHatchRenderNode::isOpaque() const {
    const uint32_t color = uint32_t(VoidAttachment(GsName::kObjectColor));
    return color >> 24 == 0xFF;
}

void GsHatchRenderNode::RealizeNode(ADrawContext& context, TraversalState& state, IteratorPtr&) {
    const int level = state.Level();
    const Form form = formFor(level);
    Items& items = m_items[form];
    if (isOutgrown(items, context, state) || !items.areMade)
        make(form, context.VirtualDevice());

    // An outline over a half-transparent area would be seen as one.
    const bool hasSecond = items.second && (HasLODs() || isOpaque());
    const AutoPtr<VYR::Devices::RenderItem> wanted[] = {items.first, hasSecond ? items.second : nullptr};
    const CacheContainer* shown =
        mAttributes->GetCacheContainer(AttributeLODList::BaseDataID, AttributeLODList::UnstylizedID, level);
    int count = 0;
    bool isCurrent = true;
    for (const auto& item : wanted) {
        if (!item)
            continue;
        isCurrent &= item->EffectInst() == EffectInst() && item->StyleID() == mStyleId && shown &&
                     count < shown->Count() && shown->Item(count) == item.Get();
        ++count;
    }
    if (isCurrent && count == (shown ? shown->Count() : 0))
        return;
    mAttributes->InvalidateInputData(AttributeLODList::BaseDataID, nullptr, level);
    for (const auto& item : wanted)
        if (item) {
            item->EffectInst(EffectInst());
            item->StyleID(mStyleId);
            mAttributes->AddCache(AttributeLODList::BaseDataID, AttributeLODList::UnstylizedID, level, item.Get(),
                                  false);
        }
    // The effect may want more of the vertices than this form has yet.
    ClearFlag(EffectReady);
}
