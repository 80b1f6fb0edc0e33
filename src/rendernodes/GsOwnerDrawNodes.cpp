// Render nodes of content that draws or paints itself.

#include "common/GsClipSet.h"
#include "common/GsMatrixHelpers.h"
#include "host/ZxGeEntityType.h"
#include "host/ZxGePlanarEnt.h"
#include "host/ZxGiImageBGRA32.h"
#include "images/GsImageModels.h"
#include "ownerdraw/GsGdiDrawable.h"
#include "ownerdraw/GsGdiRenderNode.h"
#include "ownerdraw/GsOwnerDrawGeometry.h"
#include "ownerdraw/GsOwnerDraws.h"
#include "render/device/ADrawContext.h"
#include "render/effects/StockEffects.h"
#include "render/scene/ImageNode2.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsNodeBuilderContext.h"
#include "rendernodes/GsNodeConfiguration.h"
#include "rendernodes/GsPrimitiveNodes.h"
#include "rendernodes/styles/GsStockEffects.h"
#include "scene/GsInstance.h"
#include "scene/GsRenderPass.h"
#include "scene/GsViewState.h"
#include "scene/state/GsClipPolyLine.h"
#include "scene/state/GsTraitsStack.h"

using namespace VYR::Graphics;

namespace {

/// Such geometry draws itself, effects and all.
AutoPtr<VYR::Devices::RenderItem> itemOf(VYR::Devices::SimpleMesh& geometry, VYR::Devices::EffectInstance* effect) {
    const AutoPtr<VYR::Devices::RenderItem> item = new VYR::Devices::RenderItem;
    item->RenderGeometry(&geometry);
    item->EffectInst(effect);
    // The callback captures nothing and finds the geometry through the context's active item, so
    // it neither keeps the geometry alive nor depends on this function's locals.
    item->DrawCallback([](ADrawContext& context) { context.ActiveItem()->RenderGeometry()->Draw(context); });
    return item;
}

/// False when front or back planes cut the whole content: it lies in a plane, and they run along it.
bool clipContent(const GsAttributeContext& context, const GsBounds& box, GsOwnerDrawClip& clip) {
    // Without an enabled clip set the content counts as visible and the clip stays as it was.
    // Polygons are only collected here for the geometry to use when it draws, while planes are
    // decided at once for the whole box. An empty box skips the plane test, as it has no corners
    // to measure.
    const GsClipSet* set = context.clipSet();
    if (!set || !set->enabled)
        return true;
    for (const auto& entity : set->entities) {
        if (const auto* polygon = dynamic_cast<const GsImpClipPolyLine*>(entity->implementation())) {
            clip.add(polygon->points(), polygon->clipSwitch() != 0);
        } else if (entity->isKindOf(kPlanarEnt) && !box.isEmpty()) {
            // The positive side of a plane is cut away. With normal (0,0,1), distance -5 and a box
            // at z = 7, the sum is -5 + 7 = 2, so even the deepest corner is outside and the
            // content is dropped. A box from z = 3 to 7 gives -5 + 3 = -2 and stays, uncut,
            // although part of it lies beyond the plane.
            double normal[3], distance;
            static_cast<const ZxGePlanarEnt&>(*entity).getCoefficients(normal[0], normal[1], normal[2], distance);
            for (int axis = 0; axis < 3; ++axis) // of the corner that lies deepest inside
                distance += std::min(normal[axis] * box.min[axis], normal[axis] * box.max[axis]);
            if (distance > 0)
                return false;
        }
    }
    return true;
}

/// What lets the content below show through is drawn after all that doesn't.
AutoPtr<VYR::Devices::EffectInstance> transparentEffect(GsAttributeContext& context) {
    const GsEffect shared = acquireVertexColorSolidEffect(context, 0, kNoVertexColors, false);
    auto* solid = dynamic_cast<VYR::Devices::SolidEffectInstance*>(shared.Get());
    if (!solid)
        return shared;
    // The acquired effect may be in use by other nodes, so the opacity is changed on a clone. A
    // value just below 1 is enough to count as transparent, while 255 * 0.999 is about 254.7,
    // which can hardly be seen.
    const AutoPtr<VYR::Devices::SolidEffectInstance> own = solid->Clone();
    own->ColorSource(0);
    own->Opacity(0.999f);
    return own.Get();
}

} // namespace

