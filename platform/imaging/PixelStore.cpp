/*
 * Provides the zeroed memory behind images: from the heap up to 16 MiB, above that from a mapped
 * temporary file. The file starts out without disk space, and makeRoom reserves it in steps ahead
 * of the writing. Whoever fills a store must therefore call makeRoom before touching the bytes.
 */
#include "imaging/PixelStore.h"

#include "imaging/Image.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

namespace Imvo {
namespace {
constexpr size_t kMostInMemory = size_t(16) << 20;

int openNamelessFile() {
    std::error_code error;
    std::string path = (std::filesystem::temp_directory_path(error) / "picture-XXXXXX").string();
    // Unlinked as soon as it is open, so the system frees the space once the descriptor and the
    // mapping are gone.
    const int file = error ? -1 : mkostemp(path.data(), O_CLOEXEC);
    if (file >= 0)
        unlink(path.c_str());
    return file;
}
} // namespace

std::shared_ptr<PixelStore> PixelStore::make(size_t size) {
    std::shared_ptr<PixelStore> store(new PixelStore);
    store->m_size = size;
    if (size <= kMostInMemory) {
        // At least one byte is asked for, since calloc may answer null for none and that would
        // look like a failure.
        store->m_data = static_cast<uint8_t*>(std::calloc(std::max<size_t>(size, 1), 1));
        return store->m_data ? store : nullptr;
    }
    store->m_file = openNamelessFile();
    if (store->m_file < 0 || size > size_t(INT64_MAX) || ftruncate(store->m_file, off_t(size)) != 0)
        return nullptr;
    void* data = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, store->m_file, 0);
    // m_data is still null here, so the destructor closes the file without unmapping anything.
    if (data == MAP_FAILED)
        return nullptr;
    store->m_data = static_cast<uint8_t*>(data);
    return store;
}

PixelStore::~PixelStore() {
    if (m_file < 0) {
        std::free(m_data);
        return;
    }
    if (m_data)
        munmap(m_data, m_size);
    close(m_file);
}

bool PixelStore::makeRoom(size_t bytes) {
    bytes = std::min(bytes, m_size);
    if (m_file < 0 || bytes <= m_room)
        return true;
    // A full disk must be noticed here: when the mapped memory is written it is too late.
    constexpr size_t step = size_t(64) << 20;
    // Rounds up to whole steps of 64 MiB within the size: 100 MiB asks for 128. The result exceeds
    // m_room, so the length reserved below is above zero.
    const size_t wanted = std::min(m_size, (bytes + step - 1) / step * step);
    if (posix_fallocate(m_file, off_t(m_room), off_t(wanted - m_room)) != 0)
        return false;
    relax();
    m_room = wanted;
    return true;
}

void PixelStore::relax() const {
    if (m_file >= 0)
        madvise(m_data, m_size, MADV_DONTNEED); // shared with the file, so nothing is lost
}
} // namespace Imvo
