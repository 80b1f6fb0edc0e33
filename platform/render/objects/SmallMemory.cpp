#include "render/objects/SmallMemory.h"

#include <sys/mman.h>
#include <tbb/task_arena.h>

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>

namespace VYR::Objects {

namespace {

constexpr size_t kAlignment = 65536;           // an object's address leads to its block
constexpr size_t kBlockSize = kAlignment - 64; // leaves room for what the heap or a chunk writes behind a block
constexpr size_t kChunkSize = size_t(1) << 21;
constexpr size_t kFewBlocks = 16; // of a small drawing
// Objects of one size only share a block: what needs 16 stands at multiples of 16. Large ones come in fewer sizes.
constexpr size_t kStep = 8, kLargeStep = 64;
constexpr size_t kFinelyStepped = 512;

/// For a few instructions at a time, which a common mutex would double.
class ShortLock {
public:
    void lock() noexcept {
        while (m_taken.exchange(true, std::memory_order_acquire))
            while (m_taken.load(std::memory_order_relaxed))
                std::this_thread::yield();
    }
    bool try_lock() noexcept { return !m_taken.exchange(true, std::memory_order_acquire); }
    void unlock() noexcept { m_taken.store(false, std::memory_order_release); }

private:
    std::atomic<bool> m_taken{false};
};

/// Blocks of large drawings come from pieces of memory that are made ready ahead. This stands behind the last block.
struct Chunk {
    Chunk* previous = nullptr; // among those with room
    Chunk* next = nullptr;
    void* released = nullptr; // blocks: each leads to the next one
    size_t fresh = 0;         // where the blocks begin that were never used
    size_t live = 0;

    bool hasRoom() const { return released || fresh < kChunkSize; }
    char* memory() { return reinterpret_cast<char*>(this + 1) - kChunkSize; }
};
static_assert(sizeof(Chunk) <= kAlignment - kBlockSize);

/// A list of what has room, linked both ways.
template <typename T>
struct RoomList {
    T* first = nullptr;

