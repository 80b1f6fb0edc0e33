// A node's data by level of detail: its raw items and what style graphs made of them. Owned by the node, draw thread.
#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "render/device/IRenderItem.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Graphics {

/// The items of one (data id, output id, level): render items, line-buffer wrappers or render lists.
class CacheContainer {
public:
    explicit CacheContainer(int level = 0) : mLevel(level) {}

    int Level() const { return mLevel; }
    int Count() const { return static_cast<int>(mEntries.size()); }
    ARefCounted* Entry(int index) const { return mEntries[index].Object.Get(); }
    /// The entry when it is a render item, else null.
    IRenderItem* Item(int index) const { return mEntries[index].Item; }
    bool Has(const ARefCounted* object) const {
        return std::ranges::any_of(mEntries, [&](const Record& record) { return record.Object.Get() == object; });
    }
    void Add(ARefCounted* object) { Add(object, false); }
    void Add(ARefCounted* object, bool temporary);
    void Clear() { mEntries.clear(); }
    void ClearTemporary();
    /// Names the camera that the results of a style graph hold for; 0: any.
    std::uint64_t ViewStamp() const { return mViewStamp; }
    void ViewStamp(std::uint64_t stamp) { mViewStamp = stamp; }

    /// Who has drawn them last, and in which of its passes.
    struct Use {
        const void* By = nullptr;
        std::uint64_t Pass = 0;
    };
    const Use& LastUse() const { return mLastUse; }
    void LastUse(const Use& use) { mLastUse = use; }

private:
    struct Record {
        AutoPtr<ARefCounted> Object;
        IRenderItem* Item;
        bool Temporary;
    };
    int mLevel;
    std::uint64_t mViewStamp = 0;
    Use mLastUse;
    std::vector<Record> mEntries;
};

class AttributeLODList : public ARefCounted {
    VYR_INTERFACE(AttributeLODList, ARefCounted, L"AttributeLODList")
    /// Data id of raw data, and output id of data that no style graph made.
    inline static const UString* const BaseDataID = Intern(L"BaseData");
    inline static const UString* const UnstylizedID = Intern(L"Unstylized");

    AttributeLODList();
    ~AttributeLODList() override;

    /// Adds to that container, making it when missing. Results of style graphs are temporary, a node's own data is not.
    void AddCache(const UString* dataId, const UString* outputId, int level, ARefCounted* object, bool temporary,
                  int = 1);
    CacheContainer* GetCacheContainer(const UString* dataId, const UString* outputId, int level = 1,
                                      std::uint32_t flags = 0);
    CacheContainer* AddCacheContainer(const UString* dataId, const UString* outputId, int level,
                                      std::uint32_t flags = 0);
    CacheContainer* GetClosestCacheContainer(const UString* dataId, const UString* outputId, int level,
                                             std::uint32_t styleWord = 0);
    /// Drops the data of that id and level and all that was made from it. Null = all outputs, -1 = all levels.
    void InvalidateInputData(const UString* dataId, const UString* outputId, int level, bool = true);
    void InvalidateAllStylizedData(StyleGraph*);
    void ClearAll();
    void ClearTemporary();

    // What one style graph made; two graphs may name their outputs alike.

    /// Null when that graph hasn't run for the data yet (StyleGraph::ResultsIn).
    CacheContainer* GraphOutput(const UString* dataId, const UString* outputId, int level, std::uint64_t graph);
    /// An empty container, found first by those who don't tell the graph.
    CacheContainer* NewGraphOutput(const UString* dataId, const UString* outputId, int level, std::uint64_t graph);
    /// Drops what the graph made for grains that whoever draws now has left some passes ago: a zoom goes through many.
    void DropLeft(const StyleGraph& graph, const CacheContainer::Use& now);

private:
    CacheContainer* Find(const UString* dataId, const UString* outputId, int level) const;
    struct Slot {
        const UString* DataId;
        const UString* OutputId;
        int Level;
        std::uint64_t Graph;
        std::unique_ptr<CacheContainer> Container;
    };
    std::vector<Slot> mSlots;
};

} // namespace VYR::Graphics
