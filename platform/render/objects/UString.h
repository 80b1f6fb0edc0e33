// Interned names: equal text, same object, for the life of the process. Any thread, also before main starts.
#pragma once

#include "render/Forward.h"

#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>

namespace VYR::Objects {

using KString = std::wstring;

class UString {
public:
    const KString& Text() const { return mText; }

    UString(const UString&) = delete;
    UString& operator=(const UString&) = delete;

private:
    friend const UString* Intern(std::wstring_view text);
    explicit UString(std::wstring_view text) : mText(text) {}

    KString mText;
};

const UString* Intern(std::wstring_view text);

// Gives names that it has not given before.
class UniqueStringTable {
public:
    const UString* CreateUniqueName(std::wstring_view prefix);

private:
    std::mutex mMutex;
    std::unordered_map<const UString*, unsigned> mCounters;
};

} // namespace VYR::Objects
