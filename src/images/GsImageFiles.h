#pragma once

#include "older/KV_Shared_Image.h"

#include <cstdint>
#include <memory>

namespace Imvo {
class Image;
}

// Pictures between files, the imaging library and the older graphics library, whose shared images materials,
// backgrounds and painted content keep as textures. On the thread of the caller.

/// Says on stderr which file the host's developer looks for in vain; a path that is empty or null says nothing.
void tellMissingPicture(const wchar_t* path);
/// A file that is missing or can't be read gives an empty picture of 256 x 256 pixels.
KV_Shared_Image readImageFile(const wchar_t* path, uint32_t readOption, int& width, int& height);
/// The same into a slot. A fade from 0 to less than 1 makes the picture so much more transparent.
void loadImageFile(KV_Shared_Image& slot, const wchar_t* path, float fade, uint32_t readOption, int& width,
                   int& height);
/// The format follows from the extension. Answers what went wrong, or null.
const wchar_t* saveImageFile(const Imvo::Image& image, const wchar_t* path);

/// Empty without an image.
KV_Shared_Image copyImageToSharedImage(Imvo::Image* image);
