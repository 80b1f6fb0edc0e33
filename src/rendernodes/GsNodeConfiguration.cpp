/*
 * Derives from the attribute context what a render node is to look like: flags, colours,
 * rasterizer state, edge styles, line style graph and layer. The apply functions write to an
 * AAttachable, which may be a node or the attachments of a change packet, whose sync steps compare
 * them with the node later. Those comparisons go by address for shared objects, so style graphs,
 * edge styles and rasterizer overrides are taken from the one builder context. A colour has to be
 * asked for before its layer colour is looked up, because the attribute context remembers the last
 * one asked for.
 */
#include "rendernodes/GsNodeConfiguration.h"

#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "common/GsSlot.h"
#include "frame/GsDrawView.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"
#include "render/geometry/ALocale.h"
#include "render/lines/LineStyle.h"
#include "render/lines/StyleGraph.h"
#include "render/meshes/SimpleMesh.h"
#include "render/scene/GeometryNode.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsNodeBuilderContext.h"
#include "rendernodes/styles/GsLineStyleGraphs.h"
#include "rendernodes/styles/GsStockEffects.h"
#include "scene/GsNodeFlags.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"
#include "worlds/GsHiddenEdgeStyle.h"
#include "worlds/GsIntersectEdgeProps.h"
#include "worlds/GsLocaleStrategy.h"

#include <utility>

using namespace VYR::Graphics;
using VYR::Objects::AAttachable;

namespace {

// Empty until nodeBuilderContext asks for it. The release functions test it first, so that they
// don't make a context just to empty it.
constinit GsSlot<GsNodeBuilderContext> theBuilderContext{GsSlotLife::Kernel};

/// Colours are kept as signed words.
intptr_t toAttachment(uint32_t color) { return int32_t(color); }

/// What is at most this opaque throws no full shadow.
constexpr double kSheer = 0.65;

} // namespace

GsNodeBuilderContext& nodeBuilderContext(GsViewState&) { return theBuilderContext.ensure(); }

void releaseLineStyles(const std::set<uint64_t>& styleGraphKeys, const std::set<uint64_t>& lineStyleKeys) {
    if (theBuilderContext)
        for (const uint64_t key : styleGraphKeys)
            theBuilderContext->styleGraphs.remove(key);
    // These lie in the library's cache, not in the builder context, so they go even if that was
    // never made.
    for (const uint64_t key : lineStyleKeys)
        VYR::Devices::Sys::Caches()->LineStyles()->Remove(key);
}

void releaseStyleGraphs() {
    if (theBuilderContext)
        theBuilderContext->styleGraphs.releaseAll();
}

// Hidden and unselectable add up over selection, markers and layer; no later test takes a bit
// back. The marker case assigns instead of adding, which loses nothing, since it includes the only
// bit that can be set before it.
uint32_t computeRenderFlags(GsAttributeContext& context, bool withPersistence) {
    const auto isMarker = [](uint32_t flags) { return flags == 2 || flags == 3; };
    uint32_t flags = context.selectionFlags() == 1 ? kNodeUnselectable : 0;
    if (!context.isHighlighted() && (isMarker(context.selectionFlags2()) || isMarker(context.selectionFlags3())))
        flags = kNodeHidden | kNodeUnselectable;
    if (!context.isLayerFlag1Active())
        flags |= kNodeHidden;
    if (!context.isLayerFlag10Clear())
        flags |= kNodeUnselectable;
    // Without a current node the result counts as transient, just like a node that isn't held by
    // id.
    if (withPersistence) {
        const GsNode* node = context.currentNode();
        if (!node || !node->hasFlag(GsNodeFlag::kHeldById))
            flags |= kNodeTransient;
    }

    uint32_t shadows = context.shadowFlags();
    const GsVisualStyleProps::MiscData& style = context.visualStyleData().misc();
    // Without faces both bits are set. Otherwise one opacity of 0.65 or less is enough for 1. The
    // three aren't multiplied: 0.8 and 0.8 stay above the limit, although their product is 0.64.
    if (!(style.flags & GsVisualStyleProps::kFacesShown))
        shadows = 3;
    else if (context.opacity() <= kSheer || style.prop4Factor <= kSheer || context.materialOpacity() <= kSheer)
        shadows = 1;
    // The numbers cross over: bit 1 gives kNodeNoShadow2 and bit 2 gives kNodeNoShadow1. So the 1
    // of a sheer face sets kNodeNoShadow2 alone.
    return flags | (shadows & 1 ? kNodeNoShadow2 : 0) | (shadows & 2 ? kNodeNoShadow1 : 0);
}

