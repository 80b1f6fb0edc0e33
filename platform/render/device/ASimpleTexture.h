// Textures, and the targets that can be drawn to and sampled alike. Pixels of a texture stay on the processor and are
// uploaded at first use; those of a target live on the device, so that mapping one belongs to the draw thread.
#pragma once

#include "render/device/ACreationParameters.h"
#include "render/device/DeviceCodes.h"
#include "render/geometry/Vec.h"
#include "render/objects/ARefCounted.h"
#include "render/objects/AutoPtr.h"

#include <atomic>
#include <memory>
#include <optional>
#include <vector>

namespace VYR::Devices {

class BodySteps;
class GLDevice;
class GLTexture;
class SeenPlanes;

// Bases that only mark; DeviceResource is null until the draw thread has used the object.
class IDeviceResource {
public:
    virtual ~IDeviceResource() = default;
    virtual void* DeviceResource() { return nullptr; }
};
class ICacheableResource {
public:
    virtual ~ICacheableResource() = default;
};
class ITextures {
public:
    virtual ~ITextures() = default;
};

class ASimpleTexture : public ARefCounted, public NetObjectCountImpl<ASimpleTexture> {
    VYR_INTERFACE(ASimpleTexture, ARefCounted, L"ASimpleTexture")
    ASimpleTexture(int kind, int width, int height, EFormat format);
    ~ASimpleTexture() override;
    int CurObjectCount() const override { return NetObjectCountImpl<ASimpleTexture>::mNetObjectCount; }

    int Width() const { return mWidth; }
    int Height() const { return mHeight; }
    EFormat Format() const { return mFormat; }
    int Kind() const { return mKind; }
    // Name or key it was acquired under, or null.
    const UString* Name() const { return mName; }
    // Items textured with it count as transparent.
    void HasTransparentAlpha(bool on) { mTransparent = on; }
    bool HasTransparentAlpha() const { return mTransparent; }
    // Cube faces +X, -X, +Y, -Y, +Z, -Z as render targets; borrowed.
    ATarget* Surface(int face);

    // Rows top first; includes all drawing so far. Null on failure.
    const void* MapRead(int& rowPitch);
    void Unmap();

protected:
    friend class GLDevice;
    friend class TextureCache;

    GLDevice* Owner() const; // null when it isn't on a device

    int mKind, mWidth, mHeight;
    EFormat mFormat;
    int mSamples = 0; // above 0: a target
    const UString* mName = nullptr;
    std::atomic<bool> mTransparent{false};
    std::vector<std::uint8_t> mPixels; // tightly packed rows; for targets the mapped copy
    std::atomic<std::uint32_t> mVersion{1};
    std::uint32_t mUploaded = 0;
    std::shared_ptr<GLTexture> mGL;
    std::vector<AutoPtr<ATarget>> mFaces;
    ASimpleTexture* mShown = nullptr; // draws as that texture's picture
    // What all of a target is to be cleared to.
    struct Cleared {
        float4 colour;
        float depth;
        int stencil;
    };
    std::optional<Cleared> mCleared;
};

class ARenderTexture : public ASimpleTexture {
public:
    explicit ARenderTexture(AVirtualDevice* device) : ASimpleTexture(kTexture2D, 1, 1, kBgra8) {}
    // Shows the atlas's picture.
    void Atlas(ARefCounted* atlas);

private:
    AutoPtr<ARefCounted> mAtlas;
};

// Draw thread. Clears and copies of whole targets wait until something needs them, so that most cost nothing: copies
// share their pixels on the device until one of them is drawn to.
class ATarget : public ASimpleTexture, public NetObjectCountImpl<ATarget> {
public:
    ATarget(int width, int height, EFormat format, int samples, int kind = kTexture2D);
    ~ATarget() override;
    int CurObjectCount() const override { return NetObjectCountImpl<ATarget>::mNetObjectCount; }

    // Sample count asked for.
    int MultisampleType() const { return mAskedSamples; }
    // May be handed out again once no one else holds it; its picture stays until then.
    void ReleaseToCache() { mFree = true; }
    // Frees its memory on the device now.
    void ShutDown();

private:
    friend class ASimpleTexture;
    friend class GLDevice;
    friend class TargetCache;
    int mAskedSamples;
    bool mFree = false;
    int mFace = -1; // of a cube
    // Of the bodies and the planes whose depth it holds: what is drawn over them later finds them as they were.
    std::unique_ptr<BodySteps> mBodies;
    std::unique_ptr<SeenPlanes> mPlanes;
};

class ASwapChain : public ATarget {
public:
    ASwapChain(HWND window, int width, int height, EFormat format, int samples)
        : ATarget(width, height, format, samples), mWindow(window) {}
    void* GetInterface(const UString* id) override;
    // Hands the picture to the window; the content stays readable.
    void Present();

private:
    friend class TargetCache;
    HWND mWindow;
    std::vector<std::uint32_t> mFrame; // kept: new pages for each picture took longer than the picture
};

} // namespace VYR::Devices
