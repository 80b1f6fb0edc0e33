// What the attribute context says about materials, lighting and the place in the world.
#include "common/GsDiagnosticSwitches.h"
#include "drawthread/GsDrawThread.h"
#include "rendernodes/GsAttributeContext.h"

#include "render/device/IRenderEffect.h"
#include "render/device/VertexFormat.h"
#include "scene/GsViewState.h"
#include "scene/state/GsColorResolution.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>

namespace {

// The shader kinds that this file tells apart. A shader of none of these kinds falls to the
// default branches: opacity 0 in surfaceOpacity, and in lighting a diffuse that is the face
// colour.
constexpr int kColorShader = 1, kPlainMaterial = 2, kLitColor = 3, kFullMaterial = 4;
constexpr int kNoPixels = 3;
constexpr uint32_t kTextureUsage = 2;

/// Colours of materials count in steps of a byte.
GsRgb quantized(const KV_Color& color) {
    // The factor lies just below 256, so 1.0 gives 255 and not 256, which the mask would turn into
    // 0. A value of 0.5 gives 127.995, cut to 127, and comes back as 127/255, about 0.498.
    const auto part = [](float value) { return float(int32_t(value * 255.99f) & 0xFF) / 255.0f; };
    return {part(color.red), part(color.green), part(color.blue)};
}

} // namespace

const GsMaterial* GsAttributeContext::ownMaterial() const {
    // The answer is kept for the life of the context, null included, so the flag and not the
    // pointer tells whether the search was done. The groups noted by the first call stay in
    // m_reads, so later calls need not note them again.
    if (m_knowsMaterial)
        return m_material;
    m_knowsMaterial = true;
    const auto* found = showsMaterials() ? static_cast<const GsMaterial*>(material()) : nullptr;
    // A plain material counts as none. shader() then falls back to the record of the rendition.
    return m_material = found && !found->isPlain() ? found : nullptr;
}

float GsAttributeContext::colorAlpha() const {
    const GsAttributeBundle::CommonAttributes& attributes = common(kColor);
    GsColorValue color = attributes.color;
    // The block comes before the layer, because the block's colour may itself be by layer and is
    // then resolved by the next step. In the other order such a colour would end as opaque.
    if (color.kind == GsColorValue::kByBlock)
        color = attributes.byBlockColor;
    if (color.kind == GsColorValue::kByLayer)
        color = attributes.byLayerColor;
    // Palette colours have no alpha of their own here; it is the top byte of the resolved
    // 0xAARRGGBB value.
    if (color.kind == GsColorValue::kIndexed)
        return float(colorIndexToRgba(m_view, color.index()) >> 24) / 255.0f;
    // A true colour with alpha 128 gives about 0.502. A kind that is still unresolved at this
    // point counts as opaque.
    return color.kind == GsColorValue::kTrueColor ? float(color.alpha()) / 255.0f : 1.0f;
}

/// What the material says of it, or the colour.
float GsAttributeContext::surfaceOpacity() const {
    switch (shader().kind()) {
    case kColorShader:
    case kLitColor:
        return colorAlpha();
    case kPlainMaterial:
        return shader()->opacity;
    case kFullMaterial:
        // For an extended record the entity's colour decides, just as lighting() takes the face
        // colour for it.
        return shader()->extended ? colorAlpha() : shader()->opacity;
    default:
        return 0.0f;
    }
}

// Works in three layers: the switch takes colours from the shader's kind, then the visual style
// may put the face colour or its own highlight over them, and last the shine decides whether the
// specular colour survives. Later steps overwrite earlier ones, so their order matters.
GsAttributeContext::Lighting GsAttributeContext::lighting() {
    const bool basic = usesBasicShading();
    const float highlight = basic && style().prop3Bit1 ? style().prop5Level : 0.0f;
    const GsRgb highlightColor = highlight > 0 ? GsRgb{1, 1, 1} : GsRgb{};

    Lighting result;
    GsRgb face = followed(&GsAttributeContext::faceColor);
    // In these modes of the style the face colour wins over colours recorded in the material. The
    // plain material gives way in the switch, the lit colour after it.
    const bool faceColorHolds = style().prop2Mode >= 3 && style().prop2Mode <= 5;
    const int kind = shader().kind();
    // Kind 0 is not asked for a record, so its shine starts at 0.
    float shine = kind != 0 ? shader()->shininess : 0.0f;
    switch (kind) {
    case kColorShader:
        result = {face, quantized(shader()->diffuse), quantized(shader()->diffuse), {}, 1.0f};
        break;
    case kPlainMaterial:
        if (!faceColorHolds)
            face = quantized(shader()->ambient);
        result = {face, quantized(shader()->diffuse), quantized(shader()->specular), {}, 1.0f};
        break;
    case kLitColor:
        result = {quantized(shader()->ambient), quantized(shader()->diffuse), quantized(shader()->diffuse), {}, 1.0f};
        break;
    case kFullMaterial:
        if (shader()->extended) {
            result = {face, face, {}, {}, 1.0f};
            // Without shine the specular colour is cleared at the end, unless basic shading brings
            // in the style's own power below.
            shine = 0;
        } else {
            // A material of the entity works out its channel colours on top of the face colour;
            // otherwise the colours recorded in the shader are used.
            const auto colorOf = [&](GsMaterial::ColorChannel channel, const KV_Color& recorded) {
                return quantized(ownMaterial() ? ownMaterial()->colorOn(channel, {face[0], face[1], face[2]})
                                               : recorded);
            };
            result = {colorOf(GsMaterial::kAmbient, shader()->ambient), face,
                      colorOf(GsMaterial::kSpecular, shader()->specular), quantized(shader()->emissive), 1.0f};
        }
        break;
    default:
        result.diffuse = face;
        break;
    }
    if (faceColorHolds && kind == kLitColor)
        result.ambient = result.diffuse = result.specular = face;
    // With basic shading the style's highlight replaces the shine of the material, unless the
    // entity's own material shines by itself. This has to follow the step above, which would
    // otherwise put the face colour over the highlight.
    if (basic && !(ownMaterial() && ownMaterial()->shinesByItself())) {
        shine = style().prop5Power;
        result.specular = highlightColor;
        if (kind == kColorShader || kind == kPlainMaterial)
            result.diffuse = highlightColor;
    }
    // A shine of 20 gives 80, and from 32 upwards the result stays at 128. At 1 or below the
    // surface is dull: specular turns black and shininess keeps the value set by the switch or its
    // default, 1.
    if (shine > 1.0f)
        result.shininess = std::min(4 * shine, 128.0f);
    else
        result.specular = {};
    return result;
}

