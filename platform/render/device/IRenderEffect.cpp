/*
 * Keeps the parameter declarations of an effect and gives each instance its own values for them.
 * The constructor of an instance walks the declarations and makes one AParameter for each, so a
 * later declaration doesn't reach instances that already exist. While drawing, Update lets the
 * system callbacks fill those parameters whose names they were registered for. An ARenderEffect
 * numbers its instances from one counter, new ones and copies alike.
 */
#include "render/device/IRenderEffect.h"

#include "render/device/ADrawContext.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/Caches.h"
#include "render/device/Sys.h"

namespace VYR::Devices {

AFragmentInstanceBase::AFragmentInstanceBase(const AFragmentInstanceBase& other)
    : ARefCounted(other), mName(other.mName), mStamp(other.mStamp) {
    // Each parameter becomes an object of its own; shared pointers would let a change in a clone
    // reach the original.
    for (int i = 0; i < other.mParameters.Count(); ++i)
        mParameters.Add(new AParameter(*other.mParameters[i]));
}

// --- Effect -------------------------------------------------------------------------------------------------------

int ARenderEffect::DeclareParameter(const UString* name, int type, int) {
    // A name declared twice gets two entries, and ParameterIndex finds the first.
    mDeclarations.push_back({name, type});
    return static_cast<int>(mDeclarations.size()) - 1;
}

int ARenderEffect::ParameterIndex(const UString* name) const {
    // Names are compared by address, so an equal text in another UString isn't found.
    for (std::size_t i = 0; i < mDeclarations.size(); ++i)
        if (mDeclarations[i].name == name)
            return static_cast<int>(i);
    return -1;
}

AVertexFormat* ARenderEffect::RequiredVertexFormat(EffectInstance*) {
    return FormatCache().Acquire(kPosition).Get(); // the cache keeps it
}
EffectInstance* ARenderEffect::CreateInstance() { return new EffectInstance(this, NextInstanceNumber()); }
void ARenderEffect::Activate(ADrawContext&, bool) { mActive = true; }
void ARenderEffect::Terminate(ADrawContext&) { mActive = false; }

void ARenderEffect::Update(ADrawContext& context, EffectInstance* instance) {
    if (!instance)
        return;
    for (const auto& [name, callback] : Sys::ShaderParameters().All())
        if (AParameter* parameter = instance->Parameter(name))
            callback(context, *parameter);
}

int ARenderEffect::GetPassCount(ADrawContext&) { return 1; }
void ARenderEffect::ActivatePass(ADrawContext&, int) {}

IRenderEffect* ARenderEffect::CloneEffect(AVirtualDevice* device) {
    // The clone is a plain ARenderEffect unless a derived class overrides this. Its instance
    // numbers start at 0 again and it begins inactive.
    auto* clone = new ARenderEffect(device);
    clone->mName = mName;
    clone->mDeclarations = mDeclarations;
    return clone;
}

// --- Instance -----------------------------------------------------------------------------------------------------

EffectInstance::EffectInstance(IRenderEffect* effect, int number) : mEffect(effect), mNumber(number) {
    // Null or another kind of effect leaves the set empty.
    if (const auto* declared = dynamic_cast<ARenderEffect*>(effect))
        for (const ARenderEffect::Declaration& value : declared->Declarations())
            mParameters.Add(new AParameter(value.name, value.type));
}

EffectInstance::EffectInstance(const EffectInstance& other)
    : AFragmentInstanceBase(other), ITextures(), IValueEquals<EffectInstance>(), IClone(), IDeviceResource(),
      AAttachable(other), NetObjectCountImpl<EffectInstance>(other), mEffect(other.mEffect), mNumber(other.mNumber) {
    // With an effect of another kind the copy keeps the original's number. The nested slot isn't
    // copied and starts null.
    if (auto* effect = dynamic_cast<ARenderEffect*>(mEffect.Get()))
        mNumber = effect->NextInstanceNumber();
}

EffectInstance::~EffectInstance() { Nested(nullptr); }

bool EffectInstance::IsDirty() const {
    for (int i = 0; i < mParameters.Count(); ++i)
        if (mParameters[i]->IsChanged())
            return true;
    return false;
}
bool EffectInstance::IsDirty(int index) const {
    const AParameter* parameter = mParameters[index];
    return parameter && parameter->IsChanged();
}
void EffectInstance::ClearDirty() {
    for (int i = 0; i < mParameters.Count(); ++i)
        mParameters[i]->ClearChanged();
}

void EffectInstance::Nested(EffectInstance* local) {
    // The new reference is taken before the old one is dropped, so setting the instance already
    // held can't destroy it. The exchange gives each old pointer to one caller only, so it is
    // released once even when two threads set the slot together.
    if (local)
        local->AddRef();
    if (EffectInstance* old = mNested.exchange(local))
        old->ReleaseRef();
}

AVertexFormat* EffectInstance::RequiredVertexFormat(const void*) {
    return mEffect ? mEffect->RequiredVertexFormat(this) : FormatCache().Acquire(kPosition).Get();
}
bool EffectInstance::IsTransparent(ADrawContext&, int) { return false; }
EffectInstance* EffectInstance::Clone() { return new EffectInstance(*this); }

} // namespace VYR::Devices
