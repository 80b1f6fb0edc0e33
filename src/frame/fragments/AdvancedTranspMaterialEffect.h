#pragma once

#include "render/effects/AFragmentEffect.h"

namespace VYR::Tessaro {

/// Surfaces that show nothing but the shadows on them: the more shadow falls on them, the less one sees through. One a
/// device. Draw thread.
class AdvancedTranspMaterialEffect final : public Devices::AFragmentEffect {
public:
    using AFragmentEffect::AFragmentEffect;
    Devices::EffectInstance* CreateInstance() override;
};

class AdvancedTranspMatEffectInstance final : public Devices::AFragmentEffectInstance {
public:
    using AFragmentEffectInstance::AFragmentEffectInstance;
    AdvancedTranspMatEffectInstance* Clone() override { return new AdvancedTranspMatEffectInstance(*this); }
};

} // namespace VYR::Tessaro

/// A new instance, in the colour of what it is put on; null when the render library lacks a part.
VYR::Objects::AutoPtr<VYR::Devices::EffectInstance>
acquireAdvancedTranspEffectInstance(VYR::Devices::AVirtualDevice& device);
