#pragma once

#include "common/GsColorValue.h"
#include "frame/GsBackgroundLook.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGiSkyParameters.h"
#include "render/effects/Lights.h"
#include "render/objects/AutoPtr.h"
#include "scene/GsInstanceProducer.h"

#include <array>
#include <cstdint>
#include <string>

/// What fills a view behind its content, as the host describes it. Background nodes make and hold them; drawn, one
/// tells the draw view how it looks there. Colours are 0xAARRGGBB. Main thread.
class GsBackground : public GsInstanceProducer {
public:
    enum Type : uint32_t { kSolid = 0, kGradient = 1, kImage = 2, kGroundPlane = 4, kSky = 5, kImageLight = 8 };

    /// For the host's type of background object; null when it is none.
    static GsPtr<GsBackground> create(uint32_t drawableType);

    virtual uint32_t backgroundType() const = 0;
    /// The colour that stands for the background where only one can: that of the device when nothing says more.
    virtual uint32_t backgroundColor(const GsViewState& view) const;
    void draw(GsViewState& view) final;
    /// The same, but for its light.
    virtual void show(GsViewState& view);

protected:
    virtual GsBackgroundLook look(GsViewState& view) const = 0;
    /// Null: it only fills the view.
    virtual VYR::Devices::LightInstance* light() const { return nullptr; }
    virtual GsBackgroundLooks::Surroundings surroundings() const { return {}; }
};

class GsBackgroundSolid final : public GsBackground {
public:
    uint32_t backgroundType() const override { return kSolid; }
    uint32_t backgroundColor(const GsViewState&) const override { return color; }
    /// For a view without a background object.
    static void drawColor(GsViewState& view, uint32_t color);

    uint32_t color = 0;

private:
    GsBackgroundLook look(GsViewState&) const override { return GsBackgroundLooks::Solid(); }
};

class GsBackgroundGradient final : public GsBackground {
public:
    uint32_t backgroundType() const override { return kGradient; }
    uint32_t backgroundColor(const GsViewState& view) const override;

    uint32_t top = 0, middle = 0, bottom = 0;
    double horizon = 0;
    double height = 0;   ///< not above 0: two colours
    double rotation = 0; ///< degrees

private:
    GsBackgroundLook look(GsViewState& view) const override;
};

class GsBackgroundImage final : public GsBackground {
public:
    uint32_t backgroundType() const override { return kImage; }
    /// A file that doesn't exist leaves the background without an image.
    void setImageFile(const wchar_t* path);

    bool fitToScreen = true, keepAspect = true, tiling = true;
    float xOffset = 0, yOffset = 0, xScale = 0, yScale = 0;

private:
    GsBackgroundLook look(GsViewState& view) const override;

    std::wstring m_file;
    int32_t m_width = 0, m_height = 0;
    bool m_isLoaded = false;
};

/// Sky above and ground below the horizon of the world's plane.
class GsBackgroundGroundPlane final : public GsBackground {
public:
    enum Color { kZenith, kSkyHorizon, kUndergroundHorizon, kUndergroundAzimuth, kNear, kFar, kColorCount };

    uint32_t backgroundType() const override { return kGroundPlane; }
    uint32_t backgroundColor(const GsViewState&) const override { return colors[kNear]; }

    std::array<uint32_t, kColorCount> colors{};

private:
    GsBackgroundLook look(GsViewState& view) const override;
};

class GsBackgroundSky final : public GsBackground {
public:
    uint32_t backgroundType() const override { return kSky; }
    /// That of the sky near the horizon.
    uint32_t backgroundColor(const GsViewState&) const override { return 0xFFC7DBF2; }

    ZxGiSkyParameters sky;

private:
    GsBackgroundLook look(GsViewState& view) const override;
};

/// An image all around that lights the scene. It is seen itself in ray-traced pictures only.
class GsBackgroundIBL2 final : public GsBackground {
public:
    GsBackgroundIBL2();
    uint32_t backgroundType() const override { return kImageLight; }
    uint32_t backgroundColor(const GsViewState& view) const override;
    void show(GsViewState& view) override;

    bool isEnabled = false;
    std::wstring imageName;
    double rotation = 0; ///< degrees
    bool displaysImage = false;
    ZxDbObjectId secondary;                  ///< shown instead of the image
    GsPtr<GsBackground> secondaryBackground; ///< what that is

private:
    GsBackgroundLook look(GsViewState&) const override { return GsBackgroundLooks::Solid(); }
    VYR::Devices::LightInstance* light() const override { return isEnabled ? m_light.Get() : nullptr; }
    GsBackgroundLooks::Surroundings surroundings() const override {
        return isEnabled ? GsBackgroundLooks::Surroundings{imageName, rotation, displaysImage}
                         : GsBackgroundLooks::Surroundings();
    }

    VYR::Objects::AutoPtr<VYR::Devices::LightInstance> m_light;
};