/// For the colour that the attribute context was asked for last. Null unless that comes from the layer, or is mixed
/// from the view's own colour.
static VYR::Objects::AutoPtr<GsLayerColorContext> layerColorContextFor(GsAttributeContext& context) {
    // Colour 7 follows the view; by itself it needs no context, faded or with a tint it does.
    const GsColorMix& mix = context.overrideState();
    const auto isViewColor = [](const GsColorValue& color) {
        return color.kind == GsColorValue::kIndexed && color.index() == 7;
    };
    const bool isMixed = mix.mode == GsColorMix::kTint || mix.mode == GsColorMix::kDesaturate;
    // A fade counts only between its ends: 0.5 towards a second colour of index 7 needs a context,
    // 0 or 1 without tint or desaturation doesn't. In mode kMono the first colour is passed over.
    const bool mixesViewColor = (isMixed || (mix.fade > 0 && mix.fade < 1)) &&
                                ((mix.mode != GsColorMix::kMono && isViewColor(mix.first)) || isViewColor(mix.second));
    if (!context.isColorByLayer() && !mixesViewColor)
        return nullptr;
    GsViewState& view = context.drawContext();
    return GsLayerColorContext::acquire(context.layerId(), mix, view.traits().bundle().common().byLayerColor.value,
                                        view.drawView());
}

void applyColorAttachments(AAttachable& target, GsAttributeContext& context, GsRgb (GsAttributeContext::*which)(),
                           float alpha) {
    // This has to come first: the tests below ask the context about the colour it was asked for
    // last.
    const GsRgb color = context.followed(which);
    if (const auto layerColor = layerColorContextFor(context))
        target.AddRefCountedAttachment(GsName::kLayerColor, layerColor.Get());
    else if (context.overrideColorIndex() == 7)
        target.AddVoidAttachment(GsName::kSpecificColor, intptr_t(2));
    target.AddVoidAttachment(GsName::kObjectColor, toAttachment(packColor(color, alpha)));
    // The first and third components change places: (10, 20, 30) is packed as (30, 20, 10), with
    // the same alpha.
    if (context.isInteractiveRender())
        target.AddVoidAttachment(GsName::kExtraColorAndAlpha,
                                 toAttachment(packColor({color[2], color[1], color[0]}, alpha)));
}

// Must choose between edge and entity colour as applyLineColorAttachments does, or the two would
// give one line different colours.
GsRgb lineColor(GsAttributeContext& context) {
    return context.isEdgePrimitive() ? context.edgeColor() : context.entityColor();
}

// The alpha of edges is multiplied by the scale of their style: an opacity of 0.5 with a scale of
// 0.5 gives 0.25.
void applyLineColorAttachments(AAttachable& target, GsAttributeContext& context) {
    if (context.isEdgePrimitive())
        applyColorAttachments(target, context, &GsAttributeContext::edgeColor,
                              context.opacity() * context.edgeStyleScale());
    else
        applyColorAttachments(target, context, &GsAttributeContext::entityColor, context.opacity());
}

void applyRasterizerStateOverride(GsNodeBuilderContext& builder, AAttachable& target, GsAttributeContext& context,
                                  bool skipColors) {
    if (!skipColors)
        applyColorAttachments(target, context, &GsAttributeContext::faceColor, context.shadedOpacity());
    // Taken from the shared overrides and not made afresh, because syncRasterizerState compares by
    // address and would otherwise report a change each time.
    target.AddRefCountedAttachment(
        GsName::kRasterizerStateOverride,
        builder.rasterizerOverrides.overrideFor(
            GsGlobals::get().virtualDevice,
            {context.renditionModeIsNotOne(), context.isFaceted(), context.rasterizerMode(), 4}));
}

/// Tells the draw view of edges that its own style doesn't show, only that of an object.
static void noteOwnEdges(GsAttributeContext& context, bool GsVisualStyleProps::MiscData::*isShown,
                         bool GsDrawSceneStyle::Data::*own) {
    GsViewState& view = context.drawContext();
    const GsAttributeBundle& ofView = view.traits().records()[0].bundle;
    // The mark is only set here, never taken back. If the view's own style shows these edges
    // anyway, or there is no draw view, nothing is noted.
    if (view.drawView() && !(ofView.uncommon().style().value.misc().*isShown))
        view.drawView()->sceneStyle().edit([own](GsDrawSceneStyle::Data& data) { data.*own = true; });
}

