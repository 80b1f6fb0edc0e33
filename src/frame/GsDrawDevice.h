#pragma once

#include "frame/GsLineWeights.h"
#include "host/Forward.h"
#include "render/Forward.h"
#include "render/device/DeviceCodes.h"
#include "render/objects/AutoPtr.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <list>

class GsColorPalette;
class GsDrawView;
namespace Imvo {
class Image;
}

/// What is drawn besides the window.
struct GsDrawFrameParameters {
    Imvo::Image* image = nullptr;  ///< gets a copy of the picture
    std::array<int32_t, 4> rect{}; ///< left, top, right, bottom in pixels of the device
    int64_t selector = -1;         ///< 1: the whole frame; else the view with that number or at that address
    int32_t orientation = 0;       ///< not 0: upside down
};

/// What the draw thread keeps for one display device: size, views in drawing order, and the frame. Made by the device
/// on the main thread, from then on the draw thread's, which deletes it (GsDrawThread::deleteDevice).
class GsDrawDevice {
public:
    /// The first one with a window makes the render library's virtual device.
    GsDrawDevice(HWND window, uint32_t kind);
    ~GsDrawDevice();
    GsDrawDevice(const GsDrawDevice&) = delete;

    HWND window() const { return m_window; }
    uint32_t kind() const { return m_kind; }

    // Frame
    void redraw(const GsDrawFrameParameters& parameters = {});
    /// Whether a picture of what has come so far is worth the delay of the whole: not when the last one is fresh. Any
    /// thread.
    bool isProgressDue() const;
    /// What shall come into the picture has just begun.
    void beginProgress();
    /// Targets of the running frame, null outside.
    VYR::Devices::ASwapChain* presentableTarget() const { return m_presentable.Get(); }
    VYR::Devices::ATarget* depthTarget() const { return m_depth.Get(); }
    void startFade(GsDrawView& view);

    // Views, the first one is drawn first
    const std::list<GsDrawView*>& views() const { return m_views; }
    /// Puts it at the end.
    void addView(GsDrawView* view);
    void removeView(GsDrawView* view);
    void clearViewList();
    /// 0 after the first view, 1 before and 2 after the reference; else at the end.
    void setDrawOrder(GsDrawView* view, GsDrawView* reference, int32_t order);

    // Settings
    int32_t width() const { return m_width; }
    int32_t height() const { return m_height; }
    void setSize(int32_t width, int32_t height);
    int32_t multisample() const { return m_multisample; }
    void setMultisample(int32_t samples);
    void setClearColor(float red, float green, float blue) { m_clearColor = {red, green, blue}; }
    const std::array<float, 3>& clearColor() const { return m_clearColor; }
    /// Logical colours, blue in the lowest byte.
    const std::array<uint32_t, 256>& palette() const { return m_palette; }
    void setLogicalPalette(const GsColorPalette& palette);
    GsLineWeights lineWeights;

    std::atomic<int32_t> redrawPending{0}; ///< 1 while a posted redraw waits
    bool plainDepth = false;               ///< asked for before the first frame

    /// The virtual device was replaced or is about to go.
    void deviceChanged();

private:
    void drawFrame(const GsDrawFrameParameters& parameters);
    bool beginFrame();
    void drawViews(const GsDrawFrameParameters& parameters);
    void endFrame();
    void bindTargets();
    void chooseFormats();
    void applyDefaultStates();
    void clearOutsideFade(const std::array<float, 4>& rect);
    void endFade();
    std::list<GsDrawView*> visibleViews() const;

    HWND const m_window;
    const uint32_t m_kind;
    int32_t m_multisample = 1;
    std::array<float, 3> m_clearColor{244 / 255.0f, 241 / 255.0f, 212 / 255.0f};
    int32_t m_width = 0, m_height = 0;
    std::list<GsDrawView*> m_views;
    GsDrawView* m_fadingView = nullptr;
    GsDrawView* m_aroundFade = nullptr; ///< drawn around the fading view
    bool m_wasTransparent = false;
    std::array<uint32_t, 256> m_palette{};
    int32_t m_paletteCount = 0;
    std::atomic<double> m_progressDueAt{0};

    // Chosen at the first frame.
    bool m_formatsPending = true;
    VYR::Devices::EFormat m_colorFormat{}, m_depthFormat{};
    int32_t m_widthLimit = 0, m_heightLimit = 0;

    VYR::Objects::AutoPtr<VYR::Devices::ASwapChain> m_presentable;
    VYR::Objects::AutoPtr<VYR::Devices::ATarget> m_depth;
};
