/*
 * Connects the two geometry interfaces that entities draw into with a collector, which does the
 * work. CaptureGeometry owns the collector and implements the calls both interfaces share; the two
 * derived templates add what only a world draw or only a viewport draw offers. Calls are mostly
 * handed on unchecked and the collector's answer is returned. Some are adapted on the way: 2D
 * values are widened to 3D, arguments the interface lacks are filled in, and some that the
 * collector doesn't take are dropped. A collector used here must offer the methods that are called
 * on it.
 */
#pragma once

#include "capture/GsGeometryCollector.h"
#include "capture/QorDrawState.h"
#include "host/ZxGeMatrix2d.h"
#include "host/ZxGePoint2d.h"
#include "host/ZxGeVector2d.h"
#include "host/ZxGiPolyline.h"
#include "host/ZxGiViewportGeometry.h"
#include "host/ZxGiWorldGeometry.h"

/// The geometry calls that world and viewport drawing share, handed on to a collector: one that draws for a view
/// (GsGeometryCollector), or one that only records for a job (GsCommonGeometry). Part of what entities draw into, main
/// thread.
template <typename Interface, typename Collector>
class CaptureGeometry : public Interface {
public:
    // Passes its arguments straight to the collector, so each kind of collector can have its own
    // constructor. QorDrawState::Parts gives the draw state.
    template <typename... Arguments>
    explicit CaptureGeometry(Arguments&&... arguments) : m_collector(std::forward<Arguments>(arguments)...) {}
    // Gives access to what the host's interface doesn't offer, such as the target container or the
    // flush of an open fill. The reference holds as long as this geometry lives.
    Collector& collector() noexcept { return m_collector; }

