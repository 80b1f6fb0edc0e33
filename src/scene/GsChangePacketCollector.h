#pragma once

#include "scene/GsNode.h"
#include "worlds/GsChangePacketQueue.h"

#include <array>
#include <set>
#include <utility>
#include <vector>

class GsInstance;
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
    void pushRemoveNode(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node,
                        const GsInstance* shownBy = nullptr);

    /// What a node lets go of within the scope, to be drawn anew, stays in its worlds until then: the new content takes
    /// its place in the same commit, however long it takes and whichever frames are drawn meanwhile.
    class ReplacedScope {
    public:
        explicit ReplacedScope(GsNode& node) : m_former(std::exchange(s_replaced, &node)) {}
        ~ReplacedScope() { s_replaced = m_former; }
        ReplacedScope(const ReplacedScope&) = delete;

    private:
        GsNode* m_former;
    };
    /// What has been replaced leaves with the next commit, and all of it when no job is under way.
    void removeReplaced(bool isWaitingForJobs);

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

    struct Replaced {
        std::array<GsPtr<GsNode>, 2> by; ///< who has let go of it, and its owner, which may have to draw anew as well
        uint32_t worldType;
        int64_t key;
        VYR::Objects::AutoPtr<VYR::Graphics::ARenderNode> node;
        bool isOfMany; ///< merged from several entities, of which others may be awaited as well
    };
    static GsNode* s_replaced;

    GsViewState& m_view;
    std::vector<Replaced> m_replaced;
    GsPtr<GsChangePacketQueue> m_queue;
    bool m_autoRedraw = true;
    std::array<bool, kWorldTypes> m_filled = {};
    std::set<int64_t> m_filledSprites;
};
