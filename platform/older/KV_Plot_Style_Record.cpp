#include "older/KV_Plot_Style_Record.h"

#include <cwctype>

bool KV_Plot_Style_Record::same_name(const wchar_t* first, const wchar_t* second) {
    if (!first || !second)
        return first == second;
    while (*first && std::towlower(wint_t(*first)) == std::towlower(wint_t(*second))) {
        ++first;
        ++second;
    }
    return *first == *second;
}
