/*
 * Gives the instances of the stock effects named setters and getters over numbered parameters,
 * along with their defaults and their answer to whether they are transparent. Values go into the
 * parameters, where the drawing side and RequiredVertexFormat find them, so the instance classes
 * here mostly translate. Gradients can also be worked out without a shader, point by point through
 * On and At or as flat bands through Bands. The end builds instances from an advanced material and
 * lets a symbol effect draw through a stock effect it holds.
 */
#include "render/effects/StockEffects.h"

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/TextureInstance.h"
#include "render/effects/StockEffect.h"
#include "render/effects/StockValues.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

namespace VYR::Devices {

namespace {

// Without an effect of their own kind instances still have their values: those of a stock effect without device.
IRenderEffect* OwnOr(IRenderEffect* effect, const wchar_t* name) {
    // The cast also fails for null, so an instance made without an effect gets a spare one.
    if (dynamic_cast<ARenderEffect*>(effect))
        return effect;
    // One spare for each name, kept in the map so that the plain pointers handed out stay valid.
    // The lock covers finding and making together, so two threads can't both make the same one.
    static std::map<const UString*, AutoPtr<StockEffect>> spares;
    static std::mutex mutex;
    std::lock_guard lock(mutex);
    AutoPtr<StockEffect>& spare = spares[Intern(name)];
    if (!spare)
        spare = StockEffect::Make(nullptr, Intern(name));
    return spare;
}

// A texture instance that holds no texture yet counts as opaque.
bool SeesThrough(TextureInstance* texture) {
    return texture && texture->TheTexture() && texture->TheTexture()->HasTransparentAlpha();
}

// The alpha of single vertices isn't looked at: using it is enough to count as transparent.
// Otherwise source 0 goes by the effect's own opacity and other sources by the alpha of the
// context's extra colour, so with source 1 an opacity of 0.5 alone changes nothing.
bool ColourSeesThrough(ADrawContext& context, int source, float opacity, bool vertexAlpha) {
    if (vertexAlpha)
        return true;
    if (source != 0)
        return context.ExtraColorAndAlpha().w < 1;
    return opacity < 1;
}

} // namespace

// The method's name is also the key in the table of values, so the two must be spelled alike.
// Color with AsFloat3 becomes a method that calls
// Parameter(kSolidValues["Color"])->AsFloat3(value).
#define VYR_VALUE(Class, values, name, type, as)                                                                       \
    void Class::name(type value) { Parameter(values[#name])->as(value); }
// Adds the reading side, which is const and therefore goes through Read instead of Parameter.
#define VYR_VALUE_AND_GETTER(Class, values, name, type, as, Answer)                                                    \
    VYR_VALUE(Class, values, name, type, as)                                                                           \
    Answer Class::name() const { return Read(values[#name])->as(); }

// --- Solid --------------------------------------------------------------------------------------------------------

SolidEffectInstance::SolidEffectInstance(IRenderEffect* effect, int number)
    : EffectInstance(OwnOr(effect, L"Stock_Solid"), number) {
    Color({1, 1, 1});
    Opacity(1);
    // Last, so that setting the defaults doesn't count as a change. The other constructors here
    // keep to the same order.
    ClearDirty();
}

VYR_VALUE_AND_GETTER(SolidEffectInstance, kSolidValues, ColorSource, int, AsInt, int)
VYR_VALUE_AND_GETTER(SolidEffectInstance, kSolidValues, Color, const float3&, AsFloat3, float3)
VYR_VALUE_AND_GETTER(SolidEffectInstance, kSolidValues, Opacity, float, AsFloat, float)
VYR_VALUE_AND_GETTER(SolidEffectInstance, kSolidValues, VertexColorAlphaFlag, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(SolidEffectInstance, kSolidValues, Texture, TextureInstance*, AsTexture, TextureInstance*)
VYR_VALUE_AND_GETTER(SolidEffectInstance, kSolidValues, TextureAlphaFlag, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(SolidEffectInstance, kSolidValues, TextureBlendMode, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(SolidEffectInstance, kSolidValues, AntialiasEnabled, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(SolidEffectInstance, kSolidValues, UseDrawOrderZ, bool, AsBool, bool)

bool SolidEffectInstance::IsTransparent(ADrawContext& context, int) {
    // The texture's own alpha matters only while its flag is on.
    return ColourSeesThrough(context, ColorSource(), Opacity(), VertexColorAlphaFlag()) ||
           (TextureAlphaFlag() && SeesThrough(Texture()));
}

TextEffectInstance::TextEffectInstance(IRenderEffect* effect, int number) : SolidEffectInstance(effect, number) {
    UseExtraColor(true);
    // Needed again, because the extra colour was switched on after the base class had cleared its
    // state.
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

VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, DiffuseColorSource, int, AsInt, int)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, DiffuseColor, const float3&, AsFloat3, float3)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, Opacity, float, AsFloat, float)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, VertexColorAlphaFlag, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, SpecularColor, const float3&, AsFloat3, float3)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, AmbientColor, const float3&, AsFloat3, float3)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, EmissiveColor, const float3&, AsFloat3, float3)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, Glossiness, float, AsFloat, float)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, BaseTexture, TextureInstance*, AsTexture,
                     TextureInstance*)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, BaseTextureAlphaFlag, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, BaseTextureBlendMode, int, AsInt, int)
VYR_VALUE(BasicMaterialEffectInstance, kMaterialValues, EnvironmentTexture, TextureInstance*, AsTexture)
VYR_VALUE(BasicMaterialEffectInstance, kMaterialValues, ReflectionBlend, float, AsFloat)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, UseDrawOrderZ, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, SpecularTexture, TextureInstance*, AsTexture,
                     TextureInstance*)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, OpacityTexture, TextureInstance*, AsTexture,
                     TextureInstance*)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, ReliefTexture, TextureInstance*, AsTexture,
                     TextureInstance*)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, ReliefHasNormals, bool, AsBool, bool)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, ReliefDepth, float, AsFloat, float)
