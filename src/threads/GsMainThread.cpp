/*
 * Brings work that must happen on the main thread there, whichever thread asks for it. A
 * regeneration packet goes from regenerate to drawEntity, which draws the entity into it; then it
 * is finished directly, or after its proxies are expanded, here or by the regeneration thread.
 * Finishing sets the packet's state and asks for a repaint where the packet wants one. Progress
 * and status reports from other threads are posted the same way and look up their device only when
 * they run.
 */
#include "threads/GsMainThread.h"

#include "capture/GsDrawContext.h"
#include "host/Spanlet.h"
#include "host/ZxDbFunctions.h"
#include "host/ZxDbObject.h"
#include "host/ZxGsRenderProgressMonitor.h"
#include "kernel/GsDevice.h"
#include "kernel/GsGlobals.h"
#include "model/GsModel.h"
#include "model/GsNode.h"
#include "model/GsRegenPacket.h"
#include "threads/GsRegenThread.h"
#include "view/GsView.h"
#include "windows/SystemServices.h"
#include "windows/Window.h"

#include <algorithm>

// Without a thread of its own, the object binds to the thread that constructs it, so it must be
// created on the main thread.
GsMainThread::GsMainThread() : GsRequestBasedThread("Main Thread", false) {}

void GsMainThread::runRequests(uint32_t milliseconds) {
    const GsGlobals& globals = GsGlobals::get();
    if (!globals.onMainThread())
        return;
    const int64_t start = windows::milliseconds();
    // The time is checked after a request has run, so even a limit of 0 serves one, and a long
    // request can overrun the limit.
    while (globals.mainThread && globals.mainThread.load()->serveOne() &&
           windows::milliseconds() - start < int64_t(milliseconds)) {
    }
}

namespace {
/// The device, unless it has been deleted meanwhile.
GsDevice* listed(GsDevice* device) {
    // Only the pointer values are compared, so a device that is already deleted can be looked up
    // without being touched.
    const std::vector<GsDevice*>& devices = GsGlobals::get().devices;
    return std::ranges::find(devices, device) == devices.end() ? nullptr : device;
}

ZxGsRenderProgressMonitor* monitorOf(GsDevice* device) { return listed(device) ? device->progressMonitor() : nullptr; }

void repaint(const GsRegenPacket& packet) {
    if (packet.isSynchronous() || !packet.hasOption(GsRegenPacket::kRepaint) || !packet.view())
        return;
    // An abandoned packet skips the refresh but still invalidates the window below, which leads to
    // another draw.
    if (packet.model() && packet.state() == GsRegenPacket::kFinished)
        packet.model()->refreshViews(true);
    const GsView* view = packet.view()->ownerView() ? packet.view()->ownerView() : packet.view();
    if (GsDevice* device = view->gsDevice(); device && device->window())
        device->window()->invalidate();
}

void finish(GsRegenPacket& packet, bool finished) {
    packet.setState(finished ? GsRegenPacket::kFinished : GsRegenPacket::kAbandoned);
    repaint(packet);
}
} // namespace

void GsMainThread::regenerate(GsRegenPacket& packet) {
    // The posted request copies this reference and so keeps the packet alive until it is drawn.
    // The synchronous one can capture by reference, because send returns only afterwards.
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
    // The node may have been erased while the packet waited in the queue, so this is checked when
    // the request runs.
    if (!packet.node() || packet.node()->hasFlag(GsNodeFlag::kErased)) {
        finish(packet, false);
        return;
    }
    packet.setState(Packet::kRunning);
    // Changes that the entity reports until it is closed again are what is being drawn.
    const GsPtr<GsNode> node(packet.node());
    node->setFlag(GsNodeFlag::kRegenerating);
    ZxGiDrawable* drawable = packet.drawable();
    ZxDbObject* opened = nullptr;
    // A packet that names its entity by id has it opened here for the length of the drawing. If
    // nothing is opened, drawable is null and the packet ends up abandoned.
    if (packet.hasOption(Packet::kById)) {
        zxdbOpenObject(opened, packet.entityId(), ZxDbOpenMode::kForNotify, true);
        drawable = opened;
    }
    // Without its drawing the packet must not pass for the entity's new content: the node asks again at the next draw.
    const bool draws = drawable && !GsGlobals::get().pollUserBreak(packet.view());
    if (draws) {
        drawDrawableGsPath(packet, *drawable);
        const bool proxies =
            std::ranges::any_of(packet.stream().lists, [](const auto& list) { return list.hasProxies; });
        packet.setOption(Packet::kHasProxies, proxies);
        packet.setOption(Packet::kPostProcess, proxies || packet.hasOption(Packet::kCaptureWantsPostProcess));
    }
    if (opened)
        opened->close();
    node->setFlag(GsNodeFlag::kRegenerating, false);
    GsRegenThread* regenThread = GsGlobals::get().regenThread;
    if (!draws) {
        finish(packet, false);
    } else if (!packet.hasOption(Packet::kPostProcess)) {
        finish(packet, true);
    } else if (regenThread && Spanlet::global()->config()->postProcessOnRegenThread) {
        // This branch does not finish the packet itself; finishRegen does that once the proxies
        // are dealt with.
        regenThread->postProcessRegen(packet);
    } else {
        GsRegenThread::expandProxies(packet);
        finishRegen(packet, true);
    }
}

// Callable from any thread: finish touches views and windows, so it is handed to the main thread
// with the packet's own priority and key.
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

void GsMainThread::updateFromDrawThread(GsDevice* device, int32_t elapsed, float done, int32_t level, float levelDone) {
    post("GsMainThread::updateFromDrawThread", [=] {
        if (ZxGsRenderProgressMonitor* monitor = monitorOf(device))
            monitor->progress(3, done, elapsed, level, levelDone, 0);
    });
}

void GsMainThread::updateRenderingStatus(GsDevice* device, int32_t status) {
    post("GsMainThread::updateRenderingStatus", [=] {
        if (ZxGsRenderProgressMonitor* monitor = monitorOf(device))
            monitor->status(status);
    });
}

void GsMainThread::asyncUpdateFromLumexCallback(GsDevice* device) {
    post("GsMainThread::asyncUpdateFromLumexCallback", [=] {
        // The lookup comes first, since views() needs a living device. If a view is being drawn,
        // the update is dropped, not postponed.
        if (listed(device) && std::ranges::none_of(device->views(), [](GsView* view) { return view->isDrawing(); }))
            device->update(nullptr, false);
    });
}

// No progressive render and no level of detail can ask yet.
void GsMainThread::LumexOOMCallback(int32_t) {}
void GsMainThread::requestLOD(const GsPtr<GsLODRequestPacket>&) {}
