// Instances of the stock effects. Each value is also a parameter of the same name.
#pragma once

#include "render/device/IRenderEffect.h"
#include "render/effects/SolidPattern.h"

namespace VYR::Devices {

// Unlit lines, points, faces and pictures ("Stock_Solid").
class SolidEffectInstance : public EffectInstance, public NetObjectCountImpl<SolidEffectInstance> {
    VYR_INTERFACE(SolidEffectInstance, EffectInstance, L"SolidEffectInstance")
    SolidEffectInstance(IRenderEffect* effect, int number);
    int CurObjectCount() const override { return NetObjectCountImpl<SolidEffectInstance>::mNetObjectCount; }

    // 0 own colour and opacity, 1 the context's extra colour, 2 vertex colours.
    void ColorSource(int source);
    int ColorSource() const;
    void Color(const float3& colour);
    float3 Color() const;
    void Opacity(float opacity);
    float Opacity() const;
    void VertexColorAlphaFlag(bool on); // off: vertex alpha is 1
    bool VertexColorAlphaFlag() const;
    void Texture(TextureInstance* texture);
    TextureInstance* Texture() const;
    void TextureAlphaFlag(bool on); // texel alpha counts
    bool TextureAlphaFlag() const;
    void TextureBlendMode(bool on); // on: towards the texel by its alpha; off: multiplied
    bool TextureBlendMode() const;
    void Pattern(const SolidPattern& pattern); // takes the place of the texture
    SolidPattern Pattern() const;
    void AntialiasEnabled(bool on);
    bool AntialiasEnabled() const;
    void UseDrawOrderZ(bool on);
    bool UseDrawOrderZ() const;

    bool IsTransparent(ADrawContext& context, int traversalValue) override;
    SolidEffectInstance* Clone() override { return new SolidEffectInstance(*this); }
};

// Text runs.
class TextEffectInstance : public SolidEffectInstance {
    VYR_INTERFACE(TextEffectInstance, SolidEffectInstance, L"TextEffectInstance")
    TextEffectInstance(IRenderEffect* effect, int number);

    // On: the extra colour holds; off: the own colour and opacity.
    void UseExtraColor(bool on) { ColorSource(on ? 1 : 0); }
    void Setting(int value) { mSetting = value; }
    TextEffectInstance* Clone() override { return new TextEffectInstance(*this); }

private:
    int mSetting = 0;
};

// Lit faces ("Stock_BasicMaterial").
class BasicMaterialEffectInstance : public EffectInstance, public NetObjectCountImpl<BasicMaterialEffectInstance> {
    VYR_INTERFACE(BasicMaterialEffectInstance, EffectInstance, L"BasicMaterialEffectInstance")
    BasicMaterialEffectInstance(IRenderEffect* effect, int number);
    int CurObjectCount() const override { return NetObjectCountImpl<BasicMaterialEffectInstance>::mNetObjectCount; }

    // 0 own colour, 1 the context's extra colour and alpha, 2 vertex colours.
    void DiffuseColorSource(int source);
    int DiffuseColorSource() const;
    void DiffuseColor(const float3& colour);
    float3 DiffuseColor() const;
    void Opacity(float opacity);
    float Opacity() const;
    void VertexColorAlphaFlag(bool on);
    bool VertexColorAlphaFlag() const;
    void SpecularColor(const float3& colour);
    float3 SpecularColor() const;
    void AmbientColor(const float3& colour);
    float3 AmbientColor() const;
    void EmissiveColor(const float3& colour);
    float3 EmissiveColor() const;
    void Glossiness(float exponent);
    float Glossiness() const;
    void BaseTexture(TextureInstance* texture);
    TextureInstance* BaseTexture() const;
    void BaseTextureAlphaFlag(bool on);
    bool BaseTextureAlphaFlag() const;
    void BaseTextureBlendMode(int mode); // 1 blend, 0 multiply
    int BaseTextureBlendMode() const;
    void EnvironmentTexture(TextureInstance* texture); // stored
    void ReflectionBlend(float amount);                // stored
    void UseDrawOrderZ(bool on);
    bool UseDrawOrderZ() const;
    // Further pictures lie like the base texture, unless the mesh has places for them. Their alpha tells how much they
    // count.
    void SpecularTexture(TextureInstance* texture); // times the specular colour
    TextureInstance* SpecularTexture() const;
    void OpacityTexture(TextureInstance* texture); // black is clear
    TextureInstance* OpacityTexture() const;
    void ReliefTexture(TextureInstance* texture); // heights, or normals
    TextureInstance* ReliefTexture() const;
    void ReliefHasNormals(bool on);
    bool ReliefHasNormals() const;
    void ReliefDepth(float depth); // of heights as a part of the picture's width; of normals a factor
    float ReliefDepth() const;
    void SelfIllumination(float amount); // of the surface's colour
    float SelfIllumination() const;
    // In place of the pictures: base, specular, opacity, relief.
    using Patterns = std::array<SolidPattern, 4>;
    void SolidPatterns(const Patterns& patterns);
    Patterns SolidPatterns() const;

    bool IsTransparent(ADrawContext& context, int traversalValue) override;
    BasicMaterialEffectInstance* Clone() override { return new BasicMaterialEffectInstance(*this); }
};

// Colours between two, by the place in the mesh's box ("Stock_Gradient").
class GradientEffectInstance : public EffectInstance {
    VYR_INTERFACE(GradientEffectInstance, EffectInstance, L"GradientEffectInstance")
    GradientEffectInstance(IRenderEffect* effect, int number);

