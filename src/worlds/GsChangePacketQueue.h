#pragma once

#include "worlds/GsChangePacket.h"

#include <vector>

/// The changes that go to the draw thread together, in order. The view's collector fills it on the main thread; after
/// the commit it is the draw thread's alone.
class GsChangePacketQueue : public GsRefCounted {
public:
    static constexpr size_t kFull = 8192; ///< more entries than this are committed early

    GsChangePacketQueue();

    void push(uint32_t worldType, int64_t key, const GsPtr<GsChangePacket>& packet);
    void pushAddNode(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node);
    void pushRemoveNode(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node);
    /// Adds a child to a group or takes it out. Changes of one group that follow each other share a packet.
    void pushChildChange(bool add, VYR::Graphics::GroupNode* group, VYR::Graphics::ARenderNode* child);

    std::vector<GsChangePacketEntry>& entries() noexcept { return m_entries; }
    const std::vector<GsChangePacketEntry>& entries() const noexcept { return m_entries; }
    /// Whether the queue mainly fills or mainly empties the main world, so that a redraw between pays.
    bool isWorthRedraw() const noexcept;

private:
    std::vector<GsChangePacketEntry> m_entries;
    VYR::Graphics::GroupChangePacket* m_lastGroupPacket = nullptr; ///< held by its entry
    // Entries for the main world.
    size_t m_mainCount = 0;
    size_t m_addCount = 0;
    size_t m_removeCount = 0;
    size_t m_plainCount = 0;
};
