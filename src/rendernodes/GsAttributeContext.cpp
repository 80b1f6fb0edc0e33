/*
 * Works out how the current drawable is to look: colours, opacity, line pens, plot style and
 * highlighting, from the view's traits, its walk, the device and the visual style. Colour methods
 * do more than return a colour: they report through noteRead which inputs they used, and leave in
 * m_mix which colours and mode went into the result. isColorByLayer and overrideColorIndex read
 * m_mix, so they answer for the colour asked last. m_isFollowed is set by followed and holds some
 * of the reports back.
 */
#include "rendernodes/GsAttributeContext.h"

#include "common/GsClipSet.h"
#include "common/GsHostColors.h"
#include "drawables/attributes/GsAttributes.h"
#include "drawables/attributes/GsPlotStyles.h"
#include "host/Spanlet.h"
#include "host/ZxGiLineAttrUtils.h"
#include "scene/GsDeviceState.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsNodeFlags.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/state/GsColorResolution.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>

namespace {

using Common = GsAttributeBundle::CommonAttributes;

constexpr uint32_t kPixelWeight = 1;

const ZxGiLineAttributes* lineAttributesOf(const GsPlotStyleAttributes* style) {
    return style ? style->lineAttributes() : nullptr;
}

} // namespace

GsAttributeContext::GsAttributeContext(GsViewState& view)
    : m_view(view), m_rendition(view.walk().renditions.empty() ? GsRendition() : view.walk().renditions.back()) {}

const GsAttributeBundle& GsAttributeContext::bundle() const { return m_view.traits().bundle(); }
const GsDeviceState* GsAttributeContext::device() const { return m_view.deviceState(); }

// Colours

uint32_t GsAttributeContext::resolve(const GsColorValue& color) const {
    constexpr uint8_t kViewColor = 7;
    const Common& attributes = bundle().common();
    // shown is traced from kNone or by block to by layer just to report reads; the answer comes
    // from resolveColor with the colour as given. A kNone colour whose attribute is by layer, on a
    // layer with index 7, reports kColor, kResolvedColor and kViewColors, but of these only kColor
    // while m_isFollowed is on.
    GsColorValue shown = color;
    if (color.kind == GsColorValue::kNone) {
        noteRead(kColor);
        shown = attributes.color;
    } else if (color.kind == GsColorValue::kByBlock) {
        noteRead(kResolvedColor);
        shown = attributes.byBlockColor;
    }
    // A by-block colour is reported in full even under followed.
    const bool isFollowed = m_isFollowed && color.kind != GsColorValue::kByBlock;
    if (shown.kind == GsColorValue::kByLayer) {
        if (!isFollowed)
            noteRead(kResolvedColor);
        shown = attributes.byLayerColor;
    }
    if (!isFollowed && shown.kind == GsColorValue::kIndexed && shown.index() == kViewColor)
        noteRead(kViewColors);
    return resolveColor(m_view, color);
}

// The flag holds for this one call, and surfaceColor may drop it sooner.
GsRgb GsAttributeContext::followed(GsRgb (GsAttributeContext::*color)()) {
    m_isFollowed = true;
    const GsRgb answer = (this->*color)();
    m_isFollowed = false;
    return answer;
}

GsRgb GsAttributeContext::backgroundColor() const {
    noteRead(kViewColors);
    const GsViewRectangle::Color& color = m_view.frameColors().background;
    return unpackRgb(uint32_t(color.red) << 16 | uint32_t(color.green) << 8 | color.blue);
}

// Sets all three parts, so a later call wipes the mode and second colour of an earlier one; fade
// and background stay.
void GsAttributeContext::note(const GsColorValue& first, uint32_t mode, const GsColorValue& second) {
    m_mix.first = first;
    m_mix.mode = mode;
    m_mix.second = second;
}

GsRgb GsAttributeContext::faded(GsRgb color) {
    m_mix.fade = faceOpacity();
    // The background is asked for only when it shows through, which spares opaque colours the
    // report of kViewColors.
    m_mix.background = m_mix.fade < 1 ? backgroundColor() : GsRgb{};
    blendColor(m_mix.fade, m_mix.background, color);
    return color;
}

