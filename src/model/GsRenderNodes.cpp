/*
 * Finds or makes the nodes for render environments, render settings and scene styles by object id,
 * and holds their part in drawing. To regenerate, the first two open their object and mark
 * themselves valid; the style node adjusts the visual style in force instead.
 */
#include "model/GsRenderNodes.h"

#include "capture/GsTraitsStack.h"
#include "model/GsModel.h"
#include "model/GsVisitor.h"
#include "view/GsView.h"

namespace {
template <typename Node>
GsPtr<GsNode> getOrCreate(GsModel& model, ZxDbObjectId id) {
    return findOrCreateNodeFor(&model, id, [id](ZxGiDrawable&) { return GsPtr<GsNode>(new Node(id)); });
}
} // namespace

GsPtr<GsNode> getOrCreateRenderEnvironmentNode(GsModel& model, ZxDbObjectId id) {
    return getOrCreate<GsRenderEnvironmentNode>(model, id);
}
GsPtr<GsNode> getOrCreateRenderSettingsNode(GsModel& model, ZxDbObjectId id) {
    return getOrCreate<GsRenderSettingsNode>(model, id);
}
GsPtr<GsNode> getOrCreateSceneStyleNode(GsModel& model, ZxDbObjectId id) {
    return getOrCreate<GsSceneStyleNode>(model, id);
}

void GsRenderEnvironmentNode::accept(GsVisitor& visitor) { visitor.visitRenderEnvironmentNode(*this); }

bool GsRenderEnvironmentNode::regenerate(GsView& view) {
    const GsOpenObjectScope object(*this, view);
    if (!object)
        return false;
    // Reached only with the object open; otherwise the validity isn't touched and the caller gets
    // false.
    setValid();
    return true;
}

void GsRenderSettingsNode::accept(GsVisitor& visitor) { visitor.visitRenderSettingsNode(*this); }

void GsRenderSettingsNode::draw(GsView& view) {
    // The result is dropped: if the object can't be opened, the node stays invalid and the next
    // draw during an interactive render tries again.
    if (view.isInteractiveRenderRunning() && !isValid())
        regenerate(view);
}

bool GsRenderSettingsNode::regenerate(GsView& view) {
    const GsOpenObjectScope object(*this, view);
    if (!object)
        return false;
    setValid();
    return true;
}

void GsSceneStyleNode::draw(GsView& view) {
    // The style is in the frame's hands: it must go through the screen-effect graph.
    GsAttributeBundle& bundle = view.traits().bundle();
    const GsVisualStyleEx& current = bundle.uncommon().extendedStyle();
    const uint32_t flags = current.scene().effectFlags;
    if ((flags & GsVisualStyleEx::kHaloGap) && !(flags & GsVisualStyleEx::kAnyEffect)) {
        // Changes a copy, since current refers into the bundle that is written below. Styles
        // without kHaloGap, or with an effect bit already set, are left alone.
        GsVisualStyleEx style = current;
        style.set(&GsVisualStyleEx::NetData::scene, &GsVisualStyleEx::SceneData::effectFlags,
                  flags | GsVisualStyleEx::kAnyEffect);
        bundle.uncommonAttributesForWrite().extendedStyles[0] = {style, changeStamp()};
    }
}
