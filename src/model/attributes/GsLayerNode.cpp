/*
 * Records the attributes of a layer and puts them into the view's traits for what is drawn on it.
 * regenerateNow sets up model and traits, and regenerate splits the recording into attributes,
 * material, visual style, plot style and flags, with viewport overrides in a container of their
 * own. applyToView works out whether the layer is shown, draws the attributes and notes the node
 * as current layer. Stamps tell dependents what has changed, while the layer filter and the colour
 * context are informed by layer id.
 */
#include "model/attributes/GsLayerNode.h"

#include "capture/QorSubEntityTraits.h"
#include "frame/GsLayerFilter.h"
#include "host/Spanlet.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbSymbolUtilities.h"
#include "model/GsModel.h"
#include "model/attributes/GsMaterialNode.h"
#include "model/attributes/GsViewportLayerAttributesContainer.h"
#include "model/attributes/GsViewportNode.h"
#include "model/attributes/GsVisualStyleNode.h"
#include "model/regeneration/drawDrawableGsPath.h"
#include "scene/GsTraversalRequest.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"
#include "worlds/GsLayerColorContext.h"

#include <algorithm>
#include <utility>

using Bundle = GsAttributeBundle;
using Common = Bundle::CommonAttributes;

namespace {
constexpr uint32_t kShownBits = Bundle::kShown | Bundle::kShown2;
// 0 means that the view has no viewport node; callers then use the layer's own attributes.
uint64_t viewportIdOf(const GsViewState& view) {
    const GsViewportNode* viewport = view.viewport().viewportNode;
    return viewport ? viewport->objectId().value() : 0;
}
} // namespace

GsLayerNode::GsLayerNode(ZxDbObjectId id)
    : GsAttributeNode(id), m_materialNode(GsMaterialNode::nullNode()),
      m_visualStyleNode(GsVisualStyleNode::defaultNode()), m_layerId(id) {
    // Decided once, from the id; an id without a database is never the base layer.
    setFlag(kBaseLayer, id.isValid() && id.database() && id == ZxDbSymbolUtilities::baseLayer(id.database()));
}

GsLayerNode::~GsLayerNode() {
    // Filter and colour context know the layer by its id, not through this node, so they have to
    // be told that it goes.
    GsLayerFilterPacket::post(GsLayerFilterPacket::kRemove, int64_t(m_layerId.value()));
    GsLayerColorContext::removeLayer(m_layerId);
}

void GsLayerNode::accept(GsVisitor& visitor) { visitor.visitLayerNode(*this); }

// Reading the record

void takeLayerAttributes(GsLayerAttributes& attributes, const GsDrawableList& recorded, GsSceneModel& model) {
    for (const GsPtr<GsDrawable>& attribute : recorded) {
        GsPtr<GsDrawable> taken = attribute;
        if (attribute->drawableType() == GsDrawableType::LinetypeNode) {
            // A layer can't refer to itself.
            const ZxDbObjectId id = static_cast<GsNode&>(*attribute).objectId();
            const ZxDbDatabase* database = id.database();
            if (database && (id == database->byLayerLinetype() || id == database->byBlockLinetype()))
                taken = findOrCreateAttributeNode(model, kLinetypeNode, database->continuousLinetype());
        }
        // A replacement that came back null is left out, and the attributes keep what they had for
        // the linetype.
        if (taken)
            attributes.applyAttribute(*taken);
    }
}

bool GsLayerNode::regenerate(GsViewState& view) {
    GsRegenStream stream;
    if (!drawObjectNow(*this, view, GsCaptureJob::kSetAttributes | GsCaptureJob::kWorldDraw, stream))
        return false;
    takeAttributes(stream.lists[GsRegenStream::kAttributes].items, view);
    // Drops the overrides of every viewport, as they belong to the former recording. Other views
    // get theirs again through regenerateNow.
    m_viewportAttributes = nullptr;
    setValid();

    if (stream.hasViewportDraw && Spanlet::global()->config()->perViewportLayers) {
        setFlag(kHasViewportValues);
        setFlag(kViewportValuesOnly, (stream.attributeFlags & 0x8) != 0);
        // Also when this view shows no viewport: others find their values missing and ask for them.
        m_viewportAttributes = new GsViewportLayerAttributesContainer;
        if (viewportIdOf(view) != 0) {
            m_viewportAttributes->drawChildren(view, this);
            view.walk().drawFlags |= GsViewWalk::kLayerExcluded;
        }
    }
    return true;
}

