/// What the setAttributes of ray-tracer settings fills. The time is set in minutes and answered in seconds.
#pragma once
#include "host/ZxGiNonEntityTraits.h"

class ZxGiLumexRenderSettingsTraits : public ZxGiNonEntityTraits {
    ZXRX_CLASS(ZxGiLumexRenderSettingsTraits)
    /// In this order. renderTime answers seconds.
    virtual void setRenderTarget(uint32_t) = 0;
    virtual uint32_t renderTarget() const = 0;
    virtual void setRenderTime(uint32_t minutes) = 0;
    virtual uint32_t renderTime() const = 0;
    virtual void setRenderLevel(uint32_t) = 0;
    virtual uint32_t renderLevel() const = 0;
    virtual void setLightingModel(uint32_t) = 0;
    virtual uint32_t lightingModel() const = 0;
    virtual void setFilterType(uint32_t) = 0;
    virtual uint32_t filterType() const = 0;
    virtual void setFilterWidth(float) = 0;
    virtual float filterWidth() const = 0;
    virtual void setFilterHeight(float) = 0;
    virtual float filterHeight() const = 0;
    virtual void setRenderOption(uint32_t) = 0;
    virtual uint32_t renderOption() const = 0;
    virtual void setPrecision(float) = 0;
    virtual float precision() const = 0;
};
