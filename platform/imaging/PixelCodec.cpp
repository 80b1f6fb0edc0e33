#include "imaging/PixelCodec.h"

#include <algorithm>
#include <cstring>

namespace Imvo::PixelCodec {
namespace {
int channel(uint32_t color, int shift) { return int(color >> shift & 0xFF); }

int nearest(std::span<const uint32_t> table, uint32_t color) {
    int best = 0, least = INT32_MAX;
    for (size_t i = 0; i < table.size() && least > 0; ++i) {
        int distance = 0;
        for (int shift : {0, 8, 16, 24}) {
            const int difference = channel(table[i], shift) - channel(color, shift);
            distance += difference * difference;
        }
        if (distance < least) {
            least = distance;
            best = int(i);
        }
    }
    return best;
}
} // namespace

bool knows(const DataModel& model) { return model.type() >= 1 && model.type() <= 4; }

bool sameLayout(const DataModel& a, const DataModel& b) {
    return a.type() == b.type() && a.bitsPerPixel() == b.bitsPerPixel() && a.channelOrder() == b.channelOrder() &&
           a.bitFieldLayout() == b.bitFieldLayout() && std::ranges::equal(a.colors(), b.colors());
}

void decode(const DataModel& model, const uint8_t* row, int width, uint32_t* colors) {
    if (model.type() == 1) {
        const int bytes = model.bitsPerPixel() / 8, red = model.channelOrder() == 1 ? 0 : 2;
        for (int x = 0; x < width; ++x, row += bytes)
            colors[x] = uint32_t(bytes == 4 ? row[3] : 255) << 24 | uint32_t(row[red]) << 16 | uint32_t(row[1]) << 8 |
                        row[2 - red];
        return;
    }
    const std::span<const uint32_t> table = model.colors();
    for (int x = 0; x < width; ++x) {
        const size_t index = model.type() == 4 ? row[x / 8] >> (7 - x % 8) & 1 : row[x];
        colors[x] = index < table.size() ? table[index] : 0;
    }
}

void encode(const DataModel& model, const uint32_t* colors, int width, uint8_t* row) {
    if (model.type() == 1) {
        const int bytes = model.bitsPerPixel() / 8, red = model.channelOrder() == 1 ? 0 : 2;
        for (int x = 0; x < width; ++x, row += bytes) {
            row[red] = uint8_t(colors[x] >> 16);
            row[1] = uint8_t(colors[x] >> 8);
            row[2 - red] = uint8_t(colors[x]);
            if (bytes == 4)
                row[3] = uint8_t(colors[x] >> 24);
        }
        return;
    }
    // Neighbours mostly have one colour, so that the last answer is worth keeping.
    uint32_t last = 0;
    int index = -1;
    for (int x = 0; x < width; ++x) {
        if (index < 0 || colors[x] != last) {
            last = colors[x];
            index = model.type() == 3
                        ? (channel(last, 16) * 299 + channel(last, 8) * 587 + channel(last, 0) * 114 + 500) / 1000
                        : nearest(model.colors(), last);
        }
        if (model.type() == 4)
            row[x / 8] = uint8_t((row[x / 8] & ~(0x80 >> x % 8)) | (index ? 0x80 >> x % 8 : 0));
        else
            row[x] = uint8_t(index);
    }
}

void copy(const uint8_t* from, int fromX, uint8_t* to, int toX, int count, int bitsPerPixel) {
    if (bitsPerPixel % 8 == 0) {
        const size_t bytes = size_t(bitsPerPixel) / 8;
        std::memcpy(to + size_t(toX) * bytes, from + size_t(fromX) * bytes, size_t(count) * bytes);
        return;
    }
    for (int i = 0; i < count; ++i) {
        const int source = fromX + i, target = toX + i;
        const int bit = from[source / 8] >> (7 - source % 8) & 1;
        to[target / 8] = uint8_t((to[target / 8] & ~(0x80 >> target % 8)) | bit << (7 - target % 8));
    }
}
} // namespace Imvo::PixelCodec
