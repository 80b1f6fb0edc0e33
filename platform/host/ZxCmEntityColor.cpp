/*
 * Computes the default index colours at compile time, so that makeRGB finds them even during the
 * start-up of other static objects.
 */
#include "host/ZxCmEntityColor.h"

#include <cmath>

namespace {
// 1 to 7 pure hues and white, 8 and 9 greys; then 24 hues, each in five brightnesses, full and pale; last six greys.
constexpr std::array<uint32_t, 256> standardPalette() {
    std::array<uint32_t, 256> table{0x000000, 0xFF0000, 0xFFFF00, 0x00FF00, 0x00FFFF,
                                    0x0000FF, 0xFF00FF, 0xFFFFFF, 0x808080, 0xC0C0C0};
    constexpr int brightness[5] = {255, 204, 153, 102, 51};
    for (int i = 10; i < 250; ++i) {
        // Index 34 has hue 2, so sector 0 and part 2. Its brightness is 153 and, being even, its
        // low is 0; rising is 76, which gives 0x994C00. Odd indices raise low to half of high, the
        // pale variant.
        const int hue = (i - 10) / 10, sector = hue / 4, part = hue % 4;
        const int high = brightness[(i - 10) % 10 / 2], low = i % 2 ? high / 2 : 0;
        const int rising = low + (high - low) * part / 4, falling = high - (high - low) * part / 4;
        const int rgb[6][3] = {{high, rising, low},  {falling, high, low}, {low, high, rising},
                               {low, falling, high}, {rising, low, high},  {high, low, falling}};
        table[size_t(i)] = uint32_t(rgb[sector][0] << 16 | rgb[sector][1] << 8 | rgb[sector][2]);
    }
    // Greys climb evenly from 51 to 255.
    for (int i = 250; i < 256; ++i)
        table[size_t(i)] = uint32_t(51 + (i - 250) * 204 / 5) * 0x010101;
    return table;
}
} // namespace

constinit std::array<uint32_t, 256> ZxCmEntityColor::palette = standardPalette();
