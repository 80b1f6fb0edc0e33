/// Geometry calls of an entity's world draw.
#pragma once
#include "host/ZxGiGeometry.h"

class ZxGiWorldGeometry : public ZxGiGeometry {
    ZXRX_CLASS(ZxGiWorldGeometry)
    virtual void slot44() {}
    virtual void slot45() {}
    virtual bool renderBuffer(const ZxGiRenderBufferDescription&) = 0;
    virtual bool pointCloud(const ZxGiPointCloud&) = 0;
    /// Body here: false. Not overridden.
    virtual bool drawSelectionDelegate(ZxGiDrawable*) { return false; }
    /// Advances are places along the line, one where each letter begins, not widths.
    virtual bool text2(const ZxGePoint3d&, const ZxGeVector3d& normal, const ZxGeVector3d& direction, const wchar_t*,
                       int32_t length, bool raw, const ZxGiTextStyle&, const double* advances) = 0;
    /// Axis length = height.
    virtual bool torus(const ZxGePoint3d& centre, double majorRadius, double minorRadius, const ZxGeVector3d& axis) = 0;
    virtual bool cylinder(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) = 0;
    virtual bool cone(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) = 0;
    virtual bool box(const ZxGePoint3d& corner, const ZxGeVector3d& e1, const ZxGeVector3d& e2,
                     const ZxGeVector3d& e3) = 0;
    virtual bool sphere(const ZxGePoint3d& centre, double radius) = 0;
    /// Weights used only when as many as control points.
    virtual bool spline(uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints, const ZxArray<double>& knots,
                        const ZxArray<double>& weights, double tolerance) = 0;
    virtual bool symbolWithTransforms(ZxGiSymbol&, uint32_t n, const int64_t* markers, const ZxGeMatrix3d* transforms,
                                      const ZxCmEntityColor* colors) = 0;
    virtual bool symbol(ZxGiSymbol&) = 0;
    /// Last two may be null; extra is only kept.
    virtual bool renderBuffer2(const QOR::ZxGiRenderBuffer&, const ZxGiFaceData*, const void* extra) = 0;
};
