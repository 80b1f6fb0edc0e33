// Locks and the clock of the render library.
#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>

namespace VYR::Objects {

namespace Threads {
using Mutex = std::recursive_mutex;
}
using Lock = std::recursive_mutex;

// For very short sections; lock() does all the waiting.
class SpinMutex {
public:
    void lock();
    void unlock() { mTaken.store(0, std::memory_order_release); }
    bool try_lock() { return mTaken.exchange(1, std::memory_order_acquire) == 0; }

private:
    std::atomic<std::uint8_t> mTaken{0};
};

} // namespace VYR::Objects

namespace VYR::OS {
std::int64_t ClockTicks(); // milliseconds
}
