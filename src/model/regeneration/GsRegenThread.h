#pragma once

#include "threads/GsQueueBasedThread.h"

#include <vector>

class GsRegenPacket;

/// The worker of the regenerations: it hands packets to the main thread, which alone may draw entities, and expands the
/// shells, meshes and texts that were recorded for later.
class GsRegenThread final : public GsRequestBasedThread {
public:
    GsRegenThread();
    ~GsRegenThread() override;

    void regenerate(GsRegenPacket& packet);
    void postProcessRegen(GsRegenPacket& packet);
    /// Puts what they stand for in the place of all proxies of the packet's stream. Any thread, for its own packet.
    static void expandProxies(GsRegenPacket& packet);
};

/// Drops the abandoned packets of a node's list and takes out the first finished one; false when there is none.
bool pruneFinishedRegenPackets(std::vector<GsPtr<GsRegenPacket>>& packets, GsPtr<GsRegenPacket>& finished);
