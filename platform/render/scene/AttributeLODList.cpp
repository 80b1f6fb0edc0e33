/*
 * Stores a node's items in a flat list of slots, searched linearly by data id, output id and
 * level. Slots with graph 0 come from AddCacheContainer, the others from NewGraphOutput, which
 * marks them with the graph that made them. The invalidating and clearing methods use this mark to
 * tell which results have to go. Ids are compared by pointer, so they must be interned strings.
 */
#include "render/scene/AttributeLODList.h"

#include <algorithm>
#include <cstdlib>

#include "render/lines/StyleGraph.h"

namespace VYR::Graphics {

// The cast to a render item is done once here, so that Item() needs none while drawing. Null is
// ignored, but an object added twice is held twice.
void CacheContainer::Add(ARefCounted* object, bool temporary) {
    if (object)
        mEntries.push_back({object, dynamic_cast<IRenderItem*>(object), temporary});
}

void CacheContainer::ClearTemporary() {
    std::erase_if(mEntries, [](const Record& record) { return record.Temporary; });
}

AttributeLODList::AttributeLODList() = default;
AttributeLODList::~AttributeLODList() = default;

CacheContainer* AttributeLODList::Find(const UString* dataId, const UString* outputId, int level) const {
    // Backwards, because new slots go to the end: of several graphs with the same output id the
    // latest result is found.
    for (auto slot = mSlots.rbegin(); slot != mSlots.rend(); ++slot)
        if (slot->OutputId == outputId && slot->DataId == dataId && slot->Level == level)
            return slot->Container.get();
    return nullptr;
}

void AttributeLODList::AddCache(const UString* dataId, const UString* outputId, int level, ARefCounted* object,
                                bool temporary, int) {
    AddCacheContainer(dataId, outputId, level)->Add(object, temporary);
}

CacheContainer* AttributeLODList::GetCacheContainer(const UString* dataId, const UString* outputId, int level,
                                                    std::uint32_t) {
    return Find(dataId, outputId, level);
}

CacheContainer* AttributeLODList::AddCacheContainer(const UString* dataId, const UString* outputId, int level,
                                                    std::uint32_t) {
    if (CacheContainer* there = Find(dataId, outputId, level))
        return there;
    // The container has its own allocation, so pointers handed out earlier stay valid when the
    // vector grows.
    mSlots.push_back({dataId, outputId, level, 0, std::make_unique<CacheContainer>(level)});
    return mSlots.back().Container.get();
}

CacheContainer* AttributeLODList::GetClosestCacheContainer(const UString* dataId, const UString* outputId, int level,
                                                           std::uint32_t) {
    CacheContainer* closest = nullptr;
    int distance = 0;
    for (auto slot = mSlots.rbegin(); slot != mSlots.rend(); ++slot) {
        if (slot->OutputId != outputId || slot->DataId != dataId)
            continue;
        const int away = std::abs(slot->Level - level);
        // With levels 1 and 4 and a wanted level of 3 the distances are 2 and 1, so level 4 is
        // taken. On a tie the slot added later stays, as it is met first and only a smaller
        // distance replaces it.
        if (!closest || away < distance) {
            closest = slot->Container.get();
            distance = away;
        }
        if (away == 0)
            break;
    }
    return closest;
}

void AttributeLODList::InvalidateInputData(const UString* dataId, const UString* outputId, int level, bool) {
    // Everything else of the same data was made from the raw items.
    const bool all = !outputId || outputId == UnstylizedID;
    // Raw data of level 2 takes the graph outputs of level 2 with it; other levels and data ids
    // stay.
    std::erase_if(mSlots, [&](const Slot& slot) {
        return slot.DataId == dataId && (level == -1 || slot.Level == level) && (all || slot.OutputId == outputId);
    });
}

void AttributeLODList::InvalidateAllStylizedData(StyleGraph* graph) {
    if (!graph || mSlots.empty())
        return;
    std::erase_if(mSlots, [&](const Slot& slot) { return graph->HasMade(slot.Graph); });
}

void AttributeLODList::ClearAll() { mSlots.clear(); }

void AttributeLODList::ClearTemporary() {
    // Graph results go as a whole. Other slots lose their temporary entries and go only if nothing
    // is left in them.
    std::erase_if(mSlots, [](const Slot& slot) {
        if (slot.Graph)
            return true;
        slot.Container->ClearTemporary();
        return slot.Container->Count() == 0;
    });
}

CacheContainer* AttributeLODList::GraphOutput(const UString* dataId, const UString* outputId, int level,
                                              std::uint64_t graph) {
    for (const Slot& slot : mSlots)
        if (slot.Graph == graph && slot.OutputId == outputId && slot.DataId == dataId && slot.Level == level)
            return slot.Container.get();
    return nullptr;
}

CacheContainer* AttributeLODList::NewGraphOutput(const UString* dataId, const UString* outputId, int level,
                                                 std::uint64_t graph) {
    // Leaves at most one slot for each graph and key, which GraphOutput relies on. Pointers to the
    // replaced container are invalid from here on.
    std::erase_if(mSlots, [&](const Slot& slot) {
        return slot.Graph == graph && slot.OutputId == outputId && slot.DataId == dataId && slot.Level == level;
    });
    mSlots.push_back({dataId, outputId, level, graph, std::make_unique<CacheContainer>(level)});
    return mSlots.back().Container.get();
}

void AttributeLODList::DropLeft(const StyleGraph& graph, const CacheContainer::Use& now) {
    constexpr std::uint64_t kKept = 8; // passes: who zooms in a little often zooms out again
    // Last drawn in pass 10, a result stays up to pass 18 and goes in pass 19, as 10 + 8 < 19.
    // Results last drawn by someone else stay. Adding to the old pass, not subtracting from the
    // new one, avoids unsigned wrap-around.
    std::erase_if(mSlots, [&](const Slot& slot) {
        const CacheContainer::Use& last = slot.Container->LastUse();
        return last.By == now.By && last.Pass + kKept < now.Pass && graph.HasMade(slot.Graph);
    });
}

} // namespace VYR::Graphics
