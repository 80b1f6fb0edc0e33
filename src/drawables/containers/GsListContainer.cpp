/*
 * Takes children out of a plain list and measures the box around them. Measuring depends on the
 * order of the list: boxes are added as they are until the first view-related attribute, transform
 * or clip, and from that child on they go through one matrix stack. A walk over all children
 * starts with an empty box and no stack, while a caller that records children one by one can keep
 * both between calls.
 */
#include "drawables/containers/GsListContainer.h"

#include "common/MatrixStack.h"
#include "drawables/containers/GsStdContainer.h"
#include "drawables/primitives/appendTristripPoints.h"
#include "scene/GsVisitor.h"

void GsListContainer::removeChild(GsDrawable* child) {
    const ptrdiff_t index = m_children.indexOf(child);
    if (index < 0)
        return;
    // Holds a reference until the function ends, so that the child can't go while the list is
    // still being changed.
    const GsPtr<GsDrawable> kept = m_children.items[index];
    m_children.items.erase(m_children.items.begin() + index);
}

void GsContainerWithBounds::addTransformedBounds(GsBounds& bounds, MatrixStack& stack) const {
    stack.addTo(bounds, this->bounds());
}

void GsContainerWithBounds::measure(const GsDrawable& child, GsBounds& bounds, std::unique_ptr<MatrixStack>& stack) {
    const uint32_t type = child.drawableType();
    if (!stack && (GsDrawableType::isKindOf(type, GsDrawableType::ViewRelatedAttribute) ||
                   GsDrawableType::isKindOf(type, GsDrawableType::ModifyTransform) || type == GsDrawableType::PushClip))
        stack = std::make_unique<MatrixStack>();
    if (stack)
        child.addTransformedBounds(bounds, *stack);
    else
        child.addBounds(bounds);
}

GsBounds GsContainerWithBounds::boundsOfChildren() const {
    GsBounds box;
    std::unique_ptr<MatrixStack> stack;
    // Taken out children can leave null entries, which add nothing to the box.
    for (const auto& child : m_children.items)
        if (child)
            measure(*child, box, stack);
    return box;
}

void GsContainerWithBounds::accept(GsVisitor& visitor) { visitor.visitContainerWithBounds(*this); }

GsPtr<GsContainer> GsContainerWithBounds::cloneForSubHighlight(const GsMarkerList& markers) const {
    return m_children.cloneForSubHighlight(markers, inheritedFlag());
}

void GsContainerWithBounds::selectTristrips(GsDrawableList& found) const { collectTristrips(m_children.items, found); }

void GsContainerWithBounds::selectRenderBuffers(GsDrawableList& found) const {
    collectDrawablesOfType(m_children.items, GsDrawableType::RenderBuffer, found);
}
