#pragma once

#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

#include <cstdint>

/// What a ray-traced picture is to become. Plain value, handed to the draw thread.
struct RenderSettingData {
    uint32_t mode = 0; ///< 1: renders for a time, else up to a level
    uint32_t goal = 0; ///< seconds
    uint32_t completionLevel = 5;

    struct Quality {
        uint32_t option = 0;
        uint32_t lightAndMaterialAccuracy = 1; ///< 0: light-weight
        float precision = 1.0f;
        uint32_t filterType = 0;
        float filterWidth = 1.0f;
        float filterHeight = 1.0f;
        VYR::Objects::AutoPtr<VYR::Objects::ARefCounted> shared;

        bool operator==(const Quality&) const = default;
    };
    Quality quality;
};
