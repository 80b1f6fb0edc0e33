#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

/// From pointers to pointers, for great numbers of them: a search mostly touches one place in memory. Neither may be
/// null. The owner locks.
template <typename Key, typename Value>
class GsPointerMap {
public:
    /// Null when there is none.
    Value* find(const Key* key) const {
        if (m_entries.empty())
            return nullptr;
        size_t place = placeOf(key);
        while (m_entries[place].key && m_entries[place].key != key)
            place = next(place);
        return m_entries[place].value;
    }
    /// Adds or replaces.
    void set(const Key* key, Value* value) {
        if (4 * (m_count + 1) > 3 * m_entries.size())
            grow();
        size_t place = placeOf(key);
        while (m_entries[place].key && m_entries[place].key != key)
            place = next(place);
        m_count += !m_entries[place].key;
        m_entries[place] = {key, value};
    }
    void erase(const Key* key) {
        if (!find(key))
            return;
        size_t hole = placeOf(key);
        while (m_entries[hole].key != key)
            hole = next(hole);
        // Those behind it that had to give way to others move up.
        for (size_t place = next(hole); m_entries[place].key; place = next(place))
            if (distance(placeOf(m_entries[place].key), place) >= distance(hole, place))
                m_entries[std::exchange(hole, place)] = m_entries[place];
        m_entries[hole] = {};
        --m_count;
    }
    size_t size() const noexcept { return m_count; }

private:
    struct Entry {
        const Key* key = nullptr;
        Value* value = nullptr;
    };

    size_t next(size_t place) const { return (place + 1) & (m_entries.size() - 1); }
    size_t distance(size_t from, size_t to) const { return (to - from) & (m_entries.size() - 1); }
    size_t placeOf(const Key* key) const {
        return size_t(reinterpret_cast<uintptr_t>(key) * 0x9E3779B97F4A7C15 >> 20) & (m_entries.size() - 1);
    }
    void grow() {
        const std::vector<Entry> former =
            std::exchange(m_entries, std::vector<Entry>(m_entries.empty() ? 64 : 2 * m_entries.size()));
        m_count = 0;
        for (const Entry& entry : former)
            if (entry.key)
                set(entry.key, entry.value);
    }

    std::vector<Entry> m_entries; ///< a power of two
    size_t m_count = 0;
};
