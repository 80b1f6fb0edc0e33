/*
 * Supplies the effect instances that lines, faces, gradients and highlights are drawn with, and
 * the textures inside them. The acquire functions reduce settings to a record of plain words and
 * hand it to sharedInstance together with a function that configures a new instance. There the
 * thread's recent answers are tried first, then the device's instance cache under a lock, and a
 * miss in both makes and configures an instance. A list of pictures, shared by all threads, notes
 * which instances show them, so that these can leave the cache with their picture.
 */
#include "rendernodes/styles/GsStockEffects.h"

#include "common/GsGlobals.h"
#include "common/GsNames.h"
#include "common/GsRecentAnswers.h"
#include "common/GsSlot.h"
#include "drawthread/GsDrawThread.h"
#include "fills/GsGradientFillData.h"
#include "host/Spanlet.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/TextureInstance.h"
#include "render/effects/StockEffects.h"
#include "render/text/SingleTextNode.h"
#include "rendernodes/GsAttributeContext.h"
#include "rendernodes/GsNodeBuilderContext.h"
#include "rendernodes/GsNodeConfiguration.h"
#include "scene/GsViewState.h"
#include "shading/GsMaterial.h"
#include "styles/registeredFeatures.h"
#include "worlds/GsRecordKey.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <memory>

using namespace VYR::Devices;

