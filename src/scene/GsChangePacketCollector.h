#pragma once

#include "worlds/GsChangePacketQueue.h"

#include <array>
#include <set>

class GsViewState;

/// Gathers the changes of one view and hands them to the draw thread, early when there are very many. Member of
/// GsViewState, main thread.
class GsChangePacketCollector {
public:
    static constexpr size_t kWorldTypes = 22;

    explicit GsChangePacketCollector(GsViewState& view);
    ~GsChangePacketCollector();
    GsChangePacketCollector(const GsChangePacketCollector&) = delete;

    void pushPacket(uint32_t worldType, int64_t key, const GsPtr<GsChangePacket>& packet);
    void pushChildChange(bool add, VYR::Graphics::GroupNode* group, VYR::Graphics::ARenderNode* child);
    void pushAddNode(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node);
    void pushZDepthChange(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node, uint32_t segment, float z,
                          float secondZ);
    /// Does nothing while the world is known to be empty.
    void pushRemoveNode(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node);

    void commit();
    void commitIfFull();

    /// What goes out with the next commit; null when nothing does.
    const GsChangePacketQueue* current() const noexcept { return m_queue.get(); }

    /// Whether an early commit may have the device redrawn.
    void setAutoRedraw(bool on) noexcept { m_autoRedraw = on; }

private:
    GsChangePacketQueue& queue();
    void markFilled(uint32_t worldType, int64_t key);
    bool isEmptyWorld(uint32_t worldType, int64_t key) const;

    GsViewState& m_view;
    GsPtr<GsChangePacketQueue> m_queue;
    bool m_autoRedraw = true;
    std::array<bool, kWorldTypes> m_filled = {};
    std::set<int64_t> m_filledSprites;
};
