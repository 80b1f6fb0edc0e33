// The host's visual style, 63 numbered properties, into the system's style data and back.
#include "common/GsHostColors.h"
#include "styles/GsVisualStyleEx.h"
#include "styles/GsVisualStyleProps.h"
#include "styles/registeredFeatures.h"

#include "host/Spanlet.h"
#include "host/ZxGiVisualStyle.h"

#include <algorithm>

namespace {

/// Screen effects and the fourth face style need a device of this level.
constexpr int kEffectLevel = 30;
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
    if (pattern == 2 || pattern == 3)
        return uint32_t(pattern) - 1;
    if (pattern >= 4 && pattern <= 10)
        return uint32_t(pattern);
    return pattern == 11 ? 16 : 0;
}
int patternToHost(uint32_t pattern) {
    if (pattern <= 2)
        return int(pattern) + 1;
    if (pattern >= 4 && pattern <= 10)
        return int(pattern);
    return pattern == 16 ? 11 : 1;
}

void setFaceModel(GsVisualStyleProps& props, int model) {
    switch (model) {
    case 0:
        props.clearFlags(GsVisualStyleProps::kFacesShown);
        break;
    case 1:
    case 3:
        props.setFlags(GsVisualStyleProps::kFacesShown);
        props.setProp0Model(0);
        break;
    case 2:
        props.setFlags(GsVisualStyleProps::kFacesShown);
        props.setProp0Model(isAdvancedMaterialRegistered() ? 1 : 0);
        break;
    case 4:
        if (featureLevel() < kEffectLevel) {
            props.setFlags(GsVisualStyleProps::kFacesShown);
            props.setProp0Model(0);
        } else {
            props.setProp0Model(3);
        }
        break;
    }
}

void setFaces(GsVisualStyleProps& props, const ZxGiVisualStyle& style) {
    props.writableMiscDataNewIncarnation();
    const int model = style.trait(0).asInt();
    setFaceModel(props, model);
    if (model == 4) {
        props.setFlags(GsVisualStyleProps::kFacesShown); // that carry the stripes
        for (const int property : {58, 59, 60, 61, 62})
            props.setProperty(uint32_t(property), 1, style.trait(property));
    }
    const int level = style.trait(1).asInt();
    if (level >= 0 && level <= 3)
        props.setProp1Level(uint32_t(level));
    if ((model == 2 || model == 3) && props.misc().prop1Level == 0)
        props.setProp1Level(2);
    else if (model == 0 || model == 1)
        props.setProp1Level(0);

    const int mode = style.trait(2).asInt();
    if (mode >= 1 && mode <= 5)
        props.setProp2Mode(uint32_t(mode));
    if (mode == 3 || mode == 4)
        props.setProp6Color(color(style, 6));

    const int modifiers = style.trait(3).asInt();
    props.setProp4Factor(modifiers & 0x1 ? style.trait(4).asDouble() : 1.0);
    props.writableMiscDataNewIncarnation().prop3Bit1 = (modifiers & 0x2) != 0;
    props.setProp5(modifiers & 0x2 ? style.trait(5).asDouble() / 100.0 : 0.0);
}

void setEdgeModel(GsVisualStyleProps& props, int model) {
    using Props = GsVisualStyleProps;
    switch (model) {
    case 0:
        props.clearFlags(Props::kFacetEdges | Props::kIsolines);
        break;
    case 1:
        props.clearFlags(Props::kFacetEdges);
        props.setFlags(Props::kIsolines);
        break;
    case 2:
        props.clearFlags(Props::kIsolines);
        props.setFlags(Props::kFacetEdges);
        break;
    }
}

void setEdges(GsVisualStyleProps& props, const ZxGiVisualStyle& style) {
    using Props = GsVisualStyleProps;
    props.writableMiscDataNewIncarnation();
    setEdgeModel(props, style.trait(7).asInt());
    const bool edges = (props.misc().flags & (Props::kFacetEdges | Props::kIsolines)) != 0;

    const int modifiers = style.trait(14).asInt();
    uint32_t looks = props.misc().facetEdgeStyle;
    if (const int jitter = style.trait(19).asInt(); (modifiers & 0x2) && jitter > 0) {
        looks |= Props::kJitter;
        props.setJitterAmount(Props::JitterAmount(jitter <= 3 ? jitter : 1));
    }
    if (const int wiggle = style.trait(53).asInt(); (modifiers & 0x100) && wiggle > 0) {
        looks |= Props::kWiggle;
        props.setWiggleAmount(Props::WiggleAmount(wiggle <= 3 ? wiggle : 1));
    }
    if (modifiers & 0x200)
        looks |= Props::kEdgeBit8;
    props.setFacetEdgeStyle(Props::FacetEdgeStyle(looks));

    props.setProp16Factor(modifiers & 0x80 ? std::clamp(style.trait(16).asFloat(), 0.0f, 1.0f) : 1.0f);
    props.setProp13Angle(style.trait(13).asDouble());
    const int display = style.trait(8).asInt();
    props.set(&Props::MiscData::prop8Bit1, (display & 0x2) != 0);
    // Property 20 is the edges' own colour; a style that leaves it unset draws them like the intersections.
    props.setProp15Color(color(style, style.operation(20) != 0 ? 20 : 15));
    props.setProp15SecondColor(color(style, 15));
    props.set(&Props::MiscData::prop21Value, uint16_t(style.trait(21).asShort()));
    props.setProp18Value(uint16_t(style.trait(18).asShort()));
    props.setProp14Bit1On((modifiers & 0x1) != 0);
    props.setProp14Bit8On((modifiers & 0x8) != 0);

    Props::MiscData& data = props.writableMiscDataNewIncarnation();
    data.prop14Bit64 = (modifiers & 0x40) != 0;
    data.prop8Bit8On = (display & 0x8) != 0 && edges;
    data.prop9Color = color(style, 9);
    data.prop12Pattern = patternFromHost(style.trait(12).asInt());
    data.prop8Bit4On = (display & 0x4) != 0 && edges;
    data.prop10Color = color(style, 10);
    data.prop11Pattern = patternFromHost(style.trait(11).asInt());
    if ((modifiers & 0x10) && edges) {
        data.prop22Value = uint32_t(style.trait(22).asInt());
        data.prop8Bit1 = false;
    }
}

