/// Geometry calls of an entity's viewport draw.
#pragma once
#include "host/ZxGiGeometry.h"

class ZxGiViewportGeometry : public ZxGiGeometry {
    ZXRX_CLASS(ZxGiViewportGeometry)
    /// Eye coordinates are those of ZxGiViewport, device ones are pixels of the window, from its lower left corner.
    virtual bool polylineEye(uint32_t n, const ZxGePoint3d*) = 0;
    virtual bool polygonEye(uint32_t n, const ZxGePoint3d*) = 0;
    virtual bool polylineDc(uint32_t n, const ZxGePoint3d*) = 0;
    virtual bool polygonDc(uint32_t n, const ZxGePoint3d*) = 0;
    /// Further arguments of the host are never read and are left out.
    virtual bool rasterImageDc(const ZxGePoint3d& origin, const ZxGeVector3d& u, const ZxGeVector3d& v,
                               const ZxGeMatrix2d& pixelToDevice, ZxDbObjectId entity, const void* unread,
                               uint32_t width, uint32_t height) = 0;
    virtual bool slot49() { return false; }
    virtual bool slot51() { return false; }
    virtual bool slot52() { return false; }
    virtual bool slot53() { return false; }
    /// Equal corners = no extents.
    virtual bool ownerDrawDc(const ZxGePoint3d& corner1, const ZxGePoint3d& corner2, ZxGiHostOwnerDraw*) = 0;
    virtual bool text2(const ZxGePoint3d&, const ZxGeVector3d& normal, const ZxGeVector3d& direction, const wchar_t*,
                       int32_t length, bool raw, const ZxGiTextStyle&, const double* advances) = 0;
    /// The drawable takes the object over.
    virtual bool ownerDraw2d(const ZxGePoint3d& p1, const ZxGePoint3d& p2, OwnerDraw*) = 0;
};
