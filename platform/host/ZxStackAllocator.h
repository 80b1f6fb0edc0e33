#pragma once

#include <cstddef>

/// Base of implementation records that the host's allocator serves. Any thread.
class ZxStackAllocator {
public:
    virtual ~ZxStackAllocator() = default;
};

/// Storage for a record of `owner`, which is only noted; null when there is no memory.
void* zxStackHeapAlloc(size_t size, void* owner);
void zxStackHeapFree(void* block);
/// Frees a block of the C heap; `heap` is always null.
void zxHeapFree(void* heap, void* block);
