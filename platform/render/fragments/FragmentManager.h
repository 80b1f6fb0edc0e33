// Prototypes of the fragment library file. One for the process; any thread.
#pragma once

#include <unordered_map>

#include "render/fragments/AFragment.h"

namespace VYR::Graphics {

class FragmentManager {
public:
    FragmentManager();
    ~FragmentManager();
    FragmentManager(const FragmentManager&) = delete;
    FragmentManager& operator=(const FragmentManager&) = delete;

    /// New deep copy; null when the name is unknown.
    AutoPtr<AFragment> LoadFragment(const UString* name);
    /// Replaces what was loaded. A missing or damaged file leaves an empty or shorter table and is reported through
    /// Sys::Warning; false then.
    bool LoadLibrary(const KString& path);

private:
    std::unordered_map<const UString*, AutoPtr<AFragment>> mTable;
};

} // namespace VYR::Graphics
