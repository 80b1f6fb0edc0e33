/*
 * Holds very many children and finds a node without a search, because each node remembers its
 * place in the list. Removing a child leaves a hole so that the places of the others stay right;
 * only when holes outnumber the rest is the list compacted and numbered anew. A remembered place
 * is always checked against the list before it is used, and a plain search steps in when it
 * doesn't match.
 */
#include "drawables/containers/GsIndexedGeomContainer.h"

#include "common/GsMatrixHelpers.h"
#include "drawables/attributes/GsTransforms.h"
#include "scene/GsGeometry.h"
#include "scene/GsNode.h"
#include "scene/GsVisitor.h"

#include <algorithm>

namespace {
// Null for holes and for drawables that aren't nodes. It takes away const so that the place in a
// node can be written.
GsNode* genericNode(const GsDrawable* drawable) {
    return drawable && drawable->isKindOf(GsDrawableType::StdGenericNode)
               ? const_cast<GsNode*>(static_cast<const GsNode*>(drawable))
               : nullptr;
}
} // namespace

GsIndexedGeomContainer::GsIndexedGeomContainer(GsStdContainer& source) {
    m_bounds = source.recordedBounds();
    m_flags = source.flags();
    m_hasNodes = source.hasNodes();
    setInheritedFlag(source.inheritedFlag());
    m_children = source.takeChildren();
    const GsDrawableList& items = m_children.items;
    for (size_t i = 0; i < items.size(); ++i) {
        constexpr size_t ahead = 16; // the first of very many have left the cache
        // Asks for the memory for writing, as the place is stored into the node. A hole does no
        // harm here, since a prefetch of null is only a hint.
        if (i + ahead < items.size())
            __builtin_prefetch(items[i + ahead].get(), 1);
        // A node that already has a place keeps it, so one that stands here twice remembers the
        // first. Nodes marked kNeverIndexed are left alone throughout and found by search.
        if (GsNode* node = genericNode(items[i].get()); node && node->containerIndex == GsNode::kNotPlaced)
            node->containerIndex = int32_t(i);
    }
}

GsIndexedGeomContainer::~GsIndexedGeomContainer() = default;

void GsIndexedGeomContainer::accept(GsVisitor& visitor) { visitor.visitIndexedGeomContainer(*this); }

ptrdiff_t GsIndexedGeomContainer::indexOf(const GsDrawable* child) const {
    if (const GsNode* node = genericNode(child)) {
        const int32_t index = node->containerIndex;
        // The place can be out of date or belong to another container, so it counts only if the
        // child really stands there.
        if (index >= 0 && size_t(index) < m_children.items.size() && m_children.items[index] == child)
            return index;
    }
    return m_children.indexOf(child);
}

// Needed from the first child that shifted. Unlike the constructor it overwrites places, so a node
// that stands here twice ends up with the last one.
void GsIndexedGeomContainer::renumber(size_t from) {
    for (size_t i = from; i < m_children.items.size(); ++i)
        if (GsNode* node = genericNode(m_children.items[i].get());
            node && node->containerIndex != GsNode::kNeverIndexed)
            node->containerIndex = int32_t(i);
}

void GsIndexedGeomContainer::removeHoles() {
    // The flag may have been lowered by a compaction elsewhere; the count is then out of date and
    // starts again.
    if (!m_children.hasHoles)
        m_holes = 0;
    // With 10 entries, 5 holes are kept and 6 lead to compaction. Waiting this long spreads the
    // cost of numbering over many removals.
    if (m_holes * 2 <= m_children.items.size())
        return;
    m_children.removeHoles();
    m_holes = 0;
    renumber(0);
}

void GsIndexedGeomContainer::addChild(GsPtr<GsDrawable> child) {
    // Has to come first: the size of the list is the new child's place, and compaction would
    // change it. The child must not be null.
    removeHoles();
    noteNode(*child);
    if (GsNode* node = genericNode(child.get()); node && node->containerIndex == GsNode::kNotPlaced)
        node->containerIndex = int32_t(m_children.items.size());
    m_children.append(std::move(child));
}

