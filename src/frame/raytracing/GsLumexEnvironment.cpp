/*
 * Translates a draw view's lights, exposure and background into the ray tracer's own attributes
 * and environment objects. Light and camera values are written straight to the device objects
 * passed in. For the background, a visitor turns whichever look the scene style holds into a
 * matching environment, and updateLumexEnvironment then decides whether that environment, a
 * surrounding picture or both reach the fragment, and in which role. Nothing is kept here between
 * calls, so a changed style needs a new call.
 */
#include "frame/raytracing/GsLumexEnvironment.h"

#include "frame/GsDrawView.h"
#include "raytracer/Attributes.h"
#include "raytracer/Environments.h"
#include "raytracer/LumexFragment.h"
#include "render/device/ARenderCamera.h"
#include "render/effects/Lights.h"
#include "windows/SystemServices.h"
#include "worlds/GsLightInstanceAttach.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <memory>
#include <numbers>

using namespace VYR::Lumex;
using namespace VYR::LumexShaderInterface;

void setLumexLightAttributes(VYR::Devices::GraphicScheme& scheme) {
    for (int i = 0; i < scheme.Count(); ++i) {
        VYR::Devices::LightInstance* light = scheme.Light(i);
        const auto* settings =
            dynamic_cast<GsLightInstanceAttach*>(light->RefCountedAttachment(GsLightInstanceAttach::key()));
        // As large as the sun is seen, or as soft as the light's shadows are.
        constexpr float kSunRadius = 0.25f, kSoftness = 0.1f;
        // The order of the tests decides: a sun takes the fixed radius even if it has one of its
        // own, and a radius wins over softness. Softness is scaled, so 5 gives 0.5. A light that
        // casts shadows but matches no later test keeps the attributes it already has.
        if (!settings || !settings->castsShadows)
            Attributes::SetLightAttributes(light, {});
        else if (settings->isSun)
            Attributes::SetLightAttributes(light, {kSunRadius});
        else if (settings->radius > 0)
            Attributes::SetLightAttributes(light, {settings->radius});
        else if (settings->softness > 0 && (settings->isAreaSampled || settings->shadowType != 0))
            Attributes::SetLightAttributes(light, {kSoftness * float(settings->softness)});
    }
}

void setLumexCameraAttributes(VYR::Devices::ARenderCamera& camera, const GsDrawSceneStyle::Data::Exposure& e) {
    // The values go in by position, so their order has to follow the declarations in
    // CameraAttributes.
    const Attributes::CameraAttributes attributes{2,
                                                  {e.fNumber, e.focalLength, e.cameraShutter, e.crushBlacks,
                                                   e.burnHighlights, e.filmIso, e.saturation, e.vignetting, e.factor,
                                                   e.gamma},
                                                  e.whitePoint};
    Attributes::SetCameraAttributes(&camera, attributes);
}

namespace {

// Takes red from bits 16 to 23, green from 8 to 15 and blue from 0 to 7, and ignores the top byte:
// 0xFF8000 gives 1, 0.502, 0.
lxi::Vec3f rgb(uint32_t color) {
    return {float(color >> 16 & 255) / 255, float(color >> 8 & 255) / 255, float(color & 255) / 255};
}

/// The tracer's form of each kind of background.
struct Environment {
    const GsDrawSceneStyle::Data& scene;
    int32_t width, height;
    using Made = std::unique_ptr<AEnvironment>;

