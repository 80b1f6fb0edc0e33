#pragma once

#include "older/KV_Handle.h"

#include <string>
#include <vector>

/// Pixel rows, row 0 on top. Format 2: 32-bit words; 5: 8-bit pixels.
class KV_Image_Data : public KV_Shared_Data {
public:
    KV_Image_Data() = default;
    KV_Image_Data(int width, int height, int format, std::vector<uint8_t> pixels);
    /// Borrows the pixels; copies of the record own theirs.
    KV_Image_Data(int width, int height, int format, uint8_t* pixels);
    KV_Image_Data(const KV_Image_Data& other);
    KV_Shared_Data* copy() const override { return new KV_Image_Data(*this); }

    int width() const { return m_width; }
    int height() const { return m_height; }
    int format() const { return m_format; }
    /// Bytes from row to row.
    int pitch() const { return m_width * (m_format == 5 ? 1 : 4); }
    uint8_t* row(int y) { return m_pixels ? m_pixels + size_t(y) * size_t(pitch()) : nullptr; }
    const uint8_t* row(int y) const { return const_cast<KV_Image_Data*>(this)->row(y); }
    /// Row 0; null without pixel memory.
    uint8_t* pixels() { return m_pixels; }
    const uint8_t* pixels() const { return m_pixels; }
    /// An image with a name makes effects ask for texture coordinates.
    void set_image_filename(const std::wstring& name) { m_filename = name; }
    const std::wstring& image_filename() const { return m_filename; }
    /// 3 when there are no pixels.
    int information_kind() const { return m_pixels ? 0 : 3; }
    bool blend = false; ///< texture blend mode instead of texture alpha

private:
    int m_width = 0, m_height = 0, m_format = 2;
    std::vector<uint8_t> m_own;
    uint8_t* m_pixels = nullptr;
    std::wstring m_filename;
};

/// An image by value, also the raster of owner-drawn content.
class KV_Shared_Image : public KV_Handle<KV_Image_Data> {
public:
    KV_Shared_Image() = default;
    explicit KV_Shared_Image(KV_Image_Data* data) : KV_Handle(data) {}
    /// Without a source the pixels are zero. Empty when there is no memory.
    KV_Shared_Image(int width, int height, int format, int frames = 1, const void* pixels = nullptr,
                    bool copyPixels = true, bool flag = false);
};
