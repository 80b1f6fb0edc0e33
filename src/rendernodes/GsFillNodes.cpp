// Filled areas: their render nodes, and the change packets that bring existing ones up to date.

#include "drawables/primitives/GsFill.h"
#include "fills/GsGradientFillData.h"
#include "render/device/IRenderEffect.h"
#include "render/lines/StyleGraph.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsHatchRenderNode.h"
#include "rendernodes/GsNodeBuilderContext.h"
#include "rendernodes/GsNodeChangePackets.h"
#include "rendernodes/GsNodeConfiguration.h"
#include "rendernodes/GsPrimitiveNodes.h"
#include "rendernodes/styles/GsClippingStyleGraph.h"
#include "rendernodes/styles/GsLineStrokes.h"
#include "rendernodes/styles/GsNodeStyleId.h"
#include "rendernodes/styles/GsStockEffects.h"
#include "rendernodes/updateInPlace.h"
#include "scene/GsInstance.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

using namespace VYR::Graphics;

namespace {

/// A hatch looks like lines, every other fill like a face without edges. Neither takes part in shading: what is drawn
/// on paper has its colour wherever the lights stand.
struct FillLook {
    // What lookOf hands back besides the attachments it writes. The style stays null for fills
    // that are a mesh.
    AutoPtr<EffectInstance> effect;
    AutoPtr<StyleGraph> style;
};

// Serves new nodes and change packets alike: the attachments are either the node itself or those
// of a packet. A property added here thus reaches both, and an updated node looks like a new one.
FillLook lookOf(GsNodeBuilderContext& builder, GsAttributeContext& context, const GsFillData& fill,
                AAttachable& attachments) {
    applyIntersectionEdgeProperties(attachments, context);
    applyOccludedEdgeColor(attachments, context);
    setLayerIdAttachment(attachments, context.layerId());
    // Hatch lines need weight, line colour and a line style graph, and return here; what follows
    // is for meshes only.
    if (!fill.isSingleMesh()) {
        applyThinLineWeight(attachments, context);
        applyLineColorAttachments(attachments, context);
        applyRasterizerStateOverride(builder, attachments, context, true);
        return {acquireLineEffect(builder, context, 0, kNoVertexColors, context.colorIsUnset()),
                selectNodeLineStyleGraph(builder, context, 0)};
    }
    applyRasterizerStateOverride(builder, attachments, context, false);
    // The cast relies on each fill that is a single mesh being a GsGradientFillData. Its gradient
    // may still be null, and the fill is then drawn as a textured solid.
    const auto& gradient = static_cast<const GsGradientFillData&>(fill).gradient();
    if (gradient) {
        const bool isBackground = context.facesTakeBackgroundColor();
        // The background is fetched only where it can show: in faces that take its colour, or that
        // fade towards it, as with a face opacity of 0.7. Otherwise a zero colour is passed.
        const GsRgb background = isBackground || context.faceOpacity() < 1 ? context.backgroundColor() : GsRgb{};
        return {acquireGradientEffect(*gradient, context.faceOpacity(), context.usesDrawOrderZ(), background,
                                      isBackground, context.opacity()),
                nullptr};
    }
    return {acquireTexturedSolidEffect(context, kNoVertexColors), nullptr};
}

AutoPtr<GsHatchRenderNode> createHatchNode(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                           const GsPtr<GsFillData>& fill) {
    AutoPtr<GsHatchRenderNode> node = new GsHatchRenderNode(fill);
    node->WorldMatrix(context.worldMatrix(), localeStrategyOf(context));
    setNodeStyleId(*node, context);
    const FillLook look = lookOf(builder, context, *fill, *node);
    node->EffectInst(look.effect.Get());
    node->Style(look.style.Get());
    // Adds to the flags that the node already has instead of replacing them.
    node->mFlags |= computeRenderFlags(context, true);
    applyClippingStyleGraph(*node, context);
    return node;
}

GsPtr<GsHatchNodeChangePacket> makeHatchChangePacket(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                                     GsHatchRenderNode* node, ARenderNode* owner, bool isMoved) {
    const GsPtr<GsHatchNodeChangePacket> packet(
        new GsHatchNodeChangePacket(node, owner, isMoved, localeStrategyOf(context)));
    // The look is made for the fill that the node already holds and goes into the packet, not onto
    // the node.
    const FillLook look = lookOf(builder, context, node->fill(), packet->attachments);
    packet->effect = look.effect;
    packet->style = look.style;
    fillChangePacket(*packet, context, node);
    return packet;
}

} // namespace

// Tries to bring the instance's node up to date with a packet first and makes a new node only when
// that fails. Both ways ask the same context, so it collects what the result depends on.
void GsFill::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) {
    const GsSelectionWordGuard words(view, *this);
    // The dashes of a hatch are those of its pattern. The record goes with the build.
    view.traits().top().linetypeNode.value = nullptr;
    // Made only after the linetype is cleared, because the context keeps the rendition that is in
    // force at this moment.
    GsAttributeContext context(view);
    // Has to come before any question about the look: facesTakeBackgroundColor says yes only for
    // kFaces, so fills keep their own colour in styles that give faces that of the background.
    context.setAreas(GsAttributeContext::kWithoutEdges);
    GsNodeBuilderContext& builder = nodeBuilderContext(view);
    const auto makePacket = [&](GsHatchRenderNode* node, ARenderNode* owner, bool isMoved) {
        return makeHatchChangePacket(builder, context, node, owner, isMoved);
    };
    if (!updateInPlace<GsHatchRenderNode>(instance, context, staleMask, makePacket)) {
        const auto node = createHatchNode(builder, context, m_fill);
        // reads() is taken after the node is complete, since each question may add a group. Taken
        // earlier, it would miss some, and a later change of those would not make the node stale.
        instance.setRenderNode(node.Get(), context.reads());
    }
}
