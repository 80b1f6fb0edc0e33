#pragma once

#include "windows/LogFont.h"
#include "windows/Window.h"

#include <string>
#include <vector>

namespace windows {
/// A run of one direction; it ends where the next one starts.
struct ScriptItem {
    int start = 0;
    bool rightToLeft = false;
    int level = 0; ///< 0: plain left to right
};
/// Runs of equal bidirectional level in a left-to-right paragraph; none for an empty text.
std::vector<ScriptItem> ScriptItemize(const std::wstring& text);
/// A run as it is shown, and where each of its characters stands in the text.
struct ShownRun {
    std::wstring text;
    std::vector<int> places;
};
/// Those of a text from left to right.
std::vector<ShownRun> shownRuns(const std::wstring& text);
} // namespace windows

/// Tells which code pages a text needs.
class IMLangCodePages {
public:
    virtual ~IMLangCodePages() = default;
    /// Longest leading run that shares code pages; false on failure.
    virtual bool GetStrCodePages(const wchar_t* text, int length, uint32_t priority, uint32_t& mask,
                                 int& runLength) = 0;
};

/// Finds a font for code pages that the asked one lacks.
class IMLangFontLink2 {
public:
    virtual ~IMLangFontLink2() = default;
    virtual bool GetFontCodePages(HDC context, const LOGFONTW& font, uint32_t& mask) = 0;
    virtual bool MapFont(HDC context, const LOGFONTW& font, uint32_t mask, LOGFONTW& mapped) = 0;
};

namespace windows {
/// Null pointers: not available. Until another one is installed, it is the service of this machine's fonts.
struct MultiLanguage {
    IMLangFontLink2* fontLink = nullptr;
    IMLangCodePages* codePages = nullptr;
};
/// Main thread. Whoever installs a service keeps its objects.
MultiLanguage multiLanguage();
void setMultiLanguage(const MultiLanguage& service);
} // namespace windows
