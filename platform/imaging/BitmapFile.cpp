/*
 * Reads uncompressed bitmaps into images and writes 24-bit ones. Reading checks the header,
 * settles the masks or the colour table, picks a data model from them, and only then makes the
 * image and converts row by row. Black and white stays at one bit, other indexed pictures get a
 * byte a pixel, and 16 and 32 bits become four channels, blue first.
 */
#include "imaging/PictureFormats.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace PictureFile {
namespace {
// Lowest byte first whatever the machine: 0x28 0x00 gives 40. Count may be four at most.
uint32_t little(const uint8_t* bytes, int count) {
    uint32_t value = 0;
    for (int i = 0; i < count; ++i)
        value |= uint32_t(bytes[i]) << (8 * i);
    return value;
}

/// Indices of one, four or eight bits, a byte each.
void unpack(const uint8_t* row, int width, uint32_t bits, uint8_t* out) {
    // The leftmost pixel sits in the highest bits. With four bits, x = 3 lies in byte 12 / 8 = 1
    // and is shifted by 8 - 4 - 4 = 0, the low half.
    for (size_t x = 0; x < size_t(width); ++x)
        out[x] = uint8_t(row[x * bits / 8] >> (8 - bits - x * bits % 8) & ((1u << bits) - 1));
}

/// Colours in any fields of 16 or 32 bits; masks of blue, green, red and alpha.
void pickFields(const uint8_t* row, int width, uint32_t bits, const uint32_t masks[4], uint8_t* out) {
    for (int x = 0; x < width; ++x, row += bits / 8, out += 4) {
        const uint32_t pixel = little(row, int(bits / 8));
        for (int c = 0; c < 4; ++c) {
            const int shift = masks[c] ? std::countr_zero(masks[c]) : 0;
            // Stretches the field to 0..255: 16 of 31 gives 131. The product needs 64 bits for
            // wide fields. A missing mask gives 255, so pixels without alpha are opaque.
            out[c] = masks[c] ? uint8_t(uint64_t((pixel & masks[c]) >> shift) * 255 / (masks[c] >> shift)) : 255;
        }
    }
}
} // namespace

