/*
 * Makes the built-in effects from names or shader files, declares their parameters and says which
 * vertex fields they need. The kind found in kStock decides nearly everything: the table of
 * values, the class of the instances and the vertex format. When drawing, Update checks that an
 * instance fits and passes it to Show, which tells the OpenGL device what to draw with; Terminate
 * takes that back.
 */
#include "render/effects/StockEffect.h"

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/effects/StockEffects.h"
#include "render/effects/StockValues.h"
#include "render/opengl/GLDevice.h"

#include <cwchar>
#include <span>

namespace VYR::Devices {

namespace {

using Kind = StockEffect::Kind;

struct Stock {
    const wchar_t* name;
    Kind kind;
    std::span<const StockValue> values;
};
// Ties a name to a kind and its values. A kind without a row, such as Symbol, can't be made by
// name alone.
const Stock kStock[] = {{L"Stock_Solid", Kind::Solid, kSolidValues.all},
                        {L"Stock_BasicMaterial", Kind::BasicMaterial, kMaterialValues.all},
                        {L"Stock_Gradient", Kind::Gradient, kGradientValues.all},
                        {L"Stock_Gooch", Kind::Gooch, kGoochValues.all},
                        {L"Stock_Zebra", Kind::Zebra, kZebraValues.all},
                        {L"Stock_DepthMap", Kind::DepthMap, kDepthValues.all},
                        {L"FinalFragment", Kind::Copy, kSceneValues.all},
                        {L"SoftShadows_ShadowMap", Kind::ShadowMoments, kDepthPictureValues.all},
                        {L"Blur", Kind::ShadowBlur, kSourceValues.all},
                        {L"StylePicture", Kind::StylePicture, kStyleValues.all},
                        {L"ScreenEffect", Kind::ScreenEffect, kScreenValues.all},
                        {L"Tessaro_ToneMappingMask", Kind::White, {}},
                        {L"Mirror", Kind::Mirror, kPicturesValues.all},
                        {L"Occlusion", Kind::Occlusion, kPicturesValues.all},
                        {L"EdgeLines", Kind::EdgeLines, kPicturesValues.all},
                        {L"Sketch", Kind::Sketch, kPicturesValues.all},
                        {L"SmoothEdges", Kind::SmoothEdges, kPicturesValues.all},
                        {L"Focus", Kind::Focus, kPicturesValues.all},
                        {L"Spread", Kind::Spread, kPicturesValues.all},
                        {L"Halo", Kind::Halo, kPicturesValues.all},
                        {L"Backdrop", Kind::Backdrop, kPicturesValues.all}};
const UString* const kImageName = Intern(L"Tessaro_RasterImage");

// With a name, both kind and name must match a row; without one the kind is enough. Kinds that
// aren't found get an empty list and so an effect without parameters.
std::span<const StockValue> ValuesOf(Kind kind, const UString* name) {
    if (kind == Kind::RasterImage)
        return kImageValues.all;
    for (const Stock& stock : kStock)
        if (stock.kind == kind && (!name || name->Text() == stock.name))
            return stock.values;
    return {};
}

} // namespace

StockEffect::StockEffect(AVirtualDevice* device, const UString* name, Kind kind, bool ordered)
    : ARenderEffect(device), mKind(kind), mOrdered(ordered) {
    Name(name);
    // Declared in the order of the table, because parameters are later asked for by the number the
    // table gives for a name.
    for (const StockValue& value : ValuesOf(kind, name))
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
        // Without a file only the two shadow effects are made, and only if macros or a technique
        // come along. Other stock names give null here, though the Make above knows them.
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
        // For moments x says whether EVSM is defined, whatever its value. For a blur x and y are
        // the direction and z the reach: BlurVert with a BLUR_AMOUNT of 4 gives (0, 1, 4, 0).
        // Without the macro the reach is 1; a text that doesn't start with a number gives 0.
        if (made->mKind == Kind::ShadowMoments)
            made->mOptions.x = macro(L"EVSM") ? 1 : 0;
        else
            made->mOptions = {technique == Intern(L"BlurVert") ? 0.0f : 1.0f,
                              technique == Intern(L"BlurVert") ? 1.0f : 0.0f,
                              reach ? static_cast<float>(std::wcstol(reach->Value.c_str(), nullptr, 10)) : 1.0f, 0};
        return made;
    }
    // Has to come before the general case, since this kind has no row in kStock. Technique names
    // are compared by pointer, so they must be interned.
    if (file == L"Tessaro_RasterImage.fx")
        return new StockEffect(device, kImageName, Kind::RasterImage, technique == Intern(L"MainDO"));
    // A given effect name wins over the file's; without one, Blur.fx stands for Blur.
    if (!file.ends_with(L".fx"))
        return nullptr;
    // Other shader files are named after their effect.
    return Make(device, effect ? effect : Intern(file.substr(0, file.size() - 3)));
}

