/// Further operations of the kernel: internal services, host callbacks, the system's own draws.
#pragma once
#include "host/ZxGsGraphicsKernel.h"

// Abstract layer over the public kernel that lets host code reach the display system from draw
// objects it already holds. The pure methods must be implemented before a kernel can be made,
// while the numbered ones have bodies that do nothing or return a fixed value.
class ZxGsIntGraphicsKernel : public ZxGsGraphicsKernel {
public:
    virtual QorInternalServices* GetQorInternalServicesInstance() = 0;
    // The kernel doesn't own the object, so it must outlive its use here.
    virtual void setHostCallbacks(ZxGsHostCallbacks*) = 0;
    // The void pointer drops the type: cast it back to exactly the type it was made from, since no
    // base adjustment happens.
    virtual void* castToQorWorldDraw(ZxGiWorldDraw*) = 0;
    // Numbers follow declaration order: three methods above are 17 to 19, this is 20, so inserting
    // or reordering virtuals shifts all later ones.
    virtual bool slot20() { return false; }
    virtual void slot21() {}
    virtual void slot22() {}
    virtual bool slot23() { return false; }
    virtual bool slot24() { return false; }
    virtual void viewportDrawPath(ZxGiViewportDraw*, ZxArray<ZxGsDrawableLink>&) = 0;
    virtual void worldDrawPath(ZxGiWorldDraw*, ZxArray<ZxGsDrawableLink>&) = 0;
    /// false always.
    virtual bool slot27(ZxGiWorldDraw*) { return false; }
    virtual bool worldImage(ZxGiWorldDraw*, const ZxGiImageBGRA32&, const ZxGePoint3d& position, const ZxGeVector3d& u,
                            const ZxGeVector3d& v, uint32_t transparencyMode, uint32_t option) = 0;
    virtual void* castToQorViewportDraw(ZxGiViewportDraw*) = 0;
    virtual bool slot30(ZxGiViewportDraw*) { return false; }
    virtual bool viewportImage(ZxGiViewportDraw*, const ZxGiImageBGRA32&, const ZxGePoint3d& position,
                               const ZxGeVector3d& u, const ZxGeVector3d& v, uint32_t transparencyMode,
                               uint32_t option) = 0;
    virtual bool slot32() { return false; }
    virtual int32_t slot33() { return 0; }
    virtual int32_t slot34() { return 0; }
    virtual int32_t slot35() { return 0; }
    virtual int32_t slot36() { return 0; }
    // Unlike the integer slots, the default is 1.0, not zero.
    virtual double slot37() { return 1.0; }
    virtual bool slot38() { return false; }
    virtual void slot39() {}
    virtual void slot40() {}
    virtual int32_t slot41() { return 0; }
    virtual void purgeRasterImage(uint64_t imageId, int64_t databaseKey) = 0;
    virtual int32_t slot43() { return 0; }
    virtual void slot44() {}
    virtual void slot45() {}
    virtual void slot46() {}
};
