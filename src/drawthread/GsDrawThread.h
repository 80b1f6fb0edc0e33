#pragma once

#include "common/GsPtr.h"
#include "render/Forward.h"
#include "render/device/DeviceCodes.h"
#include "render/objects/AutoPtr.h"
#include "threads/GsQueueBasedThread.h"

#include <array>
#include <cstdint>
#include <cstdio>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

class GsChangePacketQueue;
struct GsClipSet;
class GsColorPalette;
class GsDevice;
class GsDrawDevice;
class GsDrawView;
class GsLODRequestPacket;
class GsSceneModel;
class GsSelectionRendererData;
class GsTsLumexQueue;
class GsTsSelectionDeque;
class GsVisualStyle;
class GsVisualStyleEx;
class KV_Contour_Set;
class ZxGeMatrix3d;
class ZxGePoint3d;
class ZxGsRenderProgressMonitor;
class ZxQorSelectionRequest;
class ZxWmfPainter;
struct GsDrawCameraGeometry;
struct GsDrawFrameParameters;
struct GsDrawCameraViewport;
struct LumexRenderedResult;
struct RenderSettingData;
struct ZxGsDCRect;
namespace Imvo {
class Image;
}
namespace VYR::Devices {
class ACreationParameters;
struct TextureAttribute;
} // namespace VYR::Devices
namespace windows {
class DeviceContext;
}

/// The worker that owns all that the render library draws with: virtual device, draw devices, draw views, worlds. Other
/// threads reach them through the members below. "Sent" members return when the draw thread has done the work; all
/// others return at once. Owned by the kernel, null in GsGlobals while none runs.
class GsDrawThread final : public GsRequestBasedThread {
public:
    GsDrawThread();
    ~GsDrawThread() override;
    void run() override;

    // Frames. The main thread's part of redraw, flushPendingInstances and resetVirtualDevice is in the view room.
    /// Redraws the device: returns after the frame, or posts one redraw that replaces those still waiting.
    void redraw(GsDrawDevice* device, bool asynchronous);
    /// Lets the window show how far a large change has come, now and then.
    void showProgress(GsDrawDevice* device);
    void flushPendingInstances();
    void commitChangePacket(GsDrawView* view, const GsPtr<GsChangePacketQueue>& queue);

    // Virtual device
    /// Sent, after everything queued. Null parameters: release all that hangs on the device.
    void resetVirtualDevice(const VYR::Devices::ACreationParameters* parameters, bool select);
    void vyrDeviceShutdown(); ///< sent
    void waitForQueueEmpty(); ///< sent, behind everything queued

    // Objects of the render library, for use on any thread. What an OpenGL context is needed for is handed over, all
    // else done at once.
    static VYR::Devices::ETextureResult
    cacheAcquireTexture(VYR::Devices::TextureCache& cache, const VYR::Devices::TextureAttribute& attribute,
                        const void* data, VYR::Objects::AutoPtr<VYR::Devices::ASimpleTexture>& texture);
    static void solidEffectSetTexture(VYR::Devices::SolidEffectInstance& effect,
                                      VYR::Devices::TextureInstance* texture);
    static const VYR::Devices::AVertexFormat* getRequiredVertexFormat(VYR::Devices::EffectInstance& effect);
    static void releaseRef(VYR::Objects::ARefCounted* object);

    // Devices
    void deleteDevice(GsDrawDevice* device); ///< sent
    void addView(GsDrawDevice* device, GsDrawView* view);
    void setDeviceSize(GsDrawDevice* device, int32_t width, int32_t height);
    void setBackgroundColor(GsDrawDevice* device, float red, float green, float blue);
    void setLogicalPalette(GsDrawDevice* device, const GsColorPalette& palette);
    void setDesiredFrameRate(GsDrawDevice* device, float rate);
    void setFontKerningDisplay(GsDrawDevice* device, bool on);
    void syncLineWeightSettings(GsDrawDevice* device, const std::array<float, 24>& weights, int32_t mode, bool display,
                                int32_t currentIndex);
    void setMSAA(GsDrawDevice* device, int32_t samples);
    void setDrawOrder(GsDrawDevice* device, GsDrawView* view, GsDrawView* reference, int32_t order);
    /// Sent. The whole device is drawn into the image.
    void getSnapShot(GsDrawDevice* device, Imvo::Image& image, const ZxGsDCRect& region, uint64_t selector,
                     uint64_t orientation);
    void debuggerCapture(GsDrawDevice* device); ///< sent
    /// Sent. Each painter draws into the device context.
    void drawToWMF(const std::vector<ZxWmfPainter*>& painters, windows::DeviceContext* context);

