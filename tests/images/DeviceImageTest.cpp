#include "images/GsImvoImage.h"
#include "images/GsPixelFormats.h"
#include "render/device/Sys.h"

#include <gmock/gmock.h>

#include <bit>
#include <cstring>

namespace {
using namespace GsImageHelper;
using ::testing::ElementsAre;
using namespace VYR::Devices;
using VYR::Objects::AutoPtr;

std::shared_ptr<const Imvo::DataModel> colors(int order) { return std::make_shared<Imvo::RgbModel>(1, order); }

template <typename T>
std::vector<T> read(GsImvoImage& image, std::array<int, 2> source, std::array<int, 2> target, EFormat format,
                    ImageDescription* told = nullptr) {
    const int origin[2] = {0, 0};
    ImageDescription description;
    const auto data = image.GetData(description, origin, source.data(), target.data(), format);
    if (told)
        *told = description;
    if (!data || !data->Data())
        return {};
    std::vector<T> result(size_t(description.TotalBytes) / sizeof(T));
    std::memcpy(result.data(), data->Data(), result.size() * sizeof(T));
    return result;
}
} // namespace

TEST(DeviceImage, comesInTheFormatsOfTextures) {
    uint32_t pixels[] = {0xFF102030, 0x80FFFFFF};
    const AutoPtr<GsImvoImage> image = new GsImvoImage(Imvo::Image(pixels, 8, 8, {2, 1}, colors(2)));
    EXPECT_EQ(image->Format(), 52);
    ImageDescription told;
    EXPECT_THAT(read<uint32_t>(*image, {2, 1}, {2, 1}, kBgra8, &told), ElementsAre(0xFF102030, 0x80FFFFFF));
    EXPECT_TRUE(told.HasTransparency);
    EXPECT_EQ(told.RowPitch, 8);
    EXPECT_THAT(read<uint32_t>(*image, {2, 1}, {2, 1}, kRgba8), ElementsAre(0xFF302010, 0x80FFFFFF));
    EXPECT_THAT(read<float>(*image, {1, 1}, {1, 1}, kRgba32f),
                ElementsAre(0x10 / 255.f, 0x20 / 255.f, 0x30 / 255.f, 1.f));
    EXPECT_TRUE(read<uint8_t>(*image, {2, 1}, {2, 1}, kGrey8).empty()) << "colours don't become grey";
    EXPECT_TRUE(read<uint32_t>(*image, {3, 1}, {3, 1}, kBgra8).empty()) << "outside";

    uint8_t levels[] = {0, 128, 255};
    const AutoPtr<GsImvoImage> grey =
        new GsImvoImage(Imvo::Image(levels, 3, 3, {3, 1}, std::make_shared<Imvo::RgbGrayModel>()));
    EXPECT_THAT(read<uint8_t>(*grey, {3, 1}, {3, 1}, kGrey8, &told), ElementsAre(0, 128, 255));
    EXPECT_FALSE(told.HasTransparency);
    EXPECT_THAT(read<uint32_t>(*grey, {3, 1}, {3, 1}, kRgba8), ElementsAre(0xFF000000, 0xFF808080, 0xFFFFFFFF));
}

TEST(DeviceImage, bitonalPicturesHaveInkAndPaperAtAnySize) {
    uint8_t bits[] = {0xF0};
    const Imvo::Image scan(bits, 1, 1, {8, 1}, std::make_shared<Imvo::BitonalModel>(0xFFFFFFFF, 0xFF000000));
    const AutoPtr<GsImvoImage> black = new GsImvoImage(scan), red = new GsImvoImage(scan, {255, 0, 0}, {0, 0, 255});
    for (int width : {8, 4, 2}) {
        ImageDescription told;
        const auto plain = read<uint32_t>(*black, {8, 1}, {width, 1}, kBgra8, &told);
        ASSERT_EQ(plain.size(), size_t(width));
        EXPECT_EQ(plain.front(), 0xFF000000) << width;
        EXPECT_EQ(plain.back(), 0x00FFFFFFu) << width;
        EXPECT_TRUE(told.HasTransparency);
        const auto colored = read<uint32_t>(*red, {8, 1}, {width, 1}, kBgra8);
        EXPECT_EQ(colored.front(), 0xFFFF0000) << width;
        EXPECT_EQ(colored.back(), 0x000000FFu) << width;
    }
    EXPECT_NE(black->contentName(), red->contentName());
}

