#pragma once

#include "common/GsColorMath.h"
#include "render/Forward.h"
#include "render/objects/AutoPtr.h"

#include <cstdint>

class GsAttributeContext;
class KV_Shared_Image;
class KV_Texture;
struct GsGradient;
struct GsNodeBuilderContext;

// Effect instances of the render library for what the attribute context says. Equal settings share one instance, and a
// drawable that looks like one of the last gets its instance without any search. Null without a device. Any thread.

/// Where an effect takes its colour from.
enum GsVertexColors : uint32_t {
    kNoVertexColors = 0, ///< from the render node's attachments
    kVertexColors = 1,
    kVertexColorsAndAlpha = 2,
};

using GsEffect = VYR::Objects::AutoPtr<VYR::Devices::EffectInstance>;

/// Lines; see GsLineOption. Vertex colours count only for lines without a colour of their own.
GsEffect acquireLineEffect(GsNodeBuilderContext& builder, GsAttributeContext& context, uint32_t lineOptions,
                           uint32_t vertexColors, bool colorIsUnset);
/// Unlit.
GsEffect acquireVertexColorSolidEffect(GsAttributeContext& context, uint32_t lineOptions, uint32_t vertexColors,
                                       bool drawOrderZ);
GsEffect acquireSolidColorEffect(GsAttributeContext& context, uint32_t lineOptions, const GsRgb& color, float opacity);
GsEffect acquireTexturedSolidEffect(GsAttributeContext& context, uint32_t vertexColors);

/// Lit faces, by the style's shading model.
GsEffect acquireStockEffect(GsNodeBuilderContext& builder, GsAttributeContext& context, uint32_t vertexColors,
                            bool preferMaterial);
GsEffect acquireMaterialEffect(GsNodeBuilderContext& builder, GsAttributeContext& context, uint32_t vertexColors,
                               bool advanced);
GsEffect acquireBasicMaterialEffect(GsAttributeContext& context, uint32_t vertexColors);
GsEffect acquireGoochEffect(GsAttributeContext& context, uint32_t vertexColors);
GsEffect acquireZebraEffect(GsAttributeContext& context);

/// For texts, whose effect is an attachment. False without one.
bool takeTextEffectInstance(VYR::Objects::AAttachable& text, GsEffect& effect);

/// With a factor between 0 and 1 both colours fade towards the other colour.
GsEffect acquireGradientEffect(const GsGradient& gradient, float factor, bool drawOrderZ, const GsRgb& fadeColor,
                               bool useFadeColor, float opacity);

/// The plain colour of highlights: blue, or the one that stands out from the background.
GsEffect acquireHighlightEffect(GsAttributeContext& context, bool hostColor, bool isFlat);

/// Those of materials that have gone, with the effects that show them.
void dropUnusedMaterialPictures();
/// Null for an image without pixels.
VYR::Objects::AutoPtr<VYR::Devices::TextureInstance> createTextureInstanceFromImage(const KV_Shared_Image& image);
/// Placement and tiling of the material's texture.
void applyMapperToTextureInstance(VYR::Devices::TextureInstance* instance, const KV_Texture& mapper);
