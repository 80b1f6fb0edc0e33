/*
 * Carries out the attribute drawables: each draw writes its value, with a stamp, into the
 * attribute bundle or the top of the traits stack of the view being walked. Colour, transparency
 * and line weight may refer to the block or the layer; they read those values from the bundle at
 * the moment of drawing, so the values must be in place before. Line weights also depend on the
 * draw flags drawn earlier. Plot styles go last over colour, line pattern and line weight, using
 * the same colour path as plain colours. The comparisons at the end tell whether two drawables
 * carry the same value.
 */
#include "drawables/attributes/GsAttributes.h"

#include "common/GsHostColors.h"
#include "drawables/attributes/GsLinePatternMap.h"
#include "drawables/attributes/GsPlotStyles.h"
#include "fills/GsFillEdgeLoops.h"
#include "host/Spanlet.h"
#include "host/ZxGiVariant.h"
#include "host/ZxGiVisualStyle.h"
#include "scene/GsGeometry.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsRenderPass.h"
#include "scene/GsSceneModel.h"
#include "scene/GsViewState.h"
#include "scene/state/GsMarkerOverrideStack.h"
#include "scene/state/GsTraitsStack.h"
#include "scene/state/GsViewLighting.h"

#include <cmath>

using Common = GsAttributeBundle::CommonAttributes;
using Uncommon = GsAttributeBundle::UncommonAttributes;

namespace {

/// A value on its way from "by block" over "by layer" to what it comes to, with the newest stamp on that way.
template <typename T>
struct Resolved {
    T value;
    uint64_t stamp;

    // The value is replaced but the stamp only rises: from stamp 12, a source with 9 leaves 12 and
    // one with 15 gives 15.
    void follow(const GsStamped<T>& source) {
        value = source.value;
        stamp = std::max(stamp, source.stamp);
    }
};

// What a draw needs from the view, fetched once. The stamp is the node's at construction, so this
// is meant as a local of one draw and not to be kept.
struct Walk {
    explicit Walk(GsViewState& view)
        : traits(view.traits()), bundle(traits.bundle()), common(bundle.common()), stamp(traits.nodeStamp()) {}

    // T is deduced from the field alone, so an argument of another arithmetic type converts to the
    // field's type instead of failing the deduction.
    template <typename T>
    void set(GsStamped<T> Common::*field, const std::type_identity_t<T>& value) {
        bundle.setCommon(field, value, stamp);
    }
    template <typename T>
    void set(GsStamped<T> Uncommon::*field, const std::type_identity_t<T>& value) {
        bundle.setUncommon(field, value, stamp);
    }

    // Keep this order: members are initialised as declared, and bundle is taken from traits,
    // common from bundle.
    GsTraitsStack& traits;
    GsAttributeBundle& bundle;
    const Common& common;
    uint64_t stamp;
};

/// Sets the current colour, given as itself, by block or by layer.
void applyColor(GsViewState& view, const GsColorValue& given, uint64_t stamp, bool colorToo) {
    GsAttributeBundle& bundle = view.traits().bundle();
    Resolved<GsColorValue> color{given, stamp};
    // Block comes before layer because the block's own colour may be by layer and then has to be
    // followed once more.
    if (color.value.kind == GsColorValue::kByBlock)
        color.follow(bundle.common().byBlockColor);
    // Stored before the layer is followed, so a layer's colour is recorded as kByLayer and not as
    // the kind that the layer has. The range test relies on the enumerators from kByLayer to
    // kTrueColor lying next to each other.
    if (color.value.kind >= GsColorValue::kByLayer && color.value.kind <= GsColorValue::kTrueColor)
        bundle.setCommon(&Common::colorMethod, color.value.kind);
    if (color.value.kind == GsColorValue::kByLayer)
        color.follow(bundle.common().byLayerColor);
    // A plot style that keeps the object's colour stops here: only the method above is recorded,
    // and the colour in force stays.
    if (!colorToo)
        return;
    // Looks at the colour as given, not as followed. By block with a block that is by layer gives
    // false here, although colorMethod says kByLayer.
    bundle.setCommon(&Common::colorByLayer, given.kind == GsColorValue::kByLayer, stamp);
    // Tested after block and layer, so an index 7 that comes from either of them turns into the
    // foreground too. A foreground of 0xFF2040A0 gives red 32, green 64, blue 160 and alpha 255.
    // Its stamp counts as well, so that a new foreground makes the colour newer.
    if (color.value.kind == GsColorValue::kIndexed && color.value.index() == 7) {
        const GsStamped<uint32_t>& foreground = view.frameColors().foreground;
        const uint32_t argb = foreground.value;
        color.value =
            GsColorValue::trueColor(uint8_t(argb >> 16), uint8_t(argb >> 8), uint8_t(argb), uint8_t(argb >> 24));
        color.stamp = std::max(color.stamp, foreground.stamp);
    }
    // A colour that ends as none of these two kinds leaves the current one in force.
    if (color.value.kind == GsColorValue::kIndexed || color.value.kind == GsColorValue::kTrueColor)
        bundle.setCommon(&Common::color, color.value, color.stamp);
}

} // namespace

