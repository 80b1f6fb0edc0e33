/*
 * Adapters through which three kinds of host objects write their settings: a render environment, a
 * scene style and the settings for ray-traced pictures. Each adapter holds a reference to a record
 * that belongs to someone else, and its setters write into it at once, so there is no final step
 * to commit and the record must outlive the adapter. Getters mostly read the same record back. Fog
 * is the exception in the environment: it exists only once a fog setter has run.
 */
#pragma once

#include "host/ZxGiLumexRenderSettingsTraits.h"
#include "host/ZxGiRenderEnvironmentTraits.h"
#include "host/ZxGiSceneStyleTraits.h"
#include "shading/GsRenderObjects.h"

/// What a render environment says about itself. Lives for one regeneration of its node. Main thread.
class RenderEnvironmentTraits final : public ZxGiRenderEnvironmentTraits {
public:
    explicit RenderEnvironmentTraits(GsRenderEnvironment& environment) : m_environment(environment) {}

    void setEnable(bool on) override { m_environment.enabled = on; }
    bool enable() const override { return m_environment.enabled; }
    // Goes through writableFog, so even switching the flag off creates the fog data.
    void setFogFlag(bool on) override { writableFog().flag = on; }
    bool fogFlag() const override { return fog().flag; }
    void setFogColor(const ZxCmEntityColor& color) override;
    ZxCmEntityColor fogColor() const override;
    // The four values are narrowed to float and widened again when read: 0.1 comes back as about
    // 0.1000000015, so don't compare it for equality with the double that was set.
    void setFogValue1(double value) override { writableFog().values[0] = float(value); }
    double fogValue1() const override { return fog().values[0]; }
    void setFogValue2(double value) override { writableFog().values[1] = float(value); }
    double fogValue2() const override { return fog().values[1]; }
    void setFogValue3(double value) override { writableFog().values[2] = float(value); }
    double fogValue3() const override { return fog().values[2]; }
    void setFogValue4(double value) override { writableFog().values[3] = float(value); }
    double fogValue4() const override { return fog().values[3]; }
    /// Only image files serve as surroundings.
    void setEnvironmentMap(const ZxGiMaterialTexture* texture) override;
    // Null even after a map was set: the environment keeps the loaded image, not the host's
    // texture object.
    const ZxGiMaterialTexture* environmentMap() const override { return nullptr; }

private:
    // For setters: makes the fog data if there is none yet.
    KV_Fog_Data& writableFog();
    // For getters: falls back to default values and leaves the environment without fog data.
    const KV_Fog_Data& fog() const;

    GsRenderEnvironment& m_environment;
};

/// What a viewport's scene style says about itself. Main thread.
class SceneStyleTraits final : public ZxGiSceneStyleTraits {
public:
    // Keeps a reference and copies nothing, so getters show the values that the record had before
    // the first setter ran.
    explicit SceneStyleTraits(GsSceneStyleRecord& record) : m_record(record) {}

    void setExposure(const ZxGiPhotographicExposureParameters& exposure) override { m_record.exposure = exposure; }
    void exposure(ZxGiPhotographicExposureParameters& exposure) const override { exposure = m_record.exposure; }
    void setExposureEnabled(bool on) override { m_record.isExposureEnabled = on; }
    bool isExposureEnabled() const override { return m_record.isExposureEnabled; }
    void setFullShadowMode(uint32_t mode) override { m_record.fullShadowMode = mode; }
    uint32_t fullShadowMode() const override { return m_record.fullShadowMode; }
    // The height is stored even when the plane is switched off, so both fields always come from
    // the same call.
    void setReflectionPlane(bool on, double height) override {
        m_record.hasReflection = on;
        m_record.reflectionPlane = height;
    }
    // The height is filled in either way; the result tells whether the plane is on and the height
    // counts.
    bool reflectionPlane(double& height) const override {
        height = m_record.reflectionPlane;
        return m_record.hasReflection;
    }
    void setAmbientOcclusion(bool on) override { m_record.hasAmbientOcclusion = on; }
    bool ambientOcclusion() const override { return m_record.hasAmbientOcclusion; }

private:
    GsSceneStyleRecord& m_record;
};

/// What the settings for ray-traced pictures say about themselves. Main thread.
class LumexRenderSettingsTraits final : public ZxGiLumexRenderSettingsTraits {
public:
    // Binds to the data inside the settings, so the settings object itself must stay alive as long
    // as these traits.
    explicit LumexRenderSettingsTraits(GsLumexRenderSettings& settings) : m_data(settings.data) {}
    ZxRxClass* isA() const override;

    // The target is kept as the data's mode, with the host's number unchanged.
    void setRenderTarget(uint32_t target) override { m_data.mode = target; }
    uint32_t renderTarget() const override { return m_data.mode; }
    // Takes minutes and stores seconds: 5 becomes 300. The getter answers 300, so its result must
    // be divided by 60 before it is passed back here.
    void setRenderTime(uint32_t minutes) override { m_data.goal = minutes * 60; }
    /// In seconds.
    uint32_t renderTime() const override { return m_data.goal; }
    void setRenderLevel(uint32_t level) override { m_data.completionLevel = level; }
    uint32_t renderLevel() const override { return m_data.completionLevel; }
    // The model and the filter, option and precision settings below go into the nested quality
    // block, while mode, goal and level sit directly in the data. The host's codes are stored
    // unchanged and unchecked.
    void setLightingModel(uint32_t model) override { m_data.quality.lightAndMaterialAccuracy = model; }
    uint32_t lightingModel() const override { return m_data.quality.lightAndMaterialAccuracy; }
    void setFilterType(uint32_t type) override { m_data.quality.filterType = type; }
    uint32_t filterType() const override { return m_data.quality.filterType; }
    void setFilterWidth(float width) override { m_data.quality.filterWidth = width; }
    float filterWidth() const override { return m_data.quality.filterWidth; }
    void setFilterHeight(float height) override { m_data.quality.filterHeight = height; }
    float filterHeight() const override { return m_data.quality.filterHeight; }
    void setRenderOption(uint32_t option) override { m_data.quality.option = option; }
    uint32_t renderOption() const override { return m_data.quality.option; }
    void setPrecision(float precision) override { m_data.quality.precision = precision; }
    float precision() const override { return m_data.quality.precision; }

private:
    RenderSettingData& m_data;
};
