// What can be set on the stock effects: the parameters of each, in the order in which they are declared. Internal to
// the library.
#pragma once

#include "render/device/AParameter.h"

#include <algorithm>
#include <string_view>

namespace VYR::Devices {

// Lists effect parameters as constant tables of name and type, and turns a parameter's name into
// its index while compiling. Each table is a StockValues whose rows are in index order, so a row's
// place is the number that a lookup such as kSolidValues["Opacity"] gives, here 2. Moving a row or
// putting one in between changes the index of those after it: lookups by name follow once
// recompiled, numbers written out by hand don't.
struct StockValue {
    // Only the pointer is kept, so the text has to outlive the table. The string literals below
    // last as long as the program.
    const wchar_t* name;
    int type;
};

template <std::size_t Count>
struct StockValues {
    // Public, and without a constructor, so that the tables can be filled with plain braces and
    // walked from outside.
    StockValue all[Count];

    // The index of a parameter. Names that aren't there don't compile.
    consteval int operator[](std::string_view name) const {
        // Compares the narrow name with the wide one character by character, which is enough for
        // the plain ASCII names used here. Lengths and case must agree too: "Color" passes over
        // "ColorSource" at 0 and finds 1. If a name stood twice, the first row would win.
        const auto found = std::ranges::find_if(
            all, [&](const StockValue& value) { return std::ranges::equal(std::wstring_view(value.name), name); });
        // The throw never runs in the program: reaching it ends the constant evaluation, and the
        // compiler reports an error at the lookup.
        return found != std::end(all) ? static_cast<int>(found - all) : throw "no such parameter";
    }
};
// Takes Count from the number of rows in the braces, so a table can grow without a size to keep in
// step.
template <std::size_t Count>
StockValues(const StockValue (&)[Count]) -> StockValues<Count>;

// The outer braces make the StockValues, the next its array, the innermost one row each.
inline constexpr StockValues kSolidValues{{{L"ColorSource", kInt},
                                           {L"Color", kColor3},
                                           {L"Opacity", kFloat},
                                           {L"VertexColorAlphaFlag", kBool},
                                           {L"Texture", kTexture},
                                           {L"TextureAlphaFlag", kBool},
                                           {L"TextureBlendMode", kBool},
                                           {L"AntialiasEnabled", kBool},
                                           {L"UseDrawOrderZ", kBool},
                                           {L"Pattern", kFloatArray}}};
// Rows read from left to right, three to a line: Glossiness is 7 and Patterns 20.
// BaseTextureBlendMode is an int here, while the solid effect's TextureBlendMode is a bool.
inline constexpr StockValues kMaterialValues{
    {{L"DiffuseColorSource", kInt},    {L"DiffuseColor", kColor3},      {L"Opacity", kFloat},
     {L"VertexColorAlphaFlag", kBool}, {L"SpecularColor", kColor3},     {L"AmbientColor", kColor3},
     {L"EmissiveColor", kColor3},      {L"Glossiness", kFloat},         {L"BaseTexture", kTexture},
     {L"BaseTextureAlphaFlag", kBool}, {L"BaseTextureBlendMode", kInt}, {L"EnvironmentTexture", kTexture},
     {L"ReflectionBlend", kFloat},     {L"UseDrawOrderZ", kBool},       {L"SpecularTexture", kTexture},
     {L"OpacityTexture", kTexture},    {L"ReliefTexture", kTexture},    {L"ReliefHasNormals", kBool},
     {L"ReliefDepth", kFloat},         {L"SelfIllumination", kFloat},   {L"Patterns", kFloatArray}}};
// The colours have four components and so bring their own alpha; there is no Opacity row as in the
// solid and material tables.
inline constexpr StockValues kGradientValues{{{L"Color1", kFloat4},
                                              {L"Color2", kFloat4},
                                              {L"Type", kInt},
                                              {L"InvertFlag", kBool},
                                              {L"UseDrawOrderZ", kBool},
                                              {L"Transform", kMatrix}}};
// The same name can have another index in another table: VertexColorAlphaFlag is 7 here but 3 for
// solids and materials. An index is good only for the effect whose table gave it.
inline constexpr StockValues kGoochValues{{{L"WarmCoolColorSourceLiteral", kBool},
                                           {L"LightDirection", kFloat3},
                                           {L"Shininess", kFloat},
                                           {L"DiffuseCool", kFloat},
                                           {L"DiffuseWarm", kFloat},
                                           {L"HighlightColor", kColor3},
                                           {L"VertexColorSource", kInt},
                                           {L"VertexColorAlphaFlag", kBool}}};
inline constexpr StockValues kZebraValues{{{L"ZebraEffectType", kInt},
                                           {L"StripeDir", kFloat},
                                           {L"StripeDensity", kFloat},
                                           {L"StripeColor0", kColor3},
                                           {L"StripeColor1", kColor3}}};
// SlopeBias is a switch, whereas ConstantBias takes an amount.
inline constexpr StockValues kDepthValues{
    {{L"SlopeBias", kBool}, {L"ConstantBias", kFloat}, {L"DepthMapType", kInt}, {L"DepthRange", kFloat2}}};
// TileTextures is a counted object rather than a texture, and TileIndices are held as floats
// although TileSize is an int.
inline constexpr StockValues kImageValues{{{L"Color", kColor3},
                                           {L"Opacity", kFloat},
                                           {L"TileTextures", kCountedObject},
                                           {L"TileSize", kInt},
                                           {L"Scale", kFloat},
                                           {L"TileIndices", kFloatArray},
                                           {L"ImageSize", kFloat2},
                                           {L"TextureAlphaFlag", kBool},
                                           {L"TextureDecalFlag", kBool},
                                           {L"Brightness", kFloat},
                                           {L"Contrast", kFloat},
                                           {L"Fade", kFloat}}};
// A texture and its sampler are two parameters, each with its own index.
inline constexpr StockValues kSceneValues{{{L"gScene", kTexture}, {L"SceneSampler", kSampler}}};
inline constexpr StockValues kDepthPictureValues{
    {{L"gDepthMapTex", kTexture}, {L"gDepthMapSamp", kSampler}, {L"gExpFactor", kFloat2}}};
inline constexpr StockValues kSourceValues{{{L"gSourceTex", kTexture}, {L"gSourceSamp", kSampler}}};
// "id" and "ids" stay apart because whole names are compared: 2 and 1.
inline constexpr StockValues kStyleValues{{{L"picture", kTexture}, {L"ids", kTexture}, {L"id", kInt}}};
// The tones follow one another, so tone N is at N + 1, from 2 for tone1 to 9 for tone8. A row put
// between them would break that sum.
inline constexpr StockValues kScreenValues{{{L"picture", kTexture},
                                            {L"added", kTexture},
                                            {L"tone1", kTexture},
                                            {L"tone2", kTexture},
                                            {L"tone3", kTexture},
                                            {L"tone4", kTexture},
                                            {L"tone5", kTexture},
                                            {L"tone6", kTexture},
                                            {L"tone7", kTexture},
                                            {L"tone8", kTexture},
                                            {L"values", kFloatArray}}};
// Of all effects that change or lay pictures.
inline constexpr StockValues kPicturesValues{{{L"picture", kTexture},
                                              {L"added", kTexture},
                                              {L"third", kTexture},
                                              {L"values", kFloatArray},
                                              {L"UseDrawOrderZ", kBool}}};

} // namespace VYR::Devices
