// Base of all fragments: a step of a frame, a style or a shader with named inputs and outputs.
// Built on any thread, each thread on its own copy; run on the draw thread.
#pragma once

#include <memory>
#include <vector>

#include "render/device/AParameter.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Devices {

class AFragment : public ARefCounted, public IClone, public NetObjectCountImpl<AFragment> {
    VYR_INTERFACE(AFragment, ARefCounted, L"AFragment")
    AFragment();
    /// Own parameters, keywords and properties; no connections, no parent.
    AFragment(const AFragment&);
    ~AFragment() override;
    int CurObjectCount() const override;

    virtual const UString* Name() const;
    virtual void Name(const UString*);
    virtual InParameter* Input(const UString* name);
    /// Asked, in input order, before what feeds that input is run; the inputs before it are ready by then.
    virtual bool WantsInput(int index);
    AFragment* Clone() override = 0;
    virtual void Dump();

    InParameter* Input(int index);
    /// Output 0 is the picture.
    OutParameter* Output(int index);
    OutParameter* Output(const UString* name);
    AParameterSet* Inputs() { return mInputs.Get(); }
    AParameterSet* Outputs() { return mOutputs.Get(); }
    AParameter* EffectiveInput(int index) { return Parameter(mInputs.Get(), index); }
    AParameter* EffectiveOutput(int index) { return Parameter(mOutputs.Get(), index); }

    void AddKeyword(const UString*);
    bool HasKeyword(const UString*) const;
    int FragmentType() const { return mType; }
    void FragmentType(int type) { mType = type; }
    int NumericProperty() const { return mNumeric; }
    void NumericProperty(int value) { mNumeric = value; }
    const KString& Description() const { return mDescription; }
    void Description(const KString& text) { mDescription = text; }

    /// Graph that holds this as a part.
    FragmentGraph* Parent() const { return mParent; }
    /// Takes it out of its graph and cuts its connections. Keep a reference while doing so.
    void Detach();

protected:
    /// Copies everything but the parameters.
    struct WithoutParameters {};
    AFragment(const AFragment&, WithoutParameters);

private:
    friend class FragmentGraph;
    static AParameter* Parameter(AParameterSet*, int index);

    AutoPtr<AParameterSet> mInputs, mOutputs;
    const UString* mName = nullptr;
    std::vector<const UString*> mKeywords;
    int mType = 0;
    int mNumeric = 0;
    KString mDescription;
    FragmentGraph* mParent = nullptr;
    /// What feeds this while no graph holds both yet.
    std::vector<AutoPtr<AFragment>> mFeeders;
    std::uint64_t mLastRun = 0;
};

} // namespace VYR::Devices
