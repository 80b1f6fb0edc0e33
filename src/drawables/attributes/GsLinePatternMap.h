#pragma once

#include <cstdint>

/// The system's number for a line pattern of the host; 0, continuous, for unknown ones.
constexpr uint32_t mapLinePattern(uint32_t code) noexcept {
    if (code >= 1 && code <= 16)
        return code;
    if (code >= 17 && code <= 30)
        return code + 3;
    return code == 32 ? 17 : code == 33 ? 19 : 0;
}