std::string GsAttribute::className() const {
    // The type is virtual, so this one function serves the derived classes. A new type needs its
    // line in the list, spelled like its enumerator, to get a name of its own.
    switch (drawableType()) {
#define GS_NAME(Name)                                                                                                  \
    case GsDrawableType::Name:                                                                                         \
        return "Gs" #Name;
        GS_NAME(Flags)
        GS_NAME(LineWeight)
        GS_NAME(Material)
        GS_NAME(PopClip)
        GS_NAME(PopTransform)
        GS_NAME(PushClip)
        GS_NAME(SectionableAttribute)
        GS_NAME(ShadowAttribute)
        GS_NAME(Thickness)
        GS_NAME(PartialVisualStyle)
        GS_NAME(LayerAttributes)
        GS_NAME(LinetypeScale)
        GS_NAME(VisualStyleAttribute)
        GS_NAME(XRefAttribute)
        GS_NAME(Transparency)
        GS_NAME(LinePattern)
        GS_NAME(DrawFlagsAttribute)
        GS_NAME(SelectionFlagsAttribute)
        GS_NAME(ColorAttribute)
        GS_NAME(LayerFlagsAttribute)
        GS_NAME(Linetype)
        GS_NAME(ViewportAttribute)
        GS_NAME(PlotAttribute)
        GS_NAME(PushOverrideGsMarker)
        GS_NAME(PopOverrideGsMarker)
        GS_NAME(ClearOverrideGsMarker)
        GS_NAME(ElaborateLinetypeWithVYR)
        GS_NAME(ViewportScale)
        GS_NAME(LinetypeGeneration)
        GS_NAME(ClosedLoop)
        GS_NAME(PushModifyEyeTransform)
        GS_NAME(PushModifyWorldTransform)
        GS_NAME(PushModifyDcTransform)
        GS_NAME(ViewRelatedAttribute)
        GS_NAME(PushPositionTransform)
        GS_NAME(PushScaleTransform)
        GS_NAME(PushOrientationTransform)
        GS_NAME(PushTransform)
#undef GS_NAME
    default:
        return "GsAttribute";
    }
}

void GsColorAttribute::draw(GsViewState& view) { applyColor(view, m_value, view.traits().nodeStamp(), true); }

