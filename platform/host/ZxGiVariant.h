// A typed value with a name table. Reading another type converts and never fails.
#pragma once
#include "host/ZxCmColor.h"
#include "host/ZxRxObject.h"
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

class ZxGiVariant : public ZxRxObject {
    ZXRX_CLASS(ZxGiVariant)
    enum Type { kUndefined = 0, kBoolean = 1, kInt = 2, kDouble = 3, kColor = 4, kString = 5, kTable = 6 };

    ZxGiVariant() = default;
    explicit ZxGiVariant(bool value) : type_(kBoolean), number_(value) {}
    explicit ZxGiVariant(int32_t value) : type_(kInt), number_(value) {}
    explicit ZxGiVariant(double value) : type_(kDouble), number_(value) {}
    explicit ZxGiVariant(const ZxCmColor& value) : type_(kColor), color_(value) {}
    explicit ZxGiVariant(const std::wstring& value) : type_(kString), text_(value) {}
    explicit ZxGiVariant(const wchar_t* value) : type_(kString), text_(value ? value : L"") {}

    Type type() const { return type_; }
    bool asBoolean() const;
    int32_t asInt() const;
    int16_t asShort() const;
    float asFloat() const { return float(asDouble()); }
    double asDouble() const;
    ZxCmColor asColor() const;
    std::wstring asString() const;

    // Makes it a table; elements keep their order and an existing name takes the new value.
    void set(const std::wstring& name, const ZxGiVariant& value);
    const std::vector<std::pair<std::wstring, ZxGiVariant>>& elements() const { return elements_; }

    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiVariant>(*this); }

private:
    Type type_ = kUndefined;
    double number_ = 0;
    ZxCmColor color_;
    std::wstring text_;
    std::vector<std::pair<std::wstring, ZxGiVariant>> elements_;
};
