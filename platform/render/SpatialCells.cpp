/*
 * Lets a world hand out one node that stands for many, kept as a tree of cells with nodes of their
 * own and up to two children. Removing, iterating and measuring all go down this tree from the
 * cell they are called on. The box is computed afresh at each call, and every change to the nodes
 * clears the WorldBoxValid flag.
 */
#include "render/SpatialCells.h"

#include "render/GroupNode.h"

namespace VYR::Graphics {

namespace {

/// All nodes of a cell's tree: own nodes, the first child's tree, then the second child's.
class CellIterator : public IWorldIterator {
public:
    // The nodes are gathered once, here, so later changes to the cell don't show in a running
    // iteration.
    explicit CellIterator(const ASpatialCell& cell) { Collect(cell); }
    void Reset() override { mNext = 0; }
    ARenderNode* Next() override { return mNext < mNodes.Count() ? mNodes[mNext++] : nullptr; }

private:
    void Collect(const ASpatialCell& cell) {
        for (int i = 0; i < cell.OwnNodes().Count(); ++i)
            mNodes.Append(cell.OwnNodes()[i]);
        if (cell.FirstChild())
            Collect(*cell.FirstChild());
        if (cell.SecondChild())
            Collect(*cell.SecondChild());
    }
    ListOfNodes mNodes;
    int mNext = 0;
};

} // namespace

ASpatialCell::ASpatialCell() = default;
ASpatialCell::~ASpatialCell() = default;

void ASpatialCell::Build(const ListOfNodes& nodes) {
    mNodes = nodes;
    // Children go too, or their old nodes would still be found.
    mFirst = nullptr;
    mSecond = nullptr;
    ClearFlag(WorldBoxValid);
}
void ASpatialCell::Add(ARenderNode* node) {
    if (!node)
        return;
    mNodes.Append(node);
    ClearFlag(WorldBoxValid);
}
bool ASpatialCell::Remove(ARenderNode* node) {
    ClearFlag(WorldBoxValid);
    // Stops at the first place that had the node.
    return mNodes.Remove(node) || (mFirst && mFirst->Remove(node)) || (mSecond && mSecond->Remove(node));
}

bool ASpatialCell::IsCell() const { return true; }
bool ASpatialCell::IsOriginal() const { return false; }
ARenderNode* ASpatialCell::SpatialCell() { return this; }
bool ASpatialCell::HasChildren() const { return mNodes.Count() > 0 || mFirst || mSecond; }
IteratorPtr ASpatialCell::GetIterator(int sceneFilter) {
    // Null for lights, so callers have to test the result.
    return sceneFilter == LightsOnly ? nullptr : IteratorPtr(new CellIterator(*this));
}
IteratorPtr ASpatialCell::GetIterator() { return GetIterator(Traversal); }

SBox3 ASpatialCell::WorldBox() {
    SBox3 box;
    for (int i = 0; i < mNodes.Count(); ++i)
        box.IncludeBox(mNodes[i]->WorldBox());
    if (mFirst)
        box.IncludeBox(mFirst->WorldBox());
    if (mSecond)
        box.IncludeBox(mSecond->WorldBox());
    return box;
}

} // namespace VYR::Graphics
