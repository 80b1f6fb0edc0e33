/*
 * Moves TIFF pictures between a file and an image through libtiff. chooseModel picks the image's
 * layout and the change that the file's bytes need; readStrips and readTiles then copy pieces and
 * apply that change. Layouts that have no direct match go through readColors, where the library
 * itself produces colours. Writing keeps the layout of the image and describes it in the tags
 * before the first row. The library works on a duplicate descriptor, so the caller's file stays
 * open.
 */
#include "imaging/PictureFormats.h"

#include <algorithm>
#include <cstring>

#include <unistd.h>

#include <tiffio.h>

namespace PictureFile {
namespace {
struct Closer {
    void operator()(TIFF* tiff) const { TIFFClose(tiff); }
};
using Tiff = std::unique_ptr<TIFF, Closer>;

// No strip or tile is larger than this, whatever a header says.
constexpr tmsize_t kLargestPiece = tmsize_t(256) << 20;

Tiff open(std::FILE* file, const char* mode) {
    const int copy = dup(fileno(file)); // closed with the picture
    if (copy < 0)
        return nullptr;
    TIFFOpenOptions* options = TIFFOpenOptionsAlloc();
    // Returning 1 tells the library that the message is dealt with, so it prints nothing.
    const auto silent = [](TIFF*, void*, const char*, const char*, va_list) { return 1; };
    TIFFOpenOptionsSetMaxSingleMemAlloc(options, kLargestPiece);
    TIFFOpenOptionsSetErrorHandlerExtR(options, silent, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options, silent, nullptr);
    Tiff tiff(TIFFFdOpenExt(copy, "", mode, options));
    TIFFOpenOptionsFree(options);
    // When opening fails no picture takes over the duplicate, so it is closed here.
    if (!tiff)
        close(copy);
    return tiff;
}

// Suits tags with a 16-bit value. The result is the library's default when the file lacks the tag,
// and 0 when there is no default either.
uint16_t tag(TIFF* tiff, uint32_t name) {
    uint16_t value = 0;
    TIFFGetFieldDefaulted(tiff, name, &value);
    return value;
}

/// What is done to the bytes of the file.
enum class Change { None, Invert, SwapRedAndBlue, Unknown };

/// The layouts that are kept; for any other the library makes colours.
std::shared_ptr<const Imvo::DataModel> chooseModel(TIFF* tiff, Change& change) {
    const uint16_t bits = tag(tiff, TIFFTAG_BITSPERSAMPLE), samples = tag(tiff, TIFFTAG_SAMPLESPERPIXEL);
    uint16_t colors = PHOTOMETRIC_MINISBLACK;
    TIFFGetField(tiff, TIFFTAG_PHOTOMETRIC, &colors);
    // The JPEG decoder inside the library can deliver RGB. This is set before row and tile sizes
    // are asked for, since they depend on it, and the picture counts as RGB from here on.
    if (colors == PHOTOMETRIC_YCBCR && tag(tiff, TIFFTAG_COMPRESSION) == COMPRESSION_JPEG) {
        TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        colors = PHOTOMETRIC_RGB;
    }
    change = Change::None;
    const bool grey = colors == PHOTOMETRIC_MINISBLACK || colors == PHOTOMETRIC_MINISWHITE;
    // In blackOnWhite a 0 bit is white, which matches files where the least value is white; the
    // others are inverted.
    if (samples == 1 && grey && bits == 1) {
        change = colors == PHOTOMETRIC_MINISBLACK ? Change::Invert : Change::None;
        return blackOnWhite();
    }
    if (samples == 1 && grey && bits == 8) {
        // The opposite of the bitonal case, because the grey model has black at 0.
        change = colors == PHOTOMETRIC_MINISWHITE ? Change::Invert : Change::None;
        return std::make_shared<Imvo::RgbGrayModel>();
    }
    uint16_t *red = nullptr, *green = nullptr, *blue = nullptr;
    if (samples == 1 && colors == PHOTOMETRIC_PALETTE && bits == 8 &&
        TIFFGetField(tiff, TIFFTAG_COLORMAP, &red, &green, &blue)) {
        std::vector<uint32_t> table;
        // Map entries have 16 bits, of which the upper eight are kept: 0xFFFF becomes 255. With 8
        // bits per sample the map has 256 entries for each colour.
        for (int i = 0; i < 256; ++i)
            table.push_back(0xFF000000 | uint32_t(red[i] >> 8) << 16 | uint32_t(green[i] >> 8) << 8 | blue[i] >> 8);
        return std::make_shared<Imvo::RgbPaletteModel>(table);
    }
    // Planes stored apart, a fourth sample or other depths don't pass here and are left to
    // readColors.
    if (colors == PHOTOMETRIC_RGB && bits == 8 && samples == 3 &&
        tag(tiff, TIFFTAG_PLANARCONFIG) == PLANARCONFIG_CONTIG) {
        change = Change::SwapRedAndBlue;
        return std::make_shared<Imvo::RgbModel>(2, 2);
    }
    change = Change::Unknown;
    // Four bytes per pixel with red first, the order in which the library's colour words lie in
    // memory on a little-endian machine.
    return std::make_shared<Imvo::RgbModel>(1, 1);
}

void apply(Change change, uint8_t* row, size_t bytes) {
    if (change == Change::Invert)
        std::transform(row, row + bytes, row, [](uint8_t byte) { return uint8_t(~byte); });
    else if (change == Change::SwapRedAndBlue)
        for (size_t i = 0; i + 2 < bytes; i += 3)
            std::swap(row[i], row[i + 2]);
}

uint8_t* line(Imvo::Image& image, uint32_t y) { return image.pixelData() + int64_t(y) * image.bytesPerRow(); }

bool readStrips(TIFF* tiff, Change change, Imvo::Image& image) {
    const auto bytes = size_t(image.bytesPerRow());
    std::vector<uint8_t> row(size_t(std::max<tmsize_t>(TIFFScanlineSize(tiff), 0)));
    // The library's row may be longer than the image's but not shorter, or the copy below would
    // read past its end.
    if (row.size() < bytes)
        return false;
    for (uint32_t y = 0; y < uint32_t(image.height()); ++y) {
        // Rows are read in order, as compressed strips require, and room is made before each one
        // is stored.
        if (TIFFReadScanline(tiff, row.data(), y) != 1 || !image.makeRoom(int(y)))
            return false;
        apply(change, row.data(), bytes);
        std::memcpy(line(image, y), row.data(), bytes);
    }
    return true;
}

bool readTiles(TIFF* tiff, Change change, Imvo::Image& image) {
    uint32_t width = 0, height = 0;
    TIFFGetField(tiff, TIFFTAG_TILEWIDTH, &width);
    TIFFGetField(tiff, TIFFTAG_TILELENGTH, &height);
    const tmsize_t size = TIFFTileSize(tiff), pitch = TIFFTileRowSize(tiff);
    const auto bits = uint32_t(image.dataModel()->bitsPerPixel());
    // A width that is a multiple of 8 lets each tile start on a whole byte even with one bit per
    // pixel. A size above zero also rules out a tile without width or length, with which the loops
    // would never advance. The last test makes sure that a tile row holds all the pixels copied
    // from it.
    if (size <= 0 || size > kLargestPiece || width % 8 != 0 || uint64_t(pitch) * 8 < uint64_t(width) * bits)
        return false;
    std::vector<uint8_t> tile(static_cast<size_t>(size));
    const uint32_t right = uint32_t(image.width()), bottom = uint32_t(image.height());
    for (uint64_t y = 0; y < bottom; y += height) {
        // Tiles may reach beyond the image: with a length of 256 and 600 rows, the third one
        // starts at 512 and gives 88.
        const uint32_t rows = std::min(height, bottom - uint32_t(y));
        for (uint64_t x = 0; x < right; x += width) {
            if (TIFFReadTile(tiff, tile.data(), uint32_t(x), uint32_t(y), 0, 0) < 0 ||
                !image.makeRoom(int(y + rows - 1)))
                return false;
            apply(change, tile.data(), tile.size());
            // Just the part inside the image is copied, rounded up to whole bytes. A bitonal image
            // 1001 wide with tiles of 256 has 233 pixels left at x = 768, which makes 30 bytes,
            // placed at byte 96 of the row.
            const size_t bytes = (size_t(std::min(width, right - uint32_t(x))) * bits + 7) / 8;
            for (uint32_t i = 0; i < rows; ++i)
                std::memcpy(line(image, uint32_t(y) + i) + x * bits / 8, tile.data() + size_t(pitch) * i, bytes);
        }
    }
    return true;
}

/// Any other layout: the library makes colours, red first and the bottom row on top.
bool readColors(TIFF* tiff, Imvo::Image& image) {
    const uint32_t right = uint32_t(image.width()), bottom = uint32_t(image.height());
    uint32_t width = right, height = 0;
    const bool tiled = TIFFIsTiled(tiff);
    if (tiled) {
        TIFFGetField(tiff, TIFFTAG_TILEWIDTH, &width);
        TIFFGetField(tiff, TIFFTAG_TILELENGTH, &height);
    } else {
        TIFFGetFieldDefaulted(tiff, TIFFTAG_ROWSPERSTRIP, &height);
        // A file that doesn't give the rows per strip has a single strip; the library then reports
        // the largest 32-bit number, which is cut to the image here.
        height = std::min(height, bottom);
    }
    // Pieces without a side would stop the loops from advancing, and large ones are refused before
    // memory is asked for: 8192 by 8192 just reaches the limit.
    if (width == 0 || height == 0 || uint64_t(width) * height * 4 > uint64_t(kLargestPiece))
        return false;
    TIFFSetField(tiff, TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT); // else it turns each piece by itself
    std::vector<uint32_t> piece(size_t(width) * height);
    for (uint64_t y = 0; y < bottom; y += height) {
        const uint32_t rows = std::min(height, bottom - uint32_t(y));
        for (uint64_t x = 0; x < right; x += width) {
            if ((tiled ? TIFFReadRGBATileExt(tiff, uint32_t(x), uint32_t(y), piece.data(), 1)
                       : TIFFReadRGBAStripExt(tiff, uint32_t(y), piece.data(), 1)) != 1 ||
                !image.makeRoom(int(y + rows - 1)))
                return false;
            // The library turns a tile over its full height, even where it hangs over the bottom
            // edge, but a strip over the rows it really has. With 88 rows left of 256, the top row
            // is number 255 in a tile and number 87 in a strip.
            const uint32_t filled = tiled ? height : rows;
            for (uint32_t i = 0; i < rows; ++i)
                std::memcpy(line(image, uint32_t(y) + i) + x * 4, &piece[size_t(filled - 1 - i) * width],
                            size_t(std::min(width, right - uint32_t(x))) * 4);
        }
    }
    return true;
}
} // namespace

bool readTiff(std::FILE* file, Imvo::Image& image) {
    // The m keeps the library from mapping the file into memory, so a file that is cut short
    // meanwhile gives a read error instead of a signal.
    const Tiff tiff = open(file, "rm");
    uint32_t width = 0, height = 0;
    // The width is limited so that a row of four-byte pixels still fits an int.
    if (!tiff || !TIFFGetField(tiff.get(), TIFFTAG_IMAGEWIDTH, &width) ||
        !TIFFGetField(tiff.get(), TIFFTAG_IMAGELENGTH, &height) || width > INT32_MAX / 4 || height > INT32_MAX)
        return false;
    Change change;
    // Comes before the image is made and before any row is read, because it may also switch the
    // library's colour mode.
    const auto model = chooseModel(tiff.get(), change);
    try {
        image = Imvo::Image({int(width), int(height)}, model, true);
        if (!image.isValid())
            return false;
        if (change == Change::Unknown)
            return readColors(tiff.get(), image);
        return TIFFIsTiled(tiff.get()) ? readTiles(tiff.get(), change, image) : readStrips(tiff.get(), change, image);
    } catch (const std::exception&) { // no place for the picture
        return false;
    }
}

bool writeTiff(std::FILE* file, RowSource& rows) {
    const Tiff tiff = open(file, "w");
    if (!tiff)
        return false;
    const auto model = rows.model();
    const int type = model->type(), samples = type == 1 ? model->bitsPerPixel() / 8 : 1;
    const auto set = [&](uint32_t name, auto... values) { return TIFFSetField(tiff.get(), name, values...) == 1; };
    // The first refused field makes good false, which skips the remaining ones and all rows.
    // Bitonal rows are written with 0 as white and with fax compression, which exists for one bit
    // per pixel; the other layouts use LZW.
    bool good = set(TIFFTAG_IMAGEWIDTH, rows.size().width) && set(TIFFTAG_IMAGELENGTH, rows.size().height) &&
                set(TIFFTAG_BITSPERSAMPLE, type == 4 ? 1 : 8) && set(TIFFTAG_SAMPLESPERPIXEL, samples) &&
                set(TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG) && set(TIFFTAG_ROWSPERSTRIP, 64) &&
                set(TIFFTAG_COMPRESSION, type == 4 ? COMPRESSION_CCITTFAX4 : COMPRESSION_LZW) &&
                set(TIFFTAG_PHOTOMETRIC, type == 4   ? PHOTOMETRIC_MINISWHITE
                                         : type == 3 ? PHOTOMETRIC_MINISBLACK
                                         : type == 2 ? PHOTOMETRIC_PALETTE
                                                     : PHOTOMETRIC_RGB);
    if (samples == 4) {
        // The fourth sample is declared as alpha that has not been multiplied into the colours.
        const uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
        good = good && set(TIFFTAG_EXTRASAMPLES, 1, &alpha);
    }
    if (type == 2) {
        std::vector<uint16_t> table[3];
        for (int c = 0; c < 3; ++c) {
            // Multiplying by 0x101 repeats the byte to fill 16 bits: 0xFF becomes 0xFFFF and 0x80
            // becomes 0x8080. The shift is 16 for red, 8 for green and 0 for blue.
            for (uint32_t color : model->colors())
                table[c].push_back(uint16_t((color >> (16 - 8 * c) & 0xFF) * 0x101));
            // The library reads 256 entries from each table at this depth, so a shorter palette is
            // filled up with black.
            table[c].resize(256);
        }
        good = good && set(TIFFTAG_COLORMAP, table[0].data(), table[1].data(), table[2].data());
    }
    for (int y = 0; good && y < rows.size().height; ++y) {
        uint8_t* row = rows.next();
        // The file wants red first. The swap happens in the RowSource's own buffer, which the next
        // call fills anew; steps of 3 or 4 bytes leave alpha in its place.
        for (size_t i = 0; type == 1 && model->channelOrder() == 2 && i + 2 < rows.rowBytes(); i += size_t(samples))
            std::swap(row[i], row[i + 2]);
        good = TIFFWriteScanline(tiff.get(), row, uint32_t(y), 0) == 1;
    }
    // TIFFClose returns nothing, so the last strip and the directory are written here, where a
    // failure can still be reported.
    return good && TIFFFlush(tiff.get()) == 1;
}
} // namespace PictureFile
