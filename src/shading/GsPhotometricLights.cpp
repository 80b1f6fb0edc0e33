// Lights as photometric lights of the older library.
#include "older/KV_Light.h"
#include "scene/GsViewState.h"
#include "scene/state/GsViewLighting.h"
#include "shading/GsLight.h"

#include <numbers>

namespace {

constexpr int kWeb = 7;

KV_Point toPoint(const ZxGePoint3d& p) { return {float(p.x), float(p.y), float(p.z)}; }
KV_Point toPoint(const ZxGeVector3d& v) { return {float(v.x), float(v.y), float(v.z)}; }
KV_Color toColor(const VYR::Objects::float3& color) { return {color.x, color.y, color.z}; }

const ZxGeMatrix3d& toWorld(GsViewState& view) { return view.transforms().currentMatrix(view.parameters()); }

/// The form counts for area-sampled shadows only. A spot shines from a rectangle or a disc.
void setShadows(KV_Light_Data& light, const ZxGiShadowParameters& shadows) {
    // Unknown types fall back to 1. The check for a form below uses this corrected value.
    const int type = shadows.shadowType >= 0 && shadows.shadowType <= 2 ? shadows.shadowType : 1;
    light.shadows_on = shadows.shadowsOn;
    light.shadow_kind = type;
    light.map_softness = shadows.softness;
    light.map_size = shadows.mapSize;
    light.samples = shadows.samples;
    const int form = shadows.extendedShape;
    // The kind comes from the light's constructor, so the light must exist as its final class
    // before its shadows are set.
    const bool isPoint = light.kind == 3 || light.kind == 5 || light.kind == kWeb,
               isSpot = light.kind == 4 || light.kind == 6;
    // Point-like lights take forms 0 to 4, spots only 1 and 2. Otherwise the shape fields keep
    // what the light was made with.
    if (type != 2 || form < 0 || form > 4 || !(isPoint || (isSpot && (form == 1 || form == 2))))
        return;
    light.shape_visible = shadows.shapeVisible;
    // The library counts forms from 1. Form 3 becomes shape 4 and gets both a length and a radius,
    // form 1 becomes shape 2 with length and width.
    light.shape_kind = form + 1;
    if (form == 0 || form == 1 || form == 3)
        light.dimension1 = float(shadows.extendedLength);
    if (form == 1)
        light.dimension2 = float(shadows.extendedWidth);
    if (form >= 2)
        light.radius = float(shadows.extendedRadius);
}

/// What lights with a place have in common.
void setPlaced(KV_Light_Data& light, const GsPlacedLight& source, GsViewState& view) {
    // The qualified name picks the filter of GsLight itself, even if a derived light has its own.
    light.color = toColor(source.GsLight::filter(view).color);
    light.lamp_color = {float(source.lampColor[0]), float(source.lampColor[1]), float(source.lampColor[2])};
    // The physical strength is scaled by the light's own factor: 1500 with 0.5 gives 750.
    light.intensity = float(source.physicalIntensity * source.intensity);
    light.use_limits = source.attenuation.useLimits();
    light.limit_start = float(source.attenuation.startLimit());
    light.limit_end = float(source.attenuation.endLimit());
    // Normalised after the transform, since a scaled block would change the length.
    light.up = toPoint((toWorld(view) * source.up).normal());
    setShadows(light, source.shadows);
}

void setDirection(KV_Light_Data& light, const ZxGeVector3d& direction) {
    // All three fields get the same unit vector, so they can't disagree about where the light
    // points.
    light.direction = light.transformed_direction = light.unit_direction = toPoint(direction.normal());
}

} // namespace

KV_Filter GsDistantLight::photometricLight(GsViewState& view, bool isSkyShown) const {
    const KV_Point way = toPoint(toWorld(view) * direction);
    // A sun takes its sky values and full shadow settings, but no colour or physical intensity is
    // passed on here.
    if (isSun) {
        const KV_Photometric_Sun sun(way);
        KV_Light_Data& light = *sun.object();
        light.intensity = float(intensity);
        light.sky_values[0] = float(sky.sunScalar1);
        light.sky_values[1] = float(sky.sunScalar2);
        setShadows(light, shadows);
        // Has to come after setShadows(), which writes the general sample count into the same
        // field.
        light.samples = sky.sunShadowSamples;
        // The sky must be switched on in the light and also be shown in this view.
        light.sky_illumination = sky.skyIlluminationOn && isSkyShown;
        return sun;
    }
    const KV_Photometric_Distant_Light distant(way);
    KV_Light_Data& light = *distant.object();
    light.color = toColor(filter(view).color);
    light.intensity = float(physicalIntensity * intensity);
    // Only the switch is taken over; softness, map size and samples stay as the library made them.
    light.shadows_on = shadows.shadowsOn;
    return distant;
}

KV_Filter GsPointLight::photometricLight(GsViewState& view, bool) const {
    const KV_Point place = toPoint(toWorld(view) * position);
    const ZxGeVector3d towards = toWorld(view) * aim();
    // Without a web file it is a plain point light, whose direction is turned against the aim. A
    // web light below looks along it.
    if (web.file.empty()) {
        const KV_Photometric_Point_Light point(place);
        setPlaced(*point.object(), *this, view);
        setDirection(*point.object(), towards * -1);
        return point;
    }
    const KV_Photometric_Web_Light lamp(place, web.file, float(web.rotation.x), float(web.rotation.y),
                                        float(web.rotation.z), 0);
    KV_Light_Data& light = *lamp.object();
    setPlaced(light, *this, view);
    setDirection(light, towards);
    // A flux of 0 or less leaves the value that the lamp was constructed with.
    if (web.flux > 0)
        light.web_flux = float(web.flux);
    light.web_settings[0] = int32_t(web.codeA);
    light.web_settings[1] = int32_t(web.codeB);
    light.web_flag = web.flag;
    return lamp;
}

KV_Filter GsSpotLight::photometricLight(GsViewState& view, bool) const {
    constexpr float kPi = std::numbers::pi_v<float>;
    // From the target, like that of a point light.
    const KV_Photometric_Spot_Light spot(toPoint(toWorld(view) * position), toPoint(toWorld(view) * -aim()), kPi / 6,
                                         kPi / 3);
    KV_Light_Data& light = *spot.object();
    setPlaced(light, *this, view);
    // The source holds full angles and the library wants half of them: a hotspot of 0.8 becomes
    // 0.4.
    light.half_hotspot = float(hotspot / 2);
    light.half_falloff = float(falloff / 2);
    return spot;
}
