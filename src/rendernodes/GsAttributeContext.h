#pragma once

#include "drawables/primitives/GsLinePen.h"
#include "render/geometry/Matrix4.h"
#include "rendernodes/styles/GsLinePatterns.h"
#include "scene/state/GsAttributeBundle.h"
#include "scene/state/GsRendition.h"
#include "scene/state/GsTraitsStack.h"
#include "shading/GsMaterial.h"
#include "worlds/GsLayerColorContext.h"

#include <string>
#include <vector>

struct GsClipSet;
class GsDeviceState;
class GsLinetypeNode;
class GsSceneModel;
class GsNode;
class GsViewState;
namespace veltrane::platform::assets {
class IAssetInstance;
}

/// What applies to the drawable that is being turned into a render node: the attribute state of the view's walk, its
/// visual style, shader, view and device, in the words of the node builders. A builder makes one on its stack and asks;
/// nothing is changed by it. What was asked for is what the node depends on. Main thread.
class GsAttributeContext {
public:
    explicit GsAttributeContext(GsViewState& view);
    GsAttributeContext(const GsAttributeContext&) = delete;

    /// The attribute groups (GsTraitsStack::AttributeGroup) that were read so far. When one of them changes, whatever
    /// was made from the answers is stale.
    uint32_t reads() const { return m_reads; }
    /// Notes what a builder reads without the context.
    void noteRead(uint32_t groups) const { m_reads |= groups; }

    GsViewState& drawContext() const { return m_view; }
    const GsVisualStyleProps& visualStyleData() const { return uncommon(kVisualStyle).style().value; }

    // Colours. Asking for one also notes how it comes about, for the three questions after them.
    GsRgb entityColor();
    GsRgb edgeColor();
    GsRgb faceColor();
    /// One of these for a node that follows the layer's colour and the view's by itself (applyColorAttachments): their
    /// changes don't make it stale.
    GsRgb followed(GsRgb (GsAttributeContext::*color)());
    /// 0xAARRGGBB
    uint32_t resolve(const GsColorValue& color) const;
    /// Styles change the colours that faces and vertices have of their own like that of the entity: all show the face
    /// colour, or each is changed for itself.
    bool facesShareColor() const;
    /// Whether an edge shows a colour that it has of its own. One that only follows the layer or the block gives way to
    /// a style that has a colour for edges.
    bool showsOwnEdgeColor(const GsColorValue& color) const;
    struct ColorChange {
        uint32_t mode = 0; ///< tinted or desaturated, else 0
        GsRgb tint = {};
        float fade = 1.0f; ///< what is left towards the background
        GsRgb background = {};
        bool operator==(const ColorChange&) const = default;
        GsRgb of(GsRgb color) const;
    };
    ColorChange colorChange() const;
    GsRgb plotStyleColor();
    const GsColorMix& overrideState() const { return m_mix; }
    bool isColorByLayer() const;
    /// Palette index of the last colour, or 0xFFFFFFFF.
    uint32_t overrideColorIndex() const;

    /// Areas that no edges surround would vanish in styles that give faces the background's colour, so they keep
    /// theirs. Letters also keep it on faces in styles that give all of these one, and are never seen through, unless
    /// the entity is.
    /// Materials mean nothing to lines.
    enum Areas { kFaces, kWithoutEdges, kLetters, kLines };
    void setAreas(Areas areas) { m_areas = areas; }
    bool facesTakeBackgroundColor() const { return style().prop2Mode == 2 && m_areas == kFaces; }
    /// Unlit, they show nothing themselves.
    bool facesOnlyHide() const { return facesTakeBackgroundColor() && style().prop1Level == 0; }
    bool facesTakeOneColor() const {
        return style().prop2Mode == GsColorMix::kMono && (m_areas == kFaces || m_areas == kWithoutEdges);
    }

