/*
 * Keeps nodes sorted by order value in a multimap, and for each node its place there, so that
 * duplicates are refused and removal needs no search by order. Both maps must change together. The
 * order is read when a node is added; a later change of it takes effect once the node is removed
 * and added again.
 */
#include "worlds/RenderOrderedList.h"

#include "render/scene/ARenderNode.h"
#include "render/scene/SpatialCells.h"

namespace VYR::Tessaro {

class RenderOrderedList::Iterator : public IWorldIterator {
public:
    explicit Iterator(const Nodes& nodes) : m_nodes(nodes), m_next(nodes.begin()) {}
    void Reset() override { m_next = m_nodes.begin(); }
    // Moves on before it returns, so the caller may remove the node it was given.
    ARenderNode* Next() override { return m_next != m_nodes.end() ? (m_next++)->second.Get() : nullptr; }

private:
    const Nodes& m_nodes;
    Nodes::const_iterator m_next;
};

// The nodes are added one by one because the places must point into this list's own map, not the
// other's.
RenderOrderedList::RenderOrderedList(const RenderOrderedList& other) : m_device(other.m_device) {
    for (const auto& [order, node] : other.m_nodes)
        AddNode(node.Get());
}
RenderOrderedList::~RenderOrderedList() = default;

bool RenderOrderedList::AddNode(ARenderNode* node) {
    if (!node || m_places.contains(node))
        return false;
    // Equal orders go behind those already there: A with 1, B with 2 and C with 1 come out as A,
    // C, B.
    m_places[node] = m_nodes.emplace(ASpatialCell::Order(*node), node);
    return true;
}

bool RenderOrderedList::RemoveNode(ARenderNode* node) {
    const auto found = m_places.find(node);
    if (found == m_places.end())
        return false;
    // The entry goes first, while found still holds its place.
    m_nodes.erase(found->second);
    m_places.erase(found);
    return true;
}

IteratorPtr RenderOrderedList::GetIterator(int) {
    return IsEmpty() ? IteratorPtr(new EmptyIterator) : IteratorPtr(new Iterator(m_nodes));
}

void RenderOrderedList::Clear() {
    RaiseChangeCount();
    InvalidateWorldBox();
    m_places.clear();
    m_nodes.clear();
}

} // namespace VYR::Tessaro
