#pragma once

#include "common/GsPtr.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector3d.h"
#include "view/GsLocaleStrategy.h"

#include <cstdint>

/// Camera of a draw view as the host describes it. Plain values.
struct GsDrawCameraGeometry {
    GsPtr<GsLocaleStrategy> localeStrategy;
    ZxGePoint3d eye{0, 0, -5};
    ZxGePoint3d target{0, 0, 0};
    ZxGeVector3d up{0, 1, 0};
    double nearFraction = 0.05; ///< near plane of a perspective, as a part of the distance to the target
    bool perspective = true;
    bool rightHanded = false;
};

/// The visible field at the target, in world units and in pixels.
struct GsDrawCameraViewport {
    double fieldWidth = 1.0;
    double fieldHeight = 1.0;
    int32_t pixelWidth = 0;
    int32_t pixelHeight = 0;
    bool keepAspect = false;
};
