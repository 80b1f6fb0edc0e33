/*
 * Keeps nodes in the order of adding, with a map from each node to its place so that adding and
 * removing need no search. Removal leaves a null place, which the iterator and the split skip. The
 * lists of spatial and non-spatial nodes are built only when asked for, and each change of the
 * nodes marks them as out of date.
 */
#include "render/scene/ARenderList.h"

#include "render/scene/SpatialCells.h"

namespace VYR::Graphics {

// Counts places instead of holding a vector iterator, so it survives growth of the node vector.
class ARenderList::Iterator : public IWorldIterator {
public:
    explicit Iterator(ARenderList& list) : mList(&list) {}
    void Reset() override { mNext = 0; }
    ARenderNode* Next() override {
        const auto& nodes = mList->mNodes;
        while (mNext < nodes.size())
            if (ARenderNode* node = nodes[mNext++].Get())
                return node;
        return nullptr;
    }

private:
    AutoPtr<ARenderList> mList;
    std::size_t mNext = 0;
};

ARenderList::ARenderList() = default;
ARenderList::ARenderList(AVirtualDevice*, int) {}
ARenderList::~ARenderList() = default;

bool ARenderList::AddNode(ARenderNode* node) {
    // The map refuses a node that is already there, and then nothing changes.
    if (!mPlaces.emplace(node, mNodes.size()).second)
        return false;
    mNodes.emplace_back(node);
    ++mCount;
    mSplit = false;
    return true;
}

bool ARenderList::RemoveNode(ARenderNode* node) {
    const auto found = mPlaces.find(node);
    if (found == mPlaces.end())
        return false;
    mNodes[found->second] = nullptr;
    mPlaces.erase(found);
    --mCount;
    mSplit = false;
    // With 40 places, 19 nodes left cause closing up and 20 don't. Short lists keep their null
    // places.
    if (mNodes.size() > 32 && mNodes.size() > 2 * static_cast<std::size_t>(mCount)) {
        std::size_t kept = 0;
        for (AutoPtr<ARenderNode>& left : mNodes)
            if (left) {
                // The place is noted before the swap, which leaves null in this slot. After the
                // loop the tail holds only nulls.
                mPlaces[left.Get()] = kept;
                std::swap(mNodes[kept++], left);
            }
        mNodes.resize(kept);
    }
    return true;
}

IteratorPtr ARenderList::GetIterator(int sceneFilter) {
    return sceneFilter == LightsOnly ? nullptr : IteratorPtr(new Iterator(*this));
}

void ARenderList::Clear() {
    if (mCount == 0)
        return;
    mPlaces.clear();
    // Swapping with an empty vector also gives back the storage, which clear() need not do.
    std::vector<AutoPtr<ARenderNode>>().swap(mNodes);
    mCount = 0;
    mSplit = false;
    RaiseChangeCount();
    InvalidateWorldBox();
}

void ARenderList::SplitItems() const {
    if (mSplit)
        return;
    mCulled.Clear();
    mNonCulled.Clear();
    for (const AutoPtr<ARenderNode>& node : mNodes)
        if (node)
            (node->mFlags & NonSpatial ? mNonCulled : mCulled).Append(node.Get());
    mSplit = true;
}

const ListOfNodes& ARenderList::CulledItems() const {
    SplitItems();
    return mCulled;
}
const ListOfNodes& ARenderList::NonCulledItems() const {
    SplitItems();
    return mNonCulled;
}

bool ListOfNodes::Remove(ARenderNode* node) {
    for (auto it = mNodes.begin(); it != mNodes.end(); ++it)
        if (it->Get() == node) {
            mNodes.erase(it);
            return true;
        }
    return false;
}

bool UnorderedListOfNodes::Append(ARenderNode* node) {
    // The set and the list must hold the same nodes; Remove relies on the set to answer for absent
    // ones without a search.
    if (!node || !mPresent.insert(node).second)
        return false;
    mNodes.emplace_back(node);
    return true;
}

bool UnorderedListOfNodes::Remove(ARenderNode* node) {
    if (!mPresent.erase(node))
        return false;
    for (auto it = mNodes.begin(); it != mNodes.end(); ++it)
        if (it->Get() == node) {
            mNodes.erase(it);
            break;
        }
    return true;
}

} // namespace VYR::Graphics
