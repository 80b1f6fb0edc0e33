#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <stdexcept>
#include <vector>

namespace Imvo {
class RowProviderInterface;
class DataModel;

/// Thrown by copying, measuring and filling only.
class IMVOException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

struct Size {
    int width = 0, height = 0;
};

/// The pixel prototype of an image, or one pixel on its way. Type 0: a 32-bit colour word; 1, 7, 8: the first byte is a
/// grey level or palette index; 9: the zero pixel.
struct Pixel {
    int type = 0;
    uint32_t value = 0;
};

/// Which conversions the library does itself, asked in this order.
class ColorModelInterface {
public:
    virtual ~ColorModelInterface() = default;
    virtual bool convertsTo(const DataModel& model) const = 0;
    virtual bool compatibleWith(const DataModel& model) const = 0;
    virtual bool convertsFrom(const DataModel& model) const = 0;
    virtual std::unique_ptr<RowProviderInterface> conversion(std::unique_ptr<RowProviderInterface> input,
                                                             std::shared_ptr<const DataModel> model) const = 0;
};

/// How a pixel is laid out. Immutable, shared by images and providers. A colour is alpha<<24 | red<<16 | green<<8 |
/// blue.
class DataModel {
public:
    virtual ~DataModel() = default;
    /// 1 8-bit RGB, 2 palette, 3 grey, 4 bitonal, 5 5-bit RGB, 6 10-bit RGB, 7 16-bit integer RGB, 8 half RGB, 9 float
    /// RGB, 10 16-bit integer grey, 11 half grey, 12 float grey.
    virtual int type() const = 0;
    virtual int bitsPerPixel() const = 0;
    /// Rows have no padding.
    static int bytesPerRow(int width, int bitsPerPixel) { return int((int64_t(width) * bitsPerPixel + 7) / 8); }
    virtual bool hasAlpha() const = 0;
    /// 1 red first, 2 blue first.
    virtual int channelOrder() const { return 0; }
    /// 9 and 10 say the same.
    virtual int channelLayout() const { return 0; }
    /// 1: 1-5-5-5, 2: 5-6-5.
    virtual int bitFieldLayout() const { return 0; }
    /// Palette entries, or the grey levels.
    virtual std::span<const uint32_t> colors() const { return {}; }
    /// Null where the library converts nothing.
    virtual const ColorModelInterface* colorModel() const { return nullptr; }
};

/// 8-bit RGB. Channel code 1: four channels, 2: three.
class RgbModel : public DataModel {
public:
    RgbModel(int channelCode, int order) : m_channels(channelCode == 1 ? 4 : 3), m_order(order) {}
    static bool isRgb(int type) { return type == 1 || (type >= 5 && type <= 9); }
    int type() const override { return 1; }
    int bitsPerPixel() const override { return m_channels * 8; }
    bool hasAlpha() const override { return m_channels == 4; }
    int channelOrder() const override { return m_order; }
    int channelLayout() const override { return m_order + 8; }
    const ColorModelInterface* colorModel() const override;

private:
    int m_channels, m_order;
};

/// The RGB models that the library only describes.
class RgbStoredModel : public DataModel {
public:
    int type() const override { return m_type; }
    int bitsPerPixel() const override { return m_bits; }
    bool hasAlpha() const override { return m_alpha; }
    int channelOrder() const override { return m_order; }
    int channelLayout() const override { return m_order ? m_order + 8 : 0; }
    int bitFieldLayout() const override { return m_fields; }

protected:
    RgbStoredModel(int type, int bits, bool alpha, int order, int fields = 0)
        : m_type(type), m_bits(bits), m_alpha(alpha), m_order(order), m_fields(fields) {}

private:
    int m_type, m_bits;
    bool m_alpha;
    int m_order, m_fields;
};
class RgbModel5b : public RgbStoredModel {
public:
    RgbModel5b(int channelCode, int order, int bitFieldLayout)
        : RgbStoredModel(5, 16, channelCode == 1, order, bitFieldLayout) {}
};
class RgbModel10 : public RgbStoredModel {
public:
    RgbModel10() : RgbStoredModel(6, 32, false, 1) {}
};
class RgbModel16i : public RgbStoredModel {
public:
    RgbModel16i(int channelCode, int order) : RgbStoredModel(7, channelCode == 1 ? 64 : 48, channelCode == 1, order) {}
};
class RgbModel16f : public RgbStoredModel {
public:
    RgbModel16f(int channelCode, int order) : RgbStoredModel(8, channelCode == 1 ? 64 : 48, channelCode == 1, order) {}
};
class RgbModel32f : public RgbStoredModel {
public:
    RgbModel32f(int channelCode, int order) : RgbStoredModel(9, channelCode == 1 ? 128 : 96, channelCode == 1, order) {}
};
class RgbGrayModel16i : public RgbStoredModel {
public:
    RgbGrayModel16i() : RgbStoredModel(10, 16, false, 0) {}
};
class RgbGrayModel16f : public RgbStoredModel {
public:
    RgbGrayModel16f() : RgbStoredModel(11, 16, false, 0) {}
};
class RgbGrayModel32f : public RgbStoredModel {
public:
    RgbGrayModel32f() : RgbStoredModel(12, 32, false, 0) {}
};

/// The models whose pixels index a table of colours.
class IndexedModel : public DataModel {
public:
    std::span<const uint32_t> colors() const override { return m_colors; }
    bool hasAlpha() const override;
    const ColorModelInterface* colorModel() const override;

protected:
    std::vector<uint32_t> m_colors;
};
/// 256 grey levels, opaque but for the first, which stands for the background of a bitonal picture.
class RgbGrayModel : public IndexedModel {
public:
    explicit RgbGrayModel(uint8_t firstAlpha = 255);
    int type() const override { return 3; }
    int bitsPerPixel() const override { return 8; }
};
/// Ones are ink, zeros the background.
class BitonalModel : public IndexedModel {
public:
    BitonalModel(uint32_t zero, uint32_t one) { m_colors = {zero, one}; }
    int type() const override { return 4; }
    int bitsPerPixel() const override { return 1; }
    bool hasAlpha() const override { return true; }
};
/// At most 256 colours.
class RgbPaletteModel : public IndexedModel {
public:
    explicit RgbPaletteModel(std::span<const uint32_t> colors);
    int type() const override { return 2; }
    int bitsPerPixel() const override { return 8; }
};
/// The pixels of another model, all of them opaque.
class OpaqueModel : public DataModel {
public:
    explicit OpaqueModel(std::shared_ptr<const DataModel> model);
    int type() const override { return m_model->type(); }
    int bitsPerPixel() const override { return m_model->bitsPerPixel(); }
    bool hasAlpha() const override { return false; }
    int channelOrder() const override { return m_model->channelOrder(); }
    int channelLayout() const override { return m_model->channelLayout(); }
    int bitFieldLayout() const override { return m_model->bitFieldLayout(); }
    std::span<const uint32_t> colors() const override { return m_colors; }
    const ColorModelInterface* colorModel() const override { return m_model->colorModel(); }

private:
    std::shared_ptr<const DataModel> m_model;
    std::vector<uint32_t> m_colors;
};
} // namespace Imvo
