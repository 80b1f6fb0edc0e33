#pragma once

#include "imaging/RowProvider.h"

#include <string>

namespace Imvo {
class PixelStore;

/// Pixel access to a region of an image; coordinates start at the region's corner.
class ImageContext {
public:
    ImageContext(uint8_t* pixels, int bytesPerRow, Size size, std::shared_ptr<const DataModel> model)
        : m_pixels(pixels), m_bytesPerRow(bytesPerRow), m_size(size), m_model(std::move(model)) {}
    /// The four stored bytes as one little-endian word.
    uint32_t get32(int x, int y) const;
    void putPixel(int x, int y, const Pixel& pixel);
    void putRow(int y, const void* row);

private:
    uint8_t* pixel(int x, int y) const;

    uint8_t* m_pixels;
    int m_bytesPerRow;
    Size m_size;
    std::shared_ptr<const DataModel> m_model;
};

/// Pixels with their layout, by value; row 0 is the top row. Copies share pixels that the library owns and copy pixels
/// that it only borrows. One thread an image.
class Image {
public:
    enum Access { Read, Write };

    Image();
    Image(const Image& other);
    Image& operator=(const Image& other);
    ~Image();
    /// Laid over the caller's pixels.
    Image(void* buffer, size_t bufferSize, int bytesPerRow, Size size, std::shared_ptr<const DataModel> model);
    /// Owns a copy of the rows.
    explicit Image(std::unique_ptr<RowProviderInterface> rows, int tileSizeCode = 5);
    /// Owned, zeroed pixels. Those of a picture that is still being read need room before they are written, so that a
    /// header can claim any size.
    Image(Size size, std::shared_ptr<const DataModel> model, bool isBeingRead = false);
    /// For the rows from the top down to this one. False when there is none.
    bool makeRoom(int row);
    /// The same pixels with other colours for them; the layout must be the same.
    Image withModel(std::shared_ptr<const DataModel> model) const;

    bool isValid() const { return m_pixels != nullptr; }
    Size size() const { return m_size; }
    int width() const { return m_size.width; }
    int height() const { return m_size.height; }
    int bytesPerRow() const { return m_bytesPerRow; }
    std::shared_ptr<const DataModel> dataModel() const { return m_model; }
    /// Null when there are none.
    uint8_t* pixelData() const { return m_pixels; }
    /// Source file; empty when it was not read from one.
    std::wstring fileSpecifier() const { return m_file; }
    void setFileSpecifier(const std::wstring& file) { m_file = file; }
    /// A region, its size before turning. Orientation 1: mirrored left to right, 2: upside down, 6: a quarter turn
    /// clockwise. Null outside the image.
    std::unique_ptr<RowProviderInterface> rowProvider(Size size, int x, int y, int orientation = 0) const;
    /// Pulls all rows, converting them to this image's model; cut at its edges.
    void paste(std::unique_ptr<RowProviderInterface> rows, int x, int y, bool blend = false);
    void paste(const Image& tile, int x, int y);
    /// Null when the region leaves the image.
    std::unique_ptr<ImageContext> createContext(Access access, int width, int height, int x, int y, int option);
    Pixel pixelPrototype() const { return {}; }
    void fill(const Pixel& pixel);
    /// After pixels were changed through their pointer.
    void complete();
    /// The picture at a half, a quarter and so on: 1 or more halvings. Any thread.
    Image reduced(int halvings) const;

private:
    bool allocate(Size size, std::shared_ptr<const DataModel> model, bool isBeingRead = false);

    std::shared_ptr<PixelStore> m_own;
    uint8_t* m_pixels = nullptr;
    int m_bytesPerRow = 0;
    Size m_size;
    std::shared_ptr<const DataModel> m_model;
    std::wstring m_file;
};
} // namespace Imvo
