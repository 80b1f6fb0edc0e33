/*
 * Computes how wood and marble look at a point of a solid block. Corner gives a grid point a
 * repeatable number, Noise blends these between grid points, Wood and Marble shape the noise into
 * rings and veins, and Tone chooses between the two. The macro makes both compiled functions and
 * their source text from the same lines, so those lines must be valid in both languages and hold
 * no preprocessor directives.
 */
#include "render/effects/SolidPattern.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace VYR::Devices {

namespace {

using uint = std::uint32_t;
using std::abs;
using std::clamp;
using std::floor;
using std::sqrt;
// Named like functions built into GLSL, so that the shared lines find them in both places; they
// aren't part of the text.
float mix(float a, float b, float t) { return a * (1 - t) + b * t; }
float smoothstep(float low, float high, float value) {
    const float t = clamp((value - low) / (high - low), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

// What stands here is code for those who follow rays and text for programs of the device, so that both draw alike.
#define VYR_CODE_AND_TEXT(text, ...)                                                                                   \
    __VA_ARGS__                                                                                                        \
    constexpr const char* text = #__VA_ARGS__;

// clang-format off
VYR_CODE_AND_TEXT(kText,

float Corner(int x, int y, int z) {
    // Unsigned arithmetic wraps around by rule, for negative places as well. The last 16 bits
    // become a number from 0 to 1.
    uint n = uint(x) * 73856093u ^ uint(y) * 19349663u ^ uint(z) * 83492791u;
    n = (n ^ (n >> 13u)) * 1540483477u;
    return float((n ^ (n >> 15u)) & 65535u) / 65535.0f;
}

float Noise(float x, float y, float z) {
    // Floor, unlike a cast, also goes down for negative places: -0.3 lies in cell -1, 0.7 of the
    // way across.
    float left = floor(x); float front = floor(y); float low = floor(z);
    // These weights level out at the cell's borders, so no creases show where cells meet.
    float u = smoothstep(0.0f, 1.0f, x - left);
    float v = smoothstep(0.0f, 1.0f, y - front);
    float w = smoothstep(0.0f, 1.0f, z - low);
    int i = int(left); int j = int(front); int k = int(low);
    return mix(mix(mix(Corner(i, j, k), Corner(i + 1, j, k), u),
                   mix(Corner(i, j + 1, k), Corner(i + 1, j + 1, k), u), v),
               mix(mix(Corner(i, j, k + 1), Corner(i + 1, j, k + 1), u),
                   mix(Corner(i, j + 1, k + 1), Corner(i + 1, j + 1, k + 1), u), v), w);
}

float Wood(float x, float y, float z, float around, float along) {
    // Distance from the axis in ring thicknesses. With around at 1 the noise shifts a ring by up
    // to two thicknesses either way.
    float rings = sqrt(x * x + y * y) + 4.0f * around * (Noise(x * 0.3f, y * 0.3f, z * 0.02f) - 0.5f) +
                  4.0f * along * (Noise(z * 0.15f, 7.0f, 3.0f) - 0.5f);
    rings = rings - floor(rings);
    float grain = Noise(x * 9.0f, y * 9.0f, z * 0.3f);
    // The tone climbs slowly through a ring and drops quickly in its last tenth; the grain adds at
    // most 0.1 either way.
    return clamp(smoothstep(0.1f, 0.85f, rings) * (1.0f - smoothstep(0.9f, 1.0f, rings)) + 0.2f * (grain - 0.5f), 0.0f, 1.0f);
}

float Marble(float x, float y, float z, float width) {
    float turbulence = Noise(x, y, z) + 0.5f * Noise(2.0f * x, 2.0f * y, 2.0f * z) + 0.25f * Noise(4.0f * x, 4.0f * y, 4.0f * z);
    float place = x + 0.6f * y + 0.4f * z + 1.6f * turbulence;
    // 0 in the middle of a vein, 0.5 halfway between two. With a width of 0.2, a place of 3.6 is
    // 0.1 away and gets a tone of 0.5.
    float away = abs(place - floor(place) - 0.5f);
    return 1.0f - smoothstep(0.0f, clamp(width, 0.01f, 1.0f), away);
}

float Tone(int kind, float x, float y, float z, float a, float b, float c) {
    float unit = kind == 1 ? c : a;
    // The negation also catches NaN. The limit keeps the cell numbers within an int, even after
    // Wood multiplies by nine.
    if (!(unit > 0.0f && abs(x) + abs(y) + abs(z) < 1.0e6f * unit))
        return 0.5f;
    return kind == 1 ? Wood(x / unit, y / unit, z / unit, a, b) : Marble(x / unit, y / unit, z / unit, b / unit);
}

)
// clang-format on
#undef VYR_CODE_AND_TEXT

} // namespace

float4 SolidPattern::At(const float3& place) const {
    const float tone = Tone(static_cast<int>(Values.x), place.x, place.y, place.z, Values.y, Values.z, Values.w);
    return First * (1 - tone) + Second * tone;
}

const char* SolidPattern::Text() { return kText; }

} // namespace VYR::Devices
