#include "common/GsSmallMemory.h"

#include <sys/mman.h>

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <mutex>
#include <utility>

namespace {

constexpr size_t kAlignment = 65536;           // an object's address leads to its block
constexpr size_t kBlockSize = kAlignment - 64; // leaves room for what the heap writes between two blocks
constexpr size_t kStep = 8; // objects of one size only share a block: what needs 16 stands at multiples of 16

struct alignas(std::max_align_t) Block {
    Block* previous = nullptr; // among those with room
    Block* next = nullptr;
    void* released = nullptr; // each leads to the next one
    size_t used = sizeof(Block);
    size_t live = 0;

    bool hasRoom(size_t size) const { return released || used + size <= kBlockSize; }
};

/// Objects of one size. Never destroyed: objects may go when the program ends.
struct Pool {
    std::mutex mutex;
    Block* withRoom = nullptr;
    size_t blocks = 0;

    void link(Block* block) {
        block->previous = nullptr;
        block->next = withRoom;
        if (withRoom)
            withRoom->previous = block;
        withRoom = block;
    }
    void unlink(Block* block) {
        (block->previous ? block->previous->next : withRoom) = block->next;
        if (block->next)
            block->next->previous = block->previous;
    }
    void addBlock() {
        void* memory = nullptr;
        if (posix_memalign(&memory, kAlignment, kBlockSize) != 0)
            throw std::bad_alloc();
#ifdef MADV_POPULATE_WRITE
        if (blocks > 0) // a small drawing doesn't fill the first one
            madvise(memory, kBlockSize, MADV_POPULATE_WRITE);
#endif
        ++blocks;
        link(new (memory) Block);
    }
};

constinit Pool thePools[GsSmallMemory::kLargest / kStep + 1];

size_t stepsOf(size_t size) { return (size + kStep - 1) / kStep; }

} // namespace

void* GsSmallMemory::allocate(size_t size) {
    if (size > kLargest)
        return ::operator new(size);
    const size_t room = stepsOf(size ? size : 1) * kStep;
    Pool& pool = thePools[room / kStep];
    const std::lock_guard lock(pool.mutex);
    if (!pool.withRoom)
        pool.addBlock();
    Block* block = pool.withRoom;
    void* object = block->released;
    if (object)
        block->released = *static_cast<void**>(object);
    else
        object = reinterpret_cast<char*>(block) + std::exchange(block->used, block->used + room);
    ++block->live;
    if (!block->hasRoom(room))
        pool.unlink(block);
    return object;
}

void GsSmallMemory::release(void* object, size_t size) noexcept {
    if (size > kLargest) {
        ::operator delete(object);
        return;
    }
    if (!object)
        return;
    const size_t room = stepsOf(size ? size : 1) * kStep;
    Pool& pool = thePools[room / kStep];
    auto* block = reinterpret_cast<Block*>(reinterpret_cast<uintptr_t>(object) & ~(kAlignment - 1));
    const std::lock_guard lock(pool.mutex);
    if (!block->hasRoom(room))
        pool.link(block);
    *static_cast<void**>(object) = std::exchange(block->released, object);
    // One block stays for what comes next.
    if (--block->live > 0 || (pool.withRoom == block && !block->next))
        return;
    pool.unlink(block);
    --pool.blocks;
    std::free(block);
}
