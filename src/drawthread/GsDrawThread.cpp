#include "drawthread/GsDrawThread.h"

#include "drawthread/GsDrawDevice.h"
#include "drawthread/GsDrawView.h"
#include "kernel/GsGlobals.h"
#include "kernel/GsVirtualDevice.h"
#include "render/AVirtualDevice.h"
#include "render/FragmentManager.h"
#include "render/ScriptFragmentHelper.h"
#include "render/Sys.h"

using VYR::Devices::Sys;

GsDrawDevice::GsDrawDevice(HWND window, uint32_t kind) : m_window(window), m_kind(kind) { ensureVirtualDevice(window); }

GsDrawThread::GsDrawThread() : GsRequestBasedThread("GS Draw Thread", true) {}

GsDrawThread::~GsDrawThread() { stop(); }

void GsDrawThread::run() { GsRequestBasedThread::run(); }

void GsDrawThread::waitForQueueEmpty() {
    send(
        "waitForQueueEmpty", [] {}, GsThreadRequestQueue::kLanes - 1);
}

VYR::Objects::AutoPtr<VYR::Devices::AVirtualDevice>
GsDrawThread::createVirtualDevice(VYR::Devices::ACreationParameters& parameters, const VYR::Objects::UString* className,
                                  bool exact) {
    return send("createVirtualDevice", [&]() -> VYR::Objects::AutoPtr<VYR::Devices::AVirtualDevice> {
        parameters.ClassName = className;
        auto device = Sys::CreateVirtualDevice(parameters);
        if (device && !exact && (device->FeatureLevel() == 40 || device->FeatureLevel() == 41)) {
            Sys::VirtualDevices().Remove(device);
            return nullptr;
        }
        return device;
    });
}

void GsDrawThread::resetVirtualDevice(const VYR::Devices::ACreationParameters* parameters, bool select) {
    waitForQueueEmpty();
    if (!parameters)
        return;
    send("resetVirtualDevice", [&] {
        storeVirtualDevice(nullptr);
        Sys::Reset();
        VYR::Devices::ACreationParameters copy = *parameters;
        storeVirtualDevice(select ? selectVirtualDevice(copy.Window) : createVirtualDevice(copy, copy.ClassName, true));
        configureVirtualDevice();
    });
}

void GsDrawThread::vyrDeviceShutdown() {
    send("vyrDeviceShutdown", [] { Sys::Shutdown(); });
}

int32_t GsDrawThread::GetCompatibleTextureFormat() {
    return send("GetCompatibleTextureFormat", [] {
        VYR::Devices::AVirtualDevice* device = GsGlobals::get().virtualDevice;
        return device && device->Caps()
                   ? int32_t(device->Caps()->GetCompatibleFormat(VYR::Devices::EFormat(52), 8, 1, 0))
                   : 0;
    });
}

void GsDrawThread::releaseRef(VYR::Objects::ARefCounted* object) {
    if (!object)
        return;
    if (GsGlobals::get().openGl && GsGlobals::get().onMainThread())
        post("releaseRef", [object] { object->ReleaseRef(); });
    else
        object->ReleaseRef();
}

void GsDrawThread::deleteDevice(GsDrawDevice* device) {
    send("deleteDevice", [=] { delete device; });
}

void GsDrawThread::unlinkHostView(GsDrawView* view) {
    send("unlinkHostView", [=] { view->unlinkHostView(); });
}

void GsDrawThread::eraseDrawView(GsDrawView* view) {
    send("eraseDrawView", [=] { delete view; });
}

