/*
 * Keeps all properties in one array indexed by their number, while propertyType() decides whether
 * the number, the colour or the shared text of the style counts. Each setTrait overload wraps its
 * argument in a variant for store(), which converts it to the property's type; trait() goes the
 * opposite way. Numbers out of range have the type kUndefined, and the methods that test for it
 * rely on this as their bounds check. A new property therefore needs its type there and, unless it
 * starts at zero, an entry in the tables below.
 */
#include "host/ZxGiVisualStyle.h"

#include <utility>

namespace {

// kDisplay consists of bits, too, but isn't among these: it has to be given whole, as in 0x1 | 0x4
// = 5 for backgrounds and materials.
constexpr bool isBitProperty(int property) {
    return property == ZxGiVisualStyle::kFaceModifiers || property == ZxGiVisualStyle::kEdgeDisplay ||
           property == ZxGiVisualStyle::kEdgeModifiers;
}

using Style = ZxGiVisualStyle;

/// Neutral numbers; all others are 0, false, white or empty.
constexpr std::pair<Style::Property, double> neutralNumbers[] = {
    {Style::kFaceColors, Style::kOwnColors},
    {Style::kFaceOpacity, 1},
    {Style::kHighlight, 30},
    {Style::kHiddenEdgePattern, Style::kSolid},
    {Style::kIntersectionPattern, Style::kSolid},
    {Style::kEdgeOpacity, 1},
    {Style::kEdgeOverhang, 5},
    {Style::kEdgeJitter, 1},
    {Style::kSilhouetteWidth, 3},
    {Style::kDisplay, Style::kBackgrounds},
    {Style::kColorStrength, 1},
    {Style::kSeeThrough, true},
    {Style::kContrastPower, 1},
    {Style::kEdgeWiggle, 1},
    {Style::kStripeDensity, 20},
};
constexpr Style::Property blackColors[] = {Style::kEdgeColor, Style::kSilhouetteColor, Style::kSketchColor,
                                           Style::kTintColor, Style::kOtherStripeColor};
/// What the style for rendering changes.
constexpr std::pair<Style::Property, double> renderingNumbers[] = {
    {Style::kFaces, Style::kMaterialFaces},
    {Style::kFaceLighting, Style::kSmooth},
    {Style::kDisplay, Style::kBackgrounds | Style::kMaterials | Style::kTextures}};

} // namespace

ZxGiVisualStyle::ZxGiVisualStyle(int type) {
    for (const auto& [property, value] : neutralNumbers)
        m_traits[property].number = value;
    for (int property : blackColors)
        m_traits[property].color = ZxCmColor(0, 0, 0);
    // Comes after the neutral numbers because it overwrites some: kDisplay goes from 1 to 1 | 4 |
    // 8 = 13. Any other type stays flat.
    if (type == kRendered)
        for (const auto& [property, value] : renderingNumbers)
            m_traits[property].number = value;
    // Traits start as kSet. Left so, these two would impose their initial white and a transparency
    // of 0 on objects.
    m_traits[kOverrideColor].operation = m_traits[kOverrideTransparency].operation = kNotSet;
}

// Unnamed numbers within the range have types as well: 17 is an integer, 28 and 36 are booleans.
// -1 and 63 are undefined.
ZxGiVariant::Type ZxGiVisualStyle::propertyType(int property) {
    switch (property) {
    case 28:
    case kSeeThrough:
    case kPosterizes:
    case kSketchIsPlain:
    case kBlurs:
    case kSketches:
    case kBlooms:
    case 36:
    case kChangesContrast:
    case kTints:
        return ZxGiVariant::kBoolean;
    case kFaceOpacity:
    case kHighlight:
    case kCreaseAngle:
    case kEdgeOpacity:
    case kColorStrength:
    case kSketchRotation:
    case kSketchScale:
    case kOverrideTransparency:
    case kStripeDensity:
    case kStripeDirection:
        return ZxGiVariant::kDouble;
    case kFaceColor:
    case kIntersectionColor:
    case kHiddenEdgeColor:
    case kEdgeColor:
    case kSilhouetteColor:
    case kSketchColor:
    case kTintColor:
    case kOverrideColor:
    case kStripeColor:
    case kOtherStripeColor:
        return ZxGiVariant::kColor;
    case kStrokeTexture:
        return ZxGiVariant::kString;
    default:
        return property >= 0 && property < kPropertyCount ? ZxGiVariant::kInt : ZxGiVariant::kUndefined;
    }
}

