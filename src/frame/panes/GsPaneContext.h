#pragma once

#include "frame/panes/Pane.h"
#include "styles/GsVisualStyleEx.h"

class GsDrawDevice;
class GsDrawView;

/// The frame of a draw view, as the panes and agents of this system see it. Found on the draw context under
/// "PaneContext". Draw thread.
class GsPaneContext : public VYR::Tessaro::PaneContext {
public:
    GsDrawView* view = nullptr;
    GsDrawDevice* device = nullptr;
    GsVisualStyleEx extendedStyle;
    bool interactiveRender = false; ///< the ray tracer draws the scene; the main pane gives its depth only
    VYR::Graphics::ScriptInterpreter* interpreter = nullptr; ///< while a pane draws

    // From the main pane for those above it.
    VYR::Objects::AutoPtr<VYR::Devices::ATarget> mainColor, mainDepth;

    bool isSpriteTransformChanged = false; ///< while the sprite pane draws
};
