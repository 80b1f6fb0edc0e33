// What the main thread tells the host about devices, when the draw thread asks for it.

#include "common/GsGlobals.h"
#include "host/ZxGsRenderProgressMonitor.h"
#include "model/regeneration/GsMainThread.h"
#include "view/GsDevice.h"
#include "view/GsView.h"

#include <algorithm>

namespace {
/// The device, unless it has been deleted meanwhile.
GsDevice* listed(GsDevice* device) {
    // Only the address is compared here, so the pointer of a device that has been deleted can
    // still be looked up.
    const std::vector<GsDevice*>& devices = GsGlobals::get().devices;
    return std::ranges::find(devices, device) == devices.end() ? nullptr : device;
}

ZxGsRenderProgressMonitor* monitorOf(GsDevice* device) { return listed(device) ? device->progressMonitor() : nullptr; }
} // namespace

// The lookup stands inside the posted function, because the device may be deleted or its monitor
// withdrawn before that runs. Without a monitor the report is dropped.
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
        // The synchronous update must not start while one of the views is drawing; a call that
        // meets this is dropped, not repeated. A device without views passes the test.
        if (listed(device) && std::ranges::none_of(device->views(), [](GsView* view) { return view->isDrawing(); }))
            device->update(nullptr, false);
    });
}
