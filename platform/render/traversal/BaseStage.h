// One pass over a world with settings by name. Draw thread.
#pragma once

#include "render/device/AParameter.h"
#include "render/objects/AutoPtr.h"
#include "render/traversal/Pipeline.h"

namespace VYR::Graphics {

class IStage : public ARefCounted {
    VYR_INTERFACE(IStage, ARefCounted, L"IStage")
    virtual int Run(double time, void* data) = 0;
};

class BaseStage : public IStage {
    VYR_INTERFACE(BaseStage, IStage, L"BaseStage")
    explicit BaseStage(AVirtualDevice*);
    ~BaseStage() override;

    AParameterSet* Inputs() const { return mInputs.Get(); }
    /// The stage's own context.
    ADrawContext* DrawContext() const { return mContext.Get(); }
    int Run(double time, void* data) override;

protected:
    /// Value of an input, or null.
    AParameter* Setting(const UString* name) const;
    /// Makes the chain that "List of Agent Strings" asks for, when it changed.
    void PrepareAgents();

    Pipeline mPipeline;

private:
    AutoPtr<AParameterSet> mInputs;
    AutoPtr<ADrawContext> mContext;
    std::vector<KString> mAgentNames;
};

} // namespace VYR::Graphics