    // This and the inverse below are const, so the collector must be able to work out its matrix
    // in const methods.
    void getModelToWorldTransform(ZxGeMatrix3d& matrix) const override { m_collector.getModelToWorld(matrix); }
    void getWorldToModelTransform(ZxGeMatrix3d& matrix) const override { m_collector.getWorldToModel(matrix); }
    // Each push needs one popModelTransform, or all that is drawn later keeps the transform.
    bool pushModelTransform(const ZxGeMatrix3d& matrix) override { return m_collector.pushModelTransform(matrix); }
    bool pushModelTransformFromNormal(const ZxGeVector3d& normal) override {
        return m_collector.pushModelTransformFromNormal(normal);
    }
    bool popModelTransform() override { return m_collector.popModelTransform(); }
    // A 2D position lies in the plane z = 0, so (3, 4) is pushed as (3, 4, 0).
    ZxGeMatrix3d pushPositionTransform2(uint32_t behaviour, const ZxGePoint2d& position) override {
        return m_collector.pushPositionTransform(behaviour, {position.x, position.y, 0});
    }
    ZxGeMatrix3d pushPositionTransform(uint32_t behaviour, const ZxGePoint3d& position) override {
        return m_collector.pushPositionTransform(behaviour, position);
    }
    // The third factor has to be 1, so (2, 3) becomes (2, 3, 1). With 0 the geometry would be
    // flattened and the matrix could no longer be inverted for getWorldToModelTransform.
    ZxGeMatrix3d pushScaleTransform2(uint32_t behaviour, const ZxGeVector2d& scale) override {
        return m_collector.pushScaleTransform(behaviour, {scale.x, scale.y, 1});
    }
    ZxGeMatrix3d pushScaleTransform(uint32_t behaviour, const ZxGeVector3d& scale) override {
        return m_collector.pushScaleTransform(behaviour, scale);
    }
    // The interface names no direction, while the collector wants one; it gets the z axis.
    ZxGeMatrix3d pushOrientationTransform(uint32_t behaviour) override {
        return m_collector.pushOrientationTransform(behaviour, ZxGeVector3d::kZAxis);
    }
    bool circleByThreePoints(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3) override {
        return m_collector.circleByThreePoints(p1, p2, p3);
    }
    bool circle(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal) override {
        return m_collector.circle(centre, radius, normal);
    }
    // The three points must stay in the order start, on the arc, end. They have the same type, so
    // the compiler would not notice a swap.
    bool circularArcByThreePoints(const ZxGePoint3d& start, const ZxGePoint3d& onArc, const ZxGePoint3d& end,
                                  ZxGiArcType type) override {
        return m_collector.circularArcByThreePoints(start, onArc, end, type);
    }
    bool circularArc(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal, const ZxGeVector3d& start,
                     double sweep, ZxGiArcType type) override {
        return m_collector.circularArc(centre, radius, normal, start, sweep, type);
    }
    bool polyline(const ZxGiPolyline& polyline) override { return m_collector.polyline(polyline); }
    // The normal may be null: the collector's own drawFigure calls the same method with a null
    // normal and -1 as the marker.
    bool polylineWithNormal(uint32_t count, const ZxGePoint3d* points, const ZxGeVector3d* normal,
                            int64_t marker) override {
        return m_collector.polylineWithNormal(count, points, normal, marker);
    }
    // Hands the polylines over one by one and stops at the first that answers true. If the second
    // of three does so, the third is never drawn and the caller gets true. A null array or a count
    // of zero draws nothing and gives false.
    bool polyPolyline(uint32_t count, const ZxGiPolyline* polylines) override {
        for (uint32_t i = 0; polylines && i < count; ++i)
            if (m_collector.polyline(polylines[i]))
                return true;
        return false;
    }
    // No minimum count is checked here; a polygon of fewer than three points reaches the collector
    // as it is.
    bool polygon(uint32_t count, const ZxGePoint3d* points) override { return m_collector.polygon(count, points); }
    // Outline and fill colours have the same type, as have the three arrays of counts and outline
    // types, so a swap in this long list would still compile.
    bool polyPolygon(uint32_t count, const uint32_t* positionCounts, const ZxGePoint3d* positions,
                     const uint32_t* pointCounts, const ZxGePoint3d* points, const ZxCmEntityColor* outlineColors,
                     const uint32_t* outlineTypes, const ZxCmEntityColor* fillColors,
                     const ZxCmTransparency* fillOpacities) override {
        return m_collector.polyPolygon(count, positionCounts, positions, pointCounts, points, outlineColors,
                                       outlineTypes, fillColors, fillOpacities);
    }
    // Rows come before columns here and in the collector; both are plain counts, so an exchange
    // would go unnoticed by the compiler.
    bool mesh(uint32_t rows, uint32_t columns, const ZxGePoint3d* points, const ZxGiEdgeData* edgeData,
              const ZxGiFaceData* faceData, const ZxGiVertexData* vertexData, bool autoNormals) override {
        return m_collector.mesh(rows, columns, points, edgeData, faceData, vertexData, autoNormals);
    }
    // The unnamed pointer is dropped, because the collector's shell has no parameter for it. The
    // other arguments keep their order.
    bool shell(uint32_t count, const ZxGePoint3d* points, uint32_t faceListSize, const int32_t* faceList,
               const ZxGiEdgeData* edgeData, const ZxGiFaceData* faceData, const ZxGiVertexData* vertexData, void*,
               bool autoNormals) override {
        return m_collector.shell(count, points, faceListSize, faceList, edgeData, faceData, vertexData, autoNormals);
    }
    // Shares the collector's method with text2. The null at the end says that no advances were
    // given, so a collector must accept null there.
    bool text(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
              const wchar_t* text, int32_t length, bool raw, const ZxGiTextStyle& style) override {
        return m_collector.text(position, normal, direction, text, length, raw, style, nullptr);
    }
    bool textStandardStyle(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                           double height, double widthFactor, double oblique, const wchar_t* text) override {
        return m_collector.textStandardStyle(position, normal, direction, height, widthFactor, oblique, text);
    }
    // Differs from text only in that the entity's advances are passed on, which may themselves be
    // null.
    bool text2(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
               const wchar_t* text, int32_t length, bool raw, const ZxGiTextStyle& style,
               const double* advances) override {
        return m_collector.text(position, normal, direction, text, length, raw, style, advances);
    }
    bool xline(const ZxGePoint3d& p1, const ZxGePoint3d& p2) override { return m_collector.xline(p1, p2); }
    bool ray(const ZxGePoint3d& p1, const ZxGePoint3d& p2) override { return m_collector.ray(p1, p2); }
    // The index and the count go on unchecked against the polyline, so the collector has to deal
    // with a range that doesn't fit.
    bool pline(const ZxDbPolyline& polyline, uint32_t fromIndex, uint32_t segmentCount) override {
        return m_collector.pline(polyline, fromIndex, segmentCount);
    }
    bool draw(ZxGiDrawable* drawable) override { return m_collector.draw(drawable); }
    // The collector's image takes one argument more than the interface has; it is always 1 from
    // here.
    bool image(const ZxGiImageBGRA32& image, const ZxGePoint3d& position, const ZxGeVector3d& u, const ZxGeVector3d& v,
               uint32_t transparencyMode) override {
        return m_collector.image(image, position, u, v, transparencyMode, 1);
    }
    // The count is signed and handed on as it is, so zero or a negative number has to be handled
    // by the collector.
    bool rowOfDots(int32_t count, const ZxGePoint3d& start, const ZxGeVector3d& step) override {
        return m_collector.rowOfDots(count, start, step);
    }
    // Five doubles follow one another: major radius, minor radius, start angle, end angle, tilt.
    // Only their order tells them apart.
    bool ellipticalArc(const ZxGePoint3d& centre, const ZxGeVector3d& normal, double majorRadius, double minorRadius,
                       double startAngle, double endAngle, double tilt, ZxGiArcType type) override {
        return m_collector.ellipticalArc(centre, normal, majorRadius, minorRadius, startAngle, endAngle, tilt, type);
    }
    // Belongs with popClipBoundary below, which takes no argument and so cannot tell which
    // boundary the caller means to remove.
    bool pushClipBoundary(const ZxGiClipBoundary* boundary) override { return m_collector.pushClipBoundary(boundary); }
    void popClipBoundary() override { m_collector.popClipBoundary(); }
    // The parameter is a plain pointer despite the array notation. GsGeometryCollector answers a
    // null one with false.
    bool worldLine(const ZxGePoint3d points[2]) override { return m_collector.worldLine(points); }
    bool polypoint(uint32_t count, const ZxGePoint3d* points, const ZxGeVector3d* normals,
                   const int64_t* markers) override {
        return m_collector.polypoint(count, points, normals, markers);
    }
    bool gdiDrawable(ZxGiGdiDrawable* drawable, const ZxGePoint3d& position, const ZxGeVector3d& u,
                     const ZxGeVector3d& v) override {
        return m_collector.gdiDrawable(drawable, position, u, v);
    }
    // Adds to the boundary of the fill that the entity set in the traits before; with
    // GsGeometryCollector nothing is drawn by this call itself.
    bool edge(const ZxArray<ZxGeCurve2d*>& curves) override { return m_collector.edge(curves); }

protected:
    // Held by value, and QorDrawState keeps a reference to it. The geometry must therefore stay
    // where it is as long as the draw state lives.
    Collector m_collector;
};

