#include "render/effects/StockEffects.h"

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/TextureInstance.h"
#include "render/effects/StockEffect.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

namespace VYR::Devices {

namespace {

// Without an effect of their own kind instances still have their values: those of a stock effect without device.
IRenderEffect* OwnOr(IRenderEffect* effect, const wchar_t* name) {
    if (dynamic_cast<ARenderEffect*>(effect))
        return effect;
    static auto& spares = *new std::map<const UString*, AutoPtr<StockEffect>>;
    static std::mutex mutex;
    std::lock_guard lock(mutex);
    AutoPtr<StockEffect>& spare = spares[Intern(name)];
    if (!spare)
        spare = StockEffect::Make(nullptr, Intern(name));
    return spare;
}

bool SeesThrough(TextureInstance* texture) {
    return texture && texture->TheTexture() && texture->TheTexture()->HasTransparentAlpha();
}

bool ColourSeesThrough(ADrawContext& context, int source, float opacity, bool vertexAlpha) {
    if (vertexAlpha)
        return true;
    if (source != 0)
        return context.ExtraColorAndAlpha().w < 1;
    return opacity < 1;
}

} // namespace

#define VYR_VALUE(Class, name, index, type, as)                                                                        \
    void Class::name(type value) { Parameter(index)->as(value); }
#define VYR_VALUE_AND_GETTER(Class, name, index, type, as, Answer)                                                     \
    VYR_VALUE(Class, name, index, type, as)                                                                            \
    Answer Class::name() const { return Read(index)->as(); }

// --- Solid --------------------------------------------------------------------------------------------------------

SolidEffectInstance::SolidEffectInstance(IRenderEffect* effect, int number)
    : EffectInstance(OwnOr(effect, L"Stock_Solid"), number) {
    Color({1, 1, 1});
    Opacity(1);
    ClearDirty();
}

VYR_VALUE_AND_GETTER(SolidEffectInstance, ColorSource, kSource, int, AsInt, int)
VYR_VALUE_AND_GETTER(SolidEffectInstance, Color, kOwnColor, const float3&, AsFloat3, float3)
VYR_VALUE_AND_GETTER(SolidEffectInstance, Opacity, kOwnOpacity, float, AsFloat, float)
VYR_VALUE_AND_GETTER(SolidEffectInstance, VertexColorAlphaFlag, kVertexAlpha, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(SolidEffectInstance, Texture, kPicture, TextureInstance*, AsTexture, TextureInstance*)
VYR_VALUE_AND_GETTER(SolidEffectInstance, TextureAlphaFlag, kPictureAlpha, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(SolidEffectInstance, TextureBlendMode, kPictureBlend, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(SolidEffectInstance, AntialiasEnabled, kSmooth, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(SolidEffectInstance, UseDrawOrderZ, kOrderZ, bool, AsBool, bool)

bool SolidEffectInstance::IsTransparent(ADrawContext& context, int) {
    return ColourSeesThrough(context, ColorSource(), Opacity(), VertexColorAlphaFlag()) ||
           (TextureAlphaFlag() && SeesThrough(Texture()));
}

TextEffectInstance::TextEffectInstance(IRenderEffect* effect, int number) : SolidEffectInstance(effect, number) {
    UseExtraColor(true);
    ClearDirty();
}

// --- Basic material -----------------------------------------------------------------------------------------------

BasicMaterialEffectInstance::BasicMaterialEffectInstance(IRenderEffect* effect, int number)
    : EffectInstance(OwnOr(effect, L"Stock_BasicMaterial"), number) {
    DiffuseColor({1, 1, 1});
    Opacity(1);
    AmbientColor({1, 1, 1});
    ClearDirty();
}

VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, DiffuseColorSource, 0, int, AsInt, int)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, DiffuseColor, 1, const float3&, AsFloat3, float3)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, Opacity, 2, float, AsFloat, float)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, VertexColorAlphaFlag, 3, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, SpecularColor, 4, const float3&, AsFloat3, float3)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, AmbientColor, 5, const float3&, AsFloat3, float3)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, EmissiveColor, 6, const float3&, AsFloat3, float3)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, Glossiness, 7, float, AsFloat, float)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, BaseTexture, 8, TextureInstance*, AsTexture, TextureInstance*)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, BaseTextureAlphaFlag, 9, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, BaseTextureBlendMode, 10, int, AsInt, int)
VYR_VALUE(BasicMaterialEffectInstance, EnvironmentTexture, 11, TextureInstance*, AsTexture)
VYR_VALUE(BasicMaterialEffectInstance, ReflectionBlend, 12, float, AsFloat)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, UseDrawOrderZ, 13, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, SpecularTexture, 14, TextureInstance*, AsTexture, TextureInstance*)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, OpacityTexture, 15, TextureInstance*, AsTexture, TextureInstance*)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, ReliefTexture, 16, TextureInstance*, AsTexture, TextureInstance*)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, ReliefHasNormals, 17, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, ReliefDepth, 18, float, AsFloat, float)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, SelfIllumination, 19, float, AsFloat, float)

