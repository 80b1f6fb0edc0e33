#pragma once

#include "common/GsChangeCounter.h"
#include "common/GsPtr.h"
#include "common/GsRefCounted.h"

/// A value shared by all its copies until one of them writes, with the change stamp of the last write.
/// One owner writes a handle at a time; other handles may read the same value on other threads.
template <typename T>
class GsCopyOnWrite {
public:
    /// Shares the one default value of the type.
    GsCopyOnWrite() : m_part(defaultPart()) {}
    GsCopyOnWrite(const GsCopyOnWrite&) = default;
    GsCopyOnWrite(GsCopyOnWrite&&) = default;
    /// Counting references takes long, and often both hold the same value.
    GsCopyOnWrite& operator=(const GsCopyOnWrite& other) {
        m_stamp = other.m_stamp;
        if (!sharesWith(other))
            m_part = other.m_part;
        return *this;
    }
    GsCopyOnWrite& operator=(GsCopyOnWrite&&) = default;

    const T& operator*() const noexcept { return m_part->value; }
    const T* operator->() const noexcept { return &m_part->value; }

    /// The value for writing: copied first while others share it, and stamped.
    T& edit() {
        T& value = editUnstamped();
        m_stamp = GsChangeCounter::next();
        return value;
    }
    /// The same, but the stamp is only taken when somebody asks for it. For handles that one thread uses.
    T& editAndStampLater() {
        m_stamp = kDue;
        return editUnstamped();
    }
    T& editUnstamped() {
        if (m_part->refCount() > 1)
            m_part = new Part(m_part->value);
        return m_part->value;
    }

    /// Takes over the other's value; the stamp is renewed only when it really differs.
    void assignValue(const GsCopyOnWrite& other) {
        if (sharesWith(other))
            return;
        const uint64_t stamp = *this == other ? m_stamp : kDue;
        *this = other;
        m_stamp = stamp;
    }

    uint64_t stamp() const noexcept {
        if (m_stamp == kDue)
            m_stamp = GsChangeCounter::next();
        return m_stamp;
    }
    bool isShared() const noexcept { return m_part->refCount() > 1; }
    /// True when both hold the very same value object; equal values may live apart.
    bool sharesWith(const GsCopyOnWrite& other) const noexcept { return m_part == other.m_part; }
    /// Compares values; stamps don't count.
    friend bool operator==(const GsCopyOnWrite& a, const GsCopyOnWrite& b) {
        return a.sharesWith(b) || a.m_part->value == b.m_part->value;
    }

private:
    struct Part final : GsRefCounted {
        Part() = default;
        explicit Part(const T& other) : value(other) {}
        T value{};
    };
    /// Lives until the process ends, so that handles in static objects stay valid.
    static const GsPtr<Part>& defaultPart() {
        static const GsPtr<Part>& part = *new GsPtr<Part>(new Part);
        return part;
    }

    static constexpr uint64_t kDue = ~0ull;

    mutable uint64_t m_stamp = 0;
    GsPtr<Part> m_part;
};
