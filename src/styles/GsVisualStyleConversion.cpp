// The host's visual style, 63 numbered properties, into the system's style data and back.
#include "common/GsHostColors.h"
#include "styles/GsVisualStyleEx.h"
#include "styles/GsVisualStyleProps.h"
#include "styles/registeredFeatures.h"

#include "host/Spanlet.h"
#include "host/ZxGiVisualStyle.h"

#include <algorithm>

namespace {

using Style = ZxGiVisualStyle;

/// Screen effects and the fourth face style need a device of this level.
constexpr int kEffectLevel = 30;
// Asked anew at each conversion, so the same host style can give different data on another device.
int featureLevel() { return Spanlet::global()->config()->hardwareInfo.featureLevel; }

GsColorValue color(const ZxGiVisualStyle& style, int property) {
    GsColorValue value;
    convertCmColor(value, style.trait(property).asColor());
    return value;
}
ZxCmColor hostColor(const GsColorValue& value) {
    ZxCmColor color;
    colorValueToCmColor(value, color);
    return color;
}

/// Host line patterns and their place in the linetype-pattern table.
uint32_t patternFromHost(int pattern) {
    // Hosts 2 and 3 become 1 and 2, 4 to 10 stay as they are, and 11 becomes 16. Anything else, 1
    // included, ends as 0.
    if (pattern == 2 || pattern == 3)
        return uint32_t(pattern) - 1;
    if (pattern >= 4 && pattern <= 10)
        return uint32_t(pattern);
    return pattern == 11 ? 16 : 0;
}
// Undoes patternFromHost: 0, 1 and 2 give 1, 2 and 3, and 16 gives 11. Numbers that
// patternFromHost never yields, such as 3, come out as 1, and so does a host pattern it did not
// know.
int patternToHost(uint32_t pattern) {
    if (pattern <= 2)
        return int(pattern) + 1;
    if (pattern >= 4 && pattern <= 10)
        return int(pattern);
    return pattern == 16 ? 11 : 1;
}

// Sets whether faces are shown and which model they use. Hiding them leaves the model as it was,
// and an unknown model changes nothing.
void setFaceModel(GsVisualStyleProps& props, int model) {
    switch (model) {
    case Style::kNoFaces:
        props.clearFlags(GsVisualStyleProps::kFacesShown);
        break;
    case Style::kUnlitFaces:
    case Style::kLitFaces:
        props.setFlags(GsVisualStyleProps::kFacesShown);
        props.setProp0Model(0);
        break;
    case Style::kMaterialFaces:
        props.setFlags(GsVisualStyleProps::kFacesShown);
        // Without the registered feature, material faces get the same model as lit ones.
        props.setProp0Model(isAdvancedMaterialRegistered() ? 1 : 0);
        break;
    case Style::kStripedFaces:
        // On a device below the level, striped faces fall back to shown faces of model 0.
        if (featureLevel() < kEffectLevel) {
            props.setFlags(GsVisualStyleProps::kFacesShown);
            props.setProp0Model(0);
        } else {
            props.setProp0Model(3);
        }
        break;
    }
}

// Carries over the face properties of a whole style. Lighting levels and colour modes out of range
// are passed over, so the properties must have been reset before, or values of the previous style
// would remain.
void setFaces(GsVisualStyleProps& props, const ZxGiVisualStyle& style) {
    props.writableMiscDataNewIncarnation();
    const int model = style.trait(Style::kFaces).asInt();
    setFaceModel(props, model);
    if (model == Style::kStripedFaces) {
        props.setFlags(GsVisualStyleProps::kFacesShown); // that carry the stripes
        // Stripes take the same way as single property changes, so both convert them alike.
        for (const int property : {Style::kStripeKind, Style::kStripeDensity, Style::kStripeDirection,
                                   Style::kStripeColor, Style::kOtherStripeColor})
            props.setProperty(uint32_t(property), Style::kSet, style.trait(property));
    }
    const int level = style.trait(Style::kFaceLighting).asInt();
    if (level >= Style::kUnlit && level <= Style::kPerPixel)
        props.setProp1Level(uint32_t(level));
    // The face model has the last word on lighting, so this has to follow the level set above.
    // Material and lit faces that would be unlit are raised to smooth, while hidden and unlit
    // faces lose whatever level the style names.
    if ((model == Style::kMaterialFaces || model == Style::kLitFaces) && props.misc().prop1Level == Style::kUnlit)
        props.setProp1Level(Style::kSmooth);
    else if (model == Style::kNoFaces || model == Style::kUnlitFaces)
        props.setProp1Level(Style::kUnlit);

    const int mode = style.trait(Style::kFaceColors).asInt();
    if (mode >= Style::kOwnColors && mode <= Style::kPale)
        props.setProp2Mode(uint32_t(mode));
    // The other modes do not use the colour, so it keeps its reset value there.
    if (mode == Style::kOneColor || mode == Style::kTinted)
        props.setProp6Color(color(style, Style::kFaceColor));

    const int modifiers = style.trait(Style::kFaceModifiers).asInt();
    // Opacity and highlight count only with their modifier bits; otherwise they become 1 and 0.
    // The host gives the highlight in percent, so 40 is stored as 0.4. prop3Bit1 keeps an own
    // highlight of 0 apart from having none.
    props.setProp4Factor(modifiers & Style::kOwnFaceOpacity ? style.trait(Style::kFaceOpacity).asDouble() : 1.0);
    props.writableMiscDataNewIncarnation().prop3Bit1 = (modifiers & Style::kOwnHighlight) != 0;
    props.setProp5(modifiers & Style::kOwnHighlight ? style.trait(Style::kHighlight).asDouble() / 100.0 : 0.0);
}

// Facet edges and isolines exclude each other here: setting one clears the other. An unknown model
// leaves both flags alone.
void setEdgeModel(GsVisualStyleProps& props, int model) {
    using Props = GsVisualStyleProps;
    switch (model) {
    case Style::kNoEdges:
        props.clearFlags(Props::kFacetEdges | Props::kIsolines);
        break;
    case Style::kIsolines:
        props.clearFlags(Props::kFacetEdges);
        props.setFlags(Props::kIsolines);
        break;
    case Style::kFacetEdges:
        props.clearFlags(Props::kIsolines);
        props.setFlags(Props::kFacetEdges);
        break;
    }
}

// Carries over the edge properties of a whole style. Like setFaces it builds on reset properties,
// because edge looks are only added to those present and the halo gap is written only when it
// applies.
void setEdges(GsVisualStyleProps& props, const ZxGiVisualStyle& style) {
    using Props = GsVisualStyleProps;
    props.writableMiscDataNewIncarnation();
    setEdgeModel(props, style.trait(Style::kEdges).asInt());
    // Read after the edge model is set, since it decides below whether intersections, hidden edges
    // and halo gaps can be on. Silhouettes do without it.
    const bool edges = (props.misc().flags & (Props::kFacetEdges | Props::kIsolines)) != 0;

    const int modifiers = style.trait(Style::kEdgeModifiers).asInt();
    uint32_t looks = props.misc().facetEdgeStyle;
    // Jitter needs both its modifier bit and a positive amount. Amounts of 1 to 3 are kept and
    // larger ones become 1, so 7 gives 1. Wiggle follows the same rule.
    if (const int jitter = style.trait(Style::kEdgeJitter).asInt(); (modifiers & Style::kJitters) && jitter > 0) {
        looks |= Props::kJitter;
        props.setJitterAmount(Props::JitterAmount(jitter <= 3 ? jitter : 1));
    }
    if (const int wiggle = style.trait(Style::kEdgeWiggle).asInt(); (modifiers & Style::kWiggles) && wiggle > 0) {
        looks |= Props::kWiggle;
        props.setWiggleAmount(Props::WiggleAmount(wiggle <= 3 ? wiggle : 1));
    }
    if (modifiers & Style::kTexturedStrokes)
        looks |= Props::kEdgeBit8;
    // The looks are bits that can be combined, so the cast may give a value that is no single
    // enumerator.
    props.setFacetEdgeStyle(Props::FacetEdgeStyle(looks));

    // An opacity outside 0 to 1 is clamped; without the modifier bit the edges are opaque,
    // whatever the property says.
    props.setProp16Factor(
        modifiers & Style::kOwnEdgeOpacity ? std::clamp(style.trait(Style::kEdgeOpacity).asFloat(), 0.0f, 1.0f) : 1.0f);
    props.setProp13Angle(style.trait(Style::kCreaseAngle).asDouble());
    const int display = style.trait(Style::kEdgeDisplay).asInt();
    props.set(&Props::MiscData::prop8Bit1, (display & Style::kSilhouettes) != 0);
    // Property 20 is the edges' own colour; a style that leaves it unset draws them like the intersections.
    props.setProp15Color(color(style, style.operation(Style::kSilhouetteColor) != Style::kNotSet
                                          ? Style::kSilhouetteColor
                                          : Style::kEdgeColor));
    props.setProp15SecondColor(color(style, Style::kEdgeColor));
    props.set(&Props::MiscData::prop21Value, uint16_t(style.trait(Style::kSilhouetteWidth).asShort()));
    props.setProp18Value(uint16_t(style.trait(Style::kEdgeOverhang).asShort()));
    props.setProp14Bit1On((modifiers & Style::kOverhangs) != 0);
    props.setProp14Bit8On((modifiers & Style::kOwnEdgeColor) != 0);

    Props::MiscData& data = props.writableMiscDataNewIncarnation();
    data.prop14Bit64 = (modifiers & Style::kJittersHidden) != 0;
    // Takes both the display bit and edges to work on: a style with kIntersections but kNoEdges
    // ends with this off.
    data.prop8Bit8On = (display & Style::kIntersections) != 0 && edges;
    data.prop9Color = color(style, Style::kIntersectionColor);
    data.prop12Pattern = patternFromHost(style.trait(Style::kIntersectionPattern).asInt());
    data.prop8Bit4On = (display & Style::kHiddenEdges) != 0 && edges;
    data.prop10Color = color(style, Style::kHiddenEdgeColor);
    data.prop11Pattern = patternFromHost(style.trait(Style::kHiddenEdgePattern).asInt());
    // A halo gap switches silhouettes off, overriding the display bit read above, so this step has
    // to stay behind that one.
    if ((modifiers & Style::kLeavesGaps) && edges) {
        data.prop22Value = uint32_t(style.trait(Style::kHaloGap).asInt());
        data.prop8Bit1 = false;
    }
}

// Textures win over materials: with kTextures the mode is 2 whether or not kMaterials is there,
// with kMaterials alone it is 1, and with neither 0.
void setDisplay(GsVisualStyleProps& props, int display) {
    GsVisualStyleProps::MiscData& data = props.writableMiscDataNewIncarnation();
    data.prop25Mode = display & Style::kTextures ? 2 : display & Style::kMaterials ? 1 : 0;
    data.prop25Bit1 = (display & Style::kBackgrounds) != 0;
}

/// Bits of a property that a partial style changes: all of them, or some are switched off or on.
struct Bits {
    // Splits an operation into bits to switch on and bits to switch off. For the value 5, kSet
    // gives on = 5 and off = ~5, so the bits outside 5 are cleared. kBitsOn gives on = 5 and off =
    // 0, and kBitsOff gives on = 0 and off = 5, so both leave the remaining bits alone.
    Bits(uint32_t operation, int32_t value)
        : on(operation != Style::kBitsOff ? value : 0), off(operation == Style::kBitsOn ? 0 : ~on) {
        if (operation == Style::kBitsOff)
            off = value;
    }
    /// Calls change(on) when the bit is switched.
    template <typename Change>
    void apply(int32_t bit, Change change) const {
        // A bit in neither mask is not part of the change, and the callback is not called for it.
        if ((on | off) & bit)
            change((on & bit) != 0);
    }
    // The order matters: members are initialised as declared, and the initialiser of off reads on.
    int32_t on, off;
};

/// What an edge property adds counts only together with its bit.
void switchEdgeLooks(GsVisualStyleProps& props, const Bits& bits) {
    using Props = GsVisualStyleProps;
    bits.apply(Style::kOverhangs, [&](bool on) { props.setProp14Bit1On(on); });
    bits.apply(Style::kOwnEdgeColor, [&](bool on) { props.setProp14Bit8On(on); });
    // The looks are gathered in a local and written back once, starting from the present ones so
    // that bits the operation does not name survive.
    uint32_t looks = props.misc().facetEdgeStyle;
    for (const auto& [bit, look] : {std::pair(Style::kJitters, Props::kJitter),
                                    {Style::kWiggles, Props::kWiggle},
                                    {Style::kTexturedStrokes, Props::kEdgeBit8}})
        bits.apply(bit, [&, look = look](bool on) { looks = on ? looks | look : looks & ~uint32_t(look); });
    props.setFacetEdgeStyle(Props::FacetEdgeStyle(looks));
    // Only switching off needs work here, as it brings back the neutral value: opacity 1, and
    // below a gap of 0. When the bit goes on, the value itself comes with its own property,
    // kEdgeOpacity or kHaloGap.
    if (bits.off & Style::kOwnEdgeOpacity)
        props.setProp16Factor(1);
    if (bits.off & Style::kLeavesGaps)
        props.set(&Props::MiscData::prop22Value, 0);
}

void switchEdgeKinds(GsVisualStyleProps& props, const Bits& bits) {
    using Props = GsVisualStyleProps;
    // Looks at the edges as they are now. When several properties are applied in turn, kEdges has
    // to come before kEdgeDisplay: intersections and hidden edges refused here are not switched on
    // later by setEdgeModel.
    const bool hasEdges = props.misc().flags & (Props::kFacetEdges | Props::kIsolines);
    bits.apply(Style::kSilhouettes, [&](bool on) { props.set(&Props::MiscData::prop8Bit1, on); });
    bits.apply(Style::kIntersections, [&](bool on) { props.set(&Props::MiscData::prop8Bit8On, on && hasEdges); });
    bits.apply(Style::kHiddenEdges, [&](bool on) { props.set(&Props::MiscData::prop8Bit4On, on && hasEdges); });
}

// Switching a modifier off restores the neutral value, opacity 1 or highlight 0. Switching the
// highlight on sets only its bit and keeps the level already there.
void switchFaceLooks(GsVisualStyleProps& props, const Bits& bits) {
    if (bits.off & Style::kOwnFaceOpacity)
        props.setProp4Factor(1);
    bits.apply(Style::kOwnHighlight, [&](bool on) {
        props.writableMiscDataNewIncarnation().prop3Bit1 = on;
        if (!on)
            props.setProp5(0);
    });
}

} // namespace

