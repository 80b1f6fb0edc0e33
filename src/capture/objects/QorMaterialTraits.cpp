/*
 * Translates a host material into a GsMaterial while keeping the host's own values. Setters
 * therefore write twice: the converted form goes to m_material, and the original to m_values,
 * m_colors or m_maps, from which getters answer without converting back. Colors pass through
 * setChannel and maps through setMap, which may refuse a map and leave the former one.
 */
#include "capture/objects/QorMaterialTraits.h"

#include "images/GsImageFiles.h"
#include "shading/findMapFile.h"

#include <algorithm>

namespace {

// Codes that a map's source is compared with. setMap loads kFile and kProcedural; kScene matters
// only to setReflection.
enum MapSource : uint32_t { kScene = 0, kFile = 1, kProcedural = 2 };

/// The older library's words for codes of the host.
int32_t modelWord(uint32_t code) { return code < 2 ? int32_t(code) : -1; }
// Codes above 3 are capped, so 7 gives 3.
int32_t lightingWord(uint32_t code) { return int32_t(std::min(code, 3u)); }

} // namespace

ZxRxClass* QorMaterialTraits::isA() const {
    return zxrxClassSlot(L"QorMaterialTraits").load(std::memory_order_acquire);
}

void QorMaterialTraits::setChannel(GsMaterial::ColorChannel channel, const ZxGiMaterialColor& color) {
    constexpr int kOverridden = 1;
    ZxCmEntityColor own = color.color();
    // Converts a copy; the original color, with its method and factor, is kept below for the
    // getters.
    own.makeRGB();
    // Components are scaled from 0–255 to 0–1, so 51 becomes 0.2.
    m_material.setChannelColor(channel, float(color.factor()), color.method() == kOverridden,
                               {float(own.red()) / 255, float(own.green()) / 255, float(own.blue()) / 255});
    m_colors[channel] = color;
}

void QorMaterialTraits::setMap(GsMaterial::Map channel, const ZxGiMaterialMap& map) {
    // A map without a texture removes the channel's map, from the material and from what the
    // getters answer.
    if (!map.texture()) {
        m_material.clearChannel(channel);
        m_maps[channel] = ZxGiMaterialMap::kNull;
        return;
    }
    const GsMapper mapper(map.mapper(), false);
    const float blend = float(map.blendFactor());
    if (map.source() == kFile) {
        const auto* image = dynamic_cast<const ZxGiImageFileTexture*>(map.texture());
        // A texture that isn't an image file gives null here, just as a file that can't be found
        // does.
        const wchar_t* file = image ? findMapFileCached(image->sourceFileName().c_str()) : nullptr;
        if (!file) {
            if (image)
                tellMissingPicture(image->sourceFileName().c_str());
            // Returns before m_maps is touched, so the channel keeps its former map in both
            // places. Only a missing image file is reported; a texture of the wrong type is passed
            // over silently.
            return;
        }
        m_material.setImageMap(channel, file, blend, mapper, map.filter());
    } else if (map.source() == kProcedural && dynamic_cast<const ZxGiProceduralTexture*>(map.texture())) {
        m_material.setMap(channel, map.texture(), blend, mapper, map.filter());
    } else {
        return;
    }
    // Reached only once the material has taken the map, which keeps m_maps in step with it.
    m_maps[channel] = map;
}

void QorMaterialTraits::setAmbient(const ZxGiMaterialColor& color) { setChannel(GsMaterial::kAmbient, color); }

void QorMaterialTraits::setDiffuse(const ZxGiMaterialColor& color, const ZxGiMaterialMap& map) {
    setChannel(GsMaterial::kDiffuse, color);
    setMap(GsMaterial::kDiffuseMap, map);
}

void QorMaterialTraits::setSpecular(const ZxGiMaterialColor& color, const ZxGiMaterialMap& map, double gloss) {
    setChannel(GsMaterial::kSpecular, color);
    setMap(GsMaterial::kSpecularMap, map);
    m_values.gloss = gloss;
    m_material.setGloss(float(gloss));
}

