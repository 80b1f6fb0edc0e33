#include "host/ZxGiVariant.h"

#include <algorithm>
#include <cmath>
#include <cwchar>

namespace {

double limited(double value, double least, double most) {
    return std::isnan(value) ? 0 : std::clamp(value, least, most);
}

} // namespace

bool ZxGiVariant::asBoolean() const { return asDouble() != 0; }
int32_t ZxGiVariant::asInt() const { return int32_t(limited(asDouble(), INT32_MIN, INT32_MAX)); }
int16_t ZxGiVariant::asShort() const { return int16_t(limited(asDouble(), INT16_MIN, INT16_MAX)); }

double ZxGiVariant::asDouble() const {
    if (m_type == kString)
        return std::wcstod(m_text.c_str(), nullptr);
    if (m_type == kColor)
        return m_color.red() << 16 | m_color.green() << 8 | m_color.blue();
    return m_number;
}

ZxCmColor ZxGiVariant::asColor() const {
    if (m_type == kColor || m_type == kUndefined || m_type == kTable)
        return m_color;
    const int rgb = asInt();
    return ZxCmColor(uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb));
}

std::wstring ZxGiVariant::asString() const {
    if (m_type == kString || m_type == kUndefined || m_type == kTable)
        return m_text;
    wchar_t text[64];
    std::swprintf(text, 64, L"%.15g", asDouble());
    return text;
}

void ZxGiVariant::set(const std::wstring& name, const ZxGiVariant& value) {
    // The value may be this table itself or one of its elements.
    ZxGiVariant copy = value;
    m_type = kTable;
    const auto found =
        std::find_if(m_elements.begin(), m_elements.end(), [&](const auto& element) { return element.first == name; });
    if (found == m_elements.end())
        m_elements.emplace_back(name, std::move(copy));
    else
        found->second = std::move(copy);
}
