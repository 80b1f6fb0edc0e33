/*
 * Brings text of mixed writing directions into the order in which it is shown. FriBidi gives each
 * character a level, the text is cut where the level changes, each piece is put in reading order
 * on its own, and then the pieces are sorted. Every shown character keeps its index in the
 * original text, so a caller can map back.
 */
#include "windows/TextServices.h"

#include <fribidi.h>

#include <algorithm>
#include <numeric>

namespace windows {
std::vector<ScriptItem> ScriptItemize(const std::wstring& text) {
    // One element per wchar_t, so that an index into the levels is also an index into the text.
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
    // FriBidi answers 0 when it fails; the caller then gets no runs, as for an empty text.
    if (!fribidi_get_par_embedding_levels_ex(types.data(), brackets.data(), length, &direction, levels.data()))
        return items;
    // Levels 0 0 1 1 0 give runs that start at 0, 2 and 4.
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
            // A bracket has to face the other way in a run read from the right.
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
            // A letter at 3, its accent at 4 and a letter at 5 come out as places 5, 3, 4. The
            // search stops at the start of the run, even at an accent without a letter.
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
    // With levels 0 1 2 1 0, level 2 turns a single run and changes nothing; level 1 turns the
    // middle three, which gives runs 0 3 2 1 4.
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
} // namespace windows
