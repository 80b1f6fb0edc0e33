/// A model: the drawables that views show. Made by the kernel, implemented by the display system. Main thread.
#pragma once
#include "host/Forward.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGeMatrix3d.h"
#include "host/ZxGsModelCallbacks.h"

class ZxGsModel {
public:
    /// Previews are drawables of the host's own: view->add(&preview, previews), and after a change
    /// previews->notifyModified(&preview, nullptr, 3). They lie on each other in the order in which they were added.
    enum RenderType : uint32_t {
        kMain = 0,      // the drawing
        kSprite = 1,    // previews among the bodies of the scene, which may hide them; setTransform drags them
        kDirect = 2,    // previews over the scene
        kType3 = 3,     // previews that look highlighted
        kHighlight = 4, // what is highlighted
        kTopDirect = 5, // marks over highlights
        kContrast = 6,  // marks over everything
    };
    enum InvalidationHint : uint32_t {
        kHintViews = 0,
        kHintRegenTypes = 1,
        kHintPerView = 2,
        kHintAll = 3,
        kHintAllOrNone = 4,
        kHintTolerance = 5,
        kHintHatches = 6,
        kHintStampAll = 7,
        kHintLayers = 9,
        kHintExternalReferences = 10,
        kHintRasterImages = 11,
        kHintWorldResults = 12,
        kHintUnderlays = 13,
        kHint14 = 14,
        kHint15 = 15,
        kHintViewUpdate = 16,
    };

    virtual ~ZxGsModel() = default;
    virtual ZxGsGraphicsKernel* graphicsKernel() const = 0;
    /// Counted.
    virtual bool addRoot(ZxGiDrawable*) = 0;
    virtual bool eraseRoot(ZxGiDrawable*) = 0;
    virtual void notifyAddedById(ZxGiDrawable*, ZxDbObjectId parent) = 0;
    virtual void notifyAdded(ZxGiDrawable*, ZxGiDrawable* parent) = 0;
    virtual void notifyModifiedById(ZxGiDrawable*, ZxDbObjectId parent, uint32_t changeFlags) = 0;
    virtual void notifyModified(ZxGiDrawable*, ZxGiDrawable* parent, uint32_t changeFlags) = 0;
    /// Flags 3.
    virtual void notifyModifiedByIdAll(ZxGiDrawable*, ZxDbObjectId parent) = 0;
    virtual void notifyModifiedAll(ZxGiDrawable*, ZxGiDrawable* parent) = 0;
    virtual void notifyErasedById(ZxGiDrawable*, ZxDbObjectId parent) = 0;
    virtual void notifyErased(ZxGiDrawable*, ZxGiDrawable* parent) = 0;
    virtual void slot12() {}
    virtual void setTransform(const ZxGeMatrix3d&) = 0;
    virtual ZxGeMatrix3d transform() const = 0;
    virtual void slot15() {}
    /// kHintAll: everything draws itself anew, as fine as the views need it now.
    virtual void invalidate(InvalidationHint) = 0;
    virtual void setViewFlag(uint8_t) = 0;
    virtual void setVisualStyle(const ZxGiVisualStyle&) = 0;
    virtual void setVisualStyleId(ZxDbObjectId) = 0;
    virtual bool getVisualStyle(ZxGiVisualStyle&) const = 0;
    virtual ZxDbObjectId visualStyleId() const = 0;
    virtual void setBackgroundId(ZxDbObjectId) = 0;
    virtual ZxDbObjectId backgroundId() const = 0;
    virtual void setHighlightFlag(uint8_t) = 0;
    virtual uint8_t highlightFlag() const = 0;
    virtual void setSectionEnabled(uint8_t) = 0;
    virtual uint8_t isSectionEnabled() const = 0;
    /// Sections are kept and cut nothing. What cuts is a clip boundary around what an entity draws
    /// (ZxGiGeometry::pushClipBoundary) or a view's front and back planes.
    virtual bool setSectionWithLimits(const ZxArray<ZxGePoint3d>&, const ZxGeVector3d& normal, double front,
                                      double back) = 0;
    virtual bool setSection(const ZxArray<ZxGePoint3d>&, const ZxGeVector3d& normal) = 0;
    virtual void setSectionVisualStyleId(ZxDbObjectId) = 0;
    virtual RenderType renderType() const = 0;
    virtual double shadowPlaneLocation() const = 0;
    virtual void setShadowPlaneLocation(double) = 0;
    virtual void setMarksViewsOnChange(uint8_t) = 0;
    virtual uint8_t marksViewsOnChange() const = 0;
    /// 0: below the anchor, 1: above it, 2: exchanged; without one to the back or the front. All models show it.
    /// Nothing happens without the parent, the space or block that holds them.
    virtual void reorderChild(ZxGiDrawable* child, ZxGiDrawable* anchor, ZxGiDrawable* parent, uint32_t mode) = 0;
    /// The box of what has been drawn of it so far, hidden layers too. That of the model space is the whole drawing.
    /// Things in a block count in the block's coordinates.
    virtual bool drawableExtents(ZxGiDrawable*, ZxGePoint3d& min, ZxGePoint3d& max) = 0;
    virtual void setRegenScale(double) = 0;
    virtual double regenScale() const = 0;
    virtual void setViewSwitch(uint8_t) = 0;
    virtual uint8_t viewSwitch() const = 0;
    virtual void setRegenSwitch(uint8_t) = 0;
    virtual uint8_t regenSwitch() const = 0;
};