// Builds the geometry before the node, because clipContent fills the geometry's clip and may find
// that nothing is left to draw. In that case, as without a draw view, the function returns before
// it sets a node on the instance.
void Gs2dOwnerDraw::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    if (!view.drawView())
        return;
    const GsSelectionWordGuard words(view, *this);
    GsAttributeContext context(view);
    // The box below depends on both, so they are noted as read before reads() is handed over with
    // the node.
    context.noteRead(GsTraitsStack::kView | GsTraitsStack::kTransform);
    // A copy is transformed, so m_bounds keeps its own coordinates for the next build.
    GsBounds box = m_bounds;
    box.transformBy(&view.transforms().refreshStackProduct(view.parameters()));
    const AutoPtr<GsOwnerDrawGeometry> geometry = new GsOwnerDrawGeometry(box, *view.drawView(), m_content);
    if (!clipContent(context, box, geometry->clip))
        return;
    const AutoPtr<GsOwnerDrawNode> node = new GsOwnerDrawNode(box, *view.drawView(), m_content);
    // Geometry and node are linked both ways: the geometry is told its node here, and the node
    // then gets an item that holds the geometry.
    geometry->node = node.Get();
    node->RenderItem(itemOf(*geometry, transparentEffect(context).Get()).Get());
    constexpr uint32_t kBoxEveryFrame = 0x4000, kSingle = 0x200;
    node->WorldMatrix(context.sharedWorldMatrix().Get(), true);
    node->mFlags |= kBoxEveryFrame | kSingle | kNodeOwnDrawing | computeRenderFlags(context, true);
    applyColorAttachments(*node, context, &GsAttributeContext::faceColor, context.shadedOpacity());
    // Colours are skipped because the face colour with the shaded opacity has just been attached.
    applyRasterizerStateOverride(nodeBuilderContext(view), *node, context, true);
    setLayerIdAttachment(*node, context.layerId());
    instance.setRenderNode(node.Get(), context.reads());
}

/// As a picture in its plane, where the screen can't take it upright and whole, or rays look for it.
static AutoPtr<ARenderNode> newPictureNode(GsAttributeContext& context, const GsGdiDrawable::Entry& entry) {
    const auto width = size_t(entry.image->width()), height = size_t(entry.image->height());
    const auto* words = reinterpret_cast<const uint32_t*>(entry.image->pixels());
    std::vector<uint32_t> fromBelow;
    fromBelow.reserve(width * height);
    // Rows are copied last to first: an image of three rows arrives as 2, 1, 0. The test comes
    // before the decrement, so the unsigned counter ends after row 0 and a height of 0 copies
    // nothing.
    for (size_t row = height; row-- > 0;)
        fromBelow.insert(fromBelow.end(), words + row * width, words + (row + 1) * width);
    // This only points into fromBelow, so the vector must stay alive and unchanged while the
    // picture is made from it.
    const ZxGiImageBGRA32 pixels{uint32_t(width), uint32_t(height), fromBelow.data()};
    const AutoPtr<Image<double>> picture = newImageOnPlane(entry.origin, entry.u, entry.v, pixels);
    const AutoPtr<ImageNode2<double>> node = createImageNode(context, *picture);
    node->Opacity(1); // as upright
    return node.Get();
}

// Chooses between two nodes for the same rasterized entry: a picture in its plane, or an upright
// bitmap that draws itself. Without a draw view, an entry or an image it returns before setting a
// node.
void GsGdiDrawable::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    const Entry* entry = view.drawView() ? rasterize(view) : nullptr;
    if (!entry || !entry->image)
        return;
    GsAttributeContext context(view);
    context.noteRead(GsTraitsStack::kView | GsTraitsStack::kTransform); // where it stands on the screen
    const GsDisplayState& output = view.renderPass().displayState;
    // Only odd quarter turns swap width and height on the output; half a turn does not count as
    // turned.
    const bool isTurned = output.isPlotting() && (output.quarterTurns == 1 || output.quarterTurns == 3);
    const GsClipSet* clip = context.clipSet();
    const bool isClipped = clip && clip->enabled && !clip->entities.empty();
    AutoPtr<ARenderNode> node;
    if (isClipped || context.isInteractiveRender() || !isUpright(view)) {
        node = newPictureNode(context, *entry);
    } else {
        const ZxGeMatrix3d& toWorld = view.transforms().currentMatrix(view.parameters());
        // A turned bitmap is anchored at the far end of its u edge: with origin (0,0) and u (4,0)
        // the anchor is (4,0).
        const ZxGePoint3d anchor = isTurned ? entry->origin + entry->u : entry->origin;
        const AutoPtr<GsGdiGeometry> geometry = new GsGdiGeometry(
            {entry->image, toWorld * anchor, toWorld * entry->u, toWorld * entry->v, isTurned}, *view.drawView());
        // The effect goes in as acquired. Nothing is changed on it, so unlike in transparentEffect
        // no clone is needed.
        const GsEffect effect = acquireVertexColorSolidEffect(context, 0, kNoVertexColors, false);
        const AutoPtr<GsGdiRenderNode> upright = new GsGdiRenderNode(toSBox3(transformBoxByMatrix(bounds(), toWorld)));
        upright->RenderItem(itemOf(*geometry, effect.Get()).Get());
        upright->mFlags |= 0x200 | kNodeOwnDrawing | computeRenderFlags(context, true);
        setLayerIdAttachment(*upright, context.layerId());
        node = upright.Get();
    }
    // Set after the branches so that it holds for the picture as well as for the upright node.
    node->mFlags |= kNodeUnselectable;
    instance.setRenderNode(node.Get(), context.reads());
}