// Uncompressed bitmaps of every depth.
bool readBitmap(std::FILE* file, Imvo::Image& image) {
    // 54 bytes are the two headers, which must be there; the rest, up to 70, are masks and stay
    // zero in a shorter file.
    uint8_t head[70] = {};
    if (std::fread(head, 1, sizeof head, file) < 54)
        return false;
    const uint32_t start = little(head + 10, 4), header = little(head + 14, 4);
    const int64_t width = int32_t(little(head + 18, 4)), height = int32_t(little(head + 22, 4));
    const uint32_t bits = little(head + 28, 2), compression = little(head + 30, 4);
    // The width limit keeps four bytes a pixel within an int, and INT32_MIN has no positive
    // counterpart for the row count.
    if (header < 40 || header > 1024 || width <= 0 || width > INT32_MAX / 4 || height == 0 || height == INT32_MIN ||
        (bits != 1 && bits != 4 && bits != 8 && bits != 16 && bits != 24 && bits != 32) ||
        (compression != 0 && !(compression == 3 && bits >= 16)))
        return false;
    uint32_t masks[4] = {0xFF, 0xFF00, 0xFF0000, 0}; // blue, green, red, alpha
    // The file names red first, the array blue first, hence 2 - i.
    if (compression == 3)
        for (size_t i = 0; i < 3; ++i)
            masks[2 - i] = little(head + 54 + i * 4, 4);
    else if (bits == 16)
        std::copy_n(std::initializer_list<uint32_t>{0x1F, 0x3E0, 0x7C00}.begin(), 3, masks);
    if (compression == 3 && header >= 56)
        masks[3] = little(head + 66, 4);

    std::vector<uint32_t> colors;
    if (bits <= 8) {
        const uint32_t named = little(head + 46, 4);
        // No count, or one too large for the depth, means the full table: 16 colours for four
        // bits.
        colors.resize(named == 0 || named > 1u << bits ? 1u << bits : named);
        if (std::fseek(file, long(14 + header), SEEK_SET) != 0 ||
            std::fread(colors.data(), 4, colors.size(), file) != colors.size())
            return false;
        for (uint32_t& color : colors)
            color |= 0xFF000000;
    }
    // Only these two exact tables stay bitonal. The inverted one has its bits flipped below, so
    // that ones are black in both cases.
    const bool bitonal = bits == 1 && colors == std::vector<uint32_t>{0xFFFFFFFF, 0xFF000000};
    const bool inverted = bits == 1 && colors == std::vector<uint32_t>{0xFF000000, 0xFFFFFFFF};
    std::shared_ptr<const Imvo::DataModel> model;
    if (bitonal || inverted)
        model = blackOnWhite();
    else if (bits <= 8)
        model = std::make_shared<Imvo::RgbPaletteModel>(colors);
    else
        model = std::make_shared<Imvo::RgbModel>(bits == 24 ? 2 : 1, 2);

    const int rows = int(std::abs(height));
    // File rows fill up to four bytes: three pixels of 24 bits are 72 bits, so 103 / 32 * 4 = 12
    // bytes.
    const int64_t pitch = (width * bits + 31) / 32 * 4;
    if (pitch > (sizeOf(file) - start) / rows || std::fseek(file, long(start), SEEK_SET) != 0)
        return false; // it promises more than it holds
    std::vector<uint8_t> row(static_cast<size_t>(pitch));
    try {
        image = Imvo::Image({int(width), rows}, model, true);
    } catch (const Imvo::IMVOException&) {
        return false;
    }
    for (int i = 0; i < rows; ++i) {
        // A positive height means the bottom row comes first: of two rows, the first read goes to
        // y = 1.
        const int y = height < 0 ? i : rows - 1 - i;
        if (std::fread(row.data(), 1, row.size(), file) != row.size() || !image.makeRoom(y))
            return false;
        uint8_t* out = image.pixelData() + int64_t(y) * image.bytesPerRow();
        // Copies the image's row length, which leaves the file's padding behind.
        if (bitonal || inverted || bits == 24)
            std::memcpy(out, row.data(), size_t(image.bytesPerRow()));
        else if (bits <= 8)
            unpack(row.data(), int(width), bits, out);
        else
            pickFields(row.data(), int(width), bits, masks, out);
        for (int x = 0; inverted && x < image.bytesPerRow(); ++x)
            out[x] = uint8_t(~out[x]);
    }
    return true;
}

// The positive height in the header promises the bottom row first, so next() has to deliver the
// rows in that order.
bool writeBitmap(std::FILE* file, RowSource& rows) {
    const Imvo::Size size = rows.size();
    const size_t pitch = (rows.rowBytes() + 3) / 4 * 4;
    std::vector<uint8_t> head;
    const auto put = [&](uint64_t value, int bytes) {
        for (int i = 0; i < bytes; ++i)
            head.push_back(uint8_t(value >> (8 * i)));
    };
    put('B' | 'M' << 8, 2);
    put(54 + pitch * size_t(size.height), 4);
    put(0, 4);
    put(54, 4);
    put(40, 4);
    put(uint32_t(size.width), 4);
    put(uint32_t(size.height), 4);
    put(1, 2);
    put(24, 2);
    put(0, 4);
    put(pitch * size_t(size.height), 4);
    put(2835, 4); // 72 pixels an inch
    put(2835, 4);
    put(0, 8);
    bool good = std::fwrite(head.data(), 1, head.size(), file) == head.size();
    const uint8_t gap[4] = {};
    // The first failed write ends the loop. Without padding the second call writes nothing and
    // returns 0, which counts as good.
    for (int y = 0; good && y < size.height; ++y)
        good = std::fwrite(rows.next(), 1, rows.rowBytes(), file) == rows.rowBytes() &&
               std::fwrite(gap, 1, pitch - rows.rowBytes(), file) == pitch - rows.rowBytes();
    return good;
}
} // namespace PictureFile
