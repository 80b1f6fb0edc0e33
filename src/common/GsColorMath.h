#pragma once

#include <array>
#include <cstdint>

// Colours as red, green and blue from 0 to 1. Any thread.

using GsRgb = std::array<float, 3>;

/// Between 0 and 1 the colour becomes t x colour + (1 - t) x background.
void blendColor(float t, const GsRgb& background, GsRgb& color);
/// Hue in turns, saturation, lightness.
std::array<float, 3> rgbToHsl(const GsRgb& rgb);
GsRgb hslToRgb(const std::array<float, 3>& hsl);

/// Lightness of the base, hue and saturation of the tint. The last colours of each thread are remembered.
GsRgb cachedTintedColor(const GsRgb& base, const GsRgb& tint);
/// With 0.7 of its saturation; remembered as well.
GsRgb cachedDesaturatedColor(const GsRgb& color);

/// From 0xAARRGGBB.
constexpr GsRgb unpackRgb(uint32_t argb) {
    constexpr float kStep = 0.003921569f;
    return {float(argb >> 16 & 0xFF) * kStep, float(argb >> 8 & 0xFF) * kStep, float(argb & 0xFF) * kStep};
}
/// To 0xAARRGGBB; fractions are dropped.
constexpr uint32_t packColor(const GsRgb& rgb, float alpha) {
    const auto byte = [](float part) { return uint32_t(int32_t(part * 255.0f)) & 0xFF; };
    return byte(alpha) << 24 | byte(rgb[0]) << 16 | byte(rgb[1]) << 8 | byte(rgb[2]);
}
