#pragma once

#include "older/KV_Renderer.h"

#include <mutex>

/// Software renderer of owner-drawn content: one raster and what goes with it. Draw thread.
class szb_render_stack {
public:
    szb_render_stack();
    ~szb_render_stack();
    KV_Renderer renderer() const { return m_renderer; }
    KV_Handle<KV_Font_Engine> font_engine() const { return m_fontEngine; }
    std::mutex mutex; ///< held while content draws
    /// Sizes the raster to the two points' distance and clears it.
    void configure(int x0, int y0, int x1, int y1);
    /// Empty when the size is.
    KV_Shared_Image raster() const { return m_renderer->output; }
    /// Takes what was drawn out of the raster, which is clear again then: empty, or the smallest part that holds it
    /// all, with its place.
    KV_Shared_Image take_drawn(int& x, int& y);

private:
    KV_Renderer m_renderer;
    KV_Handle<KV_Font_Engine> m_fontEngine;
    bool m_isClear = false;
};
