/*
 * Turns a host background object into a drawable that fills the view. Regeneration captures the
 * object and keeps the background it describes, and applying the node draws that background. For
 * an image light, applying first finds the node of a second background and hands its drawable to
 * the environment.
 */
#include "model/attributes/GsBackgroundNode.h"

#include "host/ZxGiDrawable.h"
#include "model/GsModel.h"
#include "model/regeneration/drawDrawableGsPath.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"

GsPtr<GsBackgroundNode> getOrCreateBackgroundNode(GsModel& model, ZxDbObjectId id) {
    const GsPtr<GsNode> node = findOrCreateNodeFor(&model, id, [id](ZxGiDrawable& object) {
        return GsPtr<GsNode>(new GsBackgroundNode(id, object.drawableType()));
    });
    // Null as well when the object already has a node of another type.
    return dynamic_cast<GsBackgroundNode*>(node.get());
}

void GsBackgroundNode::accept(GsVisitor& visitor) { visitor.visitBackgroundNode(*this); }

bool GsBackgroundNode::regenerate(GsViewState& view) {
    GsRegenStream stream;
    if (!drawObjectNow(*this, view, GsCaptureJob::kBackground, stream))
        return false;
    // Replaces the drawable made from the host type in the constructor; a failed capture above
    // leaves the former one in use.
    m_background = stream.described<GsBackground>();
    setValid();
    return true;
}

void GsBackgroundNode::applyToView(GsViewState& view) {
    if (!m_background)
        return;
    if (m_background->backgroundType() == GsBackground::kImageLight) {
        auto& environment = static_cast<GsBackgroundIBL2&>(*m_background);
        const ZxDbObjectId id = environment.displaysImage ? ZxDbObjectId() : environment.secondary;
        GsModel* model = toGsModel(view.walk().model ? view.walk().model : view.mainModel());
        // The node is looked up again only when the id differs from the one held.
        if (id.isNull() || !model)
            m_secondary = nullptr;
        else if (!m_secondary || m_secondary->objectId() != id)
            m_secondary = getOrCreateBackgroundNode(*model, id);
        if (m_secondary && !m_secondary->isValid())
            m_secondary->regenerate(view);
        GsBackground* shown = m_secondary ? m_secondary->background() : nullptr;
        // Types above kImage are refused. The null then also overwrites a pointer that an earlier
        // call left in the environment.
        if (shown && shown->backgroundType() > GsBackground::kImage)
            shown = nullptr;
        environment.secondaryBackground = shown;
    }
    m_background->draw(view);
}