namespace {

/// All values that an instance is made from, word by word.
template <typename... Values>
auto recordOf(const Values&... values) {
    // Sizes are rounded up to whole words: a value of 5 bytes takes (5 + 3) / 4 = 2 words. The
    // record starts as zeros, so the 3 bytes left over are the same each time and cannot make
    // equal values look different.
    std::array<uint32_t, (((sizeof(Values) + 3) / 4) + ...)> record{};
    size_t at = 0;
    const auto put = [&](const auto& value) {
        std::memcpy(&record[at], &value, sizeof value);
        at += (sizeof value + 3) / 4;
    };
    (put(values), ...);
    return record;
}

/// The render library makes this one from a description, the others from their effects.
GsEffect newInstance(AVirtualDevice& device, const UString* effectName) {
    if (effectName == GsName::AdvancedMaterial)
        return AdvancedMaterial().ToEffectInstance(&device);
    IRenderEffect* effect = AcquireEffect(&device, effectName);
    return effect ? effect->CreateInstance() : nullptr;
}

/// Held until a new instance is complete: nobody may see it before.
std::mutex instancesMutex;

/// A picture of materials, and the shared instances that show it. Once nobody else holds the picture, nobody can ask
/// for those any more.
struct ShownPicture {
    KV_Shared_Image picture;
    std::vector<const UString*> instances;
};
constinit GsSlot<std::vector<ShownPicture>> shownPictures{GsSlotLife::Kernel};

// Call this with instancesMutex held, since it changes both the list and the cache that goes with
// it.
void dropUnusedPictures(EffectInstanceCache& instances) {
    std::erase_if(shownPictures.ensure(), [&](const ShownPicture& shown) {
        // The list itself holds one reference. A count of 1 therefore means that nobody else has
        // the picture, while 2 or more keeps the entry and its instances.
        if (shown.picture->refCount > 1)
            return false;
        for (const UString* key : shown.instances)
            instances.Remove(key);
        return true;
    });
}

EffectInstance* findOrCreateInstance(AVirtualDevice& device, const UString* effectName, const UString* key,
                                     std::span<const KV_Shared_Image> pictures,
                                     void (*configure)(EffectInstance&, void*), void* argument) {
    // The cache is searched under the lock, so when two threads miss the same record at once, the
    // second finds what the first has made.
    const std::lock_guard lock(instancesMutex);
    EffectInstanceCache& instances = *device.Caches()->EffectInstances();
    if (EffectInstance* known = instances.Find(key))
        return known;
    std::vector<ShownPicture>& allShown = shownPictures.ensure();
    // The key is noted under each picture of the instance, which therefore leaves the cache as
    // soon as one of them is no longer held elsewhere. Null handles stand for missing maps and
    // patterns.
    for (const KV_Shared_Image& picture : pictures) {
        if (!picture)
            continue;
        // This has to come before the search below: erasing moves the entries of the vector, and
        // an iterator taken earlier would no longer be valid.
        dropUnusedPictures(instances);
        auto shown = std::ranges::find(allShown, picture, &ShownPicture::picture);
        if (shown == allShown.end())
            shown = allShown.insert(shown, {picture, {}});
        shown->instances.push_back(key);
    }
    const GsEffect made = newInstance(device, effectName);
    if (!made)
        return nullptr;
    configure(*made, argument);
    made->Name(key);
    instances.Add(key, made.Get());
    return made.Get();
}

/// The instance for a record; a new one is configured first. The last few records of each kind of effect are remembered
/// with their instances, so that neighbours that look alike cost a comparison.
template <typename Instance, size_t Count, typename Configure>
GsEffect sharedInstance(const UString* effectName, const std::array<uint32_t, Count>& record, Configure configure,
                        std::span<const KV_Shared_Image> pictures = {}) {
    AVirtualDevice* device = GsGlobals::get().virtualDevice;
    if (!device)
        return nullptr;
    // Each configure lambda has a type of its own, so each calling function gets its own
    // instantiation and with it its own recent answers per thread. No lock is taken until these
    // miss.
    struct Key {
        uint64_t caches = 0;
        std::array<uint32_t, Count> record{};
        bool operator==(const Key&) const = default;
    };
    // Apart: a program that loads the library while it runs has little room for what threads keep in place.
    thread_local const auto recent = std::make_unique<GsRecentAnswers<Key, EffectInstance*>>();
    // The configure function runs for a new instance only. A value that it reads but that is
    // missing from the record would stay as the first caller had it. The serial keeps answers for
    // different sets of caches apart.
    return recent->get({device->Caches()->Serial(), record}, [&](const Key&) {
        return findOrCreateInstance(
            *device, effectName, internRecordKey(effectName, record), pictures,
            [](EffectInstance& made, void* argument) {
                // The lambda travels as an untyped pointer because findOrCreateInstance is no
                // template. It lives in the frame of sharedInstance, which outlasts the call. An
                // instance of another class than expected is left as it was made.
                if (auto* instance = dynamic_cast<Instance*>(&made))
                    (*static_cast<Configure*>(argument))(*instance);
            },
            &configure);
    });
}

const UString* const kSolid = Intern(L"Stock_Solid");
const UString* const kBasicMaterial = Intern(L"Stock_BasicMaterial");
const UString* const kGradient = Intern(L"Stock_Gradient");
const UString* const kGooch = Intern(L"Stock_Gooch");
const UString* const kZebra = Intern(L"Stock_Zebra");

float3 toFloat3(const GsRgb& color) { return {color[0], color[1], color[2]}; }

/// Wide lines are antialiased for their width.
float keyWidth(const GsAttributeContext& context, bool antialiased) {
    // Without antialiasing a constant 0 lets lines of all weights share one instance. The width
    // serves the record alone; the configure functions do not set it.
    return antialiased ? context.lineWeightPixels() : 0.0f;
}

void setSolidSource(SolidEffectInstance& effect, uint32_t vertexColors) {
    // Source 2 reads the vertices and 1 the render node. So kVertexColors gives 2 without alpha,
    // kVertexColorsAndAlpha gives 2 with alpha, and kNoVertexColors gives 1 without alpha.
    effect.ColorSource(vertexColors != kNoVertexColors ? 2 : 1);
    effect.VertexColorAlphaFlag(vertexColors == kVertexColorsAndAlpha);
}

/// A map of a material: a picture and how it is repeated, or a pattern in space.
struct Picture {
    Picture() = default;
    Picture(const GsAttributeContext& context, const KV_Texture& map, float blend) : blend(blend) {
        // A map without an image counts only if its kind is kWoodTexture or above, which makes it
        // a pattern. Otherwise the picture stays empty and converts to false.
        if (!map || (!map->image && map.kind() < GsMaterial::kWoodTexture))
            return;
        texture = map;
        // Tiling concerns images alone. A pattern keeps the inherited values, so that its key does
        // not vary with the entity's mapper.
        if (const GsMapper* entity = context.entityMapper(); entity && !isSolid()) {
            uTiling = entity->uTiling;
            vTiling = entity->vTiling;
        }
    }
    explicit operator bool() const { return bool(texture); }
    bool isSolid() const { return texture && !texture->image; }
    /// Stamps are never given twice, addresses are.
    std::array<uint64_t, 2> key() const {
        // An empty picture has the stamp 0. The second number holds the tiling of u in its upper
        // half and that of v in its lower: 1 and 3 give 0x100000003.
        return {!texture    ? 0
                : isSolid() ? texture->changeStamp
                            : texture->image->changeStamp,
                uint64_t(uTiling) << 32 | vTiling};
    }
    // Must not be asked of an empty picture: isSolid() is false for it, and the missing texture
    // would be dereferenced. The callers here ask after instance() has returned a texture.
    bool isBlended() const { return isSolid() || texture->image->blend; }
    KV_Shared_Image image() const { return texture ? texture->image : KV_Shared_Image(); }
    AutoPtr<TextureInstance> instance() const {
        if (!texture || isSolid())
            return nullptr;
        AutoPtr<TextureInstance> made = createTextureInstanceFromImage(texture->image);
        if (!made)
            return nullptr;
        // The entity's own wishes come first.
        KV_Texture lying = texture;
        // Each direction is decided for itself: an inherited value leaves the texture's own tiling
        // in place, even if the entity sets the other one.
        if (uTiling != GsMapper::kInheritedTiling)
            lying.writable().u_tiling = int32_t(uTiling);
        if (vTiling != GsMapper::kInheritedTiling)
            lying.writable().v_tiling = int32_t(vTiling);
        applyMapperToTextureInstance(made.Get(), lying);
        return made;
    }
    SolidPattern pattern() const {
        // The counterpart of instance(): an image gives a texture and an empty pattern, a pattern
        // gives no texture. Callers can therefore set both without asking which it is.
        if (!isSolid())
            return {};
        const auto toFloat3 = [](const KV_Color& color) { return float3(color.red, color.green, color.blue); };
        // Only wood is tested for. Any other kind that the constructor let through without an
        // image becomes marble.
        const auto kind = texture.kind() == GsMaterial::kWoodTexture ? SolidPattern::kWood : SolidPattern::kMarble;
        return SolidPattern::Make(kind, {texture->scalars[0], texture->scalars[1], texture->scalars[2]},
                                  toFloat3(texture->colors[0]), toFloat3(texture->colors[1]), blend);
    }
    KV_Texture texture;
    float blend = 1;
    uint32_t uTiling = GsMapper::kInheritedTiling, vTiling = GsMapper::kInheritedTiling;
};

/// All that materials say about surfaces beside their colours.
struct Surface {
    // Without a material of its own a drawable can still have a base picture; the other maps stay
    // empty, and glow and depth stay 0.
    explicit Surface(const GsAttributeContext& context) : base(basePicture(context)) {
        const GsMaterial* material = context.ownMaterial();
        if (!material)
            return;
        const KV_Shader_Data& record = *material->record().get();
        // Read before the check for textures, because self-illumination counts even where textures
        // are not shown.
        glow = record.self_illumination;
        if (!context.showsTextures())
            return;
        const auto mapOf = [&](GsMaterial::Map map) {
            // The specular map is taken at full strength, whatever blend its channel holds.
            return Picture(context, record.channels[map].texture,
                           map == GsMaterial::kSpecularMap ? 1 : record.channels[map].blend);
        };
        specular = mapOf(GsMaterial::kSpecularMap);
        opacity = mapOf(GsMaterial::kOpacityMap);
        relief = mapOf(material->reliefMap());
        hasNormals = material->reliefMap() == GsMaterial::kNormalMap;
        // The two kinds of relief measure depth differently. Normals use their strength as it is,
        // while heights are scaled: a blend of 0.5 gives 0.5 * 0.02 = 0.01.
        if (relief)
            depth =
                hasNormals ? record.normal_map_strength : record.channels[GsMaterial::kBumpMap].blend * kDepthOfHeights;
    }
    static Picture basePicture(const GsAttributeContext& context) {
        const GsMaterial* material = context.ownMaterial();
        return Picture(context, context.surfaceTexture(),
                       material ? material->record()->channels[GsMaterial::kDiffuseMap].blend : 1);
    }
    // The callers pass this array as a temporary. It lives until the whole call of sharedInstance
    // has ended, which is as long as the span over it is used.
    std::array<KV_Shared_Image, 4> pictures() const {
        return {base.image(), specular.image(), opacity.image(), relief.image()};
    }
    auto key() const {
        // The floats go in by their bits, glow in the upper half and depth in the lower: 1.0 and
        // 0.5 give 0x3F8000003F000000. As a pair of 64-bit numbers they have the same type as the
        // picture keys and fit into one array with them.
        return std::array{base.key(), specular.key(), opacity.key(), relief.key(),
                          std::array{uint64_t(hasNormals),
                                     uint64_t(std::bit_cast<uint32_t>(glow)) << 32 | std::bit_cast<uint32_t>(depth)}};
    }

