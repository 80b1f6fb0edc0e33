/*
 * Keeps the attributes of one layer as different viewports see them, keyed by the viewport's
 * object id. Drawing looks up the set for the view's viewport, builds and stores it at first need,
 * and then draws it. Traversal and the other queries use only sets that are already stored. A view
 * without a viewport node has key 0, and nothing is built for it.
 */
#include "model/attributes/GsViewportLayerAttributesContainer.h"

#include "model/attributes/GsLayerNode.h"
#include "model/attributes/GsViewportNode.h"
#include "model/regeneration/drawDrawableGsPath.h"
#include "scene/GsTraversalRequest.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"

#include <algorithm>
#include <utility>

namespace {
uint64_t viewportIdOf(const GsViewState& view) {
    const GsViewportNode* node = view.viewport().viewportNode;
    return node ? node->objectId().value() : 0;
}
} // namespace

void GsViewportLayerAttributesContainer::accept(GsVisitor& visitor) {
    visitor.visitViewportLayerAttributesContainer(*this);
}

GsLayerAttributes* GsViewportLayerAttributesContainer::entryForView(GsViewState& view) const {
    // Uses find() rather than the index operator, so a lookup never adds an empty entry that
    // isEmpty() and childCount() would count.
    const auto found = m_perViewport.find(viewportIdOf(view));
    return found != m_perViewport.end() ? found->second.get() : nullptr;
}

void GsViewportLayerAttributesContainer::setEntry(uint64_t viewportId, GsPtr<GsLayerAttributes> attributes) {
    m_perViewport[viewportId] = std::move(attributes);
}

void GsViewportLayerAttributesContainer::drawChildren(GsViewState& view, GsNode* layer) {
    // The counted pointer keeps the set alive while it draws, even if the map is cleared
    // meanwhile.
    GsPtr<GsLayerAttributes> attributes = entryForView(view);
    const uint64_t viewportId = viewportIdOf(view);
    if (!attributes && viewportId != 0 && layer) {
        attributes = build(view, *layer);
        // A failed build isn't stored, so the next draw of this viewport tries again.
        if (attributes) {
            setEntry(viewportId, attributes);
            // The type test must come before the cast, as the layer arrives as a plain node. The
            // colour is passed on only when the set is built, not at every draw.
            if (layer->drawableType() == GsDrawableType::LayerNode && attributes->colorAttribute)
                static_cast<GsLayerNode*>(layer)->setViewportColor(view, attributes->colorAttribute->value());
        }
    }
    if (attributes)
        attributes->draw(view);
}

void GsViewportLayerAttributesContainer::traverseChildren(GsTraversalRequest& request, uint8_t flags, GsNode*) {
    if (const GsPtr<GsLayerAttributes> attributes = entryForView(*request.view))
        attributes->traverse(request, flags);
}

bool GsViewportLayerAttributesContainer::containsChild(const GsDrawable* child) const {
    return std::any_of(m_perViewport.begin(), m_perViewport.end(),
                       [&](const auto& entry) { return entry.second.get() == child; });
}

GsDrawable* GsViewportLayerAttributesContainer::findChildOfType(uint32_t code) const {
    // Every entry has the same type, so the first will do: the one with the lowest viewport id,
    // since the map is ordered.
    return !m_perViewport.empty() && GsDrawableType::matches(GsDrawableType::LayerAttributes, code)
               ? m_perViewport.begin()->second.get()
               : nullptr;
}

GsPtr<GsLayerAttributes> GsViewportLayerAttributesContainer::build(GsViewState& view, GsNode& layer) {
    // The layer's viewport draw is captured in a local stream, and its attributes are read from
    // there.
    GsRegenStream stream;
    if (!drawObjectNow(layer, view, GsCaptureJob::kViewportDraw, stream))
        return nullptr;
    const GsPtr<GsLayerAttributes> attributes(new GsLayerAttributes);
    const GsLayerAttributes* own = layer.drawableType() == GsDrawableType::LayerNode
                                       ? static_cast<GsLayerNode&>(layer).layerAttributes()
                                       : nullptr;
    // What the viewport doesn't override is the layer's.
    if (own)
        attributes->takeValues(*own);
    // Must follow takeValues(): the viewport's values are laid over the layer's, and the reverse
    // order would lose the overrides.
    takeLayerAttributes(*attributes, stream.lists[GsRegenStream::kViewport].items, *view.walk().model);
    attributes->overrideFlags |= GsLayerAttributes::kForViewport;
    // Compared only after the overrides are in, so the flag means that the final linetype differs
    // from the layer's own.
    if (own && own->linetypeId != attributes->linetypeId)
        attributes->overrideFlags |= GsLayerAttributes::kOtherLinetype;
    return attributes;
}
