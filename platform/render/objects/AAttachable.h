// Named values on nodes, items, meshes and contexts: plain, counted or owned ones. No lock: changed by its builder,
// then by the draw thread only.
#pragma once

#include "render/objects/ARefCounted.h"
#include "render/objects/SmallMemory.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace VYR::Objects {

class AAttachable {
public:
    AAttachable() = default;
    // Shares plain and counted values and leaves the owned ones out.
    AAttachable(const AAttachable& other);
    AAttachable& operator=(const AAttachable& other);
    ~AAttachable();

    void AddVoidAttachment(const UString* key, std::intptr_t value) { SetVoidAttachment(key, value); }
    void SetVoidAttachment(const UString* key, std::intptr_t value);
    template <class T>
    void AddVoidAttachment(const UString* key, T* value) {
        SetVoidAttachment(key, reinterpret_cast<std::intptr_t>(value));
    }
    template <class T>
    void SetVoidAttachment(const UString* key, T* value) {
        SetVoidAttachment(key, reinterpret_cast<std::intptr_t>(value));
    }
    std::intptr_t VoidAttachment(const UString* key) const;
    template <class T>
    T* PointerAttachment(const UString* key) const {
        return reinterpret_cast<T*>(VoidAttachment(key));
    }
    bool HasAttachment(const UString* key) const { return Find(key) != nullptr; }

    // Null is kept as present and empty.
    void AddRefCountedAttachment(const UString* key, ARefCounted* object) { SetRefCountedAttachment(key, object); }
    void SetRefCountedAttachment(const UString* key, ARefCounted* object);
    ARefCounted* RefCountedAttachment(const UString* key) const;

    void AddDeleteAttachment(const UString* key, std::unique_ptr<IDelete> object);
    IDelete* DeleteAttachment(const UString* key) const;

    void RemoveAttachment(const UString* key);

private:
    enum class Kind : std::uint8_t { Plain, Counted, Owned };
    struct Entry {
        const UString* key;
        Kind kind;
        union {
            std::intptr_t plain;
            ARefCounted* counted;
            IDelete* owned;
        };
    };
    const Entry* Find(const UString* key) const;
    void Put(const Entry& entry);
    static void Free(const Entry& entry);

    std::vector<Entry, SmallAllocator<Entry>> mEntries;
};

} // namespace VYR::Objects
