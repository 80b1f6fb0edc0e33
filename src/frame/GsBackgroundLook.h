#pragma once

#include "render/geometry/Vec.h"

#include <array>
#include <cstdint>
#include <string>
#include <variant>

/// What a background looks like, as plain values for the draw thread. Colours are 0x00RRGGBB.
namespace GsBackgroundLooks {
struct Solid {
    bool operator==(const Solid&) const = default;
};
struct Gradient {
    uint32_t top = 0, middle = 0, bottom = 0;
    double rotation = 0; ///< degrees
    double height = 0;   ///< of the middle band; not above 0: two colours
    bool operator==(const Gradient&) const = default;
};
struct Image {
    std::wstring file;
    bool fitToScreen = true, keepAspect = true, tiling = true;
    VYR::Objects::float2 offset, scale;
    bool operator==(const Image&) const = default;
};
struct GroundPlane {
    uint32_t skyTop = 0, skyBottom = 0;
    bool groundVisible = false;
    std::array<uint32_t, 3> ground{};
    std::array<float, 3> positions{}; ///< of the ground's colours, as parts of the view's height
    bool cameraBelowGround = false;
    bool operator==(const GroundPlane&) const = default;

    /// The part of the view that shows the ground: left, upper edge, width, height as parts of the view's.
    VYR::Objects::float4 region() const {
        const auto [p1, p2, p3] = positions;
        return cameraBelowGround ? VYR::Objects::float4(0, 0, 1, 1 - p3) : VYR::Objects::float4(0, 1 - p1, 1, p1);
    }
    /// Where its colours stand, from the lower edge of that part.
    std::array<float, 3> stops() const {
        const auto [p1, p2, p3] = positions;
        return cameraBelowGround ? std::array{p1 - p3, p2 - p3, 0.0f} : std::array{1.0f, p2 + 1 - p1, p3 + 1 - p1};
    }
};
struct Sky {
    float multiplier = 1, haze = 0, redBlueShift = 0, saturation = 1, horizonHeight = 0, horizonBlur = 0;
    uint32_t groundColor = 0, nightColor = 0;
    VYR::Objects::double3 sunDirection{0, 0, 1};
    float sunDiskIntensity = 1, sunDiskScale = 1, sunGlowIntensity = 1;
    bool yIsUp = false;
    bool illumination = false; ///< lights a ray-traced scene
    bool operator==(const Sky&) const = default;
};

/// A picture all around the scene that lights it where rays are followed; beside any of the others.
struct Surroundings {
    std::wstring file;   ///< empty: none
    double rotation = 0; ///< degrees about the vertical
    bool isSeen = false;
    bool operator==(const Surroundings&) const = default;
};
} // namespace GsBackgroundLooks

/// Empty: the view has no background of its own.
using GsBackgroundLook = std::variant<std::monostate, GsBackgroundLooks::Solid, GsBackgroundLooks::Gradient,
                                      GsBackgroundLooks::Image, GsBackgroundLooks::GroundPlane, GsBackgroundLooks::Sky>;
