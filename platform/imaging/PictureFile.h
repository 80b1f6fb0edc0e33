#pragma once

#include <cstdint>
#include <filesystem>
#include <vector>

/// Picture files in memory form: 32-bit pixels, blue first, top row first.
namespace PictureFile {
struct Picture {
    int width = 0, height = 0;
    std::vector<uint8_t> pixels;
};
/// PNG, JPEG or bitmap, told by the content; false for anything else and for damaged files.
bool read(const std::filesystem::path& path, Picture& picture);
enum class Format { jpeg = 0, bitmap = 1, png = 2 };
/// Only PNG keeps alpha, and only when asked to.
bool write(const std::filesystem::path& path, Format format, const Picture& picture, bool alpha);
} // namespace PictureFile
