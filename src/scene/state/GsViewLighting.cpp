/*
 * Works out the two lights that go with a view's camera, hands them to the draw thread and keeps
 * the stack of lighting kinds for the walk. The setters mostly just store factors and switches;
 * rebuildDefaultLights turns them into colours and takes a new stamp only if the result differs.
 * showDefaultLights compares that stamp with the draw view's own and posts a scheme when the view
 * is behind, so a rebuild has to come before it. Brightness has a separate stamp, for what depends
 * on the colours of other lights.
 */
#include "scene/state/GsViewLighting.h"

#include "common/GsGlobals.h"
#include "drawthread/GsDrawThread.h"
#include "frame/GsDrawView.h"
#include "host/Spanlet.h"
#include "render/effects/Lights.h"
#include "scene/GsRenderPass.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/state/GsColorResolution.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

using VYR::Objects::float3;

namespace {

// Far below the step between neighbouring floats near 1, about 6e-8, so there it amounts to a test
// for equality.
constexpr double kSame = 1e-15;
// Entries of the same index in both arrays make one light, so each array needs as many as
// GsDefaultLights::distant holds.
constexpr float3 kDirections[] = {{-0.7f, 0.6f, 0.8f}, {1.0f, -0.4f, 0.4f}};
constexpr float kGreys[] = {0.8f, 0.45f};

/// Printed sheets may be turned by quarters; the light turns with them.
float3 turned(const float3& direction, uint32_t quarters) {
    // One quarter takes (-0.7, 0.6, 0.8) to (0.6, 0.7, 0.8); the depth stays. Numbers other than 1
    // to 3 turn nothing.
    const auto [x, y, z] = direction;
    switch (quarters) {
    case 1:
        return {y, -x, z};
    case 2:
        return {-x, -y, z};
    case 3:
        return {-y, x, z};
    default:
        return direction;
    }
}

} // namespace

void GsViewLighting::copyFrom(const GsViewLighting& other) {
    m_ambient = other.m_ambient;
    m_defaultLightingOn = other.m_defaultLightingOn;
    m_hostsDefaultLightingOn = other.m_hostsDefaultLightingOn;
    m_ambientScale = other.m_ambientScale;
    m_brightnessScale = other.m_brightnessScale;
    m_photometric = other.m_photometric;
    m_kinds = other.m_kinds;
}

float3 GsViewLighting::scaled(const float3& color, float factor) {
    // A factor of 1.003 leaves the colour alone, 1.01 is applied.
    return std::abs(factor - 1) <= 1 / 256.0f ? color : color * factor;
}

bool GsViewLighting::isScaled() const {
    return std::abs(m_brightnessScale - 1.0) >= kSame || std::abs(m_ambientScale - 1.0) >= kSame;
}

bool GsViewLighting::showsSceneLights() const {
    return Spanlet::global()->config()->sceneLights && m_view.renderPass().rendersImage;
}

void GsViewLighting::rebuildLightSet() {
    // Both ways out leave exactly one entry, which kind() relies on and popKind never removes.
    m_kinds.clear();
    if (!m_view.deviceState()) {
        m_kinds.push_back(kNoDevice);
        return;
    }
    rebuildDefaultLights();
    pushKind(kSceneLights);
}

void GsViewLighting::showSettings() {
    if (!m_view.drawView() || !m_view.deviceState() || !GsGlobals::get().onMainThread())
        return;
    rebuildDefaultLights();
    showDefaultLights(*m_view.drawView());
}

void GsViewLighting::showDefaultLights(GsDrawView& view) const {
    GsDrawThread* thread = GsGlobals::get().drawThread;
    // Without a thread the view's stamp stays as it is, so the lights are still due at a later
    // call.
    if (!thread || m_stamp <= view.defaultLightingStamp)
        return;
    // Newer than m_stamp, so further calls return early until the lights or their switch change.
    // Each draw view is served separately.
    view.defaultLightingStamp = GsChangeCounter::next();
    thread->setDefaultLighting(&view, buildDefaultLightScheme(m_defaultLights), m_defaultLightingOn);
}

void GsViewLighting::rebuildDefaultLights() {
    uint32_t quarters = 0;
    if (const GsRenderPass& pass = m_view.renderPass(); pass.isRunning && pass.displayState.isPlotting())
        quarters = pass.displayState.quarterTurns;
    // Exposure takes the place of brightness instead of multiplying with it: the reference
    // intensity gives about 0.846, and the first grey of 0.8 becomes about 0.68.
    const float factor = m_exposed    ? photometricScale(kReferenceIntensity, false)
                         : isScaled() ? m_brightnessScale
                                      : 1.0f;
    GsDefaultLights lights;
    lights.ambient = scaled(m_ambient, m_ambientScale);
    for (size_t i = 0; i < lights.distant.size(); ++i)
        lights.distant[i] = {turned(kDirections[i], quarters), scaled({kGreys[i], kGreys[i], kGreys[i]}, factor)};
    // Before the first build the optional is empty and differs from any lights, so that build
    // takes a stamp as well.
    if (m_defaultLights != lights) {
        m_defaultLights = lights;
        m_stamp = GsChangeCounter::next();
    }
}

