/*
 * Translates rows of pixels into 32-bit colour words, with alpha in the top byte and blue in the
 * lowest, and back into the simpler layouts. Callers ask knows and reads first, because decode and
 * encode report no failure. Decoding handles 8-bit colours and table lookups itself and sends each
 * pixel of a deeper model through deepColor. Encoding writes colour bytes directly, computes a
 * grey value, or searches the model's table.
 */
#include "imaging/PixelCodec.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace Imvo::PixelCodec {
namespace {
int channel(uint32_t color, int shift) { return int(color >> shift & 0xFF); }

// Compares the sum of squared differences over all four bytes, alpha included. The first of
// several equally near entries wins, an exact match ends the search, and an empty table gives 0.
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

// Copies the bytes out, since a pixel in a row need not be aligned for a Word.
template <typename Word>
Word wordAt(const uint8_t* pixel, int index) {
    Word word;
    std::memcpy(&word, pixel + size_t(index) * sizeof(Word), sizeof(Word));
    return word;
}
// Widens a 16-bit float. 0x3C00 has exponent 15 and mantissa 0, which gives 1024 * 2^-10 = 1.
// Exponent 0 has no implied 1024, and exponent 31 becomes infinity whatever the mantissa, so that
// a NaN shows as white or black by its sign.
float half(uint16_t bits) {
    const int exponent = bits >> 10 & 31;
    const auto mantissa = float(bits & 0x3FF);
    const float size = exponent == 0    ? std::ldexp(mantissa, -24)
                       : exponent == 31 ? INFINITY
                                        : std::ldexp(1024 + mantissa, exponent - 25);
    return bits & 0x8000 ? -size : size;
}
// Clamps to 0 to 1 before scaling: 0.5 becomes 127.5 + 0.5 = 128. The comparison is false for NaN,
// which therefore gives 0 and never reaches the conversion.
uint32_t byte(float value) { return value > 0 ? uint32_t(std::min(value, 1.0f) * 255 + 0.5f) : 0; }

/// A channel of the models with one word for each, as it is shown.
uint32_t deepChannel(int type, const uint8_t* pixel, int index) {
    switch (type) {
    case 7:
    case 10:
        return wordAt<uint16_t>(pixel, index) >> 8;
    case 8:
    case 11:
        return byte(half(wordAt<uint16_t>(pixel, index)));
    default:
        return byte(wordAt<float>(pixel, index));
    }
}

uint32_t deepColor(const DataModel& model, const uint8_t* pixel) {
    const int type = model.type();
    const auto join = [](uint32_t alpha, uint32_t red, uint32_t green, uint32_t blue) {
        return alpha << 24 | red << 16 | green << 8 | blue;
    };
    if (type == 5) {
        const uint32_t word = wordAt<uint16_t>(pixel, 0);
        // Stretches a narrow field to the full range, rounding down: 31 of 31 gives 255, and 16 of
        // 31 gives 4080 / 31 = 131.
        const auto field = [&](int shift, uint32_t most) { return (word >> shift & most) * 255 / most; };
        return model.bitFieldLayout() == 1
                   ? join(word & 0x8000 || !model.hasAlpha() ? 255 : 0, field(10, 31), field(5, 31), field(0, 31))
                   : join(255, field(11, 31), field(5, 63), field(0, 31));
    }
    if (type == 6) {
        const auto word = wordAt<uint32_t>(pixel, 0);
        // Three fields of ten bits with red lowest; each shift also drops the two low bits of its
        // field, so 1023 becomes 255. The top two bits of the word are ignored.
        return join(255, word >> 2 & 255, word >> 12 & 255, word >> 22 & 255);
    }
    const auto channel = [&](int index) { return deepChannel(type, pixel, index); };
    // These types have a single channel, which the product repeats in red, green and blue: 0x80
    // becomes 0x808080.
    if (type >= 10)
        return 0xFF000000 | channel(0) * 0x010101;
    const int red = model.channelOrder() == 2 ? 2 : 0;
    return join(model.hasAlpha() ? channel(3) : 255, channel(red), channel(1), channel(2 - red));
}
} // namespace

