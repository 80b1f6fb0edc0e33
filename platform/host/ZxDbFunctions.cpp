/*
 * Keeps a few settings of the whole process in plain statics, copies text styles out of their
 * records and packs memory blocks with zlib. A packed block is a BlockHeader followed by the zlib
 * stream; compress writes the header and decompress relies on it. Both are meant to be called
 * twice: with a null destination for the size, then with a buffer of that size.
 */
#include "host/ZxDbFunctions.h"

#include "host/ZxDbTextStyleTableRecord.h"

#include <cstdint>
#include <cstring>

#include <zlib.h>

namespace {

ZxDbEntity* regenEntity = nullptr;
int ignorePlotStyleSettings = 0;

// Built on first use, so it is ready even when called while other files' statics are still being
// set up.
std::wstring& materialFolder() {
    static std::wstring folder;
    return folder;
}

/// Begins every compressed block.
struct BlockHeader {
    uint64_t size, compressedSize;
};

} // namespace

void zxdbSetCurrentRegenEntity(ZxDbEntity* entityOrNull) { regenEntity = entityOrNull; }

int zxdbGetIgnorePlotStyleSettingsForFill() { return ignorePlotStyleSettings; }
void zxdbSetIgnorePlotStyleSettingsForFill(int value) { ignorePlotStyleSettings = value; }

bool zxdbGetSystemMatInstallPath(std::wstring& path) {
    if (materialFolder().empty())
        return false;
    path = materialFolder();
    return true;
}

void zxdbSetSystemMatInstallPath(std::wstring path) { materialFolder() = std::move(path); }

Quor::ErrorStatus fromZxDbTextStyle(ZxGiTextStyle& style, ZxDbObjectId textStyle) {
    ZxDbTextStyleTableRecord* record = nullptr;
    if (auto status = zxdbOpenObject(record, textStyle, ZxDbOpenMode::kForRead); status != Quor::ErrorStatus::eOk)
        return status;
    // Copied while the record is open; the status of closing it becomes the result.
    style = record->style;
    return record->close();
}

Quor::ErrorStatus ZxDbMemoryCompress(const void* source, size_t sourceSize, void* destination, size_t& size) {
    // An upper bound for data that doesn't shrink; the source isn't read for it, and the size
    // reported after packing is usually smaller.
    const size_t needed = sizeof(BlockHeader) + compressBound(sourceSize);
    if (!destination) {
        size = needed;
        return Quor::ErrorStatus::eOk;
    }
    // The subtraction below is unsigned: room for 10 bytes less a header of 16 would wrap to a
    // huge number.
    if (size < sizeof(BlockHeader))
        return Quor::ErrorStatus::eLimitReached;
    auto* out = static_cast<Bytef*>(destination);
    uLongf written = size - sizeof(BlockHeader);
    if (compress2(out + sizeof(BlockHeader), &written, static_cast<const Bytef*>(source), sourceSize, Z_BEST_SPEED) !=
        Z_OK)
        return Quor::ErrorStatus::eLimitReached;
    // The header comes last because the packed length is known only now. 60 packed bytes give a
    // size of 76.
    const BlockHeader header{sourceSize, written};
    // Copied bytewise, since the caller's buffer need not be aligned for 64-bit numbers.
    std::memcpy(out, &header, sizeof header);
    size = sizeof header + written;
    return Quor::ErrorStatus::eOk;
}

Quor::ErrorStatus ZxDbMemoryDecompress(const void* source, void* destination, size_t& size) {
    BlockHeader header;
    std::memcpy(&header, source, sizeof header);
    if (!destination) {
        size = header.size;
        return Quor::ErrorStatus::eOk;
    }
    if (size < header.size)
        return Quor::ErrorStatus::eLimitReached;
    // Goes in as the room available and comes back as the bytes unpacked, which must match the
    // header exactly.
    uLongf written = size;
    if (uncompress(static_cast<Bytef*>(destination), &written, static_cast<const Bytef*>(source) + sizeof header,
                   header.compressedSize) != Z_OK ||
        written != header.size)
        return Quor::ErrorStatus::eFailed;
    size = written;
    return Quor::ErrorStatus::eOk;
}
