/// Geometry calls that world and viewport drawing share; implemented by the display system, called by entities. Points
/// are in model coordinates; true tells the entity to stop drawing.
#pragma once
#include "host/Forward.h"
#include "host/ZxGeMatrix3d.h"
#include "host/ZxGePoint3d.h"
#include "host/ZxGeVector3d.h"
#include "host/ZxGiEnums.h"
#include "host/ZxRxObject.h"

class ZxGiGeometry : public ZxRxObject {
    ZXRX_CLASS(ZxGiGeometry)
    virtual void getModelToWorldTransform(ZxGeMatrix3d&) const = 0;
    virtual void getWorldToModelTransform(ZxGeMatrix3d&) const = 0;
    /// Answer true when done.
    virtual bool pushModelTransform(const ZxGeMatrix3d&) = 0;
    virtual bool pushModelTransformFromNormal(const ZxGeVector3d&) = 0;
    virtual bool popModelTransform() = 0;
    /// Answer the pushed matrix. What follows is drawn around a place, which the behaviour counts 0 in the world, 1 in
    /// parts of the view, 3 in pixels from the view's lower left corner; 2 and 4 draw in pixels of the window, around
    /// its corner or around the last such place.
    virtual ZxGeMatrix3d pushPositionTransform2(uint32_t behaviour, const ZxGePoint2d&) = 0;
    virtual ZxGeMatrix3d pushPositionTransform(uint32_t, const ZxGePoint3d&) = 0;
    virtual ZxGeMatrix3d pushScaleTransform2(uint32_t, const ZxGeVector2d&) = 0;
    virtual ZxGeMatrix3d pushScaleTransform(uint32_t, const ZxGeVector3d&) = 0;
    /// 1 and 2: what follows faces the eye; others turn nothing.
    virtual ZxGeMatrix3d pushOrientationTransform(uint32_t) = 0;
    /// Circles and polygons are filled, unless the traits say kFillNever.
    virtual bool circleByThreePoints(const ZxGePoint3d&, const ZxGePoint3d&, const ZxGePoint3d&) = 0;
    virtual bool circle(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal) = 0;
    virtual bool circularArcByThreePoints(const ZxGePoint3d& start, const ZxGePoint3d& onArc, const ZxGePoint3d& end,
                                          ZxGiArcType) = 0;
    virtual bool circularArc(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal,
                             const ZxGeVector3d& startVector, double sweep, ZxGiArcType) = 0;
    virtual bool polyline(const ZxGiPolyline&) = 0;
    /// Normal may be null, marker -1 none.
    virtual bool polylineWithNormal(uint32_t n, const ZxGePoint3d*, const ZxGeVector3d* normal, int64_t baseMarker) = 0;
    virtual bool polyPolyline(uint32_t n, const ZxGiPolyline*) = 0;
    virtual bool polygon(uint32_t n, const ZxGePoint3d*) = 0;
    /// Each polygon is drawn once at each of its positions, from where its points count. Filled ones have an outline
    /// besides, which those of polygon lack; outline type 31 leaves it out. Last four may be null.
    virtual bool polyPolygon(uint32_t n, const uint32_t* positionCounts, const ZxGePoint3d* positions,
                             const uint32_t* pointCounts, const ZxGePoint3d* points,
                             const ZxCmEntityColor* outlineColors, const uint32_t* outlineTypes,
                             const ZxCmEntityColor* fillColors, const ZxCmTransparency* fillOpacities) = 0;
    /// Data objects may be null. It is lit where it has normals: given ones, or with autoNormals (shells have theirs).
    virtual bool mesh(uint32_t rows, uint32_t columns, const ZxGePoint3d*, const ZxGiEdgeData*, const ZxGiFaceData*,
                      const ZxGiVertexData*, bool autoNormals) = 0;
    /// Face list: count (negative = hole) and that many indices, repeated. Result buffer unused.
    virtual bool shell(uint32_t n, const ZxGePoint3d*, uint32_t faceListSize, const int32_t* faceList,
                       const ZxGiEdgeData*, const ZxGiFaceData*, const ZxGiVertexData*, void* resultBuffer,
                       bool autoNormals) = 0;
    /// Length -1 = whole string; raw = no control codes.
    virtual bool text(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                      const wchar_t*, int32_t length, bool raw, const ZxGiTextStyle&) = 0;
    virtual bool textStandardStyle(const ZxGePoint3d& position, const ZxGeVector3d& normal,
                                   const ZxGeVector3d& direction, double height, double widthFactor, double oblique,
                                   const wchar_t*) = 0;
    virtual bool xline(const ZxGePoint3d&, const ZxGePoint3d&) = 0;
    virtual bool ray(const ZxGePoint3d&, const ZxGePoint3d&) = 0;
    virtual bool pline(const ZxDbPolyline&, uint32_t fromIndex = 0, uint32_t numSegs = 0) = 0;
    /// Nested drawable.
    virtual bool draw(ZxGiDrawable*) = 0;
    /// Also called by the system on foreign draw objects.
    virtual bool image(const ZxGiImageBGRA32&, const ZxGePoint3d& position, const ZxGeVector3d& u,
                       const ZxGeVector3d& v, uint32_t transparencyMode) = 0;
    virtual bool rowOfDots(int32_t count, const ZxGePoint3d& start, const ZxGeVector3d& step) = 0;
    /// From the start to the end angle, counter-clockwise around the normal, both counted from the major axis, which
    /// the tilt turns away from the x axis that belongs to the normal. Radians, negative ones too.
    virtual bool ellipticalArc(const ZxGePoint3d& centre, const ZxGeVector3d& normal, double majorRadius,
                               double minorRadius, double startAngle, double endAngle, double tilt, ZxGiArcType) = 0;
    virtual bool pushClipBoundary(const ZxGiClipBoundary*) = 0;
    virtual void popClipBoundary() = 0;
    /// World coordinates.
    virtual bool worldLine(const ZxGePoint3d points[2]) = 0;
    /// Points of one pixel in one colour; clouds of coloured ones are render buffers (ZxGiWorldGeometry). Last two may
    /// be null.
    virtual bool polypoint(uint32_t n, const ZxGePoint3d*, const ZxGeVector3d* normals, const int64_t* markers) = 0;
    virtual bool gdiDrawable(ZxGiGdiDrawable*, const ZxGePoint3d& position, const ZxGeVector3d& u,
                             const ZxGeVector3d& v) = 0;
    /// One boundary loop of the fill that `setFill` has opened; without one nothing is drawn. The curves are copied.
    virtual bool edge(const ZxArray<ZxGeCurve2d*>&) = 0;
    virtual bool slot43() { return false; }
};