// The models that encode can write. It must be asked before encoding, as any type that encode
// doesn't expect would be treated as a table.
bool knows(const DataModel& model) { return model.type() >= 1 && model.type() <= 4; }

bool reads(const DataModel& model) { return model.type() >= 1 && model.type() <= 12; }

// The tables are compared too, because equal indices mean different colours under different
// tables.
bool sameLayout(const DataModel& a, const DataModel& b) {
    return a.type() == b.type() && a.bitsPerPixel() == b.bitsPerPixel() && a.channelOrder() == b.channelOrder() &&
           a.bitFieldLayout() == b.bitFieldLayout() && std::ranges::equal(a.colors(), b.colors());
}

void decode(const DataModel& model, const uint8_t* row, int width, uint32_t* colors) {
    if (model.type() == 1) {
        const int bytes = model.bitsPerPixel() / 8, red = model.channelOrder() == 1 ? 0 : 2;
        const bool hasAlpha = model.hasAlpha();
        for (int x = 0; x < width; ++x, row += bytes)
            colors[x] = uint32_t(hasAlpha ? row[3] : 255) << 24 | uint32_t(row[red]) << 16 | uint32_t(row[1]) << 8 |
                        row[2 - red];
        return;
    }
    if (!knows(model)) {
        for (int x = 0; x < width; ++x)
            colors[x] = deepColor(model, row + size_t(x) * size_t(model.bitsPerPixel() / 8));
        return;
    }
    const std::span<const uint32_t> table = model.colors();
    for (int x = 0; x < width; ++x) {
        // The leftmost pixel is the top bit of its byte: x = 10 is read from byte 1 with a shift
        // of 5. An index past the end of the table becomes 0, transparent black.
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
    // Below zero there is no answer yet, so that a first pixel of colour 0 isn't taken for a
    // repeated one.
    int index = -1;
    for (int x = 0; x < width; ++x) {
        if (index < 0 || colors[x] != last) {
            last = colors[x];
            // The weights add up to 1000 and the 500 rounds: pure red gives (76245 + 500) / 1000 =
            // 76, and white stays 255. Alpha plays no part in the grey.
            index = model.type() == 3
                        ? (channel(last, 16) * 299 + channel(last, 8) * 587 + channel(last, 0) * 114 + 500) / 1000
                        : nearest(model.colors(), last);
        }
        // Changes one bit and keeps its neighbours, so the unused bits after the last pixel stay
        // as the caller left them.
        if (model.type() == 4)
            row[x / 8] = uint8_t((row[x / 8] & ~(0x80 >> x % 8)) | (index ? 0x80 >> x % 8 : 0));
        else
            row[x] = uint8_t(index);
    }
}

// The two ranges must not overlap. A depth that isn't a multiple of 8 is copied as one bit per
// pixel, and target bits outside the range are kept.
void copy(const uint8_t* from, int fromX, uint8_t* to, int toX, int count, int bitsPerPixel) {
    if (bitsPerPixel % 8 == 0) {
        const size_t bytes = size_t(bitsPerPixel) / 8;
        std::memcpy(to + size_t(toX) * bytes, from + size_t(fromX) * bytes, size_t(count) * bytes);
        return;
    }
    for (int i = 0; i < count; ++i) {
        const int source = fromX + i, target = toX + i;
        // With fromX 3 and toX 9 the first bit comes from byte 0, shift 4, and goes to byte 1,
        // shift 6.
        const int bit = from[source / 8] >> (7 - source % 8) & 1;
        to[target / 8] = uint8_t((to[target / 8] & ~(0x80 >> target % 8)) | bit << (7 - target % 8));
    }
}
} // namespace Imvo::PixelCodec
