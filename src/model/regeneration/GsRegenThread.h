#pragma once

#include "threads/GsQueueBasedThread.h"

#include <memory>
#include <vector>

class GsRegenPacket;

/// The worker of the regenerations: it hands packets to the main thread, which alone may draw entities, and has the
/// shells, meshes and texts expanded that were recorded for later, on as many cores as there are.
class GsRegenThread final : public GsRequestBasedThread {
public:
    GsRegenThread();
    ~GsRegenThread() override;

    void regenerate(GsRegenPacket& packet);
    void postProcessRegen(GsRegenPacket& packet);
    /// Returns when all that was asked for so far is expanded. The caller's queue is served meanwhile.
    void finishExpansions();
    /// Puts what they stand for in the place of all proxies of the packet's stream. Any thread, for its own packet.
    static void expandProxies(GsRegenPacket& packet);

private:
    static void postProcess(GsRegenPacket& packet);

    struct Expansions;
    const std::unique_ptr<Expansions> m_expansions;
};

/// Drops the abandoned packets of a node's list and takes out the first finished one; false when there is none.
bool pruneFinishedRegenPackets(std::vector<GsPtr<GsRegenPacket>>& packets, GsPtr<GsRegenPacket>& finished);
