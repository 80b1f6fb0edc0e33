/*
 * Resolves a linetype node to the one really in force and stores it in the current traits with a
 * stamp, by which later checks can see that it changed. By block is followed before by layer,
 * since the block's linetype may itself be by layer. Continuous ends as a null node, with only its
 * object id kept.
 */
#include "scene/GsLinetypeNode.h"

#include "scene/GsSceneModel.h"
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
    uint64_t followed = 0;
    GsNode* linetype = this;
    // By block and by layer stand for another node, which may itself be by layer.
    const auto isMarked = [&linetype](Flag flag) {
        return linetype && linetype->drawableType() == GsDrawableType::LinetypeNode &&
               (static_cast<GsLinetypeNode*>(linetype)->m_linetypeFlags & flag);
    };
    const auto follow = [&](const GsStamped<GsNode*>& other) {
        linetype = other.value;
        followed = std::max(followed, other.stamp);
    };
    if (isMarked(kByBlock))
        follow(state.byBlockLinetypeNode);
    if (isMarked(kByLayer))
        follow(state.byLayerLinetypeNode);
    if (isMarked(kContinuous)) {
        state.objectId = linetype->objectId();
        linetype = nullptr;
    }
    // The same as before may be another one than when the entity was drawn.
    const uint64_t newest = std::max(followed, linetype ? linetype->changeStamp() : 0);
    if (state.linetypeNode.value != linetype)
        state.linetypeNode = {linetype, std::max(traits.nodeStamp(), newest)};
    else if (state.linetypeNode.stamp < newest)
        state.linetypeNode.stamp = newest;
}

// An entity scale of 2, a model scale of 3 and a sheet scale of 4 give 1.5; without a model the
// result is 2.
float GsLinetypeNode::scaleInForce(GsViewState& view) {
    const float scale = view.traits().bundle().common().linetypeScale.value;
    const GsSceneModel* model = view.walk().model;
    return model ? scale * float(model->refreshScale()) / float(view.deviceSettings().sheetScale) : scale;
}
