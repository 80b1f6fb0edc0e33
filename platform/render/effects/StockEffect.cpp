#include "render/effects/StockEffect.h"

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/effects/StockEffects.h"
#include "render/opengl/GLDevice.h"

#include <cwchar>
#include <span>

namespace VYR::Devices {

namespace {

using Kind = StockEffect::Kind;

struct Value {
    const wchar_t* name;
    int type;
};

constexpr Value kSolid[] = {{L"ColorSource", kInt},       {L"Color", kColor3},
                            {L"Opacity", kFloat},         {L"VertexColorAlphaFlag", kBool},
                            {L"Texture", kTexture},       {L"TextureAlphaFlag", kBool},
                            {L"TextureBlendMode", kBool}, {L"AntialiasEnabled", kBool},
                            {L"UseDrawOrderZ", kBool},    {L"Pattern", kFloatArray}};
constexpr Value kMaterial[] = {
    {L"DiffuseColorSource", kInt},    {L"DiffuseColor", kColor3},      {L"Opacity", kFloat},
    {L"VertexColorAlphaFlag", kBool}, {L"SpecularColor", kColor3},     {L"AmbientColor", kColor3},
    {L"EmissiveColor", kColor3},      {L"Glossiness", kFloat},         {L"BaseTexture", kTexture},
    {L"BaseTextureAlphaFlag", kBool}, {L"BaseTextureBlendMode", kInt}, {L"EnvironmentTexture", kTexture},
    {L"ReflectionBlend", kFloat},     {L"UseDrawOrderZ", kBool},       {L"SpecularTexture", kTexture},
    {L"OpacityTexture", kTexture},    {L"ReliefTexture", kTexture},    {L"ReliefHasNormals", kBool},
    {L"ReliefDepth", kFloat},         {L"SelfIllumination", kFloat},   {L"Patterns", kFloatArray}};
constexpr Value kGradient[] = {{L"Color1", kFloat4},   {L"Color2", kFloat4},      {L"Type", kInt},
                               {L"InvertFlag", kBool}, {L"UseDrawOrderZ", kBool}, {L"Transform", kMatrix}};
constexpr Value kGooch[] = {{L"WarmCoolColorSourceLiteral", kBool},
                            {L"LightDirection", kFloat3},
                            {L"Shininess", kFloat},
                            {L"DiffuseCool", kFloat},
                            {L"DiffuseWarm", kFloat},
                            {L"HighlightColor", kColor3},
                            {L"VertexColorSource", kInt},
                            {L"VertexColorAlphaFlag", kBool}};
constexpr Value kZebra[] = {{L"ZebraEffectType", kInt},
                            {L"StripeDir", kFloat},
                            {L"StripeDensity", kFloat},
                            {L"StripeColor0", kColor3},
                            {L"StripeColor1", kColor3}};
constexpr Value kDepth[] = {
    {L"SlopeBias", kBool}, {L"ConstantBias", kFloat}, {L"DepthMapType", kInt}, {L"DepthRange", kFloat2}};
constexpr Value kImage[] = {{L"Color", kColor3},         {L"Opacity", kFloat},         {L"TileTexture0", kTexture},
                            {L"TileTexture1", kTexture}, {L"TileTexture2", kTexture},  {L"TileTexture3", kTexture},
                            {L"TileTexture4", kTexture}, {L"TileTexture5", kTexture},  {L"TileTexture6", kTexture},
                            {L"TileTexture7", kTexture}, {L"TileTexture8", kTexture},  {L"TileTexture9", kTexture},
                            {L"TileSize", kInt},         {L"Scale", kFloat},           {L"TileIndices", kFloatArray},
                            {L"ImageSize", kFloat2},     {L"TextureAlphaFlag", kBool}, {L"TextureDecalFlag", kBool},
                            {L"Brightness", kFloat},     {L"Contrast", kFloat},        {L"Fade", kFloat}};
constexpr Value kScene[] = {{L"gScene", kTexture}, {L"SceneSampler", kSampler}};
constexpr Value kDepthPicture[] = {{L"gDepthMapTex", kTexture}, {L"gDepthMapSamp", kSampler}, {L"gExpFactor", kFloat2}};
constexpr Value kSource[] = {{L"gSourceTex", kTexture}, {L"gSourceSamp", kSampler}};

constexpr Value kStyle[] = {{L"picture", kTexture}, {L"ids", kTexture}, {L"id", kInt}};
constexpr Value kScreen[] = {{L"picture", kTexture}, {L"added", kTexture},    {L"tone1", kTexture},
                             {L"tone2", kTexture},   {L"tone3", kTexture},    {L"tone4", kTexture},
                             {L"tone5", kTexture},   {L"tone6", kTexture},    {L"tone7", kTexture},
                             {L"tone8", kTexture},   {L"values", kFloatArray}};

constexpr Value kPictures[] = {{L"picture", kTexture},
                               {L"added", kTexture},
                               {L"third", kTexture},
                               {L"values", kFloatArray},
                               {L"UseDrawOrderZ", kBool}};

struct Stock {
    const wchar_t* name;
    Kind kind;
    std::span<const Value> values;
};
const Stock kStock[] = {
    {L"Stock_Solid", Kind::Solid, kSolid},          {L"Stock_BasicMaterial", Kind::BasicMaterial, kMaterial},
    {L"Stock_Gradient", Kind::Gradient, kGradient}, {L"Stock_Gooch", Kind::Gooch, kGooch},
    {L"Stock_Zebra", Kind::Zebra, kZebra},          {L"Stock_DepthMap", Kind::DepthMap, kDepth},
    {L"FinalFragment", Kind::Copy, kScene},         {L"SoftShadows_ShadowMap", Kind::ShadowMoments, kDepthPicture},
    {L"Blur", Kind::ShadowBlur, kSource},           {L"StylePicture", Kind::StylePicture, kStyle},
    {L"ScreenEffect", Kind::ScreenEffect, kScreen}, {L"Tessaro_ToneMappingMask", Kind::White, {}},
    {L"Mirror", Kind::Mirror, kPictures},           {L"Occlusion", Kind::Occlusion, kPictures},
    {L"EdgeLines", Kind::EdgeLines, kPictures},     {L"Sketch", Kind::Sketch, kPictures},
    {L"SmoothEdges", Kind::SmoothEdges, kPictures}, {L"Focus", Kind::Focus, kPictures},
    {L"Spread", Kind::Spread, kPictures},           {L"Halo", Kind::Halo, kPictures},
    {L"Backdrop", Kind::Backdrop, kPictures}};
const UString* const kImageName = Intern(L"Tessaro_RasterImage");

std::span<const Value> ValuesOf(Kind kind, const UString* name) {
    if (kind == Kind::RasterImage)
        return kImage;
    for (const Stock& stock : kStock)
        if (stock.kind == kind && (!name || name->Text() == stock.name))
            return stock.values;
    return {};
}

} // namespace

StockEffect::StockEffect(AVirtualDevice* device, const UString* name, Kind kind, bool ordered)
    : ARenderEffect(device), mKind(kind), mOrdered(ordered) {
    Name(name);
    for (const Value& value : ValuesOf(kind, name))
        DeclareParameter(Intern(value.name), value.type);
}

AutoPtr<StockEffect> StockEffect::Make(AVirtualDevice* device, const UString* name) {
    for (const Stock& stock : kStock)
        if (name && name->Text() == stock.name)
            return new StockEffect(device, name, stock.kind);
    return nullptr;
}

AutoPtr<StockEffect> StockEffect::Make(AVirtualDevice* device, const UString* effect, const std::wstring& file,
                                       const UString* technique, const std::vector<ShaderMacro>* macros) {
    if (file.empty()) {
        AutoPtr<StockEffect> made = macros || technique ? Make(device, effect) : nullptr;
        if (!made || (made->mKind != Kind::ShadowMoments && made->mKind != Kind::ShadowBlur))
            return nullptr;
        const auto macro = [&](const wchar_t* name) -> const ShaderMacro* {
            for (std::size_t i = 0; macros && i < macros->size(); ++i)
                if ((*macros)[i].Name == Intern(name))
                    return &(*macros)[i];
            return nullptr;
        };
        const ShaderMacro* reach = macro(L"BLUR_AMOUNT");
        if (made->mKind == Kind::ShadowMoments)
            made->mOptions.x = macro(L"EVSM") ? 1 : 0;
        else
            made->mOptions = {technique == Intern(L"BlurVert") ? 0.0f : 1.0f,
                              technique == Intern(L"BlurVert") ? 1.0f : 0.0f,
                              reach ? static_cast<float>(std::wcstol(reach->Value.c_str(), nullptr, 10)) : 1.0f, 0};
        return made;
    }
    if (file == L"Tessaro_RasterImage.fx")
        return new StockEffect(device, kImageName, Kind::RasterImage, technique == Intern(L"MainDO"));
    if (!file.ends_with(L".fx"))
        return nullptr;
    // Other shader files are named after their effect.
    return Make(device, effect ? effect : Intern(file.substr(0, file.size() - 3)));
}

AVertexFormat* StockEffect::RequiredVertexFormat(EffectInstance* instance) {
    std::uint32_t bits = kPosition;
    if (mKind == Kind::RasterImage || mKind == Kind::Copy || mKind == Kind::StylePicture ||
        mKind == Kind::ScreenEffect || mKind == Kind::ShadowMoments || mKind == Kind::ShadowBlur)
        bits |= kTexCoord1;
    else if (mKind == Kind::BasicMaterial || mKind == Kind::Gooch || mKind == Kind::Zebra)
        bits |= kNormal;
    const auto used = [&](int colourSource, int vertexAlpha, std::initializer_list<int> textures, int patterns = -1) {
        if (instance->Parameter(colourSource)->AsInt() == 2 || instance->Parameter(vertexAlpha)->AsBool())
            bits |= kColorWord;
        for (int texture : textures)
            if (instance->Parameter(texture)->AsTexture())
                bits |= kTexCoord1;
        if (patterns >= 0 && !instance->Parameter(patterns)->AsFloatArray().empty())
            bits |= kTexCoord1;
    };
    if (instance && instance->Parameters().Count() > 0) {
        if (mKind == Kind::Solid)
            used(0, 3, {4}, 9);
        else if (mKind == Kind::BasicMaterial)
            used(0, 3, {8, 14, 15, 16}, 20);
        else if (mKind == Kind::Gooch)
            used(6, 7, {});
    }
    return FormatCache().Acquire(bits).Get(); // the cache keeps it
}

EffectInstance* StockEffect::CreateInstance() {
    const int number = NextInstanceNumber();
    switch (mKind) {
    case Kind::Solid:
        return new SolidEffectInstance(this, number);
    case Kind::BasicMaterial:
        return new BasicMaterialEffectInstance(this, number);
    case Kind::Gradient:
        return new GradientEffectInstance(this, number);
    case Kind::Gooch:
        return new GoochEffectInstance(this, number);
    case Kind::Zebra:
        return new ZebraEffectInstance(this, number);
    default:
        return new EffectInstance(this, number);
    }
}

void StockEffect::Update(ADrawContext& context, EffectInstance* instance) {
    ARenderEffect::Update(context, instance);
    // Instances of another effect have other values.
    const auto* effect = instance ? dynamic_cast<StockEffect*>(instance->Effect()) : nullptr;
    Show(context, effect && effect->mKind == mKind ? instance : nullptr);
}

void StockEffect::Show(ADrawContext& context, EffectInstance* instance) {
    AVirtualDevice* device = context.VirtualDevice();
    if (device && device->GL())
        device->GL()->Look(this, instance);
}

void StockEffect::Terminate(ADrawContext& context) {
    AVirtualDevice* device = context.VirtualDevice();
    if (device && device->GL())
        device->GL()->Look(nullptr, nullptr);
    ARenderEffect::Terminate(context);
}

IRenderEffect* StockEffect::CloneEffect(AVirtualDevice* device) {
    auto* clone = new StockEffect(device, Name(), mKind, mOrdered);
    clone->mOptions = mOptions;
    return clone;
}

} // namespace VYR::Devices
