/// What a viewport's setAttributes fills.
#pragma once
#include "host/ZxCmColor.h"
#include "host/ZxGiNonEntityTraits.h"
#include "host/ZxGiToneOperatorParameters.h"

// Pure interface in which each value has a setter and a getter; scene objects such as the
// background are named by id, while colours and numbers are passed directly.
class ZxGiViewportTraits : public ZxGiNonEntityTraits {
    ZXRX_CLASS(ZxGiViewportTraits)
    /// In this order.
    virtual void setBackground(ZxDbObjectId) = 0;
    virtual ZxDbObjectId background() const = 0;
    virtual bool isDefaultLightingOn() const = 0;
    virtual void setDefaultLightingOn(bool) = 0;
    virtual uint32_t defaultLightingType() const = 0;
    virtual void setDefaultLightingType(uint32_t) = 0;
    virtual void setAmbientLightColor(const ZxCmColor&) = 0;
    virtual ZxCmColor ambientLightColor() const = 0;
    /// Both from -10 to 10, 0 is plain.
    virtual void setBrightness(double) = 0;
    virtual double brightness() const = 0;
    virtual void setContrast(double) = 0;
    virtual double contrast() const = 0;
    virtual void setRenderEnvironment(ZxDbObjectId) = 0;
    virtual ZxDbObjectId renderEnvironment() const = 0;
    virtual void setRenderSettings(ZxDbObjectId) = 0;
    virtual ZxDbObjectId renderSettings() const = 0;
    // Accepts derived kinds as well; an implementation must find out the real type to reach the
    // exposure and white point of a photographic one.
    virtual void setToneOperatorParameters(const ZxGiToneOperatorParameters&) = 0;
    // Fills an object of the caller's, because returning the base by value would cut off what a
    // derived kind adds.
    virtual void toneOperatorParameters(ZxGiToneOperatorParameters&) const = 0;
    virtual void setSceneStyle(ZxDbObjectId) = 0;
    virtual ZxDbObjectId sceneStyle() const = 0;
};
