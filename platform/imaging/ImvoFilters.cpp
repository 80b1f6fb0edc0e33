/*
 * Converts and scales pictures as row providers that pull from one another, so that work is done
 * only when a row is asked for. Conversion and resampling decode a source row to 32-bit colours,
 * alpha in the top byte, and encode the result in the target's model. newResampleFilter() first
 * picks a halved copy of a large picture and then adds a Resampler if the size is still not right.
 * Rows move from top to bottom only.
 */
#include "imaging/ImvoFilters.h"

#include "imaging/PixelCodec.h"
#include "imaging/halvePicture.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace ImvoFilters {
using namespace Imvo;

PromoteDataModel::PromoteDataModel(std::unique_ptr<RowProviderInterface> input,
                                   std::shared_ptr<const DataModel> model) {
    // A layout that cannot be read or written leaves the filter without input: it then has no rows
    // and nextRow() does nothing.
    if (!input || !input->dataModel() || !model || !PixelCodec::reads(*input->dataModel()) ||
        !PixelCodec::knows(*model))
        return;
    // Sizes are taken from the input here, before it is moved away in the last step.
    m_row.resize(size_t(input->bytesPerRow()));
    m_colors.resize(size_t(input->size().width));
    initialise(input->size(), std::move(model));
    connectInput(std::move(input));
}

void PromoteDataModel::nextRow(DataBuffer& row) {
    if (!input() || row.capacity < size_t(bytesPerRow()))
        return;
    DataBuffer source{m_row.data(), m_row.size()};
    input()->nextRow(source);
    // Going through 32-bit colours lets each readable layout meet each writable one without code
    // for the pair.
    PixelCodec::decode(*input()->dataModel(), m_row.data(), int(m_colors.size()), m_colors.data());
    PixelCodec::encode(*dataModel(), m_colors.data(), int(m_colors.size()), row.data);
}
int PromoteDataModel::rowsLeft() const { return input() ? input()->rowsLeft() : 0; }

DiffuseRgbToPalette::DiffuseRgbToPalette(std::unique_ptr<RowProviderInterface> input, const uint32_t* colors, int count,
                                         void*) {
    // A negative count is taken as an empty table, as the cast would turn it into a huge size.
    connectInput(std::move(input), std::make_shared<RgbPaletteModel>(std::span(colors, size_t(std::max(count, 0)))));
}
void DiffuseRgbToPalette::nextRow(DataBuffer& row) {
    if (input())
        input()->nextRow(row);
}
int DiffuseRgbToPalette::rowsLeft() const { return input() ? input()->rowsLeft() : 0; }
} // namespace ImvoFilters

namespace Imvo {
namespace {
// How much each source pixel gives to one target pixel.
struct Share {
    // weights[k] belongs to source pixel first + k, and the weights add up to about 1.
    int first = 0;
    std::vector<float> weights;
};

// Used for columns and rows alike; both sizes must be above 0.
std::vector<Share> shares(int source, int target) {
    std::vector<Share> result(static_cast<size_t>(target));
    const double scale = double(source) / target;
    for (int i = 0; i < target; ++i) {
        Share& share = result[size_t(i)];
        if (scale > 1) { // everything that the target pixel covers
            // 5 pixels to 2 gives a scale of 2.5. Target 0 covers 0 to 2.5 with weights 0.4, 0.4
            // and 0.2; target 1 starts at pixel 2 with 0.2, 0.4 and 0.4. The limit at source keeps
            // rounding from reaching past the last pixel.
            const double from = i * scale, to = std::min((i + 1) * scale, double(source));
            share.first = int(from);
            for (int k = share.first; k < to; ++k)
                share.weights.push_back(float((std::min(to, k + 1.0) - std::max(from, double(k))) / (to - from)));
        } else { // between the two nearest centres
            // 2 pixels to 4 gives a scale of 0.5. Target 1 lies at 0.25 and takes 0.75 of pixel 0
            // and 0.25 of pixel 1; target 0 would lie at -0.25 and is held at 0.
            const double centre = std::clamp((i + 0.5) * scale - 0.5, 0.0, source - 1.0);
            share.first = int(centre);
            const float part = float(centre - share.first);
            share.weights.push_back(1 - part);
            // At the last source pixel part is 0, and a second weight would point beyond the end.
            if (part > 0)
                share.weights.push_back(part);
        }
    }
    return result;
}

// Scales in two steps: sourceRow() brings a row to the target's width, and nextRow() adds up such
// rows by their weights.
class Resampler : public ImageFilter {
public:
    Resampler(std::unique_ptr<RowProviderInterface> region, Size target)
        : m_columns(shares(region->size().width, target.width)), m_rows(shares(region->size().height, target.height)),
          m_source(region->size()), m_next(0) {
        const auto model = region->dataModel();
        const auto made = averagedModel(model);
        // The levels stand for colours, not for the alpha of their table.
        m_read = model;
        // Type 4 is read as black and white whatever its table says, so an average is a position
        // between the two table entries: half of each gives 127.5, stored as 128.
        if (model->type() == 4)
            m_read = std::make_shared<BitonalModel>(0xFF000000, 0xFFFFFFFF);
        else if (model->type() == 3)
            m_read = std::make_shared<RgbGrayModel>();
        m_raw.resize(size_t(region->bytesPerRow()));
        connectInput(std::move(region));
        initialise(target, made);
    }

    int rowsLeft() const override { return int(m_rows.size()) - m_next; }