/// A colour that the plot style or the visual style puts in place of all others.
bool GsAttributeContext::overrideColor(GsRgb& color) {
    // The plot style goes before the visual style, and callers return either without fading it.
    if (plotStyleOverridesColor()) {
        color = plotStyleColor();
        return true;
    }
    if (!style().prop51Set)
        return false;
    const GsColorValue& own = style().prop51Color;
    note(own.kind == GsColorValue::kNone ? common(kColor).color.value : own);
    color = rgb(own);
    return true;
}

/// The drawable's colour before styles fade or tint it.
GsRgb GsAttributeContext::ownColor() {
    const Common& attributes = common(kColor);
    if (attributes.colorByLayer && !m_isFollowed)
        noteRead(kResolvedColor);
    // Noted as by layer whatever value attributes.color holds, since isColorByLayer looks for that
    // kind.
    note(attributes.colorByLayer ? GsColorValue::byLayer() : attributes.color.value);
    return rgb(attributes.color);
}

/// Faces have the material's colour where it has one, and else some of their own.
GsRgb GsAttributeContext::surfaceColor() {
    const GsMaterial* material = m_areas == kLetters ? nullptr : ownMaterial();
    if (!material || !material->changesColor(GsMaterial::kDiffuse))
        return ownColor();
    m_isFollowed = false; // mixed with the material's, no colour follows
    // ownColor reports reads, so it is asked only if the material has no diffuse colour of its own
    // to use.
    const GsRgb own = material->hasOwnColor(GsMaterial::kDiffuse) ? GsRgb{} : ownColor();
    const KV_Color on = material->colorOn(GsMaterial::kDiffuse, {own[0], own[1], own[2]});
    const GsRgb color{on.red, on.green, on.blue};
    const uint32_t argb = packColor(color, 1.0f);
    // This replaces the note that ownColor left: the mixed colour is neither by layer nor an
    // index.
    note(GsColorValue::trueColor(uint8_t(argb >> 16), uint8_t(argb >> 8), uint8_t(argb)));
    return color;
}

GsRgb GsAttributeContext::entityColor() {
    GsRgb color;
    return overrideColor(color) ? color : faded(ownColor());
}

GsRgb GsAttributeContext::edgeColor() {
    GsRgb color;
    if (overrideColor(color))
        return color;
    if (!style().prop14Bit8On)
        return entityColor();
    const GsColorValue& own = style().prop15SecondColor;
    if (own.kind == GsColorValue::kNone)
        return faded(ownColor());
    note(own);
    return faded(rgb(own));
}

// Sources are tried in order: override, background, one colour for all, then the surface with tint
// or desaturation. Fading comes last and so covers all but the override.
GsRgb GsAttributeContext::faceColor() {
    GsRgb color;
    if (overrideColor(color))
        return color;
    const GsColorValue& mono = style().prop6Color;
    const uint32_t mode = style().prop2Mode;
    if (facesTakeBackgroundColor()) {
        color = backgroundColor();
        const uint32_t argb = packColor(color, 1.0f);
        note(GsColorValue::trueColor(uint8_t(argb >> 16), uint8_t(argb >> 8), uint8_t(argb)));
    } else if (facesTakeOneColor()) {
        note({}, mode, mono);
        color = rgb(mono);
    } else {
        // Has to run before the notes below, as it leaves in m_mix.first the colour that they keep
        // beside the mode.
        color = surfaceColor();
        if (mode == GsColorMix::kTint) {
            note(m_mix.first, mode, mono);
            color = cachedTintedColor(color, rgb(mono));
        } else if (mode == GsColorMix::kDesaturate) {
            note(m_mix.first, mode);
            color = cachedDesaturatedColor(color);
        }
    }
    return faded(color);
}

// Goes with the branches of faceColor: a source added there that ignores the drawable's colour
// belongs here as well.
bool GsAttributeContext::facesShareColor() const {
    return plotStyleOverridesColor() || style().prop51Set || facesTakeOneColor() || facesTakeBackgroundColor() ||
           (m_areas != kLines && ownMaterial() && ownMaterial()->hasOwnColor(GsMaterial::kDiffuse));
}

// Relies on the order of the kinds. Once no override is in force, those from kIndexed on show in
// any case, the ones before it only while prop14Bit8On is off.
bool GsAttributeContext::showsOwnEdgeColor(const GsColorValue& color) const {
    return color.kind != GsColorValue::kNone && !plotStyleOverridesColor() && !style().prop51Set &&
           (color.kind >= GsColorValue::kIndexed || !style().prop14Bit8On);
}

