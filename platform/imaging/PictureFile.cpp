#include "imaging/PictureFile.h"

#include <algorithm>
#include <bit>
#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>

#include <jpeglib.h>
#include <png.h>

namespace PictureFile {
namespace {
using Bytes = std::vector<uint8_t>;

// A damaged header may ask for any size.
bool allocate(Picture& picture, int64_t width, int64_t height) {
    constexpr int64_t mostBytes = int64_t(1) << 32;
    if (width <= 0 || height <= 0 || width > INT32_MAX / 4 || height > mostBytes / 4 / width)
        return false;
    picture.width = int(width);
    picture.height = int(height);
    picture.pixels.assign(size_t(width * height * 4), 0);
    return true;
}

bool readPng(const Bytes& file, Picture& picture) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, file.data(), file.size()))
        return false;
    image.format = PNG_FORMAT_BGRA;
    const bool good = allocate(picture, image.width, image.height) &&
                      png_image_finish_read(&image, nullptr, picture.pixels.data(), 0, nullptr);
    png_image_free(&image);
    return good;
}

struct JpegErrors {
    jpeg_error_mgr manager;
    std::jmp_buf jump;
};
void installErrors(JpegErrors& errors) {
    jpeg_std_error(&errors.manager);
    errors.manager.error_exit = [](j_common_ptr info) {
        std::longjmp(reinterpret_cast<JpegErrors*>(info->err)->jump, 1);
    };
    errors.manager.output_message = [](j_common_ptr) {};
}

// No object with a destructor may live in here: errors jump out.
bool decodeJpeg(const Bytes& file, Picture& picture) {
    jpeg_decompress_struct info;
    JpegErrors errors;
    info.err = &errors.manager;
    installErrors(errors);
    if (setjmp(errors.jump)) {
        jpeg_destroy_decompress(&info);
        return false;
    }
    jpeg_create_decompress(&info);
    jpeg_mem_src(&info, file.data(), file.size());
    jpeg_read_header(&info, TRUE);
    const bool cmyk = info.jpeg_color_space == JCS_CMYK || info.jpeg_color_space == JCS_YCCK;
    info.out_color_space = cmyk ? JCS_CMYK : JCS_EXT_BGRA;
    jpeg_start_decompress(&info);
    if (!allocate(picture, info.output_width, info.output_height)) {
        jpeg_destroy_decompress(&info);
        return false;
    }
    while (info.output_scanline < info.output_height) {
        uint8_t* row = picture.pixels.data() + size_t(info.output_scanline) * size_t(picture.width) * 4;
        jpeg_read_scanlines(&info, &row, 1);
        for (int x = 0; cmyk && x < picture.width; ++x, row += 4) {
            const int black = info.saw_Adobe_marker ? row[3] : 255 - row[3];
            const auto ink = [&](int value) {
                return uint8_t((info.saw_Adobe_marker ? value : 255 - value) * black / 255);
            };
            const uint8_t blue = ink(row[2]), green = ink(row[1]), red = ink(row[0]);
            row[0] = blue;
            row[1] = green;
            row[2] = red;
            row[3] = 255;
        }
    }
    jpeg_finish_decompress(&info);
    jpeg_destroy_decompress(&info);
    return true;
}

bool encodeJpeg(const Picture& picture, unsigned char** data, unsigned long* size) {
    jpeg_compress_struct info;
    JpegErrors errors;
    info.err = &errors.manager;
    installErrors(errors);
    if (setjmp(errors.jump)) {
        jpeg_destroy_compress(&info);
        return false;
    }
    jpeg_create_compress(&info);
    jpeg_mem_dest(&info, data, size);
    info.image_width = JDIMENSION(picture.width);
    info.image_height = JDIMENSION(picture.height);
    info.input_components = 4;
    info.in_color_space = JCS_EXT_BGRX;
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, 95, TRUE);
    jpeg_start_compress(&info, TRUE);
    while (info.next_scanline < info.image_height) {
        auto* row = const_cast<uint8_t*>(picture.pixels.data()) + size_t(info.next_scanline) * info.image_width * 4;
        jpeg_write_scanlines(&info, &row, 1);
    }
    jpeg_finish_compress(&info);
    jpeg_destroy_compress(&info);
    return true;
}

uint32_t little(const Bytes& file, size_t at, int bytes) {
    uint32_t value = 0;
    for (int i = 0; i < bytes && at + size_t(i) < file.size(); ++i)
        value |= uint32_t(file[at + size_t(i)]) << (8 * i);
    return value;
}

