#include "windows/TextServices.h"

#include <fribidi.h>

namespace windows {
namespace {
MultiLanguage installed;
}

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

MultiLanguage multiLanguage() { return installed; }
void setMultiLanguage(const MultiLanguage& service) { installed = service; }
} // namespace windows
