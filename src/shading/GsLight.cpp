/*
 * Turns the lights of a scene into light instances of the render library, one view at a time.
 * Drawing first drops lights that the view must not show, then asks for an instance, which
 * buildRenderNode fills. That takes one of two ways: a photometric light from renderLight, or
 * plain values that describe writes from the filter of the view's lighting. Both ways end with the
 * same shadow settings attached. Subclasses supply the parts that differ, such as kind, place,
 * cone and spread.
 */
#include "shading/GsLight.h"

#include "common/GsGlobals.h"
#include "host/ZxArray.h"
#include "host/ZxGsDrawableLink.h"
#include "render/objects/ObjModel.h"
#include "scene/GsInstance.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsColorResolution.h"
#include "scene/state/GsTraitsStack.h"
#include "scene/state/GsViewLighting.h"
#include "styles/registeredFeatures.h"
#include "worlds/GsLightInstanceAttach.h"
#include "worlds/GsLocaleStrategy.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

using namespace VYR::Devices;

namespace {

// Stands for a range without an end. Even its square, 1e38, still fits into a float.
constexpr float kUnlimited = 1e19f;

double3 toDouble3(const ZxGePoint3d& p) { return {p.x, p.y, p.z}; }
float3 toFloat3(const ZxGeVector3d& v) { return {float(v.x), float(v.y), float(v.z)}; }
// Normalised in double and only then narrowed, so that long or short vectors don't lose their
// direction in float.
float3 unit(const ZxGeVector3d& v) { return float3(VYR::Objects::Normalize(double3(v.x, v.y, v.z))); }

const ZxGeMatrix3d& modelTransform(GsViewState& view) { return view.transforms().currentMatrix(view.parameters()); }

/// Half of the lamp's greatest extent; by its shape: line, rectangle, disc, cylinder, sphere.
float radiusOf(const ZxGiShadowParameters& shadows) {
    // One entry for each shape, in the order of the shape's numbers. A cylinder of length 4 and
    // radius 1 gives max(2, 1) = 2. The unsigned cast turns a negative shape into a huge index, so
    // the bounds check below covers it too and answers 0.
    const double length = shadows.extendedLength, width = shadows.extendedWidth, radius = shadows.extendedRadius;
    const double sizes[] = {length / 2, std::max(length, width) / 2, radius, std::max(length / 2, radius), radius};
    const auto shape = uint32_t(shadows.extendedShape);
    return shape < std::size(sizes) ? float(std::max(sizes[shape], 0.0)) : 0;
}

AutoPtr<GsLightInstanceAttach> shadowSettings(const GsLight& light, bool shinesAround) {
    AutoPtr<GsLightInstanceAttach> settings = new GsLightInstanceAttach;
    const int32_t type = light.shadows.shadowType;
    settings->enabled = light.isOn;
    settings->isSun = light.isSunLight();
    settings->castsShadows = light.shadows.shadowsOn;
    constexpr uint32_t kMostPixels = 4096;
    // The light's own size is the lower bound, so a distant light asking for 256 pixels gets 1024,
    // and a request for 8192 ends at 4096. An override of shadowMapSize() must stay within 4096,
    // as clamp needs ordered bounds.
    settings->shadowMapSize = std::clamp<uint32_t>(light.shadows.mapSize, light.shadowMapSize(), kMostPixels);
    // Read from left to right: a sun gets 2 whatever the host's type; then type 0 and lights that
    // shine all around get 0; of the rest, type 2 becomes 1 and other types become 2.
    settings->shadowType = light.isSunLight() ? 2 : type == 0 || shinesAround ? 0 : type == 2 ? 1 : 2;
    settings->isAreaSampled = type == 2;
    settings->softness = light.shadows.softness;
    // Only a light with a place has an extent to sample; a distant one keeps the default radius.
    if (settings->isAreaSampled && light.hasPlace())
        settings->radius = radiusOf(light.shadows);
    return settings;
}

} // namespace