bool BasicMaterialEffectInstance::IsTransparent(ADrawContext& context, int) {
    return ColourSeesThrough(context, DiffuseColorSource(), Opacity(), VertexColorAlphaFlag()) || OpacityTexture() ||
           SolidPatterns()[2] || (BaseTextureAlphaFlag() && SeesThrough(BaseTexture()));
}

// --- Gradient, Gooch, Zebra ---------------------------------------------------------------------------------------

GradientEffectInstance::GradientEffectInstance(IRenderEffect* effect, int number)
    : EffectInstance(OwnOr(effect, L"Stock_Gradient"), number) {
    Color1({0, 0, 0, 1});
    Color2({1, 1, 1, 1});
    ClearDirty();
}
VYR_VALUE(GradientEffectInstance, Color1, 0, const float4&, AsFloat4)
VYR_VALUE(GradientEffectInstance, Color2, 1, const float4&, AsFloat4)
VYR_VALUE(GradientEffectInstance, Type, 2, int, AsInt)
VYR_VALUE(GradientEffectInstance, InvertFlag, 3, bool, AsBool)
VYR_VALUE(GradientEffectInstance, UseDrawOrderZ, 4, bool, AsBool)
VYR_VALUE(GradientEffectInstance, Transform, 5, const ADevMatrix&, AsMatrix)

GradientEffectInstance::Shown GradientEffectInstance::On(const float meshBox[6]) const {
    Shown shown{Read(0)->AsFloat4(), Read(1)->AsFloat4(), Read(5)->AsMatrix(), {0, 0, 1, 1}, Read(2)->AsInt()};
    if (Read(3)->AsBool())
        std::swap(shown.From, shown.To);
    const auto inverse = [](float low, float high) { return high > low ? 1 / (high - low) : 0; };
    if (meshBox)
        shown.Box = {meshBox[0], meshBox[1], inverse(meshBox[0], meshBox[3]), inverse(meshBox[1], meshBox[4])};
    return shown;
}

float4 GradientEffectInstance::Shown::At(float x, float y) const {
    const float4 place = Place.Transform(float4((x - Box.x) * Box.z, (y - Box.y) * Box.w, 0, 1));
    const auto away = [&](float middle) { return std::hypot(place.x - 0.5f, place.y - middle); };
    const float share = Type == 1   ? 1 - std::abs(2 * place.x - 1)
                        : Type == 2 ? 1 - 2 * away(0.5f)
                        : Type == 3 ? 1 - away(0)
                        : Type == 4 ? 1 - away(-0.5f) / 1.6f
                                    : place.x;
    return From + (To - From) * std::clamp(share, 0.0f, 1.0f);
}

