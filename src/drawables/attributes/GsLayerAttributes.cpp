/*
 * Collects a layer's attributes and, when drawn, writes them into the by-layer slots of the
 * traits, from which by-layer attributes are resolved. applyAttribute fills the object one
 * attribute at a time, and draw first makes sure of the linetype node, then stamps each slot so
 * that changes can be noticed. Snapshots of the same kind of values are compared separately and
 * give a mask of changes.
 */
#include "drawables/attributes/GsLayerAttributes.h"

#include "common/GsHostQueries.h"
#include "drawables/attributes/GsAttributeCache.h"
#include "host/ZxDbDictionary.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "scene/GsNode.h"
#include "scene/GsNodeRegistry.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>

using Common = GsAttributeBundle::CommonAttributes;

GsLayerAttributes::GsLayerAttributes() = default;
GsLayerAttributes::~GsLayerAttributes() = default;

// overrideFlags isn't taken over; it stays as this object has it.
void GsLayerAttributes::takeValues(const GsLayerAttributes& other) {
    colorAttribute = other.colorAttribute;
    layerLinetypeNode = other.layerLinetypeNode;
    transparency = other.transparency;
    lineWeight = other.lineWeight;
    linetypeId = other.linetypeId;
    layerFlags = other.layerFlags;
}

// A node already held is regenerated if it has become invalid; otherwise one is looked up by
// linetypeId. Without a model or an id the node stays null, and the next draw tries again.
void GsLayerAttributes::findLinetypeNode(GsViewState& view) {
    GsSceneModel* model = view.walk().model;
    if (layerLinetypeNode) {
        if (!layerLinetypeNode->isValid())
            layerLinetypeNode->regenerate(view);
    } else if (model && !linetypeId.isNull()) {
        layerLinetypeNode = findNodeForObject(*model, linetypeId, GsDrawableType::LinetypeNode);
    }
}

void GsLayerAttributes::draw(GsViewState& view) {
    findLinetypeNode(view);
    GsTraitsStack& traits = view.traits();
    GsAttributeBundle& bundle = traits.bundle();
    const uint64_t stamp = traits.nodeStamp();
    bundle.setCommon(&Common::byLayerLineWeight, {lineWeight}, stamp);
    GsStamped<GsNode*>& linetype = traits.top().byLayerLinetypeNode;
    if (linetype.value != layerLinetypeNode.get())
        linetype = {layerLinetypeNode.get(), stamp};
    else
        linetype.stamp = std::max({linetype.stamp, stamp, linetype.value ? linetype.value->changeStamp() : 0});
    if (colorAttribute) {
        const GsColorValue& color = colorAttribute->value();
        bundle.setCommon(&Common::byLayerColor, color, stamp);
        // Write access is asked for just when the colour differs, so an equal one leaves the
        // by-layer block alone.
        if (!(bundle.byLayer().byLayerColor == color))
            bundle.writableByLayer().byLayerColor = color;
    }
    bundle.setCommon(&Common::byLayerTransparency, transparency, stamp);
}

void GsLayerAttributes::applyAttribute(GsDrawable& attribute) {
    switch (attribute.drawableType()) {
    case GsDrawableType::LineWeight:
        lineWeight = static_cast<GsLineWeight&>(attribute).value();
        break;
    case GsDrawableType::Transparency:
        transparency = static_cast<GsTransparency&>(attribute).value();
        // By-layer objects resolve to this value, so it has to be an alpha of its own; other
        // methods become opaque.
        if (transparency.method() != GsTransparencyValue::kByAlpha)
            transparency.word = GsTransparencyValue::kOpaque;
        break;
    case GsDrawableType::ColorAttribute:
        colorAttribute = GsAttributeCache::get().colorAttribute(static_cast<GsColorAttribute&>(attribute).value());
        break;
    case GsDrawableType::LayerFlagsAttribute:
        layerFlags = static_cast<GsLayerFlagsAttribute&>(attribute).value();
        break;
    case GsDrawableType::LinetypeNode: {
        GsNode& node = static_cast<GsNode&>(attribute);
        // Id and node must stay in step. Another linetype drops the old node and takes this one;
        // with the same id, a node already held is kept.
        if (node.objectId() != linetypeId) {
            linetypeId = node.objectId();
            layerLinetypeNode = nullptr;
        }
        if (!layerLinetypeNode)
            layerLinetypeNode = &node;
        break;
    }
    default:
        break;
    }
}

// Builds a mask of GsLayerChange bits, 0 when nothing compared differs. The stamps take no part.
uint32_t compareLayerSnapshots(const GsLayerAttributesSnapShot& current, const GsLayerAttributesSnapShot& previous) {
    uint32_t changes = 0;
    const auto note = [&](bool differs, uint32_t change) { changes |= differs ? change : 0; };
    // The XOR leaves the bits that differ: 0x9 against 0x1 gives 0x8, which is reported as
    // kLayerFlag3, whose own value is 0x4.
    const uint32_t flags = current.layerFlags ^ previous.layerFlags;
    note(flags & 0x1, kLayerFlag0);
    note(flags & 0x2, kLayerFlag1);
    note(flags & 0x8, kLayerFlag3);
    note(!(current.color == previous.color), kLayerColor);
    note(current.lineWeight != previous.lineWeight, kLayerLineWeight);
    note(!(current.transparency == previous.transparency), kLayerTransparency);
    if (current.linetypeId != previous.linetypeId) {
        changes |= kLayerLinetype;
        note(hasExtLineStyleDef(current.linetypeId) != hasExtLineStyleDef(previous.linetypeId), kLayerLinetypeKind);
    }
    note(current.furtherIds[0] != previous.furtherIds[0], kLayerId1);
    note(current.furtherIds[1] != previous.furtherIds[1], kLayerId2);
    note(current.furtherIds[2] != previous.furtherIds[2], kLayerId3);
    return changes;
}
