#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

/// How wide a draw device draws line weights. A value of the device's; draw thread.
struct GsLineWeights {
    std::array<float, 24> pixelWidths{}; ///< of the host's line-weight steps
    int32_t referenceArea = 0;           ///< smaller devices draw thinner lines; 0: all draw the same
    bool display = false;
    int32_t defaultIndex = -1;
    int64_t devicePixels = 0; ///< width times height of the device

    uint32_t toPixels(int32_t index) const {
        if (index < 0 || index >= int32_t(pixelWidths.size()))
            return 0;
        double width = pixelWidths[size_t(index)];
        if (referenceArea > 0 && devicePixels < referenceArea)
            width = width * double(devicePixels) / referenceArea;
        return uint32_t(width + 0.5);
    }
};
