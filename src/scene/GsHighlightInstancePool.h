#pragma once

#include "render/objects/AutoPtr.h"
#include "render/scene/ARenderNode.h"

#include <cstdint>
#include <functional>
#include <map>
#include <unordered_map>
#include <vector>

class GsInstance;
class GsViewState;

/// Highlights that look alike of parts of one render node: one more render node draws them all. Main thread.
class GsHighlightInstancePool {
public:
    /// Makes the node for segments, in ascending order.
    using MakeNode = std::function<VYR::Objects::AutoPtr<VYR::Graphics::ARenderNode>(std::vector<int32_t> segments)>;

    explicit GsHighlightInstancePool(uint32_t worldType, MakeNode makeNode)
        : m_worldType(worldType), m_makeNode(std::move(makeNode)) {}

    void addMember(const GsInstance& instance, std::vector<int32_t> segments) {
        m_members[&instance] = std::move(segments);
    }
    void removeMember(const GsInstance& instance) { m_members.erase(&instance); }
    bool isEmpty() const noexcept { return m_members.empty(); }
    /// Draws its present members.
    void rebuild(GsViewState& view);

private:
    const uint32_t m_worldType;
    const MakeNode m_makeNode;
    std::unordered_map<const GsInstance*, std::vector<int32_t>> m_members;
    VYR::Objects::AutoPtr<VYR::Graphics::ARenderNode> m_node;
};

/// Those of a view. Member of GsViewState, main thread.
class GsHighlightInstancePools {
public:
    /// All that a highlight's look and its source are made of.
    using Key = std::vector<uint64_t>;

    void add(const Key& key, GsInstance& instance, std::vector<int32_t> segments,
             const GsHighlightInstancePool::MakeNode& makeNode);
    void remove(const GsInstance& instance);
    /// Shows what has changed.
    void rebuild(GsViewState& view);

private:
    using Pools = std::map<Key, GsHighlightInstancePool>;

    Pools m_pools;
    std::unordered_map<const GsInstance*, Pools::iterator> m_poolOf;
    std::map<const GsHighlightInstancePool*, Pools::iterator> m_changed;
};
