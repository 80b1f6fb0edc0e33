#pragma once

#include <cstddef>

/// The library's heap; null when there is no memory. Any thread.
void* KW_AllocateMemory(size_t size);
void KW_ReleaseMemory(void* memory);
/// The next `count` allocations answer null.
void KW_Fail_Allocations(int count);
