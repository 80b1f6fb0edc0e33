/*
 * Writes and searches a palette of 256 colours and fills it with an evenly spaced colour cube.
 * resize() sets the levels per channel, then install() passes each combination to set_entry(),
 * which ignores indices outside 0 to 255 and counts the writes of an entry.
 */
#include "older/KV_Palette.h"

#include <algorithm>

void KV_Palette::set_entry(int index, KV_RGB32 color) {
    if (index < 0 || index > 255)
        return;
    Entry& entry = writable().entries[size_t(index)];
    entry = {color.red, color.green, color.blue, color.alpha, entry.use_count + 1};
}

// Compares squared distances without alpha; among equals the lowest index wins. The handle must
// not be empty.
int KV_Palette::closest_match(KV_RGB32 color, bool) const {
    const auto distance = [&](const Entry& entry) {
        const int red = entry.red - color.red, green = entry.green - color.green, blue = entry.blue - color.blue;
        return red * red + green * green + blue * blue;
    };
    const auto& entries = get()->entries;
    return int(std::min_element(entries.begin(), entries.end(),
                                [&](const Entry& a, const Entry& b) { return distance(a) < distance(b); }) -
               entries.begin());
}

void KV_Color_Cube::resize(int red, int green, int blue) {
    m_levels[0] = std::clamp(red, 0, 256);
    m_levels[1] = std::clamp(green, 0, 256);
    m_levels[2] = std::clamp(blue, 0, 256);
}

void KV_Color_Cube::install(KV_Palette& palette) const {
    // Spreads the steps over 0 to 255 with rounding: of 3 levels, step 1 gives (255 + 1) / 2 =
    // 128. A single level gives 0, which avoids dividing by zero.
    const auto level = [&](int channel, int step) {
        return uint8_t(m_levels[channel] > 1 ? (step * 255 + (m_levels[channel] - 1) / 2) / (m_levels[channel] - 1)
                                             : 0);
    };
    int index = first_index;
    for (int red = 0; red < m_levels[0]; ++red)
        for (int green = 0; green < m_levels[1]; ++green)
            for (int blue = 0; blue < m_levels[2] && index < 256; ++blue)
                palette.set_entry(index++, {level(2, blue), level(1, green), level(0, red), 255});
}
