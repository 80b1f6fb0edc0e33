/*
 * Converts variants from one type to another and fills their name tables. The boolean and integer
 * readings all go through asDouble, so a new type needs its conversion there. asColor and asString
 * hand out their own field where the type allows it and otherwise start from the number, too.
 */
#include "host/ZxGiVariant.h"

#include "windows/PlainText.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>

namespace {

// NaN needs its own answer: std::clamp would let it through, and turning it into an integer is
// undefined behaviour.
double limited(double value, double least, double most) {
    return std::isnan(value) ? 0 : std::clamp(value, least, most);
}

} // namespace

bool ZxGiVariant::asBoolean() const { return asDouble() != 0; }
// Clamps first, then cuts towards zero: 2.9 gives 2, -2.9 gives -2 and 1e12 gives 2147483647.
int32_t ZxGiVariant::asInt() const { return int32_t(limited(asDouble(), INT32_MIN, INT32_MAX)); }
int16_t ZxGiVariant::asShort() const { return int16_t(limited(asDouble(), INT16_MIN, INT16_MAX)); }

double ZxGiVariant::asDouble() const {
    if (m_type == kString) {
        std::wstring_view text = m_text;
        double number = 0;
        windows::takeNumber(text, number);
        return number;
    }
    // Packs red highest and blue lowest: (255, 128, 0) becomes 16744448.
    if (m_type == kColor)
        return m_color.red() << 16 | m_color.green() << 8 | m_color.blue();
    return m_number;
}

ZxCmColor ZxGiVariant::asColor() const {
    if (m_type == kColor || m_type == kUndefined || m_type == kTable)
        return m_color;
    // Undoes the packing of asDouble; bits above the lowest 24 are dropped.
    const int rgb = asInt();
    return ZxCmColor(uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb));
}

std::wstring ZxGiVariant::asString() const {
    if (m_type == kString || m_type == kUndefined || m_type == kTable)
        return m_text;
    // Fifteen significant digits show 0.1 as 0.1, and even with sign and exponent they fit well
    // into 64 characters. The result is plain ASCII, so each char widens to one wchar_t.
    char text[64];
    return {text, std::to_chars(text, std::end(text), asDouble(), std::chars_format::general, 15).ptr};
}

void ZxGiVariant::set(const std::wstring& name, const ZxGiVariant& value) {
    // The value may be this table itself or one of its elements.
    ZxGiVariant copy = value;
    // The type may change only after the copy is made: an undefined variant that is put into
    // itself becomes an element that is still undefined.
    m_type = kTable;
    const auto found =
        std::find_if(m_elements.begin(), m_elements.end(), [&](const auto& element) { return element.first == name; });
    if (found == m_elements.end())
        m_elements.emplace_back(name, std::move(copy));
    else
        found->second = std::move(copy);
}
