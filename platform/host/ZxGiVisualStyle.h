/// A visual style: 63 numbered properties, each with an operation and a typed value.
#pragma once
#include "host/ZxGiVariant.h"
#include <array>

class ZxGiVisualStyle : public ZxRxObject {
    ZXRX_CLASS(ZxGiVisualStyle)
    static constexpr int kPropertyCount = 63;

    /// 2 is the flat default, 8 the style for rendering.
    explicit ZxGiVisualStyle(int type = 2);

    static ZxGiVariant::Type propertyType(int property);
    /// 0 not set, 1 set, 2 bits off, 3 bits on, 0xFFFFFFFF skip.
    int operation(int property) const;
    ZxGiVariant trait(int property) const;
    /// Operations 2 and 3 clear or set the given bits of the bit properties 3, 8 and 14; all others replace the value.
    void setTrait(int property, int32_t value, int operation = 1);
    void setTrait(int property, double value, int operation = 1);
    void setTrait(int property, bool value, int operation = 1);
    void setTrait(int property, const ZxCmColor& value, int operation = 1);
    void setTrait(int property, const std::wstring& value, int operation = 1);
    void setTrait(int property, const wchar_t* value, int operation = 1) {
        setTrait(property, std::wstring(value), operation);
    }
    void setOperation(int property, int operation);
    /// Value and operation of another style.
    void copyTrait(int property, const ZxGiVisualStyle& other);
    bool testBits(int property, int bits) const;

    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiVisualStyle>(*this); }

private:
    struct Trait {
        int operation = 1;
        double number = 0;
        ZxCmColor color;
    };
    void store(int property, const ZxGiVariant& value, int operation);

    std::array<Trait, kPropertyCount> m_traits;
    std::wstring m_text; // the one text property
};
