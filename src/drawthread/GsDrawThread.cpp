/*
 * Carries calls from other threads over to the one thread that draws. A member packs its arguments
 * into a closure and either posts it, returning at once, or sends it and waits, so posted closures
 * hold copies while sent ones may refer to the caller's variables. Frames and picks run inside
 * undisturbed, which holds m_isBusy; work that turns up meanwhile goes to m_waiting and runs in
 * order after them. These flags and the queue need no lock because the draw thread alone touches
 * them. Draw devices and views travel as raw pointers, so deleteDevice and eraseDrawView delete
 * them on the draw thread too.
 */
#include "drawthread/GsDrawThread.h"

#include "common/GsClipSet.h"
#include "common/GsColorPalette.h"
#include "common/GsDoor.h"
#include "common/GsGlobals.h"
#include "frame/GsDrawDevice.h"
#include "frame/GsDrawView.h"
#include "frame/GsTsSelectionDeque.h"
#include "frame/GsVirtualDevice.h"
#include "frame/isPointVisible.h"
#include "frame/panes/GsPaneSet.h"
#include "frame/raytracing/GsLumexDevice.h"
#include "host/PAL.h"
#include "host/Spanlet.h"
#include "host/ZxGeMatrix3d.h"
#include "host/ZxGsDCRect.h"
#include "host/ZxGsModel.h"
#include "host/ZxWmfPainter.h"
#include "older/KV_Contour_Set.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"
#include "render/scene/GroupNode.h"
#include "render/text/TextGlobalSetting.h"
#include "worlds/GsChangePacketQueue.h"
#include "worlds/GsLODRenderNode.h"

#include <cwchar>
#include <tbb/global_control.h>
#include <tbb/info.h>

using VYR::Devices::Sys;
using VYR::Objects::Intern;

GsDrawThread::GsDrawThread() : GsRequestBasedThread("GS Draw Thread", true) {}

// Stops the worker while the members and overrides it uses still exist; in the base destructor
// they would already be gone.
GsDrawThread::~GsDrawThread() { stop(); }

void GsDrawThread::run() {
    // Read once a process.
    static const int limit = [] {
        // A missing variable gives 0, and so does text that doesn't start with a number, as wcstol
        // finds no digits. Both mean no limit.
        const auto& variables = Veltrane::Tessaro::PAL::Settings::envVars();
        return variables.exists(L"VYR_TBB_MAXTHREADS")
                   ? int(std::wcstol(variables.getString(L"VYR_TBB_MAXTHREADS").c_str(), nullptr, 10))
                   : 0;
    }();
    // The cap holds only as long as this object lives, so it is declared out here to last until
    // the request loop below returns.
    std::unique_ptr<tbb::global_control> control;
    // The variable can lower the number of threads but not raise it above the machine's: on 16
    // cores, 4 gives 4 and 64 gives 16. Zero or a negative value leaves the library's default.
    if (const int machine = tbb::info::default_concurrency(); limit > 0 && machine > 0)
        control = std::make_unique<tbb::global_control>(tbb::global_control::max_allowed_parallelism,
                                                        size_t(std::min(limit, machine)));
    GsRequestBasedThread::run();
}

void GsDrawThread::waitForQueueEmpty() {
    // The request does nothing itself. It waits in the last lane, and the caller is released when
    // its turn has come.
    send(
        "waitForQueueEmpty", [] {}, GsThreadRequestQueue::kLanes - 1);
}