    bool colorIsUnset() const { return isEdgePrimitive() ? edgeColorIsUnset() : entityColorIsUnset(); }
    /// The style's colour of edges counts only where it is switched on.
    bool edgeColorIsUnset() const {
        return !style().prop14Bit8On || style().prop15SecondColor.kind == GsColorValue::kNone;
    }
    bool entityColorIsUnset() const { return common(kColor).color.value.kind == GsColorValue::kNone; }
    GsRgb backgroundColor() const;

    // Transparency
    float opacity() const;
    /// How much faces and lines stand out from the background: fading of the style, the layer and external references.
    float faceOpacity() const;
    /// Of a lit face, material included.
    float shadedOpacity();
    float materialOpacity() const;

    // Edges and silhouettes
    /// 0 for what isn't an edge.
    uint32_t edgePrimitiveKind() const { return bundle().lessCommon().drawPass; }
    bool isEdgePrimitive() const { return edgePrimitiveKind() == 1 || edgePrimitiveKind() == 2; }
    float edgeStyleScale() const { return style().prop16Factor; }
    bool hasEdgeModifiers() const {
        return edgeModifier1() || edgeModifierByte() || edgeModifier8() || edgeModifier4();
    }
    bool edgeModifier1() const { return style().facetEdgeStyle & GsVisualStyleProps::kJitter; }
    uint32_t edgeModifierAmountA() const { return style().jitterAmount; }
    bool edgeModifierByte() const { return style().prop14Bit1On; }
    float edgeModifierValue() const { return int16_t(style().prop18Value); }
    bool edgeModifier8() const { return style().facetEdgeStyle & GsVisualStyleProps::kEdgeBit8; }
    std::wstring extendedStyleName() const;
    float texturedStrokeWidth() const { return uncommon(kVisualStyle).extendedStyle().value.globalEffect().factor; }
    bool edgeModifier4() const { return style().facetEdgeStyle & GsVisualStyleProps::kWiggle; }
    uint32_t edgeModifierAmountB() const { return style().wiggleAmount; }
    GsRgb hiddenEdgeColor() const { return rgb(style().prop10Color); }
    bool hasHiddenEdgeColor() const { return style().prop10Color.kind > GsColorValue::kByLayer; }
    bool showsHiddenEdges() const { return style().prop8Bit4On && edgeModel() != 0; }
    /// 0 none, 1 isolines, 2 facet edges.
    uint32_t edgeModel() const {
        return style().flags & GsVisualStyleProps::kIsolines ? 1 : style().flags & GsVisualStyleProps::kFacetEdges;
    }
    bool hasSilhouettes() const { return style().prop8Bit1 || haloGap() >= 1; }
    GsRgb silhouetteColor() const;
    /// In pixels.
    int16_t silhouetteWidth() const;
    int32_t haloGap() const { return int32_t(style().prop22Value); }
    bool showsIntersectionEdges() const { return style().prop8Bit8On; }
    bool intersectionColorIsUnset() const { return style().prop9Color.kind == GsColorValue::kNone; }
    GsRgb intersectionEdgeColor() const { return rgb(style().prop9Color); }
    uint32_t intersectionEdgeLinePattern() const { return style().prop12Pattern; }

    // Lines
    float linetypeScale() const;
    /// The linetype in force has no dashes.
    bool layerLinetypeFlag() const;
    /// The linetype is drawn by styles, not as single dashes.
    bool elaborateLinetype() const { return common(kLinetype).elaborateLinetype; }
    bool bundleFlagA() const; ///< dashes run on over the corners
    bool bundleFlagB() const; ///< a closed loop
    /// Of the linetype in force.
    std::wstring layerName() const;
    const GsLinetypeNode* linetypeNode() const;
    /// Dashes keep their size on the screen.
    bool layerFlag8() const;
    bool hasLinePattern() const { return !edgeLinetypeName().empty(); }
    /// Of the pattern that the entity or its plot style gives lines in place of a linetype; 0 is continuous.
    uint32_t linePattern() const { return uncommon(kLinetype).linePattern; }
    std::wstring edgeLinetypeName() const { return linePatternOf(uncommon(kLinetype).linePattern).name; }
    float lineWeightPixels() const;
    /// The companion 1 says that the weight is in pixels.
    GsLineWeightValue lineWeight() const;
    bool hasLineWeight() const;
    /// Lines that are thin here may differ on finer paper.
    bool showsTrueWeights() const;
    /// In force. Lines that are thin anyway have the same, whatever their weight.
    GsLinePen linePen() const;
    /// What the node draws its lines with, when they differ; else empty.
    const std::vector<GsLinePen>& pens() const { return m_pens; }
    void setPens(const std::vector<GsLinePen>& pens) { m_pens = pens; }

