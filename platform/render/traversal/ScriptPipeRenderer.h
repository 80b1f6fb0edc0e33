// Draws a world through a chain of agents given by name; value of renderer parameters. Draw thread.
#pragma once

#include <vector>

#include "render/device/AParameter.h"
#include "render/objects/AutoPtr.h"
#include "render/traversal/Pipeline.h"

namespace VYR::Graphics {

class ScriptPipeRenderer : public ARefCounted, public IClone {
    VYR_INTERFACE(ScriptPipeRenderer, ARefCounted, L"ScriptPipeRenderer")
    ScriptPipeRenderer();
    ScriptPipeRenderer(const ScriptPipeRenderer&);
    ~ScriptPipeRenderer() override;
    ScriptPipeRenderer* Clone() override;

    /// Comma-separated names. The same text again changes nothing; empty draws nothing.
    void AgentChain(const KString& names);
    const KString& AgentChain() const { return mChain; }
    /// Copied into every agent input of that name before each walk.
    void RenderParameter(const UString* name, const AParameter& value);
    /// The value last set, else the first agent input of the name, else null.
    AParameter* RenderParameter(const UString* name);
    void Render(ADrawContext&, IWorld*, IRenderCamera*);

private:
    void ResolveTargets();

    struct Setting {
        AutoPtr<AParameter> Value;
        std::vector<AParameter*> AgentInputs;
    };
    KString mChain;
    Pipeline mPipeline;
    std::vector<Setting> mSettings;
    AutoPtr<TraversalState> mState;
    bool mResolved = false;
};

/// The renderer of a fragment, made when it is first needed. A copy of the fragment gets one of its own.
class OwnRenderer {
public:
    OwnRenderer() = default;
    OwnRenderer(const OwnRenderer&) {}
    OwnRenderer& operator=(const OwnRenderer&) = delete;
    ScriptPipeRenderer& With(const KString& agents) {
        if (!mRenderer)
            mRenderer = new ScriptPipeRenderer;
        mRenderer->AgentChain(agents);
        return *mRenderer;
    }

private:
    AutoPtr<ScriptPipeRenderer> mRenderer;
};

} // namespace VYR::Graphics
