/*
 * Builds the colour tables of the indexed models and ties the models to the library's conversions.
 * All three questions about a conversion get the same answer, from PixelCodec, and the conversion
 * itself wraps the input rows in a provider that yields the wanted model.
 */
#include "imaging/DataModel.h"

#include "imaging/ImvoFilters.h"
#include "imaging/PixelCodec.h"

#include <algorithm>

namespace Imvo {
namespace {
class Conversions : public ColorModelInterface {
public:
    bool convertsTo(const DataModel& model) const override { return PixelCodec::knows(model); }
    bool compatibleWith(const DataModel& model) const override { return PixelCodec::knows(model); }
    bool convertsFrom(const DataModel& model) const override { return PixelCodec::knows(model); }
    std::unique_ptr<RowProviderInterface> conversion(std::unique_ptr<RowProviderInterface> input,
                                                     std::shared_ptr<const DataModel> model) const override {
        return std::make_unique<ImvoFilters::PromoteDataModel>(std::move(input), std::move(model));
    }
};
// Has no state, so one object serves all models, which hand out its address.
const Conversions conversions;
} // namespace

const ColorModelInterface* RgbModel::colorModel() const { return &conversions; }
const ColorModelInterface* IndexedModel::colorModel() const { return &conversions; }

bool IndexedModel::hasAlpha() const {
    return std::any_of(m_colors.begin(), m_colors.end(), [](uint32_t color) { return color >> 24 < 255; });
}

RgbGrayModel::RgbGrayModel(uint8_t firstAlpha) {
    // The factor repeats the level in all three channels: 0x80 becomes 0xFF808080.
    for (uint32_t level = 0; level < 256; ++level)
        m_colors.push_back(0xFF000000 | level * 0x010101);
    m_colors[0] = uint32_t(firstAlpha) << 24;
}

RgbPaletteModel::RgbPaletteModel(std::span<const uint32_t> colors) {
    // Colours past 256 are dropped, as an eight-bit index cannot reach them.
    m_colors.assign(colors.begin(), colors.begin() + std::ptrdiff_t(std::min<size_t>(colors.size(), 256)));
}

// The model must not be null, since its colours are read here.
OpaqueModel::OpaqueModel(std::shared_ptr<const DataModel> model) : m_model(std::move(model)) {
    for (uint32_t color : m_model->colors())
        m_colors.push_back(0xFF000000 | color);
}
} // namespace Imvo
