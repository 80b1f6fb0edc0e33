/*
 * Stores a renderer's options and manages the raster that 2D content is drawn into. For each
 * drawing, `configure` provides a zeroed raster of the right size, the content writes to the
 * renderer's `output`, and `take_drawn` cuts out the part that was written. The two methods share
 * `m_isClear`, which lets the next drawing use the same raster again instead of allocating a new
 * one.
 */
#include "older/KV_Renderer.h"

#include "older/szb_render_stack.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

KV_Renderer_Data::KV_Renderer_Data() { m_values[L"Palette"] = KV_Option_Value(KV_Palette()); }

// The window size is read from the options object, so it also reflects changes made there
// directly. A name that was not set yields a default value with both numbers 0.
KV_Option_Value KV_Renderer_Data::get_option(const std::wstring& name) const {
    if (name == L"Window Size")
        return {m_options.window_width(), m_options.window_height()};
    const auto found = m_values.find(name);
    return found != m_values.end() ? found->second : KV_Option_Value();
}

void KV_Renderer_Data::set_option(const std::wstring& name, const KV_Option_Value& value) {
    if (name == L"Window Size")
        m_options.set_window_size(value.first(), value.second());
    else
        m_values[name] = value;
}

szb_render_stack::szb_render_stack() : m_renderer(new KV_Renderer_Data), m_fontEngine(new KV_Font_Engine) {}
szb_render_stack::~szb_render_stack() = default;

void szb_render_stack::configure(int x0, int y0, int x1, int y1) {
    // The corners may come in either order; the size is the plain difference, so 10 and 110 give a
    // width of 100.
    const int width = std::abs(x1 - x0), height = std::abs(y1 - y0);
    const KV_Shared_Image known = m_renderer->output;
    // The exchange comes first so that the flag is dropped on every call: once content can draw,
    // the raster no longer counts as zeroed. The old raster stays only if it was cleared and has
    // the same size.
    if (!std::exchange(m_isClear, false) || !known || known->width() != width || known->height() != height)
        m_renderer.object()->output = KV_Shared_Image(width, height, 2);
}

// Returns the smallest rectangle that holds all nonzero words and puts its upper left corner in
// `x` and `y`. If only columns 2 to 5 of rows 3 and 4 are written, the result is 4 by 2 pixels
// with x = 2 and y = 3. When nothing was drawn the result is empty and `x` and `y` keep their
// values.
KV_Shared_Image szb_render_stack::take_drawn(int& x, int& y) {
    KV_Image_Data* const raster = m_renderer->output.object();
    if (!raster || !raster->pixels())
        return {};
    const int width = raster->width(), height = raster->height();
    const auto words = [raster](int row) { return reinterpret_cast<uint32_t*>(raster->row(row)); };
    const auto isDrawn = [&](int row) {
        uint32_t all = 0;
        for (int i = 0; i < width; ++i)
            all |= words(row)[i];
        return all != 0;
    };
    int top = 0, bottom = height;
    while (top < bottom && !isDrawn(top))
        ++top;
    while (top < bottom && !isDrawn(bottom - 1))
        --bottom;
    // Both bounds start at the opposite edge and only move outwards. Each row is searched just
    // outside the range found so far, and the shrinking loop condition ends the search at the
    // first hit.
    int left = width, right = 0;
    for (int row = top; row < bottom; ++row) {
        const uint32_t* line = words(row);
        for (int i = 0; i < left; ++i)
            if (line[i])
                left = i;
        for (int i = width; i > right; --i)
            if (line[i - 1])
                right = i;
    }
    m_isClear = true;
    if (top == bottom)
        return {};
    x = left;
    y = top;
    const KV_Shared_Image drawn(right - left, bottom - top, 2);
    for (int row = top; row < bottom && drawn; ++row) {
        uint32_t* line = words(row);
        std::copy(line + left, line + right, reinterpret_cast<uint32_t*>(drawn.object()->row(row - top)));
        // Zeroing the cut rectangle is enough, since all words outside it are zero already.
        std::fill(line + left, line + right, 0);
    }
    return drawn;
}
