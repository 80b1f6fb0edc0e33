#pragma once

#include "older/KV_Handle.h"
#include "older/KV_Values.h"

#include <array>

/// The 256 entries of a palette.
class KV_Palette_Data : public KV_Shared_Data {
public:
    struct Entry {
        uint8_t red = 0, green = 0, blue = 0, alpha = 0;
        int use_count = 0;
    };
    KV_Shared_Data* copy() const override { return new KV_Palette_Data(*this); }
    std::array<Entry, 256> entries;
};

class KV_Palette : public KV_Handle<KV_Palette_Data> {
public:
    using Entry = KV_Palette_Data::Entry;
    KV_Palette() : KV_Handle(new KV_Palette_Data) {}
    const Entry& entry(int index) const { return get()->entries[uint8_t(index)]; }
    /// Raises the entry's use count.
    void set_entry(int index, KV_RGB32 color);
    /// Index of the nearest colour, the lowest one on a tie.
    int closest_match(KV_RGB32 color, bool exactAllowed) const;
};

/// Evenly spaced colours for a palette.
class KV_Color_Cube {
public:
    KV_Color_Cube(int red, int green, int blue, double value) { resize(red, green, blue); }
    void resize(int red, int green, int blue);
    void validate() { m_size = m_levels[0] * m_levels[1] * m_levels[2]; }
    int first_index = 0;
    /// The number of entries, after `validate`.
    int size() const { return m_size; }
    /// From `first_index` on, blue fastest.
    void install(KV_Palette& palette) const;

private:
    int m_levels[3] = {0, 0, 0};
    int m_size = 0;
};