    void link(T* entry) {
        entry->previous = nullptr;
        entry->next = first;
        if (first)
            first->previous = entry;
        first = entry;
    }
    void unlink(T* entry) {
        (entry->previous ? entry->previous->next : first) = entry->next;
        if (entry->next)
            entry->next->previous = entry->previous;
    }
};

/// Where the blocks of all sizes come from.
class BlockStore {
public:
    struct Piece {
        void* memory;
        Chunk* chunk; ///< null: from the common heap
    };
    Piece take() {
        const std::lock_guard lock(m_mutex);
        if (m_blocks < kFewBlocks) {
            void* memory = nullptr;
            if (posix_memalign(&memory, kAlignment, kBlockSize) != 0)
                throw std::bad_alloc();
            ++m_blocks;
            return {memory, nullptr};
        }
        Chunk* chunk = m_withRoom.first;
        if (!chunk)
            m_withRoom.link(chunk = nextChunk());
        void* memory = chunk->released;
        if (memory)
            chunk->released = *static_cast<void**>(memory);
        else
            memory = chunk->memory() + std::exchange(chunk->fresh, chunk->fresh + kAlignment);
        ++chunk->live;
        ++m_blocks;
        if (!chunk->hasRoom())
            m_withRoom.unlink(chunk);
        return {memory, chunk};
    }
    void release(Piece piece) noexcept {
        const std::lock_guard lock(m_mutex);
        --m_blocks;
        Chunk* chunk = piece.chunk;
        if (!chunk) {
            std::free(piece.memory);
            return;
        }
        if (!chunk->hasRoom())
            m_withRoom.link(chunk);
        *static_cast<void**>(piece.memory) = std::exchange(chunk->released, piece.memory);
        if (--chunk->live > 0)
            return;
        m_withRoom.unlink(chunk);
        munmap(chunk->memory(), kChunkSize);
    }

private:
    /// The system takes as long to clear the memory as an entity takes to draw itself. A drawing that is large enough
    /// to have filled some chunks has another thread do it ahead.
    Chunk* nextChunk() {
        Chunk* chunk = m_ready.first;
        if (chunk) {
            m_ready.unlink(chunk);
            --m_readyCount;
        } else {
            chunk = makeChunk();
        }
        ++m_chunks;
        if (m_readyCount < wantedReady() && !std::exchange(m_isPreparing, true))
            tbb::task_arena(tbb::task_arena::attach()).enqueue([this] { prepare(); });
        return chunk;
    }
    size_t wantedReady() const { return m_chunks < 3 ? 0 : std::min<size_t>(1 + m_chunks / 16, 4); }
    void prepare() noexcept {
        for (bool isEnough = false; !isEnough;) {
            Chunk* ready = nullptr;
            try {
                ready = makeChunk();
            } catch (const std::bad_alloc&) { // whoever needs it finds out
            }
            const std::lock_guard lock(m_mutex);
            if (ready) {
                m_ready.link(ready);
                ++m_readyCount;
            }
            isEnough = !ready || m_readyCount >= wantedReady();
            m_isPreparing = !isEnough;
        }
    }
    static Chunk* makeChunk() {
        void* const all = mmap(nullptr, 2 * kChunkSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        if (all == MAP_FAILED)
            throw std::bad_alloc();
        // One aligned half stays.
        char* const start = static_cast<char*>(all);
        const size_t before = -reinterpret_cast<uintptr_t>(all) & (kChunkSize - 1);
        if (before > 0)
            munmap(start, before);
        munmap(start + before + kChunkSize, kChunkSize - before);
        char* const memory = start + before;
        // One large page is there sooner than hundreds of small ones. Where the system has none, the small ones are
        // touched one by one: a request for all of them keeps other threads from getting memory meanwhile.
        madvise(memory, kChunkSize, MADV_HUGEPAGE);
        constexpr size_t kPage = 4096;
        for (size_t at = 0; at < kChunkSize; at += kPage)
            static_cast<volatile char*>(memory)[at] = 0;
        return new (memory + kChunkSize - sizeof(Chunk)) Chunk;
    }

    std::mutex m_mutex;
    RoomList<Chunk> m_withRoom;
    size_t m_blocks = 0;
    size_t m_chunks = 0; ///< ever made
    RoomList<Chunk> m_ready;
    size_t m_readyCount = 0;
    bool m_isPreparing = false;
};

constinit BlockStore theStore;

struct alignas(std::max_align_t) Block {
    Block* previous = nullptr; // among those with room
    Block* next = nullptr;
    void* released = nullptr; // each leads to the next one
    size_t releasedCount = 0;
    size_t used = sizeof(Block);
    size_t live = 0; ///< places that hold objects or are some thread's
    Chunk* chunk = nullptr;

    bool hasRoom(size_t size) const { return released || used + size <= kBlockSize; }
    void putBack(void* object) {
        *static_cast<void**>(object) = std::exchange(released, object);
        ++releasedCount;
        --live;
    }
};
Block* blockOf(void* object) {
    return reinterpret_cast<Block*>(reinterpret_cast<uintptr_t>(object) & ~(kAlignment - 1));
}

/// Free places for objects of one size that a thread has to itself, so that it needs no lock. All are in one block:
/// more would keep the memory of a large drawing from going back to the system.
struct OwnPlaces {
    Block* block = nullptr;
    void* released = nullptr; // each leads to the next one
    char* fresh = nullptr;    // never used, up to the end
    char* end = nullptr;

    bool isEmpty() const { return !released && fresh == end; }
    void* take(size_t size) {
        if (released)
            return std::exchange(released, *static_cast<void**>(released));
        char* const object = std::exchange(fresh, fresh + size);
        // The next one of this size will be wanted soon, and comes from far away.
        for (size_t line = 0; line < size; line += 64)
            __builtin_prefetch(fresh + line, 1);
        return object;
    }
    void put(void* object) { *static_cast<void**>(object) = std::exchange(released, object); }
};

/// Objects of one size.
class Pool {
public:
    OwnPlaces take(size_t size) {
        const std::lock_guard lock(m_mutex);
        if (!m_withRoom.first)
            addBlock();
        Block* block = m_withRoom.first;
        OwnPlaces places{block};
        if (block->released) {
            places.released = std::exchange(block->released, nullptr);
            block->live += std::exchange(block->releasedCount, 0);
        } else {
            const size_t count = std::min(std::max<size_t>(kTakenAtOnce / size, 1), (kBlockSize - block->used) / size);
            places.fresh = reinterpret_cast<char*>(block) + block->used;
            places.end = places.fresh + count * size;
            block->used += count * size;
            block->live += count;
        }
        if (!block->hasRoom(size))
            m_withRoom.unlink(block);
        return places;
    }
    void release(void* object, size_t size) noexcept {
        const std::lock_guard lock(m_mutex);
        putBack(object, size);
    }
    void release(OwnPlaces places, size_t size) noexcept {
        const std::lock_guard lock(m_mutex);
        while (!places.isEmpty())
            putBack(places.take(size), size);
    }

private:
    static constexpr size_t kTakenAtOnce = 4096;