// Removes what an earlier call may have left, so that a target can be used again after the edges
// were switched off.
void applyIntersectionEdgeProperties(AAttachable& target, GsAttributeContext& context) {
    if (!context.showsIntersectionEdges()) {
        target.RemoveAttachment(GsName::IntersectionEdgeProperties);
        return;
    }
    noteOwnEdges(context, &GsVisualStyleProps::MiscData::prop8Bit8On, &GsDrawSceneStyle::Data::ownIntersections);
    // An unset intersection colour falls back to that of the edges; the scale is the edges' own
    // either way.
    const GsRgb color = context.intersectionColorIsUnset() ? context.edgeColor() : context.intersectionEdgeColor();
    const GsEffect effect = acquireSolidColorEffect(context, 0, color, context.edgeStyleScale());
    GsIntersectEdgeProps::attach(
        target, effect.Get(), nodeBuilderContext(context.drawContext()).edgeStyles.intersectionGraphFor(context).Get());
}

// The graph for hidden edges and their plain colour are settled one after the other, each by its
// own test. What doesn't apply is removed and not set to 0, since syncColors tells a missing
// colour from one with a value.
void applyOccludedEdgeColor(AAttachable& target, GsAttributeContext& context) {
    if (const auto edges = nodeBuilderContext(context.drawContext()).edgeStyles.hiddenEdgeGraphFor(context)) {
        target.SetRefCountedAttachment(hiddenEdgeStyleName(), edges.Get());
        noteOwnEdges(context, &GsVisualStyleProps::MiscData::prop8Bit4On, &GsDrawSceneStyle::Data::ownHiddenEdges);
    } else {
        target.RemoveAttachment(hiddenEdgeStyleName());
    }
    if (!context.showsHiddenEdges() || context.hasHiddenEdgeColor()) {
        target.RemoveAttachment(GsName::occludedEdgeColor);
        return;
    }
    const uint32_t color = context.resolve(context.visualStyleData().misc().prop10Color);
    target.SetVoidAttachment(GsName::occludedEdgeColor, toAttachment(color));
}

// A layer of 0 isn't written; an id that the target already has stays.
void setLayerIdAttachment(AAttachable& target, uint64_t layer) {
    if (layer != 0)
        target.SetVoidAttachment(GsName::kLayerId, intptr_t(layer));
}

VYR::Objects::AutoPtr<StyleGraph> selectNodeLineStyleGraph(GsNodeBuilderContext& builder, GsAttributeContext& context,
                                                           uint32_t lineOptions) {
    // Of the options only kLineAntialiased is passed on, so the others make no difference to the
    // graph. It is looked up with the cache that releaseLineStyles and releaseStyleGraphs clear.
    return selectLineStyleGraph(builder.styleGraphs, context, lineOptions & kLineAntialiased);
}

// Falls back on the shared instance both when there is no model and when the model has no
// strategy. Change packets keep a strategy as a bare pointer, so it has to outlive them.
VYR::Objects::ALocaleStrategy* localeStrategyOf(GsAttributeContext& context) {
    GsSceneModel* model = context.drawContext().walk().model;
    GsLocaleStrategy* strategy = model ? model->localeStrategy() : nullptr;
    return (strategy ? strategy : GsLocaleStrategy::instance())->strategy();
}

// A special node, if given, is filled and returned itself, not copied, so callers can pass a type
// derived from GeometryNodeDouble. With null a plain node is made.
VYR::Objects::AutoPtr<GeometryNodeDouble>
newGeometryNodeWithMesh(VYR::Devices::IRenderGeom* mesh, const VYR::Objects::Matrix4<double>& matrix,
                        VYR::Devices::EffectInstance* effect, const VYR::Objects::double3& origin,
                        VYR::Objects::ALocaleStrategy* strategy, GeometryNodeDouble* special) {
    VYR::Objects::AutoPtr<GeometryNodeDouble> node = special ? special : new GeometryNodeDouble;
    node->RenderGeometry(mesh, origin);
    node->EffectInst(effect);
    node->WorldMatrix(matrix, strategy);
    return node;
}
