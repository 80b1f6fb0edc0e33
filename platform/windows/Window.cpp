/*
 * Keeps a window's size, the number of repaint requests and the last frame, without drawing
 * anything. A shared list of open windows, kept by constructor and destructor, lets other threads
 * name a window that may be gone meanwhile. The list's lock is taken before a window's own; a
 * method that asked for the list while holding its own lock could deadlock.
 */
#include "windows/Window.h"

#include "windows/DeviceContext.h"

#include <algorithm>
#include <set>

namespace windows {
namespace {
// What a window answers for its screen; painting goes elsewhere.
class WindowContext : public DeviceContext {
public:
    WindowContext(int bitsPerPixel, bool palette) : m_bitsPerPixel(bitsPerPixel), m_palette(palette) {}
    int bitsPerPixel() const override { return m_bitsPerPixel; }
    bool hasPalette() const override { return m_palette; }
    void Polyline(const Point*, int) override {}
    void Polygon(const Point*, int) override {}
    void PolyPolygon(const Point*, const int*, int) override {}
    void SetPixel(int, int, uint32_t) override {}
    void MoveToEx(int, int) override {}
    void LineTo(int, int) override {}
    void FillRect(int, int, int, int, uint32_t) override {}
    void ExtTextOutW(int, int, int, const std::wstring&) override {}
    void StretchDIBits(int, int, int, int, int, int, int, int, const Bitmap&) override {}

private:
    int m_bitsPerPixel;
    bool m_palette;
};

struct OpenWindows {
    std::mutex mutex;
    std::set<HWND> windows;
};
// Built at the first call, so windows made during static initialisation find it too.
OpenWindows& openWindows() {
    static OpenWindows all;
    return all;
}
} // namespace

Window::Window(int width, int height, int bitsPerPixel, bool palette)
    : m_width(std::max(width, 0)), m_height(std::max(height, 0)),
      m_context(std::make_unique<WindowContext>(bitsPerPixel, palette)) {
    std::lock_guard lock(openWindows().mutex);
    openWindows().windows.insert(this);
}
Window::~Window() {
    // Waits for a static call still at work on this window; afterwards the list no longer leads to
    // it.
    std::lock_guard lock(openWindows().mutex);
    openWindows().windows.erase(this);
}

bool Window::isOpen(HWND window) {
    std::lock_guard lock(openWindows().mutex);
    // Compares the pointer without following it, so a closed window or null may be asked for. The
    // answer can be out of date once the lock is released.
    return openWindows().windows.contains(window);
}
void Window::invalidate(HWND window) {
    std::lock_guard lock(openWindows().mutex);
    if (openWindows().windows.contains(window))
        window->invalidate();
}
void Window::present(HWND window, std::vector<uint32_t>& pixels, int width, int height) {
    std::lock_guard lock(openWindows().mutex);
    // The list stays locked during the call. Asking isOpen first would let the window close in
    // between.
    if (openWindows().windows.contains(window))
        window->present(pixels, width, height);
}

int Window::clientWidth() const {
    std::lock_guard lock(m_mutex);
    return m_width;
}
int Window::clientHeight() const {
    std::lock_guard lock(m_mutex);
    return m_height;
}
void Window::resize(int width, int height) {
    std::lock_guard lock(m_mutex);
    m_width = std::max(width, 0);
    m_height = std::max(height, 0);
}

void Window::invalidate() {
    std::lock_guard lock(m_mutex);
    ++m_invalidations;
}
int Window::invalidations() const {
    std::lock_guard lock(m_mutex);
    return m_invalidations;
}

void Window::present(std::vector<uint32_t>& pixels, int width, int height) {
    std::lock_guard lock(m_mutex);
    m_frameWidth = std::max(width, 0);
    m_frameHeight = std::max(height, 0);
    // Swapping copies no pixels. The caller gets the previous buffer at its old length, which is
    // empty the first time.
    m_frame.swap(pixels);
}
std::vector<uint32_t> Window::frame(int& width, int& height) const {
    std::lock_guard lock(m_mutex);
    width = m_frameWidth;
    height = m_frameHeight;
    // A copy made under the lock, so that pixels and size belong to the same frame.
    return m_frame;
}
} // namespace windows
