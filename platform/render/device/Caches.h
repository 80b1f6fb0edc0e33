// The caches of a device, from which every format, buffer, texture, target, state, effect and query comes. They lock
// themselves; targets and queries belong to the draw thread, the rest to any.
#pragma once

#include "render/device/ADeviceQuery.h"
#include "render/device/ASimpleTexture.h"
#include "render/device/DeviceBuffers.h"
#include "render/device/DeviceStates.h"
#include "render/device/IImage.h"
#include "render/device/IRenderEffect.h"
#include "render/objects/Threads.h"

#include <map>
#include <tuple>
#include <unordered_map>

namespace VYR::Devices {

// Formats belong to no device: all caches share them.
class FormatCache {
public:
    // Same bits, same object: fields in the order of the bits, one stream.
    AutoPtr<AVertexFormat> Acquire(std::uint32_t bits);
    AutoPtr<AVertexFormat> Acquire(const std::vector<VertexField>& fields);
};

// Always makes a new buffer; null on failure.
class BufferCache {
public:
    AutoPtr<AVertexBuffer> Acquire(AVertexFormat* format, std::uint32_t vertexCount, std::uint32_t words,
                                   const void* data = nullptr, int usage = 0, std::uint32_t access = 3, int state = 2,
                                   bool = true);
    AutoPtr<AVertexBuffer> Acquire(AVertexBuffer* const* streams, int count);
    AutoPtr<AIndexBuffer> Acquire(std::uint32_t indexCount, int elementFormat, bool sixteenBit,
                                  const void* data = nullptr, int usage = 0, std::uint32_t access = 3, int state = 2,
                                  bool = true);
    AutoPtr<AVertexBuffer> Acquire(AVertexFormat* format, std::uint32_t vertexCount,
                                   std::shared_ptr<const APrimitiveSource> source);
    AutoPtr<AIndexBuffer> Acquire(std::uint32_t indexCount, bool sixteenBit,
                                  std::shared_ptr<const APrimitiveSource> source);

    FailureSwitch mVertexFailure, mIndexFailure;
};

class TargetCache {
public:
    explicit TargetCache(AVirtualDevice* device) : mDevice(device) {}

    // One a window, remade when size, format or samples differ. Null window: off-screen. Null on failure.
    AutoPtr<ASwapChain> AcquirePresentableTarget(HWND window, int width, int height, EFormat format, int samples,
                                                 bool = false, bool = false, bool = true);
    // A free one of the same values or a new one; content undefined. Null on failure.
    AutoPtr<ATarget> AcquireTarget(int width, int height, EFormat format, int samples, int = 0, int = 1, bool = false,
                                   std::uint32_t access = 0, bool = false, bool = false, bool = false, bool = false);
    // Always a new one.
    AutoPtr<ATarget> Make(int width, int height, EFormat format, int samples, int kind = kTexture2D);
    void ReleaseTarget(ATarget* target) {
        if (target)
            target->ReleaseToCache();
    }
    void Clear();

    FailureSwitch mFailure;

private:
    template <class T>
    AutoPtr<T> Ready(T* target);
    void DropClosed(HWND except);

    AVirtualDevice* mDevice;
    Threads::Mutex mMutex;
    std::map<HWND, AutoPtr<ASwapChain>> mWindows;
    std::vector<AutoPtr<ATarget>> mTargets;
};

class TextureCache {
public:
    explicit TextureCache(AVirtualDevice* device) : mDevice(device) {}

    // Image file through the search paths; same name, same texture.
    ETextureResult Acquire(AutoPtr<ASimpleTexture>* out, const UString* name, int resizeMethod, int, int, int,
                           AVirtualDevice* device = nullptr, std::uint32_t flags = 2);
    // New texture with a copy of the pixels; null data: a cleared one.
    ETextureResult Acquire(const TextureAttribute& attribute, const void* data, int resizeMethod,
                           AutoPtr<ASimpleTexture>* out, LODTexture* lod = nullptr, AVirtualDevice* device = nullptr);
    // Known key: that texture, data not read. No key: a new one. Null data: null. Of those that nobody uses any more
    // the latest are kept for a while.
    AutoPtr<ASimpleTexture> Acquire(const KString* key, const ImageDescription& description, const void* data);

    void Clear();

    FailureSwitch mFailure, mFileFailure;

private:
    AutoPtr<ASimpleTexture> Make(int kind, int width, int height, EFormat format, int rowPitch, const void* data);

