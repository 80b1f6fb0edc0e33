#pragma once

#include "capture/GsPrimitiveBatcher.h"
#include "capture/QorDrawState.h"
#include "capture/geometry/GsFigureState.h"
#include "capture/geometry/PendingLinetypePolyline.h"
#include "drawables/attributes/GsAttributes.h"
#include "host/ZxGeMatrix3d.h"
#include "older/KV_Matrix.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <utility>

class GsGeometry;
class GsSceneModel;
class GsNode;
class GsRasterImage;
class GsViewRelatedAttribute;
class KV_Segment_Set;
class OwnerDraw;
class ZxCmEntityColor;
class ZxCmTransparency;
class ZxDbPolyline;
class ZxDbRasterImage;
class ZxGeCircArc3d;
class ZxGeCurve2d;
class ZxGiClipBoundary;
class ZxGiCommonDraw;
class ZxGiDrawable;
class ZxGiEdgeData;
class ZxGiFaceData;
class ZxGiGdiDrawable;
class ZxGiHostOwnerDraw;
class ZxGiImageBGRA32;
class ZxGiPointCloud;
class ZxGiPolyline;
class ZxGiRenderBufferDescription;
class ZxGiSymbol;
class ZxGiTextStyle;
class ZxGiVertexData;
struct GsOwnTraits;
struct KvShellResult;
struct ZxGeMatrix2d;
template <typename T>
class ZxArray;
namespace QOR {
class ZxGiImageFill;
class ZxGiRenderBuffer;
} // namespace QOR

/// Turns the geometry calls of a host entity into drawables. They go into the container that is being recorded, or,
/// without one, are drawn at once. Most operations answer what the host's geometry interface asks for: false, to go on.
/// Part of a draw adapter, main thread. Bodies by kind of call: geometry, shells and text beside this file.
class GsGeometryCollector : public GsFigureState {
public:
    explicit GsGeometryCollector(QorDrawState& draw);
    GsGeometryCollector(const GsGeometryCollector&) = delete;

    // Recording
    /// An entity draws next, with the values that its attributes gave. Otherwise they are taken from its node.
    void startEntity(const GsOwnTraits& attributes);
    /// What is drawn from here on goes into the container; answers the former one.
    GsContainer* setTraitsDrawable(GsContainer* container, bool drawImmediately);
    void restoreTraitsDrawable(GsContainer* previous);
    GsContainer* target() const noexcept { return m_batcher.target; }
    GsPrimitiveBatcher& batcher() noexcept { return m_batcher; }
    PendingLinetypePolyline& pendingPolyline() noexcept { return m_pending; }
    const PendingLinetypePolyline& pendingPolyline() const noexcept { return m_pending; }
    /// Makes a drawable of the fill that is open and of the boundary drawn so far (GsFillCapture.cpp).
    void flushOpenFill() {
        if (view().traits().openFill())
            recordOpenFill();
    }

    GsViewState& view() const noexcept { return m_draw.view; }
    GsSceneModel& model() const noexcept { return m_draw.model; }
    GsNode* currentNode() const noexcept { return m_draw.node; }
    /// Of the entity being drawn.
    QorSubEntityTraitsBase& traits() const noexcept { return m_draw.captureTraits(); }
    ZxGiCommonDraw& draw() const noexcept { return m_draw.draw; }

    // Polylines (GsPolylineCapture.cpp)
    bool polyline(const ZxGiPolyline& polyline);
    bool polylineWithNormal(uint32_t count, const ZxGePoint3d* points, const ZxGeVector3d* normal, int64_t marker);
    bool polygon(uint32_t count, const ZxGePoint3d* points);
    bool polypoint(uint32_t count, const ZxGePoint3d* points, const ZxGeVector3d* normals, const int64_t* markers);
    bool rowOfDots(int32_t count, const ZxGePoint3d& first, const ZxGeVector3d& step);
    /// Completes the polyline on the way.
    bool drawPolyline(CapturedPolyline& polyline);
    /// True when the host's engine draws the linetype of the entity, false when the render library does. Wide bands can
    /// only be cut by the engine.
    bool settleLinetypeDecision(const ZxGeVector3d& normal = ZxGeVector3d::kZAxis, bool hasDashedBands = false);
    bool takesLinetypeOfInsert() const;
    /// Whether lines and curves are drawn now with a thickness.
    bool hasWalls() const;
    /// Records a polyline that needs no linetype from here any more, with its thickness.
    void emitExtrudedPolyline(const CapturedPolyline& polyline);
    bool point(const ZxGePoint3d& point, const ZxGeVector3d& normal, int64_t marker);
    /// Pairs of points, each a line.
    bool segmentList(uint32_t count, const ZxGePoint3d* points);

