#pragma once

#include <cstdint>

class GsView;

/// What fills a view behind its content. Background nodes make and hold them; main thread.
class GsBackground {
public:
    enum Type : uint32_t { kSolid = 0, kGradient = 1, kImage = 2, kGroundPlane = 4, kSky = 5, kImageLight = 8 };

    virtual ~GsBackground() = default;
    virtual uint32_t backgroundType() const = 0;
    /// 0xAARRGGBB, as far as one colour can stand for the background.
    virtual uint32_t backgroundColor(const GsView& view) const = 0;
};
