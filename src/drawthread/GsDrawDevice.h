#pragma once

#include "host/Forward.h"

#include <atomic>
#include <cstdint>

/// What the draw thread keeps for one display device. Made by the device on the main thread, from then on the draw
/// thread's, which deletes it (GsDrawThread::deleteDevice).
class GsDrawDevice {
public:
    /// The first one with a window makes the render library's virtual device.
    GsDrawDevice(HWND window, uint32_t kind);
    GsDrawDevice(const GsDrawDevice&) = delete;

    HWND window() const { return m_window; }
    uint32_t kind() const { return m_kind; }

    std::atomic<int32_t> redrawPending{0}; ///< 1 while a posted redraw waits

private:
    HWND const m_window;
    const uint32_t m_kind;
};
