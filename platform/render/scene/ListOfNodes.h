// Node lists that hold references.
#pragma once

#include <unordered_set>
#include <vector>

#include "render/scene/ARenderNode.h"

namespace VYR::Graphics {

// Duplicates are allowed: a node appended twice takes two places and is held by two references.
class ListOfNodes {
public:
    // A negative capacity counts as 0; turned into an unsigned size it would be huge and reserve
    // would throw.
    explicit ListOfNodes(int capacity = 0) { mNodes.reserve(capacity > 0 ? capacity : 0); }

    void Append(ARenderNode* node) { mNodes.emplace_back(node); }
    int Count() const { return static_cast<int>(mNodes.size()); }
    // The index isn't checked and must lie between 0 and Count() - 1.
    ARenderNode* operator[](int index) const { return mNodes[index].Get(); }
    bool Remove(ARenderNode*);
    void Clear() { mNodes.clear(); }

private:
    std::vector<AutoPtr<ARenderNode>> mNodes;
};

/// Each node once; keeps the order of insertion, also after a removal.
class UnorderedListOfNodes {
public:
    UnorderedListOfNodes() = default;

    bool Append(ARenderNode*);
    bool Remove(ARenderNode*);
    bool Contains(const ARenderNode* node) const { return mPresent.count(node) != 0; }
    int Count() const { return static_cast<int>(mNodes.size()); }
    ARenderNode* operator[](int index) const { return mNodes[index].Get(); }

private:
    std::vector<AutoPtr<ARenderNode>> mNodes;
    // Speeds up Contains. Plain pointers do, since mNodes holds the references, so both members
    // must change together.
    std::unordered_set<const ARenderNode*> mPresent;
};

} // namespace VYR::Graphics