// Applies one property of a partial style to the present values, without a reset. Whole values go
// straight to their setters, while the modifier and edge display properties go through Bits, so
// that a kBitsOn or kBitsOff change touches only the bits it names. Property numbers without a
// case are ignored.
void GsVisualStyleProps::setProperty(uint32_t property, uint32_t operation, const ZxGiVariant& value) {
    // Any other operation, such as kNotSet, means that the partial style has nothing to say about
    // this property.
    if (operation != Style::kSet && operation != Style::kBitsOff && operation != Style::kBitsOn)
        return;
    const Bits bits(operation, value.asInt());
    // Colour and word are lambdas, so that each value is converted only in the cases that ask for
    // it.
    const auto color = [&] {
        GsColorValue converted;
        convertCmColor(converted, value.asColor());
        return converted;
    };
    const auto word = [&] { return uint32_t(value.asInt()); };
    switch (property) {
    case Style::kFaces:
        return setFaceModel(*this, value.asInt());
    case Style::kFaceLighting:
        // Being unsigned, the word needs one comparison: -1 turns into 4294967295 and is refused
        // like 4.
        return word() <= 3 ? setProp1Level(word()) : void();
    case Style::kFaceColors:
        return setProp2Mode(word());
    case Style::kFaceModifiers:
        return switchFaceLooks(*this, bits);
    case Style::kFaceOpacity:
        return setProp4Factor(value.asFloat());
    case Style::kHighlight:
        // From percent to a share, as in setFaces.
        return setProp5(value.asFloat() / 100.0f);
    case Style::kFaceColor:
        return setProp6Color(color());
    case Style::kEdges:
        return setEdgeModel(*this, value.asInt());
    case Style::kEdgeDisplay:
        return switchEdgeKinds(*this, bits);
    case Style::kEdgeModifiers:
        return switchEdgeLooks(*this, bits);
    case Style::kIntersectionColor:
        return set(&MiscData::prop9Color, color());
    case Style::kHiddenEdgeColor:
        return set(&MiscData::prop10Color, color());
    case Style::kHiddenEdgePattern:
        writableMiscDataNewIncarnation().prop11Pattern = patternFromHost(value.asInt());
        return;
    case Style::kIntersectionPattern:
        writableMiscDataNewIncarnation().prop12Pattern = patternFromHost(value.asInt());
        return;
    case Style::kCreaseAngle:
        return setProp13Angle(value.asFloat());
    case Style::kEdgeColor:
        return setProp15SecondColor(color());
    case Style::kEdgeOpacity:
        // The same limits as in setEdges, so 1.5 is stored as 1.
        return setProp16Factor(std::clamp(value.asFloat(), 0.0f, 1.0f));
    case Style::kEdgeOverhang:
        return setProp18Value(uint16_t(word()));
    case Style::kEdgeJitter:
        // Clamped at both ends: 0 becomes 1 and 7 becomes 3. This sets the amount alone; whether
        // edges jitter at all is decided by the kJitters bit of the modifiers.
        return setJitterAmount(JitterAmount(std::clamp(value.asInt(), 1, 3)));
    case Style::kSilhouetteColor:
        return setProp15Color(color());
    case Style::kSilhouetteWidth:
        return set(&MiscData::prop21Value, uint16_t(word()));
    case Style::kHaloGap:
        return set(&MiscData::prop22Value, word());
    case Style::kDisplay:
        return setDisplay(*this, value.asInt());
    case Style::kColorStrength:
        // Zero, negative and vanishing strengths count as 1, as they do when a whole style is
        // converted.
        return setProp26Value(value.asFloat() < 1e-9f ? 1.0 : value.asFloat());
    case 28:
        return set(&MiscData::prop28On, value.asBoolean());
    case Style::kSeeThrough:
        return set(&MiscData::prop29On, value.asBoolean());
    case Style::kOverrideColor:
        set(&MiscData::prop51Color, color());
        // The colour is stored together with a flag that says it was given. No property change in
        // this function takes that flag back.
        return set(&MiscData::prop51Set, true);
    case Style::kOverrideTransparency:
        set(&MiscData::prop52Value, value.asDouble());
        return set(&MiscData::prop52Set, true);
    case Style::kEdgeWiggle:
        return setWiggleAmount(WiggleAmount(std::clamp(value.asInt(), 1, 3)));
    case Style::kStripeKind:
        return set(&MiscData::prop58Value, word());
    case Style::kStripeDensity:
        return set(&MiscData::prop59Value, value.asFloat());
    case Style::kStripeDirection:
        return set(&MiscData::prop60Value, value.asFloat());
    case Style::kStripeColor:
        return set(&MiscData::prop61Color, color());
    case Style::kOtherStripeColor:
        return set(&MiscData::prop62Color, color());
    }
}