// Either takes the virtual device that belongs to the window or makes a new one, with a second
// attempt when the first gives none or an invalid one. Draw thread only, as it swaps what frames
// draw with.
void GsDrawThread::replaceDevice(const VYR::Devices::ACreationParameters& parameters, bool select) {
    // A copy, because the second attempt changes the device type.
    VYR::Devices::ACreationParameters copy = parameters;
    if (select) {
        storeVirtualDevice(selectVirtualDevice(copy.Window));
        configureVirtualDevice();
        return;
    }
    auto device = createVirtualDevice(copy, copy.ClassName, true);
    const bool fallback = !device || !device->IsValid();
    if (fallback) {
        copy.DeviceType = 3;
        device = createVirtualDevice(copy, Intern(L"VirtualDeviceDx11"), false);
    }
    // The second attempt can fail as well. Then a null device is stored below, and the failure
    // count and the acceleration setting stay as they were.
    if (device) {
        virtualDeviceDisplayName(*device, 1);
        device->Caches()->AddDefaults();
        VYR::Text::TextGlobalSetting::InitializeDevice(device);
        // Reached only when the second attempt gave a device, so the configuration then says that
        // hardware acceleration is off.
        if (fallback)
            Spanlet::global()->config()->hardwareAcceleration = false;
        GsGlobals::get().failedFrames = 0;
    }
    storeVirtualDevice(device);
    configureVirtualDevice();
    // Comes after storing and configuring, so that whoever is notified finds the new device in
    // place.
    if (device && device->IsValid())
        Sys::Caches()->NotifyDeviceRestored();
}

void GsDrawThread::vyrDeviceShutdown() {
    send("vyrDeviceShutdown", [] { Sys::Shutdown(); });
}

// Frames

void GsDrawThread::drawFrame(GsDrawDevice& device, const GsDrawFrameParameters& parameters) {
    // A frame can't start inside another frame or a pick. The late one is drawn with default
    // parameters, since what these point to need not outlive the call.
    if (!m_isBusy)
        undisturbed([&] { device.redraw(parameters); });
    else // asked for by what a frame waits for
        afterwards([&device, this] { drawFrame(device); });
}

void GsDrawThread::drawFrame(GsDrawDevice& device) { drawFrame(device, {}); }

void GsDrawThread::showProgress(GsDrawDevice* device) {
    post("showProgress", [=, this] {
        // Asked when the request runs, not when it is posted, so a burst of posts draws only where
        // a picture is due by then.
        if (device->isProgressDue())
            drawFrame(*device);
    });
}

// Runs a frame or pick with m_isBusy set, then works off what was queued meanwhile. Say a frame
// queues another frame B and a deletion D: the loop takes B, which comes through here again, finds
// m_catchesUp set and returns, and the same loop goes on with D. So the catching up doesn't nest,
// and the order is kept.
template <class Work>
void GsDrawThread::undisturbed(Work&& work) {
    m_isBusy = true;
    work();
    m_isBusy = false;
    if (std::exchange(m_catchesUp, true))
        return; // this was one of those that waited
    while (!m_waiting.empty()) {
        // Taken out before it runs, as it may append further work; the loop picks that up too.
        const std::function<void()> next = std::move(m_waiting.front());
        m_waiting.pop_front();
        next();
    }
    m_catchesUp = false;
}

// Runs the work now if no frame or pick is under way, else after it. A caller must not count on
// the work being done on return.
void GsDrawThread::afterwards(std::function<void()> work) {
    if (!m_isBusy)
        work();
    else
        m_waiting.push_back(std::move(work));
}

// The closure's reference keeps the request alive until its turn comes.
void GsDrawThread::runPosted(GsPtr<GsThreadRequest> request) {
    if (!m_isBusy)
        GsRequestBasedThread::runPosted(std::move(request));
    else
        m_waiting.push_back([request] { request->callProcess(); });
}

void GsDrawThread::commitChangePacket(GsDrawView* view, const GsPtr<GsChangePacketQueue>& queue) {
    if (!queue)
        return;
    // The request shares the queue, so the caller may let go of it at once.
    post("RenderNodes", [=] {
        for (GsChangePacketEntry& entry : queue->entries()) {
            // The low five bits of the world type choose the object manager: 0x23 gives 3.
            entry.packet->apply(view->objectManager(entry.worldType & 0x1F), entry);
            // Lets go of each packet as soon as it is applied, instead of holding them all to the
            // end.
            entry.packet = nullptr;
        }
        queue->entries().clear();
        // Once for the whole batch, after its last packet.
        view->syncChanges(false);
    });
}

// Devices

