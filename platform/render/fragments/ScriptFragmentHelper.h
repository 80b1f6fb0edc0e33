// Builds and wraps fragment graphs. Draw thread, or any when nothing is shared.
#pragma once

#include "render/fragments/FragmentGraph.h"

namespace VYR::Utilities {

/// Tells which effects to append to a picture.
struct GraphBuildState {
    std::uint32_t AmbientOcclusion = 0, AmbientOcclusionGate = 1;
    std::uint8_t Posterize = 0;
    std::uint32_t Reserved1 = 0, Fxaa = 0;
    std::uint64_t Reserved2 = 0;
    float EffectRadius = 0;
    std::uint8_t Sketch = 0;
    std::uint32_t ValueA = 0;
    std::uint8_t SwitchA = 0, Tint = 0, Reserved3 = 0;
    std::uint32_t Reserved4 = 0, Contrast = 0, Fxaa2 = 0;
    static constexpr std::uint8_t kOutOfFocus = 2; ///< of the blur: only what is nearer or farther than the middle
    std::uint8_t Blur = 0, Bloom = 0;
    float NormalScale = 0, DepthScale = 0;
};

class ScriptFragmentHelper {
public:
    static AutoPtr<AFragment> AcquireFragment(const UString* name);
    static AutoPtr<FragmentGraph> MakeRenderingGraph(const GraphBuildState&);
    /// Always a new graph whose output 0 is the picture with the effects asked for.
    static AutoPtr<FragmentGraph> AppendNPRGraph(const GraphBuildState&, AFragment* base, AFragment* none);
    /// New graph of that name with all outputs of the fragment.
    static AutoPtr<FragmentGraph> FragmentToFragmentGraph(AFragment*, const UString* name);
    /// The fragment then draws into a temporary target.
    static void SetFinalToNULL(AFragment*);
};

} // namespace VYR::Utilities
