/*
 * Fills, measures, tidies up and recycles the container that recording works with. Adding a child
 * extends the recorded box at once, through the matrix stack if an earlier child made one;
 * removing a child measures the rest anew only where the box could shrink. Releasing the last
 * reference empties a plain container and offers it to a pool, from which acquire takes it again.
 */
#include "drawables/containers/GsStdContainer.h"

#include "common/GsPool.h"
#include "common/MatrixStack.h"
#include "drawables/attributes/GsAttributes.h"
#include "drawables/containers/GsIndexedGeomContainer.h"
#include "drawables/containers/GsOptimizedGeomContainer.h"
#include "host/Spanlet.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"

#include <utility>

namespace {

using Pool = GsPool<GsStdContainer, 5>;
/// Main thread.
Pool& pool() {
    static Pool pool;
    return pool;
}

/// Whether a box reaches a side of the box around it, so that it may have made it that large.
bool touches(const GsBounds& inner, const GsBounds& outer) {
    constexpr double tolerance = 1e-12f;
    // One side on one axis is enough. With an outer box from 0 to 10 on all axes, an inner one
    // from 2 to 5 touches nothing, but one from 2 to 10 does.
    for (int axis = 0; axis < 3; ++axis)
        if (outer.min[axis] >= inner.min[axis] - tolerance || inner.max[axis] + tolerance >= outer.max[axis])
            return true;
    return false;
}

} // namespace

GsPtr<GsStdContainer> GsStdContainer::acquire() {
    GsStdContainer* recycled = pool().take();
    return GsPtr<GsStdContainer>::first(recycled ? recycled : new GsStdContainer());
}

GsStdContainer::GsStdContainer() = default;
GsStdContainer::~GsStdContainer() = default;

void GsStdContainer::release() noexcept {
    if (!dropReference())
        return;
    // Derived types must not get into the pool, because acquire hands out what it finds there as a
    // plain container.
    if (drawableType() == GsDrawableType::StdContainer) {
        GsStdContainer::reset();
        // The pool can refuse the container; it is then deleted like any other.
        if (pool().put(this))
            return;
    }
    delete this;
}

void GsStdContainer::accept(GsVisitor& visitor) { visitor.visitStdContainer(*this); }

void GsStdContainer::reset() {
    GsStdContainer::removeAllChildren();
    m_flags = 0;
    m_parameterValue = 0.0;
    m_parameterKind = 0;
    GsContainer::reset();
}

void GsStdContainer::addChild(GsPtr<GsDrawable> child) {
    // Noting and measuring come before the append, which moves the reference away and leaves child
    // null.
    noteNode(*child);
    measure(*child, m_bounds, m_matrixStack);
    m_children.append(std::move(child));
}

void GsStdContainer::removeChild(GsDrawable* child) {
    const ptrdiff_t index = m_children.indexOf(child);
    if (index < 0)
        return;
    // The box is asked for after the erase, so this reference has to keep the child alive until
    // then.
    const GsPtr<GsDrawable> removed = m_children.items[index];
    m_children.items.erase(m_children.items.begin() + index);
    const GsBounds box = removed->bounds();
    // Under transforms the child's own box says nothing about the sides that it reached.
    if (m_bounds.isEmpty() || (!m_matrixStack && (box.isEmpty() || !touches(box, m_bounds))))
        return;
    m_bounds.clear();
    m_matrixStack.reset();
    for (const auto& kept : m_children.items)
        measure(*kept, m_bounds, m_matrixStack);
}

void GsStdContainer::removeAllChildren() {
    m_bounds.clear();
    m_hasNodes = false;
    m_matrixStack.reset();
    m_children.clear();
}

GsChildArray GsStdContainer::takeChildren() { return m_children.take(); }

void GsStdContainer::setParameter(uint32_t kind, double value) {
    // Kind 4 holds its ground against kinds 1 and 5: value, kind and flag all stay. Any other kind
    // replaces it.
    if (m_parameterKind == 4 && (kind == 1 || kind == 5))
        return;
    m_flags |= kHasParameter;
    m_parameterValue = value;
    m_parameterKind = kind;
}

void GsStdContainer::compactAttributes() {
    GsDrawableList& items = m_children.items;
    const size_t count = items.size();
    // The shortest list with a repeated colour has four items: colour, geometry, colour, geometry.
    if (count < 4)
        return;
    const auto isKind = [&](size_t i, uint32_t family) { return i < count && items[i] && items[i]->isKindOf(family); };
    const GsColorAttribute* color = nullptr;
    const GsDrawable* material = nullptr;
    // Expects runs of a colour, perhaps a material, and then geometry; the first item that doesn't
    // fit ends the pass and the rest stays. Entries are only set to null on the way, so that the
    // indices hold until removeHoles.
    for (size_t i = 0; i < count;) {
        if (!items[i] || items[i]->drawableType() != GsDrawableType::ColorAttribute)
            break;
        const size_t colorAt = i++;
        const size_t materialAt = isKind(i, GsDrawableType::MaterialNode) ? i++ : count;
        if (i == count || !items[i]) {
            // Nothing is drawn with what was set last.
            items[materialAt < count ? materialAt : colorAt] = nullptr;
            m_children.hasHoles = true;
            break;
        }
        if (!isKind(i, GsDrawableType::Geometry))
            break;
        const auto* nextColor = static_cast<const GsColorAttribute*>(items[colorAt].get());
        const GsDrawable* nextMaterial = materialAt < count ? items[materialAt].get() : nullptr;
        // Colours are compared by value, materials by identity, and no material equals only no
        // material. Colour A, material M, geometry, A, M, geometry loses its second A and M. The
        // remembered pointers stay valid, since they point to entries that were kept.
        if (color && color->value() == nextColor->value() && material == nextMaterial) {
            items[colorAt] = nullptr;
            if (materialAt < count)
                items[materialAt] = nullptr;
            m_children.hasHoles = true;
        } else {
            color = nextColor;
            material = nextMaterial;
        }
        while (isKind(i, GsDrawableType::Geometry))
            ++i;
    }
    m_children.removeHoles();
}