void GsDrawThread::deleteDevice(GsDrawDevice* device) {
    if (device)
        send("deleteDevice", [=, this] {
            // A running frame may still use the device, so the deletion waits for its end. The ray
            // tracer has to forget the pointer before it becomes invalid.
            afterwards([=] {
                GsLumexDevice::forget(device);
                delete device;
            });
        });
}
void GsDrawThread::addView(GsDrawDevice* device, GsDrawView* view) {
    if (view)
        post("addView", [=] {
            // Reset first, so that the device never holds the view in its earlier state.
            view->reset(true);
            device->addView(view);
        });
}
void GsDrawThread::setDeviceSize(GsDrawDevice* device, int32_t width, int32_t height) {
    post("setDeviceSize", [=] { device->setSize(width, height); });
}
void GsDrawThread::setBackgroundColor(GsDrawDevice* device, float red, float green, float blue) {
    post("setBackgroundColor", [=] { device->setClearColor(red, green, blue); });
}
void GsDrawThread::setLogicalPalette(GsDrawDevice* device, const GsColorPalette& palette) {
    // The caller's palette may be gone when the request runs. Copies of the closure share this
    // one.
    const GsPtr<GsColorPalette> copy(new GsColorPalette(palette));
    post("setLogicalPalette", [=] { device->setLogicalPalette(*copy); });
}
void GsDrawThread::setFontKerningDisplay(GsDrawDevice*, bool on) {
    // The setting is global to the library's text, so the device plays no part and all devices are
    // affected.
    post("setFontKerningDisplay", [=] { VYR::Text::TextGlobalSetting::Misc[0] = on ? 1 : 0; });
}
void GsDrawThread::syncLineWeightSettings(GsDrawDevice* device, const std::array<float, 24>& weights, int32_t mode,
                                          bool display, int32_t currentIndex) {
    // All values change within one request, so a frame can't see new widths with an old mode.
    post("syncLineWeightSettings", [=] {
        GsLineWeights& settings = device->lineWeights;
        settings.pixelWidths = weights;
        settings.referenceArea = mode;
        settings.display = display;
        settings.defaultIndex = currentIndex;
    });
}
void GsDrawThread::setMSAA(GsDrawDevice* device, int32_t samples) {
    post("setMSAA", [=] { device->setMultisample(samples); });
}
void GsDrawThread::setDrawOrder(GsDrawDevice* device, GsDrawView* view, GsDrawView* reference, int32_t order) {
    post("setDrawOrder", [=] { device->setDrawOrder(view, reference, order); });
}
void GsDrawThread::getSnapShot(GsDrawDevice* device, Imvo::Image& image, const ZxGsDCRect& region, uint64_t selector,
                               uint64_t orientation) {
    // Captures by reference are fine here because send returns only after the closure has run.
    send("GetSnapshot", [&, this] {
        drawFrame(
            *device,
            {&image, {region.left, region.bottom, region.right, region.top}, int64_t(selector), int32_t(orientation)});
    });
}
void GsDrawThread::debuggerCapture(GsDrawDevice* device) {
    // Just draws one plain frame and waits for it.
    send("debuggerCapture", [=, this] { drawFrame(*device); });
}
void GsDrawThread::drawToWMF(const std::vector<ZxWmfPainter*>& painters, windows::DeviceContext* context) {
    send("drawToWMF", [&] {
        for (ZxWmfPainter* painter : painters)
            if (painter) // there is none for what has no node
                GsDoor::callHost([=] { painter->paint(context); });
    });
}

// Views

