// Lights and the ordered lists of them that light a pass. Described on the main thread, live on the draw thread.
#pragma once

#include "render/device/IRenderEffect.h"
#include "render/device/TextureInstance.h"
#include "render/effects/PhotometricWeb.h"
#include "render/geometry/ALocale.h"

namespace VYR::Devices {

enum ELightKind { kPointLight = 1, kSpotLight = 2, kDistantLight = 3, kPhotometricLight = 11 };

struct BasicLightValues {
    int Kind = kDistantLight;
    std::uint8_t Flag = 0;
    float3 Color, AmbientColor, SpecularColor;
    void Position(const double3& position, ALocaleStrategy* strategy) { mPosition = position; }
    double3 Position() const { return mPosition; }
    float3 Direction{0, 0, -1}; // the way the light travels
    float2 SpotCone;            // hotspot and falloff, full angles in radians
    float3 Attenuation{1, 0, 0};
    float Nearest = 0;   // nothing before it is lit
    float Range = 1e19f; // 0 or less and 1e19 are unlimited
    TextureInstance* ShadowMap = nullptr;
    Matrix4<double> ShadowTransform, ShadowViewTransform; // double, for places far from the origin
    float2 ShadowRange;

private:
    double3 mPosition;
};

class BasicLightProperties {
public:
    explicit BasicLightProperties(const BasicLightValues& values);

    int Kind() const { return mValues.Kind; }
    void Kind(int kind) { Put(mValues.Kind, kind); }
    void Position(const double3& position, ALocaleStrategy* strategy = nullptr);
    double3 Position() const { return mValues.Position(); }
    ALocale* Locale() const { return mLocale.Get(); }
    void Locale(ALocale* locale) { mLocale = locale; }
    // Answers whether it changed.
    bool Direction(const float3& direction);
    float3 Direction() const { return mValues.Direction; }
    float3 Color() const { return mValues.Color; }
    void Color(const float3& colour) { Put(mValues.Color, colour); }
    float3 AmbientColor() const { return mValues.AmbientColor; }
    void AmbientColor(const float3& colour) { Put(mValues.AmbientColor, colour); }
    float3 SpecularColor() const { return mValues.SpecularColor; }
    void SpecularColor(const float3& colour) { Put(mValues.SpecularColor, colour); }
    float3 Attenuation() const { return mValues.Attenuation; }
    void Attenuation(const float3& attenuation) { Put(mValues.Attenuation, attenuation); }
    float Nearest() const { return mValues.Nearest; }
    void Nearest(const float& distance) { Put(mValues.Nearest, distance); }
    float Range() const { return mValues.Range; }
    void Range(const float& range) { Put(mValues.Range, range); }
    // Kind 2: full angles; kind 11: cosines of the half angles. The parameter holds the same pair.
    float2 SpotlightCone() const { return mCone->AsFloat2(); }
    void SpotlightCone(const float2& cone);
    AParameter* ConeParameter() { return mCone.Get(); }
    // Null: no shadow.
    TextureInstance* ShadowMap() const { return mShadowMap.Get(); }
    void ShadowMap(TextureInstance* map);
    const Matrix4<double>& ShadowTransform() const { return mValues.ShadowTransform; }
    void ShadowTransform(const Matrix4<double>& matrix) { Put(mValues.ShadowTransform, matrix); }
    const Matrix4<double>& ShadowViewTransform() const { return mValues.ShadowViewTransform; }
    void ShadowViewTransform(const Matrix4<double>& matrix) { Put(mValues.ShadowViewTransform, matrix); }
    float2 ShadowRange() const { return mValues.ShadowRange; }
    void ShadowRange(const float2& range) { Put(mValues.ShadowRange, range); }

    // Grows with each change of any light.
    static std::uint64_t LastChange();
    static void Touch();

private:
    template <class T>
    bool Put(T& place, const T& value) {
        if (place == value)
            return false;
        place = value;
        Touch();
        return true;
    }

    BasicLightValues mValues;
    AutoPtr<ALocale> mLocale;
    AutoPtr<AParameter> mCone;
    AutoPtr<TextureInstance> mShadowMap;
};

// How a photometric light spreads.
class ALightingMode : public ARefCounted {
public:
    virtual int Kind() const = 0; // 0 even, 1 by a file, 2 spot
};
class IsotropicLightingMode : public ALightingMode {
public:
    int Kind() const override { return 0; }
};
class IESLightingMode : public ALightingMode {
public:
    explicit IESLightingMode(const UString* file) : mFile(file) {}
    int Kind() const override { return 1; }
    // False: the light shines evenly.
    bool Load(AVirtualDevice* device);
    bool HasFile() const { return mWeb != nullptr; }
    // Where the lamp's axis and its side point to; then turned about all three, in radians.
    void Place(const float3& axis, const float3& side, const float3& rotation);
    // The part of its light that goes that way.
    float Share(const float3& way) const;

private:
    const UString* mFile;
    std::shared_ptr<const PhotometricWeb> mWeb;
    float3 mAxis{0, 0, -1}, mSide{1, 0, 0};
};
class SpotLightingMode : public ALightingMode {
public:
    SpotLightingMode(float hotspot, float falloff) : mCone(hotspot, falloff) {}
    int Kind() const override { return 2; }
    float2 Cone() const { return mCone; } // full angles

private:
    float2 mCone;
};

// Form of a photometric light; stored.
class ALightShape : public ARefCounted {
public:
    void Radius(float radius) { mRadius = radius; }
    void Width(float width) { mWidth = width; }
    void Length(float length) { mLength = length; }
    float mRadius = 0, mWidth = 0, mLength = 0;
};
class PointLightShape : public ALightShape {};
class SphereLightShape : public ALightShape {};
class DiscLightShape : public ALightShape {};
class RectLightShape : public ALightShape {};
class CylinderLightShape : public ALightShape {};

class ShadowMapShadower : public ARefCounted {
public:
    explicit ShadowMapShadower(AFragment* shadower);
    ~ShadowMapShadower() override;
    // Its name says how the lighting reads the map.
    AFragment* Fragment() const;
    void Stamp(int frame) { mStamp = frame; }
    int Stamp() const { return mStamp; }

private:
    AutoPtr<AFragment> mFragment;
    int mStamp = 0;
};

class LightInstance : public AFragmentInstanceBase, public AAttachable {
public:
    explicit LightInstance(const BasicLightValues& values) : mProperties(values) {}

