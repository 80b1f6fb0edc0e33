/*
 * Holds the state of lights and works out what drawing needs from it: where a photometric lamp
 * points, how much light goes each way, colours from temperature and exposure, and targets for
 * shadow maps. Changes to a live light's values raise one counter shared by all lights, so a
 * reader can compare it with the number it saw last. A photometric light is only a description
 * until CreateLightInstance copies its placement and range into a live one.
 */
#include "render/effects/Lights.h"

#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/fragments/AFragment.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace VYR::Devices {

namespace {
// Atomic, as lights may be made and changed on different threads.
std::atomic<std::uint64_t> lastLightChange{0};
}

BasicLightProperties::BasicLightProperties(const BasicLightValues& values)
    : mValues(values), mCone(new AParameter(Intern(L"SpotCone"), kFloat2)), mShadowMap(values.ShadowMap) {
    // From here on the parameter holds the live cone; mValues.SpotCone keeps the pair the light
    // started with.
    mCone->AsFloat2(values.SpotCone);
    Touch();
}

std::uint64_t BasicLightProperties::LastChange() { return lastLightChange; }
void BasicLightProperties::Touch() { ++lastLightChange; }

// Without a strategy the earlier locale stays, unlike in PhotometricLight::LightPosition, which
// clears it. The counter rises even when the position is the same.
void BasicLightProperties::Position(const double3& position, ALocaleStrategy* strategy) {
    if (strategy)
        mLocale = strategy->Locale();
    mValues.Position(position, strategy);
    Touch();
}

bool BasicLightProperties::Direction(const float3& direction) { return Put(mValues.Direction, direction); }

void BasicLightProperties::SpotlightCone(const float2& cone) {
    // An equal cone leaves the counter alone, so that setting it again does not look like a
    // change.
    if (cone == mCone->AsFloat2())
        return;
    mCone->AsFloat2(cone);
    Touch();
}

void BasicLightProperties::ShadowMap(TextureInstance* map) {
    mShadowMap = map;
    Touch();
}

ShadowMapShadower::ShadowMapShadower(AFragment* shadower) : mFragment(shadower) {}
ShadowMapShadower::~ShadowMapShadower() = default;
AFragment* ShadowMapShadower::Fragment() const { return mFragment.Get(); }

void PhotometricLight::LightPosition(const double3& position, ALocaleStrategy* strategy) {
    mPosition = position;
    mLocale = strategy ? strategy->Locale() : nullptr;
}

// Without a file, or when reading yields nothing, mWeb is null and Share answers 1 for each
// direction.
bool IESLightingMode::Load(AVirtualDevice*) {
    mWeb = mFile ? PhotometricWeb::Read(mFile->Text()) : nullptr;
    return mWeb != nullptr;
}

// Builds three axes at right angles, the side, the cross product and the lamp's axis, then turns
// them about each in turn. Later turns use axes that earlier ones have moved, so their order
// matters. The axis should have unit length, or taking its part out of the side leaves them askew.
void IESLightingMode::Place(const float3& axis, const float3& side, const float3& rotation) {
    float3 axes[] = {Normalize(side - axis * Dot(side, axis)), {}, Normalize(axis)};
    // The substitute must not be parallel to the axis: x serves unless the axis lies close to it,
    // then y.
    if (Dot(axes[0], axes[0]) == 0) // the lamp has no side of its own
        axes[0] = Normalize(Cross(axis, std::abs(axis.x) < 0.9f ? float3(1, 0, 0) : float3(0, 1, 0)));
    axes[1] = Cross(axes[2], axes[0]);
    for (int i = 0; i < 3; ++i) {
        const float c = std::cos(rotation[i]), s = std::sin(rotation[i]);
        float3 &second = axes[(i + 1) % 3], &third = axes[(i + 2) % 3];
        // Both new axes need the old second one, which the next line overwrites. With axis (0, 0,
        // -1), side (0, 1, 0) and a first angle of a quarter turn, the axis ends at (-1, 0, 0).
        const float3 before = second;
        second = before * c + third * s;
        third = third * c - before * s;
    }
    mSide = axes[0];
    mAxis = axes[2];
}

float IESLightingMode::Share(const float3& way) const {
    if (!mWeb)
        return 1;
    constexpr float kDegrees = 180 / std::numbers::pi_v<float>;
    // Rounding can push the product just past 1, where acos gives NaN. The way should have unit
    // length; along the axis the angle is 0, against it 180.
    const float vertical = std::acos(std::clamp(Dot(way, mAxis), -1.0f, 1.0f)) * kDegrees;
    // The second angle runs from -180 to 180 degrees around the axis, with 0 at the lamp's side.
    return mWeb->Share(vertical, std::atan2(Dot(way, Cross(mAxis, mSide)), Dot(way, mSide)) * kDegrees);
}

