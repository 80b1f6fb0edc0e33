/*
 * Wraps malloc and free, and first uses up the failures that were ordered.
 */
#include "older/KW_Memory.h"

#include <atomic>
#include <cstdlib>

namespace {
std::atomic<int> failures{0};
}

void* KW_AllocateMemory(size_t size) {
    // A failed exchange reloads left, so two threads never use up the same failure.
    for (int left = failures; left > 0;)
        if (failures.compare_exchange_weak(left, left - 1))
            return nullptr;
    // malloc(0) may answer null, which callers would take for lack of memory.
    return std::malloc(size ? size : 1);
}
void KW_ReleaseMemory(void* memory) { std::free(memory); }
void KW_Fail_Allocations(int count) { failures = count; }
