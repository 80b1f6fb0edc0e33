/*
 * Keeps pictures as rows of pixels and passes them on as row providers, direct-access contexts and
 * halved copies. The pixels lie either in a PixelStore, which copies of an image share, or in a
 * caller's buffer, which the image only points at. Rows come in through paste(), which pulls them
 * from a provider and converts them if the layouts differ, and go out through rowProvider(). The
 * store also keeps the pictures made by reduced(), so paste(), fill() and createContext() for
 * writing call complete() to drop them before pixels change.
 */
#include "imaging/Image.h"

#include "imaging/ImvoFilters.h"
#include "imaging/PixelCodec.h"
#include "imaging/PixelStore.h"
#include "imaging/halvePicture.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <tbb/task_arena.h>

namespace Imvo {
namespace {
constexpr int mirrored = 1, upsideDown = 2, quarterTurn = 6;

// Reads a rectangle of pixels row by row, turned on the way. It shares the store, so it may
// outlive the image; borrowed pixels have no store, and the caller's buffer must then outlast the
// region.
class Region : public RowProviderInterface {
public:
    Region(const uint8_t* pixels, int pitch, std::shared_ptr<const DataModel> model, Size region, int x, int y,
           int orientation, std::shared_ptr<const PixelStore> owner)
        : m_pixels(pixels), m_pitch(pitch), m_model(std::move(model)), m_region(region), m_x(x), m_y(y),
          m_orientation(orientation), m_owner(std::move(owner)) {}
    ~Region() override {
        if (m_owner)
            m_owner->relax();
    }

    void nextRow(DataBuffer& row) override {
        // Nothing is written and no row is used up when the buffer is too small, so a loop on
        // rowsLeft() with such a buffer would not end.
        if (rowsLeft() <= 0 || row.capacity < size_t(bytesPerRow()))
            return;
        const int bits = m_model->bitsPerPixel(), out = m_next++;
        if (m_orientation == mirrored) {
            for (int i = 0; i < m_region.width; ++i)
                PixelCodec::copy(line(out), m_x + m_region.width - 1 - i, row.data, i, 1, bits);
        } else if (m_orientation == quarterTurn) {
            // Row n of the output is column n of the source read from the bottom up. A region 3
            // wide and 2 high gives 3 rows of 2 pixels, and the first row holds the lower left
            // pixel, then the upper left one.
            for (int i = 0; i < m_region.height; ++i)
                PixelCodec::copy(line(m_region.height - 1 - i), m_x + out, row.data, i, 1, bits);
        } else {
            const int y = m_orientation == upsideDown ? m_region.height - 1 - out : out;
            PixelCodec::copy(line(y), m_x, row.data, 0, m_region.width, bits);
        }
    }
    int rowsLeft() const override { return size().height - m_next; }
    Size size() const override {
        return m_orientation == quarterTurn ? Size{m_region.height, m_region.width} : m_region;
    }
    std::shared_ptr<const DataModel> dataModel() const override { return m_model; }
    bool hasSpanInfo() const override { return false; }
    bool getNextSpan(int&, int&) override { return false; }
    void restartSpans() override {}
    int numSpans() const override { return 0; }
    int bytesPerRow() const override { return DataModel::bytesPerRow(size().width, m_model->bitsPerPixel()); }
    bool isValid() const override { return true; }
    void convertColor(Pixel&) const override {}

private:
    // Widened before multiplying, because the offset into a large picture can exceed 32 bits.
    const uint8_t* line(int y) const { return m_pixels + int64_t(m_y + y) * m_pitch; }

