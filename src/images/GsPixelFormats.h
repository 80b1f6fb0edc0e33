#pragma once

#include "render/device/DeviceCodes.h"

#include <cstddef>
#include <cstdint>
#include <memory>

namespace Imvo {
class DataModel;
}

namespace GsImageHelper {

/// The layout of the render library's format. Null, with a warning, when the imaging library has none for it.
std::shared_ptr<const Imvo::DataModel> dataModelForFormat(VYR::Devices::EFormat format);
/// 0 when there is none.
VYR::Devices::EFormat formatOfDataModel(const Imvo::DataModel& model);

struct GsPixelBuffer {
    std::unique_ptr<uint8_t[]> bytes;
    size_t size = 0;
};
/// Pixels in another format, for layouts that the imaging library doesn't convert. Empty when that isn't supported. The
/// source may be changed.
GsPixelBuffer convertPixelFormat(VYR::Devices::EFormat from, size_t size, uint8_t* pixels, VYR::Devices::EFormat to);

} // namespace GsImageHelper
