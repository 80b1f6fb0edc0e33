// Programs of the stock effects, assembled from one text by what is drawn, and the values that they take. Internal to
// the library.
#pragma once

#include "render/effects/Lights.h"
#include "render/effects/SolidPattern.h"
#include "render/effects/StockEffect.h"

#include <array>
#include <bit>
#include <string>

namespace VYR::Devices {

class GLShaders {
public:
    // How many lights reach a thing at most, and most things: software OpenGL copies the whole block for each draw, so
    // that rigs of lamps have one of their own.
    static constexpr int kMaxLights = 340, kFewLights = 160;
    static constexpr int kShadowMaps = 1, kLightWebs = 4, // texture units
        kMaterialMaps = 10, kMaxMaterialMaps = 3, kBorderValues = kMaterialMaps + kMaxMaterialMaps;

    static constexpr int kMostExtra = 13;
    // Of raster images: column and row of the first tile and how large their pixels are, then the layers of all, row by
    // row, three in a number.
    static constexpr int kFirstTile = 3, kMostTiles = (kMostExtra - kFirstTile - 1) * 4 * 3;

    enum Uniform : int {
        kClip,      // mesh to clip space
        kView,      // mesh to eye space
        kSide,      // the way up where nothing is seen from below, and whether the view is parallel
        kPlacement, // of texture pairs
        kColour,
        kDepth, // draw-order depth, bias, size of points or lift of outlines
        kPlanes,
        kExtra = kPlanes + 8,
        kWindow = kExtra + kMostExtra, // size of the viewport, and the sides of a pen
        kPatterns,                     // three of each
        kPlane = kPatterns + 12,       // depth of the pixels to the right, upwards and at the first one
        kWidths = kPlane + 1,          // of pens, by their numbers
        kMostPens = 256,
        kBorders = kWidths + kMostPens / 4, // five of each: to its plane, and from there to clip space
        kMostBorders = 3,
        kUniformCount = kBorders + 5 * kMostBorders,
        kPartPlanes = kUniformCount, // the same of each part's plane by its number, 0: of those in none
        kMostPartPlanes = 257
    };
    // Of vertices: bit n for the attribute n of the programs.
    enum Field : std::uint32_t {
        kPositionField = 1,
        kNormalField = 2,
        kPairField = 4,
        kColourField = 8,
        kOrderField = 16,
        kOverrideField = 32,
        kBandField = 64,
        kPenField = 128,
        kAcrossField = 256,
        kMapPairField = 512, // and the next two, in the order of the maps
        kPlaneField = 4096
    };
    enum Flag : std::uint32_t {
        kVertexColour = 1,
        kVertexOpacity = 2,
        kTextured = 4,
        kTexelAlpha = 8,
        kTexelBlend = 16,
        kAdjusted = kTexelBlend, // raster images: in brightness or contrast, or faded
        kNeedsView = 32,
        kVertexOrder = 64, // the draw-order depth of the vertices counts
        kLit = 128,
        kShiny = 256,
        kGivesDistance = kShiny, // raster images: how far from a light they are, in place of colours
        kSpecularMap = 512,      // in the order of their units
        kOpacityMap = 1024,
        kReliefMap = 2048,
        kPattern = 4096, // of the texture; the next three flags are those of the maps
        kAnyPicture = kTextured | kSpecularMap | kOpacityMap | kReliefMap
    };

    // What a scheme holds: shadow maps of sun or lamps; of depths, of moments that were blurred, or of those of their
    // curves, in the order of the texture units; and lights with a place.
    enum Lighting : std::uint32_t {
        kFlatMaps = 1,
        kCubeMaps = 2,
        kSharpMaps = 4,
        kSoftMaps = 8,
        kCurvedMaps = 16,
        kAnyMaps = 31,
        kLamps = 32,
        kOneShadowed = 64, // one light has a map, else any number
        kWebs = 128,       // lamps that spread as a file says
        kMany = 256,       // more than kFewLights
        kCounted = 512     // times the number of lights, when they can be counted
    };
    static constexpr int kMostCounted = 8;

