#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

/// From pointers to pointers, for great numbers of them. Objects that lie side by side in memory are mostly asked for
/// one after the other: their entries lie side by side, too, so that few searches wait for memory. Neither pointer may
/// be null; keys lie at multiples of 8. The owner locks.
template <typename Key, typename Value>
class GsPointerMap {
public:
    /// Null when there is none.
    Value* find(const Key* key) const {
        return m_regions.empty() ? nullptr : reinterpret_cast<Value*>(*search(key).entry & kAddress);
    }
    /// Adds or replaces; answers the former value, null when there was none.
    Value* set(const Key* key, Value* value) {
        if (3 * (m_used + 1) > 2 * m_regions.size())
            grow();
        const uint64_t entry = offsetOf(key) << kAddressBits | reinterpret_cast<uintptr_t>(value);
        const Found found = search(key);
        if (const uint64_t former = std::exchange(*found.entry, entry))
            return reinterpret_cast<Value*>(former & kAddress);
        Region& region = m_regions[found.place];
        if (region.isFree()) {
            region.number = regionOf(key);
            ++m_used;
        }
        ++m_count;
        return nullptr;
    }
    void erase(const Key* key) {
        if (m_regions.empty())
            return;
        const Found found = search(key);
        if (!*found.entry)
            return;
        // The last entry of the region takes the free place: only its last record has room.
        size_t last = found.place;
        for (size_t place = last; !m_regions[place].isFree(); place = next(place))
            if (m_regions[place].number == regionOf(key))
                last = place;
        const int count = m_regions[last].count();
        *found.entry = m_regions[last].entries[count - 1];
        m_regions[last].entries[count - 1] = 0;
        --m_count;
        if (count == 1)
            release(last);
    }
    size_t size() const noexcept { return m_count; }

private:
    static constexpr int kAddressBits = 48;
    static constexpr uint64_t kAddress = (uint64_t(1) << kAddressBits) - 1;
    static constexpr int kRegionBits = 11; ///< a region holds a few entities of the usual sizes

    /// What is known of a piece of the memory, in one line of the cache. When there is more, further records of the
    /// region follow.
    struct alignas(64) Region {
        uint64_t number = 0;      ///< 0: free
        uint64_t entries[7] = {}; ///< a value's address, and above it where in the region its key lies

        bool isFree() const { return number == 0; }
        int count() const {
            int count = 0;
            while (count < 7 && entries[count])
                ++count;
            return count;
        }
    };
    struct Found {
        uint64_t* entry; ///< 0: there is none, and this is where it belongs
        size_t place;
    };

    static uint64_t regionOf(const Key* key) { return reinterpret_cast<uintptr_t>(key) >> kRegionBits; }
    static uint64_t offsetOf(const Key* key) {
        return (reinterpret_cast<uintptr_t>(key) & ((1 << kRegionBits) - 1)) >> 3;
    }
    // Neighbouring regions have neighbouring places, in one page of memory: to find a page takes longer than to read
    // from it. Where such a run meets another, all of it gives way to the places behind.
    static constexpr int kRunBits = 6;
    static constexpr size_t kStep = (size_t(1) << kRunBits) + 1; ///< odd: leads through all places
    static constexpr size_t kStepInverse = 0xFC0FC0FC0FC0FC1;
    static_assert(kStep * kStepInverse == 1);

    size_t next(size_t place) const { return (place + kStep) & (m_regions.size() - 1); }
    /// In steps.
    size_t distance(size_t from, size_t to) const { return (to - from) * kStepInverse & (m_regions.size() - 1); }
    size_t firstPlaceOf(uint64_t number) const {
        const uint64_t run = (number >> kRunBits) * 0x9E3779B97F4A7C15 >> 20;
        return size_t(run + number % (size_t(1) << kRunBits)) & (m_regions.size() - 1);
    }
    Found search(const Key* key) const {
        const uint64_t number = regionOf(key), offset = offsetOf(key);
        size_t place = firstPlaceOf(number);
        for (;; place = next(place)) {
            auto& region = const_cast<Region&>(m_regions[place]);
            if (region.isFree())
                return {region.entries, place};
            if (region.number != number)
                continue;
            for (uint64_t& entry : region.entries)
                if (!entry || entry >> kAddressBits == offset)
                    return {&entry, place};
        }
    }
    /// Those behind the place that had to give way to others move up.
    void release(size_t hole) {
        for (size_t place = next(hole); !m_regions[place].isFree(); place = next(place))
            if (distance(firstPlaceOf(m_regions[place].number), place) >= distance(hole, place))
                m_regions[std::exchange(hole, place)] = m_regions[place];
        m_regions[hole] = {};
        --m_used;
    }
    void grow() {
        const std::vector<Region> former =
            std::exchange(m_regions, std::vector<Region>(m_regions.empty() ? 64 : 2 * m_regions.size()));
        // From a free place on, so that the records of a region keep their order.
        size_t start = 0;
        while (start < former.size() && !former[start].isFree())
            ++start;
        for (size_t i = 0; i < former.size(); ++i) {
            const Region& region = former[(start + i * kStep) & (former.size() - 1)];
            if (region.isFree())
                continue;
            size_t place = firstPlaceOf(region.number);
            while (!m_regions[place].isFree())
                place = next(place);
            m_regions[place] = region;
        }
    }

    std::vector<Region> m_regions; ///< a power of two
    size_t m_used = 0;             ///< records with entries
    size_t m_count = 0;
};
