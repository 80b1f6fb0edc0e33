/// What the setAttributes of a viewport's scene style fills. All of it is for drawn pictures; ray-traced ones take the
/// exposure of their viewport. No ground mirrors the scene.
#pragma once
#include "host/ZxGiNonEntityTraits.h"
#include "host/ZxGiToneOperatorParameters.h"

class ZxGiSceneStyleTraits : public ZxGiNonEntityTraits {
    ZXRX_CLASS(ZxGiSceneStyleTraits)
    /// Counts while it is enabled. An exposure of 4 leaves the picture as it is, each step more halves its light.
    virtual void setExposure(const ZxGiPhotographicExposureParameters&) = 0;
    virtual void exposure(ZxGiPhotographicExposureParameters&) const = 0;
    virtual void setExposureEnabled(bool) = 0;
    virtual bool isExposureEnabled() const = 0;
    /// 0: no shadows; 1: one on the ground, from lights far away; others: everywhere. Without this call they fall
    /// everywhere. Only with the drawing bridge's entry QUOR_FullShadows.
    virtual void setFullShadowMode(uint32_t) = 0;
    virtual uint32_t fullShadowMode() const = 0;
    /// A floor at that height mirrors what stands on it.
    virtual void setReflectionPlane(bool on, double height) = 0;
    virtual bool reflectionPlane(double& height) const = 0;
    /// Corners, and the places where things stand, are a little darker.
    virtual void setAmbientOcclusion(bool) = 0;
    virtual bool ambientOcclusion() const = 0;
};
