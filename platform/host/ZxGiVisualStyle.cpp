#include "host/ZxGiVisualStyle.h"

#include <utility>

namespace {

constexpr bool isBitProperty(int property) { return property == 3 || property == 8 || property == 14; }

/// Neutral numbers; all others are 0, false, white or empty.
constexpr std::pair<int, double> neutralNumbers[] = {
    {2, 1},  {4, 1},  {5, 30}, {11, 1}, {12, 1}, {16, 1}, {18, 5},  {19, 1},
    {21, 3}, {25, 1}, {26, 1}, {29, 1}, {48, 1}, {53, 1}, {59, 20},
};
constexpr int blackColors[] = {15, 20, 41, 44};
/// What the style for rendering changes: faces lit smoothly, materials and textures shown.
constexpr std::pair<int, double> renderingNumbers[] = {{0, 2}, {1, 2}, {25, 13}};

} // namespace

ZxGiVisualStyle::ZxGiVisualStyle(int type) {
    for (const auto& [property, value] : neutralNumbers)
        m_traits[property].number = value;
    for (int property : blackColors)
        m_traits[property].color = ZxCmColor(0, 0, 0);
    if (type == 8)
        for (const auto& [property, value] : renderingNumbers)
            m_traits[property].number = value;
    m_traits[51].operation = m_traits[52].operation = 0;
}

ZxGiVariant::Type ZxGiVisualStyle::propertyType(int property) {
    switch (property) {
    case 28:
    case 29:
    case 31:
    case 32:
    case 33:
    case 34:
    case 35:
    case 36:
    case 45:
    case 49:
        return ZxGiVariant::kBoolean;
    case 4:
    case 5:
    case 13:
    case 16:
    case 26:
    case 38:
    case 39:
    case 52:
    case 59:
    case 60:
        return ZxGiVariant::kDouble;
    case 6:
    case 9:
    case 10:
    case 15:
    case 20:
    case 41:
    case 44:
    case 51:
    case 61:
    case 62:
        return ZxGiVariant::kColor;
    case 54:
        return ZxGiVariant::kString;
    default:
        return property >= 0 && property < kPropertyCount ? ZxGiVariant::kInt : ZxGiVariant::kUndefined;
    }
}

int ZxGiVisualStyle::operation(int property) const {
    return propertyType(property) == ZxGiVariant::kUndefined ? 0 : m_traits[property].operation;
}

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
    trait.operation = operation;
    if (type == ZxGiVariant::kColor)
        trait.color = value.asColor();
    else if (type == ZxGiVariant::kString)
        m_text = value.asString();
    else if (type == ZxGiVariant::kDouble)
        trait.number = value.asDouble();
    else if (type == ZxGiVariant::kBoolean)
        trait.number = value.asBoolean();
    else if (isBitProperty(property) && operation == 3)
        trait.number = int32_t(trait.number) | value.asInt();
    else if (isBitProperty(property) && operation == 2)
        trait.number = int32_t(trait.number) & ~value.asInt();
    else
        trait.number = value.asInt();
}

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

void ZxGiVisualStyle::setOperation(int property, int operation) {
    if (propertyType(property) != ZxGiVariant::kUndefined)
        m_traits[property].operation = operation;
}

bool ZxGiVisualStyle::testBits(int property, int bits) const { return (trait(property).asInt() & bits) != 0; }

void ZxGiVisualStyle::copyTrait(int property, const ZxGiVisualStyle& other) {
    if (property < 0 || property >= kPropertyCount)
        return;
    m_traits[size_t(property)] = other.m_traits[size_t(property)];
    if (propertyType(property) == ZxGiVariant::kString)
        m_text = other.m_text;
}
