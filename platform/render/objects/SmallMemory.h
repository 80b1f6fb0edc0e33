#pragma once

#include <cstddef>
#include <new>

#ifndef __has_feature
#define __has_feature(name) 0
#endif

namespace VYR::Objects {

/// Memory for the many small objects that every entity of a drawing leaves behind. It comes in blocks whose pages are
/// asked of the system all at once: most of the time of a first frame went into touching one new page after the other.
/// Any thread.
class SmallMemory {
public:
    static constexpr size_t kLargest = 4096; ///< what is larger comes from the common heap

    static void* allocate(size_t size);
    /// The size is that of the allocation.
    static void release(void* object, size_t size) noexcept;
};

/// Base of objects that live there.
class SmallObject {
public:
    static void* operator new(size_t size) { return isWatched ? ::operator new(size) : SmallMemory::allocate(size); }
    static void operator delete(void* object, size_t size) noexcept {
        isWatched ? ::operator delete(object) : SmallMemory::release(object, size);
    }

private:
    /// Sanitizers find misuse only in the common heap.
    static constexpr bool isWatched = __has_feature(address_sanitizer) || __has_feature(thread_sanitizer);
};

/// For containers of which many objects have one with few elements.
template <class T>
struct SmallAllocator {
    using value_type = T;
    SmallAllocator() = default;
    template <class U>
    SmallAllocator(const SmallAllocator<U>&) noexcept {}
    T* allocate(size_t count) { return static_cast<T*>(SmallObject::operator new(count * sizeof(T))); }
    void deallocate(T* elements, size_t count) noexcept { SmallObject::operator delete(elements, count * sizeof(T)); }
    template <class U>
    bool operator==(const SmallAllocator<U>&) const noexcept {
        return true;
    }
};

} // namespace VYR::Objects
