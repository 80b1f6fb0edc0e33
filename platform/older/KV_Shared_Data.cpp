/*
 * Defines the change counter and routes the memory of counted records through the small-object
 * allocator.
 */
#include "older/KV_Shared_Data.h"

#include "render/objects/SmallMemory.h"

// Constant initialisation makes the counter usable before any constructor of a static object runs,
// so such objects can already take stamps. Stamps are incremented before use, so the first is 1
// and 0 stays free for none.
constinit std::atomic<uint64_t> PAVON{0};

void* KV_Shared_Data::operator new(size_t size) { return VYR::Objects::SmallObject::operator new(size); }
// The destructor is virtual, so `size` is that of the actual class even when deleting through the
// base.
void KV_Shared_Data::operator delete(void* data, size_t size) noexcept {
    VYR::Objects::SmallObject::operator delete(data, size);
}