    /// White stands so much above black, as a part of the picture's width.
    static constexpr float kDepthOfHeights = 0.02f;
    Picture base, specular, opacity, relief;
    bool hasNormals = false;
    float depth = 0, glow = 0;
};

} // namespace

// Unlit

GsEffect acquireVertexColorSolidEffect(GsAttributeContext& context, uint32_t lineOptions, uint32_t vertexColors,
                                       bool drawOrderZ) {
    const bool antialiased = lineOptions & kLineAntialiased;
    // The draw order is bit 16, the vertex colours start at bit 8 and antialiasing is bit 0. All
    // three, with kVertexColorsAndAlpha, give 0x10201.
    const uint32_t code = uint32_t(drawOrderZ) << 16 | vertexColors << 8 | uint32_t(antialiased);
    // This record has 2 words and that of acquireTexturedSolidEffect has 5, so the two cannot be
    // equal although both go under kSolid.
    return sharedInstance<SolidEffectInstance>(kSolid, recordOf(code, keyWidth(context, antialiased)),
                                               [&](SolidEffectInstance& effect) {
                                                   effect.AntialiasEnabled(antialiased);
                                                   effect.UseDrawOrderZ(drawOrderZ);
                                                   setSolidSource(effect, vertexColors);
                                               });
}

GsEffect acquireSolidColorEffect(GsAttributeContext& context, uint32_t lineOptions, const GsRgb& color, float opacity) {
    const bool antialiased = lineOptions & kLineAntialiased;
    const auto record =
        recordOf(packColor(color, 1.0f), uint32_t(antialiased), opacity, keyWidth(context, antialiased));
    return sharedInstance<SolidEffectInstance>(kSolid, record, [&](SolidEffectInstance& effect) {
        effect.AntialiasEnabled(antialiased);
        effect.UseDrawOrderZ(false);
        // Source 0 goes with the colour set on the instance itself. Unlike effects that read the
        // node or the vertices, this one needs another instance for another colour or opacity.
        effect.ColorSource(0);
        effect.Color(toFloat3(color));
        effect.Opacity(opacity);
    });
}

