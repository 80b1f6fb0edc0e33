/*
 * Does the main thread's share of regenerations as queued requests. regenerate queues drawEntity,
 * which draws the entity into its packet and then finishes it, expands its proxies here, or passes
 * it to the regen thread. finishRegen queues the end of such a packet, where the state is set and
 * the views of the drawing are told. Synchronous packets skip that news because their node takes
 * the results itself.
 */
#include "model/regeneration/GsMainThread.h"

#include "common/GsDoor.h"
#include "common/GsGlobals.h"
#include "host/Spanlet.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbObject.h"
#include "model/GsModel.h"
#include "model/GsModelObserver.h"
#include "model/regeneration/GsLODInstanceProducer.h"
#include "model/regeneration/GsRegenPacket.h"
#include "model/regeneration/GsRegenThread.h"
#include "model/regeneration/drawForPacket.h"
#include "scene/GsInstance.h"
#include "scene/GsNode.h"
#include "scene/GsViewState.h"
#include "windows/SystemServices.h"

#include <algorithm>

GsMainThread::GsMainThread() : GsRequestBasedThread("Main Thread", false) {
    // The global is read at each call, so a request that comes when there is no main thread is
    // dropped.
    GsLODRequestPacket::toMainThread = [](const GsPtr<GsLODRequestPacket>& packet) {
        if (GsMainThread* thread = GsGlobals::get().mainThread)
            thread->requestLOD(packet);
    };
}

void GsMainThread::runRequests(uint32_t milliseconds) {
    const GsGlobals& globals = GsGlobals::get();
    if (!globals.onMainThread())
        return;
    const GsDoor door;
    const int64_t start = windows::milliseconds();
    // One request is served before the clock is read, so a limit of 0 still runs one. A long
    // request isn't cut short and may exceed the limit.
    while (globals.mainThread && globals.mainThread.load()->serveOne() &&
           windows::milliseconds() - start < int64_t(milliseconds)) {
    }
}

namespace {
void repaint(const GsRegenPacket& packet) {
    const bool asked = packet.hasOption(GsRegenPacket::kRepaint);
    if (packet.view())
        packet.view()->jobFinished(asked);
}

void finish(GsRegenPacket& packet, bool finished) {
    packet.setState(finished ? GsRegenPacket::kFinished : GsRegenPacket::kAbandoned);
    if (packet.isSynchronous())
        return; // its node takes the results at once
    // All models of the drawing share its nodes. When the packet's own model is gone, the others have to ask again.
    if (packet.node() && (finished || !packet.model()))
        for (GsModel* model : GsGlobals::get().models)
            if (model->database() == packet.database())
                for (const auto& entry : model->viewEntries())
                    entry->view->noteRegenerated(*packet.node(), *model);
    repaint(packet);
}
} // namespace

void GsMainThread::regenerate(GsRegenPacket& packet) {
    // The posted request takes a reference of its own, since this method may return before it
    // runs. The sent one uses the caller's packet directly.
    const GsPtr<GsRegenPacket> hold(&packet);
    if (packet.isSynchronous())
        send(
            "GsMainThread::regenerate", [&] { drawEntity(packet); }, packet.priority(), packet.orderKey());
    else
        post(
            "GsMainThread::regenerate", [this, hold] { drawEntity(*hold); }, packet.priority(), packet.orderKey(),
            Spanlet::global()->config()->queueRegeneration);
}

