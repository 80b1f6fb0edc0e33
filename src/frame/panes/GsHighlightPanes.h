#pragma once

#include "frame/panes/GsContentPanes.h"

// The panes of what is highlighted, on top of the scene. Owned by the pane set; draw thread.

/// Draws in one colour, with a halo, whatever its worlds hold: faces, lines and points in a world each.
class GsHighlightHaloPane final : public GsGraphicsPane {
public:
    enum HaloKind { kSelection = 0, kRollover = 1, kTransient = 2 };

    /// The managers but the first may be null.
    GsHighlightHaloPane(VYR::Devices::AVirtualDevice* device, VYR::Graphics::IObjectManager* faces,
                        VYR::Graphics::IObjectManager* lines, VYR::Graphics::IObjectManager* vertices, HaloKind kind);

    ~GsHighlightHaloPane() override;

    void DrawWorlds(VYR::Graphics::ScriptInterpreter& interpreter, VYR::Tessaro::PaneContext& context) override;
    void prepareDraw(GsPaneContext& context) override;
    void finishDraw(GsPaneContext& context) override;
    bool updateFragmentWrapper(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                               const GsDrawSceneStyle& scene) override;

protected:
    void releaseTargets() override;

private:
    VYR::Graphics::IObjectManager *const m_faces, *const m_lines, *const m_vertices;
    const HaloKind m_haloKind;
    VYR::Objects::AutoPtr<VYR::Devices::ATarget> m_drawing; ///< without the picture below
    GsDepthStencilStateModifier m_depthState;
};

/// Draws highlighted lines as they are styled.
class GsHighlightLegacyPane final : public GsOverPane {
public:
    GsHighlightLegacyPane(VYR::Devices::AVirtualDevice* device, VYR::Graphics::IObjectManager* manager)
        : GsOverPane(L"HighlightLegacy", device, manager, 1, false) {}

    void prepareDraw(GsPaneContext& context) override;
    void finishDraw(GsPaneContext& context) override;
    bool updateFragmentWrapper(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                               const GsDrawSceneStyle& scene) override;

private:
    bool m_isLegacy = false; ///< the host's switch that the wrapper was made for
    GsDepthStencilStateModifier m_depthState;
};
