/*
 * Receives a layer's settings and stores them in the layer's node and, where the node has them, in
 * its layer attributes. Linetype, material and visual style also go to the base class, which
 * handles them as for other objects. Material and visual style are then read back from the bundle
 * and recorded as the by-layer values. The layer's flags become a state that the node keeps and
 * that, in most cases, the view takes over.
 */
#include "model/attributes/LayerTraits.h"

#include "common/GsHostColors.h"
#include "host/ZxDbDatabase.h"
#include "model/attributes/GsLayerNode.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>

using Bundle = GsAttributeBundle;
using Common = Bundle::CommonAttributes;

void LayerTraits::setColor(uint16_t index) {
    // 0 and 256 are the special indices; others are capped at 255, so 7 stays 7 and 300 becomes
    // 255.
    m_node.setLayerColor(index == 0     ? GsColorValue::byBlock()
                         : index == 256 ? GsColorValue::byLayer()
                                        : GsColorValue::indexed(std::min<uint16_t>(index, 255)));
}

void LayerTraits::setTrueColor(const ZxCmEntityColor& color) {
    // An index above 255 names no colour of its own, so the layer keeps the one it has.
    if (color.colorMethod() == ZxCmEntityColor::Method::index && color.colorIndex() > 255)
        return;
    GsColorValue value;
    convertEntityColor(value, color);
    m_node.setLayerColor(value);
}

void LayerTraits::setTransparency(const ZxCmTransparency& transparency) {
    if (GsLayerAttributes* layer = m_node.layerAttributes())
        layer->transparency.word =
            transparency.word >> 24 < 2 ? uint32_t(GsTransparencyValue::kOpaque) : transparency.word;
}

void LayerTraits::setLineWeight(int32_t weight) {
    m_lineWeight = weight;
    if (GsLayerAttributes* layer = m_node.layerAttributes())
        layer->lineWeight = weight;
}

void LayerTraits::setLineType(ZxDbObjectId id) {
    // A layer can't refer to itself.
    if (const ZxDbDatabase* database = id.database();
        database && (id == database->byLayerLinetype() || id == database->byBlockLinetype()))
        id = database->continuousLinetype();
    if (GsLayerAttributes* layer = m_node.layerAttributes(); layer && layer->linetypeId != id) {
        layer->linetypeId = id;
        // The node belongs to the old linetype and must go when the id changes.
        layer->layerLinetypeNode = nullptr;
    }
    QorSubEntityTraits::setLineType(id);
}

void LayerTraits::setMaterial(ZxDbObjectId id) {
    m_node.setMaterialId(id);
    QorSubEntityTraits::setMaterial(id);
    Bundle& bundle = view().traits().bundle();
    // Read after the base call, so that it is the material now in force; an earlier read would
    // record the previous one.
    const GsStamped<GsDrawable*>& material = bundle.common().material;
    if (material.value && !(bundle.byLayer().byLayerMaterial == material))
        bundle.writableByLayer().byLayerMaterial = material;
}

void LayerTraits::setVisualStyle(ZxDbObjectId id) {
    m_node.setVisualStyleId(id);
    QorSubEntityTraits::setVisualStyle(id);
    Bundle& bundle = view().traits().bundle();
    GsDrawable* style = bundle.common().visualStyleNode.value;
    if (style && bundle.byLayer().byLayerVisualStyle != style)
        bundle.writableByLayer().byLayerVisualStyle = style;
}

void LayerTraits::setPlotStyleName(uint32_t, ZxDbObjectId id) {
    if (!id.isNull())
        m_node.setPlotStyleId(id);
}

void LayerTraits::setLayerFlags(uint8_t flags) {
    constexpr uint32_t shown = Bundle::kShown | Bundle::kShown2;
    Bundle& bundle = view().traits().bundle();
    const bool inBlock = (bundle.common().layerState.value & Bundle::kHeld) != 0;
    uint32_t state = shown | (inBlock ? uint32_t(Bundle::kHeld) : 0);
    const bool notShown = (flags & 2) != 0;
    // Only bit 2 changes the state here: it swaps both shown bits for kHidden and keeps kHeld. Bit
    // 1 alone leaves the layer shown but still posts the filter below.
    if (notShown)
        state = (state & ~shown) | Bundle::kHidden;
    m_node.setFlag(GsLayerNode::kNotShown, notShown);
    m_node.postLayerFilter(notShown || (flags & 1));
    m_node.setFlag(GsLayerNode::kByBlock, (flags & 4) != 0);
    m_node.setFlag(GsLayerNode::kFaded, (flags & 8) != 0);
    // The node gets the state before the lock is considered, so a lock in the view doesn't end up
    // in the layer's own state.
    m_node.setLayerState(state);
    if (GsLayerAttributes* layer = m_node.layerAttributes())
        layer->layerFlags = flags;

    // With bit 4 inside a block the view keeps the state it has; the node and its attributes are
    // already up to date.
    if (inBlock && (flags & 4))
        return;
    // A lock takes away kShown alone, so kShown2 survives unless bit 2 has removed it.
    if (bundle.common().layerLocked)
        state = (state & ~uint32_t(Bundle::kShown)) | Bundle::kHidden;
    bundle.setCommon(&Common::layerState, state, view().traits().nodeStamp());
}
