// Colour sources of textured materials.
#pragma once

#include "render/effects/ShadeFragment.h"

namespace VYR::Utilities {

class ShadeFragment {
public:
    /// Function 0 or 3: texture with alpha; source 1 material colour, 2 vertex colour.
    static AutoPtr<Devices::ShadeFragment> GetBlendFragment(int blendFunction, int source);
    static void ApplyBlendFragmentValues(EffectInstance*, int blendFunction, const UString* fragment,
                                         const float4& color, TextureInstance*);
};

} // namespace VYR::Utilities
