#pragma once

#include "older/KV_Palette.h"
#include "older/KV_Shared_Image.h"

#include <map>

class KV_Rendition;

/// A number, a pair or a palette.
class KV_Option_Value {
public:
    KV_Option_Value() = default;
    explicit KV_Option_Value(int value) : m_first(value) {}
    KV_Option_Value(int first, int second) : m_first(first), m_second(second) {}
    explicit KV_Option_Value(const KV_Palette& palette) : m_palette(palette) {}
    int first() const { return m_first; }
    int second() const { return m_second; }
    KV_Palette palette() const { return m_palette; }

private:
    int m_first = 0, m_second = 0;
    KV_Palette m_palette;
};

/// Window of a renderer.
class KV_Renderer_Options {
public:
    void set_window_origin(int x, int y) {
        m_x = x;
        m_y = y;
    }
    void set_window_size(int width, int height) {
        m_width = width;
        m_height = height;
    }
    int window_width() const { return m_width; }
    int window_height() const { return m_height; }
    KV_Int_Rectangle window_extent() const { return {m_x, m_x + m_width - 1, m_y, m_y + m_height - 1}; }
    /// With the flag a new rendition takes the local extent.
    bool uses_local_coordinates = false;
    KV_Int_Rectangle local_extent;

private:
    int m_x = 0, m_y = 0, m_width = 0, m_height = 0;
};

/// A renderer; a driver module makes it, and it is shared in place. Content draws by writing `output`.
class KV_Renderer_Data : public KV_Shared_Data {
public:
    KV_Renderer_Data();
    KV_Shared_Data* copy() const override { return nullptr; }
    /// Reads back what was set.
    KV_Option_Value get_option(const std::wstring& name) const;
    void set_option(const std::wstring& name, const KV_Option_Value& value);
    /// Applies the options.
    void establish() { ++m_establishments; }
    int establishments() const { return m_establishments; }
    KV_Renderer_Options& options() { return m_options; }
    const KV_Renderer_Options& options() const { return m_options; }

    KV_Shared_Image output; ///< empty for the null driver
    /// Draws 2D content into a snapshot's pixels.
    using Frame_Buffer_Callback = void (*)(void* context, KV_Rendition& rendition, const KV_Point_D& origin,
                                           uint8_t* pixels);
    Frame_Buffer_Callback frame_buffer_callback = nullptr;
    void* frame_buffer_context = nullptr;

private:
    KV_Renderer_Options m_options;
    std::map<std::wstring, KV_Option_Value> m_values;
    int m_establishments = 0;
};

using KV_Renderer = KV_Handle<KV_Renderer_Data>;

/// Only handed to owner-drawn content.
class KV_Font_Engine : public KV_Shared_Data {
public:
    KV_Shared_Data* copy() const override { return nullptr; }
};