void GsLight::draw(GsViewState& view) {
    const GsSceneModel* model = view.walk().model;
    if (model && model->renderType() == GsSceneModel::kHighlight)
        return;
    // With the main model's regenSwitch() off, one node on the path that isn't a root is enough to
    // drop the light.
    if (const GsSceneModel* main = view.mainModel(); main && !main->regenSwitch()) {
        // Lights inside of blocks are switched off. The space that the view shows is none of them.
        ZxArray<ZxGsDrawableLink> path;
        view.traits().collectDrawablePath(path);
        for (int i = 0; i < path.length(); ++i)
            if (!static_cast<const GsNode*>(path[i].node)->isRoot())
                return;
    }
    findOrCreateInstance(view, true);
}

GsLightFilter GsLight::filter(GsViewState& view) const {
    const uint32_t word = resolveColor(view, color);
    // Brings a byte to 0 to 1 by multiplying with 1/255: 0xFF8000 becomes about (1, 0.502, 0). The
    // top byte is not used.
    const auto part = [&](int shift) { return float(uint8_t(word >> shift)) * 0.003921569f; };
    return {.color = {part(16), part(8), part(0)}};
}

// Has two results. Without exposure, a light's intensity simply scales its colour, and its own
// falloff stays; photometric lights with a place are excepted. Otherwise strength comes from the
// physical intensity relative to the reference, and a placed light falls off with the square of
// the distance, without limits.
GsLightFilter GsViewLighting::lightFilterFor(const GsLight& light) const {
    GsLightFilter filter = light.filter(m_view);
    if (!m_exposed && !(m_photometric && light.hasPlace())) {
        constexpr double kMost = std::numeric_limits<float>::max();
        // Zero, negative and NaN intensities give black; huge ones are capped so that the
        // conversion to float stays finite.
        filter.color = filter.color * (light.intensity > 0 ? float(std::min(light.intensity, kMost)) : 0.0f);
        filter.color = brightened(filter.color);
        return filter;
    }
    double factor = light.physicalIntensity / kReferenceIntensity * light.intensity;
    if (light.hasPlace()) {
        // The model being walked goes before the main one; with neither, the scale is 1.
        const GsSceneModel* model = m_view.walk().model ? m_view.walk().model : m_view.mainModel();
        const double unit = model ? model->regenScale() : 1.0;
        // Falloff goes with the square of the distance, so the scale counts squared: 0.5 makes the
        // factor four times as large. A scale of nearly zero is left out, as dividing by it would
        // give infinity.
        if (std::abs(unit) > 1e-50)
            factor /= unit * unit;
        filter.attenuationType = 2;
        filter.useLimits = false;
    }
    for (int i = 0; i < 3; ++i)
        filter.color[i] *= float(light.lampColor[size_t(i)] * factor);
    filter.color = scaled(filter.color, photometricScale(light.physicalIntensity, m_daylight));
    return filter;
}

// Null sends buildRenderNode to the plain description; distant lights don't override this and so
// take that way.
AutoPtr<PhotometricLight> GsLight::renderLight(GsViewState&) const { return nullptr; }
AutoPtr<ALightingMode> GsLight::spread(GsViewState&) const { return nullptr; }

