/*
 * Maps names to prototypes and hands out clones of them. The table has one reference to a counted
 * prototype or sole ownership of another, and Drop gives up just that hold.
 */
#include "render/objects/ClassFactory.h"

namespace VYR::Objects {

ClassFactory::~ClassFactory() {
    for (auto& [name, entry] : mEntries)
        Drop(entry.prototype);
}

void ClassFactory::Drop(IClone* prototype) {
    if (auto* counted = dynamic_cast<ARefCounted*>(prototype))
        counted->ReleaseRef();
    else
        delete prototype;
}

bool ClassFactory::Find(const UString* name) const {
    std::lock_guard lock(mMutex);
    return mEntries.contains(name);
}

IClone* ClassFactory::Create(const UString* name) {
    // Held through Clone, so that no other thread can remove the prototype meanwhile.
    std::lock_guard lock(mMutex);
    auto found = mEntries.find(name);
    return found == mEntries.end() ? nullptr : found->second.prototype->Clone();
}

bool ClassFactory::AddObject(const UString* name, const UString* superClass, const UString*, IClone* prototype) {
    if (!prototype)
        return false;
    auto* counted = dynamic_cast<ARefCounted*>(prototype);
    std::lock_guard lock(mMutex);
    // Taken before the outcome is known: a refused prototype with count 0 goes to 1, and Drop
    // takes it back to 0 and destroys it, while one held elsewhere survives.
    if (counted)
        counted->AddRef();
    if (name) {
        auto [place, added] = mEntries.try_emplace(name, Entry{prototype, superClass});
        if (added)
            return true;
        if (place->second.prototype == prototype && !counted)
            return false; // the table owns it already
    }
    Drop(prototype);
    return false;
}

void ClassFactory::RemoveObject(const UString* name) {
    IClone* prototype = nullptr;
    {
        std::lock_guard lock(mMutex);
        auto found = mEntries.find(name);
        if (found == mEntries.end())
            return;
        prototype = found->second.prototype;
        mEntries.erase(found);
    }
    // Outside the lock, since a destructor may run code of its own.
    Drop(prototype);
}

} // namespace VYR::Objects
