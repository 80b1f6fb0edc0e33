#include "model/attributes/GsLayerNode.h"

#include "capture/QorWorldDraw.h"
#include "drawables/attributes/GsAttributeCache.h"
#include "frame/GsLayerFilter.h"
#include "host/Spanlet.h"
#include "host/ZxDbSymbolUtilities.h"
#include "host/ZxGiDrawable.h"
#include "model/GsModel.h"
#include "model/attributes/GsMaterialNode.h"
#include "model/attributes/GsViewportLayerAttributesContainer.h"
#include "model/attributes/GsViewportNode.h"
#include "model/attributes/GsVisualStyleNode.h"
#include "model/attributes/LayerTraits.h"
#include "model/regeneration/GsRegenPacket.h"
#include "scene/GsNodeRegistry.h"
#include "scene/GsTraversalRequest.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"
#include "worlds/GsLayerColorContext.h"

#include <algorithm>
#include <utility>

using Bundle = GsAttributeBundle;
using Common = Bundle::CommonAttributes;
using Uncommon = Bundle::UncommonAttributes;

namespace {
constexpr uint32_t kShownBits = Bundle::kShown | Bundle::kShown2;
uint64_t viewportIdOf(const GsViewState& view) {
    const GsViewportNode* viewport = view.viewport().viewportNode;
    return viewport ? viewport->objectId().value() : 0;
}
} // namespace

GsLayerNode::GsLayerNode(ZxDbObjectId id)
    : GsAttributeNode(id), m_materialNode(GsMaterialNode::nullNode()),
      m_visualStyleNode(GsVisualStyleNode::defaultNode()), m_layerId(id) {
    setFlag(kBaseLayer, id.isValid() && id.database() && id == ZxDbSymbolUtilities::baseLayer(id.database()));
}

GsLayerNode::~GsLayerNode() {
    GsLayerFilterPacket::post(GsLayerFilterPacket::kRemove, int64_t(m_layerId.value()));
    GsLayerColorContext::removeLayer(m_layerId);
}

void GsLayerNode::accept(GsVisitor& visitor) { visitor.visitLayerNode(*this); }

// Reading the record

bool GsLayerNode::regenerate(GsViewState& view) {
    const GsOpenObjectScope record(*this, view);
    if (!record)
        return false;
    m_viewportAttributes = nullptr;
    m_attributes = new GsLayerAttributes;
    uint32_t answer;
    // What the layer says about itself must not stay in force: the entity may have set its own values before.
    pushTraitsState(view);
    {
        LayerTraits traits(view, *this);
        answer = record->setAttributes(&traits);
    }
    QorWorldDraw* draw = view.worldDraw();
    const bool complete = !draw || callWorldDraw(*record.get(), *draw);
    popTraitsState(view);
    findNodesOfIds(*toGsModel(view.walk().model));
    setValid();

    if (!complete && Spanlet::global()->config()->perViewportLayers) {
        setFlag(kHasViewportValues);
        setFlag(kViewportValuesOnly, (answer & 0x8) != 0);
        // Also when this view shows no viewport: others find their values missing and ask for them.
        m_viewportAttributes = new GsViewportLayerAttributesContainer;
        if (viewportIdOf(view) != 0) {
            m_viewportAttributes->drawChildren(view, this);
            view.walk().drawFlags |= GsViewWalk::kLayerExcluded;
        }
    }
    return true;
}

void GsLayerNode::findNodesOfIds(GsModel& model) {
    const auto find = [&model](GsPtr<GsNode>& node, ZxDbObjectId id, uint32_t kind) {
        if (GsNode* found = id.isNull() ? nullptr : findNodeForObject(model, id, kind))
            node = found;
    };
    find(m_materialNode, m_materialId, GsDrawableType::MaterialNode);
    find(m_visualStyleNode, m_visualStyleId, GsDrawableType::VisualStyleNode);
}

void GsLayerNode::regenerateNow(GsModel& model, GsViewState& view) {
    const bool missesViewport = m_viewportAttributes && Spanlet::global()->config()->perViewportLayers &&
                                viewportIdOf(view) != 0 && !m_viewportAttributes->entryForView(view);
    if (isValid() && !missesViewport)
        return;
    GsViewWalk& walk = view.walk();
    GsSceneModel* formerModel = std::exchange(walk.model, &model);
    const ViewWorldDrawPair* formerAdapters = std::exchange(walk.adapters, model.findViewEntry(view));
    pushTraitsState(view);
    {
        const GsCurrentDrawableScope scope(view, *this);
        if (!isValid()) {
            if (regenerate(view) && !hasFlag2(GsNodeFlag2::kKeepStamp))
                touch();
        } else {
            m_viewportAttributes->drawChildren(view, this);
        }
    }
    popTraitsState(view);
    walk.model = formerModel;
    walk.adapters = formerAdapters;
}

void GsLayerNode::invalidateSelf(uint32_t) {
    markInvalid();
    setFlag(kHasViewportValues | kViewportValuesOnly, false);
    m_materialNode = GsMaterialNode::nullNode();
    m_visualStyleNode = GsVisualStyleNode::defaultNode();
    if (m_attributes)
        m_attributes->layerLinetypeNode = nullptr;
    if (m_viewportAttributes)
        m_viewportAttributes->removeAllChildren();
    m_excludedSomewhere = false;
    m_excludedStamp = 0;
}