// Takes the tint, desaturation and fade of faceColor out as plain values, so that ColorChange::of
// can apply them to many colours without the context. Lines get the fade alone.
GsAttributeContext::ColorChange GsAttributeContext::colorChange() const {
    ColorChange change;
    const uint32_t mode = style().prop2Mode;
    if (m_areas != kLines && (mode == GsColorMix::kTint || mode == GsColorMix::kDesaturate))
        change.mode = mode;
    if (change.mode == GsColorMix::kTint)
        change.tint = rgb(style().prop6Color);
    change.fade = faceOpacity();
    if (change.fade < 1.0f)
        change.background = backgroundColor();
    return change;
}

// Tint or desaturate first, then fade, in the order of faceColor; swapped, the background's share
// would be tinted too.
GsRgb GsAttributeContext::ColorChange::of(GsRgb color) const {
    if (mode == GsColorMix::kTint)
        color = cachedTintedColor(color, tint);
    else if (mode == GsColorMix::kDesaturate)
        color = cachedDesaturatedColor(color);
    blendColor(fade, background, color);
    return color;
}

GsRgb GsAttributeContext::plotStyleColor() {
    GsColorValue color;
    if (const GsPlotStyleAttributes* style = plotStyle())
        convertEntityColor(color, style->color);
    note(color);
    return rgb(color);
}

bool GsAttributeContext::isColorByLayer() const {
    // The second colour counts from kMono up, so the order of the modes matters here. Layer id 0
    // gives false whatever the colours are.
    const bool second = m_mix.mode >= GsColorMix::kMono && m_mix.second.kind == GsColorValue::kByLayer;
    return layerId() != 0 && (m_mix.first.kind == GsColorValue::kByLayer || second);
}

uint32_t GsAttributeContext::overrideColorIndex() const {
    // In modes other than kFirst the second colour is reported, so a tint hides the index of the
    // first. 0xFFFFFFFF stands for no index.
    const GsColorValue& color = m_mix.mode == GsColorMix::kFirst ? m_mix.first : m_mix.second;
    return color.kind == GsColorValue::kIndexed ? color.index() : 0xFFFFFFFF;
}

// Transparency

float GsAttributeContext::opacity() const {
    if (isHighlighted())
        return 1.0f;
    // Alpha 255 with a prop52Value of 0.25 gives 1 * 0.75 = 0.75; a highlighted drawable ignores
    // both.
    const float own = float(common(kColor).transparency.value.alpha()) / 255.0f;
    return style().prop52Set ? own * float(1.0 - style().prop52Value) : own;
}

// faded applies this to entity and edge colours as well, so a change here shifts them too. Factors
// 0.8, 0.5 and 0.5 give 0.2.
float GsAttributeContext::faceOpacity() const {
    return float(std::clamp(style().prop26Value * common(kFading).layerFade * common(kFading).referenceFade, 0.0, 1.0));
}

float GsAttributeContext::shadedOpacity() {
    const GsSceneModel* model = m_view.walk().model;
    // Letters, and a contrast model with order value 3, skip prop4Factor only; opacity and the
    // material can still lower the result.
    const bool opaqueFaces =
        m_areas == kLetters || (model && model->renderType() == ZxGsModel::kContrast && model->orderValue() == 3);
    const float result = opacity() * (opaqueFaces ? 1.0f : style().prop4Factor);
    return showsMaterials() ? result * surfaceOpacity() : result;
}

// Edges and silhouettes

std::wstring GsAttributeContext::extendedStyleName() const {
    const auto& text = uncommon(kVisualStyle).extendedStyle().value.globalEffect().prop54Text;
    return text ? *text : std::wstring();
}

// From a gap of 1 on, the silhouette takes the background colour; silhouetteWidth switches at the
// same value, and the two must agree.
GsRgb GsAttributeContext::silhouetteColor() const {
    return haloGap() < 1 ? rgb(style().prop15Color) : backgroundColor();
}

