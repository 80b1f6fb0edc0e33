/*
 * Holds a set of render nodes in one of three forms by size: a single pointer, a list of up to
 * eight, or a spatial cell with a separate list of flagged nodes. Add and Remove change the form
 * when the count crosses a limit; iteration, box and appendNodes branch on the form they find.
 * Changes to the set or to a node's box raise m_changes, by which a caller can tell that a box it
 * has kept is out of date.
 */
#include "worlds/GsSelectionWorld.h"

#include "render/objects/SceneFlags.h"
#include "render/scene/IChangePacket.h"
#include "render/scene/SpatialCells.h"

using namespace VYR::Graphics;

namespace {
bool isFlagged(const ARenderNode& node) { return (node.mFlags & NonSpatial) != 0; }
} // namespace

/// Many nodes: a spatial cell that is made when it is first walked, and a list of the flagged ones.
class GsSelectionCell {
public:
    GsSelectionCell() : spatial(new BSPCell(0)) {}

    bool add(ARenderNode* node) {
        if (isFlagged(*node))
            return flagged.Append(node);
        if (spatial->Contains(node))
            return false;
        spatial->Add(node);
        return true;
    }
    // Tries both places instead of reading the flags, so a node whose flags have changed since it
    // was added is still found.
    bool remove(ARenderNode* node) { return flagged.Remove(node) || spatial->Remove(node); }

    AutoPtr<BSPCell> spatial;
    UnorderedListOfNodes flagged;
};

// Works by position and looks at the world's present form in each call. In the spatial form
// position 0 is the cell itself, given as one node, and the flagged nodes follow from position 1:
// with 50 nodes in the cell and three flagged ones it gives four. The world must outlive the
// iterator, which holds a plain pointer.
class GsSelectionWorld::Iterator : public IWorldIterator {
public:
    explicit Iterator(const GsSelectionWorld& world) : m_world(&world) {}
    void Reset() override { m_at = -1; }
    ARenderNode* Next() override {
        ++m_at;
        const GsSelectionWorld& world = *m_world;
        if (const Node* node = std::get_if<Node>(&world.m_nodes))
            return m_at == 0 ? node->Get() : nullptr;
        if (const List* list = std::get_if<List>(&world.m_nodes))
            return m_at < (*list)->Count() ? (**list)[m_at] : nullptr;
        const GsSelectionCell& cell = *std::get<Cell>(world.m_nodes);
        if (m_at == 0)
            return cell.spatial.Get();
        return m_at <= cell.flagged.Count() ? cell.flagged[m_at - 1] : nullptr;
    }

private:
    const GsSelectionWorld* m_world;
    int m_at = -1;
};

GsSelectionWorld::GsSelectionWorld() = default;
GsSelectionWorld::~GsSelectionWorld() = default;

bool GsSelectionWorld::Add(ARenderNode* node) {
    if (!node)
        return false;
    if (Node* held = std::get_if<Node>(&m_nodes)) {
        if (held->Get() == node)
            return false;
        if (!*held) {
            *held = node;
        } else {
            // The list is filled before it is assigned to m_nodes, because the assignment destroys
            // the pointer that held refers to.
            auto list = std::make_unique<UnorderedListOfNodes>();
            list->Append(held->Get());
            list->Append(node);
            m_nodes = std::move(list);
        }
    } else if (List* list = std::get_if<List>(&m_nodes)) {
        if ((*list)->Contains(node))
            return false;
        // m_count doesn't include the new node yet. The eighth still goes into the list (7 < 8);
        // the ninth moves all of them into a cell.
        if (m_count < kLongestList) {
            (*list)->Append(node);
        } else {
            auto cell = std::make_unique<GsSelectionCell>();
            // add() sorts each node by its flags, so flagged ones don't get into the spatial cell.
            for (int i = 0; i < (*list)->Count(); ++i)
                cell->add((**list)[i]);
            cell->add(node);
            m_nodes = std::move(cell);
        }
    } else if (!std::get<Cell>(m_nodes)->add(node)) {
        return false;
    }
    ++m_count;
    ++m_changes;
    return true;
}

