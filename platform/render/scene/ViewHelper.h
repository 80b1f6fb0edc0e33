// Boxes of worlds and cameras that fit them.
#pragma once

#include "render/geometry/SBox.h"

namespace VYR::Utilities {

class ViewHelper {
public:
    /// Union of the node boxes without nodes whose flag word has a bit of the mask; 0x10000000 leaves the non-spatial
    /// nodes out. Force skips cached boxes.
    static SBox3 GetWorldBox(double tolerance, std::uint32_t mask, IWorld* world, bool force = false);
    /// Orthographic projection that encloses the box, which is given in view space.
    static void FitToBox(ARenderCamera*, const SBox3& box);
};

class SymbolSetHelper {
public:
    static AutoPtr<ARefCounted> CreateUniformAtlas(AVirtualDevice*, int entries, const UString* shape);
};

} // namespace VYR::Utilities