void GsLight::buildRenderNode(GsViewState& view, GsInstance& instance, uint32_t) {
    const bool shown = view.traits().bundle().common().layerState.value & GsAttributeBundle::kShown;
    if (!isOn || !shown) {
        instance.setLightInstance(nullptr, 0);
        return;
    }
    const GsViewLighting& lighting = view.lightManager();
    AutoPtr<LightInstance> light;
    bool shinesAround = false;
    // Photometric lighting alone isn't enough: an interactive render must be running or the
    // advanced material registered. Otherwise the plain description below serves.
    if (lighting.isPhotometric() && (view.host().isInteractiveRenderRunning() || isAdvancedMaterialRegistered()))
        if (const AutoPtr<PhotometricLight> source = renderLight(view)) {
            light = source->CreateLightInstance();
            BasicLightProperties& properties = light->LightProperties();
            properties.Position(source->LightPosition());
            properties.Locale(source->Locale());
            // A zero vector means that no direction was set, so the instance keeps its default.
            if (source->LightDirection() != float3())
                properties.Direction(source->LightDirection());
            // Intensity goes into the colour here, before brightening, because the instance gets
            // no separate strength.
            properties.Color(lighting.brightened(source->LightColor() * source->Intensity));
            properties.SpecularColor(properties.Color());
            properties.Nearest(source->LightRange().x);
            properties.Range(source->LightRange().y);
            properties.Attenuation({0, 0, source->AttenuationRadius() * source->AttenuationRadius()});
            // The mode holds full angles, while the properties take cosines of half angles: a cone
            // of 90 degrees becomes cos 45, about 0.707. Other modes, or none, leave the cone
            // alone.
            if (const auto* spot = dynamic_cast<const SpotLightingMode*>(source->LightingMode()))
                properties.SpotlightCone({std::cos(spot->Cone().x / 2), std::cos(spot->Cone().y / 2)});
        }
    if (!light) {
        const GsLightFilter filter = lighting.lightFilterFor(*this);
        BasicLightValues values;
        values.Color = values.SpecularColor = filter.color;
        describe(view, filter, values);
        // Known only after describe(), which sets the kind. Shadow settings depend on it.
        shinesAround = values.Kind == VYR::Devices::kPointLight;
        light = new LightInstance(values);
        light->LightingMode(spread(view).Get());
    }
    light->AddRefCountedAttachment(GsLightInstanceAttach::key(), shadowSettings(*this, shinesAround).Get());
    // The flags name the state that the light was worked out from, such as colour, transform and
    // model.
    instance.setLightInstance(light.Get(), GsTraitsStack::kResolvedColor | GsTraitsStack::kLayerState |
                                               GsTraitsStack::kBrightness | GsTraitsStack::kVisualStyle |
                                               GsTraitsStack::kTransform | GsTraitsStack::kModel |
                                               GsTraitsStack::kViewColors);
}

void GsDistantLight::accept(GsVisitor& visitor) { visitor.visitDistantLight(*this); }

void GsDistantLight::describe(GsViewState& view, const GsLightFilter&, BasicLightValues& values) const {
    values.Kind = VYR::Devices::kDistantLight;
    values.Direction = toFloat3(modelTransform(view) * direction);
}

// Takes the colour from the base and adds the host's falloff and limits, which lightFilterFor may
// replace for photometric lights.
GsLightFilter GsPlacedLight::filter(GsViewState& view) const {
    GsLightFilter filter = GsLight::filter(view);
    filter.attenuationType = attenuation.type();
    filter.useLimits = attenuation.useLimits();
    filter.limitStart = float(attenuation.startLimit());
    filter.limitEnd = float(attenuation.endLimit());
    return filter;
}

void GsPlacedLight::describe(GsViewState& view, const GsLightFilter& filter, BasicLightValues& values) const {
    values.Kind = VYR::Devices::kPointLight;
    values.Position(toDouble3(modelTransform(view) * position), view.gridLocaleStrategy());
    // The slots are the constant, linear and quadratic terms. Type 1 weakens with the distance,
    // type 2 with its square, and other types not at all. Reading the filter rather than the
    // light's attenuation lets the replaced values of lightFilterFor count.
    values.Attenuation = filter.attenuationType == 1   ? float3(0, 1, 0)
                         : filter.attenuationType == 2 ? float3(0, 0, 1)
                                                       : float3(1, 0, 0);
    values.Nearest = filter.useLimits ? filter.limitStart : 0;
    values.Range = filter.useLimits ? filter.limitEnd : kUnlimited;
}

