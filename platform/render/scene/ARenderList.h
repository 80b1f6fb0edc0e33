// Plain world: nodes in the order of adding. World of groups, level-of-detail lists, sprites and the ground plane.
#pragma once

#include <unordered_map>

#include "render/scene/AWorld.h"
#include "render/scene/ListOfNodes.h"

namespace VYR::Graphics {

class ARenderList : public AWorld {
    VYR_INTERFACE(ARenderList, AWorld, L"ARenderList")
    ARenderList();
    /// Acceleration type 0 = no cells.
    ARenderList(AVirtualDevice*, int accelerationType);
    ~ARenderList() override;

    bool AddNode(ARenderNode*) override;
    bool RemoveNode(ARenderNode*) override;
    bool IsEmpty() const override { return mCount == 0; }
    std::int64_t Count() const override { return mCount; }
    /// Nodes one by one, never cells.
    IteratorPtr GetIterator(int sceneFilter) override;
    using AWorld::GetIterator;
    void Clear() override;

    /// Without and with the flags of non-spatial nodes; read from the last to the first.
    const ListOfNodes& CulledItems() const;
    const ListOfNodes& NonCulledItems() const;

private:
    class Iterator;
    void SplitItems() const;

    /// Removed nodes leave a null place, so that removal is cheap and the order stays; closed up when half are null.
    std::vector<AutoPtr<ARenderNode>> mNodes;
    std::unordered_map<const ARenderNode*, std::size_t> mPlaces;
    std::int64_t mCount = 0;
    mutable ListOfNodes mCulled, mNonCulled;
    mutable bool mSplit = false;
};

} // namespace VYR::Graphics