    void nextRow(DataBuffer& buffer) override {
        if (rowsLeft() <= 0 || buffer.capacity < size_t(bytesPerRow()))
            return;
        const Share& share = m_rows[size_t(m_next++)];
        std::vector<Sum> sums(m_columns.size());
        for (size_t k = 0; k < share.weights.size(); ++k) {
            const std::vector<Sum>& row = sourceRow(share.first + int(k));
            for (size_t x = 0; x < sums.size(); ++x)
                for (size_t c = 0; c < 4; ++c)
                    sums[x][c] += share.weights[k] * row[x][c];
        }
        std::vector<uint32_t> colors;
        for (const Sum& sum : sums) {
            const auto byte = [](float value) { return uint32_t(std::clamp(std::lround(value), 0L, 255L)); };
            // Undoes the weighting by alpha. Opaque red averaged with a fully transparent pixel
            // sums to red 127.5 at alpha 0.5, which gives 255 again instead of a darker red. With
            // no alpha at all, 1 avoids a division by zero.
            const float alpha = sum[3] > 0 ? sum[3] : 1;
            colors.push_back(byte(sum[3] * 255) << 24 | byte(sum[2] / alpha) << 16 | byte(sum[1] / alpha) << 8 |
                             byte(sum[0] / alpha));
        }
        PixelCodec::encode(*dataModel(), colors.data(), int(colors.size()), buffer.data);
    }

private:
    using Sum = std::array<float, 4>; // blue, green, red weighted by alpha; alpha 0 to 1

    // Source rows already brought to the target's width; two neighbours are needed at once.
    const std::vector<Sum>& sourceRow(int y) {
        // Rows y and y + 1 have different parity and so never push each other out. The returned
        // reference holds until another row of the same parity is asked for.
        Kept& kept = m_kept[y % 2];
        if (kept.y == y)
            return kept.row;
        // The input cannot go back, so a row asked for must be new or still kept. Rows skipped on
        // the way are pulled and overwritten.
        while (m_pulled <= y) {
            DataBuffer raw{m_raw.data(), m_raw.size()};
            input()->nextRow(raw);
            ++m_pulled;
        }
        std::vector<uint32_t> colors(static_cast<size_t>(m_source.width));
        PixelCodec::decode(*m_read, m_raw.data(), m_source.width, colors.data());
        kept.y = y;
        kept.row.assign(m_columns.size(), Sum());
        for (size_t x = 0; x < m_columns.size(); ++x)
            for (size_t k = 0; k < m_columns[x].weights.size(); ++k) {
                const uint32_t color = colors[size_t(m_columns[x].first) + k];
                // Weighting by alpha keeps the hidden colour of transparent pixels out of the
                // average.
                const float alpha = m_columns[x].weights[k] * float(color >> 24) / 255;
                for (size_t c = 0; c < 3; ++c)
                    kept.row[x][c] += alpha * float(color >> (8 * c) & 0xFF);
                kept.row[x][3] += alpha;
            }
        return kept.row;
    }

    struct Kept {
        // -1 matches no row, so an unused slot is never taken for a kept one.
        int y = -1;
        std::vector<Sum> row;
    };
    std::vector<Share> m_columns, m_rows;
    Size m_source;
    std::shared_ptr<const DataModel> m_read;
    std::vector<uint8_t> m_raw;
    Kept m_kept[2];
    int m_pulled = 0; // source rows so far
    int m_next;
};
} // namespace

std::unique_ptr<RowProviderInterface> newResampleFilter(const Image& image, Size source, int x, int y, int, bool, bool,
                                                        Size target) {
    if (!image.isValid() || !PixelCodec::reads(*image.dataModel()) || x < 0 || y < 0 || source.width <= 0 ||
        source.height <= 0 || source.width > image.width() - x || source.height > image.height() - y ||
        target.width <= 0 || target.height <= 0)
        return nullptr;
    // A large picture is read from a copy at a half, a quarter and so on, so that the work depends on the target only.
    constexpr int kLarge = 1024;
    int halvings = 0;
    // Allows a shortfall of about 1/64. From 1010 to 512, 1010 * 65 / 64 = 1025 still reaches
    // 1024, so the half is used and enlarged slightly from 505.
    const auto shrinks = [](int from, int to, int by) { return int64_t(from) * 65 / 64 >= int64_t(to) << by; };
    if (std::max(image.width(), image.height()) > kLarge)
        while (shrinks(source.width, target.width, halvings + 1) && shrinks(source.height, target.height, halvings + 1))
            ++halvings;
    if (halvings == 0)
        return std::make_unique<Resampler>(image.rowProvider(source, x, y), target);
    // The returned rows share the store of this copy and stay valid after it goes out of scope.
    const Image reduced = image.reduced(halvings);
    x >>= halvings;
    y >>= halvings;
    const auto part = [&](int size, int wanted, int room) {
        // Rounds up, as 1001 halved gives 501. If 500 is wanted, the difference of one pixel is
        // ignored and 500 is taken, which can spare the resampling. The clamp keeps the region
        // inside the reduced picture.
        const int exact = int((int64_t(size) + (int64_t(1) << halvings) - 1) >> halvings);
        return std::clamp(std::abs(exact - wanted) <= 1 ? wanted : exact, 1, room);
    };
    source = {part(source.width, target.width, reduced.width() - x),
              part(source.height, target.height, reduced.height() - y)};
    auto region = reduced.rowProvider(source, x, y);
    // The halved copy already has the wanted size, so its rows go out without another pass.
    if (source.width == target.width && source.height == target.height)
        return region;
    return std::make_unique<Resampler>(std::move(region), target);
}
} // namespace Imvo
