// Surface effect made from a graph of shade fragments. The graph is kept, not compiled: its faces show the shadows
// that fall on them and nothing else.
#pragma once

#include "render/effects/IRenderEffect.h"
#include "render/fragments/FragmentGraph.h"

namespace VYR::Devices {

class AFragmentEffect : public ARenderEffect {
    VYR_INTERFACE(AFragmentEffect, ARenderEffect, L"AFragmentEffect")
    explicit AFragmentEffect(AVirtualDevice*);
    ~AFragmentEffect() override;
    /// The graph's inputs become the effect's parameters.
    bool Initialize(FragmentGraph* graph, AFragment* faceForward);
    void HashKey(const UString* name) { mHashName = name; }
    EffectInstance* CreateInstance() override;

private:
    AutoPtr<FragmentGraph> mGraph;
    AutoPtr<AFragment> mFaceForward;
    const UString* mHashName = nullptr;
};

class AFragmentEffectInstance : public EffectInstance {
    VYR_INTERFACE(AFragmentEffectInstance, EffectInstance, L"AFragmentEffectInstance")
    AFragmentEffectInstance(AFragmentEffect*, int number);
    ~AFragmentEffectInstance() override;
    AFragmentEffectInstance* Clone() override;
    bool IsTransparent(ADrawContext&, int traversalValue) override;
};

} // namespace VYR::Devices