    // Views
    void unlinkHostView(GsDrawView* view); ///< sent: the host view goes
    void eraseDrawView(GsDrawView* view);  ///< sent: deletes it
    void resetGsDrawView(GsDrawView* view);
    void resetRenderer(GsDrawView* view, bool on);
    void invalidate(GsDrawView* view, uint32_t renderType);
    void show(GsDrawView* view, bool on);
    void setInteractive(GsDrawView* view, bool on);
    void setTransparency(GsDrawView* view, bool on);
    void setCamera(GsDrawView* view, const GsDrawCameraGeometry& geometry, const GsDrawCameraViewport& viewport);
    /// Rectangles: left, top, right, bottom in pixels of the window, y down.
    void setViewport(GsDrawView* view, const std::array<float, 4>& rectangle);
    void setVisibleRegion(GsDrawView* view, const std::array<float, 4>& rectangle);
    void setMainUpdateRect(GsDrawView* view, const std::array<float, 4>& rectangle);
    void setClipRegion(GsDrawView* view, const KV_Contour_Set& region);
    void setGlobalClippingPlanes(GsDrawView* view, const GsClipSet& planes);
    void setVisualStyle(GsDrawView* view, const GsVisualStyle& style, const GsVisualStyleEx& extension);
    void updateStyleIdMaptoPane(GsDrawView* view, const std::map<uint8_t, GsVisualStyleEx>& styles,
                                uint32_t renderType);
    void setDefaultLighting(GsDrawView* view, const VYR::Objects::AutoPtr<VYR::Devices::GraphicScheme>& lights,
                            bool on);
    void setForegroundColor(GsDrawView* view, uint32_t argb);
    void setShadowPlaneLocation(GsDrawView* view, double height);
    void startFade(GsDrawView* view);
    void createSpriteSubWorld(GsDrawView* view, GsSceneModel* model, double order = 0);
    void destorySpriteSubWorld(GsDrawView* view, GsSceneModel* model);
    void updateSpriteSubWorldTransform(GsDrawView* view, GsSceneModel* model, const ZxGeMatrix3d& transform);
    /// Sent: whether a symbol of that scale at the point is visible.
    bool testVisibility(GsDrawView* view, const ZxGePoint3d& point, double symbolScale);
    void sendLOD(const GsPtr<GsLODRequestPacket>& packet);

    // Picking
    /// The hits arrive in the deque; the caller keeps the request until the pick is over.
    GsPtr<GsThreadRequest> select(GsDrawView* view, ZxQorSelectionRequest& request, GsSelectionRendererData& data,
                                  GsTsSelectionDeque& results);

    // Diagnostics; the bodies are in that room. All sent but the last.
    /// The whole frame; null when there is no picture.
    std::unique_ptr<Imvo::Image> drawToImage(GsDrawDevice* device);
    /// Prints how many objects of the render library there are.
    void dumpVYR(std::FILE* file);
    /// What the view draws, as a file; false when it can't be written.
    bool saveVYRX(GsDrawView* view, const std::wstring& path);
    /// What merged content of the view's main world takes; empty where nothing is merged.
    std::string dumpMemory(GsDrawView* view);
    void hookEventFragmentPlugIn();

    // Ray tracing
    bool lockRenderingEngine(GsDrawDevice* device); ///< sent: whether the device owns the ray tracer now
    void releaseRenderingEngine(GsDrawDevice* device);
    void setRenderSettings(GsDrawView* view, const RenderSettingData& settings); ///< sent
    void setInteractiveRenderSettings(GsDrawView* view, const RenderSettingData& settings);
    void beginInteractiveRender(GsDrawView* view);
    void endInteractiveRender(GsDrawView* view);
    void pauseInteractiveRender(GsDrawDevice* device);
    void resumeInteractiveRender(GsDrawDevice* device);
    void checkRenderingProgress(GsDrawDevice* device);
    /// Quick pictures while the user drags.
    void setLightWeightRenderSettings(GsDrawView* view, bool on);
    /// Sent. Sets `failed` when the ray tracer ran out of memory before.
    void customizedLumexDeviceSetup(bool& failed);
    /// A step is done; called by the ray tracer.
    void redrawFromLumexCallBack(GsDrawDevice* device);
    // Regions: left, top, right, bottom in pixels of the view, y down, all included.
    /// Sent. The last steps are in the queue then. `follow` hears of each on the draw thread; true ends the render.
    void renderSingleShot(GsDrawView* view, const std::array<int32_t, 4>& region, GsTsLumexQueue& queue,
                          std::function<bool(const LumexRenderedResult&)> follow);
    /// Image and monitor must live until the monitor hears that the render has finished.
    void renderToImage(GsDrawView* view, const std::array<int32_t, 4>& region, Imvo::Image& image,
                       ZxGsRenderProgressMonitor& monitor);
    static bool wantsUpsideDown(const ZxGsRenderProgressMonitor& monitor);
    /// Tells a step of a picture; answers whether the host has seen enough.
    static bool tellStep(ZxGsRenderProgressMonitor& monitor, const LumexRenderedResult& step);
    /// Sent. The ray-traced picture that the window shows.
    void captureLumexPane(GsDrawView* view, Imvo::Image& image, const std::array<int32_t, 4>& region, bool upsideDown);
    void updateLumexWorld(GsDrawView* view);

    /// Whether the caller was called by a frame or a pick, so that there can't be another one.
    bool isInFrame() const { return isCurrent() && m_isBusy; }

    /// Draw thread: the frame, and then what had to wait for its end.
    void drawFrame(GsDrawDevice& device, const GsDrawFrameParameters& parameters);
    void drawFrame(GsDrawDevice& device);

private:
    /// Frames and picks call the host, whose requests change nothing below them: they wait for the end.
    template <class Work>
    void undisturbed(Work&& work);
    void afterwards(std::function<void()> work);
    void runPosted(GsPtr<GsThreadRequest> request) override;
    void replaceDevice(const VYR::Devices::ACreationParameters& parameters, bool select);

    // Main thread.
    bool m_flushing = false;
    bool m_redrawing = false;
    // Draw thread.
    bool m_isBusy = false;
    bool m_catchesUp = false;
    std::deque<std::function<void()>> m_waiting;
};
