#pragma once

#include "drawables/attributes/GsAttributes.h"
#include "host/ZxCmColor.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGiToneOperatorParameters.h"

#include <optional>

/// What a viewport says about all that is shown in it.
struct GsViewportRecord {
    ZxDbObjectId sun, visualStyle, background, renderEnvironment, renderSettings, sceneStyle;
    bool defaultLightingOn = false;
    uint32_t defaultLightingType = 1;
    std::optional<ZxCmColor> ambientColor; ///< none: the view's own ambient light holds
    // 0 leaves the light as it is.
    float brightness = 0;
    float contrast = 0;
    ZxGiPhotographicExposureParameters exposure;
};
using GsViewportAttribute = GsValueAttribute<GsViewportRecord, GsDrawableType::ViewportAttribute>;
