#pragma once

#include <atomic>
#include <cstdint>

/// What diagnostic commands try out while content is drawn. Written on the main thread, read by whoever builds content.
struct GsDiagnosticSwitches {
    /// The kinds of lines that can be smoothed, in the order of the command.
    enum LineKind : uint32_t {
        kCircle = 0x1,
        kCircularArc = 0x2,
        kEllipse = 0x4,
        kEllipticalArc = 0x8,
        kLinestrip = 0x10,
        kPolyline = 0x20,
        kRay = 0x40,
        kRenderBuffer = 0x80,
        kSpline = 0x100,
        kXline = 0x200,
        kAllLines = 0x3FF
    };
    std::atomic<uint32_t> smoothLines{0};
    /// Screen effects that a command gave a view stay, whatever its visual style says.
    std::atomic<bool> keepsScreenEffects{false};
    std::atomic<bool> premultipliedTextures{false};
    /// Lines that look alike are drawn together, whoever draws them.
    std::atomic<bool> linePools{false};
};
inline constinit GsDiagnosticSwitches diagnosticSwitches;
