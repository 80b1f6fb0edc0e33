/*
 * Turns a stock effect with its parameters into what OpenGL needs to draw it: a set of values for
 * one draw call, and the text of a program. Collect fills the values by kind of look and marks in
 * their flags what the program must do. A Key carries such flags together with the vertex fields,
 * after its constructor has dropped fields that the flags leave without use. Source writes the key
 * out as preprocessor lines above shared GLSL text, and Link compiles the stages of that text. The
 * same flag bits thus steer both sides, so a new flag has to be set in the one and defined in the
 * other. Link and IsSoftware need a current OpenGL context.
 */
#include "render/opengl/GLShaders.h"

#include "render/device/ADrawContext.h"
#include "render/device/Sys.h"
#include "render/device/TextureInstance.h"
#include "render/effects/StockEffect.h"
#include "render/effects/StockEffects.h"
#include "render/effects/StockValues.h"
#include "render/lines/LineBuffer.h"
#include "render/meshes/SimpleMesh.h"
#include "render/opengl/Glsl.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string_view>

namespace VYR::Devices {

namespace {

using Kind = StockEffect::Kind;

// What stands above a program's text, and chooses from it.
class Defines {
public:
    // The other two overloads end here, with the value joined to the name by a space:
    // Add("PLANES", 2) appends "#define PLANES 2" and a line break. Nothing checks for a name that
    // is given twice.
    void Add(const std::string& name) { mText += "#define " + name + "\n"; }
    void Add(const std::string& name, const std::string& value) { Add(name + " " + value); }
    void Add(const std::string& name, int value) { Add(name, std::to_string(value)); }
    struct Bit {
        std::uint32_t flag;
        const char* name;
    };
    // The names of those that are set.
    void AddSet(std::uint32_t flags, std::initializer_list<Bit> bits) {
        for (const auto& [flag, name] : bits)
            if (flags & flag)
                Add(name);
    }
    void AddText(const std::string& text) { mText += text; }
    const std::string& Text() const { return mText; }

private:
    // GLSL allows nothing but blanks and comments before the version line, so the text starts with
    // it and everything else is appended.
    std::string mText = "#version 450 core\n";
};

// Indexed by the number of the kind in DefineLook, without a check of the range, so the order has
// to follow the enumeration. A new kind needs its name at the same place. SOLID stands here twice
// because two kinds share one branch of the program.
constexpr const char* kKindNames[] = {"SOLID",   "MATERIAL",     "GRADIENT",     "GOOCH",  "ZEBRA",     "DEPTH_MAP",
                                      "IMAGE",   "COPY",         "WHITE",        "SOLID",  "STYLE",     "SCREEN",
                                      "MOMENTS", "BLUR",         "SHADOWS_ONLY", "MIRROR", "OCCLUSION", "EDGE_LINES",
                                      "SKETCH",  "SMOOTH_EDGES", "FOCUS",        "SPREAD", "HALO",      "BACKDROP"};

constexpr std::uint32_t kMostGiven = 4; // lights that come with the vertices

float4 With(const float3& colour, float w) { return {colour, w}; }

// Source 0 takes the effect's own colour and opacity. Any other source takes the context's extra
// colour with its alpha, and the own colour and opacity are ignored. Opacity from the vertices is
// a separate choice and may go with any source.
void Diffuse(GLShaders::Values& values, ADrawContext& context, int source, const float3& own, float opacity,
             bool vertexAlpha) {
    if (source == 0)
        values.colour = With(own, opacity);
    else
        values.colour = context.ExtraColorAndAlpha();
    if (source == 2)
        values.flags |= GLShaders::kVertexColour;
    if (vertexAlpha)
        values.flags |= GLShaders::kVertexOpacity;
}

// Without a texture nothing is touched, so the kTextured flag stays off and the count of textures
// stays as it was.
void Picture(GLShaders::Values& values, TextureInstance* texture, bool alpha, bool blend) {
    if (!texture)
        return;
    values.flags |= GLShaders::kTextured;
    if (alpha)
        values.flags |= GLShaders::kTexelAlpha;
    if (blend)
        values.flags |= GLShaders::kTexelBlend;
    values.textures[0] = texture;
    values.textureCount = 1;
}

// A pattern in place of the texture or of a further map.
void Solid(GLShaders::Values& values, std::size_t map, const SolidPattern& pattern) {
    if (!pattern)
        return;
    values.patterns[map] = pattern;
    values.flags |= GLShaders::kPattern << map;
    // Map 0 is the base picture, and a pattern there counts as a blended texture. Further maps
    // have neighbouring bits that start at kSpecularMap, one place behind the pattern's number:
    // map 2 gives kSpecularMap << 1, the opacity map. The | binds tighter than the ?:, so both of
    // the last flags belong to map 0 alone.
    values.flags |= map ? GLShaders::kSpecularMap << (map - 1) : GLShaders::kTextured | GLShaders::kTexelBlend;
}

// A parameter that the effect lacks reads as zero, here and in Number, so callers may ask without
// checking first.
float4 Vector(EffectInstance& instance, int index) {
    AParameter* parameter = instance.Parameter(index);
    return parameter ? parameter->AsFloat4() : float4();
}
float Number(EffectInstance& instance, int index) {
    AParameter* parameter = instance.Parameter(index);
    return parameter ? parameter->AsFloat() : 0;
}

// The places in extra are a contract with the program's text: specular colour and glossiness,
// ambient colour and self-illumination, emissive colour, then the relief's depth and whether it
// holds normals. Whoever moves one here must move it there too.
void Material(GLShaders::Values& values, ADrawContext& context, BasicMaterialEffectInstance& material) {
    Diffuse(values, context, material.DiffuseColorSource(), material.DiffuseColor(), material.Opacity(),
            material.VertexColorAlphaFlag());
    Picture(values, material.BaseTexture(), material.BaseTextureAlphaFlag(), material.BaseTextureBlendMode() == 1);
    values.ordered = material.UseDrawOrderZ();
    values.flags |= GLShaders::kNeedsView | GLShaders::kLit;
    values.extra[0] = With(material.SpecularColor(), material.Glossiness());
    values.extra[1] = With(material.AmbientColor(), material.SelfIllumination());
    // The first light's ambient colour is that of the scene.
    const GraphicScheme* lights = context.Scheme();
    const bool isLit = lights && lights->Count() > 0;
    const float3 around = isLit ? lights->Light(0)->LightProperties().AmbientColor() : float3();
    // Only the three colour channels are scaled, since w holds the self-illumination. With no
    // scheme or no lights the factor is zero, and the ambient part turns black.
    for (int i = 0; i < 3; ++i)
        values.extra[1][i] *= around[i];
    values.extra[2] = With(material.EmissiveColor(), 1);
    values.extra[3] = {0, material.ReliefDepth(), material.ReliefHasNormals() ? 1.0f : 0.0f, 0};
    values.extraCount = 4;
    // A channel of 8 bits steps by 1/255, so a highlight colour below 1/512 is less than half a
    // step at full strength. Such a material, or one with no glossiness, does without the flag,
    // and SHINY is then not defined for its program.
    constexpr float kSeen = 1.0f / 512;
    if (values.extra[0].w > 0 && std::max({values.extra[0].x, values.extra[0].y, values.extra[0].z}) >= kSeen)
        values.flags |= GLShaders::kShiny;
    const BasicMaterialEffectInstance::Patterns patterns = material.SolidPatterns();
    // Pattern i belongs to map i, with the base picture as number 0, while the maps below start
    // with the specular one as number 0. A map may get both a pattern and a texture: the two set
    // the same map flag, and the pattern's own flag stays beside it.
    for (std::size_t i = 0; i < patterns.size(); ++i)
        Solid(values, i, patterns[i]);
    TextureInstance* const maps[] = {material.SpecularTexture(), material.OpacityTexture(), material.ReliefTexture()};
    for (int i = 0; i < GLShaders::kMaxMaterialMaps; ++i)
        if (maps[i]) {
            values.maps[i] = maps[i];
            values.flags |= GLShaders::kSpecularMap << i;
            // There is one placement for the whole material, so the last map with a matrix wins:
            // if both the specular and the relief map have one, the relief's is used.
            if (maps[i]->Matrix())
                values.placement = *maps[i]->Matrix();
        }
}

// Those pictures of a material that leave parts of it clear.
void Holes(GLShaders::Values& values, BasicMaterialEffectInstance& material) {
    // The opacity map is number 1 among the maps but number 2 among the patterns, which count the
    // base picture first. Hence the + 1 below.
    constexpr int kOpacity = 1;
    if (TextureInstance* const map = material.OpacityTexture()) {
        values.maps[kOpacity] = map;
        values.flags |= GLShaders::kOpacityMap;
        if (map->Matrix())
            values.placement = *map->Matrix();
    }
    Solid(values, kOpacity + 1, material.SolidPatterns()[kOpacity + 1]);
}

void Gradient(GLShaders::Values& values, EffectInstance& instance, const float* box) {
    values.extra[0] = Vector(instance, kGradientValues["Color1"]);
    values.extra[1] = Vector(instance, kGradientValues["Color2"]);
    values.extra[2] = {0, 0, 1, 1};
    // The box holds the low corner at 0 and 1 and the high corner at 3 and 4. What is passed on is
    // the low corner and the inverse of the size: a box from 2 to 6 in x gives 2 and 0.25. A side
    // without length gives 0 instead of a division by zero. Without a box, the corner 0 and the
    // scale 1 from above remain.
    if (box)
        values.extra[2] = {box[0], box[1], box[3] > box[0] ? 1 / (box[3] - box[0]) : 0,
                           box[4] > box[1] ? 1 / (box[4] - box[1]) : 0};
    values.extra[3] = {Number(instance, kGradientValues["Type"]), Number(instance, kGradientValues["InvertFlag"]), 0,
                       0};
    values.extraCount = 4;
    values.ordered = Number(instance, kGradientValues["UseDrawOrderZ"]) != 0;
    // A transform that is missing or was never set leaves the placement as it came in.
    if (AParameter* matrix = instance.Parameter(kGradientValues["Transform"]); matrix && matrix->IsSet())
        values.placement = matrix->AsMatrix();
}

void Gooch(GLShaders::Values& values, ADrawContext& context, EffectInstance& instance) {
    const auto source = static_cast<int>(Number(instance, kGoochValues["VertexColorSource"]));
    // This look has no colour of its own, so source 0 means opaque white.
    Diffuse(values, context, source, {1, 1, 1}, 1, Number(instance, kGoochValues["VertexColorAlphaFlag"]) != 0);
    values.flags |= GLShaders::kNeedsView;
    values.extra[0] = Vector(instance, kGoochValues["LightDirection"]);
    // This has to follow the line above, which overwrites all four components. The fourth of the
    // light's direction is given up to carry the shininess.
    values.extra[0].w = Number(instance, kGoochValues["Shininess"]);
    values.extra[1] = {Number(instance, kGoochValues["DiffuseCool"]), Number(instance, kGoochValues["DiffuseWarm"]), 0,
                       0};
    values.extra[2] = Vector(instance, kGoochValues["HighlightColor"]);
    values.extraCount = 3;
}

// Parameters read through Number may be missing, but those that are dereferenced directly here
// must exist in the effect.
void RasterImage(GLShaders::Values& values, ADrawContext& context, EffectInstance& instance, bool isOrdered) {
    values.colour =
        With(instance.Parameter(kImageValues["Color"])->AsFloat3(), Number(instance, kImageValues["Opacity"]));
    values.flags |= GLShaders::kTextured;
    const float2 size = instance.Parameter(kImageValues["ImageSize"])->AsFloat2();
    // The address of the array is kept, not a copy, so the parameter must keep it alive and in
    // place until the values have been used. The tiles become null if the object is of another
    // type.
    values.tilePlaces = &instance.Parameter(kImageValues["TileIndices"])->AsFloatArray();
    values.tiles =
        dynamic_cast<TextureInstanceArray*>(instance.Parameter(kImageValues["TileTextures"])->AsCountedObject());
    // The fade comes in percent: 25 is passed on as 0.25.
    values.extra[0] = {Number(instance, kImageValues["Brightness"]), Number(instance, kImageValues["Contrast"]),
                       Number(instance, kImageValues["Fade"]) / 100, Number(instance, kImageValues["Scale"])};
    values.extra[1] = {size.x, size.y, Number(instance, kImageValues["TileSize"]),
                       Number(instance, kImageValues["TextureDecalFlag"])};
    values.extra[2] = context.BackgroundColor();
    values.extraCount = GLShaders::kMostExtra;
    if (Number(instance, kImageValues["TextureAlphaFlag"]) != 0)
        values.flags |= GLShaders::kTexelAlpha;
    // Brightness 1, contrast 1 and fade 0 change nothing, so the flag is set only when one of them
    // differs.
    if (values.extra[0].x != 1 || values.extra[0].y != 1 || values.extra[0].z != 0)
        values.flags |= GLShaders::kAdjusted;
    values.ordered = isOrdered;
}

} // namespace

// Drops the vertex fields that the flags give no use for, so that meshes which differ only in
// those get equal fields and can share a program. Normals, for example, are dropped when
// kNeedsView is off, and a mesh with them then has the same key as one without. The flags must
// therefore be complete before a key is made from them.
GLShaders::Key::Key(Kind kind, std::uint32_t flags, std::uint32_t fields) : flags(flags), kind(kind) {
    if (!(flags & kNeedsView))
        fields &= ~kNormalField;
    if (!(flags & kAnyPicture))
        fields &= ~kPairField;
    // Each further map has its own bit for texture pairs, in the same order as the map flags, and
    // keeps it only if that map is in use.
    for (std::uint32_t map = 0; map < kMaxMaterialMaps; ++map)
        if (!(flags & kSpecularMap << map))
            fields &= ~(kMapPairField << map);
    if (!(flags & (kVertexColour | kVertexOpacity)))
        fields &= ~kColourField;
    if (!(flags & kVertexOrder))
        fields &= ~kOrderField;
    this->fields = fields & ~(kPenField | kPlaneField); // lines tell by themselves
}

void GLShaders::Key::Pen(const Graphics::LineStroke& pen) {
    isWide = true;
    // A stroke without this value counts as -1, thus as not beside. Zero already counts as beside.
    isBeside = pen.Beside().value_or(-1) >= 0;
    hasWidths = !pen.Widths().empty();
    cap = static_cast<std::uint32_t>(pen.Cap());
    join = static_cast<std::uint32_t>(pen.Join());
}

bool GLShaders::IsSoftware() {
    // Read once per process, so a later change of the environment has no effect. Any value counts,
    // even an empty one. The name of the renderer is asked for anew on each call, and without a
    // current context it is null, which gives false.
    static const bool isAsCard = std::getenv("GS_AS_GRAPHICS_CARD") != nullptr;
    if (isAsCard)
        return false;
    const auto* name = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    return name && std::string_view(name).find("llvmpipe") != std::string_view::npos;
}

// Where programs find what the device sets for each draw call.
static void DefinePlaces(Defines& defines) {
    const struct {
        const char* name;
        GLShaders::Uniform place;
    } places[]{
        {"CLIP", GLShaders::kClip},       {"VIEW", GLShaders::kView},     {"PLACEMENT", GLShaders::kPlacement},
        {"COLOUR", GLShaders::kColour},   {"DEPTH", GLShaders::kDepth},   {"PLANES", GLShaders::kPlanes},
        {"EXTRA", GLShaders::kExtra},     {"WINDOW", GLShaders::kWindow}, {"PATTERNS", GLShaders::kPatterns},
        {"PLANE", GLShaders::kPlane},     {"WIDTHS", GLShaders::kWidths}, {"PART_PLANES", GLShaders::kPartPlanes},
        {"BORDERS", GLShaders::kBorders}, {"SIDE", GLShaders::kSide}};
    // Each place becomes a number in the text, AT_CLIP for instance, taken from the same constants
    // that C++ code uses. So a place can be renumbered in one spot without the two sides drifting
    // apart.
    for (const auto& [name, place] : places)
        defines.Add(std::string("AT_") + name, place);
    defines.Add("MOST_EXTRA", GLShaders::kMostExtra);
    defines.Add("MOST_WIDTHS", GLShaders::kMostPens / 4);
    defines.Add("MOST_PART_PLANES", GLShaders::kMostPartPlanes);
}

static void DefineLook(Defines& defines, const GLShaders::Key& key) {
    using G = GLShaders;
    defines.Add(kKindNames[static_cast<int>(key.kind)]);
    defines.Add("MATERIAL_MAPS", G::kMaterialMaps);
    defines.Add("PLANES", key.clipPlanes);
    defines.Add("BORDERS", key.borders);
    defines.Add("BORDER_VALUES", G::kBorderValues);
    if (key.isMasked)
        defines.Add("MASKED");
    defines.AddSet(key.flags, {{G::kVertexColour, "VERTEX_COLOUR"},
                               {G::kVertexOpacity, "VERTEX_OPACITY"},
                               {G::kTextured, "TEXTURED"},
                               {G::kTexelAlpha, "TEXEL_ALPHA"},
                               {G::kTexelBlend, "TEXEL_BLEND"},
                               {G::kNeedsView, "NEEDS_VIEW"},
                               {G::kSpecularMap, "SPECULAR_MAP"},
                               {G::kOpacityMap, "OPACITY_MAP"},
                               {G::kReliefMap, "RELIEF_MAP"},
                               {G::kShiny, "SHINY"}});
    defines.AddSet(key.fields, {{G::kNormalField, "NORMAL"},
                                {G::kPairField, "PAIR"},
                                {G::kColourField, "COLOUR"},
                                {G::kOrderField, "ORDER"},
                                {G::kOverrideField, "OVERRIDE"},
                                {G::kBandField, "BAND"},
                                {G::kMapPairField, "SPECULAR_PAIR"},
                                {G::kMapPairField << 1, "OPACITY_PAIR"},
                                {G::kMapPairField << 2, "RELIEF_PAIR"}});
    if (key.kind == Kind::RasterImage && (key.flags & G::kGivesDistance))
        defines.Add("GIVES_DISTANCE");
    // Without colours from the vertices or an override the colour is the same all over a
    // primitive, and "flat" spares its interpolation. Otherwise the name is defined as nothing,
    // which leaves GLSL's usual smooth interpolation.
    defines.Add("COLOUR_WAY", key.fields & (G::kColourField | G::kOverrideField) ? "" : "flat");
    // A gradient sets no picture flag and yet works with a pair of coordinates, so it is named
    // here by its kind.
    if ((key.flags & G::kAnyPicture) || key.kind == Kind::Gradient)
        defines.Add("USES_PAIR");
    if (key.isInPlane)
        defines.Add("IN_PLANE");
    if (key.hasPartPlanes)
        defines.Add("BY_PARTS");
    if (key.isHalfHidden)
        defines.Add("HALF_HIDDEN");
}

static void DefinePatterns(Defines& defines, std::uint32_t flags, bool isFragment) {
    // The first map lies at the mesh's texture pairs.
    constexpr std::uint32_t kMaps[] = {GLShaders::kTextured, GLShaders::kSpecularMap, GLShaders::kOpacityMap,
                                       GLShaders::kReliefMap};
    constexpr const char* kNames[] = {"BASE_PATTERN", "SPECULAR_PATTERN", "OPACITY_PATTERN", "RELIEF_PATTERN"};
    int first = -1;
    // Each pattern name is defined as 0 or 1, never left out. SOLID_PAIR tells whether the first
    // map in use is a pattern: with a specular texture and an opacity pattern, the specular map
    // comes first and sets it to 0, though OPACITY_PATTERN is 1. With no map at all, first stays
    // -1 and is raised to 0.
    for (int map = 0; map <= GLShaders::kMaxMaterialMaps; ++map) {
        const int isSolid = flags & GLShaders::kPattern << map ? 1 : 0;
        defines.Add(kNames[map], isSolid);
        if (first < 0 && (flags & kMaps[map]))
            first = isSolid;
    }
    defines.Add("SOLID_PAIR", std::max(first, 0));
    // The factor 15 covers four neighbouring bits, one for each map that can have a pattern. The
    // pattern's functions go only into the fragment stage, and only if one of those bits is set.
    if (isFragment && (flags & 15 * GLShaders::kPattern)) {
        defines.Add("PATTERNS");
        defines.AddText(SolidPattern::Text() + std::string("\n"));
    }
}

static void DefineLights(Defines& defines, const GLShaders::Key& key) {
    using G = GLShaders;
    // The number of lights sits above the flag bits, so dividing by kCounted strips the flags: 3 *
    // kCounted plus any flags gives 3. Zero means that the number isn't fixed by the key. LIGHTS
    // then becomes the word "count", which the program reads while it runs, instead of a constant.
    const std::uint32_t lighting = key.lighting, count = lighting / G::kCounted;
    defines.AddSet(lighting, {{G::kLamps, "LAMPS"}, {G::kWebs, "WEBS"}, {G::kAnyMaps, "SHADOWED"}});
    defines.Add("LIGHT_BLOCK", lighting & G::kMany ? 1 : 0);
    defines.Add("MOST_LIGHTS", lighting & G::kMany ? G::kMaxLights : G::kFewLights);
    defines.Add("LIGHTS", count ? std::to_string(count) : "count");
    // No maps gives 0, and a single shadowed light gives the constant 1. Otherwise the program
    // looks the number up under the name "shadowed".
    defines.Add("SHADOWED_LIGHTS", !(lighting & G::kAnyMaps) ? "0" : lighting & G::kOneShadowed ? "1" : "shadowed");
    // Lamps have more to say than vertices can carry.
    const bool givesLook = key.kind == Kind::BasicMaterial && !key.isWide && count && count <= kMostGiven &&
                           !(lighting & G::kLamps) && G::IsSoftware();
    // Holds for materials in software with one to four counted lights, where work for each vertex
    // is usually cheaper than for each pixel. Wide lines are left out. The renderer is asked last,
    // only once the key allows it, so the text for one key can differ between contexts.
    if (givesLook)
        defines.Add("GIVES_LOOK");
    if (givesLook && (key.fields & G::kNormalField) && (lighting & G::kOneShadowed) && (lighting & G::kFlatMaps))
        defines.Add("GIVES_MAP_PLACE");
    // These are written as true or false because they serve as values and not just as switches.
    // Without any shadow maps they aren't defined at all.
    if (lighting & G::kAnyMaps)
        for (const auto& [kind, name] :
             {Defines::Bit{G::kFlatMaps, "FLAT_MAPS"}, Defines::Bit{G::kCubeMaps, "CUBE_MAPS"},
              Defines::Bit{G::kSharpMaps, "SHARP_MAPS"}, Defines::Bit{G::kSoftMaps, "SOFT_MAPS"},
              Defines::Bit{G::kCurvedMaps, "CURVED_MAPS"}})
            defines.Add(name, lighting & kind ? "true" : "false");
}

// Wide lines put a geometry stage between the other two. In the vertex stage, macros turn names
// such as vColour into lColour, so that the geometry stage can take those in and hand on the v
// names which the fragment stage expects. A new value passed between the stages has to join this
// list.
static void DefinePen(Defines& defines, const GLShaders::Key& key, std::uint32_t stage) {
    defines.Add("PEN");
    if (key.hasWidths)
        defines.Add("PENS");
    // What comes after the vertices has the names that fragments know.
    if (stage == GL_VERTEX_SHADER)
        for (const std::string name : {"Colour", "Place", "Eye", "Normal", "Side", "Plane"})
            defines.Add("v" + name, "l" + name);
    if (stage == GL_GEOMETRY_SHADER) {
        defines.Add("CAP", key.cap);
        defines.Add("JOIN", key.join);
        defines.Add("BESIDE", key.isBeside ? "true" : "false");
    }
}

std::string GLShaders::Source(const Key& key, std::uint32_t stage) {
    Defines defines;
    DefinePlaces(defines);
    DefineLook(defines, key);
    DefinePatterns(defines, key.flags, stage == GL_FRAGMENT_SHADER);
    DefineLights(defines, key);
    if (key.isWide)
        DefinePen(defines, key, stage);
    // The pen's text stands alone: neither the lights nor the vertex text goes with it. Elsewhere
    // the lights come before the stage's own text, since GLSL wants things declared before they
    // are used.
    if (stage == GL_GEOMETRY_SHADER)
        return defines.Text() + Glsl::pen;
    return defines.Text() + (key.flags & kNeedsView ? Glsl::lights : "") +
           (stage == GL_FRAGMENT_SHADER ? Glsl::fragment : Glsl::vertex);
}

// Returns a program that the caller owns and must delete, or 0 if it can't be linked, after the
// log has been reported.
std::uint32_t GLShaders::Link(const Key& key) {
    const GLuint name = glCreateProgram();
    for (const GLenum stage : {GL_VERTEX_SHADER, GL_GEOMETRY_SHADER, GL_FRAGMENT_SHADER}) {
        if (stage == GL_GEOMETRY_SHADER && !key.isWide)
            continue;
        const GLuint shader = glCreateShader(stage);
        const std::string text = Source(key, stage);
        const char* start = text.c_str();
        glShaderSource(shader, 1, &start, nullptr);
        glCompileShader(shader);
        glAttachShader(name, shader);
        // A shader that is still attached is only marked here. OpenGL frees it together with the
        // program, so no list of shaders has to be kept.
        glDeleteShader(shader);
    }
    glLinkProgram(name);
    GLint good = 0;
    // A stage that failed to compile makes the link fail too, so this one answer stands for all
    // stages.
    glGetProgramiv(name, GL_LINK_STATUS, &good);
    if (good)
        return name;
    // Zeroed, and filled by OpenGL with an ending zero, so strlen finds an end even if the log is
    // empty or was cut to fit.
    char log[1024] = {};
    glGetProgramInfoLog(name, sizeof log, nullptr, log);
    Sys::Error((L"A shader was refused: " + std::wstring(log, log + std::strlen(log))).c_str());
    glDeleteProgram(name);
    return 0;
}

// Adds to the values it is given and doesn't reset them, so flags already set stay. The kind of
// look decides which class the instance is cast to without a check: effect and instance must
// belong together. The vertex fields matter here only for symbols.
void GLShaders::Collect(Values& values, ADrawContext& context, StockEffect& effect, EffectInstance& instance,
                        const SimpleMesh& mesh, std::uint32_t fields) {
    switch (effect.LookKind()) {
    case Kind::Solid: {
        auto& solid = static_cast<SolidEffectInstance&>(instance);
        Diffuse(values, context, solid.ColorSource(), solid.Color(), solid.Opacity(), solid.VertexColorAlphaFlag());
        Picture(values, solid.Texture(), solid.TextureAlphaFlag(), solid.TextureBlendMode());
        Solid(values, 0, solid.Pattern());
        values.ordered = solid.UseDrawOrderZ();
        values.smooth = solid.AntialiasEnabled();
        break;
    }
    case Kind::BasicMaterial:
        Material(values, context, static_cast<BasicMaterialEffectInstance&>(instance));
        break;
    case Kind::Gradient:
        Gradient(values, instance, mesh.ModelBox());
        break;
    case Kind::Gooch:
        Gooch(values, context, instance);
        break;
    case Kind::Zebra:
        values.flags |= kNeedsView;
        values.extra[0] = With(instance.Parameter(kZebraValues["StripeColor0"])->AsFloat3(), 1);
        values.extra[1] = With(instance.Parameter(kZebraValues["StripeColor1"])->AsFloat3(), 1);
        values.extra[2] = {Number(instance, kZebraValues["StripeDir"]), Number(instance, kZebraValues["StripeDensity"]),
                           Number(instance, kZebraValues["ZebraEffectType"]), 0};
        values.extraCount = 3;
        break;
    case Kind::DepthMap: {
        const float2 range = instance.Parameter(kDepthValues["DepthRange"])->AsFloat2();
        values.flags |= kNeedsView;
        values.extra[0] = {range.x, range.y, Number(instance, kDepthValues["ConstantBias"]),
                           Number(instance, kDepthValues["SlopeBias"])};
        values.extra[1] = {Number(instance, kDepthValues["DepthMapType"]), 0, 0, 0};
        values.extraCount = 2;
        // What is clear throws no shadow.
        const IRenderItem* const item = context.ActiveItem();
        // While shadows are drawn, the instance at hand is that of the depth effect. The holes
        // have to come from the material of the item being drawn. An item with another effect, or
        // no item, casts a shadow without holes.
        if (auto* own = item ? dynamic_cast<BasicMaterialEffectInstance*>(item->EffectInst()) : nullptr)
            Holes(values, *own);
        break;
    }
    case Kind::RasterImage:
        RasterImage(values, context, instance, effect.Ordered());
        break;
    case Kind::Copy: {
        AParameter* picture = instance.Parameter(kSceneValues["gScene"]);
        values.flags |= kTextured;
        // A missing picture leaves a null texture, but the flag and the count stay, so whoever
        // binds textures has to expect null here.
        values.textures[0] = picture ? picture->AsTexture() : nullptr;
        values.textureCount = 1;
        break;
    }
    case Kind::ShadowMoments: {
        const float2 exponents = instance.Parameter(kDepthPictureValues["gExpFactor"])->AsFloat2();
        values.flags |= kTextured;
        values.textures[0] = instance.Parameter(kDepthPictureValues["gDepthMapTex"])->AsTexture();
        values.textureCount = 1;
        values.extra[0] = {effect.Options().x, exponents.x, exponents.y, 0};
        values.extraCount = 1;
        break;
    }
    case Kind::ShadowBlur:
        values.flags |= kTextured;
        values.textures[0] = instance.Parameter(kSourceValues["gSourceTex"])->AsTexture();
        values.textureCount = 1;
        values.extra[0] = effect.Options();
        values.extraCount = 1;
        break;
    case Kind::ShadowsOnly:
        values.colour = context.ExtraColorAndAlpha();
        values.flags |= kNeedsView | kLit;
        break;
    case Kind::White:
        break;
    case Kind::StylePicture:
        values.flags |= kTextured;
        values.textures[0] = instance.Parameter(kStyleValues["picture"])->AsTexture();
        values.textures[1] = instance.Parameter(kStyleValues["ids"])->AsTexture();
        values.textureCount = 2;
        values.extra[0] = {Number(instance, kStyleValues["id"]), 0, 0, 0};
        values.extraCount = 1;
        break;
    case Kind::ScreenEffect: {
        values.flags |= kTextured;
        values.textureCount = 10;
        for (int i = 0; i < values.textureCount; ++i)
            values.textures[i] = instance.Parameter(i)->AsTexture();
        values.extraCount = 10;
        const std::vector<float>& given = instance.Parameter(kScreenValues["values"])->AsFloatArray();
        // Ten vectors of four hold at most 40 numbers, and more are ignored. Number 5 lands in
        // extra[1], second component. With fewer, the rest keeps what it had.
        for (std::size_t i = 0; i < std::min<std::size_t>(given.size(), 40); ++i)
            values.extra[i / 4][static_cast<int>(i % 4)] = given[i];
        break;
    }
    case Kind::Mirror:
        // Only the mirror needs the view. From here on it is treated like the picture effects
        // below.
        values.flags |= kNeedsView;
        [[fallthrough]];
    case Kind::Occlusion:
    case Kind::EdgeLines:
    case Kind::Sketch:
    case Kind::SmoothEdges:
    case Kind::Focus:
    case Kind::Spread:
    case Kind::Halo:
    case Kind::Backdrop: {
        values.textureCount = 3;
        for (int i = 0; i < values.textureCount; ++i)
            values.textures[i] = instance.Parameter(i)->AsTexture();
        // Limits how many numbers are copied below: up to 40 for Spread, 12 for the others.
        values.extraCount = effect.LookKind() == Kind::Spread ? 10 : 3;
        values.ordered = instance.Parameter(kPicturesValues["UseDrawOrderZ"])->AsBool();
        const std::vector<float>& given = instance.Parameter(kPicturesValues["values"])->AsFloatArray();
        for (std::size_t i = 0; i < std::min(given.size(), std::size_t(values.extraCount) * 4); ++i)
            values.extra[i / 4][static_cast<int>(i % 4)] = given[i];
        break;
    }
    case Kind::Symbol:
        // With colours from the vertices, opaque white takes the place of the context's colour,
        // and both colour and opacity are then read from the vertices.
        values.colour = fields & kColourField ? float4(1, 1, 1, 1) : context.ExtraColorAndAlpha();
        values.pointSize = static_cast<SymbolSetEffectInstance&>(instance).Scale();
        if (fields & kColourField)
            values.flags |= kVertexColour | kVertexOpacity;
        break;
    }
    // Comes after the switch because the cases find out about the order each in its own way. A key
    // keeps its order field only if this flag is set.
    if (values.ordered)
        values.flags |= kVertexOrder;
}

} // namespace VYR::Devices
