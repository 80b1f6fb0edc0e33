#include "windows/DeviceText.h"

#include "render/text/FontFace.h"

#include <cstdlib>

VYR::Text::TextLayout windows::layoutOf(const LOGFONTW& font, const std::wstring& text) {
    constexpr int kUsual = 12;
    VYR::Text::TextStyle style;
    style.FontName = font.faceName;
    style.Weight = font.weight;
    style.Italic = font.italic;
    style.Underline = font.underline;
    style.StrikeOut = font.strikeOut;
    style.Height = float(font.height ? std::abs(font.height) : kUsual);
    // Positive heights are those of the character cell already.
    if (const auto face = VYR::Text::FontFace::Find(style); face && font.height <= 0)
        style.Height *= face->Ascent + face->Descent;
    return {style, text.c_str(), int(text.size()), true};
}