void GsDrawThread::redraw(GsDrawDevice*, bool) {}
void GsDrawThread::flushPendingInstances() {}
void GsDrawThread::commitChangePacket(GsDrawView*, const GsPtr<GsChangePacketQueue>&) {}
void GsDrawThread::addView(GsDrawDevice*, GsDrawView*) {}
void GsDrawThread::clearViewList(GsDrawDevice*) {}
void GsDrawThread::setDeviceSize(GsDrawDevice*, int32_t, int32_t) {}
void GsDrawThread::setBackgroundColor(GsDrawDevice*, float, float, float) {}
void GsDrawThread::setLogicalPalette(GsDrawDevice*, const GsColorPalette&) {}
void GsDrawThread::setDesiredFrameRate(GsDrawDevice*, float) {}
void GsDrawThread::setFontKerningDisplay(GsDrawDevice*, bool) {}
void GsDrawThread::syncLineWeightSettings(GsDrawDevice*, const std::array<float, 24>&, int32_t, bool, int32_t) {}
void GsDrawThread::setMSAA(GsDrawDevice*, int32_t) {}
void GsDrawThread::setDrawOrder(GsDrawDevice*, GsDrawView*, GsDrawView*, int32_t) {}
void GsDrawThread::getSnapShot(GsDrawDevice*, Imvo::Image&, const ZxGsDCRect&, uint64_t, uint64_t) {}
void GsDrawThread::debuggerCapture(GsDrawDevice*) {}
void GsDrawThread::drawToWMF(std::vector<ZxWmfPainter*>, void*) {}
void GsDrawThread::resetGsDrawView(GsDrawView*) {}
void GsDrawThread::resetRenderer(GsDrawView*, bool) {}
void GsDrawThread::invalidate(GsDrawView*, uint32_t) {}
void GsDrawThread::show(GsDrawView*, bool) {}
void GsDrawThread::setInteractive(GsDrawView*, bool) {}
void GsDrawThread::setTransparency(GsDrawView*, bool) {}
void GsDrawThread::setCamera(GsDrawView*, const GsDrawCameraGeometry&, const GsDrawCameraViewport&) {}
void GsDrawThread::setViewport(GsDrawView*, const std::array<float, 4>&) {}
void GsDrawThread::setVisibleRegion(GsDrawView*, const std::array<float, 4>&) {}
void GsDrawThread::setMainUpdateRect(GsDrawView*, const std::array<float, 4>&) {}
void GsDrawThread::setClipRegion(GsDrawView*, const KV_Contour_Set&) {}
void GsDrawThread::setGlobalClippingPlanes(GsDrawView*, const GsClipSet&) {}
void GsDrawThread::setVisualStyle(GsDrawView*, const GsVisualStyle&, const GsVisualStyleEx&) {}
void GsDrawThread::updateStyleIdMaptoPane(GsDrawView*, const std::map<uint8_t, GsVisualStyleEx>&, uint32_t) {}
void GsDrawThread::setDefaultLighting(GsDrawView*, VYR::Devices::GraphicScheme*, bool) {}
void GsDrawThread::setForegroundColor(GsDrawView*, uint32_t) {}
void GsDrawThread::setShadowPlaneLocation(GsDrawView*, double) {}
void GsDrawThread::startFade(GsDrawView*) {}
void GsDrawThread::createSpriteSubWorld(GsDrawView*, GsModel*) {}
void GsDrawThread::destorySpriteSubWorld(GsDrawView*, GsModel*) {}
void GsDrawThread::updateSpriteSubWorldTransform(GsDrawView*, GsModel*, const ZxGeMatrix3d&) {}
bool GsDrawThread::testVisibility(GsDrawView*, const ZxGePoint3d&, double) { return true; }
void GsDrawThread::postLayerFilterPacket(const GsPtr<GsLayerFilterPacket>&) {}
void GsDrawThread::sendLOD(const GsPtr<GsLODRequestPacket>&) {}
void GsDrawThread::updateInstancePool(GsInstancePool&) {}
GsPtr<GsThreadRequest> GsDrawThread::select(GsDrawView*, ZxQorSelectionRequest&, GsSelectionRendererData&,
                                            GsTsSelectionDeque&) {
    return {};
}
bool GsDrawThread::lockRenderingEngine(GsDrawDevice*) { return {}; }
void GsDrawThread::releaseRenderingEngine(GsDrawDevice*) {}
void GsDrawThread::setRenderSettings(GsDrawView*, const RenderSettingData&) {}
void GsDrawThread::setInteractiveRenderSettings(GsDrawView*, const RenderSettingData&) {}
void GsDrawThread::beginInteractiveRender(GsDrawView*) {}
void GsDrawThread::endInteractiveRender(GsDrawView*) {}
void GsDrawThread::pauseInteractiveRender(GsDrawDevice*) {}
void GsDrawThread::resumeInteractiveRender(GsDrawDevice*) {}
void GsDrawThread::checkRenderingProgress(GsDevice*) {}
void GsDrawThread::updateLumexWorld(GsDrawView*) {}

template <typename Load>
static auto loadOnDrawThread(Load&& load) {
    GsDrawThread* thread = GsGlobals::get().drawThread;
    return thread && GsGlobals::get().onMainThread() ? thread->send("load a fragment", load) : load();
}

VYR::Objects::AutoPtr<VYR::Graphics::AFragment> GsDrawThread::loadFragment(const VYR::Objects::UString* name) {
    return loadOnDrawThread([&] { return Sys::DefaultFragmentManager()->LoadFragment(name); });
}

VYR::Objects::AutoPtr<VYR::Graphics::AFragment> GsDrawThread::acquireFragment(const VYR::Objects::UString* name) {
    return loadOnDrawThread([&] { return VYR::Utilities::ScriptFragmentHelper::AcquireFragment(name); });
}
