#include "styles/advancedMaterial.h"

#include "host/Spanlet.h"

#include <cstdint>

bool isAdvancedMaterialRegistered() {
    /// The drawing bridge lists materials by the FNV-1a hash of their lower-case name, low byte of each character
    /// first.
    static constexpr uint64_t kHash = [] {
        uint64_t hash = 0xcbf29ce484222325;
        for (const wchar_t* name = L"quor_advancedmaterial"; *name; ++name)
            for (const uint32_t byte : {uint32_t(*name) & 0xFF, uint32_t(*name) >> 8 & 0xFF})
                hash = (hash ^ byte) * 0x100000001b3;
        return hash;
    }();
    return Spanlet::global()->config()->hasEntry(kHash);
}
