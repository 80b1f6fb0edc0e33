/*
 * Draws several instances through one shared render node and leads a picked segment back to its
 * instance. Showing the pool hands the node and a group to the view's change packets and gives
 * each instance its slot. Instances then leave one by one: the last one takes the node out, while
 * an earlier one queues the pool in the view's changed list. Entries are blanked and not erased,
 * because each instance finds its own by index.
 */
#include "scene/GsInstancePool.h"

#include "common/GsNames.h"
#include "render/scene/SpatialCells.h"
#include "scene/GsChangePacketCollector.h"
#include "scene/GsInstance.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsViewState.h"
#include "worlds/GsDrawableRenderNode.h"
#include "worlds/GsWorldTypes.h"

#include <algorithm>
#include <utility>

using VYR::Graphics::ARenderNode;
using VYR::Graphics::GeometryNodeDouble;

// The count reads the member and not the emptied parameter, which works because m_entries is
// declared before m_count.
GsInstancePool::GsInstancePool(GeometryNodeDouble* look, std::vector<Entry> entries)
    : m_entries(std::move(entries)), m_look(look), m_count(m_entries.size()) {}
GsInstancePool::~GsInstancePool() = default;

GsInstancePool* GsInstancePool::of(const ARenderNode* node) {
    return node ? static_cast<GsInstancePool*>(node->RefCountedAttachment(GsName::GsInstancePoolAttachment)) : nullptr;
}

// Needs entries in ascending order of firstSegment. With entries starting at 0 (3 segments) and 5
// (2 segments), segment 6 gives the second, as 6 - 5 < 2, while segment 4 falls in the gap after
// the first and gives null.
const GsInstancePool::Entry* GsInstancePool::findEntry(uint32_t segment) const {
    const auto next = std::ranges::upper_bound(m_entries, segment, {}, &Entry::firstSegment);
    if (next == m_entries.begin())
        return nullptr;
    const Entry& entry = *std::prev(next);
    return entry.instance && segment - entry.firstSegment < entry.segmentCount ? &entry : nullptr;
}

VYR::Graphics::GroupNode* GsInstancePool::group() const noexcept { return m_group.Get(); }

// Needs at least one entry and no blanked ones: the first supplies parent, scene order and view
// for all.
void GsInstancePool::enterAll(GeometryNodeDouble* node) {
    GsInstance& first = *m_entries.front().instance;
    GsNodeInstance* parent = first.resolvedOwner()->parent();
    m_node = node;
    m_group = new GsDrawableRenderNode(nullptr, parent->renderNode());
    m_group->mark(GsDrawableRenderNode::kConsolidated);
    VYR::Graphics::ASpatialCell::SetOrder(*node, first.sceneOrder);
    node->SetRefCountedAttachment(GsName::GsInstancePoolAttachment, this);
    m_group->SetRefCountedAttachment(GsName::GsInstancePoolAttachment, this);
    for (uint32_t slot = 0; slot < m_entries.size(); ++slot)
        m_entries[slot].instance->enterPool(node, slot);
    GsChangePacketCollector& packets = first.view()->packets();
    packets.pushAddNode(GsWorldType::Main, 0, node);
    packets.pushChildChange(true, m_group.Get(), node);
}

void GsInstancePool::leaveAll(GsViewState& view) {
    const VYR::Objects::AutoPtr<GsInstancePool> self = this; // the nodes may be all that holds it
    // Emptying the members first makes a second call find no node and push nothing.
    const VYR::Objects::AutoPtr<GeometryNodeDouble> node = std::exchange(m_node, nullptr);
    const VYR::Objects::AutoPtr<GsDrawableRenderNode> group = std::exchange(m_group, nullptr);
    if (!node)
        return;
    view.packets().pushRemoveNode(GsWorldType::Main, 0, node.Get());
    view.packets().pushChildChange(false, group.Get(), node.Get());
}

// Call it once for each instance, since the count drops even if the slot is already blank.
void GsInstancePool::removeInstance(GsInstance& instance) {
    m_entries[instance.poolSlot].instance = nullptr;
    if (--m_count == 0)
        leaveAll(*instance.view());
    else
        changed(*instance.view());
}

bool GsInstancePool::isFirst(const GsInstance& instance) const {
    const auto first = std::ranges::find_if(m_entries, [](const Entry& entry) { return entry.instance != nullptr; });
    return first != m_entries.end() && first->instance == &instance;
}

// The flag keeps the pool from being queued twice; keepAsItIs clears it so that a later change
// queues it again.
void GsInstancePool::changed(GsViewState& view) {
    if (!std::exchange(m_isChanged, true))
        view.geometryPools().changed.emplace_back(this);
}

void GsGeometryPools::forget(const GsInstance& instance) {
    // Slots repeat from pool to pool, so the pointer has to match as well as the index.
    for (auto pool = waiting.rbegin(); pool != waiting.rend(); ++pool)
        if (instance.poolSlot < pool->instances.size() && pool->instances[instance.poolSlot] == &instance) {
            pool->instances[instance.poolSlot] = nullptr;
            return;
        }
}
