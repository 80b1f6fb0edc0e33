/*
 * Moves JPEG pictures between a file and an image one row at a time through libjpeg. Reading picks
 * grey or blue-first colours from the header; a CMYK row passes through a side buffer on its way
 * into the image. A fatal error in the library jumps back into decode or encode, which then return
 * false. Their callers hold the library's structures and destroy them after success and failure
 * alike.
 */
#include "imaging/PictureFormats.h"

#include <algorithm>
#include <csetjmp>

#include <jpeglib.h>

#include <jerror.h>

namespace PictureFile {
namespace {
// The manager has to stay the first member: the library hands back a pointer to it, and fail casts
// that pointer to the whole structure to find the jump target.
struct Errors {
    jpeg_error_mgr manager;
    std::jmp_buf jump;
};
void fail(j_common_ptr info) { std::longjmp(reinterpret_cast<Errors*>(info->err)->jump, 1); }
void install(Errors& errors) {
    jpeg_std_error(&errors.manager);
    errors.manager.error_exit = fail;
    errors.manager.output_message = [](j_common_ptr) {};
    // The library would fill up what is missing, whatever size the header claims.
    errors.manager.emit_message = [](j_common_ptr info, int level) {
        const int code = info->err->msg_code;
        // Warnings have a negative level, trace messages zero or more. The two codes for data that
        // ends early become errors, while other warnings pass.
        if (level < 0 && (code == JWRN_JPEG_EOF || code == JWRN_HIT_MARKER))
            fail(info);
    };
}

/// Ink with black to blue, green and red in place; what Adobe's programs write is inverted.
void inkToColors(uint8_t* row, int width, bool inverted, uint8_t* out) {
    for (int x = 0; x < width; ++x, row += 4, out += 3)
        for (int c = 0; c < 3; ++c) {
            // Both values are the light that the ink leaves, whichever way the file stores it: an
            // inverted row with 200 for cyan and 128 for black gives 200 * 128 / 255 = 100 for
            // red.
            const int ink = inverted ? row[c] : 255 - row[c], black = inverted ? row[3] : 255 - row[3];
            out[2 - c] = uint8_t(ink * black / 255);
        }
}

// Errors jump out of here, so that no object with a destructor may live while the library is at work.
bool decode(jpeg_decompress_struct& info, Errors& errors, std::FILE* file, long memory, Imvo::Image& image,
            std::vector<uint8_t>& inks) {
    if (setjmp(errors.jump))
        return false;
    jpeg_stdio_src(&info, file);
    info.mem->max_memory_to_use = memory;
    jpeg_read_header(&info, TRUE);
    const bool grey = info.jpeg_color_space == JCS_GRAYSCALE;
    const bool cmyk = info.jpeg_color_space == JCS_CMYK || info.jpeg_color_space == JCS_YCCK;
    // The library turns YCCK into CMYK but not CMYK into RGB, which leaves the last step to
    // inkToColors.
    info.out_color_space = grey ? JCS_GRAYSCALE : cmyk ? JCS_CMYK : JCS_EXT_BGR;
    jpeg_start_decompress(&info);
    const Imvo::Size size{int(info.output_width), int(info.output_height)};
    if (grey)
        image = Imvo::Image(size, std::make_shared<Imvo::RgbGrayModel>(), true);
    else
        image = Imvo::Image(size, std::make_shared<Imvo::RgbModel>(2, 2), true);
    if (cmyk)
        inks.resize(size_t(size.width) * 4);
    for (int y = 0; y < size.height; ++y) {
        if (!image.makeRoom(y))
            return false;
        uint8_t* out = image.pixelData() + int64_t(y) * image.bytesPerRow();
        uint8_t* row = cmyk ? inks.data() : out;
        jpeg_read_scanlines(&info, &row, 1);
        if (cmyk)
            inkToColors(inks.data(), size.width, info.saw_Adobe_marker, out);
    }
    jpeg_finish_decompress(&info);
    return true;
}

// The rows must have three bytes per pixel, blue first, as a RowSource with Layout::Blue3 gives
// them.
bool encode(jpeg_compress_struct& info, Errors& errors, std::FILE* file, RowSource& rows) {
    if (setjmp(errors.jump))
        return false;
    jpeg_stdio_dest(&info, file);
    info.image_width = JDIMENSION(rows.size().width);
    info.image_height = JDIMENSION(rows.size().height);
    info.input_components = 3;
    info.in_color_space = JCS_EXT_BGR;
    // The defaults depend on the input colour space, which must be set by now; the quality
    // replaces a part of them and so comes after.
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, 95, TRUE);
    jpeg_start_compress(&info, TRUE);
    while (info.next_scanline < info.image_height) {
        uint8_t* row = rows.next();
        jpeg_write_scanlines(&info, &row, 1);
    }
    jpeg_finish_compress(&info);
    return true;
}
} // namespace

bool readJpeg(std::FILE* file, Imvo::Image& image) {
    jpeg_decompress_struct info;
    Errors errors;
    install(errors);
    info.err = &errors.manager;
    jpeg_create_decompress(&info);
    // Progressive files are collected as a whole first: that must bear some proportion to what there is.
    const long memory = std::min(sizeOf(file), int64_t(1) << 30) * 100 + (64 << 20);
    std::vector<uint8_t> inks;
    bool good = false;
    try {
        good = decode(info, errors, file, memory, image, inks);
    } catch (const std::exception&) { // no place for the picture
    }
    jpeg_destroy_decompress(&info);
    return good;
}

bool writeJpeg(std::FILE* file, RowSource& rows) {
    jpeg_compress_struct info;
    Errors errors;
    install(errors);
    info.err = &errors.manager;
    jpeg_create_compress(&info);
    const bool good = encode(info, errors, file, rows);
    jpeg_destroy_compress(&info);
    return good;
}
} // namespace PictureFile