std::vector<GradientEffectInstance::Band> GradientEffectInstance::Bands(const float meshBox[6]) const {
    const float4 from = Read(0)->AsFloat4(), to = Read(1)->AsFloat4();
    const bool inverted = Read(3)->AsBool();
    const int type = Read(2)->AsInt();
    const double difference = std::max({std::abs(from.x - to.x), std::abs(from.y - to.y), std::abs(from.z - to.z)});
    const int count = std::clamp(static_cast<int>(difference * 64), 1, 64); // nobody sees a step of four in 255

    // From planes across the gradient's square to the mesh, as the shader places them.
    const ADevMatrix& place = Read(5)->AsMatrix();
    const double minX = meshBox ? meshBox[0] : 0, minY = meshBox ? meshBox[1] : 0;
    const double width = meshBox ? meshBox[3] - meshBox[0] : 1, height = meshBox ? meshBox[4] - meshBox[1] : 1;
    const auto plane = [&](double x, double y, double d) {
        const double alongX = width > 0 ? (x * place.m[0][0] + y * place.m[0][1]) / width : 0;
        const double alongY = height > 0 ? (x * place.m[1][0] + y * place.m[1][1]) / height : 0;
        d += x * place.m[3][0] + y * place.m[3][1];
        return double4(alongX, alongY, 0, d - alongX * minX - alongY * minY);
    };
    std::vector<Band> bands;
    for (int i = 0; i < count; ++i) {
        const double start = static_cast<double>(i) / count;
        const auto share = static_cast<float>((i + 0.5) / count);
        Band& band = bands.emplace_back();
        band.Color = from + (to - from) * (inverted ? 1 - share : share);
        if (i == 0)
            continue;
        if (type < 2) { // from side to side, or to the middle and back
            band.Planes.push_back(plane(1, 0, type == 0 ? -start : -start / 2));
            if (type == 1)
                band.Planes.push_back(plane(-1, 0, 1 - start / 2));
            continue;
        }
        constexpr double kReach[] = {0.5, 1, 1.6}, kMiddle[] = {0.5, 0, -0.5};
        const int kind = std::min(type, 4) - 2;
        constexpr int kSides = 48;
        for (int side = 0; side < kSides; ++side) {
            const double x = std::cos(2 * std::numbers::pi * side / kSides);
            const double y = std::sin(2 * std::numbers::pi * side / kSides);
            band.Planes.push_back(plane(-x, -y, kReach[kind] * (1 - start) + x * 0.5 + y * kMiddle[kind]));
        }
    }
    return bands;
}

bool GradientEffectInstance::IsTransparent(ADrawContext&, int) {
    return Parameter(0)->AsFloat4().w < 1 || Parameter(1)->AsFloat4().w < 1;
}

GoochEffectInstance::GoochEffectInstance(IRenderEffect* effect, int number)
    : EffectInstance(OwnOr(effect, L"Stock_Gooch"), number) {
    LightDirection({0, 0, 1});
    Shininess(16);
    DiffuseCool(0.25f);
    DiffuseWarm(0.5f);
    ClearDirty();
}
VYR_VALUE(GoochEffectInstance, WarmCoolColorSourceLiteral, 0, bool, AsBool)
VYR_VALUE(GoochEffectInstance, LightDirection, 1, const float3&, AsFloat3)
VYR_VALUE(GoochEffectInstance, Shininess, 2, float, AsFloat)
VYR_VALUE(GoochEffectInstance, DiffuseCool, 3, float, AsFloat)
VYR_VALUE(GoochEffectInstance, DiffuseWarm, 4, float, AsFloat)
VYR_VALUE(GoochEffectInstance, HighlightColor, 5, const float3&, AsFloat3)
VYR_VALUE(GoochEffectInstance, VertexColorSource, 6, int, AsInt)
VYR_VALUE(GoochEffectInstance, VertexColorAlphaFlag, 7, bool, AsBool)
bool GoochEffectInstance::IsTransparent(ADrawContext& context, int) {
    return ColourSeesThrough(context, Parameter(6)->AsInt(), 1, Parameter(7)->AsBool());
}

