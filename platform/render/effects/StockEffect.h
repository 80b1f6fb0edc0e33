// The library's own effects. Updating one only notes what is drawn next; the OpenGL side picks the program when the
// geometry with its vertex fields is at hand. Internal to the library.
#pragma once

#include "render/device/IRenderEffect.h"

namespace VYR::Devices {

class StockEffect : public ARenderEffect {
public:
    enum class Kind : std::uint8_t {
        Solid,
        BasicMaterial,
        Gradient,
        Gooch,
        Zebra,
        DepthMap,
        RasterImage,
        Copy, // of the texture in the first parameter
        White,
        Symbol,
        StylePicture,  // where a second texture holds a number
        ScreenEffect,  // a picture changed as a whole
        ShadowMoments, // depths of a shadow map, so that they can be blurred
        ShadowBlur,
        ShadowsOnly, // what little light is left on a surface
        // Of pictures, see the fragments that draw them.
        Mirror,
        Occlusion,
        EdgeLines,
        Sketch,
        SmoothEdges,
        Focus,
        Spread,  // a picture blurred, or only what is bright in it
        Halo,    // a drawing with a halo around it
        Backdrop // what lies behind the scene
    };

    StockEffect(AVirtualDevice* device, const UString* name, Kind kind, bool ordered = false);
    // Null for names that aren't stock.
    static AutoPtr<StockEffect> Make(AVirtualDevice* device, const UString* name);
    // By shader file or effect and technique. Only the effects of soft shadows read macros.
    static AutoPtr<StockEffect> Make(AVirtualDevice* device, const UString* effect, const std::wstring& file,
                                     const UString* technique, const std::vector<ShaderMacro>* macros = nullptr);

    Kind LookKind() const { return mKind; }
    bool Ordered() const { return mOrdered; } // always uses the draw-order depth
    // Of moments: whether they are exponential. Of a blur: its direction and how many pixels it reaches.
    const float4& Options() const { return mOptions; }

    AVertexFormat* RequiredVertexFormat(EffectInstance* instance) override;
    EffectInstance* CreateInstance() override;
    void Update(ADrawContext& context, EffectInstance* instance) override;
    // Draws with values that fit this kind.
    void Show(ADrawContext& context, EffectInstance* instance);
    void Terminate(ADrawContext& context) override;
    IRenderEffect* CloneEffect(AVirtualDevice* device) override;

private:
    Kind mKind;
    bool mOrdered;
    float4 mOptions;
};

} // namespace VYR::Devices