// Converts a whole style. The reset has to come first, because the helpers skip values that are
// out of range or do not apply and so leave in place whatever they find.
void GsVisualStyleProps::setFromVisualStyle(const ZxGiVisualStyle& style) {
    reset();
    setFaces(*this, style);
    setEdges(*this, style);

    setDisplay(*this, style.trait(Style::kDisplay).asInt());
    MiscData& data = writableMiscDataNewIncarnation();
    const double scale = style.trait(Style::kColorStrength).asDouble();
    // Zero stands for no scaling here, hence 1.
    data.prop26Value = scale < 1e-9 ? 1.0 : scale;
    data.prop28On = style.trait(28).asBoolean();
    data.prop29On = style.trait(Style::kSeeThrough).asBoolean();
    // An override exists only when the style sets it. Otherwise the flag keeps its reset state and
    // the colour is not read.
    if (style.operation(Style::kOverrideColor) == Style::kSet) {
        data.prop51Set = true;
        data.prop51Color = color(style, Style::kOverrideColor);
    }
    if (style.operation(Style::kOverrideTransparency) == Style::kSet) {
        data.prop52Set = true;
        data.prop52Value = style.trait(Style::kOverrideTransparency).asDouble();
    }
}

// Builds a host style from the present values, beginning with a new one. A value that has no host
// counterpart is left out, so the new style's own default remains for it. It does not undo
// setFromVisualStyle completely: stripes, overrides and colour strength are not written back.
ZxGiVisualStyle GsVisualStyleProps::toZxGiVisualStyle() const {
    const MiscData& data = misc();
    ZxGiVisualStyle style;
    /// The operation that marks values which differ from the neutral ones.
    constexpr int kDiffers = Style::kBitsOn;
    const auto differs = [](bool yes) { return yes ? kDiffers : int(Style::kSet); };

    // Hidden faces win over the model. Shown ones move up by one, so model 0 becomes 1 and model 2
    // becomes 3; model 3 has no entry here and leaves the default.
    if (!(data.flags & kFacesShown))
        style.setTrait(Style::kFaces, Style::kNoFaces);
    else if (data.prop0Model <= 2)
        style.setTrait(Style::kFaces, int(data.prop0Model) + 1);
    if (data.prop1Level <= 3)
        style.setTrait(Style::kFaceLighting, int(data.prop1Level));
    if (data.prop2Mode >= 1 && data.prop2Mode <= 5)
        style.setTrait(Style::kFaceColors, int(data.prop2Mode));
    // The face colour is handed over only for the two modes 3 and 4.
    if (data.prop2Mode == 3 || data.prop2Mode == 4)
        style.setTrait(Style::kFaceColor, hostColor(data.prop6Color), kDiffers);
    style.setTrait(Style::kFaceOpacity, double(data.prop4Factor), differs(data.prop4Factor != 1.0f));
    const double share = data.prop5Level > 0.0f ? 1.01 - data.prop5Level : data.prop5Level;
    style.setTrait(Style::kHighlight, data.prop3Bit1 ? share * 100.0 : 0.0,
                   differs(!data.prop3Bit1 || data.prop5Level != 1.0f));

    const uint32_t edges = data.flags & (kFacetEdges | kIsolines);
    // With both flags set there is no single host value for the edges, so the property stays at
    // its default.
    if (edges != (kFacetEdges | kIsolines))
        style.setTrait(Style::kEdges, edges == kFacetEdges ? Style::kFacetEdges
                                      : edges == kIsolines ? Style::kIsolines
                                                           : Style::kNoEdges);
    const bool jitter = data.facetEdgeStyle & kJitter, wiggle = data.facetEdgeStyle & kWiggle;
    // The amount goes out only while the look is on and the amount is at most 3, otherwise as 1.
    // The operation carries the on state: amount 2 gives 2 with kBitsOn while jitter is on, and 1
    // with kSet while it is off.
    style.setTrait(Style::kEdgeJitter, jitter && data.jitterAmount <= 3 ? int(data.jitterAmount) : 1, differs(jitter));
    style.setTrait(Style::kEdgeWiggle, wiggle && data.wiggleAmount <= 3 ? int(data.wiggleAmount) : 1, differs(wiggle));
    style.setTrait(Style::kEdgeOpacity, double(data.prop16Factor), differs(data.prop16Factor != 1.0f));
    style.setTrait(Style::kCreaseAngle, data.prop13Angle);
    if (data.prop8Bit1)
        style.setTrait(Style::kEdgeDisplay, Style::kSilhouettes, kDiffers);
    if (data.prop8Bit8On)
        style.setTrait(Style::kEdgeDisplay, Style::kIntersections, kDiffers);
    if (data.prop8Bit4On)
        style.setTrait(Style::kEdgeDisplay, Style::kHiddenEdges, kDiffers);
    style.setTrait(Style::kSilhouetteColor, hostColor(data.prop15Color));
    style.setTrait(Style::kSilhouetteWidth, int(data.prop21Value));
    // For overhang and edge colour the operation tells whether their modifier is on, not whether
    // the value differs from a neutral one.
    style.setTrait(Style::kEdgeOverhang, int(data.prop18Value), differs(data.prop14Bit1On));
    style.setTrait(Style::kEdgeColor, hostColor(data.prop15SecondColor), differs(data.prop14Bit8On));
    style.setTrait(Style::kIntersectionColor, hostColor(data.prop9Color));
    style.setTrait(Style::kHiddenEdgeColor, hostColor(data.prop10Color));
    style.setTrait(Style::kHiddenEdgePattern, patternToHost(data.prop11Pattern));
    style.setTrait(Style::kHaloGap, int(data.prop22Value), differs(data.prop22Value > 0));
    // Mode 2 gives both the materials and the textures bit, mode 1 only materials. setDisplay
    // turns either combination back into the same mode.
    style.setTrait(Style::kDisplay, (data.prop25Mode >= 1 ? Style::kMaterials : 0) |
                                        (data.prop25Mode == 2 ? Style::kTextures : 0) |
                                        (data.prop25Bit1 ? Style::kBackgrounds : 0));
    return style;
}