void GsDrawThread::unlinkHostView(GsDrawView* view) {
    // Sent, not posted: once this returns, the draw view no longer holds the pointer and the host
    // view may go.
    send("unlinkHostView", [=] { view->unlinkHostView(); });
}
void GsDrawThread::eraseDrawView(GsDrawView* view) {
    if (view)
        send("eraseDrawView", [=, this] {
            // A view that was not added to a device has none. Removal happens at once, but
            // deletion waits, since a running frame may still hold the pointer.
            if (view->device())
                view->device()->removeView(view); // the running frame leaves it out
            afterwards([=] { delete view; });
        });
}
void GsDrawThread::resetGsDrawView(GsDrawView* view) {
    post("resetGsDrawView", [=] { view->reset(false); });
}
void GsDrawThread::resetRenderer(GsDrawView* view, bool on) {
    // Resets nothing: the flag goes to the view's draw order switch.
    post("resetRenderer", [=] { view->setDrawOrder(on); });
}
void GsDrawThread::invalidate(GsDrawView* view, uint32_t renderType) {
    post("invalidate", [=] {
        // Tested when the request runs, because requests ahead of it may change the viewport or
        // the panes.
        if (view->hasViewport() && view->panes())
            view->panes()->invalidatePane(renderType);
    });
}
void GsDrawThread::show(GsDrawView* view, bool on) {
    post("show", [=] { view->show(on); });
}
void GsDrawThread::setInteractive(GsDrawView* view, bool on) {
    post("setInteractive", [=] { view->setInteractive(on); });
}
void GsDrawThread::setTransparency(GsDrawView* view, bool on) {
    // Ignores a null view, unlike the setters before it, which need one.
    if (view)
        post("setTransparency", [=] { view->setTransparency(on); });
}
void GsDrawThread::setCamera(GsDrawView* view, const GsDrawCameraGeometry& geometry,
                             const GsDrawCameraViewport& viewport) {
    // The copied geometry also holds a reference to its locale strategy until the request has run.
    post("SetCamera", [=] { view->setCamera(geometry, viewport); });
}
void GsDrawThread::setViewport(GsDrawView* view, const std::array<float, 4>& rectangle) {
    post("setViewport", [=] { view->setViewport(rectangle); });
}
void GsDrawThread::setVisibleRegion(GsDrawView* view, const std::array<float, 4>& rectangle) {
    post("setVisibleRegion", [=] { view->setVisibleRegion(rectangle); });
}
void GsDrawThread::setMainUpdateRect(GsDrawView* view, const std::array<float, 4>& rectangle) {
    post("setMainUpdateRect", [=] {
        if (view->panes())
            view->panes()->setMainUpdateRect(rectangle);
    });
}
void GsDrawThread::setClipRegion(GsDrawView* view, const KV_Contour_Set& region) {
    post("setClipRegion", [=] { view->setClipRegion(region); });
}
void GsDrawThread::setGlobalClippingPlanes(GsDrawView* view, const GsClipSet& planes) {
    post("setGlobalClippingPlanes", [=] { view->setGlobalClippingPlanes(planes); });
}
void GsDrawThread::setVisualStyle(GsDrawView* view, const GsVisualStyle& style, const GsVisualStyleEx& extension) {
    // The properties are drawn from the host's style here, on the calling thread, so the draw
    // thread doesn't touch that object.
    post("setVisualStyle",
         [view, properties = GsVisualStyleProps(style), extension] { view->setVisualStyle(properties, extension); });
}
void GsDrawThread::updateStyleIdMaptoPane(GsDrawView* view, const std::map<uint8_t, GsVisualStyleEx>& styles,
                                          uint32_t renderType) {
    // An empty map is passed on for sprites but not for the main type, whose pane then keeps the
    // map it has. Other render types are ignored.
    if (view && (renderType == ZxGsModel::kSprite || (renderType == ZxGsModel::kMain && !styles.empty())))
        post("updateStyleIdMaptoPane", [=] {
            if (view->panes())
                view->panes()->setStyleIdMap(renderType, styles);
        });
}
void GsDrawThread::setDefaultLighting(GsDrawView* view,
                                      const VYR::Objects::AutoPtr<VYR::Devices::GraphicScheme>& lights, bool on) {
    // The closure's own AutoPtr keeps the scheme alive until the view has been given it.
    post("setDefaultLighting", [=] { view->lighting().setDefaultLighting(lights.Get(), on); });
}
void GsDrawThread::setForegroundColor(GsDrawView* view, uint32_t argb) {
    post("setForegroundColor", [=] { view->setForegroundColor(argb); });
}
void GsDrawThread::setShadowPlaneLocation(GsDrawView* view, double height) {
    post("setShadowPlaneLocation", [=] { view->sceneStyle().setShadowPlaneHeight(height); });
}
void GsDrawThread::startFade(GsDrawView* view) {
    post("startFade", [=] {
        if (view->device())
            view->device()->startFade(*view);
    });
}

