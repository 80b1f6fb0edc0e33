// Spatial nodes that worlds hand out instead of their many nodes. Owned by the world.
#pragma once

#include <functional>
#include <memory>
#include <unordered_map>

#include "render/scene/ARenderNode.h"
#include "render/scene/ListOfNodes.h"

namespace VYR::Devices {
class FlatAreas;
}

namespace VYR::Graphics {

/// An index of nodes by their boxes that follows single changes. It answers nodes in their order, those with the same
/// in the order of adding, whatever is left out: nothing jumps to the front when the view moves.
class ASpatialCell : public ARenderNode {
    VYR_INTERFACE(ASpatialCell, ARenderNode, L"ASpatialCell")
    /// False when nothing in the box is wanted.
    using Test = std::function<bool(const SBox3&)>;

    ASpatialCell();
    ~ASpatialCell() override;

    /// A node's place among all others, 0 unless set. Before the node is added.
    static void SetOrder(ARenderNode&, double);
    static double Order(const ARenderNode&);

    void Build(const ListOfNodes&);
    /// Added twice, a node is answered twice and has to be removed twice.
    void Add(ARenderNode*);
    bool Remove(ARenderNode*);
    /// The node has another box; nothing happens when it isn't here.
    void Update(ARenderNode*);
    bool Contains(const ARenderNode* node) const { return mPlaces.count(node) != 0; }

    /// The nodes that may pass the test. What has no box yet, or reaches out of it, is always among them.
    IteratorPtr Find(const Test&);
    /// Calls the function with them, in no order. The test may answer by what the function has learnt meanwhile.
    void Visit(const Test&, const std::function<void(ARenderNode&)>&);
    /// Those among the nodes.
    std::shared_ptr<Devices::FlatAreas> Areas();

    bool IsCell() const override;
    bool IsOriginal() const override;
    ARenderNode* SpatialCell() override;
    bool HasChildren() const override;
    IteratorPtr GetIterator(int sceneFilter) override;
    IteratorPtr GetIterator() override;
    /// Union of the nodes' boxes, empty ones skipped.
    using ARenderNode::WorldBox;
    SBox3 WorldBox() override;

private:
    static constexpr int kNone = -1, kLoose = -2, kLeafSize = 16;
    struct Entry {
        AutoPtr<ARenderNode> Node; ///< null: free
        SBox3 Box;
        int Leaf = kNone; ///< kNone: waits for its place, kLoose: can't have one
        int Next = kNone; ///< another entry of the same node
        double Order = 0;
        int Rank = 0;      ///< its place among the sorted
        bool Late = false; ///< belongs further to the front there
        int Area = kNone;  ///< its number among them
    };
    struct Branch {
        SBox3 Box;
        int Parent = kNone, First = kNone, Second = kNone;
        std::vector<int> Entries; ///< of a leaf
    };
    class FoundNodes;

    template <class Function>
    void ForEachEntry(const Test&, const Function&);
    IteratorPtr InOrder(std::vector<int> entries) const;
    /// Takes them as they are sorted here: only the late ones are out of place.
    void Sort(std::vector<int>& entries) const;
    void Reorder();
    void FreeLeft();
    void Settle();
    void Rebuild();
    int MakeBranch(int* entries, int count, int parent);
    bool Place(int entry);
    void TakeOut(int entry);
    void FindArea(Entry&);
    void Refit(int branch);

    std::vector<Entry> mEntries;   ///< each stays where it is
    std::vector<int> mLeft, mFree; ///< places without a node; where one has just left, it may still wait
    std::vector<int> mSorted;      ///< the entries by their order, kNone where one has gone
    std::vector<Branch> mBranches; ///< the first is the root
    std::vector<int> mWaiting;     ///< entries to be placed, and loose ones to be looked at again
    std::unordered_map<const ARenderNode*, int> mPlaces;
    int mCount = 0;
    int mLateCount = 0;
    double mLastOrder = 0;                      ///< the highest
    std::shared_ptr<Devices::FlatAreas> mAreas; ///< null: nobody has asked
};

/// Adds those of all cells that stand where the world does.
void AppendAreas(IWorld& world, std::vector<std::shared_ptr<Devices::FlatAreas>>& areas);

class BSPCell : public ASpatialCell {
    VYR_INTERFACE(BSPCell, ASpatialCell, L"BSPCell")
    explicit BSPCell(int = 0) {}
};

class LocaleCell : public ASpatialCell {
    VYR_INTERFACE(LocaleCell, ASpatialCell, L"LocaleCell")
};

} // namespace VYR::Graphics
