/// Sun and sky of a background.
#pragma once
#include "host/ZxCmColor.h"
#include "host/ZxGeVector3d.h"
#include <cstdint>

struct ZxGiSkyParameters {
    ZxCmColor groundColor{120, 120, 110}, nightColor{10, 14, 30};
    double multiplier = 1, haze = 0, horizonHeight = 0, horizonBlur = 0.1;
    ZxGeVector3d sunDirection{0, 0, -1};
    double sunDiskIntensity = 1, sunDiskScale = 1, sunGlowIntensity = 1, furtherValue = 0;
    bool furtherFlag = false;
    double saturation = 1;
    bool illumination = false;

    /// Only read for a photometric sun.
    uint16_t sunShadowSamples = 16;
    double sunScalar1 = 0, sunScalar2 = 0;
    bool skyIlluminationOn = false;
};