// Converts the screen effects of a whole style, starting from default values. On a device below
// kEffectLevel no effect comes on and no effect parameter is read; only the stroke texture is
// still taken over.
void GsVisualStyleEx::setFromVisualStyle(const ZxGiVisualStyle& style) {
    using Effect = GlobalEffectParaData;
    assign(GsVisualStyleEx());
    const auto integer = [&](int32_t Effect::*field, int property) {
        set(&NetData::globalEffect, field, style.trait(property).asInt());
    };
    const auto number = [&](float Effect::*field, int property) {
        set(&NetData::globalEffect, field, style.trait(property).asFloat());
    };
    const bool capable = featureLevel() >= kEffectLevel;
    uint32_t flags = 0;
    // Collects the flag of an effect that is on and reports it, so that the blocks below read
    // parameters only for effects in use. Those of the others keep their defaults.
    const auto effect = [&](int property, uint32_t flag) {
        const bool on = capable && style.trait(property).asBoolean();
        flags |= on ? flag : 0;
        return on;
    };
    effect(Style::kPosterizes, kEffect31);
    effect(Style::kSketchIsPlain, kEffect32);
    if (effect(Style::kChangesContrast, kContrast)) {
        integer(&Effect::prop46Value, Style::kContrast);
        integer(&Effect::prop47Value, Style::kBrightness);
        integer(&Effect::prop48Value, Style::kContrastPower);
    }
    if (effect(Style::kTints, kTint))
        setProp44Color(color(style, Style::kTintColor));
    if (effect(Style::kBlurs, kEffect33))
        integer(&Effect::prop37Value, Style::kBlurRadius);
    if (effect(Style::kSketches, kSketch)) {
        number(&Effect::prop38Value, Style::kSketchRotation);
        number(&Effect::prop39Value, Style::kSketchScale);
        integer(&Effect::prop40Value, Style::kSketchPattern);
        setProp41Color(color(style, Style::kSketchColor));
    }
    if (effect(Style::kBlooms, kEffect35)) {
        integer(&Effect::prop42Value, Style::kBloomThreshold);
        integer(&Effect::prop50Value, Style::kBloomStrength);
        integer(&Effect::prop43Value, Style::kBloomRadius);
    }
    effect(36, kEffect36);
    // kAnyEffect goes along with every other flag: a tint alone gives 0x400 | 0x800 = 0xC00.
    // Silhouettes need it too, even without an effect, and then the flags are just 0x800. With
    // neither, the flags stay 0.
    if (flags != 0 || (capable && style.testBits(Style::kEdgeDisplay, Style::kSilhouettes)))
        set(&NetData::scene, &SceneData::effectFlags, flags | kAnyEffect);
    setText(style.trait(Style::kStrokeTexture).asString());
}