    void Color1(const float4& colour);
    void Color2(const float4& colour);
    void Type(int type); // 0 linear, 1 cylindrical, 2 spherical, 3 half-spherical, 4 curved
    void InvertFlag(bool on);
    void UseDrawOrderZ(bool on);
    // Applied to the place across the box (0..1) as a row vector.
    void Transform(const ADevMatrix& matrix);

    // What a mesh shows of it, for those who colour point by point.
    struct Shown {
        float4 From, To;
        ADevMatrix Place;
        float4 Box; // corner, one by width, one by height
        int Type = 0;
        bool operator==(const Shown&) const = default;
        // At a place in the mesh's own space.
        float4 At(float x, float y) const;
    };
    Shown On(const float meshBox[6]) const;

    // For those who can only fill with one colour at a time: painted one over the other, the bands look like the whole.
    struct Band {
        float4 Color;
        std::vector<double4> Planes; // covers what lies above them all; in the mesh's own space
    };
    std::vector<Band> Bands(const float meshBox[6]) const;

    bool IsTransparent(ADrawContext& context, int traversalValue) override;
    GradientEffectInstance* Clone() override { return new GradientEffectInstance(*this); }
};

// Warm and cool faces ("Stock_Gooch").
class GoochEffectInstance : public EffectInstance {
    VYR_INTERFACE(GoochEffectInstance, EffectInstance, L"GoochEffectInstance")
    GoochEffectInstance(IRenderEffect* effect, int number);

    void WarmCoolColorSourceLiteral(bool on);
    void LightDirection(const float3& direction);
    void Shininess(float exponent);
    void DiffuseCool(float amount);
    void DiffuseWarm(float amount);
    void HighlightColor(const float3& colour);
    void VertexColorSource(int source); // 1 context, 2 vertex
    void VertexColorAlphaFlag(bool on);

    bool IsTransparent(ADrawContext& context, int traversalValue) override;
    GoochEffectInstance* Clone() override { return new GoochEffectInstance(*this); }
};

// Stripes by normal ("Stock_Zebra").
class ZebraEffectInstance : public EffectInstance {
    VYR_INTERFACE(ZebraEffectInstance, EffectInstance, L"ZebraEffectInstance")
    ZebraEffectInstance(IRenderEffect* effect, int number);

    void ZebraEffectType(int type);
    void StripeDir(float angle);
    void StripeDensity(float density);
    void StripeColor0(const float3& colour);
    void StripeColor1(const float3& colour);

    ZebraEffectInstance* Clone() override { return new ZebraEffectInstance(*this); }
};

// Drawn as the basic material.
class AdvancedMaterialEffectInstance : public BasicMaterialEffectInstance {
    VYR_INTERFACE(AdvancedMaterialEffectInstance, BasicMaterialEffectInstance, L"AdvancedMaterialEffectInstance")
    using BasicMaterialEffectInstance::BasicMaterialEffectInstance;
    AdvancedMaterialEffectInstance* Clone() override { return new AdvancedMaterialEffectInstance(*this); }
};

// Collects a material and turns it into an instance.
class AdvancedMaterial {
public:
    void DiffuseColor(const float3& colour) {
        mDiffuse = colour;
        mSource = 0;
    }
    void DiffuseFromVertex() { mSource = 2; }
    // A fragment as source is stored; the extra colour is drawn.
    void DiffuseSource(OutParameter* colour);
    void AlphaFromVertex() { mVertexAlpha = true; }
    void SpecularGlossiness(float value) { mGlossiness = value; } // 0..1 = exponent / 128
    void SpecularLevel(float value) { mSpecularLevel = value; }
    void CustomReflectivityAtNormalAngle(float value) { mNormalReflectivity = value; }
    void CustomReflectivityAtGrazingAngle(float value) { mGrazingReflectivity = value; }
    void SpecularColor(const float3& colour) { mSpecular = colour; }
    void EmissiveColor(const float3& colour) { mEmissive = colour; }
    AutoPtr<EffectInstance> ToEffectInstance(AVirtualDevice* device);

private:
    float3 mDiffuse{1, 1, 1}, mSpecular, mEmissive;
    int mSource = 0;
    bool mVertexAlpha = false;
    float mGlossiness = 0, mSpecularLevel = 1, mNormalReflectivity = 0, mGrazingReflectivity = 0;
    AutoPtr<OutParameter> mFragmentSource;
};

// A marker of the visibility test.
class ASymbol : public ARefCounted {
public:
    ASymbol(const float3& position, const float4& colour) : mPosition(position), mColor(colour) {}
    const float3& Position() const { return mPosition; }
    const float4& Color() const { return mColor; }

private:
    float3 mPosition;
    float4 mColor;
};

// Draws a marker as a square of Scale pixels.
class SymbolSetEffect : public ARenderEffect {
public:
    explicit SymbolSetEffect(AVirtualDevice* device);
    ~SymbolSetEffect() override;
    EffectInstance* CreateInstance() override;
    void Update(ADrawContext& context, EffectInstance* instance) override;
    void Terminate(ADrawContext& context) override;

private:
    AutoPtr<ARenderEffect> mDrawing;
};

class SymbolSetEffectInstance : public EffectInstance {
    VYR_INTERFACE(SymbolSetEffectInstance, EffectInstance, L"SymbolSetEffectInstance")
    SymbolSetEffectInstance(IRenderEffect* effect, int number) : EffectInstance(effect, number) {}
    void Scale(float pixels) { mScale = pixels; }
    float Scale() const { return mScale; }
    void Texture(TextureInstance* texture);
    SymbolSetEffectInstance* Clone() override { return new SymbolSetEffectInstance(*this); }

private:
    float mScale = 1;
    AutoPtr<ARefCounted> mTexture;
};

} // namespace VYR::Devices