    // What a program is made for. It fills one word, so that it is found as fast as a number.
    struct Key {
        explicit Key(StockEffect::Kind kind = StockEffect::Kind::White) : kind(kind) {}
        // Fields that the look doesn't read make no program of their own.
        Key(StockEffect::Kind kind, std::uint32_t flags, std::uint32_t fields);
        void Pen(const Graphics::LineStroke& pen);

        std::uint32_t flags : 16 = 0;  // Flag
        std::uint32_t fields : 12 = 0; // Field
        std::uint32_t clipPlanes : 4 = 0;
        std::uint32_t lighting : 12 = 0; // Lighting
        bool isInPlane : 1 = false;      // takes its depth from there, pixel by pixel
        bool hasPartPlanes : 1 = false;  // lines that lie in several planes
        // Of wide lines.
        bool isWide : 1 = false;
        bool isBeside : 1 = false;
        bool hasWidths : 1 = false; // each line its own
        bool isMasked : 1 = false;  // cut by boundaries that one looks straight at, see GLBorders
        std::uint32_t borders : 2 = 0;
        std::uint32_t cap : 2 = 0;
        std::uint32_t join : 3 = 0;
        bool isHalfHidden : 1 = false; // lines once more, where bodies across their planes hide a half of them
        StockEffect::Kind kind : 6;

        std::uint64_t Word() const { return std::bit_cast<std::uint64_t>(*this); }
        bool operator==(const Key& other) const { return Word() == other.Word(); }
        struct Hash {
            std::size_t operator()(const Key& key) const { return key.Word(); }
        };
    };
    static_assert(std::has_unique_object_representations_v<Key>, "a word without gaps");

    struct Values {
        std::uint32_t flags = 0;
        float4 colour{1, 1, 1, 1};
        bool ordered = false, smooth = false;
        float pointSize = 1;
        ADevMatrix placement;
        float4 extra[kMostExtra];
        int extraCount = 0;
        TextureInstance* textures[10] = {};
        int textureCount = 0;
        const TextureInstanceArray* tiles = nullptr;    // of raster images
        const std::vector<float>* tilePlaces = nullptr; // column and row of each
        TextureInstance* maps[kMaxMaterialMaps] = {};   // of materials, besides the texture
        std::array<SolidPattern, 1 + kMaxMaterialMaps> patterns{};
    };

    // As std140 lays it out.
    struct Light {
        float4 position;    // w: 0 for a distant light
        float4 direction;   // w: cosine at the hotspot
        float4 colour;      // w: cosine at the falloff
        float4 specular;    // w: range
        float4 attenuation; // w: size of a pixel of the shadow map at the distance 1
        float4 shadow;      // 1, or -1 for a cube map; range, how the map is read
        float4 web;         // the layer of how it spreads, -1: evenly
    };
    struct Shadow {
        ADevMatrix place; // eye space to the texture's pixels and the depths in them, or to the world around the light
        float4 map; // the corner of its cell, its layer and its edge in pixels; of a cube: the layer, the cells in
                    // a row of it, the first of them, the edge
    };
    struct LightHead {
        float4 ambient;
        int count = 0;
        int shadowed = 0; // the first ones
        int unused[2] = {};
        ADevMatrix world; // from eye space
    };
    template <int Most>
    struct LightBlock {
        LightHead head;
        Light lights[Most];
        Shadow shadows[Most];
    };

    // Whether the current context draws on the processor, where other things take time than on a graphics card. With
    // GS_AS_GRAPHICS_CARD in the environment never: so tests run what cards run.
    static bool IsSoftware();
    // Of a vertex, geometry or fragment shader.
    static std::string Source(const Key& key, std::uint32_t stage);
    // The program's name in the current context; 0 when OpenGL refuses it.
    static std::uint32_t Link(const Key& key);
    static void Collect(Values& values, ADrawContext& context, StockEffect& effect, EffectInstance& instance,
                        const SimpleMesh& mesh, std::uint32_t fields);
};

} // namespace VYR::Devices