    // Curves and transforms (GsCurveCapture.cpp)
    bool circle(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal);
    bool circleByThreePoints(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3);
    bool circularArc(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal, const ZxGeVector3d& start,
                     double sweep, uint32_t arcType);
    bool circularArcByThreePoints(const ZxGePoint3d& p1, const ZxGePoint3d& p2, const ZxGePoint3d& p3,
                                  uint32_t arcType);
    /// Part of a polyline, all of it one segment to pick.
    void drawArcSegment(const ZxGeCircArc3d& arc, int64_t marker);
    /// These answer true when done.
    bool pushModelTransform(const ZxGeMatrix3d& matrix);
    bool pushModelTransformFromNormal(const ZxGeVector3d& normal);
    bool popModelTransform();
    /// These answer the pushed matrix.
    ZxGeMatrix3d pushPositionTransform(uint32_t behaviour, const ZxGePoint3d& position);
    ZxGeMatrix3d pushScaleTransform(uint32_t behaviour, const ZxGeVector3d& scale);
    ZxGeMatrix3d pushOrientationTransform(uint32_t behaviour, const ZxGeVector3d& vector);
    void pushTransform(GsPtr<GsViewRelatedAttribute> push);

    // Places that aren't the model's (QorGeometry.cpp)
    void getModelToWorld(ZxGeMatrix3d& matrix) const;
    void getWorldToModel(ZxGeMatrix3d& matrix) const;
    bool worldLine(const ZxGePoint3d points[2]);
    /// In coordinates of the eye or the device: a polygon when three points are the least, else a polyline.
    bool drawEye(uint32_t count, const ZxGePoint3d* points, uint32_t least);
    bool drawDc(uint32_t count, const ZxGePoint3d* points, uint32_t least);
    /// One loop of the open fill's boundary.
    bool edge(const ZxArray<ZxGeCurve2d*>& curves);

    // Faces (GsShellCapture.cpp)
    bool shell(uint32_t count, const ZxGePoint3d* points, uint32_t faceListSize, const int32_t* faceList,
               const ZxGiEdgeData* edgeData, const ZxGiFaceData* faceData, const ZxGiVertexData* vertexData,
               bool autoNormals);
    bool mesh(uint32_t rows, uint32_t columns, const ZxGePoint3d* points, const ZxGiEdgeData* edgeData,
              const ZxGiFaceData* faceData, const ZxGiVertexData* vertexData, bool autoNormals);

    // Nested drawables and precision (GsNestedDraw.cpp)
    /// Another drawable as part of the one that is being drawn; it has a node of its own.
    bool draw(ZxGiDrawable* drawable);
    /// How far a curve may be from its chords at the point, in world units; the range is optional.
    double deviation(uint32_t kind, const ZxGePoint3d& point, std::pair<double, double>* range = nullptr);

    // Text (GsTextCapture.cpp)
    bool text(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
              const wchar_t* text, int32_t length, bool raw, const ZxGiTextStyle& style, const double* advances);
    bool textStandardStyle(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                           double height, double widthFactor, double oblique, const wchar_t* text);

    // Buffers (GsRenderBufferCapture.cpp)
    bool renderBuffer(const ZxGiRenderBufferDescription& description);
    bool renderBuffer2(const QOR::ZxGiRenderBuffer& buffer, const ZxGiFaceData* faceData, const void* extra);
    bool pointCloud(const ZxGiPointCloud& cloud);

    // Lines without end and ellipses (GsInfiniteLineCapture.cpp)
    bool xline(const ZxGePoint3d& p1, const ZxGePoint3d& p2);
    bool ray(const ZxGePoint3d& p1, const ZxGePoint3d& p2);
    bool ellipticalArc(const ZxGePoint3d& centre, const ZxGeVector3d& normal, double majorRadius, double minorRadius,
                       double startAngle, double endAngle, double tilt, uint32_t arcType);

    // Lightweight polylines (GsPlineCapture.cpp)
    bool pline(const ZxDbPolyline& polyline, uint32_t fromIndex, uint32_t segmentCount);

    // Clip boundaries (GsClipCapture.cpp)
    bool pushClipBoundary(const ZxGiClipBoundary* boundary);
    void popClipBoundary();

    // Polygon sets, solids, splines and symbols (GsSolidCapture.cpp)
    bool polyPolygon(uint32_t count, const uint32_t* positionCounts, const ZxGePoint3d* positions,
                     const uint32_t* pointCounts, const ZxGePoint3d* points, const ZxCmEntityColor* outlineColors,
                     const uint32_t* outlineTypes, const ZxCmEntityColor* fillColors,
                     const ZxCmTransparency* fillOpacities);
    bool torus(const ZxGePoint3d& centre, double majorRadius, double minorRadius, const ZxGeVector3d& axis);
    bool cylinder(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius);
    bool cone(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius);
    bool box(const ZxGePoint3d& corner, const ZxGeVector3d& e1, const ZxGeVector3d& e2, const ZxGeVector3d& e3);
    bool sphere(const ZxGePoint3d& centre, double radius);
    bool spline(uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints, const ZxArray<double>& knots,
                const ZxArray<double>& weights, double tolerance);
    /// What was drawn before doesn't join what follows.
    void endFigure();
    bool symbol(ZxGiSymbol& symbol);
    bool symbolWithTransforms(ZxGiSymbol& symbol, uint32_t count, const int64_t* markers,
                              const ZxGeMatrix3d* transforms, const ZxCmEntityColor* colors);

