#pragma once

#include "frame/panes/GsMainPane.h"

/// The ray-traced picture of the scene, over the depth that the main pane draws meanwhile. Enabled only while the view
/// is rendered interactively. Owned by the pane set; draw thread.
class GsLumexPane final : public GsToneMappingPane {
public:
    GsLumexPane(VYR::Devices::AVirtualDevice* device, VYR::Graphics::IObjectManager* manager)
        : GsToneMappingPane(L"Lumex Pane", device, manager) {}
    /// Without a picture from the ray tracer nothing is drawn.
    void Draw(VYR::Graphics::ScriptInterpreter& interpreter, VYR::Tessaro::PaneContext& context) override {
        if (Fragment())
            GsToneMappingPane::Draw(interpreter, context);
    }
    void Invalidate() override {
        if (!IsEnabled())
            return;
        GsToneMappingPane::Invalidate();
        m_restartNeeded = true;
    }

private:
    bool m_restartNeeded = false; ///< the scene changed under the ray tracer
};
