/*
 * Settles which font shows which characters. splitTextByFontLink measures the stretch at the start
 * of a text that one font can show and adapts the style; callers go on behind it with a new copy
 * of the style. For fonts that are missing altogether, installFontAlternate gives the text engine
 * an object that asks the host.
 */
#include "capture/text/GsFontLinker.h"

#include "host/ZxDbHostApplicationServices.h"
#include "render/text/FontFace.h"
#include "render/text/TextGlobalSetting.h"
#include "render/text/TextUtilities.h"
#include "windows/PlainText.h"

#include <algorithm>

using VYR::Text::FontFace;
using VYR::Text::TextStyle;
using VYR::Text::TextUtilities;

namespace {

/// Characters that belong to whoever made the font: no other has them.
bool isPrivate(wchar_t c) { return c >= 0xE100 && c <= 0xF8FF; }

class FontAlternate : public VYR::Text::AFontAlternate {
public:
    bool Query(int& kind, Result* result, void*, void*) override {
        const ZxDbHostApplicationServices* services = zxdbHostApplicationServices();
        if (!result || !services)
            return false;
        std::wstring name = services->alternateFont();
        kind = 1;
        if (const size_t dot = name.find(L'.'); dot != std::wstring::npos) {
            // The suffix is read before it is cut off: "simplex.SHX" becomes "simplex" with kind
            // 2, while "arial.ttf" becomes "arial" with kind 1.
            if (windows::lowerCase(name.substr(dot + 1)) == L"shx")
                kind = 2;
            name.erase(dot);
        }
        result->Name = std::move(name);
        return true;
    }
};

} // namespace

void installFontAlternate() {
    using VYR::Text::TextGlobalSetting;
    VYR::Text::FontDeviceSetting& setting = TextGlobalSetting::GetFontDeviceSetting();
    // The cast finds an alternate installed earlier, so repeated calls, one for each text, create
    // no further objects.
    if (TextGlobalSetting::SHFontDirectories().empty() &&
        !dynamic_cast<FontAlternate*>(setting.FontAlternateFunction()))
        setting.FontAlternateFunction(new FontAlternate);
}

uint8_t normalizeFontCharset(int32_t charset) {
    // Must stay in ascending order for the binary search.
    constexpr int32_t known[] = {0, 2, 77, 128, 129, 130, 134, 136, 161, 162, 163, 177, 178, 186, 204, 222, 238, 255};
    // Compared before the cast to a byte, so 256 becomes 1 and doesn't pass as 0.
    return std::ranges::binary_search(known, charset) ? uint8_t(charset) : 1;
}

int splitTextByFontLink(const wchar_t* text, int length, TextStyle& style) {
    const auto own = FontFace::Find(style);
    if (!own || length <= 0)
        return length;
    const auto familyFor = [&](wchar_t c) { // empty: the font's own
        return own->HasGlyph(c) || isPrivate(c) || !FontFace::IsSign(c) ? VYR::Text::KString()
                                                                        : FontFace::FamilyWith(c, style);
    };
    const VYR::Text::KString family = familyFor(*text);
    // Starts at the second character, so at least one is taken and a caller's loop moves on.
    // Characters that aren't signs never end a stretch; they stay with the font before them.
    const wchar_t* const end =
        std::find_if(text + 1, text + length, [&](wchar_t c) { return familyFor(c) != family && FontFace::IsSign(c); });
    if (!family.empty()) {
        // Worked out while the style still names the old font. If that needs height 1.5 for
        // capitals of 1, a height of 3 means capitals of 2; a new font that needs 1.25 then gets
        // 2.5.
        const float capitals = style.Height / TextUtilities::CapHeightToHeight(style, 1);
        style.FontName = family;
        style.Height = TextUtilities::CapHeightToHeight(style, capitals);
    }
    return int(end - text);
}
