/*
 * Translates between the render library's format codes and the imaging library's data models, and
 * converts finished pixel buffers from one format to another. convertPixelFormat picks a helper by
 * the source format; apart from four-channel floats the work runs through a template that walks
 * the buffer and lets a lambda write the new value. Buffers are read from start to end without any
 * notion of rows, so padding is converted like pixels. A result without bytes means that the pair
 * isn't supported.
 */
#include "images/GsPixelFormats.h"

#include "imaging/DataModel.h"
#include "render/device/IImage.h"
#include "render/device/Sys.h"

#include <cstring>
#include <utility>

using namespace VYR::Devices;

namespace GsImageHelper {
namespace {

constexpr int kFour = 1, kThree = 2; // channels
constexpr int kRedFirst = 1, kBlueFirst = 2;

template <typename Model, typename... Arguments>
std::shared_ptr<const Imvo::DataModel> make(Arguments... arguments) {
    return std::make_shared<Model>(arguments...);
}

/// A buffer of so many elements, each written from the source's element of the same number.
template <typename To, typename From, typename Convert>
GsPixelBuffer each(const uint8_t* pixels, size_t size, size_t perElement, Convert convert) {
    // An incomplete element at the end is dropped: 10 bytes read as uint32_t give 2 elements.
    const size_t count = size / sizeof(From);
    GsPixelBuffer result{std::make_unique<uint8_t[]>(count * perElement * sizeof(To)), count * perElement * sizeof(To)};
    uint8_t* out = result.bytes.get();
    for (size_t i = 0; i < count; ++i, out += perElement * sizeof(To)) {
        From value;
        // Copied rather than read through a cast pointer, since a byte buffer needn't be aligned
        // for From.
        std::memcpy(&value, pixels + i * sizeof(From), sizeof(From));
        // There are four zeroed slots whatever perElement is: a converter may write one that isn't
        // copied, and one that it leaves alone comes out as 0.
        To made[4] = {};
        convert(value, made);
        std::memcpy(out, made, perElement * sizeof(To));
    }
    return result;
}

GsPixelBuffer fromGrey(const uint8_t* pixels, size_t size, EFormat to) {
    // The fraction is cut off: 128 gives 15.56 and so 15, 255 gives 31.
    const auto fifth = [](uint8_t grey) { return uint16_t(float(grey) / 255 * 31); };
    switch (to) {
    case kGrey16:
        return each<uint16_t, uint8_t>(pixels, size, 1, [](uint8_t grey, uint16_t* out) { *out = grey; });
    case kBgr5a1:
        return each<uint16_t, uint8_t>(pixels, size, 1, [&](uint8_t grey, uint16_t* out) {
            *out = uint16_t(0x8000 | fifth(grey) << 10 | fifth(grey) << 5 | fifth(grey));
        });
    // Green has six bits here and gets twice the five-bit level: grey 128 becomes 15, 30 and 15.
    case kBgr565:
        return each<uint16_t, uint8_t>(pixels, size, 1, [&](uint8_t grey, uint16_t* out) {
            *out = uint16_t(fifth(grey) << 11 | 2 * fifth(grey) << 5 | fifth(grey));
        });
    case kRg16:
        return each<uint16_t, uint8_t>(pixels, size, 2, [](uint8_t grey, uint16_t* out) { out[0] = out[1] = grey; });
    case kRgba8:
    case kBgra8:
        // The product repeats the level in three bytes, so 0x80 becomes 0xFF808080. Red and blue
        // are equal, and one value serves both channel orders.
        return each<uint32_t, uint8_t>(pixels, size, 1,
                                       [](uint8_t grey, uint32_t* out) { *out = 0xFF000000 | grey * 0x010101u; });
    default:
        return {};
    }
}

GsPixelBuffer fromColors(const uint8_t* pixels, size_t size, EFormat to) {
    switch (to) {
    case kBgr5a1:
        return each<uint16_t, uint32_t>(pixels, size, 1, [](uint32_t pixel, uint16_t* out) {
            // Byte 0 is the lowest, which is red for RGBA on a little-endian machine. Opaque red,
            // 0xFF0000FF, becomes 0xFC00; an alpha below 255 leaves the top bit clear.
            const auto field = [&](int byte) { return (pixel >> 8 * byte & 0xFF) * 31 / 255; };
            *out = uint16_t((pixel >> 24 == 255 ? 0x8000 : 0) | field(0) << 10 | field(1) << 5 | field(2));
        });
    case kRgba16f:
        // Works on channels, not on pixels: the four bytes of a pixel become four halves in the
        // same order, each converted as if it were a grey value.
        return each<uint16_t, uint8_t>(pixels, size, 1, [](uint8_t byte, uint16_t* out) {
            const float value[4] = {float(byte) / 255};
            AFormatConvertor::FloatToFormat(value, kGrey16f, out);
        });
    case kRgba16:
        return each<uint16_t, uint8_t>(pixels, size, 1, [](uint8_t byte, uint16_t* out) { *out = byte; });
    case kRgba32f:
        return each<float, uint8_t>(pixels, size, 1, [](uint8_t byte, float* out) { *out = float(byte) / 255; });
    default:
        return {};
    }
}

GsPixelBuffer fromFloats(const uint8_t* pixels, size_t size, EFormat to) {
    const auto bytes = size_t(AFormatConvertor::BytesPerPixel(to));
    // A source pixel is four floats, hence 16 bytes; a rest shorter than that is dropped.
    const size_t count = size / 16;
    if (bytes == 0)
        return {};
    GsPixelBuffer result{std::make_unique<uint8_t[]>(count * bytes), count * bytes};
    for (size_t i = 0; i < count; ++i) {
        float rgba[4];
        std::memcpy(rgba, pixels + i * 16, 16);
        AFormatConvertor::FloatToFormat(rgba, to, result.bytes.get() + i * bytes);
    }
    return result;
}

} // namespace

std::shared_ptr<const Imvo::DataModel> dataModelForFormat(EFormat format) {
    // These codes form a range, so they are tested ahead of the switch.
    if (format >= kFirstPlainRgba8 && format <= kLastPlainRgba8)
        return make<Imvo::RgbModel>(kFour, kRedFirst);
    switch (format) {
    // The three formats share one grey model, so the model alone doesn't tell which of them was
    // asked for.
    case kRed8:
    case kMask8:
    case kGrey8:
        return make<Imvo::RgbGrayModel>();
    case kGrey16f:
        return make<Imvo::RgbGrayModel16f>();
    case kGrey16:
        return make<Imvo::RgbGrayModel16i>();
    case kBgr5a1:
        return make<Imvo::RgbModel5b>(kFour, kBlueFirst, 1);
    case kBgr565:
        return make<Imvo::RgbModel5b>(kThree, kRedFirst, 2);
    case kGrey32f:
        return make<Imvo::RgbGrayModel32f>();
    case kRgba8:
        return make<Imvo::RgbModel>(kFour, kRedFirst);
    case kRgb10a2:
        return make<Imvo::RgbModel10>();
    case kBgra8:
        return make<Imvo::RgbModel>(kFour, kBlueFirst);
    case kBgr8:
        return make<Imvo::RgbModel>(kThree, kBlueFirst);
    case kRgb8:
        return make<Imvo::RgbModel>(kThree, kRedFirst);
    case kRgba16f:
        return make<Imvo::RgbModel16f>(kFour, kRedFirst);
    case kRgba16:
        return make<Imvo::RgbModel16i>(kFour, kRedFirst);
    case kRgba32f:
        return make<Imvo::RgbModel32f>(kFour, kRedFirst);
    default:
        Sys::Warning(L"Raster format not supported");
        return nullptr;
    }
}

EFormat formatOfDataModel(const Imvo::DataModel& model) {
    switch (model.type()) {
    // The type alone doesn't settle the order of the channels, so the layout decides between blue
    // first and red first; a layout other than these two has no format.
    case 1:
        return model.channelLayout() == 10 ? kBgra8 : model.channelLayout() == 9 ? kRgba8 : kNoFormat;
    case 5:
        return model.bitFieldLayout() == 1 ? kBgr5a1 : model.bitFieldLayout() == 2 ? kBgr565 : kNoFormat;
    default:
        // By type: palette, grey and bitonal pictures, then the deeper kinds.
        constexpr EFormat formats[] = {kNoFormat, kNoFormat, kRgba8,   kGrey8,  kRgba8,   kNoFormat, kRgb10a2,
                                       kRgba16,   kRgba16f,  kRgba32f, kGrey16, kGrey16f, kGrey32f};
        // Types 1 and 5 are settled above, so their places in the table hold kNoFormat. The range
        // test keeps negative and larger types from reading outside it.
        return model.type() > 0 && size_t(model.type()) < std::size(formats) ? formats[model.type()] : kNoFormat;
    }
}

GsPixelBuffer convertPixelFormat(EFormat from, size_t size, uint8_t* pixels, EFormat to) {
    GsPixelBuffer result;
    if (from == kGrey8) {
        result = fromGrey(pixels, size, to);
    } else if (from == kGrey32f) { // a grey float with the other channels
        if (to == kRgb32f || to == kRgba32f)
            result = each<float, float>(pixels, size, to == kRgb32f ? 3 : 4, [](float grey, float* out) {
                // Grey goes into the first channel and the next two stay 0: 0.5 becomes (0.5, 0,
                // 0, 1). For kRgb32f the fourth value is written but not copied.
                out[0] = grey;
                out[3] = 1;
            });
        return result;
    } else if (from == kRgba8 || from == kBgra8) {
        // fromColors passes the channels on in the order it finds them, so red and blue change
        // places in the caller's buffer first. The bound i + 3 < size stops before an incomplete
        // pixel.
        if (from == kBgra8 && (to == kRgba16f || to == kRgba16 || to == kRgba32f))
            for (size_t i = 0; i + 3 < size; i += 4)
                std::swap(pixels[i], pixels[i + 2]);
        // kBgra8 to kBgr5a1 isn't swapped above and is held back here, so the result stays empty
        // and the error below is raised.
        if (from == kRgba8 || to != kBgr5a1)
            result = fromColors(pixels, size, to);
    } else if (from == kRgba32f) {
        return fromFloats(pixels, size, to);
    }
    if (!result.bytes)
        Sys::Error(L"Currently not supported");
    return result;
}

} // namespace GsImageHelper
