/*
 * Draws highlights that look alike with one render node per key. add and remove only note members
 * and the pools they touch; rebuild then makes one new node for each of these pools, however many
 * members came or went.
 */
#include "scene/GsHighlightInstancePool.h"

#include "scene/GsChangePacketCollector.h"
#include "scene/GsInstance.h"
#include "scene/GsViewState.h"

#include <algorithm>
#include <utility>

void GsHighlightInstancePool::rebuild(GsViewState& view) {
    if (m_node)
        view.packets().pushRemoveNode(m_worldType, 0, m_node.Get());
    // The old node is told to go before the pointer is dropped, even if no segment is left for a
    // new one.
    m_node = nullptr;
    std::vector<int32_t> segments;
    for (const auto& [instance, own] : m_members)
        segments.insert(segments.end(), own.begin(), own.end());
    if (segments.empty())
        return;
    // Members lie in no order of their own, but makeNode is promised ascending segments.
    std::ranges::sort(segments);
    m_node = m_makeNode(std::move(segments));
    view.packets().pushAddNode(m_worldType, 0, m_node.Get());
}

void GsHighlightInstancePools::add(const Key& key, GsInstance& instance, std::vector<int32_t> segments,
                                   const GsHighlightInstancePool::MakeNode& makeNode) {
    // A pool that exists keeps the makeNode it was made with; the one passed here is then ignored.
    const auto pool = m_pools.try_emplace(key, instance.worldType(), makeNode).first;
    pool->second.addMember(instance, std::move(segments));
    m_poolOf.insert_or_assign(&instance, pool);
    m_changed.emplace(&pool->second, pool);
}

void GsHighlightInstancePools::remove(const GsInstance& instance) {
    const auto found = m_poolOf.find(&instance);
    if (found == m_poolOf.end())
        return;
    const Pools::iterator pool = found->second;
    m_poolOf.erase(found);
    pool->second.removeMember(instance);
    m_changed.emplace(&pool->second, pool);
}

void GsHighlightInstancePools::rebuild(GsViewState& view) {
    for (const auto& [changed, pool] : std::exchange(m_changed, {})) {
        pool->second.rebuild(view);
        // The pool goes only after its rebuild, which has taken its node out of the world.
        // Iterators to the other pools stay valid in a map.
        if (pool->second.isEmpty())
            m_pools.erase(pool);
    }
}