ZebraEffectInstance::ZebraEffectInstance(IRenderEffect* effect, int number)
    : EffectInstance(OwnOr(effect, L"Stock_Zebra"), number) {
    StripeDensity(8);
    StripeColor1({1, 1, 1});
    ClearDirty();
}
VYR_VALUE(ZebraEffectInstance, ZebraEffectType, 0, int, AsInt)
VYR_VALUE(ZebraEffectInstance, StripeDir, 1, float, AsFloat)
VYR_VALUE(ZebraEffectInstance, StripeDensity, 2, float, AsFloat)
VYR_VALUE(ZebraEffectInstance, StripeColor0, 3, const float3&, AsFloat3)
VYR_VALUE(ZebraEffectInstance, StripeColor1, 4, const float3&, AsFloat3)

#undef VYR_VALUE
#undef VYR_VALUE_AND_GETTER

// --- Patterns -----------------------------------------------------------------------------------------------------

namespace {

void Keep(AParameter& parameter, const SolidPattern* patterns, std::size_t count) {
    const bool any = std::any_of(patterns, patterns + count, [](const SolidPattern& each) { return bool(each); });
    parameter.AsFloatArray(&patterns->Values.x, any ? static_cast<int>(count * sizeof(SolidPattern) / 4) : 0);
}
template <class Patterns>
Patterns Kept(const AParameter& parameter) {
    Patterns patterns{};
    const std::vector<float>& values = parameter.AsFloatArray();
    if (values.size() * 4 == sizeof patterns)
        std::memcpy(&patterns, values.data(), sizeof patterns);
    return patterns;
}

} // namespace

void SolidEffectInstance::Pattern(const SolidPattern& pattern) { Keep(*Parameter(kPattern), &pattern, 1); }
SolidPattern SolidEffectInstance::Pattern() const { return Kept<SolidPattern>(*Read(kPattern)); }
void BasicMaterialEffectInstance::SolidPatterns(const Patterns& patterns) {
    Keep(*Parameter(20), patterns.data(), patterns.size());
}
BasicMaterialEffectInstance::Patterns BasicMaterialEffectInstance::SolidPatterns() const {
    return Kept<Patterns>(*Read(20));
}

// --- Advanced material, symbols -----------------------------------------------------------------------------------

void AdvancedMaterial::DiffuseSource(OutParameter* colour) {
    mFragmentSource = colour;
    mSource = 1;
}

AutoPtr<EffectInstance> AdvancedMaterial::ToEffectInstance(AVirtualDevice* device) {
    IRenderEffect* effect = AcquireEffect(device, Intern(L"Stock_BasicMaterial"));
    auto* stock = dynamic_cast<ARenderEffect*>(effect);
    AutoPtr<AdvancedMaterialEffectInstance> instance =
        new AdvancedMaterialEffectInstance(effect, stock ? stock->NextInstanceNumber() : 0);
    instance->DiffuseColorSource(mSource);
    instance->DiffuseColor(mDiffuse);
    instance->VertexColorAlphaFlag(mVertexAlpha);
    instance->SpecularColor(mSpecular * mSpecularLevel);
    instance->EmissiveColor(mEmissive);
    instance->Glossiness(mGlossiness * 128);
    return instance;
}

SymbolSetEffect::SymbolSetEffect(AVirtualDevice* device)
    : ARenderEffect(device), mDrawing(new StockEffect(device, nullptr, StockEffect::Kind::Symbol)) {}
SymbolSetEffect::~SymbolSetEffect() = default;
EffectInstance* SymbolSetEffect::CreateInstance() { return new SymbolSetEffectInstance(this, NextInstanceNumber()); }
void SymbolSetEffect::Update(ADrawContext& context, EffectInstance* instance) {
    ARenderEffect::Update(context, instance);
    if (auto* own = dynamic_cast<SymbolSetEffectInstance*>(instance))
        static_cast<StockEffect&>(*mDrawing).Show(context, own);
}
void SymbolSetEffect::Terminate(ADrawContext& context) {
    mDrawing->Terminate(context);
    ARenderEffect::Terminate(context);
}

void SymbolSetEffectInstance::Texture(TextureInstance* texture) { mTexture = texture; }

} // namespace VYR::Devices
