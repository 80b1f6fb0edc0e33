#pragma once

#include "common/GsColorValue.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector3d.h"
#include "host/ZxGiLightAttenuation.h"
#include "host/ZxGiShadowParameters.h"
#include "host/ZxGiSkyParameters.h"
#include "render/Forward.h"
#include "render/effects/Lights.h"
#include "render/objects/AutoPtr.h"
#include "scene/GsInstanceProducer.h"

#include <array>
#include <optional>
#include <string>

class KV_Filter;
struct GsLightFilter;

/// Base of the lights of a scene, as the host describes them. Light nodes and the results of light entities own them;
/// every view that draws one has a light of the render library for it. Main thread.
class GsLight : public GsInstanceProducer {
public:
    void draw(GsViewState& view) override;
    std::string className() const override { return "GsLight"; }
    void buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t staleMask) override;

    /// Colour and fall in one view, without intensity and brightness.
    virtual GsLightFilter filter(GsViewState& view) const;
    virtual bool isSunLight() const { return false; }
    /// Distant lights have none.
    virtual bool hasPlace() const { return true; }
    /// The light as the older library describes photometric ones; body: GsPhotometricLights.cpp. A sun lights the sky
    /// only where that is shown.
    virtual KV_Filter photometricLight(GsViewState& view, bool isSkyShown) const = 0;
    /// Pixels along an edge of the light's shadow map, unless the host asks for more.
    virtual uint32_t shadowMapSize() const { return 512; }

    bool isOn = true;
    GsColorValue color = GsColorValue::trueColor(255, 255, 255); ///< by layer or block: that of the entity's place
    double intensity = 1.0;
    // Photometric lights.
    double physicalIntensity = 1500.0;
    std::array<double, 3> lampColor{1, 1, 1};
    ZxGiShadowParameters shadows;

protected:
    /// Place and direction in the world.
    virtual void describe(GsViewState& view, const GsLightFilter& filter,
                          VYR::Devices::BasicLightValues& values) const = 0;
    virtual VYR::Objects::AutoPtr<VYR::Devices::PhotometricLight> renderLight(GsViewState& view) const;
    /// How a simple lamp spreads its light; null: evenly.
    virtual VYR::Objects::AutoPtr<VYR::Devices::ALightingMode> spread(GsViewState& view) const;
};

class GsDistantLight final : public GsLight {
public:
    uint32_t drawableType() const noexcept override { return GsDrawableType::DistantLight; }
    std::string className() const override { return "GsDistantLight"; }
    void accept(GsVisitor& visitor) override;
    bool isSunLight() const override { return isSun; }
    bool hasPlace() const override { return false; }
    uint32_t shadowMapSize() const override { return 1024; }
    KV_Filter photometricLight(GsViewState& view, bool isSkyShown) const override;

    ZxGeVector3d direction; ///< the way the light travels
    bool isSun = false;
    ZxGiSkyParameters sky;

private:
    void describe(GsViewState& view, const GsLightFilter& filter,
                  VYR::Devices::BasicLightValues& values) const override;
};

/// A light that shines from somewhere and weakens on its way.
class GsPlacedLight : public GsLight {
public:
    GsLightFilter filter(GsViewState& view) const override;

    ZxGePoint3d position;
    ZxGePoint3d target;
    std::optional<ZxGeVector3d> direction; ///< instead of the target
    ZxGeVector3d aim() const { return direction ? *direction : target - position; }
    ZxGeVector3d up{1, 0, 0};
    ZxGiLightAttenuation attenuation;

protected:
    void describe(GsViewState& view, const GsLightFilter& filter,
                  VYR::Devices::BasicLightValues& values) const override;
    VYR::Objects::AutoPtr<VYR::Devices::PhotometricLight> renderLight(GsViewState& view) const override;
    virtual VYR::Objects::AutoPtr<VYR::Devices::ALightingMode> lightingMode(GsViewState& view) const = 0;
};

/// Shines all around, or as a photometric web says.
class GsPointLight final : public GsPlacedLight {
public:
    uint32_t drawableType() const noexcept override { return GsDrawableType::PointLight; }
    std::string className() const override { return "GsPointLight"; }
    void accept(GsVisitor& visitor) override;
    KV_Filter photometricLight(GsViewState& view, bool isSkyShown) const override;

    bool hasTarget = false;
    struct Web {
        std::wstring file;
        ZxGeVector3d rotation; ///< degrees
        double flux = 0;
        uint32_t codeA = 1, codeB = 0;
        bool flag = false;
    };
    Web web;

private:
    VYR::Objects::AutoPtr<VYR::Devices::PhotometricLight> renderLight(GsViewState& view) const override;
    VYR::Objects::AutoPtr<VYR::Devices::ALightingMode> spread(GsViewState& view) const override;
    VYR::Objects::AutoPtr<VYR::Devices::ALightingMode> lightingMode(GsViewState& view) const override;
};

class GsSpotLight final : public GsPlacedLight {
public:
    GsSpotLight() { target = {0, 0, -10}; }
    uint32_t drawableType() const noexcept override { return GsDrawableType::SpotLight; }
    std::string className() const override { return "GsSpotLight"; }
    void accept(GsVisitor& visitor) override;
    KV_Filter photometricLight(GsViewState& view, bool isSkyShown) const override;

    // Full angles in radians.
    double hotspot = 3.14159265358979;
    double falloff = 3.14159265358979;

private:
    void describe(GsViewState& view, const GsLightFilter& filter,
                  VYR::Devices::BasicLightValues& values) const override;
    VYR::Objects::AutoPtr<VYR::Devices::ALightingMode> lightingMode(GsViewState& view) const override;
};
