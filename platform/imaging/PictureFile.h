#pragma once

#include "imaging/Image.h"

#include <filesystem>

/// Picture files. Rows go straight between the file and the image, so that a header can claim what it likes.
namespace PictureFile {
/// PNG, JPEG, TIFF or bitmap, told by the content, in the layout of the file: bitonal, grey, with a palette or colours,
/// blue first. Not valid for anything else and for damaged files.
Imvo::Image read(const std::filesystem::path& path);

enum class Format { jpeg = 0, bitmap = 1, png = 2, tiff = 3 };
/// Only PNG keeps alpha, and only when asked to; only TIFF the layout.
bool write(const std::filesystem::path& path, Format format, const Imvo::Image& image, bool alpha);
} // namespace PictureFile