void setDisplay(GsVisualStyleProps& props, int display) {
    GsVisualStyleProps::MiscData& data = props.writableMiscDataNewIncarnation();
    data.prop25Mode = display & 0x8 ? 2 : display & 0x4 ? 1 : 0;
    data.prop25Bit1 = (display & 0x1) != 0;
}

/// Switches edge looks on or off, by the host's bits.
void switchEdgeLooks(GsVisualStyleProps& props, int bits, bool on) {
    using Props = GsVisualStyleProps;
    if (bits & 0x1)
        props.setProp14Bit1On(on);
    if (bits & 0x8)
        props.setProp14Bit8On(on);
    uint32_t looks = 0;
    if (on) {
        looks |= bits & 0x2 ? Props::kJitter : 0;
        looks |= bits & 0x100 ? Props::kWiggle : 0;
    }
    looks |= bits & 0x200 && on ? Props::kEdgeBit8 : 0;
    props.setFacetEdgeStyle(Props::FacetEdgeStyle(looks));
}

} // namespace

void GsVisualStyleProps::setProperty(uint32_t property, uint32_t operation, const ZxGiVariant& value) {
    if (property == 14 && (operation == 2 || operation == 3))
        return switchEdgeLooks(*this, value.asInt(), operation == 3);
    if (operation != 1)
        return;
    const auto color = [&] {
        GsColorValue converted;
        convertCmColor(converted, value.asColor());
        return converted;
    };
    const auto word = [&] { return uint32_t(value.asInt()); };
    switch (property) {
    case 0:
        return setFaceModel(*this, value.asInt());
    case 1:
        return word() <= 3 ? setProp1Level(word()) : void();
    case 2:
        return setProp2Mode(word());
    case 4:
        return setProp4Factor(value.asFloat());
    case 5:
        return setProp5(value.asFloat() / 100.0f);
    case 6:
        return setProp6Color(color());
    case 7:
        return setEdgeModel(*this, value.asInt());
    case 9:
        return set(&MiscData::prop9Color, color());
    case 10:
        return set(&MiscData::prop10Color, color());
    case 11:
        writableMiscDataNewIncarnation().prop11Pattern = patternFromHost(value.asInt());
        return;
    case 12:
        writableMiscDataNewIncarnation().prop12Pattern = patternFromHost(value.asInt());
        return;
    case 13:
        return setProp13Angle(value.asFloat());
    case 15:
        return setProp15SecondColor(color());
    case 16:
        return setProp16Factor(std::clamp(value.asFloat(), 0.0f, 1.0f));
    case 18:
        return setProp18Value(uint16_t(word()));
    case 19:
        return setJitterAmount(JitterAmount(std::clamp(value.asInt(), 1, 3)));
    case 20:
        return setProp15Color(color());
    case 21:
        return set(&MiscData::prop21Value, uint16_t(word()));
    case 22:
        return set(&MiscData::prop22Value, word());
    case 25:
        return setDisplay(*this, value.asInt());
    case 26:
        return setProp26Value(value.asFloat() < 1e-9f ? 1.0 : value.asFloat());
    case 28:
        return set(&MiscData::prop28On, value.asBoolean());
    case 29:
        return set(&MiscData::prop29On, value.asBoolean());
    case 53:
        return setWiggleAmount(WiggleAmount(std::clamp(value.asInt(), 1, 3)));
    case 58:
        return set(&MiscData::prop58Value, word());
    case 59:
        return set(&MiscData::prop59Value, value.asFloat());
    case 60:
        return set(&MiscData::prop60Value, value.asFloat());
    case 61:
        return set(&MiscData::prop61Color, color());
    case 62:
        return set(&MiscData::prop62Color, color());
    }
}

