#pragma once

#include "render/Forward.h"

#include <cstddef>
#include <cstdint>
#include <type_traits>

/// The interned key for a name and a record of bytes: equal exactly when both are, so that caches compare pointers. A
/// record of odd length counts as if a zero byte followed. Any thread.
const VYR::Objects::UString* internBinaryKey(const VYR::Objects::UString* name, const void* record, size_t length);

/// For plain records without padding.
template <typename Record>
const VYR::Objects::UString* internRecordKey(const VYR::Objects::UString* name, const Record& record) {
    static_assert(std::has_unique_object_representations_v<Record>);
    return internBinaryKey(name, &record, sizeof record);
}

/// What tells rasterizer states apart.
struct GsRasterizerStateDescription {
    bool renditionModeIsNotOne = false;
    bool faceted = false;
    uint32_t mode = 1;
    uint32_t constant = 4;
    bool operator==(const GsRasterizerStateDescription&) const = default;
};
/// Packs the description without padding and answers the length, 10.
size_t writeRasterizerStateKey(uint8_t (&out)[10], const GsRasterizerStateDescription& description);
/// Key of a view's default rasterizer state.
const VYR::Objects::UString* defaultRasterizerStateKey(uint8_t flag);
