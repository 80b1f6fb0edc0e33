#include "drawthread/GsDrawThread.h"

#include "threads/GsThreadRequest.h"

GsDrawThread::GsDrawThread() : GsRequestBasedThread("GS Draw Thread", true) {}

GsDrawThread::~GsDrawThread() { stop(); }

void GsDrawThread::run() { GsRequestBasedThread::run(); }

void GsDrawThread::waitForQueueEmpty() {
    send(
        "waitForQueueEmpty", [] {}, GsThreadRequestQueue::kLanes - 1);
}

void GsDrawThread::redraw(GsDrawDevice*, bool) {}
void GsDrawThread::flushPendingInstances() {}
void GsDrawThread::commitChangePacket(GsDrawView*, const GsPtr<GsChangePacketQueue>&) {}
VYR::Devices::AVirtualDevice* GsDrawThread::createVirtualDevice(VYR::Devices::ACreationParameters&,
                                                                const VYR::Objects::UString*, bool) {
    return {};
}
void GsDrawThread::resetVirtualDevice(const VYR::Devices::ACreationParameters*, bool) {}
void GsDrawThread::vyrDeviceShutdown() {}
int32_t GsDrawThread::GetCompatibleTextureFormat() { return {}; }
void GsDrawThread::releaseRef(VYR::Objects::ARefCounted*) {}
void GsDrawThread::deleteDevice(GsDrawDevice*) {}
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
void GsDrawThread::unlinkHostView(GsDrawView*) {}
void GsDrawThread::eraseDrawView(GsDrawView*) {}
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
VYR::Devices::AFragment* GsDrawThread::loadFragment(const VYR::Objects::UString*) { return {}; }
VYR::Devices::AFragment* GsDrawThread::acquireFragment(const VYR::Objects::UString*) { return {}; }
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
