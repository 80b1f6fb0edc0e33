#include "scene/GsChangePacketCollector.h"

#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "render/scene/ARenderNode.h"
#include "render/scene/IChangePacket.h"
#include "scene/GsDeviceState.h"
#include "scene/GsViewState.h"
#include "worlds/GsWorldTypes.h"

#include <utility>

namespace {
/// The worlds of the host's render types 1 to 6.
constexpr std::initializer_list<uint32_t> worldsOfRenderType[] = {{2},          {3}, {4, 5}, {6, 7, 8, 9, 11},
                                                                  {12, 13, 14}, {15}};
} // namespace

GsChangePacketCollector::GsChangePacketCollector(GsViewState& view) : m_view(view) {}
GsChangePacketCollector::~GsChangePacketCollector() = default;

GsChangePacketQueue& GsChangePacketCollector::queue() {
    if (!m_queue)
        m_queue = new GsChangePacketQueue();
    return *m_queue;
}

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

void GsChangePacketCollector::pushRenderOrderChange(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node,
                                                    VYR::Graphics::ARenderNode* after,
                                                    VYR::Graphics::ARenderNode* before) {
    markFilled(worldType, key);
    if (after || before)
        queue().push(worldType, key,
                     new GsRenderOrderChangePacketWrapper(node, after ? after : before, after != nullptr));
    else
        queue().pushAddNode(worldType, key, node);
    commitIfFull();
}

void GsChangePacketCollector::pushZDepthChange(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node,
                                               uint32_t segment, float z, float secondZ) {
    markFilled(worldType, key);
    queue().pushAddNode(worldType, key, node);
    queue().push(worldType, key, new GsZDepthChangePacketWrapper(node, segment, z, secondZ));
    commitIfFull();
}

void GsChangePacketCollector::pushRemoveNode(uint32_t worldType, int64_t key, VYR::Graphics::ARenderNode* node) {
    if (!node || isEmptyWorld(worldType, key))
        return;
    queue().pushRemoveNode(worldType, key, node);
    commitIfFull();
}

void GsChangePacketCollector::recordPendingPacket(uint32_t worldType, int64_t key,
                                                  VYR::Graphics::IChangePacket* packet) {
    if (packet)
        m_pending[worldType].push_back({key, packet});
}

void GsChangePacketCollector::movePending(uint32_t worldType) {
    for (const PendingEntry& entry : std::exchange(m_pending[worldType], {}))
        queue().push(worldType, entry.key, new GsVyrChangePacketWrapper(entry.packet.Get()));
}

void GsChangePacketCollector::flushWorld(uint32_t worldType) {
    movePending(worldType);
    commitIfFull();
}

void GsChangePacketCollector::flushWorldKind(uint32_t renderType) {
    if (renderType >= 1 && renderType <= std::size(worldsOfRenderType)) {
        for (const uint32_t worldType : worldsOfRenderType[renderType - 1])
            movePending(worldType);
    } else if (renderType < kWorldTypes) {
        movePending(renderType);
    }
    commitIfFull();
}

void GsChangePacketCollector::flushAllWorlds() {
    for (uint32_t worldType = 0; worldType < kWorldTypes; ++worldType)
        flushWorld(worldType);
}

void GsChangePacketCollector::commit() {
    GsDrawThread* drawThread = GsGlobals::get().drawThread;
    if (!m_queue || !drawThread || !m_view.drawView())
        return;
    drawThread->commitChangePacket(m_view.drawView(), std::exchange(m_queue, nullptr));
}

void GsChangePacketCollector::commitIfFull() {
    // Between its updates a view keeps what it shows: changes for another one may take all content away, which then
    // comes back with its next update.
    if (!m_queue || m_queue->entries().size() <= GsChangePacketQueue::kFull || !m_view.isDrawing())
        return;
    const bool redraw = m_autoRedraw && m_queue->isWorthRedraw();
    commit();
    const GsDeviceState* device = m_view.deviceState();
    GsDrawThread* drawThread = GsGlobals::get().drawThread;
    // Shows how far the drawing has come, but only where nobody waits for it.
    if (redraw && device && device->kind() != GsDeviceState::kOffscreen && drawThread && drawThread->hasOwnThread())
        drawThread->showProgress(device->drawDevice());
}
