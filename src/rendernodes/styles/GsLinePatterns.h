#pragma once

#include <cstdint>
#include <span>
#include <string_view>

/// A line pattern of the host's short list: its name, and dashes, dots (0) and gaps (negative) in pixels.
struct GsDashPattern {
    const wchar_t* name = L"";
    std::span<const double> dashes;
};

/// Empty for other names.
GsDashPattern linePatternOf(std::wstring_view name);
/// The pattern of a number (see mapLinePattern); without name and dashes for continuous lines and unknown numbers.
GsDashPattern linePatternOf(uint32_t number);
