#pragma once

#include "threads/GsQueueBasedThread.h"

#include <cstdint>
#include <functional>

class GsDevice;
class GsLODRequestPacket;
class GsRegenPacket;

/// The host's user-interface thread as the others see it: entities are drawn here, regenerations finish here. It has no
/// thread of its own; the host serves its queue (runRequests), and so does whoever waits on it for another thread.
class GsMainThread final : public GsRequestBasedThread {
public:
    GsMainThread();

    /// Runs queued requests until there is none or the time is up; at least one, and none on another thread.
    static void runRequests(uint32_t milliseconds);

    /// Draws the packet's entity into its stream and hands it on.
    void regenerate(GsRegenPacket& packet);
    /// The packet's content is complete, or given up; its window is repainted when it asks for that.
    void finishRegen(GsRegenPacket& packet, bool finished);

    /// A level of detail is wanted that has not been made.
    void requestLOD(const GsPtr<GsLODRequestPacket>& packet);

    /// Serves the queue until nobody waits for a regeneration any more. False when that can't be: an entity that is
    /// being regenerated asks.
    bool finishRegenerations(const std::function<bool()>& isWaiting);

private:
    void drawEntity(GsRegenPacket& packet);

    int m_drawing = 0; ///< entities that draw now
};
