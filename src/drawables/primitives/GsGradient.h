#pragma once

#include "common/GsColorMath.h"

/// How the colours of a filled area run from its first to its second.
struct GsGradient {
    uint32_t kind = 0; ///< as the host counts them, 0 to 8
    uint32_t colorCount = 0;
    std::array<GsRgb, 2> colors = {};
    float shift = 0;
    double angle = 0;
};