void GsVisualStyleProps::setFromVisualStyle(const ZxGiVisualStyle& style) {
    reset();
    setFaces(*this, style);
    setEdges(*this, style);

    setDisplay(*this, style.trait(25).asInt());
    MiscData& data = writableMiscDataNewIncarnation();
    const double scale = style.trait(26).asDouble();
    data.prop26Value = scale < 1e-9 ? 1.0 : scale;
    data.prop28On = style.trait(28).asBoolean();
    data.prop29On = style.trait(29).asBoolean();
    if (style.operation(51) == 1) {
        data.prop51Set = true;
        data.prop51Color = color(style, 51);
    }
    if (style.operation(52) == 1) {
        data.prop52Set = true;
        data.prop52Value = style.trait(52).asDouble();
    }
}

ZxGiVisualStyle GsVisualStyleProps::toZxGiVisualStyle() const {
    const MiscData& data = misc();
    ZxGiVisualStyle style;
    /// Operation for a value that differs from the host's neutral one.
    constexpr int kDiffers = 3;
    const auto differs = [](bool yes) { return yes ? kDiffers : 1; };

    if (!(data.flags & kFacesShown))
        style.setTrait(0, 0);
    else if (data.prop0Model <= 2)
        style.setTrait(0, int(data.prop0Model) + 1);
    if (data.prop1Level <= 3)
        style.setTrait(1, int(data.prop1Level));
    if (data.prop2Mode >= 1 && data.prop2Mode <= 5)
        style.setTrait(2, int(data.prop2Mode));
    if (data.prop2Mode == 3 || data.prop2Mode == 4)
        style.setTrait(6, hostColor(data.prop6Color), kDiffers);
    style.setTrait(4, double(data.prop4Factor), differs(data.prop4Factor != 1.0f));
    const double share = data.prop5Level > 0.0f ? 1.01 - data.prop5Level : data.prop5Level;
    style.setTrait(5, data.prop3Bit1 ? share * 100.0 : 0.0, differs(!data.prop3Bit1 || data.prop5Level != 1.0f));

    const uint32_t edges = data.flags & (kFacetEdges | kIsolines);
    if (edges != (kFacetEdges | kIsolines))
        style.setTrait(7, edges == kFacetEdges ? 2 : edges == kIsolines ? 1 : 0);
    const bool jitter = data.facetEdgeStyle & kJitter, wiggle = data.facetEdgeStyle & kWiggle;
    style.setTrait(19, jitter && data.jitterAmount <= 3 ? int(data.jitterAmount) : 1, differs(jitter));
    style.setTrait(53, wiggle && data.wiggleAmount <= 3 ? int(data.wiggleAmount) : 1, differs(wiggle));
    style.setTrait(16, double(data.prop16Factor), differs(data.prop16Factor != 1.0f));
    style.setTrait(13, data.prop13Angle);
    if (data.prop8Bit1)
        style.setTrait(8, 2, kDiffers);
    if (data.prop8Bit8On)
        style.setTrait(8, 8, kDiffers);
    if (data.prop8Bit4On)
        style.setTrait(8, 4, kDiffers);
    style.setTrait(20, hostColor(data.prop15Color));
    style.setTrait(21, int(data.prop21Value));
    style.setTrait(18, int(data.prop18Value), differs(data.prop14Bit1On));
    style.setTrait(15, hostColor(data.prop15SecondColor), differs(data.prop14Bit8On));
    style.setTrait(9, hostColor(data.prop9Color));
    style.setTrait(10, hostColor(data.prop10Color));
    style.setTrait(11, patternToHost(data.prop11Pattern));
    style.setTrait(22, int(data.prop22Value), differs(data.prop22Value > 0));
    style.setTrait(25, (data.prop25Mode == 1 ? 4 : data.prop25Mode == 2 ? 12 : 0) + (data.prop25Bit1 ? 1 : 0));
    return style;
}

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
    const auto effect = [&](int property, uint32_t flag) {
        const bool on = capable && style.trait(property).asBoolean();
        flags |= on ? flag : 0;
        return on;
    };
    effect(31, kEffect31);
    effect(32, kEffect32);
    if (effect(45, kContrast)) {
        integer(&Effect::prop46Value, 46);
        integer(&Effect::prop47Value, 47);
        integer(&Effect::prop48Value, 48);
    }
    if (effect(49, kTint))
        setProp44Color(color(style, 44));
    if (effect(33, kEffect33))
        integer(&Effect::prop37Value, 37);
    if (effect(34, kSketch)) {
        number(&Effect::prop38Value, 38);
        number(&Effect::prop39Value, 39);
        integer(&Effect::prop40Value, 40);
        setProp41Color(color(style, 41));
    }
    if (effect(35, kEffect35)) {
        integer(&Effect::prop42Value, 42);
        integer(&Effect::prop50Value, 50);
        integer(&Effect::prop43Value, 43);
    }
    effect(36, kEffect36);
    if (flags != 0 || (capable && style.testBits(8, 2)))
        set(&NetData::scene, &SceneData::effectFlags, flags | kAnyEffect);
    setText(style.trait(54).asString());
}
