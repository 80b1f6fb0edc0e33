#pragma once

#include "worlds/GsChangePacketQueue.h"

#include <array>
#include <set>

class GsViewState;

/// Gathers the changes of one view and hands them to the draw thread, early when there are very many. Packets that
/// nodes make of their own removal wait in a list for each world type until that world is drawn. Member of GsViewState,
/// main thread.
class GsChangePacketCollector {
public:
    static constexpr size_t kWorldTypes = 22;

    explicit GsChangePacketCollector(GsViewState& view);
    ~GsChangePacketCollector();
    GsChangePacketCollector(const GsChangePacketCollector&) = delete;

    void pushPacket(uint32_t worldType, int64_t key, const GsPtr<GsChangePacket>& packet);
    void pushChildChange(bool add, VYR::Graphics::GroupNode* group, VYR::Graphics::ARenderNode* child);
    /// Adds a node to a world: behind the first neighbour, else in front of the second, else anywhere.
    void pushRenderOrderChange(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node,
                               VYR::Graphics::ARenderNode* after, VYR::Graphics::ARenderNode* before);
    void pushZDepthChange(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node, uint32_t segment, float z,
                          float secondZ);
    /// Does nothing while the world is known to be empty.
    void pushRemoveNode(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node);
    void recordPendingPacket(uint32_t worldType, int64_t key, VYR::Graphics::IChangePacket* packet);

    /// Moves waiting packets to the queue: those of one world type, or of the worlds of a render type.
    void flushWorld(uint32_t worldType);
    void flushWorldKind(uint32_t renderType);
    void flushAllWorlds();
    void commit();
    void commitIfFull();

    /// What goes out with the next commit; null when nothing does.
    const GsChangePacketQueue* current() const noexcept { return m_queue.get(); }

    /// Whether an early commit may have the device redrawn.
    void setAutoRedraw(bool on) noexcept { m_autoRedraw = on; }

private:
    struct PendingEntry {
        int64_t key;
        VYR::Objects::AutoPtr<VYR::Graphics::IChangePacket> packet;
    };

    GsChangePacketQueue& queue();
    void movePending(uint32_t worldType);
    void markFilled(uint32_t worldType, int64_t key);
    bool isEmptyWorld(uint32_t worldType, int64_t key) const;

    GsViewState& m_view;
    GsPtr<GsChangePacketQueue> m_queue;
    std::array<std::vector<PendingEntry>, kWorldTypes> m_pending;
    bool m_autoRedraw = true;
    std::array<bool, kWorldTypes> m_filled = {};
    std::set<int64_t> m_filledSprites;
};