int16_t GsAttributeContext::silhouetteWidth() const {
    const double scale = device() ? device()->silhouetteScale() : 0;
    // Although const, the method leaves the scale in the view's device settings.
    m_view.deviceSettings().silhouetteScale = scale;
    const double gap = haloGap();
    // At scale 2, a prop21Value of 3 with gap 0 gives 6.5, cut to 6; a gap of 2 gives 9.5, cut to
    // 9.
    return int16_t(gap < 1 ? style().prop21Value * scale + 0.5 : 2 * gap * scale + 1.5);
}

// Lines

const GsLinetypeNode* GsAttributeContext::linetypeNode() const {
    noteRead(kLinetype);
    const GsNode* node = m_view.traits().top().linetypeNode;
    return node && node->isKindOf(GsDrawableType::LinetypeNode) ? static_cast<const GsLinetypeNode*>(node) : nullptr;
}

float GsAttributeContext::linetypeScale() const {
    noteRead(kLinetypeScale);
    return GsLinetypeNode::scaleInForce(m_view);
}

// True for a line without dashes. False proves that linetypeNode is not null, which linePen counts
// on.
bool GsAttributeContext::layerLinetypeFlag() const {
    const GsLinetypeNode* node = elaborateLinetype() ? linetypeNode() : nullptr;
    return !node || node->linetypeFlags() & GsLinetypeNode::kContinuous;
}

bool GsAttributeContext::bundleFlagA() const {
    noteRead(kLinetype);
    return m_view.traits().top().linetypeGeneration;
}
bool GsAttributeContext::bundleFlagB() const {
    noteRead(kLinetype);
    return m_view.traits().top().closedLoop;
}

std::wstring GsAttributeContext::layerName() const {
    const GsLinetypeNode* node = linetypeNode();
    return node ? node->name() : std::wstring();
}

bool GsAttributeContext::layerFlag8() const { return !linetypeNode() && linePattern() != 0; }

// The flagged case counts as a pixel weight of 0, which hasLineWeight turns down.
GsLineWeightValue GsAttributeContext::lineWeight() const {
    return uncommon(kLineWeight).drawFlags & GsDrawFlagsAttribute::kNoLineWeight ? GsLineWeightValue{0, kPixelWeight}
                                                                                 : common(kLineWeight).lineWeight.value;
}

bool GsAttributeContext::hasLineWeight() const {
    const GsLineWeightValue weight = lineWeight();
    return weight.weight > 0 || (weight.companion != kPixelWeight && weight.weight == GsLineWeightValue::kDefault);
}

bool GsAttributeContext::showsTrueWeights() const {
    return device() && device()->lineWeights().display && !device()->lineWeights().inPixels;
}

float GsAttributeContext::lineWeightPixels() const {
    GsLineWeightValue weight = lineWeight();
    // Pixel weights skip the table. For others, index 5 from the host picks entry 4; a value of 5
    // there with share 0.5 gives 3. Without a device or an entry the weight is 0.
    if (weight.companion != kPixelWeight) {
        if (weight.weight == GsLineWeightValue::kDefault)
            weight.weight = Spanlet::global()->config()->currentLineWeight;
        // The host counts the steps of the table from one.
        const int step = zxgiLineWeightToIndex(weight.weight) - 1;
        const bool known = device() && step >= 0 && size_t(step) < device()->lineWeightTable().size();
        weight.weight =
            known ? int32_t(device()->lineWeightTable()[size_t(step)] * device()->lineWeights().share + 0.5) : 0;
    }
    // Gives 0 or a width above 1, nothing between.
    return weight.weight > 1 ? float(weight.weight) : 0.0f;
}

GsLinePen GsAttributeContext::linePen() const {
    GsLinePen pen;
    if (!layerLinetypeFlag()) {
        pen.linetype = linetypeNode();
        pen.dashes = pen.linetype->dashesKey();
        pen.scale = linetypeScale();
        pen.runsOn = bundleFlagA();
        pen.isLoop = bundleFlagB();
    }
    // With true weights the pen is filled even where the width in pixels comes out as 0; weight
    // then carries the difference.
    if (hasLineWeight() && (lineWeightPixels() > 1 || showsTrueWeights())) {
        pen.width = lineWeightPixels();
        pen.weight = lineWeight().companion == kPixelWeight ? 0 : lineWeight().weight;
    }
    return pen;
}

// Plot style