void GsTransparency::draw(GsViewState& view) {
    const Walk walk(view);
    Resolved<GsTransparencyValue> value{m_value, walk.stamp};
    if (value.value.method() == GsTransparencyValue::kByBlock)
        value.follow(walk.common.byBlockTransparency);
    // A transparency from the layer is taken as it stands; the switch to opaque below concerns
    // only values that come from the thing itself or its block.
    if (value.value.method() == GsTransparencyValue::kByLayer) {
        value.follow(walk.common.byLayerTransparency);
    } else {
        const GsDisplayState& display = view.renderPass().displayState;
        const bool plotsOpaque = display.isPlotting() && !display.flag4;
        // The test for a model keeps a walk without one from matching a view whose main model is
        // null as well.
        const bool showsOpaque = view.walk().model && view.walk().model == view.mainModel() &&
                                 !Spanlet::global()->config()->transparencyDisplay;
        if (plotsOpaque || showsOpaque)
            value.value.word = GsTransparencyValue::kOpaque;
    }
    walk.bundle.setCommon(&Common::transparency, value.value, value.stamp);
}

void GsLineWeight::draw(GsViewState& view) {
    const Walk walk(view);
    const GsStamped<bool>& shown = view.deviceSettings().lineWeightDisplay;
    // The default weight stays in force when the view doesn't show line weights or when the draw
    // flags hold kNoLineWeight.
    Resolved<GsLineWeightValue> weight{{}, shown.stamp};
    if (shown.value) {
        const GsStamped<uint32_t>& flags = walk.bundle.uncommon().drawFlags;
        weight.stamp = std::max(weight.stamp, flags.stamp);
        if ((flags.value & GsDrawFlagsAttribute::kNoLineWeight) == 0) {
            weight = {{m_value}, walk.stamp};
            // Block first, then layer: a block's weight may itself be by layer.
            if (weight.value.weight == GsLineWeightValue::kByBlock)
                weight.follow(walk.common.byBlockLineWeight);
            if (weight.value.weight == GsLineWeightValue::kByLayer)
                weight.follow(walk.common.byLayerLineWeight);
        }
    }
    walk.bundle.setCommon(&Common::lineWeight, weight.value, weight.stamp);
}

void GsLinetypeScale::draw(GsViewState& view) { Walk(view).set(&Common::linetypeScale, m_value); }
void GsThickness::draw(GsViewState& view) { Walk(view).set(&Common::thickness, m_value); }
void GsShadowAttribute::draw(GsViewState& view) { Walk(view).set(&Common::shadowMode, m_value); }
void GsSelectionFlagsAttribute::draw(GsViewState& view) { Walk(view).set(&Common::selectionFlags, m_value); }
void GsLinePattern::draw(GsViewState& view) { Walk(view).set(&Uncommon::linePattern, m_value); }

// Notes the conditions under which the host cuts dashes now, so that a later draw can compare them
// with its own. Without a linetype node the id stays null, and the cut then counts as good
// anywhere.
GsDashCut::GsDashCut(GsViewState& view)
    : dashes(GsAttributeBundle::kCutByHost), scale(GsLinetypeNode::scaleInForce(view)),
      changes(GsLinetypeNode::changes()) {
    if (const GsNode* node = view.traits().top().linetypeNode.value)
        linetype = node->objectId();
}

void GsElaborateLinetypeWithVYR::draw(GsViewState& view) {
    // Only a cut tied to a linetype is checked, and only in the view's main model. The last
    // argument is true when the linetype or scale differs, and false when only the count of
    // linetype changes has moved on.
    if (!m_value.linetype.isNull() && view.walk().model && view.walk().model == view.mainModel())
        if (const GsDashCut wanted(view); wanted != m_value)
            drawOnceMore(view, wanted.linetype != m_value.linetype || wanted.scale != m_value.scale);
    // Set even when another draw was asked for, so the present walk goes on with the dashes as
    // they were cut.
    Walk(view).set(&Common::elaborateLinetype, m_value.dashes);
}

void GsSectionableAttribute::draw(GsViewState& view) {
    const Walk walk(view);
    // An equal value is not written again and so keeps its older stamp. The two draws below do the
    // same on the traits stack.
    if (walk.bundle.lessCommon().sectionable.value != m_value)
        walk.bundle.writableLessCommon().sectionable = {m_value, walk.stamp};
}

