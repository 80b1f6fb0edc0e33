/*
 * Draws the parts of a symbol and gathers their instances, so that their nodes can hang in the
 * symbol's own group. draw() fills the list of part instances, and adoptPartNodes() empties it
 * when the group is built; the pointers are meant for that short time only. Markers are compared
 * over the parts, which decides whether a highlight can take the symbol as a whole.
 */
#include "drawables/primitives/GsSymbol.h"

#include "common/GsChangeCounter.h"
#include "render/scene/GroupNode.h"
#include "scene/GsChangePacketCollector.h"
#include "scene/GsInstance.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

void GsSymbol::draw(GsViewState& view) {
    GsTraitsStack& traits = view.traits();
    const GsNodeInstance* place = traits.currentInstance();
    if (!place)
        return;
    bool isChanged = false;
    m_partInstances.clear();
    {
        // What the symbol sets for its parts ends with it.
        const TraitsRecordScope scope(traits);
        // Read before the loop, which overwrites the flag. A symbol inside another finds it false,
        // so even its own drawables that aren't geometry don't attach at once.
        const bool isWithin = !traits.top().attachAtOnce;
        for (size_t i = 0; i < m_content->childCount(); ++i) {
            GsDrawable* part = m_content->childAt(i);
            if (!part)
                continue;
            // Drawables that the symbol draws have nodes of their own and stand beside it.
            const bool isPart = part->isKindOf(GsDrawableType::Geometry);
            traits.top().attachAtOnce = !isPart && !isWithin;
            part->draw(view);
            GsInstance* instance = isPart ? static_cast<GsGeometry*>(part)->findInstance(place) : nullptr;
            if (!instance)
                continue;
            // A part that isn't attached yet is missing from the group, so the symbol's own
            // instance has to become stale.
            isChanged |= !instance->has(GsInstance::kAttached);
            m_partInstances.push_back(instance);
        }
    }
    if (GsInstance* own = isChanged ? findInstance(place) : nullptr)
        own->markStale(false);
    if (!m_partInstances.empty())
        findOrCreateInstance(view, true);
}

// Only geometry is compared; a symbol without any counts as having a single marker.
bool GsSymbol::hasSingleMarker() const {
    for (size_t i = 0; i < m_content->childCount(); ++i) {
        const GsDrawable* child = m_content->childAt(i);
        if (!child || !child->isKindOf(GsDrawableType::Geometry))
            continue;
        const auto* part = static_cast<const GsGeometry*>(child);
        if (!part->hasSingleMarker() || part->selectionMarker != selectionMarker)
            return false;
    }
    return true;
}

GsPtr<GsDrawable> GsSymbol::cloneForSubHighlight(const GsMarkerList& markers) {
    // The symbol as a whole comes first. Only when that gives nothing and the markers differ is a
    // smaller symbol made from the parts that match.
    if (GsPtr<GsDrawable> all = GsGeometry::cloneForSubHighlight(markers); all || hasSingleMarker())
        return all;
    GsPtr<GsContainer> parts = m_content->cloneForSubHighlight(markers);
    return parts ? GsPtr<GsDrawable>(new GsSymbol(std::move(parts), drawFlags)) : nullptr;
}

void GsSymbol::adoptPartNodes(VYR::Graphics::GroupNode& group) {
    // Taking the list out leaves it empty, so a second build without a draw in between adds
    // nothing.
    for (GsInstance* part : std::exchange(m_partInstances, {})) {
        if (!part->has(GsInstance::kAttached)) {
            part->stamp = GsChangeCounter::next();
            part->set(GsInstance::kAttached);
        }
        if (part->nodeMode() == GsInstance::kGeometryNode) {
            group.AddChild(part->renderNode.Get(), false);
            // Changes that waited for the node are sent on once it is in the group, and taken from
            // the part so that they go out only once.
            if (part->changePacket)
                part->view()->packets().pushPacket(part->worldType(), int64_t(part->state()),
                                                   std::exchange(part->changePacket, nullptr));
        }
        part->set(GsInstance::kOwnedByParent);
    }
}