    const uint8_t* m_pixels;
    int m_pitch;
    std::shared_ptr<const DataModel> m_model;
    Size m_region;
    // m_next counts the rows handed out, in the order after turning.
    int m_x, m_y, m_orientation, m_next = 0;
    std::shared_ptr<const PixelStore> m_owner;
};
} // namespace

uint8_t* ImageContext::pixel(int x, int y) const {
    // Pixels of less than 8 bits share a byte and have no address of their own, so they get null
    // like those outside the region.
    const bool within = x >= 0 && x < m_size.width && y >= 0 && y < m_size.height && m_model->bitsPerPixel() >= 8;
    return within ? m_pixels + int64_t(y) * m_bytesPerRow + int64_t(x) * (m_model->bitsPerPixel() / 8) : nullptr;
}
uint32_t ImageContext::get32(int x, int y) const {
    uint32_t word = 0;
    // Copies at most four bytes. With 24-bit pixels the top byte of the word stays 0, and outside
    // the region the whole word does.
    if (const uint8_t* stored = pixel(x, y))
        std::memcpy(&word, stored, size_t(std::min(m_model->bitsPerPixel() / 8, 4)));
    return word;
}
void ImageContext::putPixel(int x, int y, const Pixel& value) {
    // A value of type 9 is stored as zero, whatever it carries.
    const uint32_t word = value.type == 9 ? 0 : value.value;
    if (uint8_t* stored = pixel(x, y))
        std::memcpy(stored, &word, size_t(std::min(m_model->bitsPerPixel() / 8, 4)));
}
// The source must hold a full row of the region's width; rows above or below the region are
// ignored.
void ImageContext::putRow(int y, const void* row) {
    if (y >= 0 && y < m_size.height)
        std::memcpy(m_pixels + int64_t(y) * m_bytesPerRow, row,
                    size_t(DataModel::bytesPerRow(m_size.width, m_model->bitsPerPixel())));
}

Image::Image() = default;
Image::~Image() = default;

// Returns false and leaves the image as it was for an empty size or a missing model, but throws
// when the size is too large or memory runs out.
bool Image::allocate(Size size, std::shared_ptr<const DataModel> model, bool isBeingRead) {
    if (size.width <= 0 || size.height <= 0 || !model)
        return false;
    // Rounded up to whole bytes: 10 pixels of 1 bit take (10 + 7) / 8 = 2 bytes. The sum is done
    // in 64 bits so that the check against the int range below means something.
    const int64_t row = (int64_t(size.width) * model->bitsPerPixel() + 7) / 8;
    if (row > INT32_MAX)
        throw IMVOException("image too wide");
    // A small file can name a size that would keep the host busy for minutes.
    constexpr int64_t kMostRead = int64_t(1) << 32; // pixels
    // 65536 by 65536 is exactly the limit and still passes; one more row does not.
    if (isBeingRead && int64_t(size.width) * size.height > kMostRead)
        throw IMVOException("image too large");
    m_own = PixelStore::make(size_t(row) * size_t(size.height));
    // A picture that is being read gets no room here, so its reader must call makeRoom() for a row
    // before writing to it.
    if (!m_own || (!isBeingRead && !m_own->makeRoom(m_own->size())))
        throw IMVOException("no memory for the image");
    m_pixels = m_own->data();
    m_bytesPerRow = int(row);
    m_size = size;
    m_model = std::move(model);
    return true;
}

Image::Image(const Image& other) { *this = other; }

Image& Image::operator=(const Image& other) {
    if (this == &other)
        return *this;
    // Sharing means that a change made through one copy shows in the others. An empty image takes
    // this way too.
    if (other.m_own || !other.m_pixels) {
        m_own = other.m_own;
        m_pixels = other.m_pixels;
        m_bytesPerRow = other.m_bytesPerRow;
        m_size = other.m_size;
        m_model = other.m_model;
    } else if (allocate(other.m_size, other.m_model)) {
        // Row by row, because the new rows are packed while the borrowed ones may have padding
        // between them.
        for (int y = 0; y < m_size.height; ++y)
            std::memcpy(m_pixels + int64_t(y) * m_bytesPerRow, other.m_pixels + int64_t(y) * other.m_bytesPerRow,
                        size_t(m_bytesPerRow));
    }
    m_file = other.m_file;
    return *this;
}

Image::Image(void* buffer, size_t bufferSize, int bytesPerRow, Size size, std::shared_ptr<const DataModel> model) {
    // A failed check leaves the image invalid. The last row needs only its pixels, not the full
    // pitch: two rows of three 32-bit pixels at a pitch of 16 fit in 16 + 12 = 28 bytes. The pitch
    // is compared first, so a negative one is refused before the cast to size_t.
    if (!buffer || !model || size.width <= 0 || size.height <= 0 ||
        int64_t(bytesPerRow) * 8 < int64_t(size.width) * model->bitsPerPixel() ||
        bufferSize < size_t(bytesPerRow) * size_t(size.height - 1) +
                         size_t(DataModel::bytesPerRow(size.width, model->bitsPerPixel())))
        return;
    m_pixels = static_cast<uint8_t*>(buffer);
    m_bytesPerRow = bytesPerRow;
    m_size = size;
    m_model = std::move(model);
}

Image::Image(std::unique_ptr<RowProviderInterface> rows, int) {
    if (rows && allocate(rows->size(), rows->dataModel()))
        paste(std::move(rows), 0, 0);
}

Image::Image(Size size, std::shared_ptr<const DataModel> model, bool isBeingRead) {
    // The result is dropped: a bad size or model shows only as isValid() being false.
    allocate(size, std::move(model), isBeingRead);
}

bool Image::makeRoom(int row) {
    // Row 9 needs the bytes of 10 rows. Borrowed pixels already have their memory, so the answer
    // for them is true.
    return !m_own || m_own->makeRoom(size_t(m_bytesPerRow) * (size_t(std::max(row, 0)) + 1));
}

Image Image::withModel(std::shared_ptr<const DataModel> model) const {
    Image image = *this;
    // Only the bit depth is compared; if it differs, the copy keeps its old model.
    if (m_model && model && model->bitsPerPixel() == m_model->bitsPerPixel())
        image.m_model = std::move(model);
    return image;
}

void Image::complete() {
    if (!m_own)
        return;
    // reduced() may be filling these lists on another thread. Pictures it has already returned are
    // copies and stay usable.
    const std::lock_guard lock(m_own->reducedMutex);
    for (std::vector<Image>& made : m_own->reduced)
        made.clear();
}

Image Image::reduced(int halvings) const {
    if (!isValid() || halvings < 1)
        return *this;
    // The reductions are kept in the temporary copy's store, so a borrowed image makes them anew
    // at each call.
    if (!m_own)
        return Image(*this).reduced(halvings); // the copy owns its pixels
    const std::lock_guard lock(m_own->reducedMutex);
    // Two lists, because withModel() can lay models with and without alpha over the same store.
    std::vector<Image>& made = m_own->reduced[m_model->hasAlpha()];
    // While a thread waits for TBB tasks it may pick up unrelated ones. One that called reduced()
    // on this store would block on the mutex this thread already holds; isolation keeps such tasks
    // out.
    tbb::this_task_arena::isolate([&] { // work that waits for the lock would never end
        // Each level is made from the one before, and made[0] is the half. With one level present,
        // a call for 3 makes two more. Whether to halve as type 4 is asked of this image, not of
        // the level being halved.
        while (int(made.size()) < halvings)
            made.push_back(halvePicture(made.empty() ? *this : made.back(), m_model->type() == 4));
    });
    m_own->relax();
    // The copy is made while the lock is still held, so complete() cannot empty the list under it.
    return made[size_t(halvings - 1)];
}

std::unique_ptr<RowProviderInterface> Image::rowProvider(Size size, int x, int y, int orientation) const {
    // The position is subtracted from the image's size rather than added to the region's, which
    // could overflow.
    if (!m_pixels || x < 0 || y < 0 || size.width <= 0 || size.height <= 0 || size.width > m_size.width - x ||
        size.height > m_size.height - y)
        return nullptr;
    return std::make_unique<Region>(m_pixels, m_bytesPerRow, m_model, size, x, y, orientation, m_own);
}

void Image::paste(std::unique_ptr<RowProviderInterface> rows, int x, int y, bool) {
    if (!m_pixels || !rows || !rows->dataModel())
        return;
    // The wrapper converts each row as it is pulled, so no second whole picture is needed.
    if (!PixelCodec::sameLayout(*rows->dataModel(), *m_model))
        rows = std::make_unique<ImvoFilters::PromoteDataModel>(std::move(rows), m_model);
    if (!rows->isValid())
        return;
    complete();
    std::vector<uint8_t> row(size_t(rows->bytesPerRow()));
    // With x = -3, rows 10 wide and an image 5 wide, first is 3 and count is min(10, 8) - 3 = 5:
    // columns 3 to 7 land on 0 to 4.
    const int64_t first = std::max(0, -x);
    const int64_t count = std::min<int64_t>(rows->size().width, int64_t(m_size.width) - x) - first;
    // Rows above the top edge are still pulled and then dropped, because a provider can only go
    // forward. Pulling stops at the bottom edge.
    for (int64_t line = y; rows->rowsLeft() > 0 && line < m_size.height; ++line) {
        DataBuffer buffer{row.data(), row.size()};
        rows->nextRow(buffer);
        if (line >= 0 && count > 0)
            PixelCodec::copy(row.data(), int(first), m_pixels + line * m_bytesPerRow, int(x + first), int(count),
                             m_model->bitsPerPixel());
    }
}

void Image::paste(const Image& tile, int x, int y) { paste(tile.rowProvider(tile.size(), 0, 0), x, y); }

// The context holds a bare pointer and does not keep the pixels alive, so the image must outlast
// it.
std::unique_ptr<ImageContext> Image::createContext(Access access, int width, int height, int x, int y, int) {
    if (!m_pixels || x < 0 || y < 0 || width <= 0 || height <= 0 || width > m_size.width - x ||
        height > m_size.height - y || m_model->bitsPerPixel() < 8)
        return nullptr;
    // This happens once, before the writing. If reduced() runs between writes, complete() is
    // needed again after the last one.
    if (access == Write)
        complete();
    return std::make_unique<ImageContext>(m_pixels + int64_t(y) * m_bytesPerRow +
                                              int64_t(x) * (m_model->bitsPerPixel() / 8),
                                          m_bytesPerRow, Size{width, height}, m_model);
}

void Image::fill(const Pixel& pixel) {
    if (!m_pixels)
        return;
    if (!PixelCodec::knows(*m_model))
        throw IMVOException("no colour in this layout");
    complete();
    // One row of equal colours serves for every row of the image.
    const std::vector<uint32_t> colors(size_t(m_size.width), pixel.type == 9 ? 0 : pixel.value);
    for (int y = 0; y < m_size.height; ++y)
        PixelCodec::encode(*m_model, colors.data(), m_size.width, m_pixels + int64_t(y) * m_bytesPerRow);
}
} // namespace Imvo