void GsLayerNode::takeAttributes(const GsDrawableList& recorded, GsViewState& view) {
    // Starts from fresh attributes and defaults, so that whatever the record no longer names falls
    // back instead of surviving from the last recording.
    m_attributes = new GsLayerAttributes;
    m_materialNode = GsMaterialNode::nullNode();
    m_visualStyleNode = GsVisualStyleNode::defaultNode();
    m_plotStyle = 0;
    // The walk must have a model here, since it is dereferenced; regenerateNow puts one in place
    // before it records.
    takeLayerAttributes(*m_attributes, recorded, *view.walk().model);
    if (m_attributes->colorAttribute)
        GsLayerColorContext::updateLayerColor(m_layerId, m_attributes->colorAttribute->value());
    for (const GsPtr<GsDrawable>& attribute : recorded) {
        switch (attribute->drawableType()) {
        case GsDrawableType::MaterialNode:
            m_materialNode = static_cast<GsNode*>(attribute.get());
            break;
        case GsDrawableType::VisualStyleNode:
            m_visualStyleNode = static_cast<GsNode*>(attribute.get());
            break;
        case GsDrawableType::PlotAttribute:
            m_plotStyle = static_cast<const GsPlotAttribute&>(*attribute).value().key;
            break;
        case GsDrawableType::LayerFlagsAttribute:
            takeLayerFlags(static_cast<const GsLayerFlagsAttribute&>(*attribute).value(), view);
            break;
        default:
            break;
        }
    }
    // invalidateSelf resets the nodes but not these ids, so a snapshot taken after it still names
    // the former material and style.
    m_materialId = m_materialNode->objectId();
    m_visualStyleId = m_visualStyleNode->objectId();
}

// Bit 1 filters the layer, bit 2 hides and filters it, bit 4 makes it by block and bit 8 fades it.
// Flags of 5, for example, give a filtered by-block layer whose state still has the shown bits,
// since only bit 2 swaps them for kHidden.
void GsLayerNode::takeLayerFlags(uint8_t flags, GsViewState& view) {
    const bool notShown = (flags & 2) != 0;
    setFlag(kNotShown, notShown);
    postLayerFilter(notShown || (flags & 1));
    setFlag(kByBlock, (flags & 4) != 0);
    m_isFaded.set((flags & 8) != 0);
    // The held bit comes from the traits in force during the recording, not from the layer's
    // flags.
    const uint32_t held = view.traits().bundle().common().layerState.value & Bundle::kHeld;
    m_layerState.set(held | (notShown ? uint32_t(Bundle::kHidden) : kShownBits));
}

void GsLayerNode::regenerateNow(GsModel& model, GsViewState& view) {
    // A valid layer still has work to do when it has overrides but no entry for this view's
    // viewport. Then only the entry is drawn, without a new recording or a new stamp.
    const bool missesViewport = m_viewportAttributes && Spanlet::global()->config()->perViewportLayers &&
                                viewportIdOf(view) != 0 && !m_viewportAttributes->entryForView(view);
    if (isValid() && !missesViewport)
        return;
    GsViewWalk& walk = view.walk();
    // What runs below reads the model from the walk, so it is exchanged for the recording and put
    // back at the end. The pushed traits likewise keep what is recorded out of the state of the
    // drawing in progress.
    GsSceneModel* formerModel = std::exchange(walk.model, &model);
    pushTraitsState(view);
    {
        const GsCurrentDrawableScope scope(view, *this);
        if (!isValid()) {
            // With kKeepStamp the stamp stays as it was, which lets GsLayerModifiedAction compare
            // snapshots first and touch the layer only for changes that need it.
            if (regenerate(view) && !hasFlag2(GsNodeFlag2::kKeepStamp))
                touch();
        } else {
            m_viewportAttributes->drawChildren(view, this);
        }
    }
    popTraitsState(view);
    walk.model = formerModel;
}

void GsLayerNode::invalidateSelf(uint32_t) {
    markInvalid();
    setFlag(kHasViewportValues | kViewportValuesOnly, false);
    m_materialNode = GsMaterialNode::nullNode();
    m_visualStyleNode = GsVisualStyleNode::defaultNode();
    // The attributes themselves stay, so that makeAttributesSnapshot can still tell what the layer
    // was like before the next recording.
    if (m_attributes)
        m_attributes->layerLinetypeNode = nullptr;
    if (m_viewportAttributes)
        m_viewportAttributes->removeAllChildren();
    // A stamp of 0 makes computeLayerState ask the model's layer sets again once their stamp is
    // above 0.
    m_excludedSomewhere = false;
    m_excludedStamp = 0;
}

