/*
 * Keeps a short unsorted list of keyed values and searches it from the front, comparing keys by
 * address. Setters build an entry that already has the reference or ownership it needs and pass it
 * to Put, which replaces or appends; Free is where that hold ends. Getters check the kind, so a
 * value stored as one kind reads as absent through the getter of another.
 */
#include "render/objects/AAttachable.h"

#include <utility>

namespace VYR::Objects {

AAttachable::AAttachable(const AAttachable& other) {
    for (const Entry& entry : other.mEntries) {
        // An owned object has one holder; a copied pointer would be deleted twice.
        if (entry.kind == Kind::Owned)
            continue;
        if (entry.kind == Kind::Counted && entry.counted)
            entry.counted->AddRef();
        mEntries.push_back(entry);
    }
}

AAttachable& AAttachable::operator=(const AAttachable& other) {
    if (this != &other) {
        // The old entries leave with the copy, after the new references are taken, so an object in
        // both lists never drops to count 0 in between.
        AAttachable copy(other);
        mEntries.swap(copy.mEntries);
    }
    return *this;
}

AAttachable::~AAttachable() {
    for (const Entry& entry : mEntries)
        Free(entry);
}

void AAttachable::Free(const Entry& entry) {
    if (entry.kind == Kind::Counted && entry.counted)
        entry.counted->ReleaseRef();
    else if (entry.kind == Kind::Owned && entry.owned)
        entry.owned->Delete();
}

const AAttachable::Entry* AAttachable::Find(const UString* key) const {
    for (const Entry& entry : mEntries)
        if (entry.key == key)
            return &entry;
    return nullptr;
}

void AAttachable::Put(const Entry& entry) {
    if (auto* old = const_cast<Entry*>(Find(entry.key))) {
        // The new entry is in place before the old one is let go, so a destructor that looks here
        // finds the new value.
        Entry replaced = std::exchange(*old, entry);
        Free(replaced);
    } else {
        if (mEntries.empty())
            mEntries.reserve(4); // what most nodes have
        mEntries.push_back(entry);
    }
}

void AAttachable::SetVoidAttachment(const UString* key, std::intptr_t value) {
    // The key isn't written again: others may look for theirs meanwhile, while a value has one user.
    if (auto* old = const_cast<Entry*>(Find(key)); old && old->kind == Kind::Plain) {
        old->plain = value;
        return;
    }
    Entry entry{key, Kind::Plain, {}};
    entry.plain = value;
    Put(entry);
}

// 0 also stands for a missing key or another kind; HasAttachment tells a stored 0 from a missing
// one.
std::intptr_t AAttachable::VoidAttachment(const UString* key) const {
    const Entry* entry = Find(key);
    return entry && entry->kind == Kind::Plain ? entry->plain : 0;
}

void AAttachable::SetRefCountedAttachment(const UString* key, ARefCounted* object) {
    // Comes before Put frees the old value: setting the same object again goes from 1 to 2 and
    // back to 1 instead of deleting it.
    if (object)
        object->AddRef();
    Entry entry{key, Kind::Counted, {}};
    entry.counted = object;
    Put(entry);
}

ARefCounted* AAttachable::RefCountedAttachment(const UString* key) const {
    const Entry* entry = Find(key);
    return entry && entry->kind == Kind::Counted ? entry->counted : nullptr;
}

void AAttachable::AddDeleteAttachment(const UString* key, std::unique_ptr<IDelete> object) {
    Entry entry{key, Kind::Owned, {}};
    entry.owned = object.release();
    Put(entry);
}

IDelete* AAttachable::DeleteAttachment(const UString* key) const {
    const Entry* entry = Find(key);
    return entry && entry->kind == Kind::Owned ? entry->owned : nullptr;
}

void AAttachable::RemoveAttachment(const UString* key) {
    const Entry* entry = Find(key);
    if (!entry)
        return;
    // Copied out because erase invalidates the pointer, and freed last so that the list is whole
    // when foreign code runs.
    Entry removed = *entry;
    mEntries.erase(mEntries.begin() + (entry - mEntries.data()));
    Free(removed);
}

} // namespace VYR::Objects