bool GsLayerNode::invalidateForHint(uint32_t hint, void*) {
    if (hint != ZxGsModel::kHintAll && hint != ZxGsModel::kHintLayers)
        return false;
    invalidateSelf(0);
    return true;
}

// What the traits fill

void GsLayerNode::setLayerColor(const GsColorValue& color) {
    if (!m_attributes)
        return;
    m_attributes->colorAttribute = GsAttributeCache::get().colorAttribute(color);
    GsLayerColorContext::updateLayerColor(m_layerId, color);
}

void GsLayerNode::setViewportColor(GsViewState& view, const GsColorValue& color) {
    GsLayerColorContext::updateLayerColorIn(view.drawView(), m_layerId, color);
}

void GsLayerNode::postLayerFilter(bool filtered) {
    setFlag(kFiltered, filtered);
    GsLayerFilterPacket::post(filtered ? GsLayerFilterPacket::kInsert : GsLayerFilterPacket::kRemove,
                              int64_t(m_layerId.value()));
}

void GsLayerNode::setMaterialId(ZxDbObjectId id) {
    if (m_materialId == id)
        return;
    m_materialId = id;
    m_materialNode = GsMaterialNode::nullNode();
}

void GsLayerNode::setVisualStyleId(ZxDbObjectId id) {
    if (m_visualStyleId == id)
        return;
    m_visualStyleId = id;
    m_visualStyleNode = GsVisualStyleNode::defaultNode();
}

// Drawing

void GsLayerNode::draw(GsViewState& view) {
    view.walk().drawFlags &= ~uint32_t(GsViewWalk::kLayerExcluded);
    GsAttributeNode::draw(view);
}

GsLayerNode* GsLayerNode::blockLayerInstead(GsViewState& view) const {
    const Bundle& bundle = view.traits().bundle();
    GsNode* outer = bundle.byBlock().byBlockNode;
    const bool stands = hasFlag(kByBlock) && (bundle.common().layerState.value & Bundle::kHeld) && outer &&
                        outer != this && outer->drawableType() == GsDrawableType::LayerNode;
    return stands ? static_cast<GsLayerNode*>(outer) : nullptr;
}

void GsLayerNode::computeLayerState(GsViewState& view) {
    GsTraitsStack& traits = view.traits();
    Bundle& bundle = traits.bundle();
    if (!bundle.common().layerLocked && view.isLayerExcluded(m_layerId)) {
        bundle.setCommon(&Common::layerLocked, true);
        view.walk().drawFlags |= GsViewWalk::kLayerExcluded;
    }
    if (GsModel* model = toGsModel(view.mainModel()); model && model->layerIdSets().stamp() > m_excludedStamp) {
        m_excludedSomewhere = model->layerIdSets().contains(m_layerId);
        m_excludedStamp = model->layerIdSets().stamp();
    }
    const uint32_t former = bundle.common().layerState.value;
    uint32_t state = former & ~kShownBits;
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
    bundle.setCommon(&Common::layerState, state, m_layerState.stamp);
    // A layer that is shown again may have the same state as what is around it, and yet its content must follow.
    if (m_layerState.stamp > bundle.common().layerState.stamp)
        bundle.editCommon().layerState.stamp = m_layerState.stamp;
}

void GsLayerNode::rememberAsLayer(GsViewState& view) {
    Bundle& bundle = view.traits().bundle();
    view.traits().setCurrentLayer(m_layerId);
    const GsStamped<GsNode*>& layer = bundle.common().layer;
    if (layer.value != this || changeStamp() > layer.stamp) {
        Common& common = bundle.editCommon();
        common.layer = {this, changeStamp()};
        common.layerPlotStyle = m_plotStyle.value();
    }
}

void GsLayerNode::applyToView(GsViewState& view) {
    GsTraitsStack& traits = view.traits();
    Bundle& bundle = traits.bundle();
    if (hasFlag(kBaseLayer) && (bundle.common().layerState.value & Bundle::kHeld))
        return;
    if (GsLayerNode* outer = blockLayerInstead(view))
        return outer->draw(view);

    computeLayerState(view);
    if (!hasFlag(kByBlock))
        traits.top().byBlockNodeSource = this;
    if (m_viewportAttributes && viewportIdOf(view) != 0) {
        m_viewportAttributes->drawChildren(view, this);
        view.walk().drawFlags |= GsViewWalk::kLayerExcluded;
    } else if (m_attributes) {
        m_attributes->draw(view);
    }
    if (GsNode* material = m_materialNode.get()) {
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
    if (const double fade = Spanlet::global()->config()->fadeFactor; hasFlag(kFaded) && fade < 1.0)
        bundle.setUncommon(&Uncommon::layerFade, fade, changeStamp());
    rememberAsLayer(view);
    if (m_excludedSomewhere)
        view.walk().drawFlags |= GsViewWalk::kLayerExcluded;
}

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
    const GsLayerAttributes& shown = own ? *own : *m_attributes;
    GsPtr<GsLayerAttributesSnapShot> snapshot = new GsLayerAttributesSnapShot;
    if (shown.colorAttribute)
        snapshot->color = shown.colorAttribute->value();
    snapshot->lineWeight = shown.lineWeight;
    snapshot->transparency = shown.transparency;
    snapshot->linetypeId = shown.linetypeId;
    snapshot->furtherIds = {ZxDbObjectId(), m_materialId, m_visualStyleId};
    snapshot->layerFlags = m_attributes->layerFlags;
    snapshot->stamp = changeStamp();
    return snapshot;
}
