/*
 * Halves a picture by turning each block of two by two pixels into one. halvePicture takes the
 * format of the result from averagedModel, then works on the new rows in parallel. For each of
 * them it hands two source rows to the helper that suits the source format. At an odd edge the
 * last column or row stands in for the one beyond it, so that the helpers always have four
 * samples.
 */
#include "imaging/halvePicture.h"

#include "imaging/PixelCodec.h"

#include <algorithm>

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

namespace Imvo {
namespace {
// Halfway between the average and the largest value, so that one strong pixel stays visible: 0, 0,
// 0, 200 have the average 50 and give 125.
uint8_t inked(int a, int b, int c, int d) { return uint8_t(((a + b + c + d) / 4 + std::max({a, b, c, d}) + 1) / 2); }

// Each of these makes one row of two; `width` is that of the source.
void halveBits(const uint8_t* upper, const uint8_t* lower, int width, uint8_t* out) {
    // What inked gives for as many values of 255: a single one has the average 63, and (63 + 255 +
    // 1) / 2 is 159.
    static constexpr uint8_t levels[] = {0, 159, 191, 223, 255}; // by the number of ones
    // The leftmost pixel is in the highest bit of its byte.
    const auto bit = [](const uint8_t* row, int x) { return row[x / 8] >> (7 - x % 8) & 1; };
    for (int x = 0; x < width; x += 2) {
        const int next = std::min(x + 1, width - 1);
        *out++ = levels[bit(upper, x) + bit(upper, next) + bit(lower, x) + bit(lower, next)];
    }
}

void halveInk(const uint8_t* upper, const uint8_t* lower, int width, uint8_t* out) {
    for (int x = 0; x < width; x += 2) {
        const int next = std::min(x + 1, width - 1);
        *out++ = inked(upper[x], upper[next], lower[x], lower[next]);
    }
}

template <int Channels>
void halveBytes(const uint8_t* upper, const uint8_t* lower, int width, uint8_t* out) {
    for (int x = 0; x < width; x += 2) {
        const size_t at = size_t(x) * Channels, next = size_t(std::min(x + 1, width - 1)) * Channels;
        for (size_t c = 0; c < Channels; ++c)
            *out++ = uint8_t((upper[at + c] + upper[next + c] + lower[at + c] + lower[next + c] + 2) / 4);
    }
}

// Transparent pixels give no colour.
void halveWithAlpha(const uint8_t* upper, const uint8_t* lower, int width, uint8_t* out) {
    for (int x = 0; x < width; x += 2, out += 4) {
        const size_t at = size_t(x) * 4, next = size_t(std::min(x + 1, width - 1)) * 4;
        const uint8_t* four[] = {upper + at, upper + next, lower + at, lower + next};
        uint32_t sum[4] = {};
        // Colours are weighted by alpha: one opaque pixel of 200 among three clear ones gives
        // colour 200 with alpha 64.
        for (const uint8_t* pixel : four) {
            for (int c = 0; c < 3; ++c)
                sum[c] += uint32_t(pixel[c]) * pixel[3];
            sum[3] += pixel[3];
        }
        for (int c = 0; c < 3; ++c)
            out[c] = uint8_t(sum[3] ? (sum[c] + sum[3] / 2) / sum[3] : 0);
        out[3] = uint8_t((sum[3] + 2) / 4);
    }
}
} // namespace

std::shared_ptr<const DataModel> averagedModel(const std::shared_ptr<const DataModel>& model) {
    // The tests here must match those in halvePicture, whose helpers write one byte for each pixel
    // in this case and four in the next.
    if (model->type() == 4)
        return std::make_shared<RgbGrayModel>(uint8_t(model->colors()[0] >> 24));
    return model->type() == 2 || !PixelCodec::knows(*model) ? std::make_shared<RgbModel>(1, 2) : model;
}

Image halvePicture(const Image& image, bool isInk) {
    const int width = image.width(), height = image.height();
    const DataModel& from = *image.dataModel();
    Image half({(width + 1) / 2, (height + 1) / 2}, averagedModel(image.dataModel()));
    const auto row = [&](int y) { return image.pixelData() + int64_t(std::min(y, height - 1)) * image.bytesPerRow(); };
    tbb::parallel_for(tbb::blocked_range<int>(0, half.height(), 64), [&](const tbb::blocked_range<int>& rows) {
        // Each task has its own tables, which keep their storage from row to row.
        std::vector<uint32_t> colors[2];
        for (int y = rows.begin(); y < rows.end(); ++y) {
            const uint8_t *upper = row(2 * y), *lower = row(2 * y + 1);
            uint8_t* out = half.pixelData() + int64_t(y) * half.bytesPerRow();
            // Bits and palettes come before the ink test, so isInk changes nothing for them;
            // halveInk reads one byte for each pixel.
            if (from.type() == 4) {
                halveBits(upper, lower, width, out);
            } else if (from.type() == 2 || !PixelCodec::knows(from)) {
                for (auto& [table, source] : {std::pair(&colors[0], upper), std::pair(&colors[1], lower)}) {
                    table->resize(size_t(width));
                    PixelCodec::decode(from, source, width, table->data());
                }
                halveWithAlpha(reinterpret_cast<const uint8_t*>(colors[0].data()),
                               reinterpret_cast<const uint8_t*>(colors[1].data()), width, out);
            } else if (isInk) {
                halveInk(upper, lower, width, out);
            } else if (from.bitsPerPixel() == 8) {
                halveBytes<1>(upper, lower, width, out);
            } else if (from.bitsPerPixel() == 24) {
                halveBytes<3>(upper, lower, width, out);
            } else if (!from.hasAlpha()) {
                halveBytes<4>(upper, lower, width, out);
            } else {
                halveWithAlpha(upper, lower, width, out);
            }
        }
    });
    return half;
}
} // namespace Imvo
