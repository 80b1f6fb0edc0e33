/*
 * Hands regions of a picture to the render library as texture data. The constructor settles
 * colours, size, format and a unique name. GetData then asks the imaging library for rows, cropped
 * or resampled, and takes one of three ways: eight-bit colours, plain grey, or another format
 * through the library's conversions, with a conversion of the finished buffer as the last resort.
 * The ways meet again where the description is filled in. Paste writes into the picture and marks
 * it as modified.
 */
#include "images/GsImvoImage.h"

#include "images/GsImagePipes.h"
#include "images/GsPixelFormats.h"
#include "imaging/ImvoFilters.h"
#include "render/device/Sys.h"

#include <algorithm>
#include <atomic>
#include <cstring>

using namespace VYR::Devices;

namespace GsImageHelper {
namespace {

constexpr int kGrey = 3;

// Packs to 0x00RRGGBB, so alpha is 0 until the caller adds it: {0x12, 0x34, 0x56} becomes
// 0x123456.
uint32_t word(const std::array<uint8_t, 3>& color) {
    return uint32_t(color[0]) << 16 | uint32_t(color[1]) << 8 | color[2];
}

// Relies on the order of the format codes: whatever lies between kBgra8 and kRgb8 counts as
// eight-bit.
bool isEightBit(EFormat format) {
    return format == kLastPlainRgba8 || format == kRgba8 || (format >= kBgra8 && format <= kRgb8);
}

// Atomic, so that images made on two threads at once still get different numbers.
std::atomic<uint64_t> contentsMade{0};

} // namespace

/// Pixels on their way out; without bytes when none could be made.
struct GsImvoImage::Pixels {
    std::unique_ptr<uint8_t[]> bytes;
    int pitch = 0;
    bool hasTransparency = false;
};

namespace {

/// The rows as a contiguous picture; `pitch` bytes from one to the next.
std::unique_ptr<uint8_t[]> collectRows(Imvo::RowProviderInterface& rows, int pitch) {
    const Imvo::Size size = rows.size();
    const auto rowBytes = size_t(rows.bytesPerRow());
    // The buffer starts zeroed, so padding and rows that the provider doesn't deliver stay 0. The
    // pitch must be no less than the provider's row length, or the last row would run past the
    // end.
    auto bytes = std::make_unique<uint8_t[]>(size_t(pitch) * size_t(size.height));
    for (int y = 0; y < size.height && rows.rowsLeft() > 0; ++y) {
        Imvo::DataBuffer row{bytes.get() + size_t(y) * size_t(pitch), rowBytes};
        rows.nextRow(row);
    }
    return bytes;
}

} // namespace

GsImvoImage::GsImvoImage(const Imvo::Image& image, Rgb foreground, Rgb background)
    : m_foreground(foreground), m_background(background) {
    // Black on black shows nothing, so the paper is white then.
    if (m_foreground == Rgb() && m_background == Rgb())
        m_background = {255, 255, 255};
    try {
        m_image = image;
    } catch (const Imvo::IMVOException&) {
        // A picture without pixels: nothing is drawn.
    }
    if (m_image.isValid()) {
        m_size = m_image.size();
        m_format = formatOfDataModel(*m_image.dataModel());
        // The paper gets alpha 0 and the ink alpha 255; eightBitPixels looks for such a clear
        // level after resampling.
        if (isBitonal())
            m_image = m_image.withModel(
                std::make_shared<Imvo::BitonalModel>(word(m_background), 0xFF000000 | word(m_foreground)));
    }
    m_fileName = m_image.fileSpecifier();
    // The number keeps two images of the same file apart, as in a.png#1 and a.png#2.
    m_contentName = m_fileName + L"#" + std::to_wstring(++contentsMade);
}

bool GsImvoImage::Paste(IImage* source, int sx, int sy, int width, int height, int tx, int ty) {
    auto* from = dynamic_cast<GsImvoImage*>(source);
    // Adds in 64 bits, so a large start plus length can't wrap round and pass. A length of 3 from
    // 7 fits a width of 10; from 8 it doesn't.
    const auto fits = [](int64_t start, int64_t length, int whole) { return start >= 0 && start + length <= whole; };
    // A null source or another kind of image fails the cast and is turned away here too.
    if (!from || width < 1 || height < 1 || !fits(sx, width, from->Width()) || !fits(sy, height, from->Height()) ||
        !fits(tx, width, Width()) || !fits(ty, height, Height()) || m_format != from->m_format) {
        Sys::Error(L"Invalid parameter");
        return false;
    }
    m_image.paste(from->m_image.rowProvider({width, height}, sx, sy), tx, ty);
    m_isModified = true;
    return true;
}

GsImvoImage::Pixels GsImvoImage::eightBitPixels(std::unique_ptr<Imvo::RowProviderInterface> rows,
                                                EFormat format) const {
    Pixels pixels;
    const auto model = rows->dataModel();
    // Taken from what the model says, without looking at the pixels, unlike the answer of
    // DisplayPipe.
    pixels.hasTransparency = model->hasAlpha();
    // Resampling leaves a bitonal picture as levels of grey; the palette brings its two colours
    // back. Rows of another type skip this.
    if (model->type() == kGrey && isBitonal()) {
        const auto levels = model->colors();
        const auto clear = std::ranges::find_if(levels, [](uint32_t color) { return color >> 24 < 255; });
        // The first level that isn't opaque lends its alpha to the paper: 0x00FFFFFF makes white
        // paper 0x00FFFFFF, while opaque levels throughout make it 0xFFFFFFFF.
        const uint32_t alpha = clear == levels.end() ? 0xFF000000 : *clear & 0xFF000000;
        const uint32_t background = alpha | word(m_background);
        rows = std::make_unique<ConvertResampledBitonalToPalette>(std::move(rows), 0xFF000000 | word(m_foreground),
                                                                  background, background);
    }
    EightBitConversionPipe pipe(std::move(rows),
                                std::make_shared<Imvo::RgbModel>(1, format == kBgra8 || format == kBgr8 ? 2 : 1));
    if (pipe.isValid()) {
        pixels.pitch = pipe.bytesPerRow();
        pixels.bytes = collectRows(pipe, pixels.pitch);
    }
    return pixels;
}

std::unique_ptr<VYR::Objects::IMemoryWrapper<void>> GsImvoImage::GetData(ImageDescription& out, const int offset[2],
                                                                         const int sourceSize[2],
                                                                         const int targetSize[2], EFormat format) {
    const Imvo::Size source{sourceSize[0], sourceSize[1]}, target{targetSize[0], targetSize[1]};
    const bool isUnscaled = source.width == target.width && source.height == target.height;
    std::unique_ptr<Imvo::RowProviderInterface> rows =
        isUnscaled ? m_image.rowProvider(target, offset[0], offset[1])
                   : Imvo::newResampleFilter(m_image, source, offset[0], offset[1], 6, false, false, target);
    const auto unsupported = [] {
        Sys::Warning(L"Currently not supported");
        return nullptr;
    };
    if (!rows)
        return unsupported();

    Pixels pixels;
    const auto model = rows->dataModel();
    if (!m_image.dataModel()->colorModel())
        format = kRgba8; // of deeper pictures the library makes nothing else
    if (isEightBit(format)) {
        pixels = eightBitPixels(std::move(rows), format);
    } else if (format == kGrey8) {
        // Rows of another type aren't turned into grey here: the bytes stay null and the pitch 0,
        // and the caller gets a description without data.
        if (model->type() == kGrey) {
            pixels.pitch = rows->bytesPerRow();
            pixels.bytes = collectRows(*rows, pixels.pitch);
        }
    } else {
        const auto wanted = dataModelForFormat(format);
        const Imvo::ColorModelInterface* own = model->colorModel();
        if (!own)
            return unsupported();
        const Imvo::ColorModelInterface* other = wanted ? wanted->colorModel() : nullptr;
        bool isConverted = false;
        // This warns but doesn't return, as the result is dropped. isConverted stays false, so the
        // collected buffer is converted below instead.
        if (!other)
            unsupported();
        else if ((isConverted = own->convertsTo(*wanted) || own->compatibleWith(*wanted)))
            rows = own->conversion(std::move(rows), wanted);
        else if ((isConverted = other->convertsFrom(*model)))
            rows = other->conversion(std::move(rows), wanted);

        DisplayPipe pipe(std::move(rows));
        // Whole bytes per pixel, with the row rounded up to a multiple of 4: three pixels of 16
        // bits take 6 bytes and get a pitch of 8.
        pixels.pitch = ((pipe.dataModel()->bitsPerPixel() + 7) / 8 * target.width + 3) / 4 * 4;
        pixels.bytes = collectRows(pipe, pixels.pitch);
        // Has to follow collectRows, which draws the rows through the pipe and so lets it see
        // their alpha.
        pixels.hasTransparency = pipe.hasTransparency();
        if (!isConverted) {
            // The source format comes from the model read before the pipe. Palette and bitonal
            // rows leave the pipe as RGBA, which is also what formatOfDataModel answers for their
            // types.
            GsPixelBuffer converted = convertPixelFormat(
                formatOfDataModel(*model), size_t(pixels.pitch) * size_t(target.height), pixels.bytes.get(), format);
            // Padding is converted along with the pixels, so the pitch follows from the total:
            // grey rows with pitch 8 and height 2 become 32 bytes of kGrey16, pitch 16. An empty
            // result gives pitch 0.
            pixels.pitch = int(converted.size / size_t(target.height));
            pixels.bytes = std::move(converted.bytes);
        }
    }
    out.Width = target.width;
    out.Height = target.height;
    out.Depth = 1;
    out.Format = format;
    out.RowPitch = pixels.pitch;
    out.TotalBytes = uint64_t(pixels.pitch) * uint64_t(target.height);
    out.Kind = kTexture2D;
    out.HasTransparency = pixels.hasTransparency;
    return std::make_unique<VYR::Objects::MemoryArrayWrapper<void, uint8_t>>(std::move(pixels.bytes));
}

} // namespace GsImageHelper