/// Geometry calls of an entity's world draw.
template <typename Collector>
class WorldGeometryOf : public CaptureGeometry<ZxGiWorldGeometry, Collector> {
public:
    using CaptureGeometry<ZxGiWorldGeometry, Collector>::CaptureGeometry;

    // The plain name m_collector works in this class only through the using declaration at its
    // end, since names from a base that depends on template parameters are not found otherwise.
    bool renderBuffer(const ZxGiRenderBufferDescription& description) override {
        return m_collector.renderBuffer(description);
    }
    bool pointCloud(const ZxGiPointCloud& cloud) override { return m_collector.pointCloud(cloud); }
    // The major radius goes before the minor one, and the axis comes last, unlike in cylinder and
    // cone.
    bool torus(const ZxGePoint3d& centre, double majorRadius, double minorRadius, const ZxGeVector3d& axis) override {
        return m_collector.torus(centre, majorRadius, minorRadius, axis);
    }
    bool cylinder(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) override {
        return m_collector.cylinder(base, axis, radius);
    }
    bool cone(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) override {
        return m_collector.cone(base, axis, radius);
    }
    bool box(const ZxGePoint3d& corner, const ZxGeVector3d& e1, const ZxGeVector3d& e2,
             const ZxGeVector3d& e3) override {
        return m_collector.box(corner, e1, e2, e3);
    }
    bool sphere(const ZxGePoint3d& centre, double radius) override { return m_collector.sphere(centre, radius); }
    bool spline(uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints, const ZxArray<double>& knots,
                const ZxArray<double>& weights, double tolerance) override {
        return m_collector.spline(degree, controlPoints, knots, weights, tolerance);
    }
    // The loop over the instances is in the collector. It calls its own symbol for each of them,
    // not the override below.
    bool symbolWithTransforms(ZxGiSymbol& symbol, uint32_t count, const int64_t* markers,
                              const ZxGeMatrix3d* transforms, const ZxCmEntityColor* colors) override {
        return m_collector.symbolWithTransforms(symbol, count, markers, transforms, colors);
    }
    bool symbol(ZxGiSymbol& symbol) override { return m_collector.symbol(symbol); }
    // Takes a finished buffer object, whereas renderBuffer takes a description; the collector
    // keeps the two apart as well.
    bool renderBuffer2(const QOR::ZxGiRenderBuffer& buffer, const ZxGiFaceData* faceData, const void* extra) override {
        return m_collector.renderBuffer2(buffer, faceData, extra);
    }

private:
    using CaptureGeometry<ZxGiWorldGeometry, Collector>::m_collector;
};

