#pragma once

#include "host/ZxCmEntityColor.h"

/// The host's colour object by value; white at first.
class ZxCmColor {
public:
    ZxCmColor() : ZxCmColor(255, 255, 255) {}
    ZxCmColor(uint8_t red, uint8_t green, uint8_t blue) { m_color.setRGB(red, green, blue); }

    ZxCmEntityColor::Method colorMethod() const { return m_color.colorMethod(); }
    /// 256 for by layer, 0 for what has no index.
    uint16_t colorIndex() const {
        if (colorMethod() == ZxCmEntityColor::Method::index)
            return m_color.colorIndex();
        return colorMethod() == ZxCmEntityColor::Method::byLayer ? 256 : 0;
    }
    /// Those of an index colour come from the palette.
    uint8_t red() const { return rgb().red(); }
    uint8_t green() const { return rgb().green(); }
    uint8_t blue() const { return rgb().blue(); }
    void setColorMethod(ZxCmEntityColor::Method method) { m_color.setColorMethod(method); }
    void setColorIndex(uint16_t index) { m_color.setColorIndex(index); }
    void setRGB(uint8_t red, uint8_t green, uint8_t blue) { m_color.setRGB(red, green, blue); }

private:
    ZxCmEntityColor rgb() const {
        ZxCmEntityColor color = m_color;
        color.makeRGB();
        return color;
    }

    ZxCmEntityColor m_color;
};
