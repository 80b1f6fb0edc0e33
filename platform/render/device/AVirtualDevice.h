// A drawing device: targets, states, clearing, copies. Owns its caches and its OpenGL context, which is current on the
// draw thread only. Caches, Caps and the plain queries answer on any thread.
#pragma once

#include "render/device/ACreationParameters.h"
#include "render/device/ADeviceCaps.h"
#include "render/device/DeviceStates.h"
#include "render/geometry/SBox.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

#include <memory>
#include <optional>
#include <vector>

namespace VYR::Devices {

class GLDevice;

// Told when device content is lost or reset. Callbacks may add and remove.
class DeviceEvents {
public:
    using Callback = void (*)(void* data);
    void Add(Callback callback, void* data);
    void Remove(Callback callback, void* data);
    void Fire();

private:
    std::vector<std::pair<Callback, void*>> mCallbacks;
};

class AVirtualDevice : public ARefCounted {
public:
    AVirtualDevice(const ACreationParameters& parameters, std::unique_ptr<GLDevice> gl);
    ~AVirtualDevice() override;

    const UString* ClassName() const override { return mParameters.ClassName; }
    const ACreationParameters& CreationParameters() const { return mParameters; }
    ADeviceCaps* Caps() { return mHasCaps ? &mCaps : nullptr; }
    int FeatureLevel() const { return mFeatureLevel; }
    int ThreadingMode() const { return mThreadingMode; } // 0 not told, 1 single, 2 multi
    DevCacheManager* Caches() { return mCaches.get(); }
    bool IsValid() const { return mValid; }
    // Frees all GL content; objects still referenced stay safe to release.
    void ShutDown();

    bool CanBeginFrame();
    void BeginFrame();
    void EndFrame();
    int FrameNumber() const { return mFrameNumber; }

    // Keeps references while bound; both may be null.
    void SetTargets(int count, ATarget* colour, ATarget* depth, bool = false, bool = true);
    void TargetsBound();
    ATarget* ColorTarget(int index = 0) { return index == 0 ? mColour.Get() : nullptr; }
    ATarget* DepthTarget() { return mDepth.Get(); }
    int TargetWidth() const;
    int TargetHeight() const;

    // The whole target, whatever viewport and scissor.
    void Clear(std::uint32_t flags, const float4& colour, float depth, int stencil);
    // Pixels, y down, second corner exclusive.
    void ClearRect(int x0, int y0, int x1, int y1, std::uint32_t flags, const float4& colour, float depth, int stencil);
    // Colour or depth of equal size and format.
    bool CopyTarget(ATarget* source, ATarget* destination);
    // A part of the same format and samples, unscaled; pixels, y down. False: nothing was copied.
    bool CopyPart(ATarget* source, int sourceX, int sourceY, int width, int height, ATarget* destination, int x, int y);

    void Viewport(const SBox2& rectangle);
    SBox2 Viewport() const { return mViewport; }
    void Scissor(const SBox2* rectangle);
    bool Scissor(SBox2& rectangle) const;
    // Active part and whole of the bound target, every edge + 0.5.
    SBox2 SubRectangle() const;
    SBox2 TargetRectangle() const;

    // A state holds until set again; null is the default.
    void SetDepthStencilState(ADepthStencilState* state, int = 0);
    ADepthStencilState* DepthStencilState() { return mDepthStencil.Get(); }
    void SetRasterizerState(ARasterizerState* state, int = 0);
    ARasterizerState* RasterizerState() { return mRasterizer.Get(); }
    void SetBlendState(ABlendState* state, int = 0);
    ABlendState* BlendState() { return mBlend.Get(); }
    // Keep the state and set the default; they nest.
    void SaveDepthStencil();
    void SaveRasterizer();
    void SaveBlend();
    void RestoreBlend(int);
    void RestoreRasterizer(int);
    void RestoreDepthStencil(int);
    ASamplerState* DefaultSamplerState() { return mDefaultSampler.Get(); }

    void Flush(int kind);
    // Gives the thread back to the host, with the context that it had there; from now on another thread may draw.
    void LeaveThread();

    DeviceEvents& Events() { return mEvents; }
    void DiagnosticObject(ARefCounted* object) { mDiagnosticObject = object; }
    // Debugger marks, and a log of them.
    void BeginEvent(const wchar_t* name);
    void EndEvent();
    void Marker(const KString& text);
    std::vector<KString> TakeMarkers() { return std::exchange(mMarkers, {}); }

    // For the library's own files.
    GLDevice* GL() const { return mGL.get(); }
    const ADepthStencilState& CurrentDepthStencil() const { return mDepthStencil ? *mDepthStencil : *mDefaultDepth; }
    const ARasterizerState& CurrentRasterizer() const { return mRasterizer ? *mRasterizer : *mDefaultRasterizer; }
    const ABlendState& CurrentBlend() const { return mBlend ? *mBlend : *mDefaultBlend; }

    // For tests: what the device answers or refuses.
    bool mHasCaps = true, mValid = true;
    int mFeatureLevel = 50, mThreadingMode = 0;
    FailureSwitch mFrameFailure, mCopyFailure;

private:
    ACreationParameters mParameters;
    ADeviceCaps mCaps;
    std::unique_ptr<GLDevice> mGL;
    std::unique_ptr<DevCacheManager> mCaches;
    DeviceEvents mEvents;
    int mFrameNumber = 0;

    AutoPtr<ATarget> mColour, mDepth;
    SBox2 mViewport{0, 0, 0, 0};
    std::optional<SBox2> mScissor;
    AutoPtr<ADepthStencilState> mDepthStencil, mDefaultDepth;
    AutoPtr<ARasterizerState> mRasterizer, mDefaultRasterizer;
    AutoPtr<ABlendState> mBlend, mDefaultBlend;
    std::vector<AutoPtr<ADepthStencilState>> mSavedDepth;
    std::vector<AutoPtr<ARasterizerState>> mSavedRasterizer;
    std::vector<AutoPtr<ABlendState>> mSavedBlend;
    AutoPtr<ASamplerState> mDefaultSampler;
    AutoPtr<ARefCounted> mDiagnosticObject;
    std::vector<KString> mMarkers;
};

} // namespace VYR::Devices
