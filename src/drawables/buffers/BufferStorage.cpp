/*
 * Keeps an array, its own or a caller's, behind a lock for many readers or one writer. A lock call
 * that yields data needs one matching unlock from the same thread. When a writer unlocks, the
 * storage gets a new version.
 */
#include "drawables/buffers/BufferStorage.h"

#include <algorithm>

namespace QOR::ZxGi {

namespace {
uint32_t nextVersion() {
    // One counter serves all storages, so separately made ones get different versions until it
    // wraps. A copy keeps the version, as its content is the same.
    static std::atomic<uint32_t> last = 0;
    return ++last;
}
} // namespace

ReadWriteLock::Reader* ReadWriteLock::findReader() {
    const auto found = std::ranges::find(m_readers, std::this_thread::get_id(), &Reader::thread);
    return found == m_readers.end() ? nullptr : &*found;
}

ReadWriteLock::Answer ReadWriteLock::tryLockRead() {
    const std::lock_guard lock(m_mutex);
    if (m_writer == std::this_thread::get_id())
        return Answer::kRefused;
    if (m_writer != std::thread::id())
        return Answer::kBusy;
    if (Reader* own = findReader())
        ++own->locks;
    else
        m_readers.push_back({std::this_thread::get_id(), 1});
    return Answer::kTaken;
}

bool ReadWriteLock::lockRead() {
    for (;;) {
        const Answer answer = tryLockRead();
        if (answer != Answer::kBusy)
            return answer == Answer::kTaken;
        // The mutex is free between this wait and the next try, so another writer may get in
        // first; hence the loop.
        std::unique_lock lock(m_mutex);
        m_free.wait(lock, [&] { return m_writer == std::thread::id(); });
    }
}

bool ReadWriteLock::lockWrite() {
    std::unique_lock lock(m_mutex);
    // A thread that reads would wait here for its own read lock to go away.
    if (m_writer == std::this_thread::get_id() || findReader())
        return false;
    m_free.wait(lock, [&] { return m_writer == std::thread::id() && m_readers.empty(); });
    m_writer = std::this_thread::get_id();
    return true;
}

bool ReadWriteLock::isWrittenByThisThread() {
    const std::lock_guard lock(m_mutex);
    return m_writer == std::this_thread::get_id();
}

void ReadWriteLock::unlock() {
    const std::lock_guard lock(m_mutex);
    // A reader with two locks keeps its entry after the first unlock and loses it with the second.
    if (m_writer == std::this_thread::get_id())
        m_writer = {};
    else if (Reader* own = findReader(); own && --own->locks == 0)
        m_readers.erase(m_readers.begin() + (own - m_readers.data()));
    m_free.notify_all();
}

BufferStorage::BufferStorage(size_t elementSize, uint32_t count, void* callersData)
    : m_data(callersData), m_ownsData(!callersData), m_version(nextVersion()) {
    resizeBytes(count, elementSize);
}

BufferStorage::BufferStorage(const BufferStorage& other)
    : m_data(other.m_data), m_own(other.m_own), m_ownsData(other.m_ownsData), m_count(other.m_count),
      m_elementSize(other.m_elementSize), m_version(other.version()) {
    // The copied pointer still leads into the other storage's vector.
    if (m_ownsData)
        m_data = m_own.empty() ? nullptr : m_own.data();
}

void BufferStorage::resizeBytes(uint32_t count, size_t elementSize) {
    if (m_ownsData) {
        // Rounds up to whole words: 3 elements of 2 bytes are 6 bytes and take 2 words. Growing
        // may move the array, so pointers handed out earlier end here.
        m_own.resize((count * elementSize + 3) / 4);
        m_data = m_own.empty() ? nullptr : m_own.data();
    }
    m_count = count;
    m_elementSize = elementSize;
}

const void* BufferStorage::lockForRead() { return m_data && m_lock.lockRead() ? m_data : nullptr; }

ReadWriteLock::Answer BufferStorage::tryLockForRead(const void*& data) {
    data = m_data;
    return data ? m_lock.tryLockRead() : ReadWriteLock::Answer::kRefused;
}

void* BufferStorage::lockForWrite() { return m_data && m_lock.lockWrite() ? m_data : nullptr; }

void BufferStorage::unlock() {
    // Before anybody else can read what was written.
    if (m_lock.isWrittenByThisThread())
        m_version = nextVersion();
    m_lock.unlock();
}

} // namespace QOR::ZxGi
