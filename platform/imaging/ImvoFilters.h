#pragma once

#include "imaging/Image.h"

/// Providers that convert what they take over.
namespace ImvoFilters {
/// Rows converted to the model.
class PromoteDataModel : public Imvo::ImageFilter {
public:
    PromoteDataModel(std::unique_ptr<Imvo::RowProviderInterface> input, std::shared_ptr<const Imvo::DataModel> model);
    void nextRow(Imvo::DataBuffer& row) override;
    int rowsLeft() const override;

private:
    std::vector<uint8_t> m_row;
    std::vector<uint32_t> m_colors;
};

/// Rows of palette indices: the nearest colours.
class DiffuseRgbToPalette : public Imvo::ImageFilter {
public:
    DiffuseRgbToPalette(std::unique_ptr<Imvo::RowProviderInterface> input, const uint32_t* colors, int count,
                        void* nearestColor = nullptr);
    void nextRow(Imvo::DataBuffer& row) override;
    int rowsLeft() const override;
};
} // namespace ImvoFilters

namespace Imvo {
/// Scales the source region at x, y to the target size: bilinear, averaging when it shrinks. Bitonal comes out grey.
/// Null outside the image.
std::unique_ptr<RowProviderInterface> newResampleFilter(const Image& image, Size source, int x, int y, int filter,
                                                        bool flag1, bool flag2, Size target);
} // namespace Imvo
