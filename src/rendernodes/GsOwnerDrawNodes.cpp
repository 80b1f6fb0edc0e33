// Render nodes of content that draws or paints itself.

#include "common/GsGlobals.h"
#include "common/GsMatrixHelpers.h"
#include "ownerdraw/GsGdiDrawable.h"
#include "ownerdraw/GsGdiRenderNode.h"
#include "ownerdraw/GsOwnerDrawGeometry.h"
#include "ownerdraw/GsOwnerDraws.h"
#include "render/device/ADrawContext.h"
#include "render/effects/StockEffects.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsNodeBuilderContext.h"
#include "rendernodes/GsNodeConfiguration.h"
#include "rendernodes/styles/GsClippingStyleGraph.h"
#include "rendernodes/styles/GsStockEffects.h"
#include "scene/GsInstance.h"
#include "scene/GsRenderPass.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

using namespace VYR::Graphics;

namespace {

/// Attribute groups (GsTraitsStack::AttributeGroup).
constexpr uint32_t kOwnerDrawDependencies = 0x4BDB, kGdiDependencies = 0x4A43 | GsTraitsStack::kView;

/// Such geometry draws itself, effects and all.
AutoPtr<VYR::Devices::RenderItem> itemOf(VYR::Devices::SimpleMesh& geometry, VYR::Devices::EffectInstance* effect) {
    const AutoPtr<VYR::Devices::RenderItem> item = new VYR::Devices::RenderItem;
    item->RenderGeometry(&geometry);
    item->EffectInst(effect);
    item->DrawCallback([](ADrawContext& context) { context.ActiveItem()->RenderGeometry()->Draw(context); });
    return item;
}

/// What lets the content below show through is drawn after all that doesn't.
AutoPtr<VYR::Devices::EffectInstance> transparentEffect(GsAttributeContext& context) {
    const GsEffect shared = acquireVertexColorSolidEffect(context, 0, kNoVertexColors, false);
    auto* solid = dynamic_cast<VYR::Devices::SolidEffectInstance*>(shared.Get());
    if (!solid)
        return shared;
    const AutoPtr<VYR::Devices::SolidEffectInstance> own = solid->Clone();
    own->ColorSource(0);
    own->Opacity(0.999f);
    return own.Get();
}

} // namespace

void Gs2dOwnerDraw::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    if (!view.drawView())
        return;
    const GsSelectionWordGuard words(view, *this);
    GsAttributeContext context(view);
    GsBounds box = m_bounds;
    box.transformBy(&view.transforms().refreshStackProduct(view.parameters()));
    const AutoPtr<GsOwnerDrawGeometry> geometry = new GsOwnerDrawGeometry(box, *view.drawView(), m_content);
    const AutoPtr<GsOwnerDrawNode> node = new GsOwnerDrawNode(box, *view.drawView(), m_content);
    geometry->node = node.Get();
    node->RenderItem(itemOf(*geometry, transparentEffect(context).Get()).Get());
    constexpr uint32_t kBoxEveryFrame = 0x4000, kSingle = 0x200;
    node->WorldMatrix(context.sharedWorldMatrix().Get(), true);
    node->mFlags |= kBoxEveryFrame | kSingle | kNodeOwnDrawing | computeRenderFlags(context, true);
    applyClippingStyleGraph(*node, context);
    applyColorAttachments(*node, context, context.faceColor(), context.shadedOpacity());
    applyRasterizerStateOverride(nodeBuilderContext(view), *node, context, true);
    setLayerIdAttachment(*node, context.layerId());
    instance.setRenderNode(node.Get(), kOwnerDrawDependencies);
}

void GsGdiDrawable::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    const Entry* entry = view.drawView() ? rasterize(view) : nullptr;
    if (!entry)
        return;
    GsAttributeContext context(view);
    const ZxGeMatrix3d& toWorld = view.transforms().currentMatrix(view.parameters());
    const GsDisplayState& output = view.renderPass().displayState;
    const bool isTurned = output.isPlotting() && (output.quarterTurns == 1 || output.quarterTurns == 3);
    const ZxGePoint3d anchor = isTurned ? entry->origin + entry->u : entry->origin;
    const AutoPtr<GsGdiGeometry> geometry = new GsGdiGeometry(
        {entry->image, toWorld * anchor, toWorld * entry->u, toWorld * entry->v, isTurned}, *view.drawView());
    const GsEffect effect = acquireVertexColorSolidEffect(context, 0, kNoVertexColors, false);
    const AutoPtr<GsGdiRenderNode> node = new GsGdiRenderNode(toSBox3(transformBoxByMatrix(bounds(), toWorld)));
    node->RenderItem(itemOf(*geometry, effect.Get()).Get());
    node->mFlags |= 0x200 | kNodeOwnDrawing | computeRenderFlags(context, true);
    setLayerIdAttachment(*node, context.layerId());
    instance.setRenderNode(node.Get(), kGdiDependencies);
}
