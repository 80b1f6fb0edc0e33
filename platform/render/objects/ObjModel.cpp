/*
 * Backs the process-wide services, mostly with statics inside functions, which are made on first
 * use and so are ready even during static initialisation. The out-of-memory handler is an atomic
 * pointer that failed allocations consult through AskForMemory.
 */
#include "render/objects/ObjModel.h"

#include <new>
#include <thread>
#include <unistd.h>

namespace windows {
std::int64_t milliseconds();
}

namespace VYR::Objects {

namespace {
std::atomic<AOutOfMemoryHandler*> outOfMemoryHandler{nullptr};
std::mutex textMutex;
KString& LastErrorText() {
    static KString text;
    return text;
}
KString& TemporaryFolder() {
    static KString text;
    return text;
}
} // namespace

std::uint64_t AMemoryQueryHandler::TotalSystemMemory() const {
    // Widened before multiplying: 1048576 pages of 4096 bytes are 4294967296, too much for 32
    // bits.
    return static_cast<std::uint64_t>(sysconf(_SC_PHYS_PAGES)) * static_cast<std::uint64_t>(sysconf(_SC_PAGE_SIZE));
}
// An assumption, the same for every device number: 16 GiB of system memory gives 8 GiB.
std::uint64_t AMemoryQueryHandler::TotalDeviceMemory(int) const { return TotalSystemMemory() / 2; }

// Null when memory can't be had.
void* AFixedBlockAllocator::Allocate() { return ::operator new(mBlockSize, std::nothrow); }
void AFixedBlockAllocator::Free(void* block) { ::operator delete(block); }

ClassFactory& ObjModel::Factory() {
    static ClassFactory factory;
    return factory;
}

std::uint64_t ObjModel::NextUID() {
    static std::atomic<std::uint64_t> last{0};
    // The first number is 1, which leaves 0 free to mean none.
    return ++last;
}

UniqueStringTable& ObjModel::StringTable() {
    static UniqueStringTable table;
    return table;
}

void ObjModel::Error(const wchar_t* text) {
    std::lock_guard lock(textMutex);
    LastErrorText() = text ? text : L"";
}

// Returns a copy made under the lock, as Error may replace the text at any time.
KString ObjModel::LastError() {
    std::lock_guard lock(textMutex);
    return LastErrorText();
}

AMemoryMonitor& ObjModel::MemoryMonitor() {
    static AMemoryMonitor monitor;
    return monitor;
}

void ObjModel::SetOutOfMemoryHandler(AOutOfMemoryHandler* handler) { outOfMemoryHandler = handler; }

bool ObjModel::AskForMemory() {
    // Read once, so the pointer tested is the one called even if the handler is changed meanwhile.
    AOutOfMemoryHandler* handler = outOfMemoryHandler;
    return handler && handler->Query();
}

void ObjModel::TemporaryDirectory(const wchar_t* folder) { TemporaryFolder() = folder ? folder : L""; }
const KString& ObjModel::TemporaryDirectory() { return TemporaryFolder(); }

std::unique_ptr<AFixedBlockAllocator> ObjModel::CreateFixedBlockAllocator(std::size_t blockSize, int) {
    return std::make_unique<AFixedBlockAllocator>(blockSize);
}

void SpinMutex::lock() {
    // Failed tries wait 1, 2, 4, 8 and 16 pauses, 31 in all; after that each one yields the
    // processor, so a long wait doesn't burn it.
    for (int pauses = 1; !try_lock();) {
        if (pauses > 16) {
            std::this_thread::yield();
            continue;
        }
        for (int i = 0; i < pauses; ++i)
#if defined(__x86_64__) || defined(__i386__)
            __builtin_ia32_pause();
#else
            std::atomic_signal_fence(std::memory_order_seq_cst);
#endif
        pauses *= 2;
    }
}

} // namespace VYR::Objects

std::int64_t VYR::OS::ClockTicks() { return windows::milliseconds(); }
