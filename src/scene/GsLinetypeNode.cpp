#include "scene/GsLinetypeNode.h"

#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>

void GsLinetypeNode::accept(GsVisitor& visitor) { visitor.visitLinetypeNode(*this); }

void GsLinetypeNode::invalidateSelf(uint32_t) {
    markInvalid();
    ++s_changes;
    m_name.clear();
}

void GsLinetypeNode::applyToView(GsViewState& view) {
    GsTraitsStack& traits = view.traits();
    TraitsStateRecord& state = traits.top();
    uint64_t stamp = traits.nodeStamp();
    GsNode* linetype = this;
    // By block and by layer stand for another node, which may itself be by layer.
    const auto isMarked = [&linetype](Flag flag) {
        return linetype && linetype->drawableType() == GsDrawableType::LinetypeNode &&
               (static_cast<GsLinetypeNode*>(linetype)->m_linetypeFlags & flag);
    };
    const auto follow = [&](const GsStamped<GsNode*>& other) {
        linetype = other.value;
        stamp = std::max(stamp, other.stamp);
    };
    if (isMarked(kByBlock))
        follow(state.byBlockLinetypeNode);
    if (isMarked(kByLayer))
        follow(state.byLayerLinetypeNode);
    if (isMarked(kContinuous)) {
        state.objectId = linetype->objectId();
        linetype = nullptr;
    }
    if (state.linetypeNode.value == linetype && (!linetype || linetype->changeStamp() <= state.linetypeNode.stamp))
        return;
    state.linetypeNode = {linetype, std::max(stamp, linetype ? linetype->changeStamp() : 0)};
}