    // Images and owner draws (GsImageCapture.cpp)
    bool image(const ZxGiImageBGRA32& image, const ZxGePoint3d& position, const ZxGeVector3d& u, const ZxGeVector3d& v,
               uint32_t transparencyMode, uint32_t filter);
    bool rasterImageEntity(const ZxDbRasterImage* entity);
    bool gdiDrawable(ZxGiGdiDrawable* drawable, const ZxGePoint3d& position, const ZxGeVector3d& u,
                     const ZxGeVector3d& v);
    bool rasterImageDc(const ZxGePoint3d& origin, const ZxGeVector3d& u, const ZxGeVector3d& v,
                       const ZxGeMatrix2d& pixelToDevice, ZxDbObjectId entity, uint32_t width, uint32_t height);
    bool ownerDrawDc(const ZxGePoint3d& corner1, const ZxGePoint3d& corner2, ZxGiHostOwnerDraw* content);
    bool ownerDraw2d(const ZxGePoint3d& p1, const ZxGePoint3d& p2, OwnerDraw* content);

    enum LinetypeDecision : uint32_t { kUndecided = 0, kRenderLibrary = 1, kHostEngine = 2 };
    LinetypeDecision linetypeDecision = kUndecided;
    bool isCutByHost() const { return linetypeDecision == kHostEngine; }
    bool curvePolyline = false; ///< the next polyline is a whole curve

private:
    friend class PendingLinetypePolyline;

    void recordOpenFill();
    /// What is recorded from here on has the host's dashes.
    void noteCut();

    /// The steps before every primitive. False: nothing is to be drawn.
    bool beginPrimitive();
    /// The same without closing the fill.
    bool canDraw() const;
    /// Whether a primitive without a container may be drawn at once.
    bool isShown() const;
    bool drawFigure(uint32_t count, const ZxGePoint3d* points, uint32_t least);
    bool canDrawFigure(uint32_t count, const ZxGePoint3d* points, uint32_t least);
    /// A figure that stands in the world or on the screen, whatever transforms are in force.
    bool drawPlaced(GsPtr<GsViewRelatedAttribute> place, uint32_t count, const ZxGePoint3d* points, uint32_t least);
    /// Those of what the entity draws now.
    GsGeometryMarks marks() const;
    /// Marks the primitive like that and records or draws it.
    void add(GsPtr<GsGeometry> primitive, int64_t marker);
    void add(GsPtr<GsGeometry> primitive);
    void addPicture(const GsPtr<GsRasterImage>& picture);
    void addShape(GsPtr<GsGeometry> shape);
    void addInfiniteLine(GsPtr<class GsAbstractLine> line);
    /// Records the pop of a recorded push.
    void recordPop();
    void addSegment(const ZxGePoint3d& from, const ZxGePoint3d& to, int64_t marker);
    void emitExtrusion(const CapturedPolyline& polyline, double thickness);
    void emitPolylinePieces(const CapturedPolyline& polyline);
    /// Whether the piece has joined those that wait to become one.
    bool joinPolylines(const struct StraightPiece& piece, const CapturedPolyline& polyline, int64_t marker);
    bool drawCircle(const ZxGeCircArc3d& circle);
    bool drawArc(const ZxGeCircArc3d& arc, uint32_t arcType);
    void drawSampled(ZxArray<ZxGePoint3d>& points, const ZxGeVector3d& normal);
    void drawImageFill(const QOR::ZxGiImageFill& fill, uint32_t count, const ZxGePoint3d* points);
    template <typename Push, typename... Arguments>
    ZxGeMatrix3d captureViewTransform(Arguments&&... arguments);
    struct GsFaceLook faceLook(bool isMesh) const;
    template <typename Source>
    bool drawFaces(const Source& faces, bool autoNormals);

    QorDrawState& m_draw;
    const GsNode* m_startedNode = nullptr; ///< whose entity has given the traits' values and draws next
    struct Recording {
        bool drawImmediately;
        int openTransforms;
        int openClips;
    };
    std::vector<Recording> m_interrupted; ///< by the present one
    int m_openTransforms = 0;             ///< pushes that wait for their pop
    int m_openClips = 0;
    int m_undefinedTransforms = 0; ///< the same from one that isn't finite on; nothing is drawn within it
    PendingLinetypePolyline m_pending;
    GsPtr<GsElaborateLinetypeWithVYR> m_cut; ///< noted last
    bool m_isCutNoted = false;               ///< in the present container
    struct {
        const GsNode* node = nullptr;
        uint32_t kind = 0;
        double fieldHeight = 0, pixelSize = 0, facetResolution = 0, deviation = 0;
    } m_deviation; ///< the last answer and what it was made for
    GsPrimitiveBatcher m_batcher;
};

class ZxGiGeometry;
/// Draws the dots through a geometry's polypoint.
bool rowOfDotsAsPolypoint(ZxGiGeometry& geometry, int32_t count, const ZxGePoint3d& first, const ZxGeVector3d& step);
/// Whether everything that is drawn for the view now may be seen: the layer, and no rollover highlighting that skips
/// it.
bool canDrawDirectly(GsViewState& view);
