// Backgrounds of ray-traced pictures. Colours run from 0 to 1, angles are radians unless said.
#pragma once

#include <array>
#include <memory>

#include "raytracer/ShaderValues.h"
#include "render/objects/ARefCounted.h"

namespace VYR::LumexShaderInterface {

class AEnvironment {
public:
    virtual ~AEnvironment() = default;
    /// Shown behind the scene.
    bool visible2D = false;

    /// Reads what belongs to it before a picture starts; draw thread.
    virtual void prepare() {}
    /// Colour at a place of the picture, 0 to 1 from its left and from its top.
    virtual Objects::float3 seenAt(float x, float y) const { return {}; }
    /// Seen along a direction when it surrounds the scene; then it lights the scene, too.
    virtual bool surrounds() const { return false; }
    virtual bool lights() const { return surrounds(); }
    virtual Objects::float3 seenAlong(const Objects::float3& direction) const { return {}; }
    /// The light that comes from there.
    virtual Objects::float3 shedAlong(const Objects::float3& direction) const { return seenAlong(direction); }
};

/// One colour, or a picture all around the scene.
class SimpleBackgroundEnvironment : public AEnvironment {
public:
    lxi::Vec3f backgroundColor;
    std::wstring imageFile;
    float imageGain = 1, imageIntensity = 1;
    bool imageCube = false;
    lxi::Mat4f imageMatrix;

    void prepare() override;
    Objects::float3 seenAt(float x, float y) const override;
    bool surrounds() const override { return m_image != nullptr; }
    Objects::float3 seenAlong(const Objects::float3& direction) const override;

private:
    lxi::TextureRef m_image;
};

class BackgroundGradient : public AEnvironment {
public:
    lxi::Vec3f top, middle, bottom;
    bool twoColors = false;
    float rotation = 0;
    float aspect = 1; ///< of the picture, width by height
    Objects::float3 seenAt(float x, float y) const override;

private:
    static constexpr float kHigh = 0.9f, kMiddle = 0.5f, kLow = 0.15f; ///< where the colours stand
};

/// A gradient of two colours, and of three over the part where the ground is. Places are parts of the picture's height.
class BackgroundGroundPlane : public AEnvironment {
public:
    lxi::Vec3f skyTop, skyBottom;
    std::array<lxi::Vec3f, 3> ground; ///< from above
    std::array<float, 3> stops{};     ///< from the lower edge of the ground's part, as parts of that
    float groundTop = 1, groundBottom = 1;
    Objects::float3 seenAt(float x, float y) const override;
};

/// Fit to the screen, the offset is what is cut off, half of it on each side; else pixels to the right and upwards.
class BackgroundImage : public AEnvironment {
public:
    std::wstring file;
    int targetWidth = 0, targetHeight = 0;
    float scaleX = 1, scaleY = 1, offsetX = 0, offsetY = 0;
    bool tiling = false, fitToScreen = false, fixedAspect = false;
    lxi::Vec3f backgroundColor;

    void prepare() override;
    Objects::float3 seenAt(float x, float y) const override;

private:
    lxi::TextureRef m_image;
};

/// Angles in degrees.
class SunAndSkyEnvironment : public AEnvironment {
public:
    bool altitudeAzimuth = true;
    float azimuth = 0, altitude = 0;
    lxi::Vec3f groundColor, nightColor;
    float haze = 0, redBlueShift = 0, saturation = 1, horizonHeight = 0, horizonBlur = 0, sunDiskIntensity = 1,
          sunDiskScale = 1, glowIntensity = 1, multiplier = 1, photometricScale = 1;
    bool yIsUp = false, illumination = true;

    bool surrounds() const override { return true; }
    bool lights() const override { return illumination; }
    Objects::float3 seenAlong(const Objects::float3& direction) const override;
    Objects::float3 shedAlong(const Objects::float3& direction) const override;
};

} // namespace VYR::LumexShaderInterface

namespace VYR::Lumex {

/// A background as the value of a parameter.
class ARefCountedEnvironment : public Objects::ARefCounted {
public:
    explicit ARefCountedEnvironment(std::unique_ptr<LumexShaderInterface::AEnvironment> environment)
        : m_environment(std::move(environment)) {}
    LumexShaderInterface::AEnvironment& environment() { return *m_environment; }

    struct Tile {
        int fullWidth = 0, fullHeight = 0, width = 0, height = 0, left = 0, top = 0;
    };
    bool tileable() const;
    /// Shows only this part of the background.
    void setTile(const Tile& tile) { m_tile = tile; }
    bool tiled = false, imageEnvironment = false;

    /// 0 to 1 across the picture that is traced.
    Objects::float3 seenAt(float x, float y) const;

private:
    std::unique_ptr<LumexShaderInterface::AEnvironment> m_environment;
    Tile m_tile;
};

} // namespace VYR::Lumex
