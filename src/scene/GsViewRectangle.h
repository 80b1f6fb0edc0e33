#pragma once

#include "common/GsStamped.h"
#include "host/ZxGePoint2d.h"
#include "host/ZxGsClientViewInfo.h"
#include "host/ZxGsDCRect.h"

#include <cstdint>

class GsViewportNode;

/// Where a view lies in its device, and what the host says about the viewport that it shows. Main thread.
struct GsViewRectangle {
    struct Color {
        uint8_t red = 0, green = 0, blue = 0, alpha = 255;
        bool operator==(const Color&) const = default;
    };

    GsStamped<ZxGsDCRect> rect;  ///< in device pixels, both ends included
    ZxGePoint2d lowerLeft{0, 0}; ///< as fractions of the device
    ZxGePoint2d upperRight{1, 1};
    ZxGsDCRect clippedRect; ///< the part of rect on the device; empty when there is none
    bool isClipped = false;
    ZxGsClientViewInfo clientInfo{};
    GsViewportNode* viewportNode = nullptr; ///< the view holds a reference
};
