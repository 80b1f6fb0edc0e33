#pragma once

#include <atomic>

/// How the new picture of a view comes in over the old one. The diagnostic commands write, the draw thread reads.
struct GsFadeSettings {
    std::atomic<bool> enabled{false};
    std::atomic<float> exponent{0.5f};
    std::atomic<float> duration{0.5f}; ///< seconds
};
inline GsFadeSettings gsFadeSettings;