void GsMainThread::drawEntity(GsRegenPacket& packet) {
    using Packet = GsRegenPacket;
    // The node may have been erased, or the model may have gone, while the request was in the
    // queue.
    if (!packet.node() || packet.node()->hasFlag(GsNodeFlag::kErased) || !packet.model()) {
        finish(packet, false);
        return;
    }
    packet.setState(Packet::kRunning);
    // Changes that the entity reports until it is closed again are what is being drawn.
    const GsPtr<GsNode> node(packet.node());
    node->setFlag(GsNodeFlag::kRegenerating);
    ZxGiDrawable* drawable = packet.drawable();
    ZxDbObject* opened = nullptr;
    if (packet.hasOption(Packet::kById)) {
        zxdbOpenObject(opened, packet.entityId(), ZxDbOpenMode::kForNotify); // what is erased shows nothing
        drawable = opened;
    }
    // Without all its drawing the packet must not pass for the entity's new content: the node asks again at the next
    // draw.
    const uint64_t breaks = GsGlobals::get().breaks();
    bool draws = drawable && !GsGlobals::get().pollUserBreak(packet.view()->isDrawing());
    if (draws) {
        // Counted rather than flagged because a drawing entity can cause another to be drawn.
        // finishRegenerations refuses to wait while this is above 0.
        ++m_drawing;
        (Spanlet::global()->config()->gsPath ? drawThroughContext : drawThroughAdapters)(packet, *drawable);
        --m_drawing;
        const bool proxies =
            std::ranges::any_of(packet.stream().lists, [](const auto& list) { return list.hasProxies; });
        packet.setOption(Packet::kHasProxies, proxies);
        packet.setOption(Packet::kPostProcess, proxies || packet.hasOption(Packet::kCaptureWantsPostProcess));
    }
    // What was drawn up to the break is given up: the packet ends as abandoned although its stream
    // may hold something.
    if (GsGlobals::get().breaks() != breaks) {
        draws = false;
        if (packet.model())
            packet.model()->refreshViews(true);
    }
    if (opened)
        GsDoor::callHost([=] { opened->close(); });
    node->setFlag(GsNodeFlag::kRegenerating, false);
    GsRegenThread* regenThread = GsGlobals::get().regenThread;
    // Four ends: a packet that wasn't fully drawn is abandoned, one without post-processing is
    // finished at once, and the others have their proxies expanded on the regen thread if there is
    // one and the configuration wants it, or else right here.
    if (!draws) {
        finish(packet, false);
    } else if (!packet.hasOption(Packet::kPostProcess)) {
        finish(packet, true);
    } else if (regenThread && Spanlet::global()->config()->postProcessOnRegenThread) {
        regenThread->postProcessRegen(packet);
    } else {
        GsRegenThread::expandProxies(packet);
        finishRegen(packet, true);
    }
}

void GsMainThread::finishRegen(GsRegenPacket& packet, bool finished) {
    const GsPtr<GsRegenPacket> hold(&packet);
    if (packet.isSynchronous())
        send(
            "GsMainThread::finishRegen", [&] { finish(packet, finished); }, packet.priority(), packet.orderKey());
    else
        post(
            "GsMainThread::finishRegen", [hold, finished] { finish(*hold, finished); }, packet.priority(),
            packet.orderKey());
}

bool GsMainThread::finishRegenerations(const std::function<bool()>& isWaiting) {
    // An entity that is being drawn would wait for its own packet, which can't finish before the
    // drawing returns.
    if (m_drawing > 0)
        return false;
    // The condition is asked again after the queue is empty, because the requests just served may
    // have finished what was waited for.
    while (isWaiting()) {
        while (serveOne()) {
        }
        // What isn't done yet is with the regen thread: this comes back after it, and serves the queue meanwhile.
        if (GsRegenThread* regenThread = GsGlobals::get().regenThread; isWaiting() && regenThread)
            regenThread->finishExpansions();
    }
    return true;
}

void GsMainThread::requestLOD(const GsPtr<GsLODRequestPacket>& packet) {
    // The instance is looked up when the request runs, not when it is posted. If it has gone by
    // then, or another kind of producer has it, the request is dropped.
    post("requestLOD", [=] {
        const GsInstance* instance = GsInstance::instanceOfRenderNode(packet->node.Get());
        GsInstanceProducer* producer = instance ? instance->producer : nullptr;
        if (producer && producer->isKindOf(GsDrawableType::LODInstanceProducer))
            static_cast<GsLODInstanceProducer*>(producer)->addRequest(packet);
    });
}
