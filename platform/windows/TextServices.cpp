#include "windows/TextServices.h"

#include "render/text/FontFace.h"
#include "render/text/TextUtilities.h"

#include <fribidi.h>

#include <algorithm>
#include <numeric>

namespace windows {
namespace {

/// Scripts by their bit, with a letter that fonts for them have.
struct Script {
    wchar_t first, last, sample;
    uint32_t mask;
};
constexpr Script scripts[] = {
    {0x0370, 0x03FF, 0x03A9, 0x8},     {0x0400, 0x052F, 0x0416, 0x4},     {0x0590, 0x05FF, 0x05D0, 0x20},
    {0x0600, 0x077F, 0x0628, 0x40},    {0x0E00, 0x0E7F, 0x0E01, 0x10000}, {0x3040, 0x30FF, 0x3042, 0x20000},
    {0x3400, 0x9FFF, 0x4E2D, 0x40000}, {0xAC00, 0xD7AF, 0xAC00, 0x80000}, {0xFB1D, 0xFB4F, 0x05D0, 0x20},
    {0xFB50, 0xFEFC, 0x0628, 0x40},
};
constexpr uint32_t latin = 0x1;

uint32_t maskOf(wchar_t c) {
    for (const Script& script : scripts)
        if (c >= script.first && c <= script.last)
            return script.mask;
    return latin;
}

class MachineFonts : public IMLangFontLink2, public IMLangCodePages {
public:
    bool GetStrCodePages(const wchar_t* text, int length, uint32_t, uint32_t& mask, int& runLength) override {
        mask = 0;
        for (runLength = 0; runLength < length; ++runLength) {
            const wchar_t c = text[runLength];
            // Signs and blanks go with the letters around them.
            const bool isSign = c < L'0' || (c > L'9' && c < L'A');
            const uint32_t own = isSign ? mask : maskOf(c);
            if (mask && own != mask)
                break;
            mask = own;
        }
        return true;
    }
    bool GetFontCodePages(HDC, const LOGFONTW& font, uint32_t& mask) override {
        VYR::Text::TextStyle style;
        style.FontName = font.faceName;
        mask = latin;
        for (const Script& script : scripts)
            if (VYR::Text::TextUtilities::HasGlyph(style, script.sample))
                mask |= script.mask;
        return true;
    }
    bool MapFont(HDC, const LOGFONTW& font, uint32_t mask, LOGFONTW& mapped) override {
        for (const Script& script : scripts)
            if (script.mask & mask) {
                mapped = font;
                mapped.faceName = VYR::Text::FontFace::FamilyWith(script.sample);
                return !mapped.faceName.empty();
            }
        return false;
    }
};

MultiLanguage& installed() {
    static MachineFonts fonts;
    static MultiLanguage service{&fonts, &fonts};
    return service;
}

} // namespace

std::vector<ScriptItem> ScriptItemize(const std::wstring& text) {
    const std::vector<FriBidiChar> characters(text.begin(), text.end());
    const auto length = FriBidiStrIndex(characters.size());
    std::vector<FriBidiCharType> types(characters.size());
    std::vector<FriBidiBracketType> brackets(characters.size());
    std::vector<FriBidiLevel> levels(characters.size());
    std::vector<ScriptItem> items;
    if (characters.empty())
        return items;
    fribidi_get_bidi_types(characters.data(), length, types.data());
    fribidi_get_bracket_types(characters.data(), length, types.data(), brackets.data());
    FriBidiParType direction = FRIBIDI_PAR_LTR;
    if (!fribidi_get_par_embedding_levels_ex(types.data(), brackets.data(), length, &direction, levels.data()))
        return items;
    for (size_t i = 0; i < levels.size(); ++i)
        if (i == 0 || levels[i] != levels[i - 1])
            items.push_back({int(i), levels[i] % 2 != 0, levels[i]});
    return items;
}

std::vector<ShownRun> shownRuns(const std::wstring& text) {
    const std::vector<ScriptItem> items = ScriptItemize(text);
    std::vector<ShownRun> runs;
    std::vector<int> levels;
    for (size_t i = 0; i < items.size(); ++i) {
        const int start = items[i].start, end = i + 1 < items.size() ? items[i + 1].start : int(text.size());
        ShownRun& run = runs.emplace_back();
        levels.push_back(items[i].level);
        const auto add = [&](int place) {
            const wchar_t own = text[size_t(place)];
            FriBidiChar mirrored = 0;
            const bool isMirrored = items[i].rightToLeft && fribidi_get_mirror_char(FriBidiChar(own), &mirrored);
            run.text += isMirrored ? wchar_t(mirrored) : own;
            run.places.push_back(place);
        };
        const auto isAccent = [&](int place) {
            return fribidi_get_bidi_type(FriBidiChar(text[size_t(place)])) == FRIBIDI_TYPE_NSM;
        };
        if (!items[i].rightToLeft) {
            for (int place = start; place < end; ++place)
                add(place);
            continue;
        }
        // Accents stay behind their letters.
        for (int last = end; last > start;) {
            int letter = last - 1;
            while (letter > start && isAccent(letter))
                --letter;
            for (int place = letter; place < last; ++place)
                add(place);
            last = letter;
        }
    }
    // Innermost first: whatever lies at least that deep in text of the other direction changes sides.
    std::vector<size_t> order(runs.size());
    std::iota(order.begin(), order.end(), size_t(0));
    for (int level = levels.empty() ? 0 : std::ranges::max(levels); level > 0; --level)
        for (auto run = order.begin(); run != order.end();) {
            const auto first = std::find_if(run, order.end(), [&](size_t i) { return levels[i] >= level; });
            run = std::find_if(first, order.end(), [&](size_t i) { return levels[i] < level; });
            std::reverse(first, run);
        }
    std::vector<ShownRun> shown;
    for (const size_t i : order)
        shown.push_back(std::move(runs[i]));
    return shown;
}

MultiLanguage multiLanguage() { return installed(); }
void setMultiLanguage(const MultiLanguage& service) { installed() = service; }
} // namespace windows
