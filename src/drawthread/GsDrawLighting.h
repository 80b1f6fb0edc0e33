#pragma once

#include "render/Forward.h"

#include <cstdint>

class GsDrawCamera;

/// The lights of a draw view, those of its scene and those that go with the camera.
class GsDrawLighting {
public:
    /// Draw thread, before each frame.
    void updateCamera(GsDrawCamera&) {}
    /// The default lights, placed relative to the camera, and whether they replace those of the scene.
    void setDefaultLighting(VYR::Devices::GraphicScheme*, bool) {}
    uint64_t stamp() const { return 0; }

    /// What a pane of that kind draws with; null: as before. Until the next update.
    VYR::Devices::GraphicScheme* graphicSchemeForPane(uint32_t paneKind) const { return nullptr; }
    /// Whether a light has a shadow map.
    bool hasShadowMaps() const { return false; }
    void updateShadowMaps(VYR::Graphics::ScriptInterpreter&, VYR::Devices::ARenderCamera*, VYR::Objects::IWorld*,
                          uint32_t shadowMode) {}
};
