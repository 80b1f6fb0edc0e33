/// What the setAttributes of backgrounds fills: one interface for each kind.
#pragma once
#include "host/ZxGiNonEntityTraits.h"
#include "host/ZxGiSkyParameters.h"

// Both functions are pure, so an implementation has to supply the setter and the getter.
class ZxGiSolidBackgroundTraits : public ZxGiNonEntityTraits {
    ZXRX_CLASS(ZxGiSolidBackgroundTraits)
    virtual void setSolidColor(const ZxCmEntityColor&) = 0;
    virtual ZxCmEntityColor solidColor() const = 0;
};

/// The rotation is in degrees.
class ZxGiGradientBackgroundTraits : public ZxGiNonEntityTraits {
    ZXRX_CLASS(ZxGiGradientBackgroundTraits)
    virtual void setColorTop(const ZxCmEntityColor&) = 0;
    // The three colours arrive in separate calls; the interface does not demand that all of them
    // are set.
    virtual void setColorMiddle(const ZxCmEntityColor&) = 0;
    virtual void setColorBottom(const ZxCmEntityColor&) = 0;
    virtual void setHorizon(double) = 0;
    virtual void setHeight(double) = 0;
    virtual void setRotation(double) = 0;
    virtual ZxCmEntityColor colorTop() const = 0;
    virtual ZxCmEntityColor colorMiddle() const = 0;
    virtual ZxCmEntityColor colorBottom() const = 0;
    virtual double horizon() const = 0;
    virtual double height() const = 0;
    virtual double rotation() const = 0;
};

class ZxGiImageBackgroundTraits : public ZxGiNonEntityTraits {
    ZXRX_CLASS(ZxGiImageBackgroundTraits)
    virtual void setImageFilename(const wchar_t*) = 0;
    // Fitting, fixed ratio and tiling are independent flags, not one mode. The interface allows
    // any combination, so an implementation has to settle what they mean together.
    virtual void setFitToScreen(bool) = 0;
    virtual void setFixedAspectRatio(bool) = 0;
    virtual void setUseTiling(bool) = 0;
    virtual void setXOffset(double) = 0;
    virtual void setYOffset(double) = 0;
    // One scale for each axis, so the two can differ.
    virtual void setXScale(double) = 0;
    virtual void setYScale(double) = 0;
    // Returns a bare pointer, so the text must be kept alive by the implementation; a caller that
    // needs the name for longer should take its own copy.
    virtual const wchar_t* imageFilename() const = 0;
    virtual bool fitToScreen() const = 0;
    virtual bool fixedAspectRatio() const = 0;
    virtual bool useTiling() const = 0;
    virtual double xOffset() const = 0;
    virtual double yOffset() const = 0;
    virtual double xScale() const = 0;
    virtual double yScale() const = 0;
};

/// Colours: sky zenith, sky horizon, underground horizon, underground azimuth, plane near, plane far.
class ZxGiGroundPlaneBackgroundTraits : public ZxGiNonEntityTraits {
    // The number is the only link between a function and its colour: 1 is the first in the list
    // above, 6 the last. All six share one type, so a mix-up still compiles.
    ZXRX_CLASS(ZxGiGroundPlaneBackgroundTraits)
    virtual void setColor1(const ZxCmEntityColor&) = 0;
    virtual ZxCmEntityColor color1() const = 0;
    virtual void setColor2(const ZxCmEntityColor&) = 0;
    virtual ZxCmEntityColor color2() const = 0;
    virtual void setColor3(const ZxCmEntityColor&) = 0;
    virtual ZxCmEntityColor color3() const = 0;
    virtual void setColor4(const ZxCmEntityColor&) = 0;
    virtual ZxCmEntityColor color4() const = 0;
    virtual void setColor5(const ZxCmEntityColor&) = 0;
    virtual ZxCmEntityColor color5() const = 0;
    virtual void setColor6(const ZxCmEntityColor&) = 0;
    virtual ZxCmEntityColor color6() const = 0;
};

class ZxGiSkyBackgroundTraits : public ZxGiNonEntityTraits {
    ZXRX_CLASS(ZxGiSkyBackgroundTraits)
    virtual void setSkyParameters(const ZxGiSkyParameters&) = 0;
    // Fills the caller's object with the whole set. To change one value, read the set, alter it
    // and pass it back to setSkyParameters.
    virtual void skyParameters(ZxGiSkyParameters&) const = 0;
};

/// Only solid, gradient and image backgrounds can be the secondary one.
class ZxGiIBLBackgroundTraits : public ZxGiNonEntityTraits {
    ZXRX_CLASS(ZxGiIBLBackgroundTraits)
    virtual void setEnable(bool) = 0;
    virtual bool enable() const = 0;
    virtual void setIBLImageName(const ZxString&) = 0;
    // The name comes back through the parameter, unlike imageFilename, which returns a pointer.
    virtual void IBLImageName(ZxString&) const = 0;
    virtual void setRotation(double) = 0;
    virtual double rotation() const = 0;
    virtual void setDisplayImage(bool) = 0;
    virtual bool displayImage() const = 0;
    // The parameter is a plain object id, so its type does not enforce the restriction to three
    // kinds of background.
    virtual void setSecondaryBackground(ZxDbObjectId) = 0;
    virtual ZxDbObjectId secondaryBackground() const = 0;
};
