/*
 * Reads pictures from files into shared images of four bytes a pixel, and saves images in the
 * format their extension names. readImageFile copies the decoded image with copyImageToSharedImage
 * and puts one of 256 by 256 in place of a file it can't read; loadImageFile then treats clear
 * pixels and fades the alpha. Copying and fading both run through changePixels.
 */
#include "images/GsImageFiles.h"

#include "frame/GsImageBuffers.h"
#include "images/fillClearPixels.h"
#include "imaging/ImageServices.h"
#include "render/device/Sys.h"
#include "windows/PlainText.h"

#include <algorithm>
#include <cstring>
#include <string>

namespace {

constexpr int kWords = 2; // format of shared images

// Expects 0 to 1; the factor just below 256 lets 1 reach 255 without overflowing, and 0.5 gives
// 127.
uint8_t toByte(float value) { return uint8_t(value * 255.99f); }

template <typename Change>
void changePixels(KV_Shared_Image& image, Change change) {
    KV_Image_Data& data = image.writable();
    if (!data.pixels())
        return;
    for (int y = 0; y < data.height(); ++y)
        for (int x = 0; x < data.width(); ++x) {
            // Copied in and out, since a row of bytes needn't be aligned for 32-bit access.
            uint32_t pixel;
            std::memcpy(&pixel, data.row(y) + size_t(x) * 4, 4);
            pixel = change(pixel, x, y);
            std::memcpy(data.row(y) + size_t(x) * 4, &pixel, 4);
        }
}

} // namespace

void tellMissingPicture(const wchar_t* path) {
    if (path && *path)
        VYR::Devices::Sys::Warning((path + std::wstring(L" can't be read: the picture isn't shown")).c_str());
}

KV_Shared_Image readImageFile(const wchar_t* path, uint32_t readOption, int& width, int& height) {
    auto* services = dynamic_cast<YqIntImgServices2*>(getYqIntImgServices());
    std::unique_ptr<Imvo::Image> image = services ? services->read(path, readOption, width, height) : nullptr;
    if (!image) {
        tellMissingPicture(path);
        // The sizes handed back are then those of the replacement, which still gets the path as
        // its file name.
        width = height = 256;
        image = allocateImageBuffer(width, height, false);
    }
    KV_Shared_Image result = copyImageToSharedImage(image.get());
    if (result && path)
        result.writable().set_image_filename(path);
    return result;
}

void loadImageFile(KV_Shared_Image& slot, const wchar_t* path, float fade, uint32_t readOption, int& width,
                   int& height) {
    slot = readImageFile(path, readOption, width, height);
    if (KV_Image_Data* data = slot ? &slot.writable() : nullptr; data && data->pixels())
        fillClearPixels(data->row(0), data->width(), data->height(), size_t(data->pitch()));
    // Only a fade from 0 to just below 1 changes anything; it scales the alpha and leaves the
    // colours: alpha 200 at 0.5 becomes 100. It comes after fillClearPixels, which therefore sees
    // the alpha as it was read.
    if (slot && fade >= 0 && fade < 1)
        changePixels(slot, [=](uint32_t pixel, int, int) {
            return (pixel & 0xFFFFFF) | uint32_t(toByte(float(pixel >> 24) * (1.0f / 255) * fade)) << 24;
        });
}

// Returns null on success, otherwise the message. The extension is compared in lower case, so PNG
// and png are alike.
const wchar_t* saveImageFile(const Imvo::Image& image, const wchar_t* path) {
    const std::wstring_view text = path ? path : L"";
    const size_t dot = text.rfind(L'.');
    if (dot == std::wstring_view::npos)
        return L"Cannot determine image file format";
    const std::wstring extension = windows::lowerCase(std::wstring(text.substr(dot + 1)));
    constexpr struct {
        std::wstring_view extension;
        int format;
    } formats[] = {{L"png", 2}, {L"jpg", 0}, {L"jpeg", 0}, {L"bmp", 1}, {L"rle", 1}, {L"dib", 1}};
    for (const auto& [name, format] : formats)
        if (name == extension) {
            YqIntImgServices* services = getYqIntImgServices();
            return services && services->save(image, format, path, 0) ? nullptr : L"IMVO operation failed";
        }
    return L"Unknown image file format";
}

KV_Shared_Image copyImageToSharedImage(Imvo::Image* image) {
    const auto context =
        image ? image->createContext(Imvo::Image::Read, image->width(), image->height(), 0, 0, 4) : nullptr;
    KV_Shared_Image result;
    if (context)
        result = KV_Shared_Image(image->width(), image->height(), kWords);
    if (!result)
        return result;
    const bool redFirst = image->dataModel()->channelOrder() == 1;
    changePixels(result, [&](uint32_t, int x, int y) {
        const uint32_t pixel = context->get32(x, y);
        // Swaps the lowest and the third byte and keeps the others: 0xAA112233 becomes 0xAA332211.
        return redFirst ? (pixel & 0xFF00FF00) | (pixel & 0xFF) << 16 | (pixel >> 16 & 0xFF) : pixel;
    });
    return result;
}
