#pragma once

#include "imaging/RowProvider.h"

#include <array>

// Row filters between a picture of the imaging library and a texture. Each takes its input over.

namespace GsImageHelper {

/// Rows as they are, and what their alpha says about transparency.
class DisplayPipe final : public Imvo::ImageFilter {
public:
    explicit DisplayPipe(std::unique_ptr<Imvo::RowProviderInterface> input);
    void nextRow(Imvo::DataBuffer& row) override;
    int rowsLeft() const override { return m_rowsLeft; }

    /// Of the rows read so far: a pixel lets something through.
    bool hasTransparency() const { return m_hasTransparency; }

private:
    void inspect(const uint8_t* row);

    int m_rowsLeft = 0, m_width = 0;
    bool m_hasTransparency = false, m_isRgb = false;
};

/// Rows brought to 8-bit colours.
class EightBitConversionPipe final : public Imvo::ImageFilter {
public:
    EightBitConversionPipe(std::unique_ptr<Imvo::RowProviderInterface> input,
                           std::shared_ptr<const Imvo::DataModel> wanted);
    void nextRow(Imvo::DataBuffer& row) override;
    int rowsLeft() const override;
};

/// A bitonal picture that resampling has turned into levels of grey, in a palette from its background to its ink.
class ConvertResampledBitonalToPalette final : public Imvo::ImageFilter {
public:
    ConvertResampledBitonalToPalette(std::unique_ptr<Imvo::RowProviderInterface> input, uint32_t foreground,
                                     uint32_t background, uint32_t entryZero);
    void nextRow(Imvo::DataBuffer& row) override;
    int rowsLeft() const override { return m_rowsLeft; }
    bool isValid() const override { return m_isConnected && ImageFilter::isValid(); }
    void convertColor(Imvo::Pixel& pixel) const override;

private:
    bool m_isConnected;
    int m_rowsLeft = 0;
};

} // namespace GsImageHelper
