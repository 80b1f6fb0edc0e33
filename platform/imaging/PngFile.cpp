/*
 * Moves PNG pictures between a file and an image through libpng. Reading sets up conversions so
 * that the library's rows have exactly the image's layout and can be written straight into its
 * pixels. An error in the library jumps back into decode or encode, which return false, and the
 * outer functions then destroy the library's structures. Writing takes blue-first rows from a
 * RowSource, with or without alpha.
 */
#include "imaging/PictureFormats.h"

#include <png.h>

namespace PictureFile {
namespace {
void ignore(png_structp, png_const_charp) {}
// The library doesn't expect its error handler to return, so this has to jump.
void fail(png_structp png, png_const_charp) { png_longjmp(png, 1); }

/// Chooses the image's layout and tells the library to deliver it.
std::shared_ptr<const Imvo::DataModel> chooseModel(png_structp png, png_infop info) {
    const int colors = png_get_color_type(png, info), depth = png_get_bit_depth(png, info);
    const bool hasKey = png_get_valid(png, info, PNG_INFO_tRNS);
    if (colors == PNG_COLOR_TYPE_PALETTE) {
        // Indices of 1, 2 or 4 bits arrive as one byte each, as the palette model wants them.
        png_set_packing(png);
        png_colorp entries = nullptr;
        png_bytep alpha = nullptr;
        int count = 0, alphaCount = 0;
        png_get_PLTE(png, info, &entries, &count);
        png_get_tRNS(png, info, &alpha, &alphaCount, nullptr);
        std::vector<uint32_t> table;
        // The file may list alpha for fewer entries than the palette has; with 3 alphas for 16
        // colours, entries 3 to 15 are opaque.
        for (int i = 0; i < count; ++i)
            table.push_back(uint32_t(alpha && i < alphaCount ? alpha[i] : 255) << 24 | uint32_t(entries[i].red) << 16 |
                            uint32_t(entries[i].green) << 8 | entries[i].blue);
        return std::make_shared<Imvo::RgbPaletteModel>(table);
    }
    if (depth == 16)
        png_set_scale_16(png);
    if (colors == PNG_COLOR_TYPE_GRAY && !hasKey) {
        if (depth == 1) {
            // In the file 1 is white, while the first colour of blackOnWhite is white, so the bits
            // are turned round.
            png_set_invert_mono(png);
            return blackOnWhite();
        }
        png_set_expand_gray_1_2_4_to_8(png);
        return std::make_shared<Imvo::RgbGrayModel>();
    }
    if (depth < 8)
        png_set_expand_gray_1_2_4_to_8(png);
    // A transparent colour or a list of alphas becomes a full alpha channel. Grey pictures with
    // such a key or with alpha of their own end up as colours, as the grey model has no place for
    // it.
    if (hasKey)
        png_set_tRNS_to_alpha(png);
    png_set_gray_to_rgb(png);
    png_set_bgr(png);
    return std::make_shared<Imvo::RgbModel>(hasKey || (colors & PNG_COLOR_MASK_ALPHA) ? 1 : 2, 2);
}

/// Whether the file can hold what it says: a byte stands for at most 1,032 of the picture.
bool canHoldPicture(png_structp png, png_infop info, std::FILE* file) {
    const long at = std::ftell(file);
    std::fseek(file, 0, SEEK_END);
    const long size = std::ftell(file);
    std::fseek(file, at, SEEK_SET);
    // The product is taken in doubles so that large claims can't overflow: a file of 10,000 bytes
    // may claim up to 10,320,000. The file position was put back first, because the library goes
    // on reading from there.
    return double(png_get_rowbytes(png, info)) * double(png_get_image_height(png, info)) <= double(size) * 1032;
}

// Errors jump out of here, so that no object with a destructor may live while the library is at work.
bool decode(png_structp png, png_infop info, std::FILE* file, Imvo::Image& image) {
    if (setjmp(png_jmpbuf(png)))
        return false;
    png_init_io(png, file);
    // With four bytes to a pixel the length of a row still fits an int.
    png_set_user_limits(png, INT32_MAX / 4, INT32_MAX / 4);
    png_read_info(png, info);
    if (!canHoldPicture(png, info, file))
        return false;
    image = Imvo::Image({int(png_get_image_width(png, info)), int(png_get_image_height(png, info))},
                        chooseModel(png, info), true);
    // Must be asked for before png_read_update_info, which fixes the row length that is compared
    // next.
    const int passes = png_set_interlace_handling(png);
    png_read_update_info(png, info);
    // The rows go directly into the image, so a longer one would run into the next row or past the
    // end.
    if (png_get_rowbytes(png, info) != size_t(image.bytesPerRow()))
        return false;
    // An interlaced picture takes several passes, each going over the same rows and adding pixels
    // to those already there. Otherwise there is one pass.
    for (int pass = 0; pass < passes; ++pass)
        for (int y = 0; y < image.height(); ++y) {
            if (!image.makeRoom(y))
                return false;
            png_read_row(png, image.pixelData() + int64_t(y) * image.bytesPerRow(), nullptr);
        }
    png_read_end(png, nullptr);
    return true;
}

bool encode(png_structp png, png_infop info, std::FILE* file, RowSource& rows) {
    if (setjmp(png_jmpbuf(png)))
        return false;
    png_init_io(png, file);
    const Imvo::Size size = rows.size();
    // The row length tells whether there is alpha: 100 pixels take 400 bytes with it and 300
    // without. Rows of any other layout must not come here.
    png_set_IHDR(png, info, png_uint_32(size.width), png_uint_32(size.height), 8,
                 rows.rowBytes() == size_t(size.width) * 4 ? PNG_COLOR_TYPE_RGB_ALPHA : PNG_COLOR_TYPE_RGB,
                 PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_write_info(png, info);
    png_set_bgr(png);
    for (int y = 0; y < size.height; ++y)
        png_write_row(png, rows.next());
    png_write_end(png, info);
    return true;
}
} // namespace

bool readPng(std::FILE* file, Imvo::Image& image) {
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, fail, ignore);
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    bool good = false;
    try {
        good = info && decode(png, info, file, image);
    } catch (const Imvo::IMVOException&) { // no place for the picture
    }
    png_destroy_read_struct(&png, &info, nullptr);
    return good;
}

bool writePng(std::FILE* file, RowSource& rows) {
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, fail, ignore);
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    // Without an info structure encode is skipped, and the destroy call below still frees what was
    // made.
    const bool good = info && encode(png, info, file, rows);
    png_destroy_write_struct(&png, &info);
    return good;
}
} // namespace PictureFile
