#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

namespace windows {
class Window;
class DeviceContext;
} // namespace windows

/// Borrowed, may be null.
using HWND = windows::Window*;
using HDC = windows::DeviceContext*;

namespace windows {
/// A window: client size, depth and the frame shown last. The host owns it, or a device that was given none. Main
/// thread; `present` comes from the draw thread.
class Window {
public:
    explicit Window(int width = 256, int height = 256, int bitsPerPixel = 32, bool palette = false);
    ~Window();
    Window(const Window&) = delete;

    int clientWidth() const;
    int clientHeight() const;
    void resize(int width, int height);
    /// The window's own context: it tells depth and palette and draws nothing.
    HDC deviceContext() { return m_context.get(); }
    /// Whether there still is such a window: users close them while a device draws into them. Any thread.
    static bool isOpen(HWND window);
    /// Does nothing when the window is closed.
    static void invalidate(HWND window);
    static void present(HWND window, std::vector<uint32_t>& pixels, int width, int height);
    /// Asks for a repaint of the whole client area; requests are counted.
    void invalidate();
    int invalidations() const;
    /// Top-down pixel words, blue in the lowest byte. The window takes them and hands back those of the frame before,
    /// for the next one.
    void present(std::vector<uint32_t>& pixels, int width, int height);
    std::vector<uint32_t> frame(int& width, int& height) const;

private:
    mutable std::mutex m_mutex;
    int m_width, m_height, m_invalidations = 0;
    std::unique_ptr<DeviceContext> m_context;
    std::vector<uint32_t> m_frame;
    int m_frameWidth = 0, m_frameHeight = 0;
};
} // namespace windows
