#pragma once

#include "frame/GsDrawSceneStyle.h"
#include "render/Forward.h"

class GsDrawLighting;
class GsDrawView;
namespace VYR::Lumex {
class ALumexFragment;
}

// A draw view's surroundings in the ray tracer's terms. Draw thread.

/// Gives the lights what the tracer needs beside them: how soft their shadows are.
void setLumexLightAttributes(VYR::Devices::GraphicScheme& scheme);
/// Exposes like the photograph that the scene style describes.
void setLumexCameraAttributes(VYR::Devices::ARenderCamera& camera, const GsDrawSceneStyle::Data::Exposure& exposure);
/// The view's background, for a picture of that size.
void updateLumexEnvironment(const GsDrawView& view, VYR::Lumex::ALumexFragment& fragment, int32_t width,
                            int32_t height);
