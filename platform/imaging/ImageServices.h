#pragma once

#include "imaging/Image.h"

/// Writes picture files and keeps images for the host. One object, made on first use.
class YqIntImgServices {
public:
    virtual ~YqIntImgServices() = default;
    virtual std::unique_ptr<Imvo::Image> makeImage(const Imvo::Image& image) = 0;
    /// Format 0 JPEG, 1 bitmap, 2 PNG.
    virtual bool save(const Imvo::Image& image, int format, const wchar_t* path, int option) = 0;
};

class YqIntImgServices2 : public YqIntImgServices {
public:
    /// PNG, JPEG, TIFF and bitmap files, told by their content; 32-bit, blue first. Null on failure.
    virtual std::unique_ptr<Imvo::Image> read(const wchar_t* path, uint32_t option, int& width, int& height) = 0;
    using YqIntImgServices::makeImage;
    /// Takes over the array and clears it; 32-bit, blue first.
    virtual std::unique_ptr<Imvo::Image> makeImage(std::unique_ptr<uint8_t[]> pixels, size_t size, int pitch, int width,
                                                   int height, int bitsPerPixel, int option, bool flag) = 0;
};

/// Null when the services are absent.
YqIntImgServices* getYqIntImgServices();
void setImagingServicesPresent(bool present);
