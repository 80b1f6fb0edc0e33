#include "capture/text/itemizeTextScripts.h"

#include "windows/TextServices.h"

#include <algorithm>

bool itemizeTextScripts(std::wstring& text) {
    struct Run {
        std::wstring text;
        int level;
    };
    std::vector<Run> runs;
    const std::vector<windows::ScriptItem> items = windows::ScriptItemize(text);
    int highest = 0;
    for (size_t i = 0; i < items.size(); ++i) {
        const size_t start = size_t(items[i].start),
                     end = i + 1 < items.size() ? size_t(items[i + 1].start) : text.size();
        Run& run = runs.emplace_back(Run{text.substr(start, end - start), items[i].level});
        if (items[i].rightToLeft) {
            std::ranges::reverse(run.text);
            std::ranges::transform(run.text, run.text.begin(), windows::mirroredCharacter);
        }
        highest = std::max(highest, run.level);
    }
    if (highest == 0)
        return false;
    // Innermost first: whatever lies at least that deep in text of the other direction changes sides.
    for (int level = highest; level > 0; --level)
        for (auto run = runs.begin(); run != runs.end();) {
            const auto first = std::find_if(run, runs.end(), [=](const Run& r) { return r.level >= level; });
            run = std::find_if(first, runs.end(), [=](const Run& r) { return r.level < level; });
            std::reverse(first, run);
        }
    text.clear();
    for (const Run& run : runs)
        text += run.text;
    return true;
}
