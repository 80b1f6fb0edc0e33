// Turns the host's material assets into effects of the render library. Draw thread; works without the tracer running.
#pragma once

#include "render/device/IRenderEffect.h"
#include "render/objects/AutoPtr.h"

namespace veltrane::platform::assets {
class IAssetInstance;
}

namespace VYR::Fibrel {

/// A host's material asset during one translation.
class NativeAssetAdapter {
public:
    explicit NativeAssetAdapter(veltrane::platform::assets::IAssetInstance* asset, bool flag = false)
        : m_asset(asset) {}
    veltrane::platform::assets::IAssetInstance* asset() const { return m_asset; }

private:
    veltrane::platform::assets::IAssetInstance* m_asset;
};

} // namespace VYR::Fibrel

namespace VYR::MZT {

class MZTAssetTranslator {
public:
    explicit MZTAssetTranslator(Devices::AVirtualDevice* device) : m_device(device) {}

    // Written before each translation; stored.
    bool PremultiplyUV = false, ContextSwitch = false;
    float Scale = 1500;
    bool Switch = false, VertexColor = false, VertexAlpha = false;
    int LengthUnit = 8193;
    bool MaterialSwitch = false;

    /// What an asset looks like is known to the host alone: null, so that the basic material is used, unless a
    /// translation was put in place.
    Objects::AutoPtr<Devices::EffectInstance> TranslateMaterial(Fibrel::NativeAssetAdapter& asset) {
        return mTranslate ? mTranslate(*this, asset) : nullptr;
    }
    inline static Objects::AutoPtr<Devices::EffectInstance> (*mTranslate)(MZTAssetTranslator&,
                                                                          Fibrel::NativeAssetAdapter&) = nullptr;

private:
    Devices::AVirtualDevice* m_device;
};

} // namespace VYR::MZT
