#pragma once

#include "render/device/IRenderEffect.h"
#include "render/device/TextureInstance.h"

#include <array>
#include <vector>

namespace VYR::Tessaro {

/// An effect whose shader comes from a file of the render library: it hands everything to that one and passes on the
/// values that have changed. Without the file nothing is drawn. Owned by the device's effect cache, draw thread.
class AEffectBase : public Devices::ARenderEffect {
public:
    Devices::AVertexFormat* RequiredVertexFormat(Devices::EffectInstance* instance) override;
    void Activate(Devices::ADrawContext& context, bool) override;
    void Terminate(Devices::ADrawContext& context) override;
    void Update(Devices::ADrawContext& context, Devices::EffectInstance* instance) override;
    int GetPassCount(Devices::ADrawContext& context) override;
    void ActivatePass(Devices::ADrawContext& context, int pass) override;
    virtual void UpdateParameters(Devices::EffectInstance& instance, Devices::EffectInstance& nested) {}

protected:
    AEffectBase(Devices::AVirtualDevice* device, const Objects::UString* technique);
    Devices::IRenderEffect* nested() const { return m_nested.Get(); }

private:
    Objects::AutoPtr<Devices::IRenderEffect> m_nested;
};

/// How raster images look: tiles, colour, brightness, contrast, fade. One a device, shared by all images.
class RasterImageEffect final : public AEffectBase {
public:
    enum Parameter {
        kColor,
        kOpacity,
        kTileTextures,
        kTileSize,
        kScale,
        kTileIndices,
        kImageSize,
        kTextureAlphaFlag,
        kTextureDecalFlag,
        kBrightness,
        kContrast,
        kFade,
        kParameterCount
    };
    static constexpr int kMostTiles = 108;
    static const Objects::UString* const kEffectName;

    /// With draw order the depth of what is drawn follows its place among the 2D content.
    RasterImageEffect(Devices::AVirtualDevice* device, bool drawOrder);
    Devices::EffectInstance* CreateInstance() override;
    Devices::IRenderEffect* CloneEffect(Devices::AVirtualDevice* device) override;
    void UpdateParameters(Devices::EffectInstance& instance, Devices::EffectInstance& nested) override;

private:
    const bool m_drawOrder;
    std::array<int, kParameterCount> m_nestedIndices;
};

/// The look of one image in one view. Draw thread.
class RasterImageEffectInstance final : public Devices::EffectInstance {
public:
    using EffectInstance::EffectInstance;
    /// Opaque images are drawn in their turn: what comes later in their plane lies on them.
    bool IsTransparent(Devices::ADrawContext&, int) override;
    EffectInstance* Clone() override { return new RasterImageEffectInstance(*this); }

    /// The host's values; those outside 0 to 100 change nothing.
    void SetBrightness(float value);
    void SetContrast(float value);
    void SetTileIndices(const std::vector<Objects::float2>& indices);
    void SetTileTextures(Devices::TextureInstanceArray& textures);

private:
    void setAdjustment(int parameter, float value);
};

/// The shader's exponent for the host's brightness or contrast: 1 changes nothing.
float imageAdjustExponent(float value);

/// What the shader does to the colours of a picture, for those who show it without a device.
struct RasterImageAdjustment {
    float brightness = 1, contrast = 1; ///< exponents
    float fade = 0;                     ///< up to 1: nothing but the background is left
    Objects::float3 background;
    Objects::float3 of(const Objects::float3& color) const;
};

/// Tells every effect about the picture behind what is drawn.
void registerBackgroundShaderParameters();

} // namespace VYR::Tessaro
