/*
 * Gives wholly clear pixels the colour of seen ones near by, so that filtering across an edge
 * mixes in no stray colour. It averages to half the size, fills that by calling itself, and copies
 * back.
 */
#include "images/fillClearPixels.h"

#include <vector>

void fillClearPixels(void* pixels, int width, int height, size_t pitch) {
    const auto row = [&](int y) {
        return reinterpret_cast<uint32_t*>(static_cast<uint8_t*>(pixels) + size_t(y) * pitch);
    };
    bool hasClear = false, hasSeen = false;
    for (int y = 0; y < height && !(hasClear && hasSeen); ++y)
        for (int x = 0; x < width; ++x)
            (row(y)[x] >> 24 ? hasSeen : hasClear) = true;
    // Also ends the recursion: a single pixel can't be both clear and seen.
    if (!hasClear || !hasSeen)
        return;
    // At half the size, where fewer are clear.
    const int columns = (width + 1) / 2, rows = (height + 1) / 2;
    std::vector<uint32_t> half(size_t(columns) * size_t(rows));
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < columns; ++x) {
            uint32_t sums[3] = {}, count = 0;
            for (int i = 0; i < 4; ++i) {
                const int column = 2 * x + i % 2, line = 2 * y + i / 2;
                // Past an odd rim counts as clear and so stays out of the average.
                const uint32_t pixel = column < width && line < height ? row(line)[column] : 0;
                if (pixel >> 24 == 0)
                    continue;
                ++count;
                for (int part = 0; part < 3; ++part)
                    sums[part] += pixel >> 8 * part & 255;
            }
            if (count)
                half[size_t(y) * size_t(columns) + size_t(x)] =
                    0xFF000000 | sums[2] / count << 16 | sums[1] / count << 8 | sums[0] / count;
        }
    // Cells without a seen pixel are still 0, thus clear, and get their colour here.
    fillClearPixels(half.data(), columns, rows, size_t(columns) * 4);
    // Seen pixels stay as they are, and the mask keeps alpha at 0.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (row(y)[x] >> 24 == 0)
                row(y)[x] = half[size_t(y / 2) * size_t(columns) + size_t(x / 2)] & 0xFFFFFF;
}
