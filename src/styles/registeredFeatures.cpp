#include "styles/registeredFeatures.h"

#include "host/Spanlet.h"

#include <cstdint>
#include <string_view>

namespace {

/// The drawing bridge lists features by the FNV-1a hash of their lower-case name, low byte of each character first.
constexpr uint64_t hashOf(std::wstring_view lowerCaseName) {
    uint64_t hash = 0xcbf29ce484222325;
    for (const wchar_t letter : lowerCaseName)
        for (const uint32_t byte : {uint32_t(letter) & 0xFF, uint32_t(letter) >> 8 & 0xFF})
            hash = (hash ^ byte) * 0x100000001b3;
    return hash;
}

} // namespace

bool isAdvancedMaterialRegistered() {
    static constexpr uint64_t kHash = hashOf(L"quor_advancedmaterial");
    return Spanlet::global()->config()->hasEntry(kHash);
}

bool areFullShadowsRegistered() {
    static constexpr uint64_t kHash = hashOf(L"quor_fullshadows");
    return Spanlet::global()->config()->hasEntry(kHash);
}
