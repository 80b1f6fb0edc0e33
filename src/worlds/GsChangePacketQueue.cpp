/*
 * Gathers changes in order and counts those of the main world on the way. The counters only grow,
 * and isWorthRedraw judges from them whether the batch mainly adds or mainly removes. Child
 * changes of one group go into a single packet until another group comes between.
 */
#include "worlds/GsChangePacketQueue.h"

#include "render/scene/ChangePacket.h"
#include "render/scene/GroupNode.h"
#include "worlds/GsWorldTypes.h"

#include <utility>

namespace {
enum ChangeFlag : uint32_t { kNodeAdded = 0x4000, kNodeRemoved = 0x8000 };
// The same values that GsAddNodePacket and GsRemoveNodePacket pass for their group packets; keep
// them equal.
enum GroupFlag : uint32_t { kChildAdded = 0x10000000, kChildRemoved = 0x20000000 };
} // namespace

GsChangePacketQueue::GsChangePacketQueue() { m_entries.reserve(kFull + 128); }

void GsChangePacketQueue::push(uint32_t worldType, int64_t key, const GsPtr<GsChangePacket>& packet) {
    m_entries.push_back({worldType, key, GsChangePacketEntry::kOther, packet});
    if (worldType != 0)
        return;
    ++m_mainCount;
    // A render packet with neither flag raises only m_mainCount, which lowers the share in
    // isWorthRedraw.
    const VYR::Graphics::IChangePacket* renderPacket = packet->renderPacket();
    if (!renderPacket)
        ++m_plainCount;
    else if (renderPacket->mFlags & kNodeAdded)
        ++m_addCount;
    else if (renderPacket->mFlags & kNodeRemoved)
        ++m_removeCount;
}

void GsChangePacketQueue::pushAddNode(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node) {
    m_entries.push_back({worldType, key, GsChangePacketEntry::kAdd, new GsAddNodePacket(node)});
    m_mainCount += worldType == GsWorldType::Main;
    m_addCount += worldType == GsWorldType::Main;
}

void GsChangePacketQueue::pushRemoveNode(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node) {
    m_entries.push_back({worldType, key, GsChangePacketEntry::kRemove, new GsRemoveNodePacket(node)});
    m_mainCount += worldType == GsWorldType::Main;
    m_removeCount += worldType == GsWorldType::Main;
}

void GsChangePacketQueue::pushChildChange(bool add, VYR::Graphics::GroupNode* group,
                                          VYR::Graphics::ARenderNode* child) {
    // Child changes for groups A, A, B, A give three packets. The remembered pointer owns nothing,
    // so its entry must stay in the queue while pushes follow.
    VYR::Objects::AutoPtr<VYR::Graphics::GroupChangePacket> packet = m_lastGroupPacket;
    const bool isNew = !packet || packet->Node() != group;
    if (isNew)
        packet = group->NewChangePacket();
    if (add)
        packet->ChildToAdd(child);
    else
        packet->ChildToRemove(child);
    packet->mFlags |= add ? kChildAdded : kChildRemoved;
    if (isNew) {
        push(GsWorldType::Selection, 0, new GsVyrChangePacketWrapper(packet.Get()));
        m_lastGroupPacket = packet.Get();
    }
}

bool GsChangePacketQueue::isWorthRedraw() const noexcept {
    if (m_mainCount == 0 || double(m_mainCount) / double(m_entries.size()) < 0.45)
        return false;
    // Of 1000 entries, 500 for the main world pass the test above with 0.5. If they are 460 adds,
    // 20 removes and 20 plain ones, 480 / 500 = 0.96 is enough; 250 adds and 250 removes give 0.5
    // and fail.
    const double most = double(std::max(m_addCount, m_removeCount) + m_plainCount);
    return most / double(m_mainCount) >= 0.9;
}
