/*
 * Mixes colours, converts between RGB and HSL, and builds tints and paler shades by swapping or
 * scaling HSL parts. The cached functions keep their answers per thread, so they need no lock.
 */
#include "common/GsColorMath.h"

#include "common/GsRecentAnswers.h"

#include <algorithm>

namespace {

/// The hue in sixths of a turn.
float hueToRgb(float m1, float m2, float hue) {
    // Callers pass 6h - 2 to 6h + 2, which for h from 0 to 1 is -2 to 8, so one turn either way is
    // enough.
    if (hue < 0)
        hue += 6;
    if (hue >= 6)
        hue -= 6;
    if (hue < 1)
        return m1 + (m2 - m1) * hue;
    if (hue < 3)
        return m2;
    return hue < 4 ? m1 + (m2 - m1) * (4 - hue) : m1;
}

} // namespace

void blendColor(float t, const GsRgb& background, GsRgb& color) {
    // Negated so that NaN leaves the colour alone, too.
    if (!(t > 0 && t < 1))
        return;
    for (int i = 0; i < 3; ++i)
        color[i] = t * color[i] + (1 - t) * background[i];
}

std::array<float, 3> rgbToHsl(const GsRgb& rgb) {
    const auto [r, g, b] = rgb;
    const float high = std::max({r, g, b}), low = std::min({r, g, b}), lightness = (high + low) / 2;
    // Greys have no hue, and their range of 0 would be a divisor below.
    if (high == low)
        return {0, 0, lightness};
    const float range = high - low;
    const float saturation = range / (lightness <= 0.5f ? high + low : 2 - high - low);
    // For (1, 0, 0.5) red is highest: (0 - 0.5) / 1 = -0.5, wrapped to 5.5 sixths, about 0.917
    // turns.
    const float hue = high == r ? (g - b) / range : high == g ? 2 + (b - r) / range : 4 + (r - g) / range;
    return {(hue < 0 ? hue + 6 : hue) / 6, saturation, lightness};
}

GsRgb hslToRgb(const std::array<float, 3>& hsl) {
    const auto [h, s, l] = hsl;
    if (s == 0)
        return {l, l, l};
    const float m2 = l < 0.5f ? l * (1 + s) : l + s - l * s, m1 = 2 * l - m2;
    return {hueToRgb(m1, m2, 6 * h + 2), hueToRgb(m1, m2, 6 * h), hueToRgb(m1, m2, 6 * h - 2)};
}

GsRgb cachedTintedColor(const GsRgb& base, const GsRgb& tint) {
    thread_local GsRecentAnswers<std::array<GsRgb, 2>, GsRgb> recent;
    return recent.get({base, tint}, [](const std::array<GsRgb, 2>& colors) {
        // A grey tint has saturation 0 and so gives a grey.
        const auto hue = rgbToHsl(colors[1]);
        return hslToRgb({hue[0], hue[1], rgbToHsl(colors[0])[2]});
    });
}

GsRgb cachedDesaturatedColor(const GsRgb& color) {
    thread_local GsRecentAnswers<GsRgb, GsRgb> recent;
    return recent.get(color, [](const GsRgb& rgb) {
        auto hsl = rgbToHsl(rgb);
        hsl[1] *= 0.7f;
        return hslToRgb(hsl);
    });
}