VYR_VALUE_AND_GETTER(BasicMaterialEffectInstance, kMaterialValues, SelfIllumination, float, AsFloat, float)

bool BasicMaterialEffectInstance::IsTransparent(ADrawContext& context, int) {
    // An opacity texture or a third pattern makes the material transparent by being there,
    // whatever it holds. The base texture has to have its flag on and really contain transparent
    // alpha.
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
VYR_VALUE(GradientEffectInstance, kGradientValues, Color1, const float4&, AsFloat4)
VYR_VALUE(GradientEffectInstance, kGradientValues, Color2, const float4&, AsFloat4)
VYR_VALUE(GradientEffectInstance, kGradientValues, Type, int, AsInt)
VYR_VALUE(GradientEffectInstance, kGradientValues, InvertFlag, bool, AsBool)
VYR_VALUE(GradientEffectInstance, kGradientValues, UseDrawOrderZ, bool, AsBool)
VYR_VALUE(GradientEffectInstance, kGradientValues, Transform, const ADevMatrix&, AsMatrix)

GradientEffectInstance::Shown GradientEffectInstance::On(const float meshBox[6]) const {
    // Collects the values into a plain struct, so that At can be called for many points without
    // going back to the parameters. The box starts out as the unit square, which leaves places as
    // they are when there is no mesh box.
    Shown shown{Read(kGradientValues["Color1"])->AsFloat4(),
                Read(kGradientValues["Color2"])->AsFloat4(),
                Read(kGradientValues["Transform"])->AsMatrix(),
                {0, 0, 1, 1},
                Read(kGradientValues["Type"])->AsInt()};
    // Swapping the ends here spares At a case of its own.
    if (Read(kGradientValues["InvertFlag"])->AsBool())
        std::swap(shown.From, shown.To);
    // A mesh without extent along an axis gets 0 instead of a division by zero, and its points all
    // land at 0 there.
    const auto inverse = [](float low, float high) { return high > low ? 1 / (high - low) : 0; };
    // Holds the lowest x and y and one over the width and height. A mesh from x = 10 to 30 gets 10
    // and 0.05, which puts x = 15 at 0.25.
    if (meshBox)
        shown.Box = {meshBox[0], meshBox[1], inverse(meshBox[0], meshBox[3]), inverse(meshBox[1], meshBox[4])};
    return shown;
}

float4 GradientEffectInstance::Shown::At(float x, float y) const {
    const float4 place = Place.Transform(float4((x - Box.x) * Box.z, (y - Box.y) * Box.w, 0, 1));
    const auto away = [&](float middle) { return std::hypot(place.x - 0.5f, place.y - middle); };
    // Type 1 rises to the middle and falls again: 0.25 gives 0.5. Types 2 to 4 fall off with the
    // distance from a centre at x = 0.5 and y = 0.5, 0 or -0.5, reaching zero after 0.5, 1 and
    // 1.6. Anything else runs straight along x.
    const float share = Type == 1   ? 1 - std::abs(2 * place.x - 1)
                        : Type == 2 ? 1 - 2 * away(0.5f)
                        : Type == 3 ? 1 - away(0)
                        : Type == 4 ? 1 - away(-0.5f) / 1.6f
                                    : place.x;
    // Places beyond either end keep that end's colour.
    return From + (To - From) * std::clamp(share, 0.0f, 1.0f);
}

std::vector<GradientEffectInstance::Band> GradientEffectInstance::Bands(const float meshBox[6]) const {
    // Splits the gradient into bands of one colour, each cut out by planes. A band covers all
    // places from its start up to the far end, not just its own strip, so the bands have to be
    // drawn in the order of the list, later ones over earlier ones.
    const float4 from = Read(kGradientValues["Color1"])->AsFloat4(), to = Read(kGradientValues["Color2"])->AsFloat4();
    const bool inverted = Read(kGradientValues["InvertFlag"])->AsBool();
    const int type = Read(kGradientValues["Type"])->AsInt();
    const double difference = std::max({std::abs(from.x - to.x), std::abs(from.y - to.y), std::abs(from.z - to.z)});
    // The largest difference of a colour channel sets the number: 0.25 makes 16 bands, black to
    // white makes 64, and equal colours still make one.
    const int count = std::clamp(static_cast<int>(difference * 64), 1, 64); // nobody sees a step of four in 255

    // From planes across the gradient's square to the mesh, as the shader places them.
    const ADevMatrix& place = Read(kGradientValues["Transform"])->AsMatrix();
    // The unit square again when there is no box, in keeping with On.
    const double minX = meshBox ? meshBox[0] : 0, minY = meshBox ? meshBox[1] : 0;
    const double width = meshBox ? meshBox[3] - meshBox[0] : 1, height = meshBox ? meshBox[4] - meshBox[1] : 1;
    // Takes a plane x, y, d of the gradient's square, whose positive side is kept, back through
    // Transform and then the box. With an identity matrix and a mesh from x = 10 to 30, the plane
    // (1, 0, -0.25) becomes 0.05 along x and -0.75, which is zero at x = 15. An axis without
    // extent adds nothing, just as in On.
    const auto plane = [&](double x, double y, double d) {
        const double alongX = width > 0 ? (x * place.m[0][0] + y * place.m[0][1]) / width : 0;
        const double alongY = height > 0 ? (x * place.m[1][0] + y * place.m[1][1]) / height : 0;
        d += x * place.m[3][0] + y * place.m[3][1];
        return double4(alongX, alongY, 0, d - alongX * minX - alongY * minY);
    };
    std::vector<Band> bands;
    for (int i = 0; i < count; ++i) {
        const double start = static_cast<double>(i) / count;
        // The colour is taken at the middle of a band's strip: of four bands the first gets 0.125.
        const auto share = static_cast<float>((i + 0.5) / count);
        Band& band = bands.emplace_back();
        // Counting the share from the other end has the same effect as swapping the colours in On.
        band.Color = from + (to - from) * (inverted ? 1 - share : share);
        // Without planes the first band covers the whole mesh, so no gaps are left where the
        // others don't reach.
        if (i == 0)
            continue;
        if (type < 2) { // from side to side, or to the middle and back
            // Type 1 needs a strip between two planes: from a share of 0.5 on it reaches from 0.25
            // to 0.75 of the width.
            band.Planes.push_back(plane(1, 0, type == 0 ? -start : -start / 2));
            if (type == 1)
                band.Planes.push_back(plane(-1, 0, 1 - start / 2));
            continue;
        }
        // The same reaches and centres that At uses for types 2 to 4; a change there has to be
        // made here as well.
        constexpr double kReach[] = {0.5, 1, 1.6}, kMiddle[] = {0.5, 0, -0.5};
        const int kind = std::min(type, 4) - 2;
        // A circle can't be cut with planes, so 48 of them touch it from outside. The polygon
        // sticks out by about 0.2 percent of the radius at its corners.
        constexpr int kSides = 48;
        for (int side = 0; side < kSides; ++side) {
            const double x = std::cos(2 * std::numbers::pi * side / kSides);
            const double y = std::sin(2 * std::numbers::pi * side / kSides);
            // Keeps what lies within reach times (1 - start) of the centre, so later bands are
            // smaller: for type 2 a start of 0.5 leaves a radius of 0.25.
            band.Planes.push_back(plane(-x, -y, kReach[kind] * (1 - start) + x * 0.5 + y * kMiddle[kind]));
        }
    }
    return bands;
}

bool GradientEffectInstance::IsTransparent(ADrawContext&, int) {
    // One end below full opacity is enough, since the colours in between blend towards it.
    return Parameter(kGradientValues["Color1"])->AsFloat4().w < 1 ||
           Parameter(kGradientValues["Color2"])->AsFloat4().w < 1;
}

GoochEffectInstance::GoochEffectInstance(IRenderEffect* effect, int number)
    : EffectInstance(OwnOr(effect, L"Stock_Gooch"), number) {
    LightDirection({0, 0, 1});
    Shininess(16);
    DiffuseCool(0.25f);
    DiffuseWarm(0.5f);
    ClearDirty();
}
VYR_VALUE(GoochEffectInstance, kGoochValues, WarmCoolColorSourceLiteral, bool, AsBool)
VYR_VALUE(GoochEffectInstance, kGoochValues, LightDirection, const float3&, AsFloat3)
VYR_VALUE(GoochEffectInstance, kGoochValues, Shininess, float, AsFloat)
VYR_VALUE(GoochEffectInstance, kGoochValues, DiffuseCool, float, AsFloat)
VYR_VALUE(GoochEffectInstance, kGoochValues, DiffuseWarm, float, AsFloat)
VYR_VALUE(GoochEffectInstance, kGoochValues, HighlightColor, const float3&, AsFloat3)
VYR_VALUE(GoochEffectInstance, kGoochValues, VertexColorSource, int, AsInt)
VYR_VALUE(GoochEffectInstance, kGoochValues, VertexColorAlphaFlag, bool, AsBool)
bool GoochEffectInstance::IsTransparent(ADrawContext& context, int) {
    // This effect has no opacity of its own, so 1 is passed: with source 0 only the vertex alpha
    // can make it transparent.
    return ColourSeesThrough(context, Parameter(kGoochValues["VertexColorSource"])->AsInt(), 1,
                             Parameter(kGoochValues["VertexColorAlphaFlag"])->AsBool());
}

ZebraEffectInstance::ZebraEffectInstance(IRenderEffect* effect, int number)
    : EffectInstance(OwnOr(effect, L"Stock_Zebra"), number) {
    StripeDensity(8);
    StripeColor1({1, 1, 1});
    ClearDirty();
}
VYR_VALUE(ZebraEffectInstance, kZebraValues, ZebraEffectType, int, AsInt)
VYR_VALUE(ZebraEffectInstance, kZebraValues, StripeDir, float, AsFloat)
VYR_VALUE(ZebraEffectInstance, kZebraValues, StripeDensity, float, AsFloat)
VYR_VALUE(ZebraEffectInstance, kZebraValues, StripeColor0, const float3&, AsFloat3)
VYR_VALUE(ZebraEffectInstance, kZebraValues, StripeColor1, const float3&, AsFloat3)

#undef VYR_VALUE
#undef VYR_VALUE_AND_GETTER

// --- Patterns -----------------------------------------------------------------------------------------------------

namespace {

// Stores patterns as one flat row of floats, which relies on SolidPattern being nothing but floats
// without gaps. If one of several is set, all are stored, empty ones too, so that each keeps its
// position. If none is set the array is left empty, and StockEffect then asks for no texture
// coordinates on their account.
void Keep(AParameter& parameter, const SolidPattern* patterns, std::size_t count) {
    const bool any = std::any_of(patterns, patterns + count, [](const SolidPattern& each) { return bool(each); });
    parameter.AsFloatArray(&patterns->Values.x, any ? static_cast<int>(count * sizeof(SolidPattern) / 4) : 0);
}
template <class Patterns>
Patterns Kept(const AParameter& parameter) {
    Patterns patterns{};
    const std::vector<float>& values = parameter.AsFloatArray();
    // Only an array of exactly the right length is copied. An empty one, as Keep leaves it without
    // patterns, gives back patterns in their initial state.
    if (values.size() * 4 == sizeof patterns)
        std::memcpy(&patterns, values.data(), sizeof patterns);
    return patterns;
}

} // namespace

void SolidEffectInstance::Pattern(const SolidPattern& pattern) {
    Keep(*Parameter(kSolidValues["Pattern"]), &pattern, 1);
}
SolidPattern SolidEffectInstance::Pattern() const { return Kept<SolidPattern>(*Read(kSolidValues["Pattern"])); }
void BasicMaterialEffectInstance::SolidPatterns(const Patterns& patterns) {
    Keep(*Parameter(kMaterialValues["Patterns"]), patterns.data(), patterns.size());
}
BasicMaterialEffectInstance::Patterns BasicMaterialEffectInstance::SolidPatterns() const {
    return Kept<Patterns>(*Read(kMaterialValues["Patterns"]));
}

// --- Advanced material, symbols -----------------------------------------------------------------------------------

void AdvancedMaterial::DiffuseSource(OutParameter* colour) {
    // The fragment is only kept. What reaches the instance is source 1, with which transparency
    // goes by the context's extra colour and not by the material's opacity.
    mFragmentSource = colour;
    mSource = 1;
}

AutoPtr<EffectInstance> AdvancedMaterial::ToEffectInstance(AVirtualDevice* device) {
    IRenderEffect* effect = AcquireEffect(device, Intern(L"Stock_BasicMaterial"));
    // Only an ARenderEffect can hand out instance numbers; with another effect the number is 0.
    auto* stock = dynamic_cast<ARenderEffect*>(effect);
    AutoPtr<AdvancedMaterialEffectInstance> instance =
        new AdvancedMaterialEffectInstance(effect, stock ? stock->NextInstanceNumber() : 0);
    instance->DiffuseColorSource(mSource);
    instance->DiffuseColor(mDiffuse);
    instance->VertexColorAlphaFlag(mVertexAlpha);
    // The instance has no separate level, so it is multiplied into the colour.
    instance->SpecularColor(mSpecular * mSpecularLevel);
    instance->EmissiveColor(mEmissive);
    // Scales to the range the stock material works with: 0.25 becomes 32.
    instance->Glossiness(mGlossiness * 128);
    return instance;
}

// The inner effect has no name and its kind no row in kStock, so it declares no parameters; the
// symbol instance carries its own data.
SymbolSetEffect::SymbolSetEffect(AVirtualDevice* device)
    : ARenderEffect(device), mDrawing(new StockEffect(device, nullptr, StockEffect::Kind::Symbol)) {}
SymbolSetEffect::~SymbolSetEffect() = default;
EffectInstance* SymbolSetEffect::CreateInstance() { return new SymbolSetEffectInstance(this, NextInstanceNumber()); }
void SymbolSetEffect::Update(ADrawContext& context, EffectInstance* instance) {
    ARenderEffect::Update(context, instance);
    // Show is called instead of the inner effect's Update, which would drop an instance that isn't
    // of a stock effect. The cast to StockEffect holds because the constructor puts one there.
    // Other instances leave the device's look as it was.
    if (auto* own = dynamic_cast<SymbolSetEffectInstance*>(instance))
        static_cast<StockEffect&>(*mDrawing).Show(context, own);
}
void SymbolSetEffect::Terminate(ADrawContext& context) {
    // The inner effect is the one that told the device what to draw, so it is the one that has to
    // take it back.
    mDrawing->Terminate(context);
    ARenderEffect::Terminate(context);
}

// Kept in a field, as this effect declares no parameter that could hold it.
void SymbolSetEffectInstance::Texture(TextureInstance* texture) { mTexture = texture; }

} // namespace VYR::Devices
