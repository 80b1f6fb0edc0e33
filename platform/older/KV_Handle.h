#pragma once

#include "older/KV_Shared_Data.h"

#include <utility>

/// Counted pointer by value, may be empty. Reading goes through the arrow; writing through `writable`, the one place
/// where copy-on-write happens. Counts may change on any thread; whoever writes is the handle's only user then.
template <class Data>
class KV_Handle {
public:
    KV_Handle() noexcept = default;
    explicit KV_Handle(Data* data) noexcept : m_data(data) { addRef(); }
    KV_Handle(const KV_Handle& other) noexcept : m_data(other.m_data) { addRef(); }
    KV_Handle(KV_Handle&& other) noexcept : m_data(std::exchange(other.m_data, nullptr)) {}
    ~KV_Handle() { drop(); }
    KV_Handle& operator=(const KV_Handle& other) noexcept {
        if (m_data != other.m_data)
            reset(other.m_data);
        return *this;
    }
    KV_Handle& operator=(KV_Handle&& other) noexcept {
        std::swap(m_data, other.m_data);
        return *this;
    }
    void reset(Data* data = nullptr) noexcept {
        KV_Handle next(data);
        std::swap(m_data, next.m_data);
    }

    explicit operator bool() const noexcept { return m_data != nullptr; }
    const Data* operator->() const { return m_data; }
    const Data* get() const noexcept { return m_data; }
    /// Replaces a shared object by its copy, else stamps it. The handle must not be empty.
    Data& writable() {
        if (m_data->refCount.load() > 1) {
            if (auto* copy = static_cast<Data*>(m_data->copy()))
                reset(copy);
        } else {
            m_data->changeStamp = ++PAVON;
        }
        return *m_data;
    }
    /// The object itself, for what is shared on purpose: no copy and no stamp.
    Data* object() const noexcept { return m_data; }
    bool operator==(const KV_Handle& other) const noexcept { return m_data == other.m_data; }

private:
    void addRef() const noexcept {
        if (!m_data)
            return;
        // Nobody else knows a record without handles, and interlocked steps are slow.
        if (m_data->refCount.load(std::memory_order_relaxed) == 0)
            m_data->refCount.store(1, std::memory_order_relaxed);
        else
            m_data->refCount.fetch_add(1);
    }
    void drop() noexcept {
        if (m_data && m_data->refCount.fetch_sub(1) == 1)
            delete m_data;
    }

    Data* m_data = nullptr;
};