/// Geometry calls of an entity's viewport draw.
template <typename Collector>
class ViewportGeometryOf : public CaptureGeometry<ZxGiViewportGeometry, Collector> {
public:
    using CaptureGeometry<ZxGiViewportGeometry, Collector>::CaptureGeometry;

    // The 2 is the smallest count accepted and at the same time selects a polyline, so a single
    // point draws nothing.
    bool polylineEye(uint32_t count, const ZxGePoint3d* points) override {
        return m_collector.drawEye(count, points, 2);
    }
    // The 3 makes the collector draw a polygon and refuse two points, which polylineEye would
    // accept.
    bool polygonEye(uint32_t count, const ZxGePoint3d* points) override {
        return m_collector.drawEye(count, points, 3);
    }
    // Takes the same numbers as the eye calls, 2 for a polyline and 3 for a polygon; only the
    // transform pushed around the figure differs.
    bool polylineDc(uint32_t count, const ZxGePoint3d* points) override { return m_collector.drawDc(count, points, 2); }
    bool polygonDc(uint32_t count, const ZxGePoint3d* points) override { return m_collector.drawDc(count, points, 3); }
    // The unnamed pointer between the entity's id and the width is not passed on; the collector's
    // method has no place for it.
    bool rasterImageDc(const ZxGePoint3d& origin, const ZxGeVector3d& u, const ZxGeVector3d& v,
                       const ZxGeMatrix2d& pixelToDevice, ZxDbObjectId entity, const void*, uint32_t width,
                       uint32_t height) override {
        return m_collector.rasterImageDc(origin, u, v, pixelToDevice, entity, width, height);
    }
    // The content goes on as the bare pointer, without a null check. ownerDraw2d below does the
    // same with its own type of content.
    bool ownerDrawDc(const ZxGePoint3d& corner1, const ZxGePoint3d& corner2, ZxGiHostOwnerDraw* content) override {
        return m_collector.ownerDrawDc(corner1, corner2, content);
    }
    bool ownerDraw2d(const ZxGePoint3d& p1, const ZxGePoint3d& p2, OwnerDraw* content) override {
        return m_collector.ownerDraw2d(p1, p2, content);
    }

private:
    using CaptureGeometry<ZxGiViewportGeometry, Collector>::m_collector;
};

using WorldGeometry = WorldGeometryOf<GsGeometryCollector>;
using ViewportGeometry = ViewportGeometryOf<GsGeometryCollector>;
