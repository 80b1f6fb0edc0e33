// One step of a walk. Owned by its list and destroyed with Delete.
#pragma once

#include "render/device/AParameter.h"
#include "render/objects/AutoPtr.h"
#include "render/objects/IBaseInterface.h"
#include "render/objects/SceneFlags.h"
#include "render/scene/TraversalState.h"

namespace VYR::Graphics {

class AAgent : public IBaseInterface, public IClone, public IDelete {
    VYR_INTERFACE(AAgent, IBaseInterface, L"AAgent")
    AAgent();
    ~AAgent() override;

    /// Once per pass, in list order. True: the agent is given group nodes too.
    virtual bool BeginPass(ADrawContext&, IWorld*, bool);
    /// Per node, in list order, until a verdict other than Continue.
    virtual int ProcessItems(ADrawContext&, TraversalState&, void*);
    /// Whether nodes within the box may be wanted at all. False spares the walk the whole of a spatial cell.
    virtual bool WantsBox(ADrawContext&, const SBox3&, void*) { return true; }
    /// Before the nodes of a spatial cell that stands where its world does.
    virtual void EnterCell(ADrawContext&, ASpatialCell&) {}
    /// Draws what was kept so far. Before an element that covers all earlier ones, and before the pass ends.
    virtual void FinishItems(ADrawContext&) {}
    virtual void EndPass(ADrawContext&, IWorld*, DrawContextPool&);
    virtual void EndPass(ADrawContext&, IWorld*);
    virtual TraversalStateArray GetDeferred(ADrawContext&, DrawContextPool&);
    virtual AutoPtr<TraversalState> GetDeferred(ADrawContext&);

    /// A clone has its inputs at their defaults.
    AAgent* Clone() override = 0;

    AParameterSet* Inputs() const { return mInputs.Get(); }
    AParameterSet* Outputs() const { return mOutputs.Get(); }
    void Inputs(AParameterSet*);
    void Outputs(AParameterSet*);

private:
    AutoPtr<AParameterSet> mInputs, mOutputs;
};

} // namespace VYR::Graphics
