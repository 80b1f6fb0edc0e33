#pragma once

#include "raytracer/ShaderInterface.h"

namespace VYR::Tessaro {

/// How the ray tracer shows one raster image: the values of its effect as those of a shader. The tracer's palette owns
/// it. Draw thread.
class RasterImageMaterialShaderInterface final : public LumexShaderInterface::AMaterial {
public:
    RasterImageMaterialShaderInterface();
    bool ApplyParameters() override;
    bool isTransparent() const override;
    void declareVaryings(lxi::VaryingList& varyings) const override { varyings.insert("uv", 2, 0); }

    template <class T>
    using Parameter = LumexShaderInterface::Parameter<T>;
    // Owned by the container; brightness, contrast and fade as the host gives them, 0 to 100.
    LumexShaderInterface::ParameterTexture& texture;
    Parameter<lxi::Vec3f>& color;
    Parameter<float>&brightness, &contrast, &fade;
    Parameter<lxi::Vec3f>& backgroundColor;
    Parameter<float>& opacity;
    Parameter<bool>&textureAlpha, &decal, &clipsPairs;
    Parameter<lxi::Mat4f>& pairClip; ///< what it takes out of the unit square isn't shown

private:
    lxi::TextureRef m_texture;
};

} // namespace VYR::Tessaro
