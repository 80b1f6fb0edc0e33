/*
 * Makes the nodes for render environments, render settings and scene styles, and refills each from
 * its host object when it is drawn while invalid. A refill opens the object, lets it write through
 * a traits adapter into the node's own data, and marks the node valid last. If the object can't be
 * opened, the node stays invalid and a later draw tries again.
 */
#include "model/attributes/GsRenderNodes.h"

#include "capture/objects/GsRenderObjectTraits.h"
#include "common/GsGlobals.h"
#include "common/GsHostQueries.h"
#include "drawthread/GsDrawThread.h"
#include "host/ZxGiDrawable.h"
#include "model/GsModel.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"

namespace {
/// Damaged files name objects of another kind, and viewports themselves.
template <typename Node>
GsPtr<GsNode> getOrCreate(GsModel& model, ZxDbObjectId id) {
    GsPtr<GsNode> node = findOrCreateNodeFor(&model, id, [id](ZxGiDrawable&) { return GsPtr<GsNode>(new Node(id)); });
    // The cast gives null both for a missing node and for one of another class, so callers can
    // rely on the node's type once they have checked for null.
    return dynamic_cast<Node*>(node.get()) ? node : nullptr;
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

void GsRenderEnvironmentNode::draw(GsViewState& view) {
    // Holds a reference for the whole call, so the node outlives a regeneration in which its other
    // owners let go of it.
    const GsPtr<GsNode> alive(this);
    if (isValid() || regenerate(view))
        m_environment->draw(view);
}

bool GsRenderEnvironmentNode::regenerate(GsViewState& view) {
    const GsOpenObjectScope object(*this, view);
    if (!object)
        return false;
    // The adapter works on the object that the const pointer has held since construction, so a
    // reference from environment() stays good across regenerations.
    RenderEnvironmentTraits traits(*m_environment);
    callSetAttributes(*object.get(), traits);
    setValid();
    return true;
}

void GsRenderSettingsNode::accept(GsVisitor& visitor) { visitor.visitRenderSettingsNode(*this); }

void GsRenderSettingsNode::draw(GsViewState& view) {
    // Outside an interactive render the node is left invalid, and the settings are read at the
    // first draw during one.
    if (view.host().isInteractiveRenderRunning() && !isValid())
        regenerate(view);
}

bool GsRenderSettingsNode::regenerate(GsViewState& view) {
    const GsOpenObjectScope object(*this, view);
    if (!object)
        return false;
    LumexRenderSettingsTraits traits(*m_settings);
    callSetAttributes(*object.get(), traits);
    GsDrawThread* drawThread = GsGlobals::get().drawThread;
    // Settings are handed over here, when they are read; later draws of a valid node send nothing.
    // The check for a running render is repeated because regenerate() can be called without
    // draw().
    if (drawThread && view.drawView() && view.host().isInteractiveRenderRunning())
        drawThread->setInteractiveRenderSettings(view.drawView(), m_settings->data);
    setValid();
    return true;
}

void GsSceneStyleNode::draw(GsViewState& view) {
    const GsPtr<GsNode> alive(this);
    // The result isn't tested: even if the object can't be opened, the flag below is still put
    // into force.
    if (!isValid())
        regenerate(view);
    // The style is in the frame's hands: it must go through the screen-effect graph.
    constexpr uint32_t kThroughGraph = GsVisualStyleEx::kHaloGap | GsVisualStyleEx::kAnyEffect;
    GsAttributeBundle& bundle = view.traits().bundle();
    const GsVisualStyleEx& current = bundle.uncommon().extendedStyle();
    const uint32_t flags = current.scene().effectFlags;
    // One bit of either kind is enough to leave the style as it is. Otherwise a copy gets
    // kAnyEffect added to its other flags, and the bundle is written to only in that case.
    if (!(flags & kThroughGraph)) {
        GsVisualStyleEx style = current;
        style.set(&GsVisualStyleEx::NetData::scene, &GsVisualStyleEx::SceneData::effectFlags,
                  flags | GsVisualStyleEx::kAnyEffect);
        bundle.uncommonAttributesForWrite().extendedStyles[0] = {style, changeStamp()};
    }
}

bool GsSceneStyleNode::regenerate(GsViewState& view) {
    const GsOpenObjectScope object(*this, view);
    if (!object)
        return false;
    // Starts from default values, so that nothing from the previous reading remains where the host
    // sets no value this time.
    m_record = {};
    SceneStyleTraits traits(m_record);
    callSetAttributes(*object.get(), traits);
    setValid();
    return true;
}
