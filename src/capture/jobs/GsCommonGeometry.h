#pragma once

#include "capture/QorGeometry.h"
#include "capture/geometry/GsFigureState.h"
#include "capture/geometry/GsPolylinePieces.h"

#include <array>

class GsDrawable;
class GsDrawableTraits;
class GsGeometry;
struct GsDrawContext;
struct GsFaceLook;
struct KvShellSource;

/// The geometry of entities that a job lets draw. Each call becomes drawables of its own: nothing is merged, cut into
/// dashes or drawn here, and shells, meshes and texts wait for the regen thread. Part of a draw context, main thread.
class GsCommonGeometry : public GsFigureState {
public:
    /// For world or viewport drawing.
    GsCommonGeometry(GsDrawContext& context, bool isViewport) : m_context(context), m_isViewport(isViewport) {}

    GsDrawableTraits& traits() const noexcept;
    ZxGiCommonDraw& draw() const noexcept;
    void endFigure() {}

    // Transforms. They are only kept for the view's answers: who asks for them is drawn there.
    void getModelToWorld(ZxGeMatrix3d&) const { leaveToView(); }
    void getWorldToModel(ZxGeMatrix3d&) const { leaveToView(); }
    bool pushModelTransform(const ZxGeMatrix3d& matrix);
    bool pushModelTransformFromNormal(const ZxGeVector3d& normal);
    bool popModelTransform();
    bool worldLine(const ZxGePoint3d points[2]);
    bool drawEye(uint32_t count, const ZxGePoint3d* points, uint32_t least);
    bool drawDc(uint32_t count, const ZxGePoint3d* points, uint32_t least);

    // Points and lines
    bool point(const ZxGePoint3d& point, int64_t marker = -1);
    bool polyline(const ZxGiPolyline& polyline);
    bool polylineWithNormal(uint32_t count, const ZxGePoint3d* points, const ZxGeVector3d* normal, int64_t marker);
    bool drawPolyline(CapturedPolyline line);
    /// Part of a polyline, all of it one segment to pick.
    void drawArcSegment(const ZxGeCircArc3d& arc, int64_t marker);
    bool isCutByHost() const { return false; }
    bool polygon(uint32_t count, const ZxGePoint3d* points);
    bool polypoint(uint32_t count, const ZxGePoint3d* points, const ZxGeVector3d* normals, const int64_t* markers);
    bool rowOfDots(int32_t count, const ZxGePoint3d& first, const ZxGeVector3d& step);
    bool xline(const ZxGePoint3d& p1, const ZxGePoint3d& p2);
    bool ray(const ZxGePoint3d& p1, const ZxGePoint3d& p2);
    bool pline(const ZxDbPolyline& polyline, uint32_t fromIndex, uint32_t segmentCount);
    /// Pairs of points, each a line.
    bool lineSegments(uint32_t count, const ZxGePoint3d* points);

    // Curves and solids (GsJobCurves.cpp)
    bool circle(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal);
    bool circleByThreePoints(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3);
    bool circularArc(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal, const ZxGeVector3d& start,
                     double sweep, uint32_t arcType);
    bool circularArcByThreePoints(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3,
                                  uint32_t arcType);
    bool ellipticalArc(const ZxGePoint3d& centre, const ZxGeVector3d& normal, double majorRadius, double minorRadius,
                       double startAngle, double endAngle, double tilt, uint32_t arcType);
    bool torus(const ZxGePoint3d& centre, double majorRadius, double minorRadius, const ZxGeVector3d& axis);
    bool cylinder(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius);
    bool cone(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius);
    bool box(const ZxGePoint3d& corner, const ZxGeVector3d& e1, const ZxGeVector3d& e2, const ZxGeVector3d& e3);
    bool sphere(const ZxGePoint3d& centre, double radius);
    bool spline(uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints, const ZxArray<double>& knots,
                const ZxArray<double>& weights, double tolerance);
    /// How far a curve may be from its chords at the point, in model units; kept for the rest of the draw.
    double deviation(uint32_t kind, const ZxGePoint3d& point);

    // Faces
    bool polyPolygon(uint32_t count, const uint32_t* positionCounts, const ZxGePoint3d* positions,
                     const uint32_t* pointCounts, const ZxGePoint3d* points, const ZxCmEntityColor* outlineColors,
                     const uint32_t* outlineTypes, const ZxCmEntityColor* fillColors,
                     const ZxCmTransparency* fillOpacities);
    bool shell(uint32_t count, const ZxGePoint3d* points, uint32_t faceListSize, const int32_t* faceList,
               const ZxGiEdgeData* edgeData, const ZxGiFaceData* faceData, const ZxGiVertexData* vertexData,
               bool autoNormals);
    bool mesh(uint32_t rows, uint32_t columns, const ZxGePoint3d* points, const ZxGiEdgeData* edgeData,
              const ZxGiFaceData* faceData, const ZxGiVertexData* vertexData, bool autoNormals);