// Describes the lamp in full: place, aim, colour, strength, spread and shape. Unlike the plain
// way, intensity stays apart from the colour, and the unit scale is handed over instead of being
// divided out.
AutoPtr<PhotometricLight> GsPlacedLight::renderLight(GsViewState& view) const {
    static constexpr float kNearest = 1e-19f;
    AutoPtr<PhotometricLight> light =
        new PhotometricLight(VYR::Objects::ObjModel::StringTable().CreateUniqueName(L"PhotometricLight"));
    const ZxGeMatrix3d& toWorld = modelTransform(view);
    if (attenuation.useLimits())
        light->LightRange(float(attenuation.startLimit()), float(attenuation.endLimit()));
    else
        light->LightRange(kNearest, kUnlimited);
    GsSceneModel* main = view.mainModel();
    light->LightPosition(toDouble3(toWorld * position),
                         (main ? main->localeStrategy() : GsLocaleStrategy::instance())->strategy());
    light->LightDirection(unit(toWorld * aim()));
    light->LightUp(unit(toWorld * up));
    const float3 shown = GsLight::filter(view).color;
    light->LightColor({float(lampColor[0]) * shown.x, float(lampColor[1]) * shown.y, float(lampColor[2]) * shown.z});
    light->Intensity = float(physicalIntensity * intensity);
    light->ReferenceIntensity = float(GsViewLighting::kReferenceIntensity);
    const GsSceneModel* model = view.walk().model ? view.walk().model : main;
    light->UnitScale = model ? float(model->regenScale()) : 1.0f;
    light->Flag = 1;
    light->LightingMode(lightingMode(view).Get());

    const auto width = float(shadows.extendedWidth), length = float(shadows.extendedLength),
               radius = float(shadows.extendedRadius);
    AutoPtr<ALightShape> shape;
    // Only shadow type 2 gives the lamp an extent, and only if the sizes its shape needs aren't
    // zero. A cylinder with radius 1 but length 0 thus ends as a point, as does the line, shape 0.
    if (shadows.shadowType == 2) {
        if (shadows.extendedShape == 1 && width != 0 && length != 0)
            shape = new RectLightShape;
        else if (shadows.extendedShape == 2 && radius != 0)
            shape = new DiscLightShape;
        else if (shadows.extendedShape == 3 && radius != 0 && length != 0)
            shape = new CylinderLightShape;
        else if (shadows.extendedShape == 4 && radius != 0)
            shape = new SphereLightShape;
    }
    if (shape) {
        shape->Width(width);
        shape->Length(length);
        shape->Radius(radius);
    } else {
        shape = new PointLightShape;
    }
    light->LightShape(shape.Get());
    return light;
}

void GsPointLight::accept(GsVisitor& visitor) { visitor.visitPointLight(*this); }

AutoPtr<PhotometricLight> GsPointLight::renderLight(GsViewState& view) const {
    AutoPtr<PhotometricLight> light = GsPlacedLight::renderLight(view);
    // The web's rotation is kept in degrees and handed over in radians. It matters only with a web
    // file, as a lamp without one spreads evenly.
    if (!web.file.empty())
        light->LightRotation(toFloat3(web.rotation * (std::numbers::pi / 180)));
    return light;
}

// Builds a whole photometric light just to take its lighting mode, so that a plain lamp spreads by
// the same web. Without a file, null stands for an even spread and saves that work.
AutoPtr<ALightingMode> GsPointLight::spread(GsViewState& view) const {
    return web.file.empty() ? nullptr : renderLight(view)->CreateLightInstance()->LightingMode();
}

AutoPtr<ALightingMode> GsPointLight::lightingMode(GsViewState&) const {
    if (web.file.empty())
        return new IsotropicLightingMode;
    const AutoPtr<IESLightingMode> mode = new IESLightingMode(VYR::Objects::Intern(web.file));
    // The web is loaded here, on each call, before the mode is handed out.
    mode->Load(GsGlobals::get().virtualDevice);
    return mode.Get();
}

void GsSpotLight::accept(GsVisitor& visitor) { visitor.visitSpotLight(*this); }

void GsSpotLight::describe(GsViewState& view, const GsLightFilter& filter, BasicLightValues& values) const {
    // Must come first: the base sets place and falloff but also the point kind, which the next
    // line replaces. In the other order the spot would end as a point light.
    GsPlacedLight::describe(view, filter, values);
    values.Kind = VYR::Devices::kSpotLight;
    values.Direction = unit(modelTransform(view) * aim());
    values.SpotCone = {float(hotspot), float(falloff)};
}

AutoPtr<ALightingMode> GsSpotLight::lightingMode(GsViewState&) const {
    return new SpotLightingMode(float(hotspot), float(falloff));
}
