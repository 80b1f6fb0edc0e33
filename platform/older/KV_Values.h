#pragma once

#include <cmath>
#include <cstdint>

struct KV_Point {
    float x = 0, y = 0, z = 0;
};

struct KV_Point_D {
    double x = 0, y = 0, z = 0;
};

struct KV_Vector_D {
    double x = 0, y = 0, z = 0;
    /// A zero vector stays zero.
    void normalize() {
        const double length = std::sqrt(x * x + y * y + z * z);
        if (length > 0) {
            x /= length;
            y /= length;
            z /= length;
        }
    }
};

/// Colour bytes; together one little-endian word alpha, red, green, blue.
struct KV_RGB32 {
    uint8_t blue = 0, green = 0, red = 0, alpha = 0;
    static constexpr KV_RGB32 from_word(uint32_t word) {
        return {uint8_t(word), uint8_t(word >> 8), uint8_t(word >> 16), uint8_t(word >> 24)};
    }
    constexpr uint32_t word() const {
        return uint32_t(alpha) << 24 | uint32_t(red) << 16 | uint32_t(green) << 8 | blue;
    }
    constexpr bool operator==(const KV_RGB32&) const = default;
};

/// Colour of 0 to 1; of fog 0 to 255.
struct KV_Color {
    float red = 0, green = 0, blue = 0;
    bool operator==(const KV_Color&) const = default;
};

/// Device pixels; both ends belong to it.
struct KV_Int_Rectangle {
    int left = 0, right = 0, bottom = 0, top = 0;
    bool operator==(const KV_Int_Rectangle&) const = default;
};
