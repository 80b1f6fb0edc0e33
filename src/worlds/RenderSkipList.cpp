/*
 * Keeps nodes with non-spatial flags apart from the placed ones and gives out the latter singly or
 * as one spatial cell, depending on the mode. cell() builds the cell when it is first needed; from
 * then on adding, removing and changing nodes keep it up to date. A change of flags must be
 * enclosed by NodeAboutToChange, which notes the old kind in m_wasOther, and NodeChanged, which
 * compares it with the new one and moves the node.
 */
#include "worlds/RenderSkipList.h"

#include "render/objects/SceneFlags.h"
#include "render/scene/IChangePacket.h"

namespace VYR::Tessaro {

namespace {
bool isOther(const ARenderNode& node) { return (node.mFlags & NonSpatial) != 0; }
} // namespace

class RenderSkipList::PlainIterator : public IWorldIterator {
public:
    explicit PlainIterator(const RenderSkipList& world) : m_world(world) { PlainIterator::Reset(); }
    void Reset() override {
        m_next = m_world.m_placed.begin();
        m_nextOther = m_world.m_others.begin();
    }
    ARenderNode* Next() override {
        if (m_next != m_world.m_placed.end())
            return (m_next++)->Get();
        return m_nextOther != m_world.m_others.end() ? (m_nextOther++)->Get() : nullptr;
    }

private:
    const RenderSkipList& m_world;
    Nodes::const_iterator m_next, m_nextOther;
};

// Gives the whole cell as one node and then the others: 100 placed nodes and two others make three
// results. A null cell counts as given already, so that it doesn't end the walk before the others.
class RenderSkipList::CellIterator : public IWorldIterator {
public:
    CellIterator(ASpatialCell* cell, const Nodes& others) : m_cell(cell), m_others(others) { CellIterator::Reset(); }
    void Reset() override {
        m_cellGiven = !m_cell;
        m_next = m_others.begin();
    }
    ARenderNode* Next() override {
        if (!std::exchange(m_cellGiven, true))
            return m_cell.Get();
        return m_next != m_others.end() ? (m_next++)->Get() : nullptr;
    }

private:
    AutoPtr<ASpatialCell> m_cell;
    const Nodes& m_others;
    Nodes::const_iterator m_next;
    bool m_cellGiven;
};

// The cell isn't copied, since it is changed in place; the copy builds its own when asked.
RenderSkipList::RenderSkipList(const RenderSkipList& other)
    : m_device(other.m_device), m_mode(other.m_mode), m_placed(other.m_placed), m_others(other.m_others) {}
RenderSkipList::~RenderSkipList() = default;

// Takes out one entry per call, so NodeChanged calls it until nothing is found.
bool RenderSkipList::take(Nodes& nodes, ARenderNode* node) {
    const auto found = nodes.find(node);
    if (found == nodes.end())
        return false;
    nodes.erase(found);
    return true;
}

bool RenderSkipList::AddNode(ARenderNode* node) {
    if (!node)
        return false;
    if (isOther(*node)) {
        m_others.emplace(node);
        return true;
    }
    m_placed.emplace(node);
    if (m_cell)
        m_cell->Add(node);
    return true;
}

bool RenderSkipList::RemoveNode(ARenderNode* node) {
    if (!node)
        return false;
    // Erasing the entry may drop the last reference, and the cell still needs the node after that.
    const AutoPtr<ARenderNode> held = node;
    // The present flags decide where to look. A node whose flags changed without NodeChanged would
    // be sought in the wrong place.
    if (isOther(*node))
        return take(m_others, node);
    if (!take(m_placed, node))
        return false;
    if (m_cell)
        m_cell->Remove(node);
    return true;
}

void RenderSkipList::NodeAboutToChange(ARenderNode* node, uint32_t) { m_wasOther = node && isOther(*node); }

void RenderSkipList::NodeChanged(ARenderNode* node, uint32_t flags) {
    if (!node)
        return;
    const AutoPtr<ARenderNode> held = node;
    const bool other = isOther(*node);
    if (other != m_wasOther) {
        // Each entry found under the old kind is added again under the new one. A node that loses
        // its place must be taken out of the cell here, because AddNode doesn't touch the cell for
        // such nodes; in the other direction AddNode puts it in.
        while (take(other ? m_placed : m_others, node)) {
            if (other && m_cell)
                m_cell->Remove(node);
            AddNode(node);
        }
    } else if (other || !IChangePacket::AffectsWorldBox(flags)) {
        // Leaves before the box is invalidated: a node that stays without a place, or a change
        // that doesn't affect boxes, can't alter the box of the placed ones.
        return;
    } else if (m_cell) {
        m_cell->Update(node);
    }
    RaiseChangeCount();
    InvalidateWorldBox();
}

void RenderSkipList::Clear() {
    RaiseChangeCount();
    InvalidateWorldBox();
    m_cell = nullptr;
    m_placed.clear();
    m_others.clear();
}

// Null when nothing is placed. Otherwise a missing cell is built from all placed nodes at once,
// and an existing one is returned as it stands.
ASpatialCell* RenderSkipList::cell() {
    if (m_placed.empty()) {
        m_cell = nullptr;
    } else if (!m_cell) {
        if (m_mode == kBSPCell)
            m_cell = new BSPCell(0);
        else
            m_cell = new LocaleCell;
        ListOfNodes nodes(int(m_placed.size()));
        for (const AutoPtr<ARenderNode>& node : m_placed)
            nodes.Append(node.Get());
        m_cell->Build(nodes);
    }
    return m_cell.Get();
}

// For lights alone the result is null, not an empty iterator, so callers must check it.
IteratorPtr RenderSkipList::GetIterator(int sceneFilter) {
    if (sceneFilter == LightsOnly)
        return nullptr;
    if (IsEmpty())
        return IteratorPtr(new EmptyIterator);
    if (m_mode == kPlain)
        return IteratorPtr(new PlainIterator(*this));
    return IteratorPtr(new CellIterator(cell(), m_others));
}

// cell() must be called before m_cell is used, as it may have to build it. With no placed nodes
// the box is a default one.
SBox3 RenderSkipList::WorldBox(double tolerance, uint32_t filter) {
    // The usual question, asked for every frame: what has a place. The cell knows.
    if (filter == 0x10000000 && m_mode != kPlain)
        return cell() ? m_cell->WorldBox() : SBox3();
    return AWorld::WorldBox(tolerance, filter);
}

} // namespace VYR::Tessaro