// Sprites: the model is only a key here.
void GsDrawThread::createSpriteSubWorld(GsDrawView* view, GsSceneModel* model, double order) {
    // The model's address is a key and isn't followed, so the model need not exist any more when
    // the request runs.
    post("createSpriteSubWorld", [=] {
        for (GsSpriteOM* sprites : view->spriteManagers())
            sprites->createSubWorld(reinterpret_cast<intptr_t>(model), order);
    });
}
void GsDrawThread::destorySpriteSubWorld(GsDrawView* view, GsSceneModel* model) {
    // Must get the same model address as the creation, or the sub-world isn't found.
    post("destorySpriteSubWorld", [=] {
        for (GsSpriteOM* sprites : view->spriteManagers())
            sprites->destroySubWorld(reinterpret_cast<intptr_t>(model));
    });
}
void GsDrawThread::updateSpriteSubWorldTransform(GsDrawView* view, GsSceneModel* model, const ZxGeMatrix3d& transform) {
    // The host multiplies columns, the library rows.
    VYR::Objects::Matrix4<double> matrix;
    // Transposes: a host translation of 5 along x stands in entry[0][3] and lands in m[3][0].
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            matrix.m[row][column] = transform.entry[column][row];
    post("updateSpriteSubWorldTransform", [=] {
        bool isMoved = false;
        // The |= calls every manager, even after one has reported a move; a short-circuiting ||
        // would leave the rest behind.
        for (GsSpriteOM* sprites : view->spriteManagers())
            isMoved |= sprites->moveSubWorld(reinterpret_cast<intptr_t>(model), matrix);
        if (isMoved && view->panes())
            view->panes()->spriteTransformChanged();
    });
}

bool GsDrawThread::testVisibility(GsDrawView* view, const ZxGePoint3d& point, double symbolScale) {
    // The answer of the closure comes back through send, so the caller blocks until the draw
    // thread has looked.
    return send("testVisibility", [&] { return isPointVisible(*view, point, symbolScale); });
}
void GsDrawThread::sendLOD(const GsPtr<GsLODRequestPacket>& packet) {
    post("sendLOD", [=] {
        // A packet without a node is dropped silently.
        if (packet->node)
            packet->node->storeLevel(packet->level, packet->answer.Get());
    });
}

// Picking

GsPtr<GsThreadRequest> GsDrawThread::select(GsDrawView* view, ZxQorSelectionRequest& request,
                                            GsSelectionRendererData& data, GsTsSelectionDeque& results) {
    // A pick started by a frame or pick on this thread gets a null request. Nothing is queued and
    // no result arrives, not even the finishing one, so the caller must check before it waits.
    if (isInFrame())
        return {};
    // Holds references, not copies: request, data and results must live until the pick has been
    // processed or dropped.
    struct Pick final : GsThreadAsynchronousRequest {
        Pick(GsDrawThread& thread, GsDrawView* view, ZxQorSelectionRequest& request, GsSelectionRendererData& data,
             GsTsSelectionDeque& results)
            : thread(thread), view(view), request(request), data(data), results(results) {}
        const char* name() const override { return "select"; }
        void process() override {
            // Marks the thread busy, so that work requested by the host during the pick waits for
            // its end.
            thread.undisturbed([this] { view->select(request, data, results); });
        }
        /// The picking thread waits for an end in any case.
        void drop() override { results.push({nullptr, nullptr, GsSelectionResult::kFinished}); }

        GsDrawThread& thread;
        GsDrawView* view;
        ZxQorSelectionRequest& request;
        GsSelectionRendererData& data;
        GsTsSelectionDeque& results;
    };
    // Held here as well, so the request outlives its place in the queue and the caller can keep
    // track of it.
    GsPtr<GsThreadRequest> pick(new Pick(*this, view, request, data, results));
    postRequest(GsThreadRequestQueue::kNormalPriority, GsThreadRequestQueue::kBack, pick);
    return pick;
}
