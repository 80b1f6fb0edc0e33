/// What an entity may ask about the view that it draws for.
#pragma once
#include "host/Forward.h"
#include "host/ZxGeVector3d.h"
#include "host/ZxRxObject.h"

class ZxGiViewport : public ZxRxObject {
    ZXRX_CLASS(ZxGiViewport)
    /// Eye coordinates count from the target: x to the right, y up, z away from the viewer.
    virtual void getModelToEyeTransform(ZxGeMatrix3d&) const = 0;
    virtual void getEyeToModelTransform(ZxGeMatrix3d&) const = 0;
    virtual void getWorldToEyeTransform(ZxGeMatrix3d&) const = 0;
    virtual void getEyeToWorldTransform(ZxGeMatrix3d&) const = 0;
    virtual bool isPerspective() const = 0;
    /// False leaves the point alone.
    virtual bool doPerspective(ZxGePoint3d&) const = 0;
    virtual bool doInversePerspective(ZxGePoint3d&) const = 0;
    /// Pixels for one unit: x across, y up. What depends on them is drawn anew after each zoom when setAttributes
    /// answers kRegenEveryDraw, too; else it keeps the size that it had at first.
    virtual void pixelsPerUnitAt(const ZxGePoint3d&, ZxGePoint2d& out) const = 0;
    virtual void getCameraLocation(ZxGePoint3d&) const = 0;
    virtual void getCameraTarget(ZxGePoint3d&) const = 0;
    virtual void getCameraUpVector(ZxGeVector3d&) const = 0;
    virtual int64_t viewportId() const = 0;
    virtual int32_t windowId() const = 0;
    /// In units of the drawing from the target, while polylineDc and its like count in pixels.
    virtual void getViewportDcCorners(ZxGePoint2d& lowerLeft, ZxGePoint2d& upperRight) const = 0;
    virtual bool getFrontAndBackClipValues(bool& frontOn, bool& backOn, double& front, double& back) const = 0;
    virtual double slot22() const { return 1.0; }
    virtual double slot23() const { return 0.0; }
    virtual bool slot24() const { return true; }
    virtual ZxGeVector3d viewDir() const = 0; // target to eye, unit length
    virtual int32_t slot26() const { return 0; }
};
