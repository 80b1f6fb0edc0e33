#pragma once

#include "render/objects/UString.h"

/// Under this name a render node has the style graph of its edges behind faces. Without one they don't show.
inline const VYR::Objects::UString* hiddenEdgeStyleName() {
    static const VYR::Objects::UString* const name = VYR::Objects::Intern(L"HiddenEdgeStyle");
    return name;
}