bool GsSelectionWorld::Remove(ARenderNode* node) {
    if (!node)
        return false;
    // Keeps the node alive to the end of the call, as the world may hold the last reference to it.
    const Node held = node;
    if (Node* only = std::get_if<Node>(&m_nodes)) {
        if (only->Get() != node)
            return false;
        *only = nullptr;
    } else if (List* list = std::get_if<List>(&m_nodes)) {
        if (!(*list)->Remove(node))
            return false;
        // The count is still the old one: 2 means that a single node is left, at index 0.
        if (m_count == 2)
            m_nodes = Node((**list)[0]);
    } else {
        GsSelectionCell& cell = *std::get<Cell>(m_nodes);
        if (!cell.remove(node))
            return false;
        // Nine before the removal means eight now, which is a list again. The nodes are gathered
        // before the assignment destroys the cell.
        if (m_count == kLongestList + 1) {
            ListOfNodes left;
            appendNodes(left);
            auto shorter = std::make_unique<UnorderedListOfNodes>();
            for (int i = 0; i < left.Count(); ++i)
                shorter->Append(left[i]);
            m_nodes = std::move(shorter);
        }
    }
    --m_count;
    ++m_changes;
    return true;
}

IteratorPtr GsSelectionWorld::GetIterator(int sceneFilter) { return IteratorPtr(new Iterator(*this)); }

// Without the bit 0x10000000 in the filter a single flagged node makes the box the whole space.
// With it flagged nodes are left out and the boxes of the others are joined; if there are none,
// the box stays as constructed.
SBox3 GsSelectionWorld::WorldBox(double, uint32_t filter) {
    if (!(filter & 0x10000000) && hasFlaggedNode())
        return SBox3::Whole();
    if (const Cell* cell = std::get_if<Cell>(&m_nodes))
        return (*cell)->spatial->WorldBox();
    SBox3 box;
    ListOfNodes nodes;
    appendNodes(nodes);
    for (int i = 0; i < nodes.Count(); ++i)
        if (!isFlagged(*nodes[i]))
            box.IncludeBox(nodes[i]->WorldBox());
    return box;
}

// Changes that don't affect a box are ignored. The small forms need no more than the new count,
// because WorldBox works their box out anew each time; the spatial cell must be told.
void GsSelectionWorld::NodeChanged(ARenderNode* node, uint32_t flags) {
    if (!IChangePacket::AffectsWorldBox(flags))
        return;
    ++m_changes;
    if (const Cell* cell = std::get_if<Cell>(&m_nodes))
        (*cell)->spatial->Update(node);
}

void GsSelectionWorld::Clear() {
    m_nodes = Node();
    m_count = 0;
    ++m_changes;
}

// Appends without clearing the list first. Unlike the iterator it goes into the spatial cell and
// gives the nodes in it, which Remove needs to rebuild the short list.
void GsSelectionWorld::appendNodes(ListOfNodes& nodes) const {
    if (const Node* node = std::get_if<Node>(&m_nodes)) {
        if (*node)
            nodes.Append(node->Get());
    } else if (const List* list = std::get_if<List>(&m_nodes)) {
        for (int i = 0; i < (*list)->Count(); ++i)
            nodes.Append((**list)[i]);
    } else {
        const GsSelectionCell& cell = *std::get<Cell>(m_nodes);
        for (int i = 0; i < cell.flagged.Count(); ++i)
            nodes.Append(cell.flagged[i]);
        const IteratorPtr all = cell.spatial->GetIterator(Traversal);
        while (ARenderNode* node = all->Next())
            nodes.Append(node);
    }
}

// In the spatial form the answer rests on the flags that the nodes had when they were added, in
// the small forms on their present ones.
bool GsSelectionWorld::hasFlaggedNode() const {
    if (const Cell* cell = std::get_if<Cell>(&m_nodes))
        return (*cell)->flagged.Count() > 0;
    ListOfNodes nodes;
    appendNodes(nodes);
    for (int i = 0; i < nodes.Count(); ++i)
        if (isFlagged(*nodes[i]))
            return true;
    return false;
}
