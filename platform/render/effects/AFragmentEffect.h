// Surface effect made from a graph of shade fragments. The graph is kept, not compiled: its faces show the shadows
// that fall on them, in the extra colour, and nothing else.
#pragma once

#include "render/device/IRenderEffect.h"
#include "render/fragments/FragmentGraph.h"

namespace VYR::Devices {

class StockEffect;

class AFragmentEffect : public ARenderEffect {
    VYR_INTERFACE(AFragmentEffect, ARenderEffect, L"AFragmentEffect")
    explicit AFragmentEffect(AVirtualDevice*);
    ~AFragmentEffect() override;
    /// The graph's inputs become the effect's parameters.
    bool Initialize(FragmentGraph* graph, AFragment* faceForward);
    void HashKey(const UString* name) { mHashName = name; }
    EffectInstance* CreateInstance() override;
    void Update(ADrawContext& context, EffectInstance* instance) override;
    void Terminate(ADrawContext& context) override;

private:
    AutoPtr<StockEffect> mDrawing;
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
