// The library's own effects. Updating one only notes what is drawn next; the OpenGL side picks the program when the
// geometry with its vertex fields is at hand. Internal to the library.
#pragma once

#include "render/effects/IRenderEffect.h"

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
        StylePicture, // where a second texture holds a number
        ScreenEffect  // a picture changed as a whole
    };

    StockEffect(AVirtualDevice* device, const UString* name, Kind kind, bool ordered = false);
    // Null for names that aren't stock.
    static AutoPtr<StockEffect> Make(AVirtualDevice* device, const UString* name);
    // By shader file or effect and technique.
    static AutoPtr<StockEffect> Make(AVirtualDevice* device, const UString* effect, const std::wstring& file,
                                     const UString* technique);

    Kind LookKind() const { return mKind; }
    bool Ordered() const { return mOrdered; } // always uses the draw-order depth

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
};

} // namespace VYR::Devices
