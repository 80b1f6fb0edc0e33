/*
 * Offers the host picture files and images through plain calls that answer null or false on
 * failure. Reading goes through PictureFile, then a resampling if the picture is too large, then a
 * paste into a 32-bit image; saving hands the image to PictureFile. A single Services object does
 * the work, and a switch decides whether callers get to see it.
 */
#include "imaging/ImageServices.h"

#include "imaging/ImvoFilters.h"
#include "imaging/PictureFile.h"
#include "windows/SystemServices.h"

#include <algorithm>
#include <atomic>
#include <cstring>

namespace {
std::shared_ptr<const Imvo::DataModel> blueFirst() { return std::make_shared<Imvo::RgbModel>(1, 2); }

/// Bitonal pictures become as grey as they hold ink.
Imvo::Image reducedTo(Imvo::Size size, const Imvo::Image& picture) {
    constexpr int kBitonal = 4;
    // The filter only promises rows; the Image constructor pulls them all here.
    const Imvo::Image reduced(Imvo::newResampleFilter(picture, picture.size(), 0, 0, 6, false, false, size));
    const auto colors = picture.dataModel()->colors();
    if (picture.dataModel()->type() != kBitonal)
        return reduced;
    std::vector<uint32_t> levels;
    for (uint32_t ink = 0; ink < 256; ++ink) {
        uint32_t level = 0;
        // Mixes each of the four channels between the two colours of the bitonal table. From 255
        // to 0 at ink 64 it gives (255 * 191 + 0 * 64) / 255 = 191.
        for (int shift : {0, 8, 16, 24})
            level |= ((colors[0] >> shift & 255) * (255 - ink) + (colors[1] >> shift & 255) * ink) / 255 << shift;
        levels.push_back(level);
    }
    // The stored bytes stay as they are and only gain a new table, which withModel() accepts if
    // the bit depths agree.
    return reduced.withModel(std::make_shared<Imvo::RgbPaletteModel>(levels));
}

class Services : public YqIntImgServices2 {
public:
    std::unique_ptr<Imvo::Image> makeImage(const Imvo::Image& image) override {
        try {
            // Owned pixels are shared, borrowed ones copied. An invalid image yields an object
            // that is invalid too, not null.
            return std::make_unique<Imvo::Image>(image);
        } catch (const Imvo::IMVOException&) {
            return nullptr;
        }
    }

    bool save(const Imvo::Image& image, int format, const wchar_t* path, int) override {
        // The range is checked before the number is cast to the enum.
        if (!path || format < 0 || format > 2 || !image.isValid())
            return false;
        try {
            return PictureFile::write(windows::toPath(path), PictureFile::Format(format), image,
                                      image.dataModel()->hasAlpha());
        } catch (const std::exception&) { // no memory
            return false;
        }
    }

    std::unique_ptr<Imvo::Image> read(const wchar_t* path, uint32_t, int& width, int& height) override {
        if (!path)
            return nullptr;
        try {
            const Imvo::Image picture = PictureFile::read(windows::toPath(path));
            if (!picture.isValid())
                return nullptr;
            // Who asks for all pixels at once gets no more than devices can show.
            constexpr int kMost = 4096;
            // Never above 1, so small pictures are not enlarged. 8192 by 2048 gives 0.5 and
            // becomes 4096 by 1024.
            const double scale = std::min(1.0, double(kMost) / std::max(picture.width(), picture.height()));
            // A very thin picture would lose a side: 10000 by 1 scales to a height of 0.4, which
            // is raised to 1.
            const Imvo::Size size{std::max(int(picture.width() * scale), 1),
                                  std::max(int(picture.height() * scale), 1)};
            // Pasting into a new image of this model brings every kind of file to the one layout
            // that callers expect.
            auto image = std::make_unique<Imvo::Image>(size, blueFirst());
            if (scale < 1)
                image->paste(reducedTo(size, picture), 0, 0);
            else
                image->paste(picture, 0, 0);
            image->setFileSpecifier(path);
            // The caller's width and height are set only on success, to the size after scaling.
            width = size.width;
            height = size.height;
            return image;
        } catch (const std::exception&) {
            return nullptr;
        }
    }

    std::unique_ptr<Imvo::Image> makeImage(std::unique_ptr<uint8_t[]> pixels, size_t size, int pitch, int width,
                                           int height, int bitsPerPixel, int, bool) override {
        if (bitsPerPixel != 32)
            return nullptr;
        // The constructor checks pitch and buffer size. The array is freed when this call ends, so
        // the result has to be a copy, which makeImage() makes because the image only borrows.
        const Imvo::Image borrowed(pixels.get(), size, pitch, {width, height}, blueFirst());
        return borrowed.isValid() ? makeImage(borrowed) : nullptr;
    }
};

std::atomic<bool> present{true};
} // namespace

YqIntImgServices* getYqIntImgServices() {
    // Made at the first call and kept until the program ends; callers must not delete it. A
    // pointer handed out earlier keeps working after the switch is turned off.
    static Services services;
    return present ? &services : nullptr;
}
void setImagingServicesPresent(bool value) { present = value; }
