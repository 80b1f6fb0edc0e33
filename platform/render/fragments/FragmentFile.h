// Reads the fragment library file: UTF-8 text, one statement a line, words parted by blanks, texts in quotes.
// "fragment <name> script|graph|code <class>" opens a fragment, "end" closes it.
#pragma once

#include <functional>
#include <istream>

#include "render/fragments/AFragment.h"

namespace VYR::Graphics {

class FragmentFile {
public:
    using Find = std::function<AutoPtr<AFragment>(const UString* name)>;
    using Found = std::function<void(const UString* name, AFragment*)>;
    using Report = std::function<void(int line, const std::wstring& text)>;

    /// Hands out each whole fragment. A faulty one is reported and left out; false when there was any.
    static bool Read(std::istream&, const Find&, const Found&, const Report&);
};

} // namespace VYR::Graphics