void QorMaterialTraits::setReflection(const ZxGiMaterialMap& map) {
    // Remembered separately, because setMap doesn't store a map whose source is the scene.
    m_values.reflectsScene = map.source() == kScene;
    m_material.setColor(m_values.reflectsScene ? KV_Color{1, 1, 1} : KV_Color{});
    setMap(GsMaterial::kReflectionMap, map);
}

void QorMaterialTraits::setOpacity(double opacity, const ZxGiMaterialMap& map) {
    m_values.opacity = opacity;
    // Only the shader's value is limited: an opacity of 1.5 is drawn as 1, while m_values keeps
    // 1.5.
    m_material.set(&KV_Shader_Data::opacity, std::clamp(float(opacity), 0.0f, 1.0f));
    setMap(GsMaterial::kOpacityMap, map);
}

void QorMaterialTraits::setIlluminationModel(uint32_t model) {
    m_values.illuminationModel = model;
    // Only 0 and 1 pass through modelWord; model 2 reaches the shader as -1, and m_values still
    // holds 2.
    m_material.set(&KV_Shader_Data::illumination_model, modelWord(model));
}

void QorMaterialTraits::setMode(uint32_t mode) {
    m_values.mode = mode;
    m_material.set(&KV_Shader_Data::mode, modelWord(mode));
}

void QorMaterialTraits::setLuminanceMode(uint32_t mode) {
    m_values.luminanceMode = mode;
    // The shader knows just on and off, so modes 1 and 2 look the same to it; the exact mode stays
    // in m_values.
    m_material.set(&KV_Shader_Data::luminance_mode, mode != 0);
}

void QorMaterialTraits::setNormalMap(const ZxGiMaterialMap& map, uint32_t method, double strength) {
    setMap(GsMaterial::kNormalMap, map);
    keep(m_values.normalMapStrength, strength, &KV_Shader_Data::normal_map_strength);
    m_values.normalMapMethod = method;
}

void QorMaterialTraits::setGlobalIllumination(uint32_t mode) {
    m_values.globalIllumination = mode;
    // Modes up to 3 pass unchanged and higher ones count as 3, here and for final gather.
    m_material.set(&KV_Shader_Data::global_illumination, lightingWord(mode));
}

void QorMaterialTraits::setFinalGather(uint32_t mode) {
    m_values.finalGather = mode;
    m_material.set(&KV_Shader_Data::final_gather, lightingWord(mode));
}

// Gives back the last map that setMap accepted, which may be older than the last one passed to
// setDiffuse.
void QorMaterialTraits::diffuse(ZxGiMaterialColor& color, ZxGiMaterialMap& map) const {
    color = m_colors[GsMaterial::kDiffuse];
    map = m_maps[GsMaterial::kDiffuseMap];
}

void QorMaterialTraits::specular(ZxGiMaterialColor& color, ZxGiMaterialMap& map, double& gloss) const {
    color = m_colors[GsMaterial::kSpecular];
    map = m_maps[GsMaterial::kSpecularMap];
    gloss = m_values.gloss;
}

void QorMaterialTraits::reflection(ZxGiMaterialMap& map) const {
    if (m_values.reflectsScene)
        map = ZxGiMaterialMap(); // its source is the scene
}

void QorMaterialTraits::opacity(double& opacity, ZxGiMaterialMap& map) const {
    // The value as it was set, before the limit to 0–1 that the shader's copy gets.
    opacity = m_values.opacity;
    map = m_maps[GsMaterial::kOpacityMap];
}

void QorMaterialTraits::normalMap(ZxGiMaterialMap& map, uint32_t& method, double& strength) const {
    map = m_maps[GsMaterial::kNormalMap];
    method = m_values.normalMapMethod;
    strength = m_values.normalMapStrength;
}
