#include "older/KV_Renderer.h"

#include "older/szb_render_stack.h"

#include <cstdlib>

KV_Renderer_Data::KV_Renderer_Data() { m_values[L"Palette"] = KV_Option_Value(KV_Palette()); }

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
    m_renderer.object()->output = KV_Shared_Image(std::abs(x1 - x0), std::abs(y1 - y0), 2);
}
