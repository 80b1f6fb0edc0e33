/*
 * Keeps the drawing state of a device and checks requests before they reach the OpenGL layer.
 * Targets, viewport, scissor and states are remembered here, so they can be queried even when
 * there is no mGL; calls that need it then do nothing or return false. After SetTargets,
 * TargetsBound has to run to fit the viewport to the new size and drop the old scissor. ShutDown
 * ends all this for good, and the destructor runs it too.
 */
#include "render/device/AVirtualDevice.h"

#include "render/device/ASimpleTexture.h"
#include "render/device/Caches.h"
#include "render/opengl/GLDevice.h"
#include "render/opengl/GLFormats.h"

#include <algorithm>

namespace VYR::Devices {

EFormat ADeviceCaps::GetCompatibleFormat(EFormat format, int usage, int, int) const {
    {
        // The lock covers only mAnswers; what follows depends on the arguments alone.
        std::lock_guard lock(mMutex);
        if (auto found = mAnswers.find({format, usage}); found != mAnswers.end())
            return found->second;
    }
    const GLFormat known = FindFormat(format);
    // Depth is tested before colour, so it decides when both bits are set. Neither use swaps in
    // another format: it is this one or none.
    if (usage & kUseDepth)
        return IsDepth(format) ? format : kNoFormat;
    if (usage & kUseColor)
        return known.renderable ? format : kNoFormat;
    // For sampling alone a near format will do: kBgr8 becomes kBgra8, while kRgb8 and formats
    // without storage become kRgba8.
    if (format == kBgr8)
        return kBgra8;
    return format == kRgb8 || !known.storage ? kRgba8 : format;
}

// Overrides the rules of GetCompatibleFormat, but only for exactly these usage bits.
void ADeviceCaps::CompatibleFormat(EFormat format, int usage, EFormat answer) {
    std::lock_guard lock(mMutex);
    mAnswers[{format, usage}] = answer;
}

// Candidates go from most to least wanted. The result is the compatible format, which can differ
// from the candidate: kBgr8 for sampling alone yields kBgra8, unless an answer was set for it.
EFormat ADeviceCaps::BestFormat(const EFormat* candidates, int count, int usage) const {
    for (int i = 0; i < count; ++i)
        if (const EFormat format = GetCompatibleFormat(candidates[i], usage))
            return format;
    return kNoFormat;
}

void DeviceEvents::Add(Callback callback, void* data) { mCallbacks.emplace_back(callback, data); }
// Takes out every equal pair, so one call undoes repeated adds.
void DeviceEvents::Remove(Callback callback, void* data) { std::erase(mCallbacks, std::pair(callback, data)); }
void DeviceEvents::Fire() {
    // Callbacks may change the list, which would invalidate the iteration, so a copy is walked.
    // The search skips entries removed meanwhile, whose data may be gone; entries added meanwhile
    // wait for the next Fire.
    const auto callbacks = mCallbacks;
    for (const auto& entry : callbacks)
        if (std::find(mCallbacks.begin(), mCallbacks.end(), entry) != mCallbacks.end())
            entry.first(entry.second);
}

AVirtualDevice::AVirtualDevice(const ACreationParameters& parameters, std::unique_ptr<GLDevice> gl)
    : mParameters(parameters), mGL(std::move(gl)), mDefaultDepth(new ADepthStencilState(nullptr)),
      mDefaultRasterizer(new ARasterizerState(nullptr)), mDefaultBlend(new ABlendState(nullptr)),
      mDefaultSampler(new ASamplerState) {
    mCaps.mDeviceType = parameters.DeviceType;
    if (mGL) {
        mCaps.mLargestWidth = mCaps.mLargestHeight = mGL->mMaxSize;
        mCaps.mMultisampleLevels = mGL->mSampleCounts;
    }
    // Comes last, as the caches get this device and may find its caps and mGL in place.
    mCaches = std::make_unique<DevCacheManager>(this);
}

AVirtualDevice::~AVirtualDevice() { ShutDown(); }

void AVirtualDevice::ShutDown() {
    mValid = false;
    mColour = nullptr;
    mDepth = nullptr;
    mDiagnosticObject = nullptr;
    // The caches let go of their content while the GL device still exists; only then is that
    // destroyed. The manager itself stays, so Caches() doesn't turn null and a second call does no
    // harm.
    mCaches->Clear();
    mGL.reset();
}

bool AVirtualDevice::CanBeginFrame() { return mValid && mGL && !mFrameFailure.Fails(); }
void AVirtualDevice::BeginFrame() {}
void AVirtualDevice::EndFrame() { Flush(0); }

void AVirtualDevice::SetTargets(int, ATarget* colour, ATarget* depth, bool, bool) {
    // Counts bindings of at least one target, not BeginFrame calls; unbinding both leaves the
    // number as it is.
    if (colour || depth)
        ++mFrameNumber;
    mColour = colour;
    mDepth = depth;
    if (mGL)
        mGL->Bind(colour, depth);
}

void AVirtualDevice::TargetsBound() {
    Viewport({0, 0, static_cast<float>(TargetWidth()), static_cast<float>(TargetHeight())});
    mScissor.reset();
}

// The colour target decides the size, the depth target only without one; 0 when nothing is bound.
int AVirtualDevice::TargetWidth() const { return mColour ? mColour->Width() : mDepth ? mDepth->Width() : 0; }
int AVirtualDevice::TargetHeight() const { return mColour ? mColour->Height() : mDepth ? mDepth->Height() : 0; }

void AVirtualDevice::Clear(std::uint32_t flags, const float4& colour, float depth, int stencil) {
    if (mGL)
        mGL->Clear(flags, colour, depth, stencil, nullptr);
}

void AVirtualDevice::ClearRect(int x0, int y0, int x1, int y1, std::uint32_t flags, const float4& colour, float depth,
                               int stencil) {
    // Clipped to the target: on 100 x 100, corners (-10, 20) and (50, 200) become (0, 20) and (50,
    // 100). If nothing is left, no clear is made.
    const int rectangle[4] = {std::max(x0, 0), std::max(y0, 0), std::min(x1, TargetWidth()),
                              std::min(y1, TargetHeight())};
    if (mGL && rectangle[0] < rectangle[2] && rectangle[1] < rectangle[3])
        mGL->Clear(flags, colour, depth, stencil, rectangle);
}

bool AVirtualDevice::CopyTarget(ATarget* source, ATarget* destination) {
    if (mCopyFailure.Fails() || !mGL || !source || !destination || source->Width() != destination->Width() ||
        source->Height() != destination->Height() || source->Format() != destination->Format())
        return false;
    // A target copied onto itself already has the right content, so that counts as success.
    return source == destination || mGL->Copy(*source, *destination);
}

bool AVirtualDevice::CopyPart(ATarget* source, int sourceX, int sourceY, int width, int height, ATarget* destination,
                              int x, int y) {
    // Parts are refused, not clipped: width 30 at x 80 ends at 110 and doesn't fit a target 100
    // wide.
    const auto holds = [&](const ATarget& target, int left, int top) {
        return left >= 0 && top >= 0 && left + width <= target.Width() && top + height <= target.Height();
    };
    if (mCopyFailure.Fails() || !mGL || !source || !destination || source == destination || width <= 0 || height <= 0 ||
        source->Format() != destination->Format() || !holds(*source, sourceX, sourceY) || !holds(*destination, x, y))
        return false;
    return mGL->CopyPart(*source, sourceX, sourceY, width, height, *destination, x, y);
}

void AVirtualDevice::Viewport(const SBox2& rectangle) {
    mViewport = rectangle;
    if (mGL)
        mGL->Viewport(rectangle);
}
void AVirtualDevice::Scissor(const SBox2* rectangle) {
    // Stored by value, so the caller's box needn't outlive the call; null removes the scissor.
    mScissor = rectangle ? std::optional<SBox2>(*rectangle) : std::nullopt;
}
bool AVirtualDevice::Scissor(SBox2& rectangle) const {
    // Without a scissor the caller's box is left untouched.
    if (mScissor)
        rectangle = *mScissor;
    return mScissor.has_value();
}
SBox2 AVirtualDevice::SubRectangle() const { return TargetRectangle(); }
SBox2 AVirtualDevice::TargetRectangle() const {
    // A 640 x 480 target gives {0.5, 0.5, 640.5, 480.5}.
    return {0.5f, 0.5f, static_cast<float>(TargetWidth()) + 0.5f, static_cast<float>(TargetHeight()) + 0.5f};
}

void AVirtualDevice::SetDepthStencilState(ADepthStencilState* state, int) { mDepthStencil = state; }
void AVirtualDevice::SetRasterizerState(ARasterizerState* state, int) { mRasterizer = state; }
void AVirtualDevice::SetBlendState(ABlendState* state, int) { mBlend = state; }

// Moves the reference onto the stack and leaves null, which CurrentDepthStencil reads as the
// default. Each kind of state has its own stack, so saves of different kinds needn't be restored
// in step.
void AVirtualDevice::SaveDepthStencil() { mSavedDepth.push_back(std::exchange(mDepthStencil, nullptr)); }
void AVirtualDevice::SaveRasterizer() { mSavedRasterizer.push_back(std::exchange(mRasterizer, nullptr)); }
void AVirtualDevice::SaveBlend() { mSavedBlend.push_back(std::exchange(mBlend, nullptr)); }

namespace {
template <class T>
void TakeBack(std::vector<AutoPtr<T>>& saved, AutoPtr<T>& current) {
    // A restore without a matching save keeps the current state.
    if (saved.empty())
        return;
    current = std::move(saved.back());
    saved.pop_back();
}
} // namespace

void AVirtualDevice::RestoreBlend(int) { TakeBack(mSavedBlend, mBlend); }
void AVirtualDevice::RestoreRasterizer(int) { TakeBack(mSavedRasterizer, mRasterizer); }
void AVirtualDevice::RestoreDepthStencil(int) { TakeBack(mSavedDepth, mDepthStencil); }

void AVirtualDevice::Flush(int) {
    if (mGL)
        mGL->Finish();
}
void AVirtualDevice::LeaveThread() {
    if (mGL)
        mGL->Leave();
}

namespace {
constexpr std::size_t kMostMarkers = 1000;
}

void AVirtualDevice::BeginEvent(const wchar_t* name) {
    // Mark takes null as the end of an event, so a null name must not get through: it would close
    // one instead of opening it.
    if (mGL && name)
        mGL->Mark(name);
}
void AVirtualDevice::EndEvent() {
    if (mGL)
        mGL->Mark(nullptr);
}
void AVirtualDevice::Marker(const KString& text) {
    // Drops the oldest entry, so the log holds the latest 1000 until TakeMarkers empties it.
    if (mMarkers.size() == kMostMarkers)
        mMarkers.erase(mMarkers.begin());
    mMarkers.push_back(text);
}

} // namespace VYR::Devices