GsEffect acquireTexturedSolidEffect(GsAttributeContext& context, uint32_t vertexColors) {
    const Picture picture = Surface::basePicture(context);
    const bool drawOrderZ = context.usesDrawOrderZ();
    const auto record = recordOf(uint32_t(drawOrderZ) << 16 | vertexColors << 8, picture.key());
    const auto configure = [&](SolidEffectInstance& effect) {
        effect.UseDrawOrderZ(drawOrderZ);
        setSolidSource(effect, vertexColors);
        if (const AutoPtr<TextureInstance> texture = picture.instance()) {
            GsDrawThread::solidEffectSetTexture(effect, texture.Get());
            // The two flags exclude each other: the texture's alpha is used only where the picture
            // is not blended.
            effect.TextureAlphaFlag(!picture.isBlended());
            effect.TextureBlendMode(picture.isBlended());
        }
        effect.Pattern(picture.pattern());
    };
    // A pattern has no image, so its instance is not noted under any picture and
    // dropUnusedPictures leaves it in the cache.
    return sharedInstance<SolidEffectInstance>(kSolid, record, configure, std::array{picture.image()});
}

GsEffect acquireLineEffect(GsNodeBuilderContext&, GsAttributeContext& context, uint32_t lineOptions,
                           uint32_t vertexColors, bool colorIsUnset) {
    // A line with a colour of its own is sent to the render node's colour, so that lines of
    // different colours can share an instance.
    return acquireVertexColorSolidEffect(context, lineOptions, colorIsUnset ? vertexColors : uint32_t(kNoVertexColors),
                                         context.usesDrawOrderZ());
}

