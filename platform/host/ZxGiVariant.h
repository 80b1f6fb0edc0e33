/// A typed value with a name table. Reading another type converts and never fails.
#pragma once
#include "host/ZxCmColor.h"
#include "host/ZxRxObject.h"
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

// The type tells which field counts: m_number for booleans, integers and doubles, else m_color,
// m_text or m_elements. set() changes the type but clears no other field.
class ZxGiVariant : public ZxRxObject {
    ZXRX_CLASS(ZxGiVariant)
    enum Type { kUndefined = 0, kBoolean = 1, kInt = 2, kDouble = 3, kColor = 4, kString = 5, kTable = 6 };

    ZxGiVariant() = default;
    // The argument's type picks the constructor: true makes a boolean, 1 an integer and 1.0 a
    // double.
    explicit ZxGiVariant(bool value) : m_type(kBoolean), m_number(value) {}
    explicit ZxGiVariant(int32_t value) : m_type(kInt), m_number(value) {}
    explicit ZxGiVariant(double value) : m_type(kDouble), m_number(value) {}
    explicit ZxGiVariant(const ZxCmColor& value) : m_type(kColor), m_color(value) {}
    explicit ZxGiVariant(const std::wstring& value) : m_type(kString), m_text(value) {}
    // Without this overload a pointer would become a boolean, since C++ prefers that conversion to
    // building a std::wstring. Null counts as empty text.
    explicit ZxGiVariant(const wchar_t* value) : m_type(kString), m_text(value ? value : L"") {}

    Type type() const { return m_type; }
    bool asBoolean() const;
    int32_t asInt() const;
    int16_t asShort() const;
    float asFloat() const { return float(asDouble()); }
    double asDouble() const;
    ZxCmColor asColor() const;
    std::wstring asString() const;

    /// Makes it a table; elements keep their order and an existing name takes the new value.
    void set(const std::wstring& name, const ZxGiVariant& value);
    // A later set() may move the elements, so keep no references to them across it.
    const std::vector<std::pair<std::wstring, ZxGiVariant>>& elements() const { return m_elements; }

    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiVariant>(*this); }

private:
    Type m_type = kUndefined;
    // A double holds every int32_t exactly, so integers come back unchanged.
    double m_number = 0;
    ZxCmColor m_color;
    std::wstring m_text;
    std::vector<std::pair<std::wstring, ZxGiVariant>> m_elements;
};
