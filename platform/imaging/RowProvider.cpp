/*
 * Gives filters their common behaviour: a filter passes on its input's size, model and colour
 * conversion until initialise gives it a size and model of its own. Connecting an input puts a
 * converting filter in between when the layouts differ.
 */
#include "imaging/RowProvider.h"

#include "imaging/ImvoFilters.h"
#include "imaging/PixelCodec.h"

namespace Imvo {
// m_model decides for the size as well, so a size given to initialise without a model has no
// effect.
Size ImageFilter::size() const { return m_model ? m_size : m_input ? m_input->size() : Size(); }
std::shared_ptr<const DataModel> ImageFilter::dataModel() const {
    return m_model ? m_model : m_input ? m_input->dataModel() : nullptr;
}
int ImageFilter::bytesPerRow() const {
    const auto model = dataModel();
    return model ? DataModel::bytesPerRow(size().width, model->bitsPerPixel()) : 0;
}
bool ImageFilter::isValid() const { return m_input && m_input->isValid(); }
void ImageFilter::convertColor(Pixel& pixel) const {
    if (m_input)
        m_input->convertColor(pixel);
}

// The old input is gone even when this fails, which leaves the filter invalid.
bool ImageFilter::connectInput(std::unique_ptr<RowProviderInterface> source, std::shared_ptr<const DataModel> wanted) {
    m_input.reset();
    if (!source || !source->dataModel())
        return false;
    if (wanted && !PixelCodec::sameLayout(*source->dataModel(), *wanted)) {
        // The two checks differ on purpose: the source is decoded, which works for deep models
        // too, but the wanted model has to be encoded.
        if (!PixelCodec::reads(*source->dataModel()) || !PixelCodec::knows(*wanted))
            return false;
        source = std::make_unique<ImvoFilters::PromoteDataModel>(std::move(source), std::move(wanted));
    }
    m_input = std::move(source);
    return true;
}

void ImageFilter::initialise(Size size, std::shared_ptr<const DataModel> model) {
    m_size = size;
    m_model = std::move(model);
}
} // namespace Imvo
