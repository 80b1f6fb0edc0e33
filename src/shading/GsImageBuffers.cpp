/*
 * Makes 32-bit images over zeroed pixel memory and fills images with one colour.
 */
#include "shading/GsImageBuffers.h"

#include "imaging/ImageServices.h"

std::unique_ptr<Imvo::Image> allocateImageBuffer(int32_t width, int32_t height, bool flag) {
    auto* services = dynamic_cast<YqIntImgServices2*>(getYqIntImgServices());
    if (!services || width <= 0 || height <= 0)
        return nullptr;
    const int pitch = Imvo::DataModel::bytesPerRow(width, 32);
    // Multiplied as size_t, since the product of two large ints could overflow.
    const size_t size = size_t(pitch) * size_t(height);
    return services->makeImage(std::make_unique<uint8_t[]>(size), size, pitch, width, height, 32, 0, !flag);
}

void fillImageWithColor(Imvo::Image* image, uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha) {
    if (!image)
        return;
    Imvo::Pixel pixel = image->pixelPrototype();
    // Packed as 0xAARRGGBB: opaque red is 0xFFFF0000. The last term needs no shift.
    pixel.value = uint32_t(alpha) << 24 | uint32_t(red) << 16 | uint32_t(green) << 8 | blue;
    try {
        image->fill(pixel);
        image->complete();
    } catch (const Imvo::IMVOException&) {
        // The image keeps its pixels.
    }
}
