/// What the setAttributes of lights fills: one interface for each kind of light.
#pragma once
#include "host/ZxCmColor.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector3d.h"
#include "host/ZxGiLightAttenuation.h"
#include "host/ZxGiNonEntityTraits.h"
#include "host/ZxGiShadowParameters.h"
#include "host/ZxGiSkyParameters.h"

class ZxGiLightTraits : public ZxGiNonEntityTraits {
    ZXRX_CLASS(ZxGiLightTraits)
};

/// Any number of lights may shine, but no more than 340 on one thing.
class ZxGiStandardLightTraits : public ZxGiLightTraits {
    ZXRX_CLASS(ZxGiStandardLightTraits)
    /// In this order, first of every light interface.
    virtual void setOn(bool) = 0;
    virtual bool isOn() const = 0;
    virtual void setIntensity(double) = 0;
    virtual double intensity() const = 0;
    virtual void setLightColor(const ZxCmColor&) = 0;
    virtual ZxCmColor lightColor() const = 0;
    virtual void setShadowParameters(const ZxGiShadowParameters&) = 0;
    virtual void shadowParameters(ZxGiShadowParameters&) const = 0;
};

/// Also a sun.
class ZxGiDistantLightTraits : public ZxGiStandardLightTraits {
    ZXRX_CLASS(ZxGiDistantLightTraits)
    /// In this order.
    virtual void setLightDirection(const ZxGeVector3d&) = 0;
    virtual ZxGeVector3d lightDirection() const = 0;
    virtual void setIsSunlight(bool) = 0;
    virtual bool isSunlight() const = 0;
    virtual void setPhysicalIntensity(double) = 0;
    virtual double physicalIntensity() const = 0;
    virtual void setLampColor(double r, double g, double b) = 0;
    virtual void lampColor(double& r, double& g, double& b) const = 0;
    virtual void setSkyParameters(const ZxGiSkyParameters&) = 0;
    virtual void skyParameters(ZxGiSkyParameters&) const = 0;
};

class ZxGiPointLightTraits : public ZxGiStandardLightTraits {
    ZXRX_CLASS(ZxGiPointLightTraits)
    /// In this order.
    virtual void setPosition(const ZxGePoint3d&) = 0;
    virtual ZxGePoint3d position() const = 0;
    virtual void lightAttenuation(ZxGiLightAttenuation&) const = 0;
    virtual void setAttenuation(const ZxGiLightAttenuation&) = 0;
    /// Traced pictures take it times the intensity, and less by the square of the distance: what lies at a distance of
    /// d wants 1500 * d * d. The window takes the intensity alone.
    virtual void setPhysicalIntensity(double) = 0;
    virtual double physicalIntensity() const = 0;
    virtual void setLampColor(double r, double g, double b) = 0;
    virtual void lampColor(double& r, double& g, double& b) const = 0;
    virtual void setHasTarget(bool) = 0;
    virtual bool hasTarget() const = 0;
    virtual void setTargetLocation(const ZxGePoint3d&) = 0;
    virtual ZxGePoint3d targetLocation() const = 0;
};

/// Hotspot and falloff are full cone angles in radians.
class ZxGiSpotLightTraits : public ZxGiStandardLightTraits {
    ZXRX_CLASS(ZxGiSpotLightTraits)
    /// In this order; full cone angles in radians.
    virtual void setPosition(const ZxGePoint3d&) = 0;
    virtual ZxGePoint3d position() const = 0;
    virtual void setTargetLocation(const ZxGePoint3d&) = 0;
    virtual ZxGePoint3d targetLocation() const = 0;
    virtual bool setHotspotAndFalloff(double hotspot, double falloff) = 0;
    virtual double hotspot() const = 0;
    virtual double falloff() const = 0;
    virtual void lightAttenuation(ZxGiLightAttenuation&) const = 0;
    virtual void setAttenuation(const ZxGiLightAttenuation&) = 0;
    virtual void setPhysicalIntensity(double) = 0;
    virtual double physicalIntensity() const = 0;
    virtual void setLampColor(double r, double g, double b) = 0;
    virtual void lampColor(double& r, double& g, double& b) const = 0;
};

/// The rotation is in degrees.
class ZxGiWebLightTraits : public ZxGiPointLightTraits {
    ZXRX_CLASS(ZxGiWebLightTraits)
    /// In this order; rotation in degrees.
    virtual void setWebFile(const std::wstring&) = 0;
    virtual void webFile(std::wstring&) const = 0;
    virtual void setWebRotation(const ZxGeVector3d&) = 0;
    virtual void webRotation(ZxGeVector3d&) const = 0;
    virtual void setWebFlux(double) = 0;
    virtual double webFlux() const = 0;
    virtual void setWebCodeA(uint32_t) = 0;
    virtual uint32_t webCodeA() const = 0;
    virtual void setWebCodeB(uint32_t) = 0;
    virtual uint32_t webCodeB() const = 0;
    virtual void setWebFlag(bool) = 0;
    virtual bool webFlag() const = 0;
};
