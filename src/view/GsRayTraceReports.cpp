// What the ray tracer reports reaches the host's progress monitor here, on the main thread.

#include "common/GsDoor.h"
#include "common/GsGlobals.h"
#include "frame/raytracing/GsLumexDevice.h"
#include "host/ZxGsRenderProgressMonitor.h"
#include "model/regeneration/GsMainThread.h"
#include "view/GsDevice.h"
#include "view/GsView.h"

#include <algorithm>

namespace {
/// The host's device, unless it is gone.
GsDevice* deviceOf(const GsDrawDevice* drawDevice) {
    // The draw device is compared by address and not dereferenced, so the search also works for
    // one whose host device has gone.
    for (GsDevice* device : GsGlobals::get().devices)
        if (device->drawDevice() == drawDevice)
            return device;
    return nullptr;
}

// The static object below installs itself as the listener when constructed and clears the pointer
// when destroyed. What its methods hand to the main thread captures its values by copy.
class Reports final : public GsRayTraceListener {
public:
    Reports() { GsLumexDevice::listener = this; }
    ~Reports() override { GsLumexDevice::listener = nullptr; }

    void progress(GsDrawDevice* device, int32_t elapsed, float done, int32_t level, float levelDone) override {
        tell("ray-trace progress", device,
             [=](ZxGsRenderProgressMonitor& monitor) { monitor.progress(3, done, elapsed, level, levelDone, 0); });
    }
    void status(GsDrawDevice* device, int32_t status) override {
        tell("ray-trace status", device, [=](ZxGsRenderProgressMonitor& monitor) { monitor.status(status); });
    }
    // This needs no monitor: the device is updated synchronously, unless one of its views is
    // drawing, in which case nothing happens.
    void pictureReady(GsDrawDevice* drawDevice) override {
        if (GsMainThread* thread = GsGlobals::get().mainThread)
            thread->post("ray-traced picture", [=] {
                GsDevice* device = deviceOf(drawDevice);
                if (device && std::ranges::none_of(device->views(), [](GsView* view) { return view->isDrawing(); }))
                    device->update(nullptr, false);
            });
    }
    void outOfMemory(GsDrawDevice* drawDevice, int32_t status) override {
        GsMainThread* thread = GsGlobals::get().mainThread;
        // Statuses 1 and 2 go on to the monitor as 5 and 6; others are ignored. This report uses
        // send where the rest use post.
        if (thread && (status == 1 || status == 2))
            thread->send("ray tracer without memory", [=] {
                const GsDevice* device = deviceOf(drawDevice);
                if (ZxGsRenderProgressMonitor* monitor = device ? device->progressMonitor() : nullptr)
                    GsDoor::callHost([=] { monitor->status(status + 4); });
            });
    }

private:
    // Device and monitor are looked up when the posted function runs, so the monitor set at that
    // moment hears the report. `function` is kept in a const closure and must be callable as
    // const.
    template <typename Function>
    static void tell(const char* name, GsDrawDevice* drawDevice, Function function) {
        if (GsMainThread* thread = GsGlobals::get().mainThread)
            thread->post(name, [=] {
                const GsDevice* device = deviceOf(drawDevice);
                if (ZxGsRenderProgressMonitor* monitor = device ? device->progressMonitor() : nullptr)
                    GsDoor::callHost([&] { function(*monitor); });
            });
    }
} reports;
} // namespace
