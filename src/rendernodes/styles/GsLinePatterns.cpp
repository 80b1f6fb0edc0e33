/*
 * Holds a fixed table of dash patterns and looks rows up by name or by number. The lookup by name
 * searches the table and passes the row's index to the lookup by number, which works out how many
 * entries are in use. Results point into the constant table, so they stay valid for the whole run.
 */
#include "rendernodes/styles/GsLinePatterns.h"

#include <iterator>

namespace {

// The longest row, QUOR_ISO15W100, fills all ten places.
constexpr size_t kMostDashes = 10;
struct Row {
    const wchar_t* name;
    double dashes[kMostDashes]; ///< ends with the last gap
};
/// By the numbers that visual styles, plot styles and entities use.
constexpr Row kPatterns[] = {
    {L"", {}},
    {L"QUOR_DASHED", {12, -6}},
    {L"QUOR_DOTTED", {0, -4}},
    {L"QUOR_DASH_DOT", {12, -4, 0, -4}},
    {L"QUOR_SHORT_DASH", {6, -6}},
    {L"QUOR_MEDIUM_DASH", {12, -6}},
    {L"QUOR_LONG_DASH", {24, -6}},
    {L"QUOR_SHORT_DASH_X2", {12, -12}},
    {L"QUOR_MEDIUM_DASH_X2", {24, -12}},
    {L"QUOR_LONG_DASH_X2", {48, -12}},
    {L"QUOR_MEDIUM_LONG_DASH", {18, -6}},
    {L"QUOR_MEDIUM_DASH_SHORT_DASH_SHORT_DASH", {12, -6, 6, -6, 6, -6}},
    {L"QUOR_LONG_DASH_SHORT_DASH", {24, -6, 6, -6}},
    {L"QUOR_LONG_DASH_DOT_DOT", {24, -4, 0, -4, 0, -4}},
    {L"QUOR_LONG_DASH_DOT", {24, -4, 0, -4}},
    {L"QUOR_MEDIUM_DASH_DOT_SHORT_DASH_DOT", {12, -4, 0, -4, 6, -4, 0, -4}},
    {L"QUOR_DASHED_SPARSE_DOT", {0, -8}},
    {L"QUOR_SOLID_6_PIXELS_BLANK_6_PIXELS", {3, -6, 3}}, // short lines have a gap, too
    {L"", {}},
    {L"DOTX2", {0, -8}},
    {L"QUOR_ISO02W100", {12, -3}},
    {L"QUOR_ISO03W100", {12, -18}},
    {L"QUOR_ISO04W100", {24, -3, 0, -3}},
    {L"QUOR_ISO05W100", {24, -3, 0, -3, 0, -3}},
    {L"QUOR_ISO06W100", {24, -3, 0, -3, 0, -3, 0, -3}},
    {L"QUOR_ISO07W100", {0, -3}},
    {L"QUOR_ISO08W100", {24, -3, 6, -3}},
    {L"QUOR_ISO09W100", {24, -3, 6, -3, 6, -3}},
    {L"QUOR_ISO10W100", {12, -3, 0, -3}},
    {L"QUOR_ISO11W100", {12, -3, 12, -3, 0, -3}},
    {L"QUOR_ISO12W100", {12, -3, 0, -3, 0, -3}},
    {L"QUOR_ISO13W100", {12, -3, 12, -3, 0, -3, 0, -3}},
    {L"QUOR_ISO14W100", {12, -3, 0, -3, 0, -3, 0, -3}},
    {L"QUOR_ISO15W100", {12, -3, 12, -3, 0, -3, 0, -3, 0, -3}},
};

} // namespace

GsDashPattern linePatternOf(std::wstring_view name) {
    // Rows 0 and 18 have no name, so an empty name is turned away before the comparison.
    for (uint32_t number = 0; number < std::size(kPatterns); ++number)
        if (!name.empty() && name == kPatterns[number].name)
            return linePatternOf(number);
    return {};
}

GsDashPattern linePatternOf(uint32_t number) {
    if (number >= std::size(kPatterns))
        return {};
    const Row& row = kPatterns[number];
    // A zero is both a dot and an unused place, so the count runs to the last entry that isn't
    // zero: {0, -4} gives 2 and keeps its leading dot. A row that ended in a dot would lose it.
    size_t count = 0;
    for (size_t i = 0; i < kMostDashes; ++i)
        if (row.dashes[i] != 0)
            count = i + 1;
    return {row.name, {row.dashes, count}};
}
