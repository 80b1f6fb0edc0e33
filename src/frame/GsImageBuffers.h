#pragma once

#include "render/Forward.h"

#include <array>
#include <cstdint>
#include <memory>

namespace Imvo {
class Image;
}

/// A new 32-bit image, blue first; null when the imaging services are missing. Any thread.
std::unique_ptr<Imvo::Image> allocateImageBuffer(int32_t width, int32_t height, bool flag);
/// Nothing for a null image.
void fillImageWithColor(Imvo::Image* image, uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha);
/// Writes 32-bit pixels in the device's texture format, the first row on top or, flipped, at the bottom.
void copyPixelsToImage(Imvo::Image& image, const uint32_t* pixels, int32_t width, int32_t height, bool flip);

enum class GsPasteOrientation { AsItIs, UpsideDown, Mirrored };
/// Copies pixels of a target into the image, at the destination. The region starts at the first corner's x and the
/// second one's y. Draw thread.
void pasteIntoImage(VYR::Devices::ATarget& target, Imvo::Image& image, std::array<int32_t, 2> first,
                    std::array<int32_t, 2> second, std::array<int32_t, 2> destination, GsPasteOrientation orientation);
