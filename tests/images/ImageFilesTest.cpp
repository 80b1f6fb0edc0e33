#include "images/GsImageFiles.h"

#include "frame/GsImageBuffers.h"
#include "images/fillClearPixels.h"
#include "imaging/ImageServices.h"

#include <gmock/gmock.h>

#include <cstring>
#include <filesystem>

namespace {
using namespace std::string_literals;

uint32_t at(const KV_Shared_Image& image, int x, int y) {
    uint32_t pixel = 0;
    std::memcpy(&pixel, image->row(y) + x * 4, 4);
    return pixel;
}
} // namespace

TEST(ImageFiles, keepTheirPixelsAndFade) {
    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("faded" + std::to_string(getpid()) + ".Png");
    uint32_t pixels[] = {0xFF123456, 0xC8FF0000};
    const Imvo::Image image(pixels, 8, 8, {2, 1}, std::make_shared<Imvo::RgbModel>(1, 2));
    ASSERT_EQ(saveImageFile(image, file.wstring().c_str()), nullptr);
    struct Case {
        float fade;
        uint32_t first, second;
    };
    for (const Case& c : {Case{1, pixels[0], pixels[1]}, Case{0.5, 0x7F123456, 0x64FF0000}}) {
        KV_Shared_Image slot;
        int width = 0, height = 0;
        loadImageFile(slot, file.wstring().c_str(), c.fade, 0, width, height);
        EXPECT_EQ(width, 2);
        EXPECT_EQ(at(slot, 0, 0), c.first);
        EXPECT_EQ(at(slot, 1, 0), c.second);
        EXPECT_EQ(slot->image_filename(), file.wstring());
    }
    std::filesystem::remove(file);
    int width = 0, height = 0;
    const KV_Shared_Image missing = readImageFile(file.wstring().c_str(), 0, width, height);
    EXPECT_EQ(width, 256);
    EXPECT_EQ(missing->height(), 256);
    EXPECT_EQ(at(missing, 255, 255), 0u);

    EXPECT_EQ(saveImageFile(image, L"/tmp/a.tga"), L"Unknown image file format"s);
    EXPECT_EQ(saveImageFile(image, L"/tmp/a.b/c"), L"Unknown image file format"s);
    EXPECT_EQ(saveImageFile(image, L"none"), L"Cannot determine image file format"s);
    setImagingServicesPresent(false);
    EXPECT_EQ(saveImageFile(image, L"/tmp/a.png"), L"IMVO operation failed"s);
    EXPECT_FALSE(readImageFile(L"none", 0, width, height));
    setImagingServicesPresent(true);
}

/// Filters mix them into the rims of what is seen.
TEST(ImageFiles, clearPixelsGetTheColoursAroundThem) {
    constexpr int kWide = 9, kHigh = 5;
    std::vector<uint32_t> pixels(kWide * kHigh, 0);
    pixels[2 * kWide] = 0xFFC80000; // red at the left, a faint blue at the right
    pixels[2 * kWide + 8] = 0x010000C8;
    const std::vector<uint32_t> before = pixels;
    fillClearPixels(pixels.data(), kWide, kHigh, kWide * 4);
    for (size_t i = 0; i < pixels.size(); ++i) {
        if (before[i] >> 24)
            EXPECT_EQ(pixels[i], before[i]);
        else
            EXPECT_EQ(pixels[i], i % kWide < 8 ? 0xC80000u : 0xC8u) << i;
    }
    std::vector<uint32_t> nothing(4, 0x00123456);
    fillClearPixels(nothing.data(), 2, 2, 8);
    EXPECT_EQ(nothing, std::vector<uint32_t>(4, 0x00123456));
}

TEST(ImageBuffers, takePixelsInAnyOrder) {
    const auto buffer = allocateImageBuffer(1, 2, false);
    const uint32_t pixels[] = {0xFF000011, 0xFF000022};
    copyPixelsToImage(*buffer, pixels, 1, 2, true);
    uint32_t first = 0;
    std::memcpy(&first, buffer->pixelData(), 4);
    EXPECT_EQ(first, 0xFF000022);
}
