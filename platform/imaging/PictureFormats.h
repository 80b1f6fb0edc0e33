// One reader and writer for each kind of picture file.
#pragma once

#include "imaging/PictureFile.h"

#include <cstdio>

namespace PictureFile {
int64_t sizeOf(std::FILE* file);

/// Each fills an image that wasn't valid. False for damaged files.
bool readPng(std::FILE* file, Imvo::Image& image);
bool readJpeg(std::FILE* file, Imvo::Image& image);
bool readBitmap(std::FILE* file, Imvo::Image& image);
bool readTiff(std::FILE* file, Imvo::Image& image);

/// The rows of a picture that is written, in colours or as they are.
class RowSource {
public:
    enum class Layout { Blue3, Blue4, Own };
    RowSource(const Imvo::Image& image, Layout layout, bool upsideDown);
    bool isValid() const { return m_rows && m_rows->isValid(); }
    Imvo::Size size() const { return m_rows->size(); }
    std::shared_ptr<const Imvo::DataModel> model() const { return m_rows->dataModel(); }
    size_t rowBytes() const { return m_row.size(); }
    /// Good until the next call.
    uint8_t* next();

private:
    std::unique_ptr<Imvo::RowProviderInterface> m_rows;
    std::vector<uint8_t> m_row;
};
bool writePng(std::FILE* file, RowSource& rows);
bool writeJpeg(std::FILE* file, RowSource& rows);
/// Wants the rows from the bottom up.
bool writeBitmap(std::FILE* file, RowSource& rows);
bool writeTiff(std::FILE* file, RowSource& rows);

inline std::shared_ptr<const Imvo::DataModel> blackOnWhite() {
    return std::make_shared<Imvo::BitonalModel>(0xFFFFFFFF, 0xFF000000);
}
} // namespace PictureFile
