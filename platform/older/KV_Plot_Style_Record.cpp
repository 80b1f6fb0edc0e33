/*
 * Compares two style names letter by letter after lowering their case.
 */
#include "older/KV_Plot_Style_Record.h"

#include "windows/PlainText.h"

bool KV_Plot_Style_Record::same_name(const wchar_t* first, const wchar_t* second) {
    // Two null names are equal; a null name and an empty string are not.
    if (!first || !second)
        return first == second;
    while (*first && windows::lowerCase(*first) == windows::lowerCase(*second)) {
        ++first;
        ++second;
    }
    // Equal only when both names ended together: "Ab" and "aB" both stop at the terminator, while
    // "abc" and "ab" stop at c against the terminator.
    return *first == *second;
}
