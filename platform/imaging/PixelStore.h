#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

namespace Imvo {
class Image;

/// The pixels that images own together. Those of large pictures lie in a nameless temporary file: only the parts that
/// are being read take up memory, and rows that nobody has written take up nothing.
class PixelStore {
public:
    /// Zeroed pixels. Null when there is no room for them.
    static std::shared_ptr<PixelStore> make(size_t size);
    ~PixelStore();
    PixelStore(const PixelStore&) = delete;

    uint8_t* data() const { return m_data; }
    size_t size() const { return m_size; }
    /// Finds a place for the first bytes, which must be done before they are written. False when there is none.
    bool makeRoom(size_t bytes);
    /// Lets the memory go that a file can stand in for.
    void relax() const;

    /// The picture at a half, a quarter and so on, made when first asked for: without and with its alpha.
    std::vector<Image> reduced[2];
    std::mutex reducedMutex;

private:
    PixelStore() = default;

    uint8_t* m_data = nullptr;
    size_t m_size = 0, m_room = 0;
    int m_file = -1; ///< none for small pictures
};
} // namespace Imvo
