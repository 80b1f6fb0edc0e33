/*
 * Keeps up to 256 colours in place, so a palette never depends on the array it was made from.
 */
#pragma once

#include "common/GsRefCounted.h"

#include <algorithm>
#include <array>
#include <cstdint>

/// 256 colours at most, blue first. Never changes once shared.
class GsColorPalette : public GsRefCounted {
public:
    GsColorPalette() = default;
    GsColorPalette(const uint32_t* given, int32_t n) : count(std::min(n, 256)) {
        if (n >= 1)
            std::copy_n(given, count, colors.begin());
    }
    // The base is default-constructed here, not copied, so the other's references don't count for
    // the copy.
    GsColorPalette(const GsColorPalette& other) : GsColorPalette(other.colors.data(), other.count) {}

    std::array<uint32_t, 256> colors = {};
    int32_t count = 0;
};
