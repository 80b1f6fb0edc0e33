#pragma once

#include <atomic>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <mutex>
#include <thread>
#include <vector>

namespace QOR::ZxGi {

/// Many threads read or one writes. Knows who holds it, so that a thread is refused what it would wait for forever.
class ReadWriteLock {
public:
    enum class Answer { kTaken, kBusy, kRefused };

    /// Busy while another thread writes; refused to the thread that writes itself. May be taken several times.
    Answer tryLockRead();
    /// Waits. False: refused.
    bool lockRead();
    /// Waits. False: this thread holds the lock in some way.
    bool lockWrite();
    /// Gives back what this thread took last.
    void unlock();
    bool isWrittenByThisThread();

private:
    struct Reader {
        std::thread::id thread;
        uint32_t locks;
    };
    Reader* findReader();

    std::mutex m_mutex;
    std::condition_variable m_free;
    std::vector<Reader> m_readers;
    std::thread::id m_writer;
};

/// One array of a buffer that host and system share. The version tells copies of it when they are out of date. Any
/// thread.
class BufferStorage {
public:
    /// With data of the caller the storage uses it where it is.
    explicit BufferStorage(size_t elementSize = 0, uint32_t count = 0, void* callersData = nullptr);
    /// Data of its own is copied, data of a caller stays where it is.
    BufferStorage(const BufferStorage& other);
    BufferStorage& operator=(const BufferStorage&) = delete;

    /// Null when there is no data or this thread writes.
    const void* lockForRead();
    void* lockForWrite();
    void unlock();
    /// Answers at once; kTaken is to be unlocked. Storages without data are refused.
    ReadWriteLock::Answer tryLockForRead(const void*& data);

    /// The first elements stay what they were. Of data of a caller, which stays where it is, this says how much counts.
    void setCount(uint32_t count) { resizeBytes(count, m_elementSize); }
    void resize(uint32_t count, uint32_t wordsPerElement) { resizeBytes(count, size_t(wordsPerElement) * 4); }
    uint32_t count() const noexcept { return m_count; }
    size_t elementSize() const noexcept { return m_elementSize; } ///< in bytes
    uint32_t version() const noexcept { return m_version; }

private:
    void resizeBytes(uint32_t count, size_t elementSize);

    void* m_data = nullptr;
    std::vector<uint32_t> m_own;
    bool m_ownsData;
    uint32_t m_count = 0;
    size_t m_elementSize = 0;
    std::atomic<uint32_t> m_version;
    ReadWriteLock m_lock;
};

} // namespace QOR::ZxGi
