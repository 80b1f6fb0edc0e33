#pragma once

#include <cstddef>
#include <utility>

/// Holds one reference to an object with addRef and release (GsRefCounted, GsDrawable and their kin).
template <typename T>
class GsPtr {
public:
    GsPtr() noexcept = default;
    GsPtr(std::nullptr_t) noexcept {}
    GsPtr(T* object) noexcept : m_object(object) {
        if (m_object)
            m_object->addRef();
    }
    GsPtr(const GsPtr& other) noexcept : GsPtr(other.m_object) {}
    template <typename U>
    GsPtr(const GsPtr<U>& other) noexcept : GsPtr(static_cast<T*>(other.get())) {}
    GsPtr(GsPtr&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    template <typename U>
    GsPtr(GsPtr<U>&& other) noexcept : m_object(static_cast<T*>(other.detach())) {}
    ~GsPtr() {
        if (m_object)
            m_object->release();
    }
    GsPtr& operator=(GsPtr other) noexcept {
        std::swap(m_object, other.m_object);
        return *this;
    }

    /// Takes over a reference that the caller already holds.
    static GsPtr adopt(T* object) noexcept {
        GsPtr pointer;
        pointer.m_object = object;
        return pointer;
    }
    /// Holds an object that nobody has held yet.
    static GsPtr first(T* object) noexcept {
        object->addEarlyRef();
        return adopt(object);
    }
    /// Gives up the reference without releasing it.
    [[nodiscard]] T* detach() noexcept { return std::exchange(m_object, nullptr); }

    T* get() const noexcept { return m_object; }
    T* operator->() const noexcept { return m_object; }
    T& operator*() const noexcept { return *m_object; }
    explicit operator bool() const noexcept { return m_object != nullptr; }
    friend bool operator==(const GsPtr& a, const GsPtr& b) noexcept { return a.m_object == b.m_object; }
    friend bool operator==(const GsPtr& a, const T* b) noexcept { return a.m_object == b; }

private:
    T* m_object = nullptr;
};
