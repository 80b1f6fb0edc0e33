// Font, size and colour of a run of text, and the run itself. Plain values.
#pragma once

#include <string>

#include "render/geometry/Vec.h"

namespace VYR::Text {

struct TextStyle {
    /// Shape fonts: base names, joined by ",".
    KString FontName = L"Verdana";
    int CharSet = 1, Pitch = 0, Family = 0;
    /// 1: font of strokes, drawn as plain lines.
    std::uint8_t ShapeFont = 0;
    float4 Color = {1, 0, 0, 1};
    std::uint8_t ColorSet = 0;
    /// Height of the character cell in model units.
    float Height = 16, WidthFactor = 1, Tracking = 1;
    int Weight = 400;
    std::uint8_t Italic = 0, Underline = 0, StrikeOut = 0, Overline = 0;
    /// Degrees; rotation 90 = vertical text.
    float Oblique = 0, Rotation = 0;

    bool IsVertical() const { return Rotation == 90; }
};

class TextString {
public:
    TextString(const wchar_t* text) : mText(text ? text : L"") {}
    TextString(const wchar_t* text, int count) : mText(text ? std::wstring(text, count > 0 ? count : 0) : L"") {}
    const wchar_t* Data() const { return mText.c_str(); }
    int Length() const { return static_cast<int>(mText.size()); }

private:
    std::wstring mText;
};

} // namespace VYR::Text
