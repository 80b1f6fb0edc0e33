#pragma once

#include "common/GsChangeCounter.h"
#include "frame/GsDrawCamera.h"
#include "frame/GsDrawLighting.h"
#include "frame/GsDrawSceneStyle.h"
#include "older/KV_Contour_Set.h"
#include "older/KV_Values.h"
#include "render/geometry/Curve.h"
#include "render/objects/ArrayList.h"
#include "render/objects/AutoPtr.h"
#include "styles/GsVisualStyle.h"
#include "worlds/GsObjectManager.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

namespace Imvo {
class Image;
}
struct GsClipSet;
class GsDrawDevice;
class GsDrawSelector;
class GsPaneSet;
class GsProgressiveRender;
class GsSelectionRendererData;
class GsTsSelectionDeque;
class GsView;
class ZxQorSelectionRequest;

/// What the draw thread keeps for one host view: camera, worlds, panes and appearance. Made by the view and handed to
/// its draw device; from then on the draw thread's, which deletes it (GsDrawThread::eraseDrawView).
class GsDrawView {
public:
    /// Left, top, right, bottom in pixels of the device, y down.
    using Rectangle = std::array<float, 4>;
    static constexpr uint32_t kWorldTypes = 22;

    /// The host view is only handed on.
    explicit GsDrawView(GsView* hostView, GsDrawDevice* device = nullptr, int32_t number = 0, bool visible = true,
                        bool interactive = false);
    ~GsDrawView();
    GsDrawView(const GsDrawView&) = delete;

    /// Null once the host view is gone.
    GsView* hostView() const { return m_hostView; }
    void unlinkHostView() { m_hostView = nullptr; }
    /// Null after the device has let go of its views.
    GsDrawDevice* device() const { return m_device; }
    void setDevice(GsDrawDevice* device) { m_device = device; }
    /// The host's number of the view.
    int32_t number() const { return m_number; }

    // Worlds
    /// Remakes object managers and panes. `newWorlds`: the worlds start empty.
    void reset(bool newWorlds);
    /// Before the virtual device goes.
    void releaseDeviceResources();
    /// Null before the first reset.
    GsObjectManager* objectManager(uint32_t worldType) const { return m_objectManagers[worldType].get(); }
    /// Those of the worlds that have a group for each sprite model.
    std::vector<GsSpriteOM*> spriteManagers() const;
    /// Lets pending changes into the worlds and, for a frame, brings style and lights up to date.
    void syncChanges(bool forFrame);
    GsPaneSet* panes() const { return m_panes.get(); }

    // Camera and rectangles
    GsDrawCamera& camera() { return m_camera; }
    /// As if the window were large enough for all of the view.
    GsDrawCamera wholeCamera() const;
    void setCamera(const GsDrawCameraGeometry& geometry, const GsDrawCameraViewport& viewport);
    const Rectangle& viewport() const { return m_viewport; }
    /// The visible region becomes the same.
    void setViewport(const Rectangle& rectangle);
    bool hasViewport() const { return m_hasViewport; }
    const Rectangle& visibleRegion() const { return m_visibleRegion; }
    /// Where it begins, from the viewport's upper left corner: the panes' pictures do, too.
    std::array<int, 2> startOfRegion() const {
        return {int(m_visibleRegion[0] - m_viewport[0]), int(m_visibleRegion[1] - m_viewport[1])};
    }
    void setVisibleRegion(const Rectangle& rectangle);
    void deviceResized() { clampVisibleRegion(); }
    /// Outlines that the picture is cut to; none: the whole region.
    const VYR::Objects::_ArrayList<VYR::Objects::AutoPtr<VYR::Objects::Curve<float>>>& curves() const {
        return m_curves;
    }
    void setClipRegion(const KV_Contour_Set& region);
    /// Empties those of some rows of pixels that lie outside the clip region. The first one lies at x and y, counted
    /// from the viewport's upper left corner; `pitch` pixels further on the next row begins.
    void cutToClipRegion(uint32_t* pixels, int width, int height, ptrdiff_t pitch, int x, int y) const;
    /// A part of the viewport, in pixels from its upper left corner: left, top, right and bottom. The image has 32 bits
    /// a pixel.
    void copyPicture(VYR::Devices::ATarget& picture, Imvo::Image& image, const std::array<int32_t, 4>& part,
                     bool upsideDown) const;
    /// That area of the device, given like a viewport, is left out besides; none: all is drawn again.
    void leaveOut(const std::optional<Rectangle>& area);
    void setGlobalClippingPlanes(const GsClipSet& planes);

