// What the draw thread is asked for by ray-traced rendering. Requests of a device that doesn't own the ray tracer have
// no effect.

#include "common/GsDoor.h"
#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawView.h"
#include "frame/GsImageBuffers.h"
#include "frame/panes/GsLumexPane.h"
#include "frame/panes/GsPaneSet.h"
#include "frame/raytracing/GsLumexDevice.h"
#include "frame/raytracing/GsProgressiveRender.h"
#include "host/ZxGsRenderProgressMonitor.h"
#include "imaging/Image.h"
#include "raytracer/LumexObjectManager.h"
#include "raytracer/LumexToolkit.h"
#include "raytracer/RenderDevice.h"
#include "worlds/GsWorldTypes.h"

#include <thread>

using VYR::Lumex::LumexToolkit;
using VYR::Lumex::RenderDevice;

namespace {
bool owns(const GsDrawDevice* device) { return device && GsLumexDevice::state().owner == device; }
// A null view, or a view without a device, owns nothing, so requests can test both at once.
bool owns(const GsDrawView* view) { return view && owns(view->device()); }

// Skips views without panes and those whose ray tracing is off; a pause or resume doesn't reach
// their panes.
template <typename Function>
void forEachPane(const GsDrawDevice& device, Function function) {
    for (GsDrawView* view : device.views())
        if (view->panes() && view->panes()->isRayTraceEnabled())
            function(*view->panes()->rayTracePane());
}
} // namespace

bool GsDrawThread::lockRenderingEngine(GsDrawDevice* device) {
    // The caller needs the answer of the lock, so this is sent and not posted as the release is.
    return send("lockRenderingEngine", [=] { return GsLumexDevice::lock(device); });
}
void GsDrawThread::releaseRenderingEngine(GsDrawDevice* device) {
    post("releaseRenderingEngine", [=] { GsLumexDevice::release(device); });
}

void GsDrawThread::setRenderSettings(GsDrawView* view, const RenderSettingData& settings) {
    // The settings are captured by reference, so this request must not outlive the call. Posted
    // requests copy theirs instead.
    send("setRenderSettings", [&] {
        if (owns(view))
            view->progressiveRender().settings = settings;
    });
}

void GsDrawThread::setInteractiveRenderSettings(GsDrawView* view, const RenderSettingData& settings) {
    post("setInteractiveRenderSettings", [=] {
        if (!owns(view) || !view->panes())
            return;
        // Kept here as well as in the pane, because setLightWeightRenderSettings starts from
        // these.
        view->progressiveRender().settings = settings;
        view->panes()->rayTracePane()->setRenderSettings(settings);
    });
}

void GsDrawThread::setLightWeightRenderSettings(GsDrawView* view, bool on) {
    post("setLightWeightRenderSettings", [=] {
        if (!view->panes())
            return;
        // Works on a copy. The stored settings keep their accuracy, so a later call with on =
        // false gives the pane the full quality again.
        RenderSettingData settings = view->progressiveRender().settings;
        if (on)
            settings.quality.lightAndMaterialAccuracy = 0;
        view->panes()->rayTracePane()->setRenderSettings(settings);
    });
}

void GsDrawThread::setDesiredFrameRate(GsDrawDevice* device, float rate) {
    post("setDesiredFrameRate", [=] {
        if (!owns(device))
            return;
        // Unlike forEachPane, this also reaches panes whose ray tracing is off.
        for (GsDrawView* view : device->views())
            if (view->panes())
                view->panes()->rayTracePane()->setFrameRate(rate);
    });
}

void GsDrawThread::customizedLumexDeviceSetup(bool& failed) {
    send("customizedLumexDeviceSetup", [&] {
        VYR::Lumex::LumexMemoryInterface::SetLumexOutOfMemoryCallback(&GsLumexDevice::outOfMemory);
        // Without a device the && yields false, so a missing ray tracer doesn't count as failed.
        failed = LumexToolkit::Device() && LumexToolkit::Device()->Status() == 3;
    });
}