void GsLinetypeGeneration::draw(GsViewState& view) {
    const Walk walk(view);
    if (walk.traits.top().linetypeGeneration.value != m_value)
        walk.traits.top().linetypeGeneration = {m_value, walk.stamp};
}

void GsClosedLoop::draw(GsViewState& view) {
    const Walk walk(view);
    if (walk.traits.top().closedLoop.value != m_value)
        walk.traits.top().closedLoop = {m_value, walk.stamp};
}

void GsViewportScale::draw(GsViewState& view) {
    // Takes a new number from the change counter and not the node's stamp, so each draw offers the
    // scale with a stamp of its own.
    const uint64_t stamp = GsChangeCounter::next();
    view.traits().bundle().setUncommon(&Uncommon::viewportScale, m_value, stamp);
}

void GsNullMapper::draw(GsViewState& view) {
    GsAttributeBundle& bundle = view.traits().bundle();
    // The mapper carries no stamp. Comparing first avoids asking for write access when nothing
    // would change.
    if (bundle.uncommon().mapper != bundle.byBlock().mapper)
        bundle.uncommonAttributesForWrite().mapper = bundle.byBlock().mapper;
}

void GsFillType::draw(GsViewState& view) { Walk(view).set(&Uncommon::fillType, m_value); }

void GsEntityMaterial::draw(GsViewState& view) {
    const Walk walk(view);
    GsDrawable* material = walk.traits.top().entityMaterial;
    // Written even when null, so that the material of an earlier part doesn't stay in force. A
    // material that exists is then drawn, after it has been entered as the current one.
    walk.bundle.setCommon(&Common::material, material, walk.stamp);
    if (material)
        material->draw(view);
}

void GsMaterialOverride::draw(GsViewState& view) {
    const Walk walk(view);
    auto& covered = walk.traits.top().covered;
    // Sets material and mapper together. The stamp comes with the material, so going back also
    // brings back the stamp from before the override.
    const auto apply = [&](const GsStamped<GsDrawable*>& material, GsDrawable* mapper) {
        walk.bundle.setCommon(&Common::material, material.value, material.stamp);
        if (walk.bundle.uncommon().mapper != mapper)
            walk.bundle.uncommonAttributesForWrite().mapper = mapper;
    };
    if (m_material) {
        // Only the first override saves what it covers. With material A, then overrides X and Y,
        // then null, A comes back and not X.
        if (!covered)
            covered = {walk.common.material, walk.bundle.uncommon().mapper};
        apply({m_material.get(), walk.stamp}, walk.bundle.byBlock().mapper);
    } else if (covered) {
        apply(covered->material, covered->mapper);
        // Emptied so that a second null does nothing and the next override saves anew.
        covered.reset();
    }
}

void GsDrawFlagsAttribute::draw(GsViewState& view) {
    const Walk walk(view);
    // Acts only while a fill with loops is open. If both bits are set, off wins; if neither is,
    // capturing goes on as it was.
    if (GsOpenFill* fill = walk.traits.openFill(); fill && fill->loops) {
        if (m_value & kFillBoundaryOff)
            fill->loops->setCapturing(false);
        else if (m_value & kFillBoundaryOn)
            fill->loops->setCapturing(true);
    }
    walk.bundle.setUncommon(&Uncommon::drawFlags, m_value, walk.stamp);
}

void GsLayerFlagsAttribute::draw(GsViewState& view) {
    constexpr uint32_t shown = GsAttributeBundle::kShown | GsAttributeBundle::kShown2;
    const Walk walk(view);
    const uint32_t current = walk.common.layerState.value;
    // Of the former state only kHeld survives; the rest is worked out anew from shown, so an
    // earlier kHidden doesn't linger.
    uint32_t state = (current & GsAttributeBundle::kHeld) | shown;
    if (m_value & 2)
        state = (state & ~shown) | GsAttributeBundle::kHidden;
    // A held state is left entirely as it was when bit 4 is set, before the lock is looked at.
    if ((current & GsAttributeBundle::kHeld) && (m_value & 4))
        return;
    // A locked layer loses kShown and gains kHidden but keeps kShown2, unless bit 2 has already
    // cleared both.
    if (walk.common.layerLocked)
        state = (state & ~uint32_t(GsAttributeBundle::kShown)) | GsAttributeBundle::kHidden;
    walk.bundle.setCommon(&Common::layerState, state, walk.stamp);
}

