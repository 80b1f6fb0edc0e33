#pragma once

#include "host/ZxGsDCRect.h"
#include "older/KV_Renderer.h"
#include "scene/GsRenderPass.h"
#include "scene/state/GsRendition.h"

#include <array>
#include <cstdint>
#include <functional>
#include <memory>

class GsView;

/// Shader and drawing data that a view's draw pass starts from, with the stamp of their last change.
struct GsShadingState {
    uint64_t stamp = 0;
    GsRendition rendition;

    /// Takes the other's content; the stamp is new when the data differ.
    void assign(const GsShadingState& source);
};

/// Connects a view to the older graphics library: its part of the device, its shading state and the renderer data that
/// all views share. Owned by the view's GsRenderer. Main thread.
class GsDeviceRenderer {
public:
    GsDeviceRenderer(const ZxGsDCRect& view, const ZxGsDCRect& device, uint32_t deviceKind);

    void end(GsView* view);

    /// True when the rectangle is new and belongs to a window.
    bool setClippedRect(const ZxGsDCRect& view, const ZxGsDCRect& device);
    /// Empty (left above right) while the view lies outside the device.
    const ZxGsDCRect& rectangle() const { return m_rectangle; }
    uint32_t deviceKind() const { return m_deviceKind; }
    KV_Renderer_Data* rendererData() const { return m_rendererData.object(); }

    GsShadingState shadingState;

private:
    KV_Handle<KV_Renderer_Data> m_rendererData;
    ZxGsDCRect m_rectangle;
    uint32_t m_deviceKind;
};

/// Brackets the draw passes of one view and runs their scene walks. Made by the device, owned by the view. Main thread.
class GsRenderer : public GsRenderPass {
public:
    GsRenderer(const ZxGsDCRect& view, const ZxGsDCRect& device, uint32_t deviceKind);

    void begin();
    void end();
    /// One scene walk; none while the drawing stage or the diagnostics forbid it.
    void traverse(const std::function<void(GsView&)>& walk);

    void setView(GsView* view) { m_view = view; }
    GsView* view() const { return m_view; }
    GsDeviceRenderer& device() { return m_device; }
    const GsDeviceRenderer& device() const { return m_device; }
    const ZxGsDCRect& rectangle() const { return m_device.rectangle(); }

private:
    GsView* m_view = nullptr;
    GsDeviceRenderer m_device;
};