    AVirtualDevice* mDevice;
    Threads::Mutex mMutex;
    std::unordered_map<const UString*, AutoPtr<ASimpleTexture>> mByName;
    std::vector<AutoPtr<ASimpleTexture>> mByKey; // the last one asked for at the end
};

class RenderStateCache {
public:
    int IndexOf(const UString* name) const; // -1 when unknown
    IDeviceState* At(int index) const;
    IDeviceState* Find(const UString* name) const { return At(IndexOf(name)); }
    // Under its name, referenced; replaces one of the same name.
    void Add(IDeviceState* state);
    void Clear();

private:
    mutable Threads::Mutex mMutex;
    std::vector<AutoPtr<IDeviceState>> mStates;
};

class SamplerStateCache {
public:
    SamplerStateCache();
    AutoPtr<ASamplerState> Acquire(const UString* name);
    AutoPtr<ASamplerState> Acquire(int filter, int address); // filter 0 point, 1 linear

private:
    Threads::Mutex mMutex;
    std::vector<AutoPtr<ASamplerState>> mStates;
};

class QueryCache {
public:
    explicit QueryCache(AVirtualDevice* device) : mDevice(device) {}
    AutoPtr<ADeviceQuery> Acquire();
    void Clear() { mQueries.clear(); }

    FailureSwitch mFailure;

private:
    AVirtualDevice* mDevice;
    std::vector<AutoPtr<ADeviceQuery>> mQueries;
};

struct EffectKey {
    const UString* Name = nullptr;
    std::uint32_t A = 0, B = 0, C = 0;
};

class EffectCache {
public:
    explicit EffectCache(AVirtualDevice* device) : mDevice(device) {}

    // Same four values, same effect; null when unknown.
    AutoPtr<IRenderEffect> Acquire(const UString* effect, const wchar_t* file, const UString* technique,
                                   const std::vector<ShaderMacro>* macros = nullptr);
    // Makes stock effects on demand.
    IRenderEffect* Find(const UString* name);
    // Only the key's name counts.
    void Add(const EffectKey& key, IRenderEffect* effect);
    void Clear();

private:
    using FileKey = std::tuple<const UString*, const UString*, const UString*, std::wstring>;
    AVirtualDevice* mDevice;
    Threads::Mutex mMutex;
    std::unordered_map<const UString*, AutoPtr<IRenderEffect>> mEffects;
    std::map<FileKey, AutoPtr<IRenderEffect>> mFromFiles;
};

class EffectInstanceCache {
public:
    EffectInstance* Find(const UString* key);
    void Add(const UString* key, EffectInstance* instance);
    // Whoever remembers it as a plain pointer must not ask for it any more.
    void Remove(const UString* key);
    void Clear();
    // For a second look and an addition in one go.
    Threads::Mutex& Mutex() { return mMutex; }

private:
    Threads::Mutex mMutex;
    std::unordered_map<const UString*, AutoPtr<EffectInstance>> mInstances;
};

class ACacheManager {
public:
    virtual ~ACacheManager() = default;
    // Makes the caches and stock content; repeating is harmless.
    virtual void AddDefaults() {}
    // Content is uploaded again when next used.
    virtual void NotifyDeviceRestored() {}
};

class SysCacheManager : public ACacheManager {
public:
    Graphics::LineStyleCache* LineStyles();
};

class DevCacheManager : public ACacheManager {
public:
    explicit DevCacheManager(AVirtualDevice* device);
    void AddDefaults() override;
    void NotifyDeviceRestored() override;
    // Before the device ends.
    void Clear();
    // Another number for other content: what was found here may be remembered as a plain pointer while it stays.
    std::uint64_t Serial() const { return mSerial; }

    FormatCache* Formats() { return &mFormats; }
    BufferCache* Buffers() { return &mBuffers; }
    TextureCache* Textures() { return &mTextures; }
    TargetCache* Targets() { return &mTargets; }
    RenderStateCache* RenderStates() { return &mRenderStates; }
    SamplerStateCache* SamplerStates() { return &mSamplerStates; }
    EffectCache* Effects() { return &mEffects; }
    EffectInstanceCache* EffectInstances() { return &mEffectInstances; }
    QueryCache* Queries() { return &mQueries; }

private:
    AVirtualDevice* mDevice;
    std::atomic<std::uint64_t> mSerial;
    FormatCache mFormats;
    BufferCache mBuffers;
    TextureCache mTextures;
    TargetCache mTargets;
    RenderStateCache mRenderStates;
    SamplerStateCache mSamplerStates;
    EffectCache mEffects;
    EffectInstanceCache mEffectInstances;
    QueryCache mQueries;
};

// Through the image search paths; null when absent. Any thread, like the next two.
AutoPtr<ASimpleTexture> AcquireTexture(AVirtualDevice* device, const wchar_t* file);
ASamplerState* AcquireSamplerState(AVirtualDevice* device, const UString* name);
IRenderEffect* AcquireEffect(AVirtualDevice* device, const UString* name);
// Adds or fills normals.
void ComputeTriangleNormals(AVertexBuffer* vertices, AIndexBuffer* indices);

} // namespace VYR::Devices
