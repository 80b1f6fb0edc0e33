#include "capture/text/GsFontLinker.h"

#include "host/ZxDbHostApplicationServices.h"
#include "render/text/FontFace.h"
#include "render/text/TextGlobalSetting.h"
#include "render/text/TextUtilities.h"
#include "windows/MemoryDeviceContext.h"

#include <algorithm>
#include <cwctype>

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
            std::wstring extension = name.substr(dot + 1);
            std::ranges::transform(extension, extension.begin(), [](wchar_t c) { return wchar_t(std::towlower(c)); });
            if (extension == L"shx")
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
    if (TextGlobalSetting::SHFontDirectories().empty() &&
        !dynamic_cast<FontAlternate*>(setting.FontAlternateFunction()))
        setting.FontAlternateFunction(new FontAlternate);
}

HDC fontContext() {
    static windows::MemoryDeviceContext context(1, 1);
    return &context;
}

uint8_t normalizeFontCharset(int32_t charset) {
    constexpr int32_t known[] = {0, 2, 77, 128, 129, 130, 134, 136, 161, 162, 163, 177, 178, 186, 204, 222, 238, 255};
    return std::ranges::binary_search(known, charset) ? uint8_t(charset) : 1;
}

GsFontLinker& GsFontLinker::get() {
    static GsFontLinker linker;
    return linker;
}

bool GsFontLinker::connect() {
    if (!m_service.fontLink || !m_service.codePages)
        m_service = windows::multiLanguage();
    return m_service.fontLink && m_service.codePages;
}

bool GsFontLinker::codePagesOf(HDC context, const LOGFONTW& font, uint32_t& mask) {
    if (const auto known = m_codePages.find(font.faceName); known != m_codePages.end()) {
        mask = known->second;
        return true;
    }
    mask = 0;
    if (!m_service.fontLink->GetFontCodePages(context, font, mask) || mask == 0)
        return false;
    m_codePages.emplace(font.faceName, mask);
    return true;
}

/// Code pages tell which letters a font has, but of signs each font has others.
static bool splitAtMissingSigns(const wchar_t* text, int& runLength, LOGFONTW& font) {
    const auto familyFor = [&](wchar_t c) -> std::wstring { // empty: the font's own
        VYR::Text::TextStyle style;
        style.FontName = font.faceName;
        constexpr wchar_t kFirstSign = 0x80;
        return c < kFirstSign || VYR::Text::TextUtilities::HasGlyph(style, c) ? std::wstring()
                                                                              : VYR::Text::FontFace::FamilyWith(c);
    };
    const std::wstring family = familyFor(*text);
    int together = 1;
    while (together < runLength && familyFor(text[together]) == family)
        ++together;
    runLength = together;
    if (!family.empty())
        font.faceName = family;
    return !family.empty();
}

bool GsFontLinker::nextRun(HDC context, const wchar_t* text, int length, int& runLength, LOGFONTW& font) {
    runLength = length;
    if (!context || !connect() || font.faceName.empty())
        return false;
    if (length > 0 && isPrivate(*text)) {
        runLength = int(std::find_if_not(text, text + length, isPrivate) - text);
        return false;
    }
    uint32_t known = 0, needed = 0;
    int covered = 0;
    if (!codePagesOf(context, font, known) ||
        !m_service.codePages->GetStrCodePages(text, runLength, known, needed, covered))
        return false;
    runLength = std::clamp(covered, 1, runLength); // a run without characters would never end
    runLength = int(std::find_if(text, text + runLength, isPrivate) - text);
    if (needed == 0 || (needed & known))
        return splitAtMissingSigns(text, runLength, font);
    auto fallback = m_fallbacks.find({font.faceName, needed});
    if (fallback == m_fallbacks.end()) {
        LOGFONTW mapped;
        if (!m_service.fontLink->MapFont(context, font, needed, mapped))
            return false;
        fallback = m_fallbacks.emplace(std::pair(font.faceName, needed), std::move(mapped)).first;
    }
    const LOGFONTW& other = fallback->second;
    font.faceName = other.faceName;
    font.weight = other.weight;
    font.italic = other.italic;
    font.charSet = other.charSet;
    font.pitchAndFamily = other.pitchAndFamily;
    splitAtMissingSigns(text, runLength, font);
    return true;
}
