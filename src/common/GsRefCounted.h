#pragma once

#include "common/GsSmallMemory.h"

#include <atomic>
#include <cstdint>

/// Base of all shared records: an intrusive count that starts at 0; whoever keeps the object holds a reference
/// (GsPtr) and the last holder deletes it. Any thread.
class GsRefCounted : public GsSmallObject {
public:
    GsRefCounted() = default;
    GsRefCounted(const GsRefCounted&) noexcept : GsSmallObject() {}
    GsRefCounted& operator=(const GsRefCounted&) noexcept { return *this; }
    virtual ~GsRefCounted() = default;

    void addRef() const noexcept { m_count.fetch_add(1); }
    void release() const noexcept {
        if (m_count.fetch_sub(1) == 1)
            delete this;
    }
    uint32_t refCount() const noexcept { return m_count.load(); }

private:
    mutable std::atomic<uint32_t> m_count{0};
};
