#include "capture/text/itemizeTextScripts.h"

#include "windows/TextServices.h"

#include <iterator>

bool itemizeTextScripts(std::wstring& text) {
    const std::vector<windows::ScriptItem> items = windows::ScriptItemize(text);
    if (items.empty())
        return false;
    std::wstring shown;
    shown.reserve(text.size());
    const auto append = [&](size_t i) {
        const size_t end = i + 1 < items.size() ? size_t(items[i + 1].start) : text.size();
        const auto from = text.begin() + ptrdiff_t(items[i].start), to = text.begin() + ptrdiff_t(end);
        if (items[i].rightToLeft)
            shown.append(std::make_reverse_iterator(to), std::make_reverse_iterator(from));
        else
            shown.append(from, to);
    };
    size_t leading = 0;
    while (leading < items.size() && !items[leading].rightToLeft && items[leading].level == 0)
        append(leading++);
    for (size_t i = items.size(); i-- > leading;)
        append(i);
    std::erase(shown, L'\0');
    text = std::move(shown);
    return true;
}