bool GsLayerNode::invalidateForHint(uint32_t hint, void*) {
    if (hint != ZxGsModel::kHintAll && hint != ZxGsModel::kHintLayers)
        return false;
    invalidateSelf(0);
    return true;
}

void GsLayerNode::setViewportColor(GsViewState& view, const GsColorValue& color) {
    GsLayerColorContext::updateLayerColorIn(view.drawView(), m_layerId, color);
}

void GsLayerNode::postLayerFilter(bool filtered) {
    setFlag(kFiltered, filtered);
    GsLayerFilterPacket::post(filtered ? GsLayerFilterPacket::kInsert : GsLayerFilterPacket::kRemove,
                              int64_t(m_layerId.value()));
}

// Drawing

void GsLayerNode::draw(GsViewState& view) {
    // Cleared first, so that a flag left by the layer drawn before doesn't count for this one;
    // applying the layer raises it again where needed.
    view.walk().drawFlags &= ~uint32_t(GsViewWalk::kLayerExcluded);
    GsAttributeNode::draw(view);
}

GsLayerNode* GsLayerNode::blockLayerInstead(GsViewState& view) const {
    const Bundle& bundle = view.traits().bundle();
    GsNode* outer = bundle.byBlock().byBlockNode;
    // The layer of the block stands in only for a by-block layer, while the state in force is
    // held, and if it is a layer node other than this one. Without the test against this,
    // applyToView and traverse would call themselves endlessly.
    const bool stands = hasFlag(kByBlock) && (bundle.common().layerState.value & Bundle::kHeld) && outer &&
                        outer != this && outer->drawableType() == GsDrawableType::LayerNode;
    return stands ? static_cast<GsLayerNode*>(outer) : nullptr;
}

void GsLayerNode::computeLayerState(GsViewState& view) {
    GsTraitsStack& traits = view.traits();
    Bundle& bundle = traits.bundle();
    // Read before the lock is updated, because the step on kHidden below must know whether this
    // layer has just ended a lock.
    const bool wasLocked = bundle.common().layerLocked;
    if (!bundle.common().entityLocked) { // a layer that was named before says nothing about this one
        const bool isExcluded = view.isLayerExcluded(m_layerId);
        bundle.setCommon(&Common::layerLocked, isExcluded);
        if (isExcluded)
            view.walk().drawFlags |= GsViewWalk::kLayerExcluded;
    }
    // Membership is looked up only when the sets have a newer stamp than the one seen last;
    // otherwise the former answer holds.
    if (GsModel* model = toGsModel(view.mainModel()); model && model->layerIdSets().stamp() > m_excludedStamp) {
        m_excludedSomewhere = model->layerIdSets().contains(m_layerId);
        m_excludedStamp = model->layerIdSets().stamp();
    }
    const GsStamped<uint32_t> former = bundle.common().layerState;
    // The shown bits are worked out anew for this layer, while the other bits carry over from the
    // state in force.
    uint32_t state = former.value & ~kShownBits;
    // Where this layer ends the lock of an earlier one, the hidden bit in force then must not pass
    // on to it.
    if (wasLocked && !bundle.common().layerLocked)
        state &= ~uint32_t(Bundle::kHidden);
    // Mode 0 adds no shown bit, modes 1 and 2 take them from the layer, and any other mode returns
    // with the former state untouched. In mode 1 a shown layer that is locked ends up with kShown2
    // but without kShown.
    switch (traits.top().currentDrawableMode) {
    case 0:
        break;
    case 1:
    case 2:
        state |= m_layerState.value & kShownBits;
        if (bundle.common().layerLocked)
            state &= ~uint32_t(Bundle::kShown);
        state |= m_layerState.value & Bundle::kHeld;
        break;
    default:
        return;
    }
    // What changes around it counts as well: a layer that is shown again may have the same state, and one that is
    // hidden hides parts on other layers.
    bundle.setCommon(&Common::layerState, state, std::max(m_layerState.stamp, former.stamp));
}

void GsLayerNode::rememberAsLayer(GsViewState& view) {
    Bundle& bundle = view.traits().bundle();
    view.traits().setCurrentLayer(m_layerId);
    const GsStamped<GsNode*>& layer = bundle.common().layer;
    // The same layer with the same stamp leaves the common attributes alone. A changed one is
    // written again although the pointer is equal, because its plot style may differ.
    if (layer.value != this || changeStamp() > layer.stamp) {
        Common& common = bundle.editCommon();
        common.layer = {this, changeStamp()};
        common.layerPlotStyle = m_plotStyle;
    }
}

