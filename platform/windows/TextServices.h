#pragma once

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
