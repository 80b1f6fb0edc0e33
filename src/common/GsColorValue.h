#pragma once

#include <cstdint>

/// A colour as entities and styles give it: by block, by layer, an index of the palette, or red, green, blue, alpha.
struct GsColorValue {
    enum Kind : uint32_t { kNone = 0, kByBlock = 1, kByLayer = 2, kIndexed = 3, kTrueColor = 4 };

    uint32_t kind = kNone;
    /// Indexed: the index in the low 16 bits. True colour: red in the lowest byte, then green, blue, alpha.
    uint32_t value = 0;

    static constexpr GsColorValue none() { return {kNone, 0xFF000000}; }
    static constexpr GsColorValue byBlock() { return {kByBlock, 0}; }
    static constexpr GsColorValue byLayer() { return {kByLayer, 0}; }
    static constexpr GsColorValue indexed(uint16_t index) { return {kIndexed, index}; }
    static constexpr GsColorValue trueColor(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha = 255) {
        return {kTrueColor, uint32_t(red) | uint32_t(green) << 8 | uint32_t(blue) << 16 | uint32_t(alpha) << 24};
    }

    constexpr uint16_t index() const { return uint16_t(value); }
    constexpr uint8_t red() const { return uint8_t(value); }
    constexpr uint8_t green() const { return uint8_t(value >> 8); }
    constexpr uint8_t blue() const { return uint8_t(value >> 16); }
    constexpr uint8_t alpha() const { return uint8_t(value >> 24); }

    /// Whether what it stands for may change. Windows have palettes of their own; none is the entity's own colour.
    constexpr bool follows() const { return kind <= kIndexed; }

    /// The value counts for indexed and true colours only.
    friend constexpr bool operator==(const GsColorValue& a, const GsColorValue& b) {
        if (a.kind != b.kind)
            return false;
        if (a.kind == kIndexed)
            return a.index() == b.index();
        return a.kind != kTrueColor || a.value == b.value;
    }
};
