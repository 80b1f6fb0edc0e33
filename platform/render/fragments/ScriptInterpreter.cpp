/*
 * Runs graphs, script fragments and procedures, and holds what their commands share: the camera,
 * the pipe renderer, the globals and the list of temporary targets. RenderFragment picks the way
 * to run by the fragment's kind and hands this interpreter on, so that a script's commands come
 * back to BindColor, TemporaryTarget and the rest. Each BeginFrame needs its EndFrame; the
 * outermost one returns the temporary targets to the cache and drops camera and renderer, while
 * the globals stay.
 */
#include "render/fragments/ScriptInterpreter.h"

#include "render/device/ADrawContext.h"
#include "render/device/ARenderCamera.h"
#include "render/device/AVirtualDevice.h"
#include "render/device/AliasParameter.h"
#include "render/device/Caches.h"
#include "render/fragments/AProcFragment.h"
#include "render/fragments/FragmentGraph.h"
#include "render/fragments/IScriptDebugHook.h"
#include "render/fragments/ScriptFragment.h"
#include "render/traversal/ScriptPipeRenderer.h"

namespace VYR::Graphics {

ScriptInterpreter::ScriptInterpreter(ADrawContext* context, EFormat depthFormat)
    : mContext(context), mDepthFormat(depthFormat), mParameters(new AParameterSet) {
    mParameters->Add(new AParameter(Intern(L"::gLODStrategy"), kCountedObject));
}
ScriptInterpreter::~ScriptInterpreter() = default;

void ScriptInterpreter::BeginFrame() { ++mFrames; }
// Frames nest: after two BeginFrame calls the first EndFrame just lowers the count from 2 to 1,
// and the second cleans up. With the count already at 0 it cleans up too, which RenderFragment
// relies on.
void ScriptInterpreter::EndFrame() {
    if (mFrames > 0)
        --mFrames;
    if (mFrames > 0)
        return;
    for (const AutoPtr<ATarget>& target : mTemporary)
        target->ReleaseToCache();
    mTemporary.clear();
    mCamera = nullptr;
    mRenderer = nullptr;
}

void ScriptInterpreter::RenderFragment(AFragment* fragment) {
    if (!fragment)
        return;
    AutoPtr<AFragment> held = fragment;
    // Taken before mRuns rises. A fragment run from inside another, or within a frame, leaves the
    // cleanup to the outer one, whose temporary targets may still be in use.
    const bool alone = mFrames == 0 && mRuns == 0;
    ++mRuns;
    IScriptDebugHook* hook = IScriptDebugHook::mDebugHook;
    if (auto* graph = dynamic_cast<FragmentGraph*>(fragment)) {
        graph->Interpret(this);
    } else if (auto* script = dynamic_cast<ScriptFragment*>(fragment)) {
        if (hook)
            hook->BeginFragment(fragment, this, nullptr);
        script->Render(this);
        if (hook)
            hook->EndFragment(fragment, this);
    } else if (auto* procedure = dynamic_cast<AProcFragment*>(fragment)) {
        if (procedure->IsInitialized() || procedure->Initialize()) {
            if (hook)
                hook->BeginProcedure(fragment, this);
            procedure->Run(this);
            if (hook)
                hook->EndFragment(fragment, this);
        }
    }
    --mRuns;
    if (alone)
        EndFrame();
}

ATarget* ScriptInterpreter::TemporaryTarget(int width, int height, EFormat format, int samples) {
    AVirtualDevice* device = mContext ? mContext->VirtualDevice() : nullptr;
    if (!device || width <= 0 || height <= 0)
        return nullptr;
    AutoPtr<ATarget> target = device->Caches()->Targets()->AcquireTarget(width, height, format, samples);
    if (target)
        mTemporary.push_back(target);
    return target.Get();
}

void ScriptInterpreter::Release(ATarget* target) {
    // Keep may drop the list's reference, so this one holds the target until the cache has it.
    // Once off the list, EndFrame can't give it back a second time.
    const AutoPtr<ATarget> held = target;
    Keep(target);
    if (held)
        held->ReleaseToCache();
}

void ScriptInterpreter::Keep(const ATarget* target) {
    std::erase_if(mTemporary, [target](const AutoPtr<ATarget>& each) { return each.Get() == target; });
}

void ScriptInterpreter::Camera(IRenderCamera* camera) { mCamera = camera; }
void ScriptInterpreter::Renderer(ScriptPipeRenderer* renderer) { mRenderer = renderer; }

void ScriptInterpreter::BindColor(ATarget* target) {
    AVirtualDevice* device = mContext ? mContext->VirtualDevice() : nullptr;
    if (!device)
        return;
    // A depth target of another size can't stay beside the new picture.
    ATarget* depth = device->DepthTarget();
    if (target && depth && (depth->Width() != target->Width() || depth->Height() != target->Height()))
        depth = nullptr;
    if (device->ColorTarget() != target || device->DepthTarget() != depth)
        device->SetTargets(1, target, depth);
    device->TargetsBound();
}

void ScriptInterpreter::BindDepth(ATarget* target) {
    AVirtualDevice* device = mContext ? mContext->VirtualDevice() : nullptr;
    if (!device || device->DepthTarget() == target)
        return;
    // Put back after SetTargets, so a change of depth target leaves the viewport as it was.
    const SBox2 view = device->Viewport();
    device->SetTargets(1, device->ColorTarget(), target);
    device->Viewport(view);
}

void ScriptInterpreter::Viewport(const float4& part) {
    AVirtualDevice* device = mContext ? mContext->VirtualDevice() : nullptr;
    if (!device)
        return;
    // z and w are a size, but the box wants edges: on 800 by 600, (0.5, 0, 0.5, 1) gives 400, 0,
    // 800, 600.
    const auto width = static_cast<float>(device->TargetWidth()), height = static_cast<float>(device->TargetHeight());
    device->Viewport(SBox2{part.x * width, part.y * height, (part.x + part.z) * width, (part.y + part.w) * height});
}

} // namespace VYR::Graphics