    // A style without a background counts as solid, which works with an empty look because the
    // colour comes from the scene.
    Made operator()(std::monostate) const { return (*this)(GsBackgroundLooks::Solid()); }
    Made operator()(const GsBackgroundLooks::Solid&) const {
        auto made = std::make_unique<SimpleBackgroundEnvironment>();
        made->backgroundColor = {scene.backgroundColor[0], scene.backgroundColor[1], scene.backgroundColor[2]};
        return made;
    }
    Made operator()(const GsBackgroundLooks::Gradient& look) const {
        auto made = std::make_unique<BackgroundGradient>();
        made->top = rgb(look.top);
        made->middle = rgb(look.middle);
        made->bottom = rgb(look.bottom);
        made->twoColors = !(look.height > 0);
        // Turns the other way round and in radians: 90 degrees become 270, about 4.71.
        made->rotation = float((360 - look.rotation) * std::numbers::pi / 180);
        made->aspect = height > 0 ? float(width) / float(height) : 1;
        return made;
    }
    Made operator()(const GsBackgroundLooks::Image& look) const {
        auto made = std::make_unique<BackgroundImage>();
        std::error_code error;
        // This overload reports errors instead of throwing. A file that isn't found leaves the
        // name unset, while layout and background colour are still filled in.
        if (std::filesystem::exists(windows::toPath(look.file), error))
            made->file = look.file;
        made->fitToScreen = look.fitToScreen;
        made->fixedAspect = look.keepAspect;
        made->tiling = look.tiling;
        made->scaleX = look.scale.x;
        made->scaleY = look.scale.y;
        made->offsetX = look.offset.x;
        made->offsetY = look.offset.y;
        made->targetWidth = width;
        made->targetHeight = height;
        made->backgroundColor = {scene.backgroundColor[0], scene.backgroundColor[1], scene.backgroundColor[2]};
        return made;
    }
    Made operator()(const GsBackgroundLooks::GroundPlane& look) const {
        auto made = std::make_unique<BackgroundGroundPlane>();
        made->skyTop = rgb(look.skyTop);
        made->skyBottom = rgb(look.skyBottom);
        if (look.groundVisible) {
            const VYR::Objects::float4 region = look.region();
            made->groundTop = region.y;
            // The region holds a start and a height, the tracer takes two edges: y 0.25 and w 0.5
            // give a bottom of 0.75.
            made->groundBottom = region.y + region.w;
            made->stops = look.stops();
            std::ranges::transform(look.ground, made->ground.begin(), rgb);
        }
        return made;
    }
    Made operator()(const GsBackgroundLooks::Sky& look) const {
        auto made = std::make_unique<SunAndSkyEnvironment>();
        const auto degrees = [](double radians) { return float(radians * 180 / std::numbers::pi); };
        const VYR::Objects::double3& sun = look.sunDirection;
        // Both angles come from ratios, so the direction needn't have unit length. The azimuth is
        // 0 towards -y and 90 towards +x; the altitude value is 0 for a vector along +z, 90 for a
        // level one and 180 along -z.
        made->azimuth = degrees(std::atan2(sun.x, -sun.y));
        made->altitude = 90 - degrees(std::atan2(sun.z, std::hypot(sun.x, sun.y)));
        made->groundColor = rgb(look.groundColor);
        made->nightColor = rgb(look.nightColor);
        made->haze = look.haze;
        made->yIsUp = look.yIsUp;
        made->illumination = look.illumination;
        made->redBlueShift = look.redBlueShift;
        made->saturation = look.saturation;
        made->horizonHeight = look.horizonHeight;
        made->horizonBlur = look.horizonBlur;
        made->sunDiskIntensity = look.sunDiskIntensity;
        made->sunDiskScale = look.sunDiskScale;
        made->glowIntensity = look.sunGlowIntensity;
        made->multiplier = look.multiplier;
        return made;
    }
};

std::unique_ptr<AEnvironment> surroundingsOf(const GsBackgroundLooks::Surroundings& look) {
    auto made = std::make_unique<SimpleBackgroundEnvironment>();
    made->imageFile = look.file;
    made->visible2D = look.isSeen;
    const auto turn = float(look.rotation * std::numbers::pi / 180);
    auto& m = made->imageMatrix.m;
    // A turn about z: only these four elements are written, the rest stays as constructed. At 90
    // degrees the sine terms are 1 and -1 and the diagonal is 0.
    m[0][0] = m[1][1] = std::cos(turn);
    m[0][1] = std::sin(turn);
    m[1][0] = -m[0][1];
    return made;
}

} // namespace

void updateLumexEnvironment(const GsDrawView& view, ALumexFragment& fragment, int32_t width, int32_t height) {
    const GsDrawSceneStyle::Data& scene = view.sceneStyle().current();
    const auto wrapped = [](std::unique_ptr<AEnvironment> environment) {
        return VYR::Objects::AutoPtr<ARefCountedEnvironment>(new ARefCountedEnvironment(std::move(environment)));
    };
    std::unique_ptr<AEnvironment> made = std::visit(Environment{scene, width, height}, scene.background);
    made->visible2D = true;
    // Has to be asked before the move below, which leaves made empty.
    const bool isSky = dynamic_cast<SunAndSkyEnvironment*>(made.get()) != nullptr;
    const auto background = wrapped(std::move(made));
    background->imageEnvironment = std::holds_alternative<GsBackgroundLooks::Image>(scene.background);

    // A picture all around lights the scene, and is seen or leaves that to the background.
    auto around = isSky ? background : VYR::Objects::AutoPtr<ARefCountedEnvironment>();
    std::error_code error;
    const bool hasPicture = std::filesystem::exists(windows::toPath(scene.surroundings.file), error);
    if (hasPicture)
        around = wrapped(surroundingsOf(scene.surroundings));
    // Without a picture, a sky fills the surroundings and the 2D background is null, while any
    // other look goes to the 2D background and nothing surrounds the scene. With a picture, the
    // picture surrounds; if it is seen the 2D background is null, otherwise the look, even a sky,
    // goes there.
    const bool showsAround = hasPicture ? scene.surroundings.isSeen : isSky;
    fragment.Input(ALumexFragment::PARAM_BACKGROUND_COLOR)->AsFloat4({0, 0, 0, 0});
    fragment.Input(ALumexFragment::PARAM_ALPHA_CHANNEL)->AsInt(0);
    fragment.Input(ALumexFragment::PARAM_BACKGROUND)->AsCountedObject(around.Get());
    fragment.Input(ALumexFragment::PARAM_2D_BACKGROUND)->AsCountedObject(showsAround ? nullptr : background.Get());
}