    void addBlock() {
        const BlockStore::Piece piece = theStore.take();
        auto* block = new (piece.memory) Block;
        block->chunk = piece.chunk;
        m_withRoom.link(block);
    }
    void putBack(void* object, size_t size) noexcept {
        Block* block = blockOf(object);
        if (!block->hasRoom(size))
            m_withRoom.link(block);
        block->putBack(object);
        // One block stays for what comes next.
        if (block->live > 0 || (m_withRoom.first == block && !block->next))
            return;
        m_withRoom.unlink(block);
        theStore.release({block, block->chunk});
    }

    ShortLock m_mutex;
    RoomList<Block> m_withRoom;
};

constexpr size_t kFineSizes = kFinelyStepped / kStep;
constexpr size_t kSizes = kFineSizes + (SmallMemory::kLargest - kFinelyStepped) / kLargeStep + 1;
constinit Pool thePools[kSizes];

struct Size {
    size_t pool, room;
};
Size sizeFor(size_t size) {
    if (size <= kFinelyStepped) {
        const size_t steps = size ? (size + kStep - 1) / kStep : 1;
        return {steps, steps * kStep};
    }
    const size_t steps = (size - kFinelyStepped + kLargeStep - 1) / kLargeStep;
    return {kFineSizes + steps, kFinelyStepped + steps * kLargeStep};
}

size_t roomOf(size_t pool) {
    return pool <= kFineSizes ? pool * kStep : kFinelyStepped + (pool - kFineSizes) * kLargeStep;
}

/// What a thread has of each size. It gives that back when it ends.
class ThreadPlaces {
public:
    ~ThreadPlaces() {
        for (size_t pool = 0; pool < kSizes; ++pool)
            if (!m_places[pool].isEmpty())
                thePools[pool].release(m_places[pool], roomOf(pool));
    }
    OwnPlaces& operator[](size_t pool) { return m_places[pool]; }

private:
    OwnPlaces m_places[kSizes];
};

/// Null before the thread's first object and after its end, when what it leaves behind may still let go of objects.
/// Apart from its owner: a plain pointer is read without a call.
constinit thread_local ThreadPlaces* thePlaces [[gnu::tls_model("initial-exec")]] = nullptr;

struct ThreadPlacesOwner {
    std::unique_ptr<ThreadPlaces> places = std::make_unique<ThreadPlaces>();
    ThreadPlacesOwner() { thePlaces = places.get(); }
    ~ThreadPlacesOwner() { thePlaces = nullptr; }
};

// Apart, so that the common way stays short.
[[gnu::noinline]] void* takeFromPool(size_t pool, size_t room) {
    static thread_local ThreadPlacesOwner owner;
    OwnPlaces places = thePools[pool].take(room);
    void* object = places.take(room);
    if (thePlaces)
        (*thePlaces)[pool] = places;
    else
        thePools[pool].release(places, room);
    return object;
}

} // namespace

void* SmallMemory::allocate(size_t size) {
    if (size > kLargest)
        return ::operator new(size);
    const auto [pool, room] = sizeFor(size);
    if (thePlaces && !(*thePlaces)[pool].isEmpty())
        return (*thePlaces)[pool].take(room);
    return takeFromPool(pool, room);
}

void SmallMemory::release(void* object, size_t size) noexcept {
    if (size > kLargest) {
        ::operator delete(object);
        return;
    }
    if (!object)
        return;
    const auto [pool, room] = sizeFor(size);
    if (thePlaces && (*thePlaces)[pool].block == blockOf(object))
        (*thePlaces)[pool].put(object);
    else
        thePools[pool].release(object, room);
}

} // namespace VYR::Objects
