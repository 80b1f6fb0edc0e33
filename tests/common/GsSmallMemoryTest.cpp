/*
 * Allocates, marks and releases small objects on several threads and looks for bytes that changed
 * in between. The first test mixes sizes, order and threads; the second checks that threads which
 * end give their unused places back.
 */
#include "common/GsSmallMemory.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <cstring>
#include <mutex>
#include <random>
#include <set>
#include <thread>
#include <vector>

/// Objects of all sizes come and go on several threads, some of them on another than they came on; none overlaps or
/// loses what was written to it.
TEST(GsSmallMemoryTest, ObjectsKeepTheirContent) {
    struct Object {
        unsigned char* memory;
        size_t size;
        unsigned char mark;
    };
    std::vector<Object> shared;
    std::mutex mutex;
    // Checks each byte before the release, with the same size that was asked for, and tells
    // whether the content was intact.
    const auto end = [](const Object& object) {
        const bool isWhole = std::all_of(object.memory, object.memory + object.size,
                                         [&](unsigned char byte) { return byte == object.mark; });
        GsSmallMemory::release(object.memory, object.size);
        return isWhole;
    };
    std::atomic<int> spoilt = 0;
    const auto work = [&](unsigned seed) {
        std::mt19937 random(seed);
        std::vector<Object> own;
        for (int i = 0; i < 20000; ++i) {
            // Sizes run from 1 to 40 beyond the largest small one, so larger requests take part as
            // well.
            const size_t size = 1 + random() % (GsSmallMemory::kLargest + 40);
            Object object{static_cast<unsigned char*>(GsSmallMemory::allocate(size)), size,
                          static_cast<unsigned char>(random())};
            std::memset(object.memory, object.mark, size);
            own.push_back(object);
            // Shuffles the list so that objects end in another order than they came.
            std::swap(own[random() % own.size()], own.back());
            if (random() % 16 == 0) {
                const std::lock_guard lock(mutex);
                // Something is pushed before something is taken, so the shared list can't be empty
                // at that point. The swap may pick an object from another thread, which is then
                // released here.
                shared.push_back(object = own.back());
                own.pop_back();
                std::swap(shared[random() % shared.size()], shared.back());
                spoilt += !end(shared.back());
                shared.pop_back();
            }
            // Fills many blocks, empties them, and fills them again.
            while (i % 5000 > 3000 && own.size() > 100) {
                spoilt += !end(own.back());
                own.pop_back();
            }
        }
        for (const Object& object : own)
            spoilt += !end(object);
    };
    std::vector<std::thread> threads;
    for (unsigned seed = 0; seed < 4; ++seed)
        threads.emplace_back(work, seed);
    for (std::thread& thread : threads)
        thread.join();
    // All threads have been joined, so the list needs no lock now.
    for (const Object& object : shared)
        spoilt += !end(object);
    EXPECT_EQ(spoilt, 0);
}

/// A thread takes more places than it needs yet.
TEST(GsSmallMemoryTest, ThreadsLeaveTheirPlacesToOthers) {
    constexpr size_t size = 1000, blockSize = 65536;
    std::set<uintptr_t> blocks;
    for (int i = 0; i < 300; ++i)
        std::thread([&] {
            void* const object = GsSmallMemory::allocate(size);
            // Dividing the address gives the block, provided blocks are aligned to their size. The
            // threads run one after another, so the set needs no lock. A block holds at most 65
            // objects of 1000 bytes; if each ended thread kept one place, 300 threads would need
            // at least five blocks.
            blocks.insert(reinterpret_cast<uintptr_t>(object) / blockSize);
            GsSmallMemory::release(object, size);
        }).join();
    EXPECT_LE(blocks.size(), 2u);
}