    // Plot style
    bool hasPlotStyle() const { return plotStyle() != nullptr; }
    bool plotStyleOverridesColor() const;
    uint32_t plotStyleLineCap() const;
    uint32_t plotStyleLineJoin() const;

    // Shading
    bool isUnlit() const { return style().prop0Model == 0 || style().prop1Level == 0 || lightSwitch() == 0; }
    bool isFaceted() const { return style().prop1Level == 1; }
    bool isPerPixelLit() const { return style().prop1Level == 3; }
    bool isRealisticShading() const { return style().prop0Model == 1; }
    bool isGoochShading() const { return style().prop0Model == 2; }
    bool isZebraShading() const { return style().prop0Model == 3; }
    uint32_t lightSwitch() const { return uncommon(kLights).lightSwitch; }
    uint32_t rasterizerMode() const;
    /// Colours of the lit surface and how it shines. Where they are the face's colour, that counts as followed.
    struct Lighting {
        GsRgb ambient = {}, diffuse = {}, specular = {}, emissive = {};
        float shininess = 1.0f;
    };
    Lighting lighting();
    GsRgb ambientColor() { return lighting().ambient; }
    float shininess() { return lighting().shininess; }
    uint32_t zebraMode() const;
    float zebraParameterA() const { return style().prop60Value; }
    float zebraParameterB() const { return style().prop59Value; }
    GsRgb zebraColorA() const { return rgb(style().prop61Color); }
    GsRgb zebraColorB() const { return rgb(style().prop62Color); }

    // Materials
    bool showsMaterials() const { return style().prop25Mode != 0; }
    bool showsTextures() const { return showsTextures(style()) && !facesOnlyHide(); }
    static bool showsTextures(const GsVisualStyleProps::MiscData& style) { return style.prop25Mode > 1; }
    /// Of the material in force, or of the view.
    const KV_Shader& shader() const {
        noteRead(kMaterial);
        return ownMaterial() ? ownMaterial()->record() : m_rendition.shader();
    }
    /// Null for surfaces that look as if there were no material.
    const GsMaterial* ownMaterial() const;
    /// How the entity wants pictures to lie, whatever the material says; null when it doesn't care.
    const GsMapper* entityMapper() const;
    veltrane::platform::assets::IAssetInstance* materialAsset() const;
    /// The material drawable in force, or null.
    GsDrawable* material() const;
    bool usesBasicShading() const;
    /// What lies on the surface; empty without textures.
    KV_Texture surfaceTexture() const;
    KV_Shared_Image shaderImage() const;
    /// With an effect: whether it reads any.
    bool needsTextureCoordinates(VYR::Devices::EffectInstance* effect = nullptr) const;

    // Place
    /// Model to world, for row vectors.
    const VYR::Objects::Matrix4<double>& worldMatrix();
    VYR::Objects::AutoPtr<VYR::Objects::SharedMatrix> sharedWorldMatrix();
    /// How the transform depends on the view: 1 plain, 2, 4, 8, 16 for the kinds of positions.
    uint32_t viewTransformMask() const {
        noteRead(kTransform);
        return bundle().lessCommon().transformMode;
    }
    const GsClipSet* clipSet() const;

