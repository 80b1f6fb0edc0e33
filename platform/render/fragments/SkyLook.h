// How the sky looks along a direction; shared by all ways of drawing it.
#pragma once

#include <algorithm>
#include <cmath>

#include "render/geometry/Vec.h"

namespace VYR::Graphics {

struct SkyLook {
    float3 Ground{0.4f, 0.4f, 0.4f};
    /// The horizon counts in tenths of the way up, as its blur does; haze from 0 to 15.
    float Horizon = 0, Blur = 0, Haze = 0, Saturation = 1, Brightness = 1;

    float3 Along(float up) const {
        const float rise = up - Horizon * 0.1f, blur = Blur * 0.1f;
        const float clear = blur > 0 ? std::clamp(0.5f + rise / (2 * blur), 0.0f, 1.0f) : rise < 0 ? 0.0f : 1.0f;
        if (clear <= 0)
            return Ground;
        const float3 pale(0.78f, 0.86f, 0.95f), deep(0.16f, 0.35f, 0.70f);
        const float t = std::sqrt(std::clamp(rise, 0.0f, 1.0f)) * (1 - std::clamp(Haze / 15, 0.0f, 1.0f));
        float3 sky = pale * (1 - t) + deep * t;
        const float grey = Dot(sky, float3(0.3f, 0.59f, 0.11f)), saturation = std::max(Saturation, 0.0f);
        sky = (float3(grey, grey, grey) * (1 - saturation) + sky * saturation) * Brightness;
        for (int i = 0; i < 3; ++i)
            sky[i] = std::clamp(sky[i], 0.0f, 1.0f) * clear + Ground[i] * (1 - clear);
        return sky;
    }
};

} // namespace VYR::Graphics
