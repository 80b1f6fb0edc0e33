#pragma once

#include "common/GsChangeCounter.h"

/// A value with the change stamp of its last real change. Whoever derives something from it compares stamps.
template <typename T>
struct GsStamped {
    T value{};
    uint64_t stamp = 0;

    operator const T&() const noexcept { return value; }
    /// Only the values count.
    friend bool operator==(const GsStamped& a, const GsStamped& b) { return a.value == b.value; }

    /// Stores a differing value with a new stamp. The counter advances in any case.
    bool set(const T& other) {
        return set(other, [](const T& a, const T& b) { return a == b; });
    }
    template <typename Same>
    bool set(const T& other, Same same) {
        const uint64_t next = GsChangeCounter::next();
        if (same(value, other))
            return false;
        value = other;
        stamp = next;
        return true;
    }
};
