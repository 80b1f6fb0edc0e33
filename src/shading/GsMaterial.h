#pragma once

#include "drawables/attributes/GsAttributes.h"
#include "older/KV_Shader.h"
#include "shading/GsMapper.h"

#include <array>
#include <map>
#include <string>

class GsMaterialSet;
class ZxGiMaterialTexture;

/// A material as the host gives it: colours, maps and factors, each map with its own mapper. Entities that have it in
/// force read it when their faces are built; what the host leaves open comes from the entity then. Owned by material
/// nodes, which make a new one when the host changes the material. Main thread.
class GsMaterial final : public GsAttribute {
public:
    enum ColorChannel : uint32_t { kAmbient, kDiffuse, kSpecular, kColorCount };
    enum Map : uint32_t { kDiffuseMap, kSpecularMap, kReflectionMap, kOpacityMap, kBumpMap, kNormalMap, kMapCount };
    /// Kinds of textures of the older library.
    enum TextureKind { kNoTexture = 0, kImageTexture = 2, kObjectTexture = 3, kWoodTexture = 4, kMarbleTexture = 5 };

    /// The global one is that of everything without a material.
    explicit GsMaterial(bool global = false);
    uint32_t drawableType() const noexcept override { return GsDrawableType::Material; }
    void accept(GsVisitor& visitor) override { visitor.visitMaterial(*this); }

    // What the host's traits set.
    /// Only an enabled colour takes the place of the entity's. Answers whether all channels have their own.
    bool setChannelColor(ColorChannel channel, float factor, bool enabled, const KV_Color& color);
    /// Of reflections.
    void setColor(const KV_Color& color) { set(&KV_Shader_Data::reflection, color); }
    /// From 0 to 1.
    void setGloss(float gloss);
    /// A null texture changes nothing.
    void setMap(Map map, const ZxGiMaterialTexture* texture, float blend, const GsMapper& mapper, uint32_t filter);
    /// The file as found on this machine; without one the map is emptied.
    void setImageMap(Map map, const wchar_t* file, float blend, const GsMapper& mapper, uint32_t filter);
    void clearChannel(Map map);
    /// Answers whether there is any.
    bool setExtendedMaterial(const void* hostData);
    /// A field of the record; equal values don't copy a shared one.
    template <typename T>
    void set(T KV_Shader_Data::*field, const std::type_identity_t<T>& value) {
        if (!(m_record.get()->*field == value))
            m_record.writable().*field = value;
    }

    // What is drawn with it.
    const KV_Shader& record() const noexcept { return m_record; }
    bool channelTexture(uint32_t map) const { return map < kMapCount && m_record->channels[map].texture.kind() != 0; }
    /// The mapper of the first map that there is, or null. Its id tells materials apart.
    const GsMapper* firstMapper() const;
    const GsMapper& mapper(Map map) const { return m_mappers[map]; }
    /// The one that makes the surface uneven: normals say more than heights.
    Map reliefMap() const {
        return m_record->channels[kNormalMap].texture.kind() == kImageTexture ? kNormalMap : kBumpMap;
    }
    /// Whether it is a pattern in space and no picture.
    bool isSolid(Map map) const { return m_record->channels[map].texture.kind() > kObjectTexture; }
    /// Surfaces look as if there were no material.
    bool isPlain() const;
    bool hasOwnColor(ColorChannel channel) const { return m_hasColor[channel]; }
    /// Whether things show another colour than their own, even if it happens to be the same.
    bool changesColor(ColorChannel channel) const { return m_hasColor[channel] || m_factors[channel] != 1; }
    /// That of the channel on something of that colour.
    KV_Color colorOn(ColorChannel channel, const KV_Color& entity) const;
    /// Shines as it says itself, not as the visual style has it.
    bool shinesByItself() const { return m_hasGloss && !m_global; }
    /// The image on surfaces of an object. Empty as long as the host hasn't made it.
    KV_Texture surfaceTexture(GsMaterialSet& files, uint64_t objectId) const;

private:
    void putTexture(Map map, const KV_Texture& texture, float blend, const GsMapper& mapper);
    void updateChannels();

    KV_Shader m_record;
    std::array<GsMapper, kMapCount> m_mappers;
    std::array<float, kColorCount> m_factors{1, 1, 1};
    std::array<bool, kColorCount> m_hasColor{false, false, true};
    bool m_hasGloss = false;
    const bool m_global;
    mutable std::map<uint64_t, KV_Texture> m_objectTextures; ///< the files live as long as an update only
};