    BasicLightProperties& LightProperties() { return mProperties; }
    ShadowMapShadower* Shadower() const { return mShadower.Get(); }
    void Shadower(ShadowMapShadower* shadower) { mShadower = shadower; }
    int ShadowStamp() const { return mShadowStamp; }
    void ShadowStamp(int frame) { mShadowStamp = frame; }
    // Of photometric lights; null counts as kind 3.
    ALightingMode* LightingMode() const { return mMode.Get(); }
    void LightingMode(ALightingMode* mode) { mMode = mode; }
    // Of environment lights.
    virtual bool Query1() const { return false; }
    virtual bool Query2() const { return false; }

    // Drawing multiplies a photometric light's colour with this.
    float mUnitFactor = 1;

private:
    BasicLightProperties mProperties;
    AutoPtr<ShadowMapShadower> mShadower;
    int mShadowStamp = 0;
    AutoPtr<ALightingMode> mMode;
};

class PhotometricLight : public ARefCounted {
public:
    explicit PhotometricLight(const UString* name, ALightingMode* mode = nullptr, ALightShape* shape = nullptr)
        : mName(name), mMode(mode), mShape(shape) {}

    void LightRange(float near, float far) { mRange = {near, far}; }
    float2 LightRange() const { return mRange; }
    void LightPosition(const double3& position, ALocaleStrategy* strategy);
    double3 LightPosition() const { return mPosition; }
    float3 LightDirection() const { return mDirection; }
    void LightDirection(const float3& direction) { mDirection = direction; }
    float3 LightUp() const { return mUp; }
    void LightUp(const float3& up) { mUp = up; }
    float3 LightColor() const { return mColor; }
    void LightColor(const float3& colour) { mColor = colour; }
    float3 LightRotation() const { return mRotation; }
    void LightRotation(const float3& rotation) { mRotation = rotation; } // radians
    void LightingMode(ALightingMode* mode) { mMode = mode; }
    ALightingMode* LightingMode() const { return mMode.Get(); }
    void LightShape(ALightShape* shape) { mShape = shape; }
    ALocale* Locale() const { return mLocale.Get(); }
    // Light falls with the squared distance in these units.
    float AttenuationRadius() const { return UnitScale; }
    AutoPtr<LightInstance> CreateLightInstance();

    float Intensity = 0, ReferenceIntensity = 1500, UnitScale = 1;
    std::uint8_t Flag = 0;

private:
    const UString* mName;
    float2 mRange{1e-19f, 1e19f};
    double3 mPosition;
    float3 mDirection{0, 0, -1}, mUp{0, 1, 0}, mColor{1, 1, 1}, mRotation;
    AutoPtr<ALightingMode> mMode;
    AutoPtr<ALightShape> mShape;
    AutoPtr<ALocale> mLocale;
};

// The first light's ambient colour lights the whole pass.
class GraphicScheme : public ARefCounted {
public:
    GraphicScheme() = default;
    void AddInstance(LightInstance* light);
    int Count() const { return static_cast<int>(mLights.size()); }
    LightInstance* Light(int index) const { return mLights[static_cast<std::size_t>(index)].Get(); }

    // Of all its lights here; other schemes may hold them, too.
    float mBrightness = 1;

private:
    std::vector<AutoPtr<LightInstance>> mLights;
};

class LightUtil {
public:
    // White near 6500; any thread.
    static float3 ConvertKelvinToRGB(float kelvin, float intensity);
    // What a camera makes of light, given the colour that is to look white: 1 at 1/16 of a second, 100 ISO, f/8 and
    // 6500.
    static float3 Exposed(float shutter, float iso, float fNumber, const float3& white);
};

class ShadowHelper {
public:
    static constexpr EFormat kDepthFormat = kGrey32f, kMomentsFormat = kRgba32f; // of sharp and of soft shadows
    // A cube for lights that shine all around, else flat. Null: no shadow.
    static AutoPtr<ATarget> CreateShadowMap(AVirtualDevice* device, int shadowType, int lightKind, std::uint32_t size,
                                            int lightingMode);
};

} // namespace VYR::Devices
