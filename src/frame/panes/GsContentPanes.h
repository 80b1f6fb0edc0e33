#pragma once

#include "frame/panes/GsGraphicsPane.h"

// The panes of what is drawn besides the scene. Owned by the pane set; draw thread.

/// Content that goes over everything so far, with a depth of its own.
class GsOverPane : public GsGraphicsPane {
public:
    using GsGraphicsPane::GsGraphicsPane;
    void prepareDraw(GsPaneContext& context) override;
    void finishDraw(GsPaneContext& context) override;

private:
    VYR::Objects::AutoPtr<VYR::Devices::ATarget> m_contentDepth;
};

class GsDirectPane : public GsOverPane {
public:
    GsDirectPane(VYR::Devices::AVirtualDevice* device, VYR::Graphics::IObjectManager* manager, bool drawOrder,
                 const wchar_t* name = L"Direct Pane")
        : GsOverPane(name, device, manager, 2, true), m_drawOrder(drawOrder) {}
    bool updateFragmentWrapper(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                               const GsDrawSceneStyle& scene) override;

private:
    const bool m_drawOrder;
};

class GsSymbolsPane final : public GsOverPane {
public:
    GsSymbolsPane(VYR::Devices::AVirtualDevice* device, VYR::Graphics::IObjectManager* manager, bool drawOrder)
        : GsOverPane(L"Symbols Pane", device, manager, 2, true), m_drawOrder(drawOrder) {}
    bool updateFragmentWrapper(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                               const GsDrawSceneStyle& scene) override;

private:
    const bool m_drawOrder;
};

/// Content above or below the symbols, and what has to stand out from the background.
class GsContrastPane final : public GsOverPane {
public:
    GsContrastPane(const wchar_t* name, const VYR::Objects::UString* graph, VYR::Devices::AVirtualDevice* device,
                   VYR::Graphics::IObjectManager* manager, uint32_t kind)
        : GsOverPane(name, device, manager, kind, true), m_graph(graph) {}
    bool updateFragmentWrapper(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                               const GsDrawSceneStyle& scene) override;

private:
    const VYR::Objects::UString* const m_graph;
};

/// Models that move over the kept picture of the scene, within its depth.
class GsSpritePane final : public GsGraphicsPane {
public:
    GsSpritePane(VYR::Devices::AVirtualDevice* device, VYR::Graphics::IObjectManager* manager, bool drawOrder)
        : GsGraphicsPane(L"Sprite Pane", device, manager, 1, false), m_drawOrder(drawOrder) {}
    void prepareDraw(GsPaneContext& context) override;
    void finishDraw(GsPaneContext& context) override;
    bool updateFragmentWrapper(const GsVisualStyleProps& props, const GsVisualStyleEx& ex,
                               const GsDrawSceneStyle& scene) override;
    bool Hides() const override { return true; }
    /// Until the next drawing.
    void transformChanged() {
        m_transformChanged = true;
        Invalidate();
    }

private:
    const bool m_drawOrder;
    bool m_transformChanged = false;
};
