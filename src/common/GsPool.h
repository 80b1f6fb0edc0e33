#pragma once

#include <array>
#include <cstddef>

/// Keeps a few objects that nobody holds any more, so that short-lived ones needn't be allocated each time. No lock:
/// one thread uses a pool.
template <typename T, size_t Capacity>
class GsPool {
public:
    GsPool() = default;
    GsPool(const GsPool&) = delete;
    GsPool& operator=(const GsPool&) = delete;
    ~GsPool() {
        while (T* object = take())
            delete object;
    }

    /// The object put in last, or null when the pool is empty.
    T* take() noexcept { return m_count > 0 ? m_objects[--m_count] : nullptr; }
    /// Keeps the object; false when there is no room, and the object stays the caller's.
    bool put(T* object) noexcept {
        if (m_count == Capacity)
            return false;
        m_objects[m_count++] = object;
        return true;
    }
    size_t size() const noexcept { return m_count; }

private:
    std::array<T*, Capacity> m_objects{};
    size_t m_count = 0;
};
