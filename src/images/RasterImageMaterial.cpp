/*
 * Shades raster images in the ray-traced view with the same colour arithmetic as the drawn one.
 * The constructor creates the parameters and registers the shade function under a name;
 * ApplyParameters creates a shader by that name and writes the parameters into its uniforms. For
 * each point, shade reads those uniforms by name, so the names on both sides have to stay in step.
 * Colours are held linear in the uniforms and turned into shown ones before they are adjusted.
 */
#include "images/RasterImageMaterial.h"

#include "images/RasterImageEffect.h"

#include <algorithm>
#include <cmath>

namespace VYR::Tessaro {

namespace {

using lxi::Vec3f;

const Objects::UString* const kShaderName = Objects::Intern(L"RasterImageMaterial");

Vec3f mix(const Vec3f& a, const Vec3f& b, float t) {
    return {a.x + (b.x - a.x) * t, a.y + (b.y - a.y) * t, a.z + (b.z - a.z) * t};
}
// Negative channels become 0 first, since pow of a negative base with this exponent is NaN. A
// linear 0.5 is shown as about 0.73.
Vec3f toShown(const Vec3f& linear) {
    const auto shown = [](float value) { return std::pow(std::max(value, 0.0f), 1 / 2.2f); };
    return {shown(linear.x), shown(linear.y), shown(linear.z)};
}

// A point is kept only strictly in front of each plane: with the plane (1, 0, 0, -5) everything up
// to x = 5 goes. The clip on the texture pair is looked at after that.
bool isCutAway(const lxi::Uniforms& uniforms, const lxi::ShadePoint& point) {
    for (int i = 0; i < point.clippingPlaneCount; ++i) {
        const float(&plane)[4] = point.clippingPlanes[i];
        if (plane[0] * point.position.x + plane[1] * point.position.y + plane[2] * point.position.z <= -plane[3])
            return true;
    }
    if (!uniforms.getBool("use_uv_clip"))
        return false;
    const lxi::Mat4f clip = uniforms.getMat4f("uv_clip_transform");
    const auto isOutside = [&](int column) {
        // The pair is a row vector and row 3 of the matrix holds the shift. With scale 2 and shift
        // -0.5, u = 0.5 gives 0.5 and stays, while u = 0.2 gives -0.1 and is cut. The limits 0 and
        // 1 themselves stay.
        const float place = point.u * clip.m[0][column] + point.v * clip.m[1][column] + clip.m[3][column];
        return place < 0 || place > 1;
    };
    return isOutside(0) || isOutside(1);
}

/// Colours are changed as they are shown, so that the picture looks the same as in a drawn view.
lxi::ShadeResult shade(const lxi::Uniforms& uniforms, const lxi::ShadePoint& point) {
    lxi::ShadeResult result;
    if ((result.culled = isCutAway(uniforms, point)))
        return result;
    float opacity = uniforms.getFloat("opacity") * (point.hasExtraColor ? point.extraAlpha : 1);
    // An extra colour at the point takes the place of the diffuse one, and its alpha has already
    // gone into the opacity.
    Vec3f color = toShown(point.hasExtraColor ? point.extraColor : uniforms.getVec3f("diffuse"));
    const lxi::TextureRef map = uniforms.getBool("use_diffuse_map") ? uniforms.getTexture("diffuse_map") : nullptr;
    if (map) {
        const Objects::float4 read = map->shown(point.u, point.v);
        const Vec3f texel{read.x, read.y, read.z};
        // As a decal the texel covers the colour by its alpha, so at alpha 0 the colour is left as
        // it is; otherwise the two are multiplied.
        color = uniforms.getBool("use_decal_mode") ? mix(color, texel, read.w)
                                                   : Vec3f{color.x * texel.x, color.y * texel.y, color.z * texel.z};
        if (uniforms.getBool("use_diffuse_map_alpha"))
            opacity *= read.w;
    }
    const Vec3f background = toShown(uniforms.getVec3f("background_color"));
    const RasterImageAdjustment adjustment{uniforms.getFloat("brightness"),
                                           uniforms.getFloat("contrast"),
                                           uniforms.getFloat("fade"),
                                           {background.x, background.y, background.z}};
    const Objects::float3 adjusted = adjustment.of({color.x, color.y, color.z});
    // The renderer takes linear colours, so the adjusted one is turned back.
    result.diffuse = LumexShaderInterface::AShader::linearizeColor({adjusted.x, adjusted.y, adjusted.z});
    result.transparency = 1 - std::clamp(opacity, 0.0f, 1.0f);
    return result;
}

// The container owns the parameter. Moving the unique_ptr doesn't move the object, so the
// reference taken before stays valid as long as the container keeps it.
template <typename Holder, typename... Initial>
Holder& addParameter(LumexShaderInterface::ParameterContainer& container, const wchar_t* name,
                     const Initial&... initial) {
    auto made = std::make_unique<Holder>(name, initial...);
    Holder& holder = *made;
    container.add(std::move(made));
    return holder;
}

} // namespace

RasterImageMaterialShaderInterface::RasterImageMaterialShaderInterface()
    : texture(addParameter<LumexShaderInterface::ParameterTexture>(*this, L"texture")),
      color(addParameter<Parameter<Vec3f>>(*this, L"Color", Vec3f{1, 1, 1})),
      brightness(addParameter<Parameter<float>>(*this, L"Brightness", 1.0f)),
      contrast(addParameter<Parameter<float>>(*this, L"Contrast", 1.0f)),
      fade(addParameter<Parameter<float>>(*this, L"Fade", 0.0f)),
      backgroundColor(addParameter<Parameter<Vec3f>>(*this, L"BackgroundColor", Vec3f{1, 1, 1})),
      opacity(addParameter<Parameter<float>>(*this, L"Opacity", 1.0f)),
      textureAlpha(addParameter<Parameter<bool>>(*this, L"TextureAlphaFlag", false)),
      decal(addParameter<Parameter<bool>>(*this, L"use_decal_mode", true)),
      clipsPairs(addParameter<Parameter<bool>>(*this, L"uv_clip_flag", false)),
      pairClip(addParameter<Parameter<lxi::Mat4f>>(*this, L"uv_clip_transform", lxi::Mat4f())) {
    // Has to happen before ApplyParameters asks the factory for a shader of this name.
    shaderFactory().RegisterShader(kShaderName, shade);
}

// A clip on the pairs counts too, because what lies behind shows through where the picture is cut
// away.
bool RasterImageMaterialShaderInterface::isTransparent() const {
    return textureAlpha.value || clipsPairs.value || opacity.value < 1;
}

bool RasterImageMaterialShaderInterface::ApplyParameters() {
    // The shader is made on the first call and used again later. If that fails nothing is set, and
    // the next call tries again.
    if (!shader && !(shader = shaderFactory().createShader(kShaderName)))
        return false;
    lxi::Shader::Edit edit(*shader);
    edit->set("diffuse", linearizeColor(color.value));
    // Brightness and contrast are on the host's scale here: 50 becomes exponent 1, which changes
    // nothing. Fade goes from percent to a fraction, 25 to 0.25.
    edit->set("brightness", imageAdjustExponent(brightness.value));
    edit->set("contrast", imageAdjustExponent(contrast.value));
    edit->set("fade", fade.value / 100);
    edit->set("background_color", linearizeColor(backgroundColor.value));
    edit->set("opacity", opacity.value);
    edit->set("use_diffuse_map_alpha", textureAlpha.value);
    edit->set("use_decal_mode", decal.value);
    edit->set("use_uv_clip", clipsPairs.value);
    edit->set("uv_clip_transform", pairClip.value);

    LumexShaderInterface::TextureInfo* linked = texture.linkedTexture();
    const auto* bitmap = dynamic_cast<const LumexShaderInterface::TextureInfo_UnifiedBitmap*>(linked);
    // Reset when no bitmap is linked or it can't be made into a texture, so that the picture of an
    // earlier call doesn't stay. With a null map shade uses the plain colour.
    if (!bitmap ||
        !LumexShaderInterface::InterfaceUtil::createTexture(bitmap->fileName, bitmap->invert, bitmap->filter,
                                                            bitmap->repeatU, bitmap->repeatV, 4, 1, m_texture))
        m_texture = nullptr;
    edit->set("use_diffuse_map", linked != nullptr);
    edit->set("diffuse_map", m_texture);
    return true;
}

} // namespace VYR::Tessaro
