#pragma once

#include <cstdint>

/// Packed transparency, one word: the top byte tells the method (0 by layer, 1 by block, 2 by alpha), the low byte
/// holds alpha.
class ZxCmTransparency {
public:
    uint32_t word = 0;
    constexpr ZxCmTransparency() {}
    constexpr explicit ZxCmTransparency(uint32_t word) : word(word) {}

    constexpr bool isByAlpha() const { return word >> 24 == 2; }
    /// 0 to 1.
    constexpr double alphaPercent() const { return (word & 0xFF) / 255.0; }
    constexpr bool operator==(const ZxCmTransparency&) const = default;
};
