#pragma once

#include "host/ZxGiFill.h"
#include "host/ZxGiMapper.h"
#include "imaging/Image.h"

namespace QOR {

/// A picture as the fill of an area: the system's own image fill, which the host takes for its own class.
class ZxGiImageFill final : public ZxGiFill {
public:
    ZxRxClass* isA() const override;
    std::unique_ptr<ZxRxObject> clone() const override { return std::make_unique<ZxGiImageFill>(*this); }

    double imageWidth = 0, imageHeight = 0;           ///< in pixels
    uint8_t brightness = 50, contrast = 50, fade = 0; ///< 0 to 100
    bool rasterFlag = false;                          ///< the picture shows outside its boundary
    enum DisplayMode : uint32_t { kNone = 0, kOpaque = 2, kTransparent = 3 };
    DisplayMode displayMode = kNone;
    ZxGiMapper mapper; ///< where the picture lies
    Imvo::Image image;
    std::wstring fileName;
    uint32_t firstColour = 0xFF000000, secondColour = 0xFF000000; ///< of bitonal pictures: red in the lowest byte
};

/// The fill when it is an image fill, else null.
const ZxGiImageFill* hasImageFill(const ZxGiFill* fill);

} // namespace QOR