// The 0 for an unknown number is the same as kNotSet.
int ZxGiVisualStyle::operation(int property) const {
    return propertyType(property) == ZxGiVariant::kUndefined ? 0 : m_traits[property].operation;
}

// Answers in the property's type, not in that of the value once passed: kFaceOpacity set to the
// integer 1 comes back as the double 1.
ZxGiVariant ZxGiVisualStyle::trait(int property) const {
    switch (propertyType(property)) {
    case ZxGiVariant::kBoolean:
        return ZxGiVariant(m_traits[property].number != 0);
    case ZxGiVariant::kInt:
        return ZxGiVariant(int32_t(m_traits[property].number));
    case ZxGiVariant::kDouble:
        return ZxGiVariant(m_traits[property].number);
    case ZxGiVariant::kColor:
        return ZxGiVariant(m_traits[property].color);
    case ZxGiVariant::kString:
        // There is a single text for the whole style, so a second property of type kString would
        // share it with kStrokeTexture.
        return ZxGiVariant(m_text);
    default:
        return {};
    }
}

void ZxGiVisualStyle::store(int property, const ZxGiVariant& value, int operation) {
    const ZxGiVariant::Type type = propertyType(property);
    if (type == ZxGiVariant::kUndefined)
        return;
    Trait& trait = m_traits[property];
    // Recorded for bit operations, too, though they change the number right here: 0x8 with kBitsOn
    // and 0x2 becomes 0xA, and kBitsOff with 0x8 then leaves 0x2. Even kNotSet and kSkip store the
    // value.
    trait.operation = operation;
    if (type == ZxGiVariant::kColor)
        trait.color = value.asColor();
    else if (type == ZxGiVariant::kString)
        m_text = value.asString();
    else if (type == ZxGiVariant::kDouble)
        trait.number = value.asDouble();
    else if (type == ZxGiVariant::kBoolean)
        trait.number = value.asBoolean();
    else if (isBitProperty(property) && operation == kBitsOn)
        trait.number = int32_t(trait.number) | value.asInt();
    else if (isBitProperty(property) && operation == kBitsOff)
        trait.number = int32_t(trait.number) & ~value.asInt();
    else
        trait.number = value.asInt();
}

// The argument needn't match the property, as store() converts it: true for kEdgeOpacity becomes
// 1.
void ZxGiVisualStyle::setTrait(int property, int32_t value, int operation) {
    store(property, ZxGiVariant(value), operation);
}
void ZxGiVisualStyle::setTrait(int property, double value, int operation) {
    store(property, ZxGiVariant(value), operation);
}
void ZxGiVisualStyle::setTrait(int property, bool value, int operation) {
    store(property, ZxGiVariant(value), operation);
}
void ZxGiVisualStyle::setTrait(int property, const ZxCmColor& value, int operation) {
    store(property, ZxGiVariant(value), operation);
}
void ZxGiVisualStyle::setTrait(int property, const std::wstring& value, int operation) {
    store(property, ZxGiVariant(value), operation);
}

// Keeps the value, so an override can be turned off with kNotSet and on again with kSet without
// passing its colour anew.
void ZxGiVisualStyle::setOperation(int property, int operation) {
    if (propertyType(property) != ZxGiVariant::kUndefined)
        m_traits[property].operation = operation;
}

// One common bit is enough: with 0x2 stored, asking for 0x2 | 0x4 answers true. Unknown properties
// read as 0 and answer false.
bool ZxGiVisualStyle::testBits(int property, int bits) const { return (trait(property).asInt() & bits) != 0; }

void ZxGiVisualStyle::copyTrait(int property, const ZxGiVisualStyle& other) {
    if (property < 0 || property >= kPropertyCount)
        return;
    m_traits[size_t(property)] = other.m_traits[size_t(property)];
    // The text lies outside the array, so copying the trait alone would leave the old one in
    // place.
    if (propertyType(property) == ZxGiVariant::kString)
        m_text = other.m_text;
}