void GsViewLighting::pushKind(uint32_t kind) {
    // Only a request for scene lights is replaced, and only while default lighting is on. The
    // entry is pushed in either case, so each push needs its popKind.
    if (kind == kSceneLights && m_defaultLightingOn && !showsSceneLights())
        kind = kDefaultLights;
    m_kinds.push_back(kind);
}

void GsViewLighting::applyLightingKind() {
    const uint64_t stamp = GsChangeCounter::next();
    GsAttributeBundle& bundle = m_view.traits().bundle();
    // Writing the same kind again would give it a newer stamp, and what depends on the lights
    // would look changed.
    if (bundle.uncommon().lightSwitch.value != kind())
        bundle.setUncommon(&GsAttributeBundle::UncommonAttributes::lightSwitch, kind(), stamp);
}

bool GsViewLighting::setDefaultLightingOn(bool on) {
    if (m_defaultLightingOn == on)
        return false;
    m_defaultLightingOn = on;
    // rebuildDefaultLights compares colours and directions only; without a stamp here, the new
    // state of the switch wouldn't be posted.
    m_stamp = GsChangeCounter::next();
    return true;
}

bool GsViewLighting::setHostsDefaultLightingOn(bool on) {
    // Kept even when the switch in force already has this value and the answer is false.
    m_hostsDefaultLightingOn = on;
    return setDefaultLightingOn(on);
}

void GsViewLighting::setAmbientColor(const ZxCmColor* color) {
    // Stays the usual grey for null. No stamp is taken: the next rebuildDefaultLights notices the
    // difference.
    std::array<float, 3> rgb{kAmbient, kAmbient, kAmbient};
    if (color)
        cmColorToFloats(m_view, *color, rgb);
    m_ambient = {rgb[0], rgb[1], rgb[2]};
}

bool GsViewLighting::setBrightness(double brightness) {
    const double value = std::clamp(brightness, -10.0, 10.0);
    // Steeper above zero than below: -10 gives 0, -5 gives 0.5, 0 gives 1 and 10 gives 11.
    const auto scale = float(value < 0 ? 1 + value / 10 : 1 + value);
    if (std::abs(double(m_brightnessScale) - scale) < kSame)
        return false;
    m_brightnessScale = scale;
    m_brightnessStamp = GsChangeCounter::next();
    return true;
}

void GsViewLighting::setPhotometric(bool on, bool exposed) noexcept {
    if (m_photometric == on && m_exposed == exposed)
        return;
    m_photometric = on;
    m_exposed = exposed;
    m_brightnessStamp = GsChangeCounter::next();
}

void GsViewLighting::setDaylight(bool on) {
    if (m_daylight == on)
        return;
    m_daylight = on;
    m_brightnessStamp = GsChangeCounter::next();
    // With photometric lighting off the flag is only remembered; setPhotometric takes a stamp of
    // its own when that is switched on.
    if (m_photometric)
        m_view.invalidateAll();
}

bool GsViewLighting::setContrastFactor(double factor) {
    if (std::abs(double(m_ambientScale) - float(factor)) < kSame)
        return false;
    m_ambientScale = float(factor);
    return true;
}

float GsViewLighting::photometricScale(double intensity, bool daylight) {
    // Written this way round so that NaN gives 0 too.
    if (!(intensity > 0))
        return 0;
    // A photograph: the film's answer to the light that a shutter and an aperture let in.
    const double stops = daylight ? 4.0 : 2.0;
    // Two stops more make the exposure a hundred times smaller: the reference intensity falls from
    // about 0.846 to about 0.069 in daylight.
    const double exposure = std::pow(10.0, -2.725 - stops + 2.0) * 5.5;
    const double luminance = float(intensity / kReferenceIntensity) * 477.4648f;
    // Levels off for strong lights: however high the intensity, the result stays below 3 / pi,
    // about 0.955.
    return float(exposure * 3 * luminance / (2 + exposure * std::numbers::pi * luminance));
}

VYR::Objects::AutoPtr<VYR::Devices::GraphicScheme>
buildDefaultLightScheme(const std::optional<GsDefaultLights>& lights) {
    using namespace VYR::Devices;
    AutoPtr<GraphicScheme> scheme = new GraphicScheme;
    if (!lights)
        return scheme;
    // Eight bits a part, as everywhere with the host's colours.
    const auto quantised = [](float3 color) {
        // 0.45 becomes 115 steps and comes back as about 0.451. Factors above 1 are cut here: a
        // grey of 0.8 at full brightness would be 8.8 and ends as 1.
        for (int i = 0; i < 3; ++i)
            color[i] = std::trunc(std::clamp(color[i], 0.0f, 1.0f) * 255.99f) * 0.003921569f;
        return color;
    };
    for (const GsDefaultLights::Distant& light : lights->distant) {
        BasicLightValues values;
        values.Kind = VYR::Devices::kDistantLight;
        values.Color = values.SpecularColor = quantised(light.color);
        // The direction is kept with y down, and the scheme gets it with y reversed.
        values.Direction = {light.direction.x, -light.direction.y, light.direction.z};
        // Tested before the light is added, so the first one alone carries the ambient colour and
        // the scheme holds it once.
        if (scheme->Count() == 0)
            values.AmbientColor = quantised(lights->ambient);
        scheme->AddInstance(new LightInstance(values));
    }
    return scheme;
}