struct GsVisualStyleAttribute::Change {
    uint32_t property;
    uint32_t operation;
    ZxGiVariant value;
};

// Constructor and destructor are defined here because the vector needs the complete Change, which
// the header only declares.
GsVisualStyleAttribute::GsVisualStyleAttribute() = default;
GsVisualStyleAttribute::~GsVisualStyleAttribute() = default;

void GsVisualStyleAttribute::reset() { m_changes.clear(); }

bool GsVisualStyleAttribute::setProperty(uint32_t property, uint32_t operation, const ZxGiVariant& value) {
    // The range test has to come first, as the type is looked up by the property's number. A
    // refused change leaves the list as it was.
    if (property >= ZxGiVisualStyle::kPropertyCount || value.type() != ZxGiVisualStyle::propertyType(int(property)))
        return false;
    m_changes.push_back({property, operation, value});
    return true;
}

void GsVisualStyleAttribute::draw(GsViewState& view) {
    const Walk walk(view);
    Uncommon& uncommon = walk.bundle.uncommonAttributesForWrite();
    // The changes are applied to copies, so that the results can be compared with what is in force
    // before anything is stored.
    GsVisualStyleProps style = uncommon.attributeStyle.value;
    GsVisualStyleEx effects = uncommon.extendedStyles[0].value;
    applyTo(style, effects);
    auto& slot = uncommon.style();
    // Taking the larger stamp keeps the slot from ever getting an older one than it has.
    updateVisualStyleSlot(slot, style, std::max(walk.stamp, slot.stamp));
    if (auto& former = uncommon.extendedStyles[0]; !former.value.isEqual(effects))
        former = {effects, std::max(walk.stamp, former.stamp)};
}

void GsVisualStyleAttribute::applyTo(GsVisualStyleProps& style, GsVisualStyleEx& effects) const {
    // Both receive each change, in the order in which they were appended; sorting or merging the
    // list could alter the result.
    for (const Change& change : m_changes) {
        style.setProperty(change.property, change.operation, change.value);
        effects.setProperty(change.property, change.operation, change.value);
    }
}

void GsLightSwitch::draw(GsViewState& view) {
    GsAttributeBundle& bundle = view.traits().bundle();
    if (bundle.uncommon().lightSwitchByte == m_value)
        return;
    bundle.uncommonAttributesForWrite().lightSwitchByte = m_value;
    GsViewLighting& lighting = view.lightManager();
    // To turn off, kNoDevice is pushed just long enough to read the kind that results, then
    // popped, so the lighting stack ends as it began. To turn on, the kind on top is read as it
    // is. The push and pop must stay on either side of setUncommon.
    if (!m_value)
        lighting.pushKind(GsViewLighting::kNoDevice);
    bundle.setUncommon(&Uncommon::lightSwitch, lighting.kind(), view.traits().nodeStamp());
    if (!m_value)
        lighting.popKind();
}

void GsRolloverHighlightSwitch::draw(GsViewState& view) {
    int32_t& off = view.walk().rolloverOff;
    // Counts how often it was turned off: two offs give 2, one on gives 1, and it takes a second
    // on to reach 0. A surplus on stays at 0, so the next off still works.
    off = m_value ? std::max(off - 1, 0) : off + 1;
}

void GsPushOverrideGsMarker::draw(GsViewState& view) {
    view.traits().ensureMarkerOverrides().push(m_value.marker, m_value.kind > 0);
}
void GsPopOverrideGsMarker::draw(GsViewState& view) { view.traits().ensureMarkerOverrides().pop(); }
void GsClearOverrideGsMarker::draw(GsViewState& view) {
    // Doesn't create a stack just to empty it, unlike push and pop.
    if (GsMarkerOverrideStack* markers = view.traits().markerOverrides())
        markers->clear();
}