    // Texts (GsJobText.cpp)
    bool text(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
              const wchar_t* text, int32_t length, bool raw, const ZxGiTextStyle& style, const double* advances);

    bool image(const ZxGiImageBGRA32& image, const ZxGePoint3d& position, const ZxGeVector3d& u, const ZxGeVector3d& v,
               uint32_t transparencyMode, uint32_t filter);
    /// Another drawable as part of the one that is being drawn; it has a node of its own (GsNestedDraw.cpp).
    bool draw(ZxGiDrawable* drawable);

    // These need a place in a view: they record nothing, and the entity is drawn there instead.
    ZxGeMatrix3d pushPositionTransform(uint32_t, const ZxGePoint3d&) { return pushForView(); }
    ZxGeMatrix3d pushScaleTransform(uint32_t, const ZxGeVector3d&) { return pushForView(); }
    ZxGeMatrix3d pushOrientationTransform(uint32_t, const ZxGeVector3d&) { return pushForView(); }
    bool textStandardStyle(const ZxGePoint3d&, const ZxGeVector3d&, const ZxGeVector3d&, double, double, double,
                           const wchar_t*) {
        return leaveToView();
    }
    bool pushClipBoundary(const ZxGiClipBoundary*) { return leaveToView(); }
    void popClipBoundary() {}
    bool edge(const ZxArray<ZxGeCurve2d*>&) { return leaveToView(); }
    bool gdiDrawable(ZxGiGdiDrawable*, const ZxGePoint3d&, const ZxGeVector3d&, const ZxGeVector3d&) {
        leaveToView();
        return true;
    }
    bool renderBuffer(const ZxGiRenderBufferDescription&) { return leaveToView(); }
    bool renderBuffer2(const QOR::ZxGiRenderBuffer&, const ZxGiFaceData*, const void*) { return leaveToView(); }
    bool pointCloud(const ZxGiPointCloud&) { return leaveToView(); }
    bool symbol(ZxGiSymbol&) { return leaveToView(); }
    bool symbolWithTransforms(ZxGiSymbol&, uint32_t, const int64_t*, const ZxGeMatrix3d*, const ZxCmEntityColor*) {
        return leaveToView();
    }
    bool rasterImageDc(const ZxGePoint3d&, const ZxGeVector3d&, const ZxGeVector3d&, const ZxGeMatrix2d&, ZxDbObjectId,
                       uint32_t, uint32_t) {
        return leaveToView();
    }
    bool ownerDrawDc(const ZxGePoint3d&, const ZxGePoint3d&, ZxGiHostOwnerDraw*) { return leaveToView(); }
    /// Takes the content over; the entity makes another for the view.
    bool ownerDraw2d(const ZxGePoint3d& p1, const ZxGePoint3d& p2, OwnerDraw* content);

private:
    bool isSkipped() const;
    bool mayBeDashed() const;
    bool leaveToView() const;
    /// What has a thickness is cut into lines first, which the view does.
    void drawCurve(GsPtr<GsGeometry> curve);
    /// Records the primitive as part of what the entity draws now.
    void add(GsPtr<GsGeometry> primitive, int64_t marker);
    void add(GsPtr<GsGeometry> primitive);
    void record(GsPtr<GsGeometry> primitive);
    void addShape(GsPtr<GsGeometry> shape);
    GsFaceLook faceLook(bool isMesh) const;
    ZxGeMatrix3d pushForView() const {
        leaveToView();
        return {};
    }
    template <typename Line>
    bool endlessLine(const ZxGePoint3d& p1, const ZxGePoint3d& p2);
    bool isFilled() const;
    double computeDeviation(uint32_t kind, const ZxGePoint3d& point) const;

    GsDrawContext& m_context;
    const bool m_isViewport;
    std::array<double, 5> m_deviations{-1, -1, -1, -1, -1}; ///< by kind; negative: not asked for yet
};

class GsWorldGeometry final : public WorldGeometryOf<GsCommonGeometry> {
public:
    explicit GsWorldGeometry(GsDrawContext& context) : WorldGeometryOf(context, false) {}
    ZxRxClass* isA() const override;
};

class GsViewportGeometry final : public ViewportGeometryOf<GsCommonGeometry> {
public:
    explicit GsViewportGeometry(GsDrawContext& context) : ViewportGeometryOf(context, true) {}
    ZxRxClass* isA() const override;
};