uint32_t GsAttributeContext::zebraMode() const {
    // Values 1 and 2 are renumbered to 2 and 0, 3 to 5 pass unchanged, and anything else, 0
    // included, becomes 1.
    switch (const uint32_t mode = style().prop58Value) {
    case 1:
        return 2;
    case 2:
        return 0;
    case 3:
    case 4:
    case 5:
        return mode;
    default:
        return 1;
    }
}

float GsAttributeContext::materialOpacity() const {
    // Returns before shader() is asked, so lines don't note the material group here and a change
    // of material doesn't make them stale on this account.
    if (m_areas == kLines)
        return 1.0f;
    const int kind = shader().kind();
    return showsMaterials() && (kind == kPlainMaterial || kind == kFullMaterial) ? shader()->opacity : 1.0f;
}

veltrane::platform::assets::IAssetInstance* GsAttributeContext::materialAsset() const {
    // With basic shading the asset is of use only to the ray tracer; for other output the caller
    // gets null.
    if (shader().kind() != kFullMaterial || (usesBasicShading() && !isInteractiveRender()))
        return nullptr;
    return shader()->extended.asset();
}

GsDrawable* GsAttributeContext::material() const { return materialOf(common(kMaterial).material); }

bool GsAttributeContext::usesBasicShading() const {
    if (!showsMaterials() || shader().kind() != kFullMaterial)
        return true;
    // A full material still counts as basic when none of its channels has a texture.
    return std::ranges::none_of(shader()->channels, [](const auto& map) { return map.texture.kind() != 0; });
}

const GsMapper* GsAttributeContext::entityMapper() const {
    // What holds for "no mapper" is one, too.
    const auto* mapper = static_cast<const GsMapper*>(uncommon(kMaterial).mapper);
    return mapper && !(mapper->toHostMapper() == ZxGiMapper::kIdentity) ? mapper : nullptr;
}

KV_Texture GsAttributeContext::surfaceTexture() const {
    if (!showsTextures() || !ownMaterial())
        return {};
    // Without a current node the texture is asked for with object id 0.
    const GsNode* node = currentNode();
    return ownMaterial()->surfaceTexture(m_view.materialSet(), node ? node->objectId().value() : 0);
}

KV_Shared_Image GsAttributeContext::shaderImage() const {
    const KV_Texture texture = surfaceTexture();
    // An image of the kind kNoPixels gives the same empty handle as no image at all.
    return texture && texture->image && texture->image->information_kind() != kNoPixels ? texture->image
                                                                                        : KV_Shared_Image();
}

bool GsAttributeContext::needsTextureCoordinates(VYR::Devices::EffectInstance* effect) const {
    if (!showsTextures())
        return false;
    // A given effect decides alone, by the vertex format it requires; without a format the answer
    // is no. Only when there is no effect do the asset and the image count.
    if (effect) {
        const VYR::Devices::AVertexFormat* format = GsDrawThread::getRequiredVertexFormat(*effect);
        return format && format->Field(kTextureUsage);
    }
    return materialAsset() || shaderImage();
}

// Place

const VYR::Objects::Matrix4<double>& GsAttributeContext::worldMatrix() {
    noteRead(kTransform);
    const KV_Matrix& matrix = m_view.transforms().refreshStackProduct(m_view.parameters());
    // A missing matrix, or one whose flags are 0, gives the default matrix and skips the copying
    // of elements.
    if (!matrix || matrix->flags() == 0) {
        m_worldMatrix = {};
        return m_worldMatrix;
    }
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            m_worldMatrix.m[row][column] = matrix->element(row, column);
    // Refers to the member, which the next call overwrites; whoever needs the matrix longer than
    // the context must copy it.
    return m_worldMatrix;
}

VYR::Objects::AutoPtr<VYR::Objects::SharedMatrix> GsAttributeContext::sharedWorldMatrix() {
    return new VYR::Objects::SharedMatrix(VYR::Objects::ADevMatrix(worldMatrix()));
}
