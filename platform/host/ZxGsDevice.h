/// A window or an off-screen surface that shows views. Made by the kernel, implemented by the display system. Colours
/// are 0xAABBGGRR. Main thread.
#pragma once
#include "host/Forward.h"
#include "host/ZxGsDCRect.h"
#include "host/ZxGsModel.h"
#include <memory>

class ZxGsDevice {
public:
    virtual ~ZxGsDevice() = default;
    virtual ZxGsGraphicsKernel* graphicsKernel() const = 0;
    virtual void invalidateRect(const ZxGsDCRect&, ZxGsModel::RenderType) = 0;
    virtual void invalidateAll(ZxGsModel::RenderType) = 0;
    virtual void slot4() {}
    virtual void slot5() {}
    virtual bool isValid() const = 0;
    /// Rectangle may be null; widened by what was drawn. Does nothing without a window: pictures draw themselves.
    virtual void update(ZxGsDCRect* updateRect, bool asynchronous) = 0;
    virtual void updateAsynchronously(ZxGsDCRect* updateRect) = 0;
    virtual void onSize(int32_t width, int32_t height) = 0;
    virtual void slot10() {}
    virtual void slot11() {}
    virtual void onDisplayDepthChange(int32_t bitsPerPixel) = 0;
    virtual bool add(ZxGsView*) = 0;
    virtual bool erase(ZxGsView*) = 0;
    virtual void eraseAll() = 0;
    virtual bool setBackgroundColor(uint32_t) = 0;
    virtual uint32_t getBackgroundColor() const = 0;
    virtual void setLogicalPalette(const uint32_t*, int32_t count) = 0;
    /// Entry = blue, green, red, ignored.
    virtual void setPhysicalPalette(const uint8_t (*entries)[4], int32_t count) = 0;
    virtual void slot20() {}
    /// Host value 2 sets a view flag on attach.
    virtual void setHostValue(uint32_t) = 0;
    virtual uint32_t hostValue() const = 0;
    virtual void setHostData(uint64_t) = 0;
    virtual uint64_t hostData() const = 0;
    virtual void setHostFlag(uint8_t) = 0;
    /// The picture from the origin on, which counts from the upper left corner here. Of the rectangle only the size
    /// counts (right - left, top - bottom: without the last pixels); ZxGsDCRect() stands for the whole device. New
    /// image or null.
    virtual std::unique_ptr<Imvo::Image> getSnapShot(const ZxGsDCPoint& origin, const ZxGsDCRect&, uint32_t format,
                                                     uint64_t argument) = 0;
    virtual int32_t capabilityWidth() const = 0;
    virtual int32_t capabilityHeight() const = 0;
    virtual void setDesiredFrameRate(float) = 0;
    virtual void pauseInteractiveRender() = 0;
    virtual void resumeInteractiveRender() = 0;
    virtual void checkRenderingProgress() = 0;
    virtual int32_t beginInteractiveRender(ZxGsRenderProgressMonitor*) = 0;
    virtual void endInteractiveRender() = 0;
    virtual bool isInteractiveRenderActive() const = 0;
    virtual void setFontKerningDisplay(bool) = 0;
};