void GsDrawThread::beginInteractiveRender(GsDrawView* view) {
    post("beginInteractiveRender", [=] {
        if (!owns(view))
            return;
        // updateLumexWorld goes by this flag: without it, changes to the world are not
        // synchronized for this view.
        view->setInteractiveRender(true);
        if (view->panes())
            view->panes()->rayTracePane()->restart();
        if (RenderDevice* tracer = LumexToolkit::Device())
            tracer->SetProgressiveFrameReadyCallback(
                [](void* device) {
                    // The callback captures nothing and gets only the device as a bare pointer, so
                    // it looks up the draw thread each time and does nothing when there is none.
                    // It merely posts the redraw.
                    GsDrawThread* thread = GsGlobals::get().drawThread;
                    if (thread)
                        thread->redrawFromLumexCallBack(static_cast<GsDrawDevice*>(device));
                },
                view->device());
    });
}

void GsDrawThread::endInteractiveRender(GsDrawView* view) {
    post("endInteractiveRender", [=] { view->setInteractiveRender(false); });
}

void GsDrawThread::pauseInteractiveRender(GsDrawDevice* device) {
    post("pauseInteractiveRender", [=] {
        if (!owns(device))
            return;
        if (RenderDevice* tracer = LumexToolkit::Device())
            tracer->Pause();
        // Only a running render becomes paused. If it was in another state, that state stays, and
        // a later resume won't wrongly set it to rendering.
        if (GsLumexDevice::state().status == GsLumexDevice::kRendering)
            GsLumexDevice::setStatus(GsLumexDevice::kPaused, GsLumexDevice::kWaits);
        forEachPane(*device, [](GsLumexPane& pane) { pane.pause(); });
    });
}

void GsDrawThread::resumeInteractiveRender(GsDrawDevice* device) {
    post("resumeInteractiveRender", [=] {
        if (!owns(device))
            return;
        if (RenderDevice* tracer = LumexToolkit::Device())
            tracer->Resume();
        // The counterpart of the pause: a state other than paused is left alone.
        if (GsLumexDevice::state().status == GsLumexDevice::kPaused)
            GsLumexDevice::setStatus(GsLumexDevice::kRendering, GsLumexDevice::kRuns);
        forEachPane(*device, [](GsLumexPane& pane) { pane.resume(); });
        // Comes last, when tracer, status and panes are all running again.
        GsLumexDevice::redraw(device);
    });
}

void GsDrawThread::redrawFromLumexCallBack(GsDrawDevice* device) {
    post("redrawFromLumexCallBack", [=] { GsLumexDevice::redraw(device); });
}

void GsDrawThread::checkRenderingProgress(GsDrawDevice* device) {
    post("checkRenderingProgress", [=] { GsLumexDevice::postRenderingProgress(device); });
}

void GsDrawThread::updateLumexWorld(GsDrawView* view) {
    post("updateLumexWorld", [=] {
        // Outside interactive rendering the world isn't brought up to date by this request.
        if (view->isInteractiveRender())
            view->objectManager(GsWorldType::Main)->syncChanges();
    });
}

// Pictures

void GsDrawThread::renderSingleShot(GsDrawView* view, const std::array<int32_t, 4>& region, GsTsLumexQueue& queue,
                                    std::function<bool(const LumexRenderedResult&)> follow) {
    // Made on the calling thread, so abandonments() is read when the picture is asked for and not
    // when the request gets its turn.
    const GsProgressiveRender::Picture picture{region, view->abandonments(), false, std::move(follow)};
    send("renderSingleShot", [&] { view->progressiveRender().run(*view, picture, queue); });
}

bool GsDrawThread::tellStep(ZxGsRenderProgressMonitor& monitor, const LumexRenderedResult& step) {
    // One that throws wants no more.
    return GsDoor::callHost(
        [&] {
            // The result true means stop. The wish to go on is asked first but combined last, so
            // that progress is reported even for a step after which the host wants to end. A step
            // with progress 0.25 is reported as 25.
            const bool goesOn = monitor.shouldContinue();
            return monitor.progress(step.phase, step.progress * 100, step.level, step.pass, float(step.elapsed),
                                    step.levelPercent) ||
                   !goesOn;
        },
        true);
}

