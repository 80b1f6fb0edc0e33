/*
 * Keeps one drawable's instances, keyed by the node instance they belong to, and decides during a
 * view's walk whether one must be created, rebuilt or left alone. findOrCreateInstance gets the
 * candidate from acquireInstance, builds its render node between pushing and popping the traits,
 * and then attaches it. A null candidate means there is nothing to build, because it is hidden or
 * still up to date. The map is allocated with the first instance.
 */
#include "scene/GsInstanceProducer.h"

#include "scene/GsInstance.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/selectDrawKind.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <memory>
#include <utility>

const GsInstanceProducer::Instances GsInstanceProducer::kNone;

GsInstanceProducer::~GsInstanceProducer() { resetInstances(); }

void GsInstanceProducer::accept(GsVisitor& visitor) { visitor.visitDrawable(*this); }

void GsInstanceProducer::resetInstances() {
    // Moving the map out first means that an eraseInstance during the loop returns early and can't
    // invalidate the iteration.
    const std::unique_ptr<Known> instances = std::move(m_instances);
    if (!instances)
        return;
    for (const auto& [owner, instance] : instances->all) {
        // Unlinking comes first because the release detaches the instance, which cuts it loose
        // from its owner.
        instance->owner->unlinkLeaf(instance);
        instance->queueRelease();
    }
}

void GsInstanceProducer::findOrCreateInstance(GsViewState& view, bool replaceStale) {
    if (immediateInstanceRelease()) {
        reset();
        return;
    }
    GsTraitsStack& traits = view.traits();
    if (!view.drawView() || !traits.currentInstance())
        return;
    GsInstance* instance = nullptr;
    uint32_t staleMask = 0;
    if (GsInstanceMap* map = traits.top().instanceMap) {
        // With a map in force, the producer is acquired once and later visits reuse the result. A
        // null is remembered too, so those visits build nothing.
        const auto [known, isNew] = map->producers.try_emplace(this, nullptr);
        if (isNew) {
            known->second = acquireInstance(view, !replaceStale, staleMask);
            if (known->second)
                known->second->set(GsInstance::kPassMapped);
        }
        instance = known->second;
    } else {
        instance = acquireInstance(view, !replaceStale, staleMask);
    }
    if (!instance)
        return;
    pushTraitsState(view);
    buildRenderNode(view, *instance, staleMask);
    // Attaches only what the build gave a node or light; pass-mapped instances aren't entered
    // here.
    if (traits.top().attachAtOnce && instance->nodeMode() != GsInstance::kNoNode &&
        !instance->has(GsInstance::kPassMapped))
        instance->attachOrDefer();
    popTraitsState(view);
}

GsInstance* GsInstanceProducer::acquireInstance(GsViewState& view, bool keepStaleNode, uint32_t& staleMask) {
    GsInstanceStackEntry& walked = view.traits().instances().back();
    GsNodeInstance* const owner = walked.instance;
    GsInstance* instance = findInstance(owner);
    const GsViewWalk& walk = view.walk();
    // An entity that draws anew keeps the blocks that it inserts: what lay below them stays there.
    const auto insert = [&] {
        walked.checkHint();
        owner->insertLeafBehind(instance, walked.visited, walked.lastChild);
    };
    if (!instance) {
        const bool shown = view.traits().bundle().common().layerState.value & GsAttributeBundle::kShown;
        if (!shown || walk.isRolloverOff())
            return nullptr;
        instance = new GsInstance(this, owner, selectDrawKind(*owner, *this), 0);
        insert();
        insertInstance(instance);
        walked.hasNewLeaf = true;
        return instance;
    }
    // Once a new leaf has gone in during this walk, existing ones are moved behind what was
    // visited last, so leaves keep the drawing order. Order 0 makes the instance count as not yet
    // placed.
    if (walked.hasNewLeaf) { // of a part whose layer was hidden so far
        instance->markStale(false);
        instance->owner->unlinkLeaf(instance);
        instance->sceneOrder = 0;
        insert();
    }
    if (instance->has(GsInstance::kAttached)) {
        staleMask = view.traits().changedAttributeGroups(instance->reads, instance->stamp);
        // Changes in place leave the clipping of a node as it is.
        const bool clippedAnew =
            instance->nodeMode() == GsInstance::kGeometryNode && instance->clipSignature != walk.clipSignature();
        // A clip change or a pass-mapped instance takes the node out of its world even where an
        // update in place was asked for; only changed attributes may keep it there.
        if (clippedAnew || instance->has(GsInstance::kPassMapped))
            instance->markStale(false);
        else if (staleMask)
            instance->markStale(keepStaleNode || (walk.mode & GsViewWalk::kUpdateInPlace));
    }
    // Still attached here means that nothing made it stale, so there is nothing to build.
    return instance->has(GsInstance::kAttached) ? nullptr : instance;
}

GsInstance* GsInstanceProducer::findInstance(const GsNodeInstance* owner) const {
    // Most are drawn in a new place, and a block's parts have very many.
    if (!owner->has(GsNodeInstance::kHasLeaves | GsNodeInstance::kGrouped))
        return nullptr;
    const auto found = instances().find(owner);
    return found != instances().end() ? found->second : nullptr;
}

void GsInstanceProducer::insertInstance(GsInstance* instance) {
    if (!m_instances)
        m_instances = std::make_unique<Known>();
    // The hint saves the search when the new key sorts next to the last one; a poor hint costs
    // time but not correctness.
    m_instances->latest = m_instances->all.emplace_hint(m_instances->latest, instance->resolvedOwner(), instance);
}

void GsInstanceProducer::eraseInstance(const GsInstance* instance) {
    if (!m_instances)
        return;
    // One owner can have several entries, so the instance itself has to be compared.
    const auto [first, last] = m_instances->all.equal_range(instance->resolvedOwner());
    const auto found = std::find_if(first, last, [&](const auto& entry) { return entry.second == instance; });
    if (found == last)
        return;
    // Erasing would leave the hint dangling, so it goes back to the end.
    if (found == m_instances->latest)
        m_instances->latest = m_instances->all.end();
    m_instances->all.erase(found);
}

bool GsInstanceProducer::isFaceOrTextKind(const GsInstanceProducer& producer) {
    const uint32_t type = producer.drawableType();
    // Relies on the type values from Torus to Sphere being contiguous, both ends included.
    return type == GsDrawableType::Tristrip || type == GsDrawableType::TextDrawable ||
           (type >= GsDrawableType::Torus && type <= GsDrawableType::Sphere);
}