void GsXRefAttribute::draw(GsViewState& view) {
    if (view.renderPass().displayState.isPlotting())
        return;
    const double factor = Spanlet::global()->config()->fadeFactor;
    // A factor above 1 leaves the fade that is in force.
    if (factor <= 1.0)
        Walk(view).set(&Common::referenceFade, factor);
}

void GsPlotAttribute::draw(GsViewState& view) {
    if (!view.renderPass().plotStyles)
        return;
    const Walk walk(view);
    uint64_t stamp = walk.stamp;
    const GsPlotStyleAttributes* style;
    // The block's style is already in the bundle and its stamp counts too; the other kinds are
    // looked up through the view.
    if (m_value.kind == GsPlotStyleSource::kByBlock) {
        style = walk.common.byBlockPlotStyle.value;
        stamp = std::max(stamp, walk.common.byBlockPlotStyle.stamp);
    } else {
        style = resolvePlotStyle(view, m_value);
    }
    // Without a style, colour, pattern and weight all stay as they are.
    if (!style)
        return;
    walk.bundle.setCommon(&Common::plotStyle, style, stamp);
    GsColorValue color;
    convertEntityColor(color, style->color);
    // With useObjectColor set, only the colour method is updated and the object's colour remains.
    applyColor(view, color, stamp, !style->useObjectColor);

    const ZxGiLineAttributes* lines = style->lineAttributes();
    if (!lines)
        return;
    walk.bundle.setUncommon(&Uncommon::linePattern, mapLinePattern(lines->linetype()), stamp);
    // A linetype of the style's own takes the object's linetype node out of force; kObjectLinetype
    // leaves the node in place.
    if (lines->linetype() != GsPlotStyleAttributes::kObjectLinetype)
        walk.traits.top().linetypeNode = {nullptr, stamp};
    const GsStamped<bool>& shown = view.deviceSettings().lineWeightDisplay;
    // The style's weight is set directly, without following block or layer. The stamp of the
    // display setting counts, as the setting decides whether this happens at all.
    if (!style->useObjectLineWeight && shown.value) {
        walk.bundle.setCommon(&Common::lineWeight, {lines->lineWeight()}, std::max(stamp, shown.stamp));
    }
}

// For null or a drawable of another type valueOf gives null, so the answer is false; the
// comparisons below work alike.
bool GsTransparency::isEqual(const GsDrawable* other) const {
    const auto* value = valueOf(other);
    return value && *value == m_value;
}
bool GsLineWeight::isEqual(const GsDrawable* other) const {
    const auto* value = valueOf(other);
    return value && *value == m_value;
}
bool GsLinePattern::isEqual(const GsDrawable* other) const {
    const auto* value = valueOf(other);
    return value && *value == m_value;
}
bool GsPlotAttribute::isEqual(const GsDrawable* other) const {
    const auto* value = valueOf(other);
    return value && *value == m_value;
}
bool GsLinetypeScale::isEqual(const GsDrawable* other) const {
    const auto* value = valueOf(other);
    // The values are floats, which near 1 lie at least 6e-8 apart, so at usual scales this holds
    // only for identical ones.
    return value && std::abs(double(*value) - m_value) < 1e-15;
}
bool GsElaborateLinetypeWithVYR::isEqual(const GsDrawable* other) const {
    const GsDashCut* value = valueOf(other);
    // Compares the count of linetype changes too, so cuts made before and after such a change
    // differ even with the same linetype and scale.
    return value && *value == m_value;
}
bool GsThickness::isEqual(const GsDrawable* other) const {
    const auto* value = valueOf(other);
    // The tolerance is absolute: near 1 it forgives about four steps of a double, while near 100
    // neighbouring doubles are already further apart than that.
    return value && std::abs(*value - m_value) < 1e-15;
}
