#pragma once

#include "windows/TextServices.h"

#include <cstdint>
#include <map>
#include <string>

/// Finds fonts for the parts of a text that its own font lacks, through the system's multi-language service. Main
/// thread; what it has found out stays until the process ends.
class GsFontLinker {
public:
    static GsFontLinker& get();

    /// False while the service isn't available.
    bool connect();
    /// Tells how many characters of the text go together next. True when they need another font: then the description
    /// names it.
    bool nextRun(HDC context, const wchar_t* text, int length, int& runLength, LOGFONTW& font);

private:
    bool codePagesOf(HDC context, const LOGFONTW& font, uint32_t& mask);

    windows::MultiLanguage m_service;
    std::map<std::wstring, uint32_t> m_codePages;
    std::map<std::pair<std::wstring, uint32_t>, LOGFONTW> m_fallbacks; ///< by face name and missing code pages
};

/// Where fonts are asked what they cover: the same characters on every device.
HDC fontContext();
/// Unknown ones become the default.
uint8_t normalizeFontCharset(int32_t charset);

/// From now on the text engine asks the host for the font that stands in for a missing one, unless it has folders of
/// shape fonts of its own. Main thread.
void installFontAlternate();
