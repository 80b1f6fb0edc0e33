#pragma once

#include "frame/panes/GsFrameStatistics.h"
#include "render/Forward.h"
#include "render/objects/AutoPtr.h"
#include "styles/GsVisualStyle.h"

#include <array>
#include <cstdint>
#include <map>
#include <memory>

class GsDrawView;
class GsGraphicsPane;
class GsLumexPane;
class GsMainPane;
namespace VYR::Tessaro {
class HudNode;
class PaneList;
} // namespace VYR::Tessaro

/// Composes the picture of one draw view from its panes, in their order. Owned by the draw view; draw thread.
class GsPaneSet {
public:
    enum PaneId {
        kMain,
        kRayTrace,
        kSprite,
        kDirect,
        kTransient,
        kTransientHalo,
        kHalo,
        kRolloverHalo,
        kLegacyHighlight,
        kTopMostBelow,
        kSymbols,
        kTopMostAbove,
        kContrast,
        kHud,
        kPaneCount
    };

    /// Registers with the view's object managers: they must outlive the pane set or have been replaced before.
    GsPaneSet(VYR::Devices::AVirtualDevice* device, GsDrawView& view, bool drawOrder, bool keepRayTrace);
    GsPaneSet(const GsPaneSet&) = delete;
    ~GsPaneSet();

    /// One frame of the view into its device's presentable target. Fade: how much of the picture covers what is there.
    void draw(GsDrawView& view, float fade);

    /// Render types that no pane draws are ignored.
    void invalidatePane(uint32_t renderType);
    void invalidateMainPane();
    /// Visible region: minX, minY, maxX, maxY in device pixels, both ends included.
    void setRegion(const std::array<float, 4>& region) { m_region = region; }
    /// The view's composed picture; null before the first frame.
    VYR::Devices::ATarget* colorTarget() const;
    void setClippingPlanes(const VYR::Objects::AutoPtr<VYR::Objects::APlaneSetBase>& planes);
    void setMainUpdateRect(const std::array<float, 4>& rectangle) { m_mainUpdateRect = rectangle; }
    /// The styles that occur in the view, by their ids: render type 0 main, 1 sprites.
    void setStyleIdMap(uint32_t renderType, const std::map<uint8_t, GsVisualStyleEx>& styles);
    bool isRayTraceEnabled() const;
    void setInteractiveRender(bool on);
    GsLumexPane* rayTracePane() const;
    void refineRayTrace();
    /// Lines where bodies meet, as the last frame showed them; null without any.
    const VYR::Graphics::ARenderList* intersectionEdges() const;
    /// Sub-worlds of the sprites moved.
    void spriteTransformChanged();

    /// Overlay with frame rates; 0 is off. From level 4 on with the versions of system and device and with counters.
    void setStatisticsLevel(uint32_t level) { m_statisticsLevel = level; }

    /// May be null.
    GsGraphicsPane* pane(PaneId id) const { return m_panes[id].Get(); }
    VYR::Tessaro::PaneList& list() { return *m_list; }

private:
    enum HudSlot { kRates, kVersion, kCounters, kHudSlots };
    GsMainPane* mainPane() const;
    void drawStatistics();
    bool hasHud() const;
    /// Shows or hides a block of the overlay.
    void updateHudSlot(HudSlot slot, bool shown, uint32_t placement, const std::wstring& text);
    std::wstring versionText() const;

    GsDrawView& m_view;
    GsVisualStyle m_style; ///< as last drawn
    std::array<VYR::Objects::AutoPtr<GsGraphicsPane>, kPaneCount> m_panes;
    std::unique_ptr<VYR::Tessaro::PaneList> m_list;
    std::array<float, 4> m_region = {0, 0, 1, 1};
    uint32_t m_statisticsLevel = 0;
    GsFrameStatistics m_statistics;
    std::array<VYR::Objects::AutoPtr<VYR::Tessaro::HudNode>, kHudSlots> m_hud;
    std::array<float, 4> m_mainUpdateRect = {0, 0, 0, 0};
};