bool GsDrawThread::wantsUpsideDown(const ZxGsRenderProgressMonitor& monitor) {
    // If the host throws, the picture is copied without turning it over.
    return GsDoor::callHost([&] { return monitor.pixelOrientation() != GS::kAsIs; }, false);
}

namespace {
void tellStatus(ZxGsRenderProgressMonitor& monitor, int32_t status) {
    GsDoor::callHost([&] { monitor.status(status); });
}

/// What becomes of the steps of a picture: a thread of its own, so that the render never waits for the host.
void renderToImageConsumer(GsTsLumexQueue& queue, Imvo::Image& image, ZxGsRenderProgressMonitor& monitor) {
    tellStatus(monitor, ZxGsRenderProgressMonitor::kStarted);
    // A null result means that no further step comes; the loop then ends in the report after it.
    while (const std::shared_ptr<LumexRenderedResult> result = queue.waitAndPop()) {
        if (GsDrawThread::tellStep(monitor, *result))
            queue.requestStop();
        // Read once after the host was told, so it includes a stop the host has just asked for.
        // The rest of this step goes by this one answer, even if another stop is requested
        // meanwhile.
        const bool stop = queue.isStopRequested();
        // A failed step ends the consumer without pixels or statistics, even when a stop was
        // requested too.
        if (result->failed) {
            tellStatus(monitor,
                       result->outOfMemory ? ZxGsRenderProgressMonitor::kNoMemory : ZxGsRenderProgressMonitor::kFailed);
            return;
        }
        // The pixels are copied into the image before the block goes back to the queue; the host
        // is shown the image's own memory, not the block's. It is told of the whole image each
        // time.
        if (result->block) {
            copyPixelsToImage(image, result->block->pixels.data(), result->width, result->height,
                              GsDrawThread::wantsUpsideDown(monitor));
            if (image.pixelData())
                GsDoor::callHost([&] { monitor.pixelsReady(0, 0, image.width(), image.height(), image.pixelData()); });
            queue.releaseBlock(result->block);
        }
        if (stop) {
            // The host hears of the stop only after this wait is over.
            queue.waitFinished();
            tellStatus(monitor, ZxGsRenderProgressMonitor::kStopped);
        }
        // A stopped picture gets its statistics too, after its status.
        if (stop || result->isFinal) {
            GsDoor::callHost([&] {
                monitor.statistics({float(result->elapsed), 0, 0, result->statistics[0], result->statistics[1]});
            });
            return;
        }
    }
    tellStatus(monitor, ZxGsRenderProgressMonitor::kStopped); // before its first step
}
} // namespace

void GsDrawThread::renderToImage(GsDrawView* view, const std::array<int32_t, 4>& region, Imvo::Image& image,
                                 ZxGsRenderProgressMonitor& monitor) {
    const GsProgressiveRender::Picture picture{region, view->abandonments(), true};
    // Image and monitor are captured by reference although the request is posted. Both, and the
    // view, must therefore live until kFinished has been reported, which is their last use here.
    post("renderToImage", [=, &image, &monitor] {
        GsTsLumexQueue queue;
        std::thread consumer(renderToImageConsumer, std::ref(queue), std::ref(image), std::ref(monitor));
        view->progressiveRender().run(*view, picture, queue);
        // The queue is a local that the consumer works on, so the thread has to end before this
        // scope does.
        consumer.join();
        GsLumexDevice::release(view->device());
        // Follows whatever the consumer reported: a picture that runs out of memory yields
        // kStarted, kNoMemory, kFinished. The device is released before, so the host isn't told
        // while this request still holds it.
        tellStatus(monitor, ZxGsRenderProgressMonitor::kFinished);
    });
}

void GsDrawThread::captureLumexPane(GsDrawView* view, Imvo::Image& image, const std::array<int32_t, 4>& region,
                                    bool upsideDown) {
    send("captureLumexPane", [&] {
        VYR::Devices::ATarget* picture =
            owns(view) && view->panes() ? view->panes()->rayTracePane()->picture() : nullptr;
        // The region runs from its first two numbers to its last two. Equal ones pass, reversed
        // ones leave the image untouched, as does a missing picture.
        if (!picture || region[0] > region[2] || region[1] > region[3])
            return;
        view->copyPicture(*picture, image, region, upsideDown);
    });
}