// Uncompressed bitmaps of every depth.
bool readBitmap(const Bytes& file, Picture& picture) {
    const uint32_t start = little(file, 10, 4), header = little(file, 14, 4);
    if (header < 40)
        return false;
    const int64_t width = int32_t(little(file, 18, 4)), height = int32_t(little(file, 22, 4));
    const uint32_t bits = little(file, 28, 2), compression = little(file, 30, 4);
    if ((bits != 1 && bits != 4 && bits != 8 && bits != 16 && bits != 24 && bits != 32) ||
        (compression != 0 && compression != 3))
        return false;
    const int64_t pitch = (width * bits + 31) / 32 * 4, rows = std::abs(height);
    if (width <= 0 || rows == 0 || pitch > int64_t(file.size()) || start + pitch * rows > int64_t(file.size()) ||
        !allocate(picture, width, rows))
        return false;
    uint32_t masks[4] = {0xFF, 0xFF00, 0xFF0000, 0}; // blue, green, red, alpha
    if (compression == 3)
        for (int i = 0; i < 3; ++i)
            masks[2 - i] = little(file, 54 + size_t(i) * 4, 4);
    else if (bits == 16)
        std::copy_n(std::initializer_list<uint32_t>{0x1F, 0x3E0, 0x7C00}.begin(), 3, masks);
    if (compression == 3 && header >= 56)
        masks[3] = little(file, 66, 4);
    uint32_t colors = little(file, 46, 4);
    if (bits <= 8 && (colors == 0 || colors > 1u << bits))
        colors = 1u << bits;
    for (int64_t y = 0; y < rows; ++y) {
        const size_t row = size_t(start + (height < 0 ? y : rows - 1 - y) * pitch);
        uint8_t* out = picture.pixels.data() + y * width * 4;
        for (size_t x = 0; x < size_t(width); ++x, out += 4) {
            out[3] = 255;
            if (bits <= 8) {
                const size_t bit = x * bits;
                const uint32_t index = file[row + bit / 8] >> (8 - bits - bit % 8) & ((1u << bits) - 1);
                const uint32_t color = index < colors ? little(file, 14 + header + index * 4, 3) : 0;
                for (int c = 0; c < 3; ++c)
                    out[c] = uint8_t(color >> (8 * c));
                continue;
            }
            const uint32_t pixel = little(file, row + x * bits / 8, int(bits / 8));
            for (int c = 0; c < 4; ++c)
                if (masks[c]) {
                    const int shift = std::countr_zero(masks[c]);
                    out[c] = uint8_t(uint64_t((pixel & masks[c]) >> shift) * 255 / (masks[c] >> shift));
                }
        }
    }
    return true;
}

Bytes bitmapFile(const Picture& picture) {
    const size_t pitch = (size_t(picture.width) * 3 + 3) / 4 * 4;
    Bytes file;
    const auto put = [&](uint64_t value, int bytes) {
        for (int i = 0; i < bytes; ++i)
            file.push_back(uint8_t(value >> (8 * i)));
    };
    put('B' | 'M' << 8, 2);
    put(54 + pitch * size_t(picture.height), 4);
    put(0, 4);
    put(54, 4);
    put(40, 4);
    put(uint32_t(picture.width), 4);
    put(uint32_t(picture.height), 4);
    put(1, 2);
    put(24, 2);
    put(0, 4);
    put(pitch * size_t(picture.height), 4);
    put(2835, 4); // 72 pixels an inch
    put(2835, 4);
    put(0, 8);
    for (int y = picture.height - 1; y >= 0; --y) {
        const uint8_t* pixel = picture.pixels.data() + size_t(y) * size_t(picture.width) * 4;
        for (int x = 0; x < picture.width; ++x, pixel += 4)
            file.insert(file.end(), pixel, pixel + 3);
        file.resize(54 + pitch * size_t(picture.height - y));
    }
    return file;
}

bool pngFile(const Picture& picture, bool alpha, Bytes& file) {
    // The writer reads the pixels as its format says, so alpha is dropped beforehand.
    Bytes opaque;
    if (!alpha)
        for (size_t i = 0; i < picture.pixels.size(); i += 4)
            opaque.insert(opaque.end(), picture.pixels.begin() + std::ptrdiff_t(i),
                          picture.pixels.begin() + std::ptrdiff_t(i + 3));
    const void* pixels = alpha ? picture.pixels.data() : opaque.data();
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = png_uint_32(picture.width);
    image.height = png_uint_32(picture.height);
    image.format = alpha ? PNG_FORMAT_BGRA : PNG_FORMAT_BGR;
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
    file.resize(size);
    if (!png_image_write_to_memory(&image, file.data(), &size, 0, pixels, 0, nullptr))
        return false;
    file.resize(size);
    return true;
}
} // namespace

bool read(const std::filesystem::path& path, Picture& picture) {
    std::ifstream stream(path, std::ios::binary);
    const Bytes file{std::istreambuf_iterator<char>(stream), {}};
    const auto starts = [&](std::initializer_list<uint8_t> mark) {
        return file.size() > mark.size() && std::equal(mark.begin(), mark.end(), file.begin());
    };
    if (starts({0x89, 'P', 'N', 'G'}))
        return readPng(file, picture);
    if (starts({0xFF, 0xD8}))
        return decodeJpeg(file, picture);
    return starts({'B', 'M'}) && readBitmap(file, picture);
}

bool write(const std::filesystem::path& path, Format format, const Picture& picture, bool alpha) {
    Bytes file;
    if (format == Format::png) {
        if (!pngFile(picture, alpha, file))
            return false;
    } else if (format == Format::bitmap) {
        file = bitmapFile(picture);
    } else {
        unsigned char* data = nullptr;
        unsigned long size = 0;
        const bool good = encodeJpeg(picture, &data, &size);
        if (good)
            file.assign(data, data + size);
        std::free(data);
        if (!good)
            return false;
    }
    std::ofstream stream(path, std::ios::binary | std::ios::trunc);
    stream.write(reinterpret_cast<const char*>(file.data()), std::streamsize(file.size()));
    stream.close();
    return stream.good();
}
} // namespace PictureFile
