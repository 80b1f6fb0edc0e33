// Runs fragments and holds the drawing state between commands. Plain object of a view; draw thread.
#pragma once

#include <vector>

#include "render/device/AParameter.h"
#include "render/device/DeviceCodes.h"
#include "render/objects/AutoPtr.h"

namespace VYR::Graphics {

class ScriptInterpreter {
public:
    /// The format is that of temporary depth targets.
    ScriptInterpreter(ADrawContext*, EFormat depthFormat);
    ~ScriptInterpreter();
    ScriptInterpreter(const ScriptInterpreter&) = delete;
    ScriptInterpreter& operator=(const ScriptInterpreter&) = delete;

    void BeginFrame();
    /// Gives temporary targets back to the target cache.
    void EndFrame();
    ADrawContext* DrawContext() { return mContext.Get(); }
    /// Globals; "::gLODStrategy" exists from the start.
    AParameterSet* Parameters() { return mParameters.Get(); }
    /// Runs any kind at once. Outside a frame, temporary targets go back at its end.
    void RenderFragment(AFragment*);
    /// From the target cache, back at the frame's end. Null on failure.
    ATarget* TemporaryTarget(int width, int height, EFormat, int samples);
    /// Others of this frame may have it: it isn't read any more. Null does nothing.
    void Release(ATarget*);
    /// The caller keeps a temporary target and gives it back.
    void Keep(const ATarget*);
    EFormat DepthFormat() const { return mDepthFormat; }

    // State between commands, for the library's scripts and fragments.

    IRenderCamera* Camera() const { return mCamera.Get(); }
    void Camera(IRenderCamera*);
    ScriptPipeRenderer* Renderer() const { return mRenderer.Get(); }
    void Renderer(ScriptPipeRenderer*);
    void BindColor(ATarget*);
    void BindDepth(ATarget*);
    /// Fractions of the target, y from the top.
    void Viewport(const float4& fractions);

private:
    AutoPtr<ADrawContext> mContext;
    EFormat mDepthFormat;
    AutoPtr<AParameterSet> mParameters;
    AutoPtr<IRenderCamera> mCamera;
    AutoPtr<ScriptPipeRenderer> mRenderer;
    std::vector<AutoPtr<ATarget>> mTemporary;
    int mFrames = 0;
    int mRuns = 0;
};

} // namespace VYR::Graphics
