/*
 * Collects a viewport's settings into a record that the traits own. The object's setters fill the
 * record during one setAttributes call, and the caller then takes the result from record. Nothing
 * is acted on here: styles, backgrounds and other objects are kept as ids and not opened.
 */
#pragma once

#include "drawables/attributes/GsViewportAttribute.h"
#include "host/ZxGiViewportTraits.h"

/// Takes what a viewport says about itself. Lives for one setAttributes call. Main thread.
class GsViewportTraits final : public ZxGiViewportTraits {
public:
    ZxRxClass* isA() const override { return zxrxClassSlot(L"GsViewportTraits").load(std::memory_order_acquire); }
    // Refers into the traits, so copy the record if it must outlast them.
    const GsViewportRecord& record() const { return m_record; }

    void setVisualStyle(ZxDbObjectId id) override { m_record.visualStyle = id; }
    ZxDbObjectId visualStyle() const override { return m_record.visualStyle; }
    /// The viewport's sun.
    void addLight(ZxDbObjectId id) override { m_record.sun = id; }
    void setBackground(ZxDbObjectId id) override { m_record.background = id; }
    ZxDbObjectId background() const override { return m_record.background; }
    bool isDefaultLightingOn() const override { return m_record.defaultLightingOn; }
    void setDefaultLightingOn(bool on) override { m_record.defaultLightingOn = on; }
    uint32_t defaultLightingType() const override { return m_record.defaultLightingType; }
    void setDefaultLightingType(uint32_t type) override { m_record.defaultLightingType = type; }
    // The record's color is optional, so its reader can tell a color that was never set from one
    // that was; the getter below hides that difference behind a default color.
    void setAmbientLightColor(const ZxCmColor& color) override { m_record.ambientColor = color; }
    ZxCmColor ambientLightColor() const override { return m_record.ambientColor.value_or(ZxCmColor()); }
    // Brightness and contrast are held as float, so the getters can differ slightly from the
    // double that was set.
    void setBrightness(double brightness) override { m_record.brightness = float(brightness); }
    double brightness() const override { return m_record.brightness; }
    void setContrast(double contrast) override { m_record.contrast = float(contrast); }
    double contrast() const override { return m_record.contrast; }
    void setRenderEnvironment(ZxDbObjectId id) override { m_record.renderEnvironment = id; }
    ZxDbObjectId renderEnvironment() const override { return m_record.renderEnvironment; }
    void setRenderSettings(ZxDbObjectId id) override { m_record.renderSettings = id; }
    ZxDbObjectId renderSettings() const override { return m_record.renderSettings; }
    /// Only photographic exposure is kept.
    void setToneOperatorParameters(const ZxGiToneOperatorParameters& parameters) override {
        // Parameters of another type fail the cast, and the exposure stored before stays.
        if (const auto* exposure = dynamic_cast<const ZxGiPhotographicExposureParameters*>(&parameters))
            m_record.exposure = *exposure;
    }
    void toneOperatorParameters(ZxGiToneOperatorParameters& parameters) const override {
        // A caller that passes another type gets its object back unchanged.
        if (auto* exposure = dynamic_cast<ZxGiPhotographicExposureParameters*>(&parameters))
            *exposure = m_record.exposure;
    }
    void setSceneStyle(ZxDbObjectId id) override { m_record.sceneStyle = id; }
    ZxDbObjectId sceneStyle() const override { return m_record.sceneStyle; }

private:
    GsViewportRecord m_record;
};
