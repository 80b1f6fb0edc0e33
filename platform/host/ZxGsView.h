/// A view: camera, visual style and the models shown. Made and ended by the kernel, implemented by the display system.
/// Angles are radians. Main thread.
#pragma once
#include "host/Forward.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGeMatrix3d.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector3d.h"
#include "host/ZxGiEnums.h"
#include "host/ZxGsDCRect.h"
#include <memory>

class ZxGsView {
public:
    enum Projection : int32_t { kParallel = 0, kPerspective = 1 };
    uint8_t forceWalk = 0; // set by the host: the main root is walked in any case

    virtual ~ZxGsView() = default;
    virtual ZxGsGraphicsKernel* graphicsKernel() const = 0;
    virtual void setViewport(const ZxGsDCRect&) = 0;
    virtual void setViewportFromPoints(const ZxGePoint2d& lowerLeft, const ZxGePoint2d& upperRight) = 0;
    virtual void getViewport(ZxGsDCRect&) const = 0;
    virtual void getViewportPoints(ZxGePoint2d&, ZxGePoint2d&) const = 0;
    /// In pixels of the window, counted from its lower left corner.
    virtual void setClipRegion(int32_t loops, const uint32_t* counts, const ZxGsDCPoint* points) = 0;
    virtual void removeClipRegion() = 0;
    virtual void slot8() {}
    virtual void slot9() {}
    virtual void slot10() {}
    virtual bool slot11() { return false; }
    virtual void setView(const ZxGePoint3d& eye, const ZxGePoint3d& target, const ZxGeVector3d& up, double fieldWidth,
                         double fieldHeight, Projection) = 0;
    virtual ZxGePoint3d position() const = 0;
    virtual ZxGePoint3d target() const = 0;
    virtual ZxGeVector3d upVector() const = 0;
    virtual bool isPerspective() const = 0;
    virtual double fieldWidth() const = 0;
    virtual double fieldHeight() const = 0;
    /// What lies before the front plane or behind the back plane isn't drawn. Distances count from the target towards
    /// the eye; planes behind the target have negative ones.
    virtual void setFrontClipOn(bool) = 0;
    virtual bool isFrontClipOn() const = 0;
    virtual void setFrontClipDistance(double) = 0;
    virtual double frontClipDistance() const = 0;
    virtual void setBackClipOn(bool) = 0;
    virtual bool isBackClipOn() const = 0;
    virtual void setBackClipDistance(double) = 0;
    virtual double backClipDistance() const = 0;
    virtual ZxGeMatrix3d viewingMatrix() const = 0;
    virtual ZxGeMatrix3d projectionMatrix() const = 0;
    /// Into pixels of the window, counted from its lower left corner: the middle of its first pixel is at 0.5, 0.5.
    virtual ZxGeMatrix3d viewportDeviceMatrix() const = 0;
    virtual ZxGeMatrix3d worldToDeviceMatrix() const = 0;
    virtual ZxGeMatrix3d modelToDeviceMatrix() const = 0;
    virtual bool add(ZxGiDrawable*, ZxGsModel*) = 0;
    virtual bool erase(ZxGiDrawable*) = 0;
    virtual void eraseAll() = 0;
    virtual void invalidateRect(const ZxGsDCRect&) = 0;
    virtual void invalidate() = 0;
    virtual bool isValid() const = 0;
    virtual void update(bool asynchronous) = 0;
    virtual void update() = 0;
    virtual void beginInteractivity(double frameRate) = 0;
    virtual void endInteractivity() = 0;
    virtual bool isInteractive() const = 0;
    virtual void slot43() {}
    virtual void slot44() {}
    virtual int32_t slot45() { return 0; }
    virtual void slot46() {}
    virtual int32_t slot47() { return 0; }
    virtual void hide() = 0;
    virtual void show() = 0;
    virtual bool isVisible() const = 0;
    virtual void excludeLayer(ZxDbObjectId) = 0;
    virtual void includeLayer(ZxDbObjectId) = 0;
    virtual void clearExcludedLayers() = 0;
    virtual void slot54() {}
    virtual void invalidateViewportDependentCaches() = 0;
    /// To the right, up and forwards.
    virtual void moveCamera(double dx, double dy, double dz) = 0;
    virtual void moveCamera(const ZxGeVector3d&) = 0;
    virtual void rollCamera(double) = 0;
    /// About the target, freely: two angles together lean the view. setView keeps it upright.
    virtual void orbitCamera(double, double) = 0;
    virtual void zoomCamera(double) = 0;
    /// In perspective the lens and the direction stay, and the camera goes where the whole box just shows.
    virtual void zoomToExtents(const ZxGePoint3d&, const ZxGePoint3d&) = 0;
    /// In pixels of the window, counted from its lower left corner.
    virtual void zoomToWindow(const ZxGePoint2d&, const ZxGePoint2d&) = 0;
    /// About the eye, to the left and then down.
    virtual void turnCamera(double, double) = 0;
    virtual bool pointInView(const ZxGePoint3d&) = 0;
    virtual bool extentsInView(const ZxGePoint3d&, const ZxGePoint3d&) = 0;
    /// The clone shows with model mode 0 nothing, 1 the drawing, 2 previews and highlights, too; but pictures of
    /// devices without a window have no highlights, and of previews those of kDirect models alone. For a picture larger
    /// than the window add one to a device without a window (createDevice(nullptr, 1)) that was told its size by
    /// onSize, and take the device's getSnapShot. That takes 50 bytes a pixel: for paper, draw strips of it, each with
    /// a viewport that reaches beyond the device. The caller ends the clone through the kernel.
    virtual ZxGsView* clone(bool copyState, uint32_t modelMode) = 0;
    virtual int32_t slot67() { return 0; }
    virtual bool takeRefusedChange() = 0;
    virtual void slot69() {}
    virtual bool slot70() { return false; }
    virtual void slot71() {}
    virtual void slot72() {}
    virtual void slot73() {}
    /// Follows rays of light. Settings must be a ZxDbLumexRenderSettings; monitor may be null. Needs
    /// LumexToolkit::Enable(true), see raytracer/LumexToolkit.h. The rectangle is one of the window.
    virtual bool renderToImage(Imvo::Image*, ZxGiDrawable* renderSettings, ZxGsRenderProgressMonitor*,
                               const ZxGsDCRect&) = 0;
    /// Null while detached.
    virtual ZxGsDevice* device() const = 0;
    virtual void setVisualStyle(const ZxGiVisualStyle&) = 0;
    virtual void setVisualStyleId(ZxDbObjectId) = 0;
    virtual bool visualStyle(ZxGiVisualStyle&) const = 0;
    virtual ZxDbObjectId visualStyleId() const = 0;
    virtual void setBackground(ZxDbObjectId) = 0;
    virtual ZxDbObjectId background() const = 0;
    /// On: the view has lights of its own, which stand beside the eye, in place of the drawing's. Off, as at first: it
    /// has them only while no light of the drawing shines.
    virtual void setLightingFlag(bool) = 0;
    /// Pixels for one unit.
    virtual void viewDependentTransform(const ZxGePoint3d&, ZxGePoint2d& scale) = 0;
    virtual ZxGsModel* modelOf(ZxGiDrawable*) = 0;
    virtual void getModels(ZxArray<ZxGsModel*>&) = 0;
    virtual ZxGsClientViewInfo* clientViewInfo() = 0;
    virtual bool pointInClipRegion(int32_t x, int32_t y) = 0;
    /// New image or null. The rectangle gives its size alone, last pixels included; the offset counts from the view's
    /// lower left corner. Views in windows give what the last update has drawn, and no more than that: clone tells how
    /// to get larger pictures.
    virtual std::unique_ptr<Imvo::Image> captureImage(const ZxGsDCPoint& offset, const ZxGsDCRect&, bool rowOrder,
                                                      GS::ImageOrientation, bool fromRayTracer) = 0;
    /// The same in the window. 1: the ray tracer has no memory; else 0, also when it isn't enabled or another device
    /// has it: isInteractiveRenderRunning tells.
    virtual int32_t beginInteractiveRender(ZxGsRenderProgressMonitor*) = 0;
    virtual void endInteractiveRender() = 0;
    virtual bool isInteractiveRenderRunning() const = 0;
    virtual void setMark() = 0;
    virtual bool clearMark() = 0;
    virtual bool isMarked() const = 0;
    virtual int32_t slot95() { return 0; }
};