bool takeTextEffectInstance(VYR::Objects::AAttachable& text, GsEffect& effect) {
    // The caller's effect is overwritten in any case. Without an attachment of the right class it
    // becomes null, and false is returned.
    effect = dynamic_cast<EffectInstance*>(text.RefCountedAttachment(VYR::Text::strTextEffectInstance));
    return effect;
}

// Lit

GsEffect acquireStockEffect(GsNodeBuilderContext& builder, GsAttributeContext& context, uint32_t vertexColors,
                            bool preferMaterial) {
    // A translated asset goes before all shading models. If the translation gives nothing, the
    // choice goes on below, but the realistic branch stays closed because it asks for a context
    // without an asset.
    if (auto* asset = context.materialAsset())
        if (const GsEffect translated = builder.materialTranslator.translate(context, *asset, vertexColors))
            return translated;
    // Without the registered feature none of the branches below reaches acquireMaterialEffect,
    // even if the caller prefers it.
    const bool hasMaterial = isAdvancedMaterialRegistered();
    if (preferMaterial && hasMaterial)
        return acquireMaterialEffect(builder, context, vertexColors, true);
    if (context.isGoochShading() && !context.shaderImage()) {
        // acquireMaterialEffect turns to the Gooch effect by itself here. The detour makes a
        // difference only for an unlit context with vertex colours, which gets a solid effect
        // instead.
        return hasMaterial && context.lightSwitch() == 1 ? acquireMaterialEffect(builder, context, vertexColors, false)
                                                         : acquireGoochEffect(context, vertexColors);
    }
    if (context.isZebraShading())
        return acquireZebraEffect(context);
    if (context.isRealisticShading() && context.isPerPixelLit() && !context.materialAsset() && hasMaterial)
        return acquireMaterialEffect(builder, context, vertexColors, false);
    return acquireBasicMaterialEffect(context, vertexColors);
}

