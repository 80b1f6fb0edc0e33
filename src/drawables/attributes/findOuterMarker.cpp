/*
 * Climbs from a node instance through its parents and, in the container of each enclosing entity,
 * replays the marker pushes, pops and clears that come before the child it climbed from. The
 * innermost entity with a marker still active gives the answer.
 */
#include "drawables/attributes/findOuterMarker.h"

#include "drawables/attributes/GsAttributes.h"
#include "scene/GsContainer.h"
#include "scene/GsNode.h"
#include "scene/GsNodeInstance.h"
#include "scene/state/GsMarkerOverrideStack.h"

std::optional<int64_t> findOuterMarker(const GsNodeInstance& place) {
    const GsNodeInstance* inner = &place;
    for (const GsNodeInstance* outer = inner->parent(); outer; inner = outer, outer = outer->parent()) {
        // Blocks say nothing about their entities, of which there may be many.
        const GsNode* entity = outer->node();
        // Skipping a level still moves inner up, so the next container is searched for the node
        // directly below it.
        if (!entity || !entity->hasFlag(GsNodeFlag::kNotBlockDefinition))
            continue;
        const GsContainer* drawn = entity->childContainer();
        GsMarkerOverrideStack markers;
        // What comes after the node doesn't apply to it. A push that is popped before the node
        // leaves nothing active, and the climb goes on.
        for (size_t i = 0; drawn && i < drawn->childCount() && drawn->childAt(i) != inner->node(); ++i) {
            const GsDrawable* child = drawn->childAt(i);
            switch (child ? child->drawableType() : 0) {
            case GsDrawableType::PushOverrideGsMarker: {
                const GsMarkerOverride& pushed = static_cast<const GsPushOverrideGsMarker*>(child)->value();
                markers.push(pushed.marker, pushed.kind > 0);
                break;
            }
            case GsDrawableType::PopOverrideGsMarker:
                markers.pop();
                break;
            case GsDrawableType::ClearOverrideGsMarker:
                markers.clear();
                break;
            }
        }
        if (markers.isActive())
            return markers.currentMarker();
    }
    return {};
}
