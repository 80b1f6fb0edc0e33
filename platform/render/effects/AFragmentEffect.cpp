/*
 * Turns a fragment graph into an effect with the graph's inputs as parameters, while a stock
 * effect that shows only shadows does the drawing. That helper is made with the effect, then
 * updated and terminated along with it.
 */
#include "render/effects/AFragmentEffect.h"

#include "render/effects/StockEffect.h"

namespace VYR::Devices {

AFragmentEffect::AFragmentEffect(AVirtualDevice* device)
    : ARenderEffect(device), mDrawing(new StockEffect(device, nullptr, StockEffect::Kind::ShadowsOnly)) {}
// Defined here because the header only declares StockEffect, which the pointer to it needs
// complete to let go of it.
AFragmentEffect::~AFragmentEffect() = default;

bool AFragmentEffect::Initialize(FragmentGraph* graph, AFragment* faceForward) {
    if (!graph)
        return false;
    mGraph = graph;
    mFaceForward = faceForward;
    for (int i = 0; i < graph->Inputs()->Count(); ++i) {
        const InParameter* input = graph->AFragment::Input(i);
        // An input whose name is already declared shares that parameter, which keeps its first
        // type.
        if (ParameterIndex(input->Name()) < 0)
            DeclareParameter(input->Name(), input->Type());
    }
    return true;
}

EffectInstance* AFragmentEffect::CreateInstance() { return new AFragmentEffectInstance(this, NextInstanceNumber()); }

void AFragmentEffect::Update(ADrawContext& context, EffectInstance* instance) {
    ARenderEffect::Update(context, instance);
    mDrawing->Show(context, instance);
}
void AFragmentEffect::Terminate(ADrawContext& context) {
    // The helper ends before the base, the reverse of Update.
    mDrawing->Terminate(context);
    ARenderEffect::Terminate(context);
}

AFragmentEffectInstance::AFragmentEffectInstance(AFragmentEffect* effect, int number)
    : EffectInstance(effect, number) {}
AFragmentEffectInstance::~AFragmentEffectInstance() = default;
AFragmentEffectInstance* AFragmentEffectInstance::Clone() { return new AFragmentEffectInstance(*this); }
bool AFragmentEffectInstance::IsTransparent(ADrawContext&, int) { return true; }

} // namespace VYR::Devices
