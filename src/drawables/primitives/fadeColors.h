#pragma once

#include "older/KV_Values.h"

#include <array>
#include <span>

/// Fades own colours towards the background, by a factor between 0 and 1 (all background, none); they become opaque.
/// Does nothing at the ends of the range.
inline void fadeColors(std::span<KV_RGB32> colors, float factor, const std::array<float, 3>& background) {
    if (factor <= 0 || factor >= 1)
        return;
    const auto fade = [&](uint8_t own, float other) {
        return uint8_t((float(own) / 255 * factor + (1 - factor) * other) * 255);
    };
    for (KV_RGB32& color : colors)
        color = {fade(color.blue, background[2]), fade(color.green, background[1]), fade(color.red, background[0]),
                 255};
}
