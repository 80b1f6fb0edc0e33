#include "model/regeneration/GsRegenThread.h"

#include "common/GsGlobals.h"
#include "model/regeneration/GsMainThread.h"
#include "model/regeneration/GsRegenPacket.h"
#include "model/regeneration/GsRegenProxy.h"

#include <algorithm>

GsRegenThread::GsRegenThread() : GsRequestBasedThread("GS Regen Thread", true) {}
GsRegenThread::~GsRegenThread() { stop(); }

namespace {
void forward(GsRegenPacket& packet) {
    packet.setState(GsRegenPacket::kRunning);
    GsGlobals::get().mainThread.load()->regenerate(packet);
}

void postProcess(GsRegenPacket& packet) {
    GsRegenThread::expandProxies(packet);
    GsGlobals::get().mainThread.load()->finishRegen(packet, true);
}

/// Runs the step with the packet's own priority: waited for when the packet is synchronous.
void pass(GsRegenThread& thread, const char* name, void (*step)(GsRegenPacket&), GsRegenPacket& packet) {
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

void GsRegenThread::expandProxies(GsRegenPacket& packet) {
    if (!packet.hasOption(GsRegenPacket::kHasProxies))
        return;
    for (GsRegenStream::Drawables& list : packet.stream().lists) {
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
    std::erase_if(packets, [](const auto& packet) { return packet->state() == GsRegenPacket::kAbandoned; });
    const auto found =
        std::ranges::find(packets, GsRegenPacket::kFinished, [](const auto& packet) { return packet->state(); });
    if (found == packets.end())
        return false;
    finished = std::move(*found);
    packets.erase(found);
    return true;
}
