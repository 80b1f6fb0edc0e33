/*
 * Finds or makes the node of a background object, reads the object into the background it holds
 * and draws that into a view. A regeneration opens the object, reads it and then renews the
 * secondary background, which only an image light has.
 */
#include "model/GsBackgroundNode.h"

#include "capture/GsBackgroundTraits.h"
#include "host/ZxGiDrawable.h"
#include "model/GsModel.h"
#include "model/GsVisitor.h"
#include "view/GsView.h"

GsPtr<GsBackgroundNode> getOrCreateBackgroundNode(GsModel& model, ZxDbObjectId id) {
    const GsPtr<GsNode> node = findOrCreateNodeFor(&model, id, [id](ZxGiDrawable& object) {
        return GsPtr<GsNode>(new GsBackgroundNode(id, object.drawableType()));
    });
    // Null also when the id already has a node of another kind.
    return dynamic_cast<GsBackgroundNode*>(node.get());
}

void GsBackgroundNode::accept(GsVisitor& visitor) { visitor.visitBackgroundNode(*this); }

bool GsBackgroundNode::regenerate(GsView& view) {
    const GsOpenObjectScope object(*this, view);
    // Returning here leaves the node without its valid mark.
    if (!object)
        return false;
    if (m_background) {
        readBackground(*object.get(), *m_background);
        updateSecondary(view);
    }
    setValid();
    return true;
}

void GsBackgroundNode::updateSecondary(GsView& view) {
    // This test is what makes the cast below right.
    if (m_background->backgroundType() != GsBackground::kImageLight)
        return;
    auto& environment = static_cast<GsBackgroundIBL2&>(*m_background);
    // Cleared first, so that no early return leaves the former one in place.
    environment.secondaryBackground = nullptr;
    GsModel* model = view.walk().model;
    ZxGiDrawable* object = environment.displaysImage || environment.secondary.isNull()
                               ? nullptr
                               : model->openObject(environment.secondary, 0);
    if (!object)
        return;
    const GsPtr<GsBackgroundNode> node(new GsBackgroundNode(environment.secondary, object->drawableType()));
    // Types above kImage get a node but aren't read.
    if (node->background() && node->background()->backgroundType() <= GsBackground::kImage)
        readBackground(*object, *node->background());
    environment.secondaryBackground = node;
    // Reached only when the object was opened, to pair with openObject.
    model->closeObject(object);
}

void GsBackgroundNode::applyToView(GsView& view) {
    if (m_background)
        m_background->draw(view);
}