const GsPlotStyleAttributes* GsAttributeContext::plotStyle() const {
    // Null also while the view's plotStyles is off, whatever the attribute holds; the methods
    // below take that as no plot style.
    return m_view.plotStyles() ? common(kColor).plotStyle.value : nullptr;
}
bool GsAttributeContext::plotStyleOverridesColor() const {
    const GsPlotStyleAttributes* style = plotStyle();
    return style && !style->useObjectColor;
}
uint32_t GsAttributeContext::plotStyleLineCap() const {
    const ZxGiLineAttributes* line = lineAttributesOf(plotStyle());
    return line ? line->style1() : 2;
}
uint32_t GsAttributeContext::plotStyleLineJoin() const {
    const ZxGiLineAttributes* line = lineAttributesOf(plotStyle());
    return line ? line->style2() : 2;
}

// Highlighting

uint32_t GsAttributeContext::viewDrawMode() const { return uint32_t(m_view.walk().highlightStyle); }
bool GsAttributeContext::usesDeviceColor() const { return m_view.walk().deviceHighlight; }
uint32_t GsAttributeContext::deviceColorIndex() const { return device() ? device()->highlightSettings().values[0] : 0; }
uint32_t GsAttributeContext::deviceSettingB() const { return device() ? device()->highlightSettings().values[1] : 0; }
uint32_t GsAttributeContext::deviceSettingC() const { return device() ? device()->highlightSettings().values[2] : 0; }
bool GsAttributeContext::deviceSettingFlag() const { return device() && device()->highlightSettings().flag != 0; }
GsRgb GsAttributeContext::deviceColor() const {
    constexpr uint32_t kForeground = 7; // also where no colour was chosen: the palette begins with the background
    const uint32_t index = deviceColorIndex();
    return device() ? unpackRgb(colorIndexToRgba(m_view, index == 0 ? kForeground : index)) : GsRgb{};
}

// Layers, view and node

bool GsAttributeContext::isLayerFlag1Active() const {
    const GsViewWalk& walk = m_view.walk();
    return common(kLayerState).layerState & GsAttributeBundle::kShown && !walk.isRolloverOff();
}

const GsClipSet* GsAttributeContext::clipSet() const {
    const auto& sets = m_view.walk().clipSets;
    // The last set counts; the pointer holds only until the walk's list changes.
    return sets.empty() ? nullptr : &sets.back();
}

uint32_t GsAttributeContext::rasterizerMode() const {
    const GsClipSet* clip = clipSet();
    const uint32_t mode = uncommon(kSurface).rasterizerMode;
    // These cases replace the stored mode by 1: masks 4 and 8, an enabled clip with entities, and
    // mode 3 itself, which callers thus never get.
    const bool bothSides = viewTransformMask() == 4 || viewTransformMask() == 8 ||
                           (clip && clip->enabled && !clip->entities.empty()) || mode == 3;
    return bothSides ? 1 : mode;
}

bool GsAttributeContext::renditionModeIsNotOne() const {
    return !device() || device()->kind() != GsDeviceState::kOffscreen;
}
double GsAttributeContext::modelScale() const {
    const GsSceneModel* model = m_view.walk().model;
    return model ? model->regenScale() : 1.0;
}
bool GsAttributeContext::isInteractiveRender() const { return m_view.host().isInteractiveRenderRunning(); }
bool GsAttributeContext::fontKerningDisplay() const {
    noteRead(kDeviceSettings);
    return !device() || device()->fontKerning();
}

GsNode* GsAttributeContext::currentNode() const {
    GsDrawable* drawable = m_view.traits().top().currentDrawable;
    // The kind is checked before the cast, since the current drawable need not be a node; the flag
    // tests below then answer false.
    return drawable && drawable->isKindOf(GsDrawableType::Node) ? static_cast<GsNode*>(drawable) : nullptr;
}
bool GsAttributeContext::nodeHasFlag8() const {
    return currentNode() && currentNode()->hasFlag2(GsNodeFlag2::kSolid2d);
}
bool GsAttributeContext::nodeHasFlag200() const {
    return currentNode() && currentNode()->hasFlag2(GsNodeFlag2::kSolid3d);
}
bool GsAttributeContext::nodeHasFlag100() const {
    return currentNode() && currentNode()->hasFlag2(GsNodeFlag2::kSubDMesh);
}