AutoPtr<LightInstance> PhotometricLight::CreateLightInstance() {
    // The web keeps its own axes, so later changes to this light's direction, up or rotation reach
    // it only through another Place.
    if (auto* web = dynamic_cast<IESLightingMode*>(mMode.Get()))
        web->Place(mDirection, mUp, mRotation);
    BasicLightValues values;
    values.Kind = kPhotometricLight;
    values.Flag = Flag;
    values.Direction = mDirection;
    values.Position(mPosition, nullptr);
    values.Nearest = mRange.x;
    values.Range = mRange.y;
    AutoPtr<LightInstance> light = new LightInstance(values);
    light->Name(mName);
    light->LightingMode(mMode);
    // The default reference of 1500 gives 1/1500; zero or less leaves the factor at 1 instead of
    // dividing by it.
    light->mUnitFactor = ReferenceIntensity > 0 ? 1 / ReferenceIntensity : 1;
    return light;
}

void GraphicScheme::AddInstance(LightInstance* light) {
    mLights.emplace_back(light);
    // Joining a scheme alters no property of the light, so the counter has to be raised here.
    BasicLightProperties::Touch();
}

float3 LightUtil::ConvertKelvinToRGB(float kelvin, float intensity) {
    // Fit of the black body's colour; white near 6500.
    const float t = std::clamp(kelvin, 1000.0f, 40000.0f) / 100;
    float3 colour(1, 1, 1);
    // At 66 and below red stays 1, above it blue does. The powers thus get a base above 6, and the
    // logarithm for blue an argument above 9.
    if (t > 66) {
        colour.x = 1.2929f * std::pow(t - 60, -0.1332f);
        colour.y = 1.1299f * std::pow(t - 60, -0.0755f);
    } else {
        colour.y = 0.3901f * std::log(t) - 0.6318f;
        colour.z = t <= 19 ? 0 : 0.5432f * std::log(t - 10) - 1.1963f;
    }
    // Clamped before the intensity is applied, so results may exceed 1.
    for (int i = 0; i < 3; ++i)
        colour[i] = std::clamp(colour[i], 0.0f, 1.0f) * intensity;
    return colour;
}

float3 LightUtil::Exposed(float shutter, float iso, float fNumber, const float3& white) {
    constexpr float kShutter = 16, kIso = 100, kFNumber = 8, kWhite = 6500;
    // Written as negations so that NaN is turned away along with zero and negative values.
    if (!(shutter > 0) || !(iso > 0) || !(fNumber > 0))
        return {1, 1, 1};
    // Shutter is the number under the 1: 8 at 200 ISO and f/8 gives 2 * 2 * 1 = 4. The f-number
    // counts squared, so f/4 alone also gives 4.
    const float strength = kShutter / shutter * (iso / kIso) * (kFNumber / fNumber) * (kFNumber / fNumber);
    const float3 usual = ConvertKelvinToRGB(kWhite, strength);
    // The floor of 0.1 limits the gain where the white has little or none of a colour, as with
    // blue at 1900 and below.
    return {usual.x / std::max(white.x, 0.1f), usual.y / std::max(white.y, 0.1f), usual.z / std::max(white.z, 0.1f)};
}

AutoPtr<ATarget> ShadowHelper::CreateShadowMap(AVirtualDevice* device, int shadowType, int lightKind,
                                               std::uint32_t size, int lightingMode) {
    if (!device || size == 0 || size > 0x4000)
        return nullptr;
    // A photometric light gets a flat map only in mode 2, the spot; even and file modes may shine
    // all around.
    const bool cube = lightKind == kPointLight || (lightKind == kPhotometricLight && lightingMode != 2);
    const int edge = static_cast<int>(size);
    // Two moments of a depth, or two for each of its curves.
    constexpr EFormat kTwoMoments = kRg32f, kFormats[] = {kDepthFormat, kTwoMoments, kMomentsFormat};
    // Types outside 0 to 2 take the nearest format: -1 gives the depth format, 5 the one for
    // moments.
    const EFormat format = kFormats[std::clamp(shadowType, 0, 2)];
    TargetCache& targets = *device->Caches()->Targets();
    if (cube)
        return targets.Make(edge, edge, format, 1, kTextureCube);
    AutoPtr<ATarget> map = targets.AcquireTarget(edge, edge, format, 1);
    targets.ReleaseTarget(map.Get()); // the next light takes it when this one is gone, as it is after each change
    return map;
}

} // namespace VYR::Devices
