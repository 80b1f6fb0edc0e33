/*
 * Row filters that sit between a row provider and the buffer of a texture. The consumer pulls one
 * row at a time; a filter fetches it from its input and may then inspect it or rewrite it in
 * place. Size and model of the input are read before ownership passes on, since the pointer is
 * empty afterwards. In DisplayPipe and the palette filter a failed connection leaves the row count
 * at 0, and nextRow then doesn't touch the buffer.
 */
#include "images/GsImagePipes.h"

#include <cstring>

namespace GsImageHelper {
namespace {

/// Where a pixel's alpha stands, for each RGB model by type.
struct AlphaField {
    // A pixel is opaque when the `bytes` bytes at `offset`, masked, equal `opaque`. For the two
    // float kinds that is 1.0, 0x3C00 as a half and 0x3F800000 as a single, and the mask drops the
    // sign bit.
    int type;
    size_t pixelBytes, offset, bytes;
    uint32_t mask, opaque;
};
constexpr AlphaField kAlphaFields[] = {{1, 4, 3, 1, 0xFF, 0xFF},     {5, 2, 1, 1, 0x80, 0x80},
                                       {6, 4, 3, 1, 0xC0, 0xC0},     {7, 8, 6, 2, 0xFFFF, 0xFFFF},
                                       {8, 8, 6, 2, 0x7FFF, 0x3C00}, {9, 16, 12, 4, 0x7FFFFFFF, 0x3F800000}};

// Entries 1, 2 and 12 are never chosen. Grey 47 gives 0, 48 gives 3, 100 gives 6 and 255 gives 15.
constexpr uint8_t paletteIndex(int grey) {
    // The first level of grey that no longer belongs to the entry.
    constexpr struct {
        int end;
        uint8_t index;
    } steps[] = {{48, 0},  {64, 3},   {88, 4},   {96, 5},   {112, 6},  {128, 7}, {144, 8},
                 {160, 9}, {176, 10}, {192, 11}, {208, 13}, {224, 14}, {256, 15}};
    for (const auto& step : steps)
        if (grey < step.end)
            return step.index;
    return 15;
}
constexpr std::array<uint8_t, 256> kPaletteIndices = [] {
    std::array<uint8_t, 256> indices{};
    for (int grey = 0; grey < 256; ++grey)
        indices[size_t(grey)] = paletteIndex(grey);
    return indices;
}();

// Entries 1 to 13 run from near the background to near the foreground; 14 and 15 stay pure
// foreground. The top byte of entries 1 to 15 is the foreground's, as the mixing touches the lower
// three bytes only.
std::array<uint32_t, 16> paletteBetween(uint32_t foreground, uint32_t background, uint32_t entryZero) {
    constexpr float factors[] = {0.8711f, 0.8086f, 0.7461f, 0.6836f, 0.6111f, 0.5586f, 0.5f,
                                 0.4102f, 0.332f,  0.2734f, 0.2148f, 0.1367f, 0.0585f};
    std::array<uint32_t, 16> palette;
    palette.fill(foreground);
    palette[0] = entryZero;
    for (size_t i = 1; i <= std::size(factors); ++i)
        for (int shift : {0, 8, 16}) {
            const int ink = foreground >> shift & 0xFF, paper = background >> shift & 0xFF;
            // For ink 0 and paper 255 the first factor gives int(0.8711 * -254) = -221, so the
            // byte is 221; the last factor gives 14. With equal ink and paper the product stays
            // below 1 and is cut to 0, which keeps the colour.
            const auto byte = uint8_t(ink - int(factors[i - 1] * float(ink - paper + 1)));
            palette[i] = (palette[i] & ~(0xFFu << shift)) | uint32_t(byte) << shift;
        }
    return palette;
}

} // namespace

DisplayPipe::DisplayPipe(std::unique_ptr<Imvo::RowProviderInterface> input) {
    if (!input || !input->dataModel())
        return;
    const auto model = input->dataModel();
    m_isRgb = Imvo::RgbModel::isRgb(model->type());
    const Imvo::Size size = input->size();
    m_width = size.width;
    // Indices say nothing by themselves. The alpha of their colours isn't looked at.
    const bool isIndexed = model->type() == 2 || model->type() == 4;
    if (!connectInput(std::move(input), isIndexed ? std::make_shared<Imvo::RgbModel>(1, 1) : nullptr))
        return;
    m_rowsLeft = size.height;
}

void DisplayPipe::nextRow(Imvo::DataBuffer& row) {
    if (m_rowsLeft <= 0)
        return;
    input()->nextRow(row);
    // Inspection ends with the first transparent pixel. Until then the answer covers just the rows
    // read, so it is final after the last one.
    if (m_isRgb && !m_hasTransparency)
        inspect(row.data);
    --m_rowsLeft;
}

void DisplayPipe::inspect(const uint8_t* row) {
    const auto model = dataModel();
    for (const AlphaField& field : kAlphaFields) {
        // The size test passes over models of the same type with a smaller pixel and no alpha. For
        // type 5 the size can't tell, since both layouts take 16 bits, so the layout is asked.
        if (field.type != model->type() || int(field.pixelBytes) * 8 != model->bitsPerPixel() ||
            (field.type == 5 && model->bitFieldLayout() != 1))
            continue;
        for (int x = 0; x < m_width && !m_hasTransparency; ++x) {
            // Starts at 0 because the copy may fill fewer than four bytes. These must be the low
            // ones for the masks to match, as on a little-endian machine.
            uint32_t alpha = 0;
            std::memcpy(&alpha, row + size_t(x) * field.pixelBytes + field.offset, field.bytes);
            m_hasTransparency = (alpha & field.mask) != field.opaque;
        }
    }
}

EightBitConversionPipe::EightBitConversionPipe(std::unique_ptr<Imvo::RowProviderInterface> input,
                                               std::shared_ptr<const Imvo::DataModel> wanted) {
    if (!input)
        return;
    const Imvo::Size size = input->size();
    // The model is shared with connectInput first and moved afterwards; the other way round
    // connectInput would get null.
    if (connectInput(std::move(input), wanted))
        initialise(size, std::move(wanted));
}
void EightBitConversionPipe::nextRow(Imvo::DataBuffer& row) {
    if (input())
        input()->nextRow(row);
}
int EightBitConversionPipe::rowsLeft() const { return input() ? input()->rowsLeft() : 0; }

ConvertResampledBitonalToPalette::ConvertResampledBitonalToPalette(std::unique_ptr<Imvo::RowProviderInterface> input,
                                                                   uint32_t foreground, uint32_t background,
                                                                   uint32_t entryZero) {
    const Imvo::Size size = input ? input->size() : Imvo::Size();
    m_isConnected = connectInput(std::move(input));
    m_rowsLeft = m_isConnected ? size.height : 0;
    // Runs even without a connection, which is why isValid asks m_isConnected as well.
    initialise(size, std::make_shared<Imvo::RgbPaletteModel>(paletteBetween(foreground, background, entryZero)));
}

void ConvertResampledBitonalToPalette::nextRow(Imvo::DataBuffer& row) {
    if (m_rowsLeft <= 0)
        return;
    input()->nextRow(row);
    // Level and index both take one byte per pixel, so the row can be rewritten in place.
    for (int x = 0; x < size().width; ++x)
        row.data[x] = kPaletteIndices[row.data[x]];
    --m_rowsLeft;
}

void ConvertResampledBitonalToPalette::convertColor(Imvo::Pixel& pixel) const {
    ImageFilter::convertColor(pixel);
    // A single colour goes through the same table as the rows, or it wouldn't match them. The
    // upper bits stay: 0xFF000064 becomes 0xFF000006.
    if (pixel.type == 1 || pixel.type == 7 || pixel.type == 8)
        pixel.value = (pixel.value & ~0xFFu) | kPaletteIndices[pixel.value & 0xFF];
}

} // namespace GsImageHelper
