#pragma once

#include <array>
#include <cstdint>

/// Packed colour of an entity, one word: the top byte tells the method; below it red, green and blue, or the index in
/// the low 16 bits.
class ZxCmEntityColor {
public:
    enum class Method : uint8_t {
        byLayer = 0xC0,
        byBlock = 0xC1,
        trueColor = 0xC2,
        index = 0xC3,
        foreground = 0xC5,
        current = 0xC8,
    };

    uint32_t word = 0xC2000000;
    constexpr ZxCmEntityColor() {}
    constexpr explicit ZxCmEntityColor(uint32_t word) : word(word) {}

    constexpr Method colorMethod() const { return Method(word >> 24); }
    constexpr uint8_t red() const { return uint8_t(word >> 16); }
    constexpr uint8_t green() const { return uint8_t(word >> 8); }
    constexpr uint8_t blue() const { return uint8_t(word); }
    constexpr uint16_t colorIndex() const { return uint16_t(word); }
    constexpr void setColorMethod(Method method) { word = uint32_t(method) << 24; }
    constexpr void setRGB(uint8_t red, uint8_t green, uint8_t blue) {
        word = 0xC2000000 | uint32_t(red) << 16 | uint32_t(green) << 8 | blue;
    }
    constexpr void setColorIndex(uint16_t index) { word = 0xC3000000 | index; }
    /// An index colour becomes its true colour, any other keeps its low bytes.
    void makeRGB() {
        if (colorMethod() == Method::index)
            word = colorIndex() > 0 && colorIndex() < 256 ? palette[colorIndex()] : 0xFFFFFF;
        word = 0xC2000000 | (word & 0xFFFFFF);
    }
    void makeTrueColor() { makeRGB(); }
    /// 0x00RRGGBB.
    constexpr uint32_t getRGB() const { return word & 0xFFFFFF; }
    constexpr bool operator==(const ZxCmEntityColor&) const = default;

    /// The host's index colours, 0x00RRGGBB; set it before drawing starts.
    static std::array<uint32_t, 256> palette;
};
