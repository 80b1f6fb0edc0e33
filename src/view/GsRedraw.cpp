// What the main thread does around the draw thread's frames: it asks for redraws, and lets go of all that hangs on the
// virtual device when that one is replaced.

#include "common/GsDoor.h"
#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawView.h"
#include "frame/GsVirtualDevice.h"
#include "host/Spanlet.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Sys.h"
#include "render/text/TextGlobalSetting.h"
#include "scene/GsInstance.h"
#include "view/GsDevice.h"
#include "view/GsView.h"
#include "view/switchVirtualDevice.h"
#include "windows/PlainText.h"

#include <algorithm>

using VYR::Devices::Sys;
using VYR::Objects::Intern;

namespace {
/// A redraw that a later one for the same device makes superfluous while it waits.
class AsyncRedraw final : public GsThreadAsynchronousRequest {
public:
    explicit AsyncRedraw(GsDrawDevice* device) : device(device) {}
    const void* typeId() const override { return GsName::RedrawRequest; }
    const char* name() const override { return "AsyncRedraw"; }
    // A cancelled request does nothing when its turn comes, so whoever cancels it needn't take it
    // out of the queue.
    void process() override {
        if (cancelled)
            return;
        // Cleared before the frame is drawn, so that a redraw asked for during the frame counts as
        // a new one and isn't taken for this request.
        device->redrawPending = 0;
        GsGlobals::get().drawThread.load()->drawFrame(*device);
    }

    GsDrawDevice* const device;
    std::atomic<bool> cancelled{false};
};
} // namespace

// At most one redraw request per device stays in force: a newer call cancels the waiting one, then
// posts its own or draws synchronously.
void GsDrawThread::redraw(GsDrawDevice* device, bool asynchronous) {
    // Flushing instances or drawing may lead back here. Such a nested call is dropped, not put
    // off.
    if (m_redrawing || m_flushing)
        return;
    m_redrawing = true;
    constexpr int32_t kHopeless = 12;
    // After 12 failed frames hardware acceleration is switched off in the configuration, and the
    // count starts again from 0.
    if (GsGlobals::get().failedFrames >= kHopeless) {
        Spanlet::global()->config()->hardwareAcceleration = false;
        GsGlobals::get().failedFrames = 0;
    }
    ::flushPendingInstances();
    // The exchange stores 1 for an asynchronous call and 0 for a synchronous one. Of two
    // asynchronous calls in a row, the first finds 0 and skips the search; the second finds 1,
    // cancels the first one's request and posts its own.
    if (device->redrawPending.exchange(asynchronous) != 0)
        queue().forEach(GsName::RedrawRequest, [&](GsThreadRequest& request) {
            auto& waiting = static_cast<AsyncRedraw&>(request);
            // False only for a request of this device that had been cancelled before; requests of
            // other devices are left as they are.
            return waiting.device != device || !waiting.cancelled.exchange(true);
        });
    if (asynchronous)
        postRequest(GsThreadRequestQueue::kNormalPriority, GsThreadRequestQueue::kBack, new AsyncRedraw(device));
    else
        send("SyncRedraw", [&] { drawFrame(*device); });
    m_redrawing = false;
}

// Puts back the former flag instead of false, so that a nested flush doesn't let redraws in before
// the outer one has ended.
void GsDrawThread::flushPendingInstances() {
    const bool flushing = std::exchange(m_flushing, true);
    ::flushPendingInstances();
    m_flushing = flushing;
}

// With null `parameters` the views' device resources are released and the devices told, but the
// virtual device stays. Otherwise it is also shut down and replaced, and the views that are still
// in a window are reset.
void GsDrawThread::resetVirtualDevice(const VYR::Devices::ACreationParameters* parameters, bool select) {
    Spanlet::global()->noteResetBegin();
    waitForQueueEmpty();
    flushPendingInstances();
    setImmediateInstanceRelease(true);
    std::vector<GsView*> views; // those that have been drawn; one that has left its window keeps its worlds
    // The projection keeps views whose draw view isn't null, which the loops below rely on when
    // they dereference it.
    std::ranges::copy_if(GsView::all(), std::back_inserter(views), &GsView::drawView);
    for (GsView* view : views) {
        view->invalidateAllModels();
        view->flushChangePackets();
    }
    // The function captures locals by reference, so it has to finish before send returns.
    // Resources are released first, while the old virtual device still exists.
    send("resetVirtualDevice", [&] {
        for (const GsView* view : views)
            view->drawView()->releaseDeviceResources();
        for (const GsDevice* device : GsGlobals::get().devices)
            if (device->drawDevice())
                device->drawDevice()->deviceChanged();
        if (!parameters)
            return;
        VYR::Text::TextGlobalSetting::ReleaseDevice();
        Sys::Reset();
        // The old device is shut down and taken off the list before the global pointer is cleared
        // and a new one is made.
        if (VYR::Devices::AVirtualDevice* old = GsGlobals::get().virtualDevice) {
            old->ShutDown();
            Sys::VirtualDevices().Remove(old);
        }
        storeVirtualDevice(nullptr);
        replaceDevice(*parameters, select);
        // Read again, since the replacement may have failed; the views are then left without a
        // reset.
        const VYR::Devices::AVirtualDevice* device = GsGlobals::get().virtualDevice;
        if (!device || !device->IsValid())
            return;
        for (GsView* view : views)
            if (view->gsDevice()) {
                view->drawView()->reset(true);
                view->setInvalid(true);
            }
    });
    setImmediateInstanceRelease(false);
    Spanlet::global()->noteResetEnd();
}

// Returns "Unchanged" if nothing was done, an empty string if the switch was refused or gave
// another device type, and otherwise the new device's display name. Case doesn't matter in the
// keyword.
std::wstring switchVirtualDevice(const std::wstring& keyword) {
    static const std::wstring kUnchanged = L"Unchanged";
    GsGlobals& globals = GsGlobals::get();
    VYR::Devices::AVirtualDevice* device = globals.virtualDevice;
    GsDrawThread* thread = globals.drawThread;
    if (!device || !thread)
        return kUnchanged;
    if (GsDoor::isInCallback())
        return {}; // what is under way stands on the present one
    const std::wstring key = windows::upperCase(keyword), current = virtualDeviceDisplayName(*device, 1);
    if (key == windows::upperCase(current) || (key == L"SW" && current == L"swDx11"))
        return kUnchanged;
    // Stays null for "HW", which leaves the class open and passes `select` as true instead.
    const VYR::Objects::UString* className = nullptr;
    if (key == L"SW" || key == L"DX11")
        className = Intern(L"VirtualDeviceDx11");
    else if (key == L"DX10")
        className = Intern(L"VirtualDeviceDx10");
    else if (key == L"GL")
        className = Intern(L"VirtualDeviceGL");
    else if (key != L"HW")
        return kUnchanged;
    VYR::Devices::ACreationParameters parameters(device->CreationParameters().Window, className);
    // "SW" and "DX11" name the same class and differ only here, 3 against 1. The check after the
    // reset compares this value with what the new device reports.
    parameters.DeviceType = key == L"SW" ? 3 : 1;
    thread->resetVirtualDevice(&parameters, key == L"HW");
    device = globals.virtualDevice;
    if (!device || device->CreationParameters().DeviceType != parameters.DeviceType)
        return {};
    return virtualDeviceDisplayName(*device, 1);
}
