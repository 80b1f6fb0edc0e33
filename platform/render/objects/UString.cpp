/*
 * Finds or makes the one object for a text under a shared lock first, and numbers prefixes to make
 * unique names, which are interned as well.
 */
#include "render/objects/UString.h"

#include <memory>
#include <shared_mutex>

namespace VYR::Objects {

const UString* Intern(std::wstring_view text) {
    struct Table {
        std::shared_mutex mutex;
        std::unordered_map<std::wstring_view, std::unique_ptr<UString>> names;
    };
    static Table table;
    {
        std::shared_lock lock(table.mutex);
        if (auto found = table.names.find(text); found != table.names.end())
            return found->second.get();
    }
    std::unique_lock lock(table.mutex);
    // Another thread may have added the text between the two locks.
    if (auto found = table.names.find(text); found != table.names.end())
        return found->second.get();
    std::unique_ptr<UString> name(new UString(text));
    const UString* result = name.get();
    // The key views the object's own text, since the caller's may go away.
    table.names.emplace(result->Text(), std::move(name));
    return result;
}

const UString* UniqueStringTable::CreateUniqueName(std::wstring_view prefix) {
    std::lock_guard lock(mMutex);
    unsigned number = ++mCounters[Intern(prefix)];
    return Intern(std::wstring(prefix) + std::to_wstring(number));
}

} // namespace VYR::Objects
