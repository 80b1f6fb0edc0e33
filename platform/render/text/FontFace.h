// Fonts of this machine by name, with their measures and outlines in units of the em square. Any thread.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "render/geometry/SBox.h"
#include "render/text/TextStyle.h"

namespace VYR::Text {

class FontFace {
public:
    /// The face for a style, or the best substitute; null when there are no fonts at all.
    static std::shared_ptr<FontFace> Find(const TextStyle&);
    virtual ~FontFace() = default;

    struct Shape {
        std::vector<std::vector<float2>> Contours;
        std::vector<float2> Triangles;
        SBox2 Box;
    };
    struct Placed {
        std::uint32_t Glyph;
        int Character;
        float Advance, ShiftX, ShiftY;
    };
    virtual const Shape& Outline(std::uint32_t glyph) = 0;
    virtual std::vector<Placed> Place(const wchar_t* text, int length, bool kerning) = 0;
    virtual bool HasGlyph(wchar_t) = 0;

    int UnitsPerEm = 2048;
    float Ascent = 0.8f, Descent = 0.2f, LineGap = 0, CapHeight = 0.7f;
    bool Italic = false, Bold = false;
};

} // namespace VYR::Text
