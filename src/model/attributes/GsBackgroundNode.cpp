#include "model/attributes/GsBackgroundNode.h"

#include "capture/objects/GsBackgroundTraits.h"
#include "host/ZxGiDrawable.h"
#include "model/GsModel.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"

GsPtr<GsBackgroundNode> getOrCreateBackgroundNode(GsModel& model, ZxDbObjectId id) {
    const GsPtr<GsNode> node = findOrCreateNodeFor(&model, id, [id](ZxGiDrawable& object) {
        return GsPtr<GsNode>(new GsBackgroundNode(id, object.drawableType()));
    });
    return dynamic_cast<GsBackgroundNode*>(node.get());
}

void GsBackgroundNode::accept(GsVisitor& visitor) { visitor.visitBackgroundNode(*this); }

bool GsBackgroundNode::regenerate(GsViewState& view) {
    const GsOpenObjectScope object(*this, view);
    if (!object)
        return false;
    if (m_background)
        readBackground(*object.get(), *m_background);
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
        if (id.isNull() || !model)
            m_secondary = nullptr;
        else if (!m_secondary || m_secondary->objectId() != id)
            m_secondary = getOrCreateBackgroundNode(*model, id);
        GsBackground* shown = m_secondary ? m_secondary->background() : nullptr;
        if (shown && shown->backgroundType() > GsBackground::kImage)
            shown = nullptr;
        if (shown && !m_secondary->isValid())
            m_secondary->regenerate(view);
        environment.secondaryBackground = shown;
    }
    m_background->draw(view);
}
