#include "render/effects/AFragmentEffect.h"

namespace VYR::Devices {

AFragmentEffect::AFragmentEffect(AVirtualDevice* device) : ARenderEffect(device) {}
AFragmentEffect::~AFragmentEffect() = default;

bool AFragmentEffect::Initialize(FragmentGraph* graph, AFragment* faceForward) {
    if (!graph)
        return false;
    mGraph = graph;
    mFaceForward = faceForward;
    for (int i = 0; i < graph->Inputs()->Count(); ++i) {
        const InParameter* input = graph->AFragment::Input(i);
        if (ParameterIndex(input->Name()) < 0)
            DeclareParameter(input->Name(), input->Type());
    }
    return true;
}

EffectInstance* AFragmentEffect::CreateInstance() { return new AFragmentEffectInstance(this, NextInstanceNumber()); }

AFragmentEffectInstance::AFragmentEffectInstance(AFragmentEffect* effect, int number)
    : EffectInstance(effect, number) {}
AFragmentEffectInstance::~AFragmentEffectInstance() = default;
AFragmentEffectInstance* AFragmentEffectInstance::Clone() { return new AFragmentEffectInstance(*this); }
bool AFragmentEffectInstance::IsTransparent(ADrawContext&, int) { return true; }

} // namespace VYR::Devices