namespace {

GsEffect acquireLitEffect(const UString* effectName, GsAttributeContext& context, uint32_t vertexColors) {
    // The effect multiplies the ambient colour by the surface's. That comes from the render node, so that faces of all
    // colours share the effect.
    GsAttributeContext::Lighting light = context.lighting();
    const GsMaterial* material = context.ownMaterial();
    const bool isFaces = light.ambient == context.followed(&GsAttributeContext::faceColor);
    if (!isFaces || (material && material->changesColor(GsMaterial::kAmbient)))
        context.faceColor(); // the effect goes by this one
    // A factor of 1 leaves the surface's colour as it is. A red and a blue face whose ambient
    // colour equals their face colour thus both record {1, 1, 1} and can share an instance.
    if (isFaces)
        light.ambient = {1, 1, 1};
    // Exact black is replaced by a red of one millionth. This happens before the record is made,
    // so that the key and the configured colour agree.
    if (light.specular == GsRgb{})
        light.specular = {1e-6f, 0, 0};
    const Surface surface(context);
    const bool drawOrderZ = context.usesDrawOrderZ();
    // Both lit effects pass through the same instantiation of sharedInstance, whose recent answers
    // are compared by serial and record without the effect's name. Bit 24 is what keeps an
    // advanced instance from being returned for a basic one.
    const uint32_t code =
        uint32_t(effectName == GsName::AdvancedMaterial) << 24 | uint32_t(drawOrderZ) << 16 | vertexColors;
    const auto record = recordOf(code, light.ambient, light.specular, light.emissive, light.shininess, surface.key());
    const auto configure = [&](BasicMaterialEffectInstance& effect) {
        effect.DiffuseColorSource(vertexColors != kNoVertexColors ? 2 : 1);
        effect.VertexColorAlphaFlag(vertexColors == kVertexColorsAndAlpha);
        effect.SpecularColor(toFloat3(light.specular));
        effect.AmbientColor(toFloat3(light.ambient));
        effect.EmissiveColor(toFloat3(light.emissive));
        effect.Glossiness(light.shininess);
        effect.EnvironmentTexture(nullptr);
        effect.ReflectionBlend(0);
        effect.UseDrawOrderZ(drawOrderZ);
        if (const AutoPtr<TextureInstance> texture = surface.base.instance()) {
            effect.BaseTexture(texture.Get());
            effect.BaseTextureAlphaFlag(!surface.base.isBlended());
            effect.BaseTextureBlendMode(surface.base.isBlended());
        }
        // A missing map gives null here, and so does a pattern, which reaches the effect through
        // SolidPatterns instead. The order there is base, specular, opacity, relief.
        effect.SpecularTexture(surface.specular.instance().Get());
        effect.OpacityTexture(surface.opacity.instance().Get());
        effect.ReliefTexture(surface.relief.instance().Get());
        effect.ReliefHasNormals(surface.hasNormals);
        effect.ReliefDepth(surface.depth);
        effect.SelfIllumination(surface.glow);
        effect.SolidPatterns(
            {surface.base.pattern(), surface.specular.pattern(), surface.opacity.pattern(), surface.relief.pattern()});
    };
    // The advanced material is configured through this class as well. Its instance has to derive
    // from it, or the cast in sharedInstance fails and none of the settings above are applied.
    return sharedInstance<BasicMaterialEffectInstance>(effectName, record, configure, surface.pictures());
}

} // namespace

GsEffect acquireMaterialEffect(GsNodeBuilderContext&, GsAttributeContext& context, uint32_t vertexColors, bool) {
    // Vertex colours without light need no material. An unlit context without vertex colours goes
    // on to the tests below.
    if (context.isUnlit() && vertexColors != kNoVertexColors)
        return acquireVertexColorSolidEffect(context, 0, vertexColors, context.usesDrawOrderZ());
    if (context.isGoochShading() && !context.shaderImage())
        return acquireGoochEffect(context, vertexColors);
    return acquireLitEffect(GsName::AdvancedMaterial, context, vertexColors);
}

GsEffect acquireBasicMaterialEffect(GsAttributeContext& context, uint32_t vertexColors) {
    return acquireLitEffect(kBasicMaterial, context, vertexColors);
}