void GsLayerNode::applyToView(GsViewState& view) {
    GsTraitsStack& traits = view.traits();
    Bundle& bundle = traits.bundle();
    // Content of the base layer takes the layer around it. That one is drawn only if another has
    // become current since, and nothing of this node reaches the traits in either case.
    if (GsNode* around = traits.top().layerAround; hasFlag(kBaseLayer) && around && around != this) {
        if (bundle.common().layer.value != around)
            around->draw(view); // a part lay on another one
        return;
    }
    if (GsLayerNode* outer = blockLayerInstead(view))
        return outer->draw(view);

    computeLayerState(view);
    // A by-block layer doesn't offer itself as source for by-block content, so the source set
    // before it stays.
    if (!hasFlag(kByBlock))
        traits.top().byBlockNodeSource = this;
    // The container is drawn in place of the layer's own attributes. A view without a viewport
    // node has id 0 and takes the layer's own ones, even if overrides exist.
    if (m_viewportAttributes && viewportIdOf(view) != 0) {
        m_viewportAttributes->drawChildren(view, this);
        view.walk().drawFlags |= GsViewWalk::kLayerExcluded;
    } else if (m_attributes) {
        m_attributes->draw(view);
    }
    if (GsNode* material = m_materialNode.get()) {
        // byLayerMaterial has to be written before the material is drawn: a by-layer material
        // looks there for the one it stands for.
        const GsStamped<GsDrawable*>& former = bundle.byLayer().byLayerMaterial;
        if (former.value != material || former.stamp < changeStamp())
            bundle.writableByLayer().byLayerMaterial = {material, changeStamp()};
        bundle.setCommon(&Common::material, material, changeStamp());
        material->draw(view);
    }
    if (GsNode* style = m_visualStyleNode.get()) {
        bundle.setCommon(&Common::visualStyleNode, style, changeStamp());
        if (bundle.byLayer().byLayerVisualStyle != style)
            bundle.writableByLayer().byLayerVisualStyle = style;
    }
    // Also where it isn't faded any more; inside of something faded it is as faded as that.
    const double fade = m_isFaded ? double(Spanlet::global()->config()->fadeFactor) : 1.0;
    // With a factor of 0.4 a faded layer sets 0.4. One that isn't faded has 1.0 and passes on the
    // fade in force, but with its own stamp.
    bundle.setCommon(&Common::layerFade, fade < 1.0 ? fade : bundle.common().layerFade.value, m_isFaded.stamp);
    rememberAsLayer(view);
    // Raised even if this view itself doesn't exclude the layer.
    if (m_excludedSomewhere)
        view.walk().drawFlags |= GsViewWalk::kLayerExcluded;
}

// Sets only the layer state, the by-block source and the current layer; attributes, material and
// style are not drawn. A layer that isn't valid changes nothing, so the one before it stays in
// force.
void GsLayerNode::traverse(GsTraversalRequest& request, uint8_t flags) {
    if (!isValid())
        return;
    GsViewState& view = *request.view;
    if (GsLayerNode* outer = blockLayerInstead(view))
        return outer->traverse(request, flags);
    computeLayerState(view);
    if (!hasFlag(kByBlock))
        view.traits().top().byBlockNodeSource = this;
    rememberAsLayer(view);
}

GsPtr<GsLayerAttributesSnapShot> GsLayerNode::makeAttributesSnapshot(GsViewState& view) {
    if (!m_attributes)
        return nullptr;
    const GsLayerAttributes* own = m_viewportAttributes ? m_viewportAttributes->entryForView(view) : nullptr;
    // An entry for this view replaces the recorded attributes as a whole; without one the recorded
    // ones are shown.
    const GsLayerAttributes& shown = own ? *own : *m_attributes;
    GsPtr<GsLayerAttributesSnapShot> snapshot = new GsLayerAttributesSnapShot;
    if (shown.colorAttribute)
        snapshot->color = shown.colorAttribute->value();
    snapshot->lineWeight = shown.lineWeight;
    snapshot->transparency = shown.transparency;
    snapshot->linetypeId = shown.linetypeId;
    snapshot->furtherIds = {ZxDbObjectId(), m_materialId, m_visualStyleId};
    // The flags come from the layer itself, even when the other values come from a viewport's
    // entry.
    snapshot->layerFlags = m_attributes->layerFlags;
    snapshot->stamp = changeStamp();
    return snapshot;
}