// Changes one property in place. Apart from the edge display, the operation plays no part: the
// value is taken as a whole.
void GsVisualStyleEx::setProperty(uint32_t property, uint32_t operation, const ZxGiVariant& value) {
    using Effect = GlobalEffectParaData;
    const auto change = [&](auto Effect::*field, auto to) { set(&NetData::globalEffect, field, to); };
    const auto needEffects = [&](uint32_t flags) {
        set(&NetData::scene, &SceneData::effectFlags, scene().effectFlags | flags | kAnyEffect);
    };
    // Switching on adds kAnyEffect, switching off removes only the effect's own bit, so 0xC00
    // without tint becomes 0x800. On a device below the level a request to switch on is treated as
    // switching off.
    const auto effect = [&](uint32_t flag) {
        if (value.asBoolean() && featureLevel() >= kEffectLevel)
            needEffects(flag);
        else
            set(&NetData::scene, &SceneData::effectFlags, scene().effectFlags & ~flag);
    };
    const auto color = [&] {
        GsColorValue converted;
        convertCmColor(converted, value.asColor());
        return converted;
    };
    switch (property) {
    case Style::kEdgeDisplay:
        // Silhouettes ask for kAnyEffect without a flag of their own, hence the 0. Switching them
        // off leaves the flags as they are.
        if (operation != Style::kBitsOff && (value.asInt() & Style::kSilhouettes) && featureLevel() >= kEffectLevel)
            needEffects(0);
        return;
    case Style::kPosterizes:
        return effect(kEffect31);
    case Style::kSketchIsPlain:
        return effect(kEffect32);
    case Style::kBlurs:
        return effect(kEffect33);
    case Style::kSketches:
        return effect(kSketch);
    case Style::kBlooms:
        return effect(kEffect35);
    case 36:
        return effect(kEffect36);
    case Style::kChangesContrast:
        return effect(kContrast);
    case Style::kTints:
        return effect(kTint);
    // Parameters are stored even while their effect is off, so an effect and its parameters may
    // arrive in any order.
    case Style::kContrast:
        return change(&Effect::prop46Value, value.asInt());
    case Style::kBrightness:
        return change(&Effect::prop47Value, value.asInt());
    case Style::kContrastPower:
        return change(&Effect::prop48Value, value.asInt());
    case Style::kTintColor:
        return setProp44Color(color());
    case Style::kBlurRadius:
        return change(&Effect::prop37Value, value.asInt());
    case Style::kSketchRotation:
        return change(&Effect::prop38Value, value.asFloat());
    case Style::kSketchScale:
        return change(&Effect::prop39Value, value.asFloat());
    case Style::kSketchPattern:
        return change(&Effect::prop40Value, value.asInt());
    case Style::kSketchColor:
        return setProp41Color(color());
    case Style::kBloomThreshold:
        return change(&Effect::prop42Value, value.asInt());
    case Style::kBloomStrength:
        return change(&Effect::prop50Value, value.asInt());
    case Style::kBloomRadius:
        return change(&Effect::prop43Value, value.asInt());
    case Style::kStrokeTexture:
        return setText(value.asString());
    }
}
