#pragma once

#include <algorithm>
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
        if (m_regions.empty())
            return nullptr;
        for (const uint64_t entry : m_regions[placeOf(regionOf(key))].entries)
            if (entry >> kAddressBits == offsetOf(key))
                return reinterpret_cast<Value*>(entry & kAddress);
        return nullptr;
    }
    /// Adds or replaces.
    void set(const Key* key, Value* value) {
        if (4 * (m_used + 1) > 3 * m_regions.size())
            grow();
        Region& region = m_regions[placeOf(regionOf(key))];
        if (region.entries.empty()) {
            region.number = regionOf(key);
            region.entries.reserve(4);
            ++m_used;
        }
        const uint64_t entry = offsetOf(key) << kAddressBits | reinterpret_cast<uintptr_t>(value);
        const auto same = [&](uint64_t other) { return other >> kAddressBits == offsetOf(key); };
        if (const auto found = std::ranges::find_if(region.entries, same); found != region.entries.end()) {
            *found = entry;
            return;
        }
        region.entries.push_back(entry);
        ++m_count;
    }
    void erase(const Key* key) {
        if (m_regions.empty())
            return;
        size_t hole = placeOf(regionOf(key));
        std::vector<uint64_t>& entries = m_regions[hole].entries;
        const size_t erased = std::erase_if(
            entries, [&](uint64_t entry) { return entry >> kAddressBits == offsetOf(key); });
        m_count -= erased;
        if (erased == 0 || !entries.empty())
            return;
        // Those behind it that had to give way to others move up.
        for (size_t place = next(hole); !m_regions[place].entries.empty(); place = next(place))
            if (distance(firstPlaceOf(m_regions[place].number), place) >= distance(hole, place))
                std::swap(m_regions[std::exchange(hole, place)], m_regions[place]);
        m_regions[hole] = {};
        --m_used;
    }
    size_t size() const noexcept { return m_count; }

private:
    static constexpr int kAddressBits = 48;
    static constexpr uint64_t kAddress = (uint64_t(1) << kAddressBits) - 1;
    static constexpr int kRegionBits = 11; ///< a region holds a few entities of the usual sizes

    /// What is known of a piece of the memory; free while it has no entries.
    struct Region {
        uint64_t number = 0;
        std::vector<uint64_t> entries; ///< a value's address, and above it where in the region its key lies
    };

    static uint64_t regionOf(const Key* key) { return reinterpret_cast<uintptr_t>(key) >> kRegionBits; }
    static uint64_t offsetOf(const Key* key) {
        return (reinterpret_cast<uintptr_t>(key) & ((1 << kRegionBits) - 1)) >> 3;
    }
    size_t next(size_t place) const { return (place + 1) & (m_regions.size() - 1); }
    size_t distance(size_t from, size_t to) const { return (to - from) & (m_regions.size() - 1); }
    size_t firstPlaceOf(uint64_t number) const {
        return size_t(number * 0x9E3779B97F4A7C15 >> 20) & (m_regions.size() - 1);
    }
    /// The region's place, or the free one that it would take.
    size_t placeOf(uint64_t number) const {
        size_t place = firstPlaceOf(number);
        while (!m_regions[place].entries.empty() && m_regions[place].number != number)
            place = next(place);
        return place;
    }
    void grow() {
        std::vector<Region> former =
            std::exchange(m_regions, std::vector<Region>(m_regions.empty() ? 64 : 2 * m_regions.size()));
        for (Region& region : former)
            if (!region.entries.empty())
                m_regions[placeOf(region.number)] = std::move(region);
    }

    std::vector<Region> m_regions; ///< a power of two
    size_t m_used = 0;             ///< regions with entries
    size_t m_count = 0;
};
