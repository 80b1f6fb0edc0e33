#pragma once

#include "common/GsChangeCounter.h"
#include "render/AutoPtr.h"
#include "render/Lights.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <mutex>
#include <map>
#include <vector>

class GsInstance;
class GsInstanceProducer;
class GsView;

/// What the draw thread keeps for one host view. Made by the view and handed to its draw device; from then on the draw
/// thread's, which deletes it (GsDrawThread::eraseDrawView).
class GsDrawView {
public:
    explicit GsDrawView(GsView* hostView) : m_hostView(hostView) {}
    GsDrawView(const GsDrawView&) = delete;

    /// Null once the host view is gone.
    GsView* hostView() const { return m_hostView; }
    void unlinkHostView() { m_hostView = nullptr; }

    std::atomic<uint64_t> cameraStamp{0}; ///< of the last camera that the view posted

    /// Background colour and contrast region. The view writes them while it draws a pass, the draw thread reads them.
    struct FrameColors {
        std::array<float, 4> background = {0, 0, 0, 1};
        bool hasContrastRegion = false;
        uint32_t contrastColor = 0;                    ///< 0xAARRGGBB
        std::array<int32_t, 4> contrastRect = {0, 0, 0, 0}; ///< left, top, right, bottom from the window's lower edge
        uint64_t stamp = 0;
    };
    FrameColors frameColors() const {
        const std::lock_guard lock(m_colorsMutex);
        return m_colors;
    }
    void setBackgroundColor(const std::array<float, 4>& color) {
        const std::lock_guard lock(m_colorsMutex);
        if (m_colors.background == color)
            return;
        m_colors.background = color;
        m_colors.stamp = GsChangeCounter::next();
    }
    void setContrastRegion(bool present, uint32_t argb, const std::array<int32_t, 4>& rect) {
        const std::lock_guard lock(m_colorsMutex);
        if (m_colors.hasContrastRegion == present && m_colors.contrastColor == argb && m_colors.contrastRect == rect)
            return;
        m_colors.hasContrastRegion = present;
        m_colors.contrastColor = argb;
        m_colors.contrastRect = rect;
        m_colors.stamp = GsChangeCounter::next();
    }

    /// The view's background isn't an environment any more. Any thread.
    void dropEnvironmentLight() {}
    /// The background that is shown; written by the main and read by the draw thread, under the lock.
    struct Background {
        std::mutex lock;
        GsInstance* current = nullptr;
        uint64_t stamp = 0;
    };
    Background background;

    /// The lights of each render type, by the light drawable. Added to by the main thread, under the lock.
    struct Lights {
        std::mutex lock;
        std::array<std::map<const GsInstanceProducer*, std::vector<VYR::Objects::AutoPtr<VYR::Devices::LightInstance>>>,
                   7>
            instances;
    };
    Lights lights;

private:
    mutable std::mutex m_colorsMutex;
    FrameColors m_colors;
    std::atomic<GsView*> m_hostView;
};
