/*
 * Gathers the box of a node and of what it holds, going into the content of the outermost generic
 * node only. Containers pass the visitor on to their children, and each node reached adds its own
 * bounds. A single invalid node marks the whole result as not valid, though the walk goes on and
 * the box may still grow.
 */
#include "model/GsVisitorBounds.h"

#include "model/GsStdGenericNode.h"
#include "model/regeneration/GsRegenTypesContainer.h"

void GsVisitorBounds::visitNode(GsNode& node) {
    if (!node.isValid()) {
        m_valid = false;
        return;
    }
    m_bounds.add(node.bounds());
}

void GsVisitorBounds::visitStdGenericNode(GsNode& node) {
    visitNode(node); // with what it draws itself, as previews do
    // At depth 1 a nested entity has already given its bounds, so its content is skipped. The
    // depth returns to 0 afterwards, and the next outer node is opened again.
    if (m_depth > 0 || !node.isValid())
        return;
    ++m_depth;
    auto& generic = static_cast<GsStdGenericNode&>(node);
    if (GsDrawable* children = generic.children())
        children->accept(*this);
    generic.acceptViewportResults(*this);
    --m_depth;
}

void GsVisitorBounds::visitViewportDrawContainer(GsContainer& container) { container.visitChildren(*this); }
void GsVisitorBounds::visitTessellationSet(GsContainer& container) { container.visitChildren(*this); }
void GsVisitorBounds::visitTessellation(GsContainer& container) { container.visitChildren(*this); }
void GsVisitorBounds::visitRegenTypesContainer(GsContainer& container) {
    auto& types = static_cast<GsRegenTypesContainer&>(container);
    // Either part may be null.
    for (GsContainer* part : {types.primary(), types.secondary()})
        if (part)
            part->accept(*this);
}
void GsVisitorBounds::visitIndexedGeomContainer(GsContainer& container) { container.visitChildren(*this); }
void GsVisitorBounds::visitOptimizedGeomContainer(GsContainer& container) { container.visitChildren(*this); }
void GsVisitorBounds::visitStdContainer(GsContainer& container) { container.visitChildren(*this); }
