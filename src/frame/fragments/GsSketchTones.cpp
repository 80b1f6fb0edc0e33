/*
 * Draws a square picture of one tone in one of four patterns, pixel by pixel. GsSketchTone::of
 * picks the pattern function, which turns a place and a darkness into ink from 0 to 1, and packs
 * that ink as an opaque grey. No state is kept between calls.
 */
#include "frame/fragments/GsSketchTones.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

/// From 0 to 1, the same for the same place.
float grain(uint32_t x, uint32_t y) {
    // Unsigned overflow wraps, so the mixing is well defined for all inputs.
    uint32_t hash = x * 0x9E3779B1u ^ y * 0x85EBCA77u;
    hash = (hash ^ hash >> 15) * 0x2C1B3C6Du;
    return float((hash ^ hash >> 13) & 0xFFFF) / 65535;
}

/// How near a place is to the middle of lines that repeat after each step: 1 on them, 0 between them.
float onLine(float place, float step) { return std::abs(2 * (place / step - std::floor(place / step)) - 1); }

/// Ink where the nearness reaches so far, with soft edges.
float inkOf(float nearness, float share) { return std::clamp((nearness - (1 - share)) * 4 + 0.5f, 0.0f, 1.0f); }

float pencil(int x, int y, float darkness) {
    // The paper's grain catches the pencil along its strokes.
    const float stroke = grain(uint32_t(x + y) / 3 % 171, uint32_t(x - y + 1024) / 24 % 43);
    return std::clamp(darkness * 1.6f - 0.6f * (0.5f * stroke + 0.5f * grain(uint32_t(x), uint32_t(y))), 0.0f, 1.0f);
}
float crossedLines(int x, int y, float darkness) {
    constexpr float step = 16;
    const float first = inkOf(onLine(float(x + y), step), std::min(darkness, 0.5f));
    // The second set joins from tone 3 (3/7 = 0.43, share 0.13), while the first stops widening at
    // half.
    const float second = darkness > 0.4f ? inkOf(onLine(float(x - y), step), darkness - 0.3f) : 0;
    return std::max(first, second);
}
float dots(int x, int y, float darkness, int size) {
    const float away = std::hypot(float(x) + 0.5f - float(size) / 2, float(y) + 0.5f - float(size) / 2);
    // Without the 1.12 the circle's area would be exactly darkness times the square. At size 16,
    // tone 4 gives radius 7.6; tone 5 gives 8.5, so repeated dots run together.
    const float radius = float(size) * std::sqrt(darkness / std::numbers::pi_v<float>) * 1.12f;
    return std::clamp(radius - away + 0.5f, 0.0f, 1.0f);
}
float woodcut(int x, int y, float darkness, int size) {
    // One full wave per width lets the left and right edges meet when the picture repeats.
    const float wave = 1.5f * std::sin(2 * std::numbers::pi_v<float> * float(x) / float(size));
    return inkOf(onLine(float(y) + wave, float(size)), darkness);
}

} // namespace

GsSketchTone GsSketchTone::of(int pattern, int tone) {
    constexpr int sizes[] = {512, 256, 16, 16};
    // The pattern indexes the table directly, so it must be 0 to 3.
    GsSketchTone picture{sizes[pattern], {}};
    const float darkness = float(tone) / 7;
    for (int y = 0; y < picture.size; ++y)
        for (int x = 0; x < picture.size; ++x) {
            // The end tones bypass the patterns because inkOf leaves half ink on a line's middle
            // at share 0 and half white between lines at share 1.
            const float ink = tone == 0      ? 0
                              : tone == 7    ? 1
                              : pattern == 0 ? pencil(x, y, darkness)
                              : pattern == 1 ? crossedLines(x, y, darkness)
                              : pattern == 2 ? dots(x, y, darkness, picture.size)
                                             : woodcut(x, y, darkness, picture.size);
            // The multiplication copies the grey into three bytes: ink 0.25 gives 191, so
            // 0xFFBFBFBF. Rows follow one another, x running fastest.
            picture.pixels.push_back(0xFF000000u | uint32_t(std::lround(255 * (1 - ink))) * 0x010101u);
        }
    return picture;
}
