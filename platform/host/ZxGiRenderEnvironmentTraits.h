/// What a render environment's setAttributes fills. Fog and surroundings are kept, no picture shows them.
#pragma once
#include "host/ZxGiNonEntityTraits.h"

// Pure interface on top of the ignored entity attributes: an implementer supplies these pairs of
// setter and getter and nothing for colour, layer or linetype.
class ZxGiRenderEnvironmentTraits : public ZxGiNonEntityTraits {
    ZXRX_CLASS(ZxGiRenderEnvironmentTraits)
    /// In this order.
    virtual void setEnable(bool) = 0;
    virtual bool enable() const = 0;
    virtual void setFogFlag(bool) = 0;
    virtual bool fogFlag() const = 0;
    virtual void setFogColor(const ZxCmEntityColor&) = 0;
    virtual ZxCmEntityColor fogColor() const = 0;
    virtual void setFogValue1(double) = 0;
    virtual double fogValue1() const = 0;
    virtual void setFogValue2(double) = 0;
    virtual double fogValue2() const = 0;
    virtual void setFogValue3(double) = 0;
    virtual double fogValue3() const = 0;
    virtual void setFogValue4(double) = 0;
    virtual double fogValue4() const = 0;
    // Takes a bare pointer, unlike ZxGiMaterialMap::setTexture: the call passes on no share in the
    // texture's lifetime.
    virtual void setEnvironmentMap(const ZxGiMaterialTexture*) = 0;
    virtual const ZxGiMaterialTexture* environmentMap() const = 0;
};
