/*
 * Recycles attribute containers through a pool and lets entities with equal attributes hold the
 * same one. A container whose last reference goes is emptied and offered to the pool, from which
 * the next request is served first. Sharing finds a candidate by a hash of the children and then
 * compares them one by one, so a hash that is alike for different children costs a comparison but
 * never mixes them up.
 */
#include "drawables/containers/GsAttributeContainer.h"

#include "common/GsPool.h"
#include "scene/GsVisitor.h"

#include <functional>
#include <unordered_map>
#include <utility>

namespace {

using Pool = GsPool<GsAttributeContainer, 5>;
/// Main thread.
Pool& pool() {
    static Pool pool;
    return pool;
}

/// Equal for equal children. Colours and layers, in which entities differ most, are equal only to themselves.
size_t hashOf(const GsAttributeContainer& container) {
    // The order of the children counts, because the hash is multiplied before each one is mixed
    // in. Most attributes add only their type: two containers that differ just in the value of a
    // line weight get the same hash, and the comparison in shareAttributeContainer tells them
    // apart.
    size_t hash = container.childCount();
    for (size_t i = 0; i < container.childCount(); ++i) {
        const GsDrawable* child = container.childAt(i);
        const uint32_t type = child->drawableType();
        const bool isUnique = type == GsDrawableType::ColorAttribute || type == GsDrawableType::LayerNode;
        hash = hash * 1000003 ^ (isUnique ? std::hash<const GsDrawable*>()(child) >> 4 : type);
    }
    return hash;
}

} // namespace

GsPtr<GsAttributeContainer> GsAttributeContainer::acquire() {
    if (GsAttributeContainer* recycled = pool().take())
        return recycled;
    return new GsAttributeContainer();
}

GsAttributeContainer::GsAttributeContainer() { m_children.items.reserve(8); }

void GsAttributeContainer::release() noexcept {
    if (!dropReference())
        return;
    // Comes before the pool, so that a waiting container keeps no children alive and acquire() can
    // hand it out as it is.
    reset();
    if (!pool().put(this))
        delete this;
}

void GsAttributeContainer::accept(GsVisitor& visitor) { visitor.visitAttributeContainer(*this); }

void GsAttributeContainer::reset() {
    removeAllChildren();
    GsContainer::reset();
}

GsPtr<GsContainer> GsAttributeContainer::optimized(GsViewState*, uint32_t, GsNode*) {
    // Points to the places in the list, not to the children, so that a former one can be emptied
    // when a later one turns up. This holds because the loop doesn't change the size of the list.
    // Line weight A, a colour, line weight B become the colour and B. The list must have no holes
    // on entry, as each child is asked for its type.
    GsPtr<GsDrawable>* last[2] = {};
    for (auto& child : m_children.items) {
        const uint32_t type = child->drawableType();
        if (type != GsDrawableType::LineWeight && type != GsDrawableType::MaterialNode)
            continue;
        GsPtr<GsDrawable>*& former = last[type == GsDrawableType::MaterialNode];
        if (former) {
            *former = nullptr;
            m_children.hasHoles = true;
        }
        former = &child;
    }
    m_children.removeHoles();
    m_children.shrink();
    return this;
}

GsPtr<GsAttributeContainer> shareAttributeContainer(GsPtr<GsAttributeContainer> container) {
    // One for each hash: entities that differ in what isn't hashed don't make each other search.
    static std::unordered_map<size_t, GsPtr<GsAttributeContainer>> known;
    // Holds a reference of its own, so the shared empty container never goes back to the pool.
    static const GsPtr<GsAttributeContainer> empty(new GsAttributeContainer());
    constexpr size_t kMost = 4096;
    // At the limit all entries are forgotten at once, before the search, even if the container
    // would have been found. Containers that entities hold live on; they are just not handed out
    // again.
    if (!container || known.size() == kMost)
        known.clear();
    if (!container)
        return nullptr;
    if (container->isEmpty())
        return empty;
    // A new hash makes a null entry, which isSame() refuses, so the given container is stored. If
    // the hash is known but the children differ, the newer container takes the place of the older.
    // The result may be held by many entities: a change to it shows in all of them.
    GsPtr<GsAttributeContainer>& last = known[hashOf(*container)];
    const auto isSame = [&] {
        if (!last || last->childCount() != container->childCount())
            return false;
        for (size_t i = 0; i < last->childCount(); ++i)
            if (!last->childAt(i)->isEqual(container->childAt(i)))
                return false;
        return true;
    };
    if (!isSame())
        last = std::move(container);
    return last;
}

// Types that aren't listed, materials and layers among them, answer false.
bool isPlainSetting(const GsDrawable& attribute) {
    switch (attribute.drawableType()) {
    case GsDrawableType::ColorAttribute:
    case GsDrawableType::Transparency:
    case GsDrawableType::LineWeight:
    case GsDrawableType::LinetypeNode:
    case GsDrawableType::LinetypeScale:
    case GsDrawableType::LinetypeGeneration:
    case GsDrawableType::ClosedLoop:
    case GsDrawableType::ElaborateLinetypeWithVYR:
        return true;
    }
    return false;
}
