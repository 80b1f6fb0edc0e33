#pragma once

#include "imaging/Image.h"
#include "render/device/IImage.h"

#include <array>

namespace GsImageHelper {

/// A picture of the imaging library as the render library reads it: regions, resampled and in the format of a texture.
/// Holds a copy that shares the pixels. Made on the main thread, read on the draw thread.
class GsImvoImage final : public VYR::Devices::IImage, public VYR::Objects::NetObjectCountImpl<GsImvoImage> {
    VYR_INTERFACE(GsImvoImage, IImage, L"GsImvoImage")
    using Rgb = std::array<uint8_t, 3>;

    /// Bitonal pictures are drawn in two colours, ink and paper.
    explicit GsImvoImage(const Imvo::Image& image, Rgb foreground = {}, Rgb background = {});
    int CurObjectCount() const override { return mNetObjectCount; }

    int Width() override { return m_size.width; }
    int Height() override { return m_size.height; }
    /// 0 when the layout has none.
    VYR::Devices::EFormat Format() override { return m_format; }
    const VYR::Objects::KString* FileName() override { return m_fileName.empty() ? nullptr : &m_fileName; }
    /// The region must fit both images, and their formats be the same.
    bool Paste(IImage* source, int sx, int sy, int width, int height, int tx, int ty) override;
    /// Null when the imaging library can't read the region; without data when it can't be brought into the format.
    std::unique_ptr<VYR::Objects::IMemoryWrapper<void>> GetData(VYR::Devices::ImageDescription& out,
                                                                const int offset[2], const int sourceSize[2],
                                                                const int targetSize[2],
                                                                VYR::Devices::EFormat format) override;

    /// Names this content among all pictures of the process; never used again.
    const std::wstring& contentName() const { return m_contentName; }
    bool isBitonal() const { return m_image.isValid() && m_image.dataModel()->type() == 4; }
    const Imvo::Image& image() const { return m_image; }
    bool isModified() const { return m_isModified; }

private:
    struct Pixels;
    Pixels eightBitPixels(std::unique_ptr<Imvo::RowProviderInterface> rows, VYR::Devices::EFormat format) const;

    Imvo::Image m_image;
    VYR::Devices::EFormat m_format{};
    std::wstring m_fileName, m_contentName;
    Rgb m_foreground, m_background;
    Imvo::Size m_size;
    bool m_isModified = false;
};

} // namespace GsImageHelper
