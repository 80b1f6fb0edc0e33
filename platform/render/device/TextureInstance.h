// A texture with its use: sampler and placement.
#pragma once

#include "render/device/ASimpleTexture.h"
#include "render/device/DeviceStates.h"
#include "render/geometry/Matrix4.h"
#include "render/geometry/SBox.h"

#include <optional>
#include <utility>

namespace VYR::Devices {

class TextureInstance : public ARefCounted, public NetObjectCountImpl<TextureInstance> {
    VYR_INTERFACE(TextureInstance, ARefCounted, L"TextureInstance")
    // Without a texture it samples as (0, 0, 0, 0).
    explicit TextureInstance(ASimpleTexture* texture = nullptr, ASamplerState* sampler = nullptr)
        : mTexture(texture), mSampler(sampler) {}
    int CurObjectCount() const override { return mNetObjectCount; }

    void TheTexture(ASimpleTexture* texture);
    ASimpleTexture* TheTexture() const { return mTexture.Get(); }
    void Sampler(ASamplerState* sampler);
    ASamplerState* Sampler() const { return mSampler.Get(); }
    // Applied to texture pairs as row vectors (u, v, 0, 1); null when not set.
    void Matrix(const ADevMatrix& matrix);
    const ADevMatrix* Matrix() const { return mMatrix ? &*mMatrix : nullptr; }
    bool IsChanged() const { return mChanged; }
    void ClearChanged() { mChanged = false; }
    // A part of its picture was drawn anew, in pixels: whoever keeps something made of the picture asks for it.
    void Redrawn(const SBox2& part);
    std::optional<SBox2> TakeRedrawn() { return std::exchange(mRedrawn, std::nullopt); }
    // Null until the draw thread has used it.
    void* DeviceResource() const { return mResource; }

private:
    friend class GLDevice;
    AutoPtr<ASimpleTexture> mTexture;
    AutoPtr<ASamplerState> mSampler;
    std::optional<ADevMatrix> mMatrix;
    std::optional<SBox2> mRedrawn;
    bool mChanged = false;
    std::atomic<void*> mResource{nullptr};
};

// Also a parameter's value: as many as there are.
class TextureInstanceArray : public ARefCounted {
public:
    void Clear() { mTextures.clear(); }
    void Add(TextureInstance* texture) { mTextures.emplace_back(texture); }
    int Size() const { return static_cast<int>(mTextures.size()); }
    TextureInstance* operator[](int index) const { return mTextures[static_cast<std::size_t>(index)].Get(); }

private:
    std::vector<AutoPtr<TextureInstance>> mTextures;
};

} // namespace VYR::Devices