GsEffect acquireGoochEffect(GsAttributeContext& context, uint32_t vertexColors) {
    const GsAttributeContext::Lighting light = context.lighting();
    // Only the presence of a specular colour counts, since the highlight is either white or black.
    // Materials that differ merely in that colour share an instance.
    const bool shines = light.specular != GsRgb{};
    return sharedInstance<GoochEffectInstance>(kGooch, recordOf(light.shininess, uint32_t(shines) << 8 | vertexColors),
                                               [&](GoochEffectInstance& effect) {
                                                   effect.WarmCoolColorSourceLiteral(false);
                                                   // The direction is fixed and therefore not in the
                                                   // record. Its length is 1: the squares 0.3289,
                                                   // 0.2416 and 0.4295 add up to 1.
                                                   effect.LightDirection({-0.5734624f, -0.4915392f, 0.6553855f});
                                                   effect.Shininess(light.shininess);
                                                   effect.DiffuseCool(0.1f);
                                                   effect.DiffuseWarm(0.65f);
                                                   effect.HighlightColor(shines ? float3(1, 1, 1) : float3());
                                                   effect.VertexColorSource(vertexColors != kNoVertexColors ? 2 : 1);
                                                   effect.VertexColorAlphaFlag(vertexColors == kVertexColorsAndAlpha);
                                               });
}

GsEffect acquireZebraEffect(GsAttributeContext& context) {
    const uint32_t type = context.zebraMode();
    const float direction = context.zebraParameterA(), density = context.zebraParameterB();
    // Held as one array, so that recordOf copies both colours as a single value and the lambda
    // reads the same copy.
    const GsRgb colors[] = {context.zebraColorA(), context.zebraColorB()};
    return sharedInstance<ZebraEffectInstance>(kZebra, recordOf(type, direction, density, colors),
                                               [&](ZebraEffectInstance& effect) {
                                                   effect.ZebraEffectType(int(type));
                                                   effect.StripeDir(direction);
                                                   effect.StripeDensity(density);
                                                   effect.StripeColor0(toFloat3(colors[0]));
                                                   effect.StripeColor1(toFloat3(colors[1]));
                                               });
}

// Gradients

GsEffect acquireGradientEffect(const GsGradient& gradient, float factor, bool drawOrderZ, const GsRgb& fadeColor,
                               bool useFadeColor, float opacity) {
    static constexpr struct {
        uint8_t type;
        bool inverted;
    } kKinds[] = {{0, false}, {1, false}, {1, true}, {2, false}, {3, false},
                  {4, false}, {2, true},  {3, true}, {4, true}};
    // The kind is an index into the table: 2 gives type 1 inverted, 6 gives type 2 inverted. A
    // kind of 9 or above falls back to the first entry.
    const auto kind = kKinds[gradient.kind < std::size(kKinds) ? gradient.kind : 0];
    // Missing colours are filled in: black for the first, white for the second. With useFadeColor
    // both ends are the same colour and the gradient's own are ignored.
    GsRgb first = useFadeColor ? fadeColor : gradient.colorCount > 0 ? gradient.colors[0] : GsRgb{0, 0, 0};
    GsRgb second = useFadeColor ? fadeColor : gradient.colorCount > 1 ? gradient.colors[1] : GsRgb{1, 1, 1};
    // Blending comes before the record is made. The record then holds the final colours and needs
    // no factor, and different factors that lead to equal colours share an instance.
    blendColor(factor, fadeColor, first);
    blendColor(factor, fadeColor, second);

    const uint32_t code = uint32_t(drawOrderZ) << 16 | uint32_t(kind.inverted) << 8 | kind.type;
    const auto record = recordOf(code, first, second, opacity, gradient.shift, gradient.angle);
    return sharedInstance<GradientEffectInstance>(kGradient, record, [&](GradientEffectInstance& effect) {
        effect.Color1({toFloat3(first), opacity});
        effect.Color2({toFloat3(second), opacity});
        effect.Type(kind.type);
        effect.InvertFlag(kind.inverted);
        effect.UseDrawOrderZ(drawOrderZ);
        const auto translation = [](double x, double y) {
            Matrix4<double> matrix;
            matrix.m[3][0] = x;
            matrix.m[3][1] = y;
            return matrix;
        };
        // For row vectors: to the middle, turned there, moved and back.
        Matrix4<double> turn;
        // The angle is in radians. With a quarter turn and a shift of 1, the point (1, 0.5)
        // becomes (0.5, 0) about the middle, (0, -0.5) when turned, (0.25, -0.75) when moved and
        // (0.75, -0.25) at the end.
        turn.m[0][0] = turn.m[1][1] = std::cos(gradient.angle);
        turn.m[0][1] = -std::sin(gradient.angle);
        turn.m[1][0] = std::sin(gradient.angle);
        effect.Transform(
            ADevMatrix(translation(-0.5, -0.5) * turn * translation(0.25 * gradient.shift, -0.25 * gradient.shift) *
                       translation(0.5, 0.5)));
    });
}

