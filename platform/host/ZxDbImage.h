/// Raster image that hands its pixels over itself.
#pragma once
#include "host/ZxDbRasterImage.h"
#include "host/ZxGeMatrix2d.h"

class ZxDbImage : public ZxDbRasterImage {
    ZXRX_CLASS(ZxDbImage)
    bool rebuildsOnHint11() const { return m_rebuildsOnHint11; }
    void setRebuildsOnHint11(bool on) { m_rebuildsOnHint11 = on; }

    struct PixelRequest {
        int left = 0, top = 0, right = 0, bottom = 0;
        ZxGePoint3d corner1, corner2;
        ZxDbObjectId entity;
        int kind = 3;
        ZxGeMatrix2d pixelMatrix;
        uint32_t rowBytes = 0, height = 0;
    };
    /// Good when pixels and size are not 0 and rest is 0. Four bytes a pixel, with alpha.
    struct PixelAnswer {
        const uint8_t* pixels = nullptr;
        size_t size = 0;
        uint64_t rest = 0;
    };
    /// The pixels stay the entity's; every answer is handed back.
    bool requestPixels(const PixelRequest& request, PixelAnswer& answer);
    void releasePixels(PixelAnswer& answer);
    void setPixels(std::vector<uint8_t> pixels) { m_pixels = std::move(pixels); }
    int pixelAnswersOut = 0;

private:
    std::vector<uint8_t> m_pixels;
    bool m_rebuildsOnHint11 = false;
};
