/*
 * Holds what fragments have in common: parameter sets looked up by index or name, keywords, and
 * copying without connections or parent. The copy constructor rebuilds the inputs first, because
 * alias outputs are made from them. Leaving a graph is left to FragmentGraph, which also asks
 * WantsInput and IsInitialized before it runs a part; the defaults here let a part run and do
 * nothing.
 */
#include "render/fragments/AFragment.h"

#include <algorithm>

#include "render/device/AliasParameter.h"
#include "render/effects/ShadeFragment.h"
#include "render/fragments/AProcFragment.h"
#include "render/fragments/AScriptCallback.h"
#include "render/fragments/FragmentGraph.h"

namespace VYR::Devices {

// Takes owner, name and type from the input it stands for, so that input needs its owner before
// the alias is made. A null input gives an output without owner or name, of type kCountedObject.
AliasParameter::AliasParameter(InParameter* of)
    : OutParameter(of ? of->Owner() : nullptr, of ? of->Name() : nullptr, of ? of->Type() : int(kCountedObject)),
      mOf(of) {
    if (of)
        Feed(of);
    ReadOnly(true);
}
AliasParameter::~AliasParameter() = default;

AFragment::AFragment() : mInputs(new AParameterSet), mOutputs(new AParameterSet) {}

// Parent, feeders and last run id keep their defaults. The name comes through Name(), so the copy
// of an unnamed fragment stores the class name as its own.
AFragment::AFragment(const AFragment& other, WithoutParameters)
    : ARefCounted(other), IClone(other), NetObjectCountImpl<AFragment>(other), mInputs(new AParameterSet),
      mOutputs(new AParameterSet), mName(other.Name()), mKeywords(other.mKeywords), mType(other.mType),
      mNumeric(other.mNumeric), mDescription(other.mDescription) {}

AFragment::AFragment(const AFragment& other) : AFragment(other, WithoutParameters()) {
    for (int i = 0; i < other.mInputs->Count(); ++i) {
        AutoPtr<InParameter> input = new InParameter(*static_cast<InParameter*>((*other.mInputs)[i]));
        input->Owner(this);
        mInputs->Add(input.Get());
    }
    for (int i = 0; i < other.mOutputs->Count(); ++i) {
        auto* from = static_cast<OutParameter*>((*other.mOutputs)[i]);
        AutoPtr<OutParameter> output;
        // An alias has to point at the copy's input, so it is found by position: an alias of input
        // 1 becomes one of the new input 1. Naming it again keeps an output name that differs from
        // the input's.
        if (auto* alias = dynamic_cast<AliasParameter*>(from)) {
            int place = 0;
            while (place < other.mInputs->Count() && (*other.mInputs)[place] != alias->Of())
                ++place;
            output = new AliasParameter(static_cast<InParameter*>((*mInputs)[place]));
            output->Name(from->Name());
        } else {
            output = new OutParameter(*from);
            output->Owner(this);
        }
        mOutputs->Add(output.Get());
    }
}

AFragment::~AFragment() {
    // Others may hold the parameters for longer.
    for (int i = 0; i < mInputs->Count(); ++i)
        if (auto* input = static_cast<InParameter*>((*mInputs)[i]); input->Owner() == this)
            input->Owner(nullptr);
    // A graph's outputs belong to its parts, so those keep their owner.
    for (int i = 0; i < mOutputs->Count(); ++i)
        if (auto* output = static_cast<OutParameter*>((*mOutputs)[i]); output->Owner() == this)
            output->Owner(nullptr);
}

int AFragment::CurObjectCount() const { return NetObjectCountImpl<AFragment>::mNetObjectCount; }
const UString* AFragment::Name() const { return mName ? mName : ClassName(); }
void AFragment::Name(const UString* name) { mName = name; }
AParameter* AFragment::Parameter(AParameterSet* set, int index) { return (*set)[index]; }
InParameter* AFragment::Input(const UString* name) { return static_cast<InParameter*>((*mInputs)[name]); }
InParameter* AFragment::Input(int index) { return static_cast<InParameter*>((*mInputs)[index]); }
OutParameter* AFragment::Output(int index) { return static_cast<OutParameter*>((*mOutputs)[index]); }
OutParameter* AFragment::Output(const UString* name) { return static_cast<OutParameter*>((*mOutputs)[name]); }
bool AFragment::WantsInput(int) { return true; }
void AFragment::Dump() {}

// Null and repeated keywords are left out. Keywords are compared as pointers, so equal text must
// come as the same UString.
void AFragment::AddKeyword(const UString* keyword) {
    if (keyword && !HasKeyword(keyword))
        mKeywords.push_back(keyword);
}
bool AFragment::HasKeyword(const UString* keyword) const {
    return std::find(mKeywords.begin(), mKeywords.end(), keyword) != mKeywords.end();
}
// Remove may drop the last reference, so nothing touches the object after the call.
void AFragment::Detach() {
    if (mParent)
        mParent->Remove(this);
}

AProcFragment::~AProcFragment() = default;
AProcFragment* AProcFragment::Clone() { return new AProcFragment(*this); }
bool AProcFragment::Initialize() { return true; }
bool AProcFragment::IsInitialized() { return true; }
bool AProcFragment::Run(ScriptInterpreter*) { return true; }
bool AProcFragment::PostRun() { return true; }
void AProcFragment::Reserved1() {}

ShadeFragment::~ShadeFragment() = default;
ShadeFragment* ShadeFragment::Clone() { return new ShadeFragment(*this); }

} // namespace VYR::Devices
