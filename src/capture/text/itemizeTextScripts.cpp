#include "capture/text/itemizeTextScripts.h"

#include "windows/TextServices.h"

#include <utility>

bool itemizeTextScripts(std::wstring& text) {
    std::wstring shown;
    for (const windows::ShownRun& run : windows::shownRuns(text))
        shown += run.text;
    return std::exchange(text, shown) != shown;
}
