#pragma once

#include "common/GsPtr.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector3d.h"
#include "view/GsLocaleStrategy.h"

#include <cstdint>

// What a view tells the draw thread about its camera.

struct GsDrawCameraGeometry {
    GsPtr<GsLocaleStrategy> localeStrategy;
    ZxGePoint3d eye{0, 0, -5};
    ZxGePoint3d target;
    ZxGeVector3d up{0, 1, 0};
    double nearFraction = 0.05; ///< of the distance from eye to target
    bool perspective = true;
    bool notMirrored = false;
};

struct GsDrawCameraViewport {
    double fieldWidth = 1.0;
    double fieldHeight = 1.0;
    int32_t pixelWidth = 0;
    int32_t pixelHeight = 0;
    bool stretch = false; ///< the field fills the viewport whatever its aspect
};
