#pragma once

#include "common/GsRefCounted.h"

#include <cstdint>
#include <vector>

/// The markers that a host entity gives to everything it draws next, innermost last. One thread at a time.
class GsMarkerOverrideStack : public GsRefCounted {
public:
    /// An inactive entry takes the override back for a while.
    void push(int64_t marker, bool active) { m_entries.push_back({marker, active}); }
    /// The bottom entry, which overrides nothing, stays.
    void pop() {
        if (m_entries.size() > 1)
            m_entries.pop_back();
    }
    void clear() { m_entries.resize(1); }

    int64_t currentMarker() const noexcept { return m_entries.back().marker; }
    bool isActive() const noexcept { return m_entries.back().active; }
    size_t size() const noexcept { return m_entries.size(); }

private:
    struct Entry {
        int64_t marker = 0;
        bool active = false;
    };
    std::vector<Entry> m_entries{Entry()};
};
