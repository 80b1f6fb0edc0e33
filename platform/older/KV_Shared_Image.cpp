/*
 * Creates pixel images that either own their memory or borrow the caller's. In both cases
 * `m_pixels` is what readers use; `m_own` is filled only when the image owns its pixels. Copying a
 * record turns borrowed pixels into owned ones.
 */
#include "older/KV_Shared_Image.h"

#include "older/KW_Memory.h"

#include <cstring>

// `m_own` is declared before `m_pixels` and so is initialised first; the pointer is taken from the
// vector after the move.
KV_Image_Data::KV_Image_Data(int width, int height, int format, std::vector<uint8_t> pixels)
    : m_width(width), m_height(height), m_format(format), m_own(std::move(pixels)),
      m_pixels(m_own.empty() ? nullptr : m_own.data()) {}
KV_Image_Data::KV_Image_Data(int width, int height, int format, uint8_t* pixels)
    : m_width(width), m_height(height), m_format(format), m_pixels(pixels) {}
KV_Image_Data::KV_Image_Data(const KV_Image_Data& other)
    : KV_Shared_Data(other), blend(other.blend), m_width(other.m_width), m_height(other.m_height),
      m_format(other.m_format), m_filename(other.m_filename) {
    // The pointer must not be copied from the other record, or it would refer to that record's
    // memory. `pitch()` works here because width and format are already set.
    if (other.m_pixels)
        m_own.assign(other.m_pixels, other.m_pixels + size_t(pitch()) * size_t(m_height));
    m_pixels = m_own.empty() ? nullptr : m_own.data();
}

KV_Shared_Image::KV_Shared_Image(int width, int height, int format, int, const void* pixels, bool copyPixels, bool) {
    if (width <= 0 || height <= 0)
        return;
    // Without a copy the caller must keep the pixels alive as long as the image, and writes to the
    // image reach them.
    if (pixels && !copyPixels) {
        reset(new KV_Image_Data(width, height, format, static_cast<uint8_t*>(const_cast<void*>(pixels))));
        return;
    }
    // One byte a pixel for format 5, otherwise four: 10 by 4 pixels take 40 or 160 bytes.
    const size_t size = size_t(width) * size_t(height) * (format == 5 ? 1 : 4);
    // The library's heap decides whether there is room.
    void* room = KW_AllocateMemory(size);
    if (!room)
        return;
    // The block was only a probe; it is given back before the vector allocates its own memory.
    KW_ReleaseMemory(room);
    std::vector<uint8_t> own(size);
    if (pixels)
        std::memcpy(own.data(), pixels, size);
    reset(new KV_Image_Data(width, height, format, std::move(own)));
}
