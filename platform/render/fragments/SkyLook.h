// How the sky looks along a direction; shared by all ways of drawing it.
#pragma once

#include <algorithm>
#include <cmath>

#include "render/geometry/Vec.h"

namespace VYR::Graphics {

struct SkyLook {
    static constexpr float kGlow = 0.6f; ///< radius of the sun's glow, in radians

    float3 Ground{0.4f, 0.4f, 0.4f};
    /// The horizon counts in tenths of the way up, as its blur does; haze from 0 to 15.
    float Horizon = 0, Blur = 0, Haze = 0, Saturation = 1, Brightness = 1;
    float3 Night;
    float3 ToSun{0, 0, 1};
    bool YIsUp = false;
    float DiskStrength = 1, DiskScale = 1, Glow = 1;

    /// Radius of the sun's disk in radians. The real one has half a degree across.
    float Disk() const { return std::clamp(0.0047f * DiskScale, 0.001f, 0.3f); }

    float3 Along(const float3& way) const {
        // Dawn and dusk last while the sun is near the horizon.
        const float clear = Clear(way), day = std::clamp(Up(ToSun) * 5 + 0.8f, 0.0f, 1.0f);
        float3 seen = Ground * (1 - clear);
        if (clear > 0)
            seen = seen + Sky(way, Up(way) - Horizon * 0.1f) * clear;
        return seen * day + Night * (1 - day);
    }
    /// 0 on the ground, 1 in the sky.
    float Clear(const float3& way) const {
        const float rise = Up(way) - Horizon * 0.1f, blur = Blur * 0.1f;
        return blur > 0 ? std::clamp(0.5f + rise / (2 * blur), 0.0f, 1.0f) : rise < 0 ? 0.0f : 1.0f;
    }

private:
    float Up(const float3& direction) const { return YIsUp ? direction.y : direction.z; }
    float3 Sky(const float3& way, float rise) const {
        const float3 pale(0.78f, 0.86f, 0.95f), deep(0.16f, 0.35f, 0.70f), sun(1, 0.93f, 0.8f);
        const float t = std::sqrt(std::clamp(rise, 0.0f, 1.0f)) * (1 - std::clamp(Haze / 15, 0.0f, 1.0f));
        float3 sky = pale * (1 - t) + deep * t;
        const float grey = Dot(sky, float3(0.3f, 0.59f, 0.11f)), saturation = std::max(Saturation, 0.0f);
        sky = (float3(grey, grey, grey) * (1 - saturation) + sky * saturation) * Brightness;
        const float away = std::acos(std::clamp(Dot(way, ToSun), -1.0f, 1.0f));
        if (away < kGlow) {
            const float near = 1 - away / kGlow, disk = std::clamp((1.1f - away / Disk()) * 5, 0.0f, 1.0f);
            sky = sky +
                  sun * (0.3f * std::max(Glow, 0.0f) * near * near * near + 0.6f * std::max(DiskStrength, 0.0f) * disk);
        }
        for (int i = 0; i < 3; ++i)
            sky[i] = std::clamp(sky[i], 0.0f, 1.0f);
        return sky;
    }
};

} // namespace VYR::Graphics
