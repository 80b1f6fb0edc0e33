/*
 * Takes a material's channels one by one from the host and passes them on to a GsMaterial. The
 * setters written out here mostly go through keep(), which stores the host's double in m_values
 * and sends a float to the material. The getters answer from the stored values, so the host reads
 * back what it gave, untouched by the narrowing. Colours and maps sit in arrays indexed by the
 * channel enums of GsMaterial. Setters may come in whatever order, since the ones shown don't
 * depend on each other.
 */
#pragma once

#include "host/ZxGiMaterialTraits.h"
#include "shading/GsMaterial.h"

#include <array>

/// What a material says about itself. Lives for one regeneration of its node. Main thread.
class QorMaterialTraits final : public ZxGiIntMaterialTraits {
public:
    // Borrows the material and writes into it during the setter calls, so it has to outlive this
    // object. Constructing sends nothing to it.
    explicit QorMaterialTraits(GsMaterial& material) : m_material(material) {}
    ZxRxClass* isA() const override;

    void setAmbient(const ZxGiMaterialColor& color) override;
    void setDiffuse(const ZxGiMaterialColor& color, const ZxGiMaterialMap& map) override;
    void setSpecular(const ZxGiMaterialColor& color, const ZxGiMaterialMap& map, double gloss) override;
    void setReflection(const ZxGiMaterialMap& map) override;
    void setOpacity(double opacity, const ZxGiMaterialMap& map) override;
    // Uses the slot that bump() reads from, so the two must keep naming the same enum value.
    void setBump(const ZxGiMaterialMap& map) override { setMap(GsMaterial::kBumpMap, map); }
    /// Without its map.
    void setRefraction(double index, const ZxGiMaterialMap&) override {
        // The map is dropped here, and refraction() likewise leaves the caller's map argument as
        // it was.
        keep(m_values.refractionIndex, index, &KV_Shader_Data::refraction_index);
    }
    void setTranslucence(double value) override { keep(m_values.translucence, value, &KV_Shader_Data::translucence); }
    void setSelfIllumination(double value) override {
        keep(m_values.selfIllumination, value, &KV_Shader_Data::self_illumination);
    }
    void setReflectivity(double value) override { keep(m_values.reflectivity, value, &KV_Shader_Data::reflectivity); }
    void setIlluminationModel(uint32_t model) override;
    // Only kept for channelFlags() to return; unlike the values that go through keep(), it isn't
    // passed to the material from here.
    void setChannelFlags(uint32_t flags) override { m_values.channelFlags = flags; }
    void setMode(uint32_t mode) override;
    void setColorBleedScale(double value) override {
        keep(m_values.colorBleedScale, value, &KV_Shader_Data::color_bleed);
    }
    void setIndirectBumpScale(double value) override {
        keep(m_values.indirectBumpScale, value, &KV_Shader_Data::indirect_bump);
    }
    void setReflectanceScale(double value) override {
        keep(m_values.reflectanceScale, value, &KV_Shader_Data::reflectance);
    }
    void setTransmittanceScale(double value) override {
        keep(m_values.transmittanceScale, value, &KV_Shader_Data::transmittance);
    }
    /// Faces always show both sides.
    void setTwoSided(bool) override {}
    void setLuminanceMode(uint32_t mode) override;
    void setLuminance(double value) override { keep(m_values.luminance, value, &KV_Shader_Data::luminance); }
    void setNormalMap(const ZxGiMaterialMap& map, uint32_t method, double strength) override;
    void setGlobalIllumination(uint32_t mode) override;
    void setFinalGather(uint32_t mode) override;

    // Until a colour is stored in this slot, the caller gets a default-constructed one.
    void ambient(ZxGiMaterialColor& color) const override { color = m_colors[GsMaterial::kAmbient]; }
    void diffuse(ZxGiMaterialColor& color, ZxGiMaterialMap& map) const override;
    void specular(ZxGiMaterialColor& color, ZxGiMaterialMap& map, double& gloss) const override;
    /// Only reflections of the scene are told.
    void reflection(ZxGiMaterialMap& map) const override;
    void opacity(double& opacity, ZxGiMaterialMap& map) const override;
    void bump(ZxGiMaterialMap& map) const override { map = m_maps[GsMaterial::kBumpMap]; }
    void refraction(double& index, ZxGiMaterialMap&) const override { index = m_values.refractionIndex; }
    double translucence() const override { return m_values.translucence; }
    double selfIllumination() const override { return m_values.selfIllumination; }
    double reflectivity() const override { return m_values.reflectivity; }
    uint32_t illuminationModel() const override { return m_values.illuminationModel; }
    uint32_t channelFlags() const override { return m_values.channelFlags; }
    uint32_t mode() const override { return m_values.mode; }
    double colorBleedScale() const override { return m_values.colorBleedScale; }
    double indirectBumpScale() const override { return m_values.indirectBumpScale; }
    double reflectanceScale() const override { return m_values.reflectanceScale; }
    double transmittanceScale() const override { return m_values.transmittanceScale; }
    // Doesn't depend on setTwoSided(), which stores nothing: after setTwoSided(false) this still
    // answers true.
    bool twoSided() const override { return true; }
    uint32_t luminanceMode() const override { return m_values.luminanceMode; }
    double luminance() const override { return m_values.luminance; }
    void normalMap(ZxGiMaterialMap& map, uint32_t& method, double& strength) const override;
    uint32_t globalIllumination() const override { return m_values.globalIllumination; }
    uint32_t finalGather() const override { return m_values.finalGather; }

    // The pointer is recorded before the material sees it, and it stays recorded even when the
    // material answers false. Only the address is kept in this object, so the data must remain
    // valid for as long as someone reads it through extendedMaterialData().
    bool setExtendedMaterialData(const void* data) override {
        return m_material.setExtendedMaterial(m_extendedData = data);
    }
    const void* extendedMaterialData() const override { return m_extendedData; }

private:
    void setChannel(GsMaterial::ColorChannel channel, const ZxGiMaterialColor& color);
    void setMap(GsMaterial::Map channel, const ZxGiMaterialMap& map);
    // The one place where a number goes two ways; the member pointer picks the field of the
    // material's data. With 0.1, `place` holds the double 0.1 while the material gets the nearest
    // float, about 0.100000001. A new numeric channel that skips this would leave getter and
    // material out of step.
    void keep(double& place, double value, float KV_Shader_Data::*field) {
        place = value;
        m_material.set(field, float(value));
    }

    /// As last given; until then the host reads these.
    struct Values {
        // These defaults only serve the getters. They aren't pushed to m_material, so a channel
        // that is never set leaves the material's own field alone.
        double gloss = 0, reflectivity = 1, opacity = 1, refractionIndex = 1, translucence = 1, selfIllumination = 1,
               colorBleedScale = 1, indirectBumpScale = 1, reflectanceScale = 1, transmittanceScale = 1, luminance = 1,
               normalMapStrength = 1;
        uint32_t illuminationModel = 0, channelFlags = 127, mode = 0, luminanceMode = 0, normalMapMethod = 0,
                 globalIllumination = 3, finalGather = 3;
        bool reflectsScene = false;
    };

    GsMaterial& m_material;
    // Sized by the enum counts, so each channel value is a valid index as long as it lies below
    // its count.
    std::array<ZxGiMaterialColor, GsMaterial::kColorCount> m_colors;
    std::array<ZxGiMaterialMap, GsMaterial::kMapCount> m_maps;
    Values m_values;
    // Null until the host gives data; not owned and not freed here.
    const void* m_extendedData = nullptr;
};
