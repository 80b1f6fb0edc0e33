/*
 * Walks a recorded node again but draws only the stretch from the recorded drawable to the end of
 * the transform it opens. visitDrawable() is the gate: m_depth is 0 outside that stretch and holds
 * the transform stack's depth within it. The other visits choose which children the walk goes down
 * to.
 */
#include "view/GsCameraDependentTransformDrawWalker.h"

#include "model/GsStdGenericNode.h"
#include "model/regeneration/GsTessellation.h"
#include "model/regeneration/GsViewportDrawContainer.h"
#include "scene/GsContainer.h"
#include "scene/GsNodeInstance.h"
#include "view/GsCameraDependentRecord.h"
#include "view/GsView.h"

void GsCameraDependentTransformDrawWalker::visitStdGenericNode(GsNode& node) {
    if (&node != m_record.node) {
        visitStdNode(node);
        return;
    }
    auto& generic = static_cast<GsStdGenericNode&>(node);
    for (GsDrawable* content : {generic.children(), static_cast<GsDrawable*>(generic.viewportResults())})
        if (content)
            content->accept(*this);
    GsNodeInstance* instance = m_view.traits().currentInstance();
    if (instance && instance->node() == &node)
        instance->attachDeferredLeaves(nullptr);
}

void GsCameraDependentTransformDrawWalker::visitGeometryModifierSet(GsContainer& container) {
    const auto& set = static_cast<const GsGeometryModifierSet&>(container);
    if (GsContainer* content = set.contentFor(m_view, m_record.instance.instance))
        content->accept(*this);
    else
        visitTessellationSet(container);
}

void GsCameraDependentTransformDrawWalker::visitTessellationSet(GsContainer& container) {
    if (GsDrawable* first = container.firstChild())
        first->accept(*this);
}

void GsCameraDependentTransformDrawWalker::visitContainer(GsContainer& container) { container.visitChildren(*this); }

void GsCameraDependentTransformDrawWalker::visitDrawable(GsDrawable& drawable) {
    if (m_depth == 0 && &drawable != m_record.drawable.get())
        return;
    const size_t before = m_view.transforms().depth();
    drawable.draw(m_view);
    const size_t depth = m_view.transforms().depth();
    // If the recorded drawable takes the stack from 2 to 3, m_depth becomes 3, and the drawable
    // that brings it back to 2 ends the stretch. If it leaves the depth as it was, m_depth stays 0
    // and nothing after it is drawn.
    if (m_depth == 0 && depth > before) // what paints itself has its transform for itself
        m_depth = depth;
    else if (depth + 1 == m_depth)
        m_depth = 0;
}
