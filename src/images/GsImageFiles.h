#pragma once

#include "older/KV_Shared_Image.h"

#include <cstdint>
#include <memory>

namespace Imvo {
class Image;
}

// Pictures between files, the imaging library and the older graphics library, whose shared images materials,
// backgrounds and painted content keep as textures. On the thread of the caller.

/// A file that is missing or can't be read gives an empty picture of 256 x 256 pixels.
KV_Shared_Image readImageFile(const wchar_t* path, uint32_t readOption, int& width, int& height);
/// The same into a slot. A fade from 0 to less than 1 makes the picture so much more transparent.
void loadImageFile(KV_Shared_Image& slot, const wchar_t* path, float fade, uint32_t readOption, int& width,
                   int& height);
/// The format follows from the extension. Answers what went wrong, or null.
const wchar_t* saveImageFile(const Imvo::Image& image, const wchar_t* path);

/// Empty without an image.
KV_Shared_Image copyImageToSharedImage(Imvo::Image* image);
/// Gives the pixels that have the key colour in the source this alpha. An empty destination becomes a copy of the
/// source first; one of another size stays as it is.
void convertImageToSharedImage(KV_Shared_Image& destination, const KV_Shared_Image& source, const float key[3],
                               float alpha);
/// Rows without gaps, 4 bytes a pixel or 1. Null for any other format.
std::unique_ptr<uint8_t[]> copySharedImagePixels(const KV_Shared_Image& image);
