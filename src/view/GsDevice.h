#pragma once

#include "common/GsDoor.h"
#include "host/ZxQorIntDevice.h"
#include "older/KV_Renderer.h"
#include "scene/GsDeviceState.h"

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

class GsDrawThread;
class GsRenderer;
class GsView;

/// A window or an off-screen surface with the views shown on it, its colours and its line weights. Made and deleted by
/// the kernel; its counterpart on the draw thread is the GsDrawDevice. Main thread.
class GsDevice final : public ZxQorIntDevice, public GsDeviceState, public GsHostMade {
public:
    /// Without a window a screen device makes a hidden one.
    GsDevice(HWND window, uint32_t kind);
    ~GsDevice() override;
    GsDevice(const GsDevice&) = delete;

    ZxGsGraphicsKernel* graphicsKernel() const override;
    void invalidateRect(const ZxGsDCRect& rect, ZxGsModel::RenderType renderType) override;
    void invalidateAll(ZxGsModel::RenderType renderType) override;
    bool isValid() const override;
    /// Brings every view up to date, then redraws the window: at once, or on the draw thread's next occasion.
    void update(ZxGsDCRect* updateRect, bool asynchronous) override;
    void updateAsynchronously(ZxGsDCRect* updateRect) override { update(updateRect, true); }
    void onSize(int32_t width, int32_t height) override;
    void onDisplayDepthChange(int32_t bitsPerPixel) override;
    bool add(ZxGsView* view) override;
    bool erase(ZxGsView* view) override;
    void eraseAll() override;
    bool setBackgroundColor(uint32_t abgr) override;
    uint32_t getBackgroundColor() const override;
    void setLogicalPalette(const uint32_t* colors, int32_t count) override;
    void setPhysicalPalette(const uint8_t (*entries)[4], int32_t count) override;
    void setHostValue(uint32_t value) override { m_hostValue = value; }
    uint32_t hostValue() const override { return m_hostValue; }
    void setHostData(uint64_t data) override { m_hostData = data; }
    uint64_t hostData() const override { return m_hostData; }
    void setHostFlag(uint8_t flag) override { m_hostFlag = flag; }
    std::unique_ptr<Imvo::Image> getSnapShot(const ZxGsDCPoint& origin, const ZxGsDCRect& rect, uint32_t format,
                                             uint64_t argument) override;
    int32_t capabilityWidth() const override { return capability()[0]; }
    int32_t capabilityHeight() const override { return capability()[1]; }
    std::array<int32_t, 2> largestFrame() const;
    void setDesiredFrameRate(float rate) override;
    void pauseInteractiveRender() override;
    void resumeInteractiveRender() override;
    void checkRenderingProgress() override;
    int32_t beginInteractiveRender(ZxGsRenderProgressMonitor* monitor) override;
    void endInteractiveRender() override;
    bool isInteractiveRenderActive() const override;
    void setFontKerningDisplay(bool on) override;
    /// Null unless the host has added a view of its own.
    ZxGsView* defaultView() const override;
    void setUpdateSuspended(bool suspended) override { m_updateSuspended = suspended; }
    bool isUpdateSuspended() const override { return m_updateSuspended; }
    void invalidateCaches(ZxGsModel::InvalidationHint hint, ZxGsModel::RenderType renderType) override;
    void invalidateMainCaches(ZxGsModel::InvalidationHint hint) override { invalidateCaches(hint, ZxGsModel::kMain); }

    /// A synchronous update runs, and ends with a complete picture.
    bool isUpdating() const { return m_updating; }
    /// The window doesn't show yet what is new: it waits for regenerations, though not for long.
    bool isPutOff() const { return m_isPutOff; }
    bool isPictureDue() const;
    HWND window() const { return m_window; }
    const std::vector<GsView*>& views() const { return m_views; }
    ZxGsRenderProgressMonitor* progressMonitor() const { return m_monitor; }
    void setProgressMonitor(ZxGsRenderProgressMonitor* monitor) { m_monitor = monitor; }

    /// The view's renderer, or null when its rectangle lies outside the device.
    std::unique_ptr<GsRenderer> createViewRenderer(GsView& view, const ZxGsDCRect& rect);

    /// Draws the views, and again as long as regenerations that this has queued bring results.
    void drawComplete(const std::function<void()>& draw);

    void setLineWeightDisplay(bool on);
    void setPixelLineWeights(bool on);
    void setLineWeightScale(double scale);
    void setLineWeightMode(int32_t mode);
    /// After a change of the host's settings for them.
    void updateLineWeights();
    /// Renderer that draws 2D content into snapshots while `renderInto2DFrameBuffer` is on.
    KV_Handle<KV_Renderer_Data> frameBufferRenderer;
    bool renderInto2DFrameBuffer = false;

private:
    static GsDrawThread* drawThread();
    std::array<int32_t, 2> capability() const;
    void updateViews(ZxGsDCRect* updateRect);
    void collectResults(const std::function<void()>& draw);
    void waitForJobs(GsView& view);
    void unlink(GsView& view);
    void releaseDefaultView();
    void refreshViewPalettes();
    void establishPalette(KV_Renderer_Data& renderer);
    void fillPaletteDisplay(KV_Renderer_Data& renderer);
    void fillPaletteFromTable();
    void mapLogicalColors();
    void postLogicalPalette();

    std::unique_ptr<windows::Window> m_ownWindow;
    HWND m_window;
    std::vector<GsView*> m_views; ///< in the order of addition
    std::unique_ptr<GsView> m_defaultView;

    KV_Palette m_palette;
    KV_Option_Value m_paletteOption;
    std::array<uint8_t, 256> m_colorMap{}; ///< the closest physical entry of each logical colour
    int32_t m_backgroundIndex = 0;
    bool m_paletteDisplay = false;
    bool m_paletteEstablished = false;

    ZxGsRenderProgressMonitor* m_monitor = nullptr; ///< of the interactive render
    bool m_updateSuspended = false;
    bool m_updating = false;
    bool m_isPutOff = false;
    uint32_t m_hostValue = 0;
    uint64_t m_hostData = 0;
    uint8_t m_hostFlag = 0;
};
