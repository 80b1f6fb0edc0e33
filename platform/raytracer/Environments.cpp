/*
 * Computes the background colour for a place in the picture or for a direction around the scene.
 * Backgrounds with an image load it in prepare, which has to run before colours are read; until
 * then they fall back to a plain colour or to black. ARefCountedEnvironment wraps one background
 * and, when tiled, maps places of the traced part to places of the full picture before asking it.
 */
#include "raytracer/Environments.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "raytracer/ShaderInterface.h"
#include "render/fragments/SkyLook.h"

namespace VYR::LumexShaderInterface {

using Objects::float3;
using Objects::float4;

namespace {

float3 Color(const lxi::Vec3f& color) { return {color.x, color.y, color.z}; }
float3 Mix(const float3& a, const float3& b, float t) { return a * (1 - t) + b * t; }

} // namespace

void SimpleBackgroundEnvironment::prepare() {
    // The texture is kept once loaded, so a later change of imageFile has no effect on this
    // object.
    if (!m_image)
        InterfaceUtil::createTexture(imageFile, false, 1, 1, 0, 4, 1, m_image);
}

float3 SimpleBackgroundEnvironment::seenAt(float, float) const { return Color(backgroundColor); }

float3 SimpleBackgroundEnvironment::seenAlong(const float3& direction) const {
    const auto& m = imageMatrix.m;
    // A row vector times the upper 3x3 part of the matrix: a direction has no place, so
    // translation is left out.
    const float3 d = Objects::Normalize(float3(direction.x * m[0][0] + direction.y * m[1][0] + direction.z * m[2][0],
                                               direction.x * m[0][1] + direction.y * m[1][1] + direction.z * m[2][1],
                                               direction.x * m[0][2] + direction.y * m[1][2] + direction.z * m[2][2]));
    // Longitude and latitude: +y falls on the middle column, u = 0.5, and +x on u = 0.75; v is 0
    // at +z and 1 at -z. The clamp below keeps rounding beyond 1 from making acos answer NaN.
    const float u = std::atan2(d.x, d.y) / (2 * std::numbers::pi_v<float>)+0.5f;
    const float v = std::acos(std::clamp(d.z, -1.0f, 1.0f)) / std::numbers::pi_v<float>;
    const float4 read = m_image ? m_image->shown(u, v) : float4();
    return float3(read.x, read.y, read.z) * (imageGain * imageIntensity);
}

float3 BackgroundGradient::seenAt(float x, float y) const {
    // Places count from the lower edge.
    const float height = 0.5f + (0.5f - y) * std::cos(rotation) - (x - 0.5f) * aspect * std::sin(rotation);
    const auto between = [&](float low, float high) { return std::clamp((height - low) / (high - low), 0.0f, 1.0f); };
    if (twoColors)
        return Mix(Color(bottom), Color(top), between(kLow, kHigh));
    return height < kMiddle ? Mix(Color(bottom), Color(middle), between(kLow, kMiddle))
                            : Mix(Color(middle), Color(top), between(kMiddle, kHigh));
}

float3 BackgroundGroundPlane::seenAt(float, float y) const {
    // With groundTop equal to groundBottom this test holds for every y, so the division below
    // never meets a zero height.
    if (y < groundTop || y >= groundBottom)
        return Mix(Color(skyBottom), Color(skyTop), 1 - y);
    const float height = (groundBottom - y) / (groundBottom - groundTop);
    // Stops are forced into rising order. Equal ones leave the branch between them empty, so
    // neither division below is by zero.
    const float low = stops[2], middle = std::max(low, stops[1]), high = std::max(middle, stops[0]);
    if (height <= low)
        return Color(ground[2]);
    if (height < middle)
        return Mix(Color(ground[2]), Color(ground[1]), (height - low) / (middle - low));
    if (height < high)
        return Mix(Color(ground[1]), Color(ground[0]), (height - middle) / (high - middle));
    return Color(ground[0]);
}

void BackgroundImage::prepare() {
    if (!m_image)
        InterfaceUtil::createTexture(file, false, 1, 1, 1, 4, 1, m_image);
}

float3 BackgroundImage::seenAt(float x, float y) const {
    if (!m_image || m_image->width() <= 0 || m_image->height() <= 0)
        return Color(backgroundColor);
    float u = x, v = y;
    if (fitToScreen) {
        if (fixedAspect) {
            // An offset of 0.2 cuts 0.1 off each side: u runs from 0.1 to 0.9.
            u = offsetX / 2 + x * (1 - offsetX);
            v = offsetY / 2 + y * (1 - offsetY);
        }
    } else {
        // Pixel for pixel around the middle.
        const float px = (x - 0.5f) * float(targetWidth) - offsetX, py = (y - 0.5f) * float(targetHeight) + offsetY;
        // A target 800 wide and a picture 400 wide at scale 1 give px = 400 and u = 1.5 at the
        // right edge: background colour, or the middle of the next tile. A scale of 0 or less
        // counts as 1.
        u = px / (float(m_image->width()) * (scaleX > 0 ? scaleX : 1)) + 0.5f;
        v = py / (float(m_image->height()) * (scaleY > 0 ? scaleY : 1)) + 0.5f;
    }
    if ((fitToScreen || !tiling) && (u < 0 || u > 1 || v < 0 || v > 1))
        return Color(backgroundColor);
    // The edges of the picture don't run into each other.
    const auto within = [](float at, int size) {
        // Keeps reads half a texel inside: for a size of 4, from 0.125 to 0.875, so filtering
        // doesn't mix opposite edges.
        const float half = 0.5f / float(size);
        return std::clamp(at - std::floor(at), half, 1 - half);
    };
    const float4 read = m_image->shown(within(u, m_image->width()), within(v, m_image->height()));
    return Mix(Color(backgroundColor), {read.x, read.y, read.z}, read.w);
}

float3 SunAndSkyEnvironment::seenAlong(const float3& direction) const {
    // The angles are those of the way that the sun's light travels.
    constexpr float kDegree = std::numbers::pi_v<float> / 180;
    // Azimuth 0 with altitude 90 gives toSun (0, 1, 0); altitude 180 gives (0, 0, 1).
    const float around = azimuth * kDegree, up = (90 - altitude) * kDegree;
    const float3 toSun(-std::sin(around) * std::cos(up), std::cos(around) * std::cos(up), -std::sin(up));
    const Graphics::SkyLook look{Color(groundColor), horizonHeight,     horizonBlur, haze,  saturation,
                                 multiplier,         Color(nightColor), toSun,       yIsUp, sunDiskIntensity,
                                 sunDiskScale,       glowIntensity};
    return look.Along(direction);
}

// Eyes and cameras take daylight for white: what is grey looks grey under a blue sky, and its shadows a little blue.
float3 SunAndSkyEnvironment::shedAlong(const float3& direction) const {
    constexpr float kWhite = 0.75f;
    const float3 seen = seenAlong(direction);
    // The weights add up to 1, so grey light passes unchanged. Pure blue (0, 0, 1) has grey 0.11
    // and becomes about (0.08, 0.08, 0.33).
    const float grey = Objects::Dot(seen, float3(0.3f, 0.59f, 0.11f));
    return Mix(seen, {grey, grey, grey}, kWhite);
}

} // namespace VYR::LumexShaderInterface

namespace VYR::Lumex {

// These are the backgrounds whose colour depends on the place in the picture; a plain colour looks
// the same in any tile.
bool ARefCountedEnvironment::tileable() const {
    return dynamic_cast<LumexShaderInterface::BackgroundGradient*>(m_environment.get()) ||
           dynamic_cast<LumexShaderInterface::BackgroundGroundPlane*>(m_environment.get()) ||
           dynamic_cast<LumexShaderInterface::BackgroundImage*>(m_environment.get());
}

Objects::float3 ARefCountedEnvironment::seenAt(float x, float y) const {
    if (tiled && m_tile.fullWidth > 0 && m_tile.fullHeight > 0) {
        // With fullWidth 1000, left 500 and width 250, x = 0.5 becomes (500 + 125) / 1000 = 0.625.
        x = (float(m_tile.left) + x * float(m_tile.width)) / float(m_tile.fullWidth);
        y = (float(m_tile.top) + y * float(m_tile.height)) / float(m_tile.fullHeight);
    }
    return m_environment->seenAt(x, y);
}

} // namespace VYR::Lumex