    // Highlighting
    bool isHighlighted() const { return bundle().uncommon().highlighted; }
    /// The highlight style of the view, 0 to 6.
    uint32_t viewDrawMode() const;
    /// Highlights follow the device's settings.
    bool usesDeviceColor() const;
    float constantFactorA() const { return 0.3f; }
    float constantFactorB() const { return 0.45f; }
    /// The device's highlight settings: colour index, pattern, width and a flag.
    uint32_t deviceColorIndex() const;
    GsRgb deviceColor() const;
    uint32_t deviceSettingB() const;
    uint32_t deviceSettingC() const;
    bool deviceSettingFlag() const;

    // Selection, layers, shadows
    uint32_t selectionFlags() const { return bundle().common().selectionFlags; }
    uint32_t selectionFlags2() const { return bundle().common().selectionMarker; }
    uint32_t selectionFlags3() const { return bundle().common().selectionMarkerExtra; }
    uint32_t shadowFlags() const { return common(kSurface).shadowMode; }
    uint64_t layerId() const { return bundle().common().layerId; }
    /// Shown: neither its layer nor a switched-off rollover hides it.
    bool isLayerFlag1Active() const;
    bool isLayerFlag10Clear() const { return !(common(kLayerState).layerState & GsAttributeBundle::kHidden); }

    // View, device and node
    /// The output is no off-screen picture.
    bool renditionModeIsNotOne() const;
    double modelScale() const;
    /// Views have their order in worlds of their own.
    bool usesDrawOrderZ() const { return false; }
    /// The ray tracer draws the view.
    bool isInteractiveRender() const;
    bool fontKerningDisplay() const;
    /// The scene node being drawn, or null.
    GsNode* currentNode() const;
    bool nodeHasFlag8() const;   ///< a 2D solid
    bool nodeHasFlag200() const; ///< a 3D solid
    bool nodeHasFlag100() const; ///< a subdivision mesh
    bool showsFaces() const { return style().flags & GsVisualStyleProps::kFacesShown; }
    /// A solid or subdivision mesh in a style without faces: there is nothing but its edges.
    bool isWireSolid() const { return !showsFaces() && (nodeHasFlag200() || nodeHasFlag100()); }

private:
    using enum GsTraitsStack::AttributeGroup;

    // The state in force. Each field is read as part of the group that GsTraitsStack compares it with; the primitive's
    // own words have none.
    const GsAttributeBundle& bundle() const;
    const GsAttributeBundle::CommonAttributes& common(GsTraitsStack::AttributeGroup group) const {
        noteRead(group);
        return bundle().common();
    }
    const GsAttributeBundle::UncommonAttributes& uncommon(GsTraitsStack::AttributeGroup group) const {
        noteRead(group);
        return bundle().uncommon();
    }
    const GsVisualStyleProps::MiscData& style() const { return visualStyleData().misc(); }
    GsRgb rgb(const GsColorValue& color) const { return unpackRgb(resolve(color)); }
    bool overrideColor(GsRgb& color);
    GsRgb ownColor();
    GsRgb surfaceColor();
    void note(const GsColorValue& first, uint32_t mode = GsColorMix::kFirst, const GsColorValue& second = {});
    GsRgb faded(GsRgb color);
    float colorAlpha() const;
    float surfaceOpacity() const;
    const GsPlotStyleAttributes* plotStyle() const;
    const GsDeviceState* device() const;

    GsViewState& m_view;
    const GsRendition m_rendition; ///< in force when the context was made
    mutable const GsMaterial* m_material = nullptr;
    mutable bool m_knowsMaterial = false;
    mutable uint32_t m_reads = 0;
    bool m_isFollowed = false; ///< the colour being asked for follows layer and view
    GsColorMix m_mix;
    Areas m_areas = kFaces;
    std::vector<GsLinePen> m_pens;
    VYR::Objects::Matrix4<double> m_worldMatrix;
};