void GsIndexedGeomContainer::removeChild(GsDrawable* child) {
    const ptrdiff_t index = indexOf(child);
    if (index < 0)
        return;
    // Holds the child to the end of the method, as the list may have had the last reference and
    // the node is still written to below. Null or a child that isn't here has already returned.
    const GsPtr<GsDrawable> removed = std::move(m_children.items[index]);
    m_children.hasHoles = true;
    ++m_holes;
    if (GsNode* node = genericNode(child); node && node->containerIndex != GsNode::kNeverIndexed)
        node->containerIndex = GsNode::kNotPlaced;
}

// The target place is counted with the child still at its old one. Filling a hole just before the
// target avoids shifting the rest: with hole, B, A, C, moving A before B gives to 1, entry 0 is
// free, and the result is A, B, hole, C. One hole is filled and one made, so the count stays.
void GsIndexedGeomContainer::moveTo(size_t from, size_t to) {
    auto& items = m_children.items;
    GsPtr<GsDrawable> child = std::move(items[from]);
    m_children.hasHoles = true;
    if (to > 0 && !items[to - 1]) { // one that has left, maybe the same
        items[to - 1] = std::move(child);
        if (GsNode* node = genericNode(items[to - 1].get()); node && node->containerIndex != GsNode::kNeverIndexed)
            node->containerIndex = int32_t(to - 1);
    } else {
        ++m_holes;
        items.insert(items.begin() + to, std::move(child));
        // The insertion pushed all later children one place on.
        renumber(to);
    }
    // Removes holes at the end, so that the end stays the place of the last child. Moving C to the
    // front of A, B, C gives C, A, B, hole, and the hole goes at once. The moved child itself
    // stops the loop.
    for (; !items.back(); --m_holes)
        items.pop_back();
}

bool GsIndexedGeomContainer::moveChild(GsNode& node, GsNode* anchor, uint32_t mode) {
    const ptrdiff_t from = indexOf(&node);
    const ptrdiff_t at = anchor ? indexOf(anchor) : -1;
    if (from < 0 || &node == anchor || (anchor && at < 0) || mode > (anchor ? kSwap : kAfter))
        return false;
    if (mode == kSwap) {
        // Both places are filled, so no hole arises and only two nodes need new numbers.
        std::swap(m_children.items[from], m_children.items[at]);
        GsNode* first = genericNode(m_children.items[from].get());
        GsNode* second = genericNode(m_children.items[at].get());
        if (first && first->containerIndex != GsNode::kNeverIndexed)
            first->containerIndex = int32_t(from);
        if (second && second->containerIndex != GsNode::kNeverIndexed)
            second->containerIndex = int32_t(at);
        return true;
    }
    const size_t end = m_children.items.size();
    const size_t to = anchor ? at + (mode == kAfter) : mode == kAfter ? end : 0;
    // Without an anchor, a node that is already first or last stays where it is.
    if (anchor || size_t(from) != (mode == kAfter ? end - 1 : 0))
        moveTo(from, to);
    return true;
}

bool GsIndexedGeomContainer::transformChildren(const ZxGeMatrix3d& matrix) {
    const KV_Matrix kvMatrix = toKvMatrix(matrix);
    // The whole list is collected before the first change, so a child that refuses leaves all of
    // them untouched. False also comes back when there was nothing to transform.
    const GsDrawableList found = m_children.transformable(kvMatrix);
    for (const auto& child : found) {
        if (child->drawableType() == GsDrawableType::PushTransform)
            static_cast<GsPushTransform*>(child.get())->transformBy(kvMatrix);
        else
            static_cast<GsGeometry*>(child.get())->transformBy(kvMatrix);
    }
    return !found.empty();
}
