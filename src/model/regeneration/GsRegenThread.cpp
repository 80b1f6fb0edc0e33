/*
 * Passes regeneration packets between threads and expands their recorded results. A packet goes
 * through regenerate to the main thread for drawing, then through postProcessRegen, which expands
 * proxies and hands it back with finishRegen. Synchronous packets are sent and waited for at each
 * step, while others are posted and may be expanded in a task group on other cores. The node's
 * side picks up the outcome with pruneFinishedRegenPackets.
 */
#include "model/regeneration/GsRegenThread.h"

#include "capture/jobs/GsRegenProxy.h"
#include "common/GsGlobals.h"
#include "drawables/primitives/GsMergedShapes.h"
#include "drawables/primitives/GsTristrip.h"
#include "model/regeneration/GsMainThread.h"
#include "model/regeneration/GsRegenPacket.h"
#include "rendernodes/meshes/GsMeshConstruction.h"

#include <algorithm>
#include <tbb/task_group.h>

/// What is being expanded, on any core.
struct GsRegenThread::Expansions {
    tbb::task_group tasks;
};

GsRegenThread::GsRegenThread()
    : GsRequestBasedThread("GS Regen Thread", true), m_expansions(std::make_unique<Expansions>()) {}
GsRegenThread::~GsRegenThread() {
    // The thread stops first, so that it can't start further tasks while the remaining ones are
    // waited for.
    stop();
    m_expansions->tasks.wait();
}

namespace {
void forward(GsRegenPacket& packet) {
    // The state changes before the main thread gets the packet, so running can't overwrite an end
    // state set there.
    packet.setState(GsRegenPacket::kRunning);
    GsGlobals::get().mainThread.load()->regenerate(packet);
}

/// Runs the step with the packet's own priority: waited for when the packet is synchronous.
void pass(GsRegenThread& thread, const char* name, void (*step)(GsRegenPacket&), GsRegenPacket& packet) {
    // A posted step outlives this call, so its closure copies the counted pointer. A sent step may
    // use the reference, since send waits for it.
    const GsPtr<GsRegenPacket> hold(&packet);
    if (packet.isSynchronous())
        thread.send(
            name, [&] { step(packet); }, packet.priority(), packet.orderKey());
    else
        thread.post(
            name, [=] { step(*hold); }, packet.priority(), packet.orderKey());
}
} // namespace

void GsRegenThread::regenerate(GsRegenPacket& packet) { pass(*this, "GsRegenThread::regenerate", forward, packet); }

void GsRegenThread::postProcessRegen(GsRegenPacket& packet) {
    pass(*this, "GsRegenThread::postProcessRegen", postProcess, packet);
}

namespace {
void makeMeshesAhead(const GsRegenPacket& packet) {
    for (const GsRegenStream::Drawables& list : packet.stream().lists)
        for (const GsPtr<GsDrawable>& item : list.items)
            if (item && item->drawableType() == GsDrawableType::Tristrip &&
                !canMergeShape(static_cast<const GsGeometry&>(*item))) // others have a mesh for them
                makeShellMeshAhead(static_cast<GsTristrip&>(*item));
}
} // namespace

void GsRegenThread::postProcess(GsRegenPacket& packet) {
    GsRegenThread* const thread = GsGlobals::get().regenThread;
    // Work goes to the task group only if nobody waits for the packet and the thread really runs
    // on its own; otherwise it is done before this returns.
    const bool isAhead = !packet.isSynchronous() && thread->hasOwnThread();
    // The closure holds the packet, which keeps the stream alive until the task has run.
    const auto work = [isAhead, hold = GsPtr<GsRegenPacket>(&packet)] {
        expandProxies(*hold);
        if (isAhead)
            makeMeshesAhead(*hold);
        GsGlobals::get().mainThread.load()->finishRegen(*hold, true);
    };
    if (isAhead)
        thread->m_expansions->tasks.run(work);
    else
        work();
}

void GsRegenThread::finishExpansions() {
    // The wait runs on the regen thread, which is also where postProcess starts the tasks.
    send(
        "GsRegenThread::finishExpansions", [this] { m_expansions->tasks.wait(); }, GsThreadRequestQueue::kLanes - 1);
}

void GsRegenThread::expandProxies(GsRegenPacket& packet) {
    if (!packet.hasOption(GsRegenPacket::kHasProxies))
        return;
    for (GsRegenStream::Drawables& list : packet.stream().lists) {
        // A new list is built because one proxy may expand to several drawables. The order is
        // kept, and null items are carried over as they are.
        GsDrawableList expanded;
        for (const GsPtr<GsDrawable>& item : list.items)
            if (item && item->isKindOf(GsDrawableType::RegenProxy))
                static_cast<GsRegenProxy*>(item.get())->expand(expanded);
            else
                expanded.push_back(item);
        list.items = std::move(expanded);
        list.hasProxies = false;
    }
}

bool pruneFinishedRegenPackets(std::vector<GsPtr<GsRegenPacket>>& packets, GsPtr<GsRegenPacket>& finished) {
    // Abandoned packets go first. If several are finished, the others stay in the list for later
    // calls; if none is, the output pointer is left untouched.
    std::erase_if(packets, [](const auto& packet) { return packet->state() == GsRegenPacket::kAbandoned; });
    const auto found =
        std::ranges::find(packets, GsRegenPacket::kFinished, [](const auto& packet) { return packet->state(); });
    if (found == packets.end())
        return false;
    finished = std::move(*found);
    packets.erase(found);
    return true;
}
