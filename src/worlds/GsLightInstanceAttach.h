#pragma once

#include "common/GsNames.h"
#include "render/objects/ARefCounted.h"

#include <cstdint>

/// Shadow settings of a light, attached to its instance. Written before the draw thread sees the light.
struct GsLightInstanceAttach : VYR::Objects::ARefCounted {
    bool enabled = true;
    bool isSun = false;
    bool castsShadows = false;
    uint32_t shadowMapSize = 256;
    uint32_t shadowType = 0; ///< 0 sharp, 1 sampled over the light's area, 2 soft
    bool isAreaSampled = false;
    uint32_t softness = 0;
    float radius = 0; ///< of a lamp that has a size

    static const VYR::Objects::UString* key() { return GsName::LightInstanceAttach; }
};