TEST(DeviceImage, pastesWhatFits) {
    uint32_t pixels[] = {1, 2, 3, 4};
    const AutoPtr<GsImvoImage> source = new GsImvoImage(Imvo::Image(pixels, 16, 8, {2, 2}, colors(2)));
    const AutoPtr<GsImvoImage> target = new GsImvoImage(Imvo::Image({3, 2}, colors(2)));
    EXPECT_TRUE(target->Paste(source.Get(), 1, 0, 1, 2, 2, 0));
    EXPECT_THAT(read<uint32_t>(*target, {3, 2}, {3, 2}, kBgra8), ElementsAre(0, 0, 2, 0, 0, 4));
    EXPECT_TRUE(target->isModified());
    VYR::Devices::Sys::ClearLog();
    EXPECT_FALSE(target->Paste(source.Get(), 1, 0, 2, 2, 0, 0));
    EXPECT_FALSE(target->Paste(source.Get(), 0, 0, 2, 2, 2, 0));
    EXPECT_FALSE(
        target->Paste(AutoPtr<GsImvoImage>(new GsImvoImage(Imvo::Image({2, 2}, colors(1)))).Get(), 0, 0, 1, 1, 0, 0));
    EXPECT_THAT(VYR::Devices::Sys::Log(), testing::Each(testing::HasSubstr(L"Invalid parameter")));
}

TEST(PixelFormats, convertWhatTheImagingLibraryDoesNot) {
    struct Case {
        EFormat from, to;
        std::vector<uint8_t> pixels, expected;
    };
    const auto bytes = [](auto... values) {
        std::vector<uint8_t> result;
        const auto put = [&](auto value) {
            const auto raw = std::bit_cast<std::array<uint8_t, sizeof value>>(value);
            result.insert(result.end(), raw.begin(), raw.end());
        };
        (put(values), ...);
        return result;
    };
    const uint32_t color = 0xFF0080FF; // bytes FF 80 00 FF
    for (const Case& c :
         {Case{kGrey8, kGrey16, {255}, bytes(uint16_t(255))}, Case{kGrey8, kBgr5a1, {255}, bytes(uint16_t(0xFFFF))},
          Case{kGrey8, kBgr565, {255}, bytes(uint16_t(31 << 11 | 62 << 5 | 31))},
          Case{kGrey8, kRg16, {7}, bytes(uint16_t(7), uint16_t(7))}, Case{kGrey8, kBgra8, {7}, bytes(0xFF070707u)},
          Case{kGrey32f, kRgb32f, bytes(0.5f), bytes(0.5f, 0.f, 0.f)},
          Case{kGrey32f, kRgba32f, bytes(0.5f), bytes(0.5f, 0.f, 0.f, 1.f)},
          Case{kRgba8, kBgr5a1, bytes(color), bytes(uint16_t(0x8000 | 31 << 10 | 15 << 5))},
          Case{kBgra8, kRgba16, bytes(color), bytes(uint16_t(0), uint16_t(128), uint16_t(255), uint16_t(255))},
          Case{kRgba8, kRgba16f, bytes(color),
               bytes(uint16_t(0x3C00), uint16_t(0x3804), uint16_t(0), uint16_t(0x3C00))},
          Case{kRgba32f, kRgba8, bytes(1.f, 0.f, 0.f, 1.f), bytes(0xFF0000FFu)}, Case{kGrey8, kRgb10a2, {1}, {}},
          Case{kBgra8, kBgr5a1, {1}, {}}}) {
        std::vector<uint8_t> pixels = c.pixels;
        const GsPixelBuffer made = convertPixelFormat(c.from, pixels.size(), pixels.data(), c.to);
        EXPECT_EQ(std::vector(made.bytes.get(), made.bytes.get() + made.size), c.expected) << c.from << " to " << c.to;
    }
    EXPECT_EQ(dataModelForFormat(kRg16), nullptr);
    for (EFormat format :
         {kGrey8, kGrey16f, kGrey16, kBgr5a1, kBgr565, kGrey32f, kRgba8, kRgb10a2, kBgra8, kRgba16f, kRgba16, kRgba32f})
        EXPECT_EQ(formatOfDataModel(*dataModelForFormat(format)), format);
}