// Highlights

GsEffect acquireHighlightEffect(GsAttributeContext& context, bool hostColor, bool isFlat) {
    const GsRgb color =
        hostColor ? unpackRgb(context.drawContext().frameColors().foreground.value) : GsRgb{0.1882f, 0.455f, 0.9843f};
    // No line options are passed, so the width in the record is 0 and highlights of one colour and
    // opacity share an instance at any line weight.
    return acquireSolidColorEffect(context, 0, color, isFlat ? 0.5f : 0.7f);
}

// Materials and textures

void dropUnusedMaterialPictures() {
    // The same lock as in findOrCreateInstance, so that no picture is dropped while another thread
    // is entering an instance for it.
    const std::lock_guard lock(instancesMutex);
    if (AVirtualDevice* device = GsGlobals::get().virtualDevice)
        dropUnusedPictures(*device->Caches()->EffectInstances());
}

AutoPtr<TextureInstance> createTextureInstanceFromImage(const KV_Shared_Image& image) {
    AVirtualDevice* device = GsGlobals::get().virtualDevice;
    if (!device || !image || image->information_kind() == 3)
        return nullptr;
    // Pixels are handed over without conversion: one byte each for format 5, four bytes in BGRA
    // order for anything else. The row pitch comes from the image, so rows may be longer than
    // their pixels.
    const bool bytes = image->format() == 5;
    TextureAttribute attribute;
    attribute.Width = image->width();
    attribute.Height = image->height();
    attribute.BitsPerPixel = bytes ? 8 : 32;
    attribute.RowPitch = image->pitch();
    attribute.Format = bytes ? kRed8 : kBgra8;
    AutoPtr<ASimpleTexture> texture;
    const KV_Image_Data* data = image.get();
    // A result other than 0 is a failure, and so is a missing texture. Picture::instance() passes
    // the null on, and the effect is then configured without a texture.
    if (GsDrawThread::cacheAcquireTexture(*device->Caches()->Textures(), attribute, data->pixels(), texture) != 0 ||
        !texture)
        return nullptr;
    return new TextureInstance(texture.Get());
}

void applyMapperToTextureInstance(TextureInstance* instance, const KV_Texture& mapper) {
    if (!instance || !mapper)
        return;
    if (mapper->matrix) {
        ADevMatrix matrix;
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column)
                matrix.m[row][column] = float(mapper->matrix->element(row, column));
        instance->Matrix(matrix);
    }
    const auto address = [](int32_t tiling) {
        // Border, clamp and mirror have their own numbers; 2 and any unknown value wrap.
        return tiling == 0 ? kBorder : tiling == 1 ? kClamp : tiling == 3 ? kMirror : kWrap;
    };
    // A sampler that the instance already has is changed in place, so that its settings other than
    // the two address modes survive.
    const AutoPtr<ASamplerState> sampler = instance->Sampler() ? instance->Sampler() : new ASamplerState;
    sampler->AddressU = address(mapper->u_tiling);
    sampler->AddressV = address(mapper->v_tiling);
    instance->Sampler(sampler.Get());
}
