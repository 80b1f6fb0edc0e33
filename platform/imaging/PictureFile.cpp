/*
 * Reads and writes picture files by handing an open file to the reader or writer of one format.
 * Reading goes by the first bytes of the file, writing by the format asked for. A written image is
 * pulled through a RowSource, which converts its rows where the format needs colours and passes
 * them on one at a time.
 */
#include "imaging/PictureFile.h"

#include "imaging/ImvoFilters.h"
#include "imaging/PictureFormats.h"
#include "imaging/PixelCodec.h"

#include <algorithm>
#include <cstring>

#include <sys/stat.h>

namespace PictureFile {
namespace {
using File = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;
File open(const std::filesystem::path& path, const char* mode) {
    return File(std::fopen(path.string().c_str(), mode), &std::fclose);
}

struct Kind {
    std::string_view mark;
    bool (*read)(std::FILE*, Imvo::Image&);
};
// The TIFF marks have their length spelled out because a view of the plain text would end at the
// zero byte: MM\0* would shrink to MM.
constexpr Kind kinds[] = {{"\x89PNG", readPng},
                          {"\xFF\xD8", readJpeg},
                          {"BM", readBitmap},
                          {std::string_view("II*\0", 4), readTiff},
                          {std::string_view("MM\0*", 4), readTiff},
                          {std::string_view("II+\0", 4), readTiff},
                          {std::string_view("MM\0+", 4), readTiff}};
} // namespace

int64_t sizeOf(std::FILE* file) {
    struct stat status {};
    return fstat(fileno(file), &status) == 0 ? status.st_size : 0;
}

RowSource::RowSource(const Imvo::Image& image, Layout layout, bool upsideDown) {
    // m_rows stays null here, so that isValid answers false; size, model and next must not be
    // called then.
    if (!image.isValid() || !Imvo::PixelCodec::knows(*image.dataModel()))
        return;
    m_rows = image.rowProvider(image.size(), 0, 0, upsideDown ? 2 : 0);
    if (layout != Layout::Own)
        m_rows = std::make_unique<ImvoFilters::PromoteDataModel>(
            std::move(m_rows), std::make_shared<Imvo::RgbModel>(layout == Layout::Blue4 ? 1 : 2, 2));
    m_row.resize(size_t(m_rows->bytesPerRow()));
}

uint8_t* RowSource::next() {
    Imvo::DataBuffer buffer{m_row.data(), m_row.size()};
    m_rows->nextRow(buffer);
    return m_row.data();
}

Imvo::Image read(const std::filesystem::path& path) {
    std::error_code none;
    const File file = std::filesystem::is_regular_file(path, none) ? open(path, "rb") : File(nullptr, &std::fclose);
    char start[4] = {};
    if (!file || std::fread(start, 1, 4, file.get()) != 4)
        return {};
    std::rewind(file.get());
    for (const Kind& kind : kinds)
        if (std::string_view(start, kind.mark.size()) == kind.mark) {
            Imvo::Image image;
            return kind.read(file.get(), image) ? image : Imvo::Image();
        }
    return {};
}

bool write(const std::filesystem::path& path, Format format, const Imvo::Image& image, bool alpha) {
    using Layout = RowSource::Layout;
    const Layout colors = format == Format::png && alpha ? Layout::Blue4 : Layout::Blue3;
    RowSource rows(image, format == Format::tiff ? Layout::Own : colors, format == Format::bitmap);
    // Opening for writing empties an existing file, so it waits until the rows are known to be
    // valid.
    File file = rows.isValid() ? open(path, format == Format::tiff ? "w+b" : "wb") : File(nullptr, &std::fclose);
    if (!file)
        return false;
    // Indexed by the number of the Format, so the order here must follow the enumeration.
    constexpr bool (*writers[])(std::FILE*, RowSource&) = {writeJpeg, writeBitmap, writePng, writeTiff};
    const bool written = writers[int(format)](file.get(), rows);
    // Closing writes out what is still buffered and can fail on a full disk. It stands first in
    // the condition so that the file is closed even when writing failed.
    return std::fclose(file.release()) == 0 && written;
}
} // namespace PictureFile
