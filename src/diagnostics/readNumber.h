#pragma once

#include <algorithm>
#include <cstdint>
#include <cwchar>
#include <limits>
#include <string>

/// A whole number as commands give it: decimal, octal with a leading 0, hexadecimal with 0x. No number reads as 0, one
/// out of range as the nearest that fits.
inline int32_t readNumber(const std::wstring& word) {
    using Limits = std::numeric_limits<int32_t>;
    return int32_t(std::clamp<long long>(std::wcstoll(word.c_str(), nullptr, 0), Limits::min(), Limits::max()));
}
