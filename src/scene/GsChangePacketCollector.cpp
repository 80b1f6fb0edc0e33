/*
 * Turns the changes of one view into queue entries and hands the queue to the draw thread on
 * commit, or earlier once it grows too long during a draw. Removals made within a ReplacedScope
 * are set aside instead, with references to the nodes concerned, and join the queue when
 * removeReplaced finds that their new content is no longer awaited. A commit doesn't do this by
 * itself, so removeReplaced has to run before it for old and new content to change places
 * together.
 */
#include "scene/GsChangePacketCollector.h"

#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "render/scene/ARenderNode.h"
#include "render/scene/IChangePacket.h"
#include "scene/GsDeviceState.h"
#include "scene/GsInstance.h"
#include "scene/GsInstanceProducer.h"
#include "scene/GsNodeInstance.h"
#include "scene/GsViewState.h"
#include "worlds/GsWorldTypes.h"

#include <algorithm>
#include <utility>

GsNode* GsChangePacketCollector::s_replaced = nullptr;

GsChangePacketCollector::GsChangePacketCollector(GsViewState& view) : m_view(view) {}
GsChangePacketCollector::~GsChangePacketCollector() = default;

// Made on demand, because each commit gives the queue away.
GsChangePacketQueue& GsChangePacketCollector::queue() {
    if (!m_queue)
        m_queue = new GsChangePacketQueue();
    return *m_queue;
}

// Sprite worlds are told apart by key, while other types share one mark for all their keys. Marks
// are never taken back, so a world emptied later still counts as filled.
void GsChangePacketCollector::markFilled(uint32_t worldType, int64_t key) {
    if (worldType == GsWorldType::Sprite)
        m_filledSprites.insert(key);
    else
        m_filled[worldType] = true;
}

bool GsChangePacketCollector::isEmptyWorld(uint32_t worldType, int64_t key) const {
    return worldType == GsWorldType::Sprite ? !m_filledSprites.contains(key) : !m_filled[worldType];
}

void GsChangePacketCollector::pushPacket(uint32_t worldType, int64_t key, const GsPtr<GsChangePacket>& packet) {
    queue().push(worldType, key, packet);
    commitIfFull();
}

void GsChangePacketCollector::pushChildChange(bool add, VYR::Graphics::GroupNode* group,
                                              VYR::Graphics::ARenderNode* child) {
    queue().pushChildChange(add, group, child);
    commitIfFull();
}

void GsChangePacketCollector::pushAddNode(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node) {
    markFilled(worldType, key);
    queue().pushAddNode(worldType, key, node);
    commitIfFull();
}

void GsChangePacketCollector::pushZDepthChange(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node,
                                               uint32_t segment, float z, float secondZ) {
    // The node is added first, so that the depth change behind it in the queue finds it in its
    // world.
    markFilled(worldType, key);
    queue().pushAddNode(worldType, key, node);
    queue().push(worldType, key, new GsZDepthChangePacketWrapper(node, segment, z, secondZ));
    commitIfFull();
}

void GsChangePacketCollector::pushRemoveNode(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node,
                                             const GsInstance* shownBy) {
    if (!node || isEmptyWorld(worldType, key))
        return;
    if (s_replaced && !immediateInstanceRelease()) {
        const GsNodeInstance* place = shownBy ? shownBy->resolvedOwner() : nullptr;
        // An owner without references is not held: taking one now and dropping it later would
        // destroy the node again.
        GsNode* const owner = place && place->node() && place->node()->refCount() > 0 ? place->node() : nullptr;
        const GsInstanceProducer* producer = shownBy ? shownBy->producer : nullptr;
        m_replaced.push_back({{GsPtr<GsNode>(s_replaced), GsPtr<GsNode>(owner)},
                              worldType,
                              key,
                              node,
                              producer && producer->drawableType() == GsDrawableType::MergedShapes});
        return;
    }
    queue().pushRemoveNode(worldType, key, node);
    commitIfFull();
}

void GsChangePacketCollector::removeReplaced(bool isWaitingForJobs) {
    // An erased or detached node ends the wait at once, even for merged content. Otherwise one
    // invalid node is enough to keep the entry: with a valid replacing node and an invalid owner,
    // it stays.
    const auto isAwaited = [](const Replaced& replaced) {
        bool isAwaited = replaced.isOfMany;
        for (const GsPtr<GsNode>& node : replaced.by) {
            if (node && (node->hasFlag(GsNodeFlag::kErased) || node->hasFlag(GsNodeFlag::kDetached)))
                return false;
            isAwaited = isAwaited || (node && !node->isValid());
        }
        return isAwaited;
    };
    std::vector<Replaced> done; // the last one to hold a node may have others let go of theirs
    std::erase_if(m_replaced, [&](Replaced& replaced) {
        if (isWaitingForJobs && isAwaited(replaced))
            return false;
        queue().pushRemoveNode(replaced.worldType, replaced.key, replaced.node.Get());
        done.push_back(std::move(replaced));
        return true;
    });
}

// Without a draw thread or a draw view the queue is kept, and later changes are appended to it.
void GsChangePacketCollector::commit() {
    GsDrawThread* drawThread = GsGlobals::get().drawThread;
    if (!m_queue || !drawThread || !m_view.drawView())
        return;
    drawThread->commitChangePacket(m_view.drawView(), std::exchange(m_queue, nullptr));
}

// A queue of exactly kFull entries still waits; the next one sends it.
void GsChangePacketCollector::commitIfFull() {
    // Between its updates a view keeps what it shows: changes for another one may take all content away, which then
    // comes back with its next update.
    if (!m_queue || m_queue->entries().size() <= GsChangePacketQueue::kFull || !m_view.isDrawing())
        return;
    // Writes to the queue directly rather than through pushRemoveNode, which would set the
    // removals aside again or come back here.
    removeReplaced(true); // it takes memory
    // Asked before the commit, which leaves m_queue null.
    const bool redraw = m_autoRedraw && m_queue->isWorthRedraw();
    commit();
    const GsDeviceState* device = m_view.deviceState();
    GsDrawThread* drawThread = GsGlobals::get().drawThread;
    // Shows how far the drawing has come, but only where nobody waits for it.
    if (redraw && device && device->kind() != GsDeviceState::kOffscreen && drawThread && drawThread->hasOwnThread())
        drawThread->showProgress(device->drawDevice());
}
