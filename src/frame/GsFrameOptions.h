#pragma once

#include "render/geometry/Vec.h"

#include <atomic>

/// Process-wide switches of the option commands that decide how frames are composed. Written by diagnostic commands on
/// the main thread, read by the draw thread.
struct GsFrameOptions {
    std::atomic<bool> depthOfField{false};
    std::atomic<bool> fxaa{false};
    std::atomic<bool> highlightEdit{false};  ///< highlight looks come from files
    std::atomic<bool> simpleHighlight{true}; ///< plain colours where the device has no halos
    std::atomic<bool> orderIndependentTransparency{false};
    /// Set by the panes: shadows fall on the ground only, read by GsDisableShadowAgent.
    std::atomic<bool> sceneShadowsSuppressed{false};
};
inline constinit GsFrameOptions frameOptions;

/// How a scene mirrors in its ground plane.
struct GsReflectionLook {
    enum Mode { kFull, kConstant, kAngle, kDistance };
    VYR::Objects::float3 color{1, 1, 1};
    float saturation = 0.8f;
    VYR::Objects::float2 intensity{0, 0.25f};
    int intensityMode = kAngle;
    VYR::Objects::int2 blurAmount{2, 4};
    int blurMode = kAngle;
    VYR::Objects::float2 range{0, 1};
};
/// For all views. Draw thread; diagnostic commands change it there.
inline GsReflectionLook reflectionLook;