AVertexFormat* StockEffect::RequiredVertexFormat(EffectInstance* instance) {
    // Starts with what the kind needs in any case and adds what the instance's values call for.
    // Without an instance the answer is that minimum, so it can change when a texture or a colour
    // source is set.
    std::uint32_t bits = kPosition;
    if (mKind == Kind::RasterImage || mKind == Kind::Copy || mKind == Kind::StylePicture ||
        mKind == Kind::ScreenEffect || mKind == Kind::ShadowMoments || mKind == Kind::ShadowBlur)
        bits |= kTexCoord1;
    else if (mKind == Kind::BasicMaterial || mKind == Kind::Gooch || mKind == Kind::Zebra)
        bits |= kNormal;
    // A colour source of 2 means the vertex colour, which is also needed when only its alpha is
    // used. Kinds without patterns leave the last number at -1.
    const auto used = [&](int colourSource, int vertexAlpha, std::initializer_list<int> textures, int patterns = -1) {
        if (instance->Parameter(colourSource)->AsInt() == 2 || instance->Parameter(vertexAlpha)->AsBool())
            bits |= kColorWord;
        for (int texture : textures)
            if (instance->Parameter(texture)->AsTexture())
                bits |= kTexCoord1;
        // The array is empty when no pattern is set, see Keep in StockEffects.cpp, so its length
        // alone answers the question.
        if (patterns >= 0 && !instance->Parameter(patterns)->AsFloatArray().empty())
            bits |= kTexCoord1;
    };
    // The values are read by number, so an instance without parameters has to be passed over.
    if (instance && instance->Parameters().Count() > 0) {
        if (mKind == Kind::Solid)
            used(kSolidValues["ColorSource"], kSolidValues["VertexColorAlphaFlag"], {kSolidValues["Texture"]},
                 kSolidValues["Pattern"]);
        else if (mKind == Kind::BasicMaterial)
            used(kMaterialValues["DiffuseColorSource"], kMaterialValues["VertexColorAlphaFlag"],
                 {kMaterialValues["BaseTexture"], kMaterialValues["SpecularTexture"], kMaterialValues["OpacityTexture"],
                  kMaterialValues["ReliefTexture"]},
                 kMaterialValues["Patterns"]);
        else if (mKind == Kind::Gooch)
            used(kGoochValues["VertexColorSource"], kGoochValues["VertexColorAlphaFlag"], {});
    }
    return FormatCache().Acquire(bits).Get(); // the cache keeps it
}

EffectInstance* StockEffect::CreateInstance() {
    const int number = NextInstanceNumber();
    // Classes of their own add named setters and defaults. The other kinds get a plain instance,
    // whose values are reached through its parameters.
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
    // The kinds are compared, not the effect objects: an instance made by a clone has the same
    // table of values and still fits. One of another kind is replaced by null, as its parameter
    // numbers would mean other things here.
    Show(context, effect && effect->mKind == mKind ? instance : nullptr);
}

// Doesn't check the instance, which the caller must have done. SymbolSetEffect calls it directly,
// because its instances belong to an effect that isn't a StockEffect and Update would replace them
// by null. Without an OpenGL device nothing happens.
void StockEffect::Show(ADrawContext& context, EffectInstance* instance) {
    AVirtualDevice* device = context.VirtualDevice();
    if (device && device->GL())
        device->GL()->Look(this, instance);
}

void StockEffect::Terminate(ADrawContext& context) {
    AVirtualDevice* device = context.VirtualDevice();
    // The device was given plain pointers to this effect and its instance; this replaces them once
    // drawing with them is over.
    if (device && device->GL())
        device->GL()->Look(nullptr, nullptr);
    ARenderEffect::Terminate(context);
}

IRenderEffect* StockEffect::CloneEffect(AVirtualDevice* device) {
    auto* clone = new StockEffect(device, Name(), mKind, mOrdered);
    // The options aren't among the constructor's arguments; without this line a cloned blur would
    // lose its direction and reach.
    clone->mOptions = mOptions;
    return clone;
}

} // namespace VYR::Devices
