/*
 * Makes 32-bit images and moves pixels into them, from plain memory or from a device target.
 * allocateImageBuffer hands out zeroed pixels, fillImageWithColor and copyPixelsToImage overwrite
 * an existing image, and pasteIntoImage copies a clipped region of a target. Input that doesn't
 * fit gives null or leaves the image as it is, without an error to the caller.
 */
#include "frame/GsImageBuffers.h"

#include "common/GsGlobals.h"
#include "imaging/ImageServices.h"
#include "render/device/ASimpleTexture.h"

std::unique_ptr<Imvo::Image> allocateImageBuffer(int32_t width, int32_t height, bool flag) {
    auto* services = dynamic_cast<YqIntImgServices2*>(getYqIntImgServices());
    if (!services || width <= 0 || height <= 0)
        return nullptr;
    constexpr uint64_t kMost = uint64_t(1) << 32; // more than any window or sheet has
    // Widening before the product keeps it from overflowing an int. 32768 by 32768 pixels take
    // exactly 2^32 bytes and still pass; one more column doesn't.
    if (uint64_t(width) * uint64_t(height) * 4 > kMost)
        return nullptr;
    const int pitch = Imvo::DataModel::bytesPerRow(width, 32);
    const size_t size = size_t(pitch) * size_t(height);
    // The trailing parentheses zero the pixels, and nothrow turns a lack of memory into a null
    // result instead of an exception.
    std::unique_ptr<uint8_t[]> pixels(new (std::nothrow) uint8_t[size]());
    return pixels ? services->makeImage(std::move(pixels), size, pitch, width, height, 32, 0, !flag) : nullptr;
}

void fillImageWithColor(Imvo::Image* image, uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha) {
    if (!image)
        return;
    Imvo::Pixel pixel = image->pixelPrototype();
    pixel.value = uint32_t(alpha) << 24 | uint32_t(red) << 16 | uint32_t(green) << 8 | blue;
    try {
        image->fill(pixel);
        image->complete();
    } catch (const Imvo::IMVOException&) {
        // The image keeps its pixels.
    }
}

void copyPixelsToImage(Imvo::Image& image, const uint32_t* pixels, int32_t width, int32_t height, bool flip) {
    const auto context =
        image.isValid() ? image.createContext(Imvo::Image::Write, image.width(), image.height(), 0, 0, 4) : nullptr;
    if (!context || !pixels || width != image.width() || height != image.height())
        return;
    // True when red and blue lie the other way round in the image than in the device's format.
    // Then pixels are swapped one by one, 0xAABBCCDD becoming 0xAADDCCBB; otherwise whole rows go
    // over unchanged.
    const bool exchanged = image.dataModel()->channelLayout() ==
                           (GsGlobals::get().compatibleTextureFormat == VYR::Devices::kRgba8 ? 10 : 9);
    for (int32_t row = 0; row < height; ++row, pixels += width) {
        const int32_t y = flip ? height - 1 - row : row;
        if (!exchanged) {
            context->putRow(y, pixels);
            continue;
        }
        for (int32_t x = 0; x < width; ++x)
            context->putPixel(x, y,
                              {0, (pixels[x] & 0xFF00FF00) | (pixels[x] & 0xFF) << 16 | (pixels[x] >> 16 & 0xFF)});
    }
}

void pasteIntoImage(VYR::Devices::ATarget& target, Imvo::Image& image, std::array<int32_t, 2> first,
                    std::array<int32_t, 2> second, std::array<int32_t, 2> destination, GsPasteOrientation orientation) {
    constexpr int kMirrored = 1, kUpsideDown = 2;
    const int type = image.isValid() ? image.dataModel()->type() : 0;
    if (type != 2 && !Imvo::RgbModel::isRgb(type))
        return;
    int pitch = 0;
    const void* rows = target.MapRead(pitch);
    if (!rows)
        return;
    const int width = target.Width(), height = target.Height(), format = target.Format();
    const bool isTurned = orientation == GsPasteOrientation::UpsideDown;
    // Rows count from the other end once the picture is turned. With a target 100 high, an image
    // 30 high and a start at 10, the part begins at row 60 of the turned picture.
    const int x = first[0], y = isTurned ? height - second[1] - image.height() : second[1]; // the same part
    using namespace VYR::Devices;
    const bool threeChannels = format == kBgr8 || format == kRgb8, blueFirst = format == kBgra8 || format == kBgr8;
    Imvo::Image picture(const_cast<void*>(rows), size_t(pitch) * size_t(height), pitch, {width, height},
                        std::make_shared<Imvo::RgbModel>(threeChannels ? 2 : 1, blueFirst ? 2 : 1));
    if (isTurned)
        picture = Imvo::Image(picture.rowProvider({width, height}, 0, 0, kUpsideDown));
    // What reaches out of the picture stays as it is.
    const int left = std::max(x, 0), top = std::max(y, 0);
    // The 64-bit sums keep large offsets from overflowing. With x at -5, left is 0 and the
    // destination moves 5 to the right, so the rest lands where it would have without the cut.
    const Imvo::Size size{int(std::min(int64_t(x) + image.width(), int64_t(width))) - left,
                          int(std::min(int64_t(y) + image.height(), int64_t(height))) - top};
    if (size.width > 0 && size.height > 0)
        image.paste(picture.rowProvider(size, left, top, orientation == GsPasteOrientation::Mirrored ? kMirrored : 0),
                    destination[0] + left - x, destination[1] + top - y);
    // The picture was built on the mapped rows, so the paste has to be done before they are given
    // back.
    target.Unmap();
}