    // Appearance
    GsDrawSceneStyle& sceneStyle() { return m_sceneStyle; }
    const GsDrawSceneStyle& sceneStyle() const { return m_sceneStyle; }
    GsDrawLighting& lighting() { return m_lighting; }
    const GsVisualStyleProps& visualStyle() const { return m_visualStyle; }
    const GsVisualStyleEx& extendedStyle() const { return m_extendedStyle; }
    void setVisualStyle(const GsVisualStyleProps& style, const GsVisualStyleEx& extension);
    uint32_t foregroundColor() const { return m_foregroundColor; } ///< 0xAARRGGBB
    void setForegroundColor(uint32_t argb);
    /// Whether views below show through.
    bool isTransparent() const { return m_transparent; }
    void setTransparency(bool on);
    bool isVisible() const { return m_visible; }
    void show(bool on) { m_visible = on; }
    bool isInteractive() const { return m_interactive; }
    void setInteractive(bool on) { m_interactive = on; }
    bool isDrawOrder() const { return m_drawOrder; }
    void setDrawOrder(bool on);
    /// The ray tracer draws the main pane.
    bool isInteractiveRender() const { return m_interactiveRender; }
    void setInteractiveRender(bool on);
    bool isDrawing() const { return m_drawing; }
    /// Made when it is first asked for.
    GsProgressiveRender& progressiveRender();
    /// The view leaves its window: pictures that were asked for until now come to an end. Any thread.
    void abandonPictures() { ++m_abandonments; }
    /// A picture is wanted as long as this stays the same. Any thread.
    uint32_t abandonments() const { return m_abandonments; }
    /// May be null.
    VYR::Objects::APlaneSetBase* clippingPlanes() const { return m_clippingPlanes.Get(); }

    /// A pick. Its end always arrives in the deque. Body: GsDrawSelector.cpp.
    void select(ZxQorSelectionRequest& request, GsSelectionRendererData& data, GsTsSelectionDeque& results);

    std::atomic<uint64_t> cameraStamp{0}; ///< of the last camera that the view posted
    uint64_t defaultLightingStamp = 0;    ///< of the last default lights that the view posted; main thread

    /// Background colour and contrast region. The view writes them while it draws a pass, the draw thread reads them.
    struct FrameColors {
        std::array<float, 4> background = {0, 0, 0, 1};
        bool hasContrastRegion = false;
        uint32_t contrastColor = 0;                         ///< 0xAARRGGBB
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

private:
    friend class GsDrawDevice; // draws the frame and runs the fades
    struct Fade {
        double start = 0;
        double duration = 0;
        float exponent = 1;
    };
    void resetObjectManagers(bool newWorlds);
    void placeCamera();
    void clampVisibleRegion();
    void updateOutlines();
    void addOutline(int count, const KV_Point_D* points);

    std::atomic<GsView*> m_hostView;
    GsDrawDevice* m_device;
    int32_t m_number;
    std::array<std::unique_ptr<GsObjectManager>, kWorldTypes> m_objectManagers;
    std::unique_ptr<GsPaneSet> m_panes;
    std::unique_ptr<GsDrawSelector> m_selector;
    std::unique_ptr<GsProgressiveRender> m_progressiveRender;
    GsDrawCamera m_camera;
    GsDrawCameraGeometry m_geometry; ///< what the host set, for the whole viewport
    GsDrawCameraViewport m_field;
    GsDrawSceneStyle m_sceneStyle;
    GsDrawLighting m_lighting;
    GsVisualStyleProps m_visualStyle;
    GsVisualStyleEx m_extendedStyle;
    Rectangle m_viewport{0, 0, 1, 1};
    Rectangle m_wantedRegion{0, 0, 1, 1}; ///< before it is cut to the window
    Rectangle m_visibleRegion{0, 0, 1, 1};
    std::array<float, 2> m_outlineOffset{};
    KV_Contour_Set m_clipRegion;
    std::optional<Rectangle> m_leftOut;
    VYR::Objects::AutoPtr<VYR::Objects::APlaneSetBase> m_clippingPlanes; ///< outlive the panes
    VYR::Objects::_ArrayList<VYR::Objects::AutoPtr<VYR::Objects::Curve<float>>> m_curves;
    uint32_t m_foregroundColor = 0xFFFFFFFF;
    bool m_drawing = false;
    bool m_drawOrder;
    bool m_visible;
    bool m_transparent;
    bool m_interactive;
    bool m_interactiveRender = false;
    std::atomic<uint32_t> m_abandonments{0};
    bool m_hasViewport = false;
    std::optional<Fade> m_fade;
    float m_fadeValue = 1; ///< of the last picture

    mutable std::mutex m_colorsMutex;
    FrameColors m_colors;
};
