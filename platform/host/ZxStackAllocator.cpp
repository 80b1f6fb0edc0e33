/*
 * Passes allocation and freeing on to the C heap and ignores the other arguments.
 */
#include "host/ZxStackAllocator.h"

#include <cstdlib>

void* zxStackHeapAlloc(size_t size, void*) { return std::malloc(size); }
void zxStackHeapFree(void* block) { std::free(block); }
void zxHeapFree(void*, void* block) { std::free(block); }
