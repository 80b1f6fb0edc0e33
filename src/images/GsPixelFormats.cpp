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
    const size_t count = size / sizeof(From);
    GsPixelBuffer result{std::make_unique<uint8_t[]>(count * perElement * sizeof(To)), count * perElement * sizeof(To)};
    uint8_t* out = result.bytes.get();
    for (size_t i = 0; i < count; ++i, out += perElement * sizeof(To)) {
        From value;
        std::memcpy(&value, pixels + i * sizeof(From), sizeof(From));
        To made[4] = {};
        convert(value, made);
        std::memcpy(out, made, perElement * sizeof(To));
    }
    return result;
}

GsPixelBuffer fromGrey(const uint8_t* pixels, size_t size, EFormat to) {
    const auto fifth = [](uint8_t grey) { return uint16_t(float(grey) / 255 * 31); };
    switch (to) {
    case 27:
        return each<uint16_t, uint8_t>(pixels, size, 1, [](uint8_t grey, uint16_t* out) { *out = grey; });
    case 36:
        return each<uint16_t, uint8_t>(pixels, size, 1, [&](uint8_t grey, uint16_t* out) {
            *out = uint16_t(0x8000 | fifth(grey) << 10 | fifth(grey) << 5 | fifth(grey));
        });
    case 37:
        return each<uint16_t, uint8_t>(pixels, size, 1, [&](uint8_t grey, uint16_t* out) {
            *out = uint16_t(fifth(grey) << 11 | 2 * fifth(grey) << 5 | fifth(grey));
        });
    case 42:
        return each<uint16_t, uint8_t>(pixels, size, 2, [](uint8_t grey, uint16_t* out) { out[0] = out[1] = grey; });
    case 46:
    case 52:
        return each<uint32_t, uint8_t>(pixels, size, 1,
                                       [](uint8_t grey, uint32_t* out) { *out = 0xFF000000 | grey * 0x010101u; });
    default:
        return {};
    }
}

GsPixelBuffer fromColors(const uint8_t* pixels, size_t size, EFormat to) {
    switch (to) {
    case 36:
        return each<uint16_t, uint32_t>(pixels, size, 1, [](uint32_t pixel, uint16_t* out) {
            const auto field = [&](int byte) { return (pixel >> 8 * byte & 0xFF) * 31 / 255; };
            *out = uint16_t((pixel >> 24 == 255 ? 0x8000 : 0) | field(0) << 10 | field(1) << 5 | field(2));
        });
    case 58:
        return each<uint16_t, uint8_t>(pixels, size, 1, [](uint8_t byte, uint16_t* out) {
            const float value[4] = {float(byte) / 255};
            AFormatConvertor::FloatToFormat(value, 26, out);
        });
    case 59:
        return each<uint16_t, uint8_t>(pixels, size, 1, [](uint8_t byte, uint16_t* out) { *out = byte; });
    case 66:
        return each<float, uint8_t>(pixels, size, 1, [](uint8_t byte, float* out) { *out = float(byte) / 255; });
    default:
        return {};
    }
}

GsPixelBuffer fromFloats(const uint8_t* pixels, size_t size, EFormat to) {
    const auto bytes = size_t(AFormatConvertor::BytesPerPixel(to));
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
    if (format >= 6 && format <= 17)
        return make<Imvo::RgbModel>(kFour, kRedFirst);
    switch (format) {
    case 20:
    case 21:
    case 25:
        return make<Imvo::RgbGrayModel>();
    case 26:
        return make<Imvo::RgbGrayModel16f>();
    case 27:
        return make<Imvo::RgbGrayModel16i>();
    case 36:
        return make<Imvo::RgbModel5b>(kFour, kBlueFirst, 1);
    case 37:
        return make<Imvo::RgbModel5b>(kThree, kRedFirst, 2);
    case 38:
        return make<Imvo::RgbGrayModel32f>();
    case 46:
        return make<Imvo::RgbModel>(kFour, kRedFirst);
    case 50:
        return make<Imvo::RgbModel10>();
    case 52:
        return make<Imvo::RgbModel>(kFour, kBlueFirst);
    case 53:
        return make<Imvo::RgbModel>(kThree, kBlueFirst);
    case 54:
        return make<Imvo::RgbModel>(kThree, kRedFirst);
    case 58:
        return make<Imvo::RgbModel16f>(kFour, kRedFirst);
    case 59:
        return make<Imvo::RgbModel16i>(kFour, kRedFirst);
    case 66:
        return make<Imvo::RgbModel32f>(kFour, kRedFirst);
    default:
        Sys::Warning(L"Raster format not supported");
        return nullptr;
    }
}

EFormat formatOfDataModel(const Imvo::DataModel& model) {
    switch (model.type()) {
    case 1:
        return model.channelLayout() == 10 ? 52 : model.channelLayout() == 9 ? 46 : 0;
    case 5:
        return model.bitFieldLayout() == 1 ? 36 : model.bitFieldLayout() == 2 ? 37 : 0;
    default:
        // By type: palette, grey and bitonal pictures, then the deeper kinds.
        constexpr EFormat formats[] = {0, 0, 46, 25, 46, 0, 50, 59, 58, 66, 27, 26, 38};
        return model.type() > 0 && size_t(model.type()) < std::size(formats) ? formats[model.type()] : 0;
    }
}

GsPixelBuffer convertPixelFormat(EFormat from, size_t size, uint8_t* pixels, EFormat to) {
    GsPixelBuffer result;
    if (from == 25) {
        result = fromGrey(pixels, size, to);
    } else if (from == 38) { // a grey float with the other channels
        if (to == 63 || to == 66)
            result = each<float, float>(pixels, size, to == 63 ? 3 : 4, [](float grey, float* out) {
                out[0] = grey;
                out[3] = 1;
            });
        return result;
    } else if (from == 46 || from == 52) {
        if (from == 52 && (to == 58 || to == 59 || to == 66))
            for (size_t i = 0; i + 3 < size; i += 4)
                std::swap(pixels[i], pixels[i + 2]);
        if (from == 46 || to != 36)
            result = fromColors(pixels, size, to);
    } else if (from == 66) {
        return fromFloats(pixels, size, to);
    }
    if (!result.bytes)
        Sys::Error(L"Currently not supported");
    return result;
}

} // namespace GsImageHelper
