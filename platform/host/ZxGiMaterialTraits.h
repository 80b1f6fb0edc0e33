/// What a material's setAttributes fills.
#pragma once
#include "host/ZxGiMaterialColor.h"
#include "host/ZxGiMaterialMap.h"
#include "host/ZxGiNonEntityTraits.h"

// Pure interface: the setters take a material's values in, the getters hand them back in the same
// groupings. What belongs together travels in one call, so a colour can't be set here without its
// map.
class ZxGiMaterialTraits : public ZxGiNonEntityTraits {
    ZXRX_CLASS(ZxGiMaterialTraits)
    /// What isn't set shines in white, like plastic. For a matt surface set a black specular colour, with method 1.
    virtual void setAmbient(const ZxGiMaterialColor&) = 0;
    // To give a colour without a texture, pass ZxGiMaterialMap::kNull, whose texture is null.
    virtual void setDiffuse(const ZxGiMaterialColor&, const ZxGiMaterialMap&) = 0;
    virtual void setSpecular(const ZxGiMaterialColor&, const ZxGiMaterialMap&, double gloss) = 0;
    virtual void setReflection(const ZxGiMaterialMap&) = 0;
    virtual void setOpacity(double, const ZxGiMaterialMap&) = 0;
    virtual void setBump(const ZxGiMaterialMap&) = 0;
    virtual void setRefraction(double index, const ZxGiMaterialMap&) = 0;
    virtual void setTranslucence(double) = 0;
    virtual void setSelfIllumination(double) = 0; // 1 shines in its full colour
    virtual void setReflectivity(double) = 0;
    virtual void setIlluminationModel(uint32_t) = 0;
    virtual void setChannelFlags(uint32_t) = 0;
    virtual void setMode(uint32_t) = 0;
    // Getters of grouped values write into the caller's objects instead of returning them. A map
    // filled in this way may share its texture with others, since copying a map copies only the
    // pointer to it.
    virtual void ambient(ZxGiMaterialColor&) const = 0;
    virtual void diffuse(ZxGiMaterialColor&, ZxGiMaterialMap&) const = 0;
    virtual void specular(ZxGiMaterialColor&, ZxGiMaterialMap&, double& gloss) const = 0;
    virtual void reflection(ZxGiMaterialMap&) const = 0;
    virtual void opacity(double&, ZxGiMaterialMap&) const = 0;
    virtual void bump(ZxGiMaterialMap&) const = 0;
    virtual void refraction(double&, ZxGiMaterialMap&) const = 0;
    virtual double translucence() const = 0;
    virtual double selfIllumination() const = 0;
    virtual double reflectivity() const = 0;
    virtual uint32_t illuminationModel() const = 0;
    virtual uint32_t channelFlags() const = 0;
    virtual uint32_t mode() const = 0;
    // From here on it is again setters first, then their getters. With the usual virtual tables a
    // function inserted between others moves the slots of those after it, so callers and
    // implementers must be built against the same order.
    virtual void setColorBleedScale(double) = 0;
    virtual void setIndirectBumpScale(double) = 0;
    virtual void setReflectanceScale(double) = 0;
    virtual void setTransmittanceScale(double) = 0;
    virtual void setTwoSided(bool) = 0;
    virtual void setLuminanceMode(uint32_t) = 0;
    virtual void setLuminance(double) = 0;
    // Method and strength come with the map and are read back with it by normalMap.
    virtual void setNormalMap(const ZxGiMaterialMap&, uint32_t method, double strength) = 0;
    virtual void setGlobalIllumination(uint32_t) = 0;
    virtual void setFinalGather(uint32_t) = 0;
    virtual double colorBleedScale() const = 0;
    virtual double indirectBumpScale() const = 0;
    virtual double reflectanceScale() const = 0;
    virtual double transmittanceScale() const = 0;
    virtual bool twoSided() const = 0;
    virtual uint32_t luminanceMode() const = 0;
    virtual double luminance() const = 0;
    virtual void normalMap(ZxGiMaterialMap&, uint32_t& method, double& strength) const = 0;
    virtual uint32_t globalIllumination() const = 0;
    virtual uint32_t finalGather() const = 0;
};

// Extends the material interface by one opaque pointer next to the ordinary values.
class ZxGiIntMaterialTraits : public ZxGiMaterialTraits {
    ZXRX_CLASS(ZxGiIntMaterialTraits)
    /// The data means nothing to the display system.
    virtual bool setExtendedMaterialData(const void*) = 0;
    // A bare pointer without size or type: whoever reads it must already agree with whoever set it
    // on what it points to.
    virtual const void* extendedMaterialData() const = 0;
};
