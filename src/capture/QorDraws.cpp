#include "capture/QorViewportDraw.h"
#include "capture/QorWorldDraw.h"

#include "host/ErrorStatus.h"
#include "host/ZxCmEntityColor.h"
#include "host/ZxDbObjectId.h"
#include "host/ZxGeMatrix2d.h"
#include "host/ZxGeMatrix3d.h"
#include "host/ZxGiContext.h"
#include "host/ZxGiNonEntityTraits.h"
#include "host/ZxGiViewport.h"
#include "host/ZxGiViewportGeometry.h"
#include "host/ZxGiWorldGeometry.h"
#include "model/GsModel.h"

namespace {

/// Geometry calls that record nothing yet.
template <typename Interface>
class GeometryBase : public Interface {
public:
    void getModelToWorldTransform(ZxGeMatrix3d&) const override {}
    void getWorldToModelTransform(ZxGeMatrix3d&) const override {}
    bool pushModelTransform(const ZxGeMatrix3d&) override { return {}; }
    bool pushModelTransformFromNormal(const ZxGeVector3d&) override { return {}; }
    bool popModelTransform() override { return {}; }
    ZxGeMatrix3d pushPositionTransform2(uint32_t behaviour, const ZxGePoint2d&) override { return {}; }
    ZxGeMatrix3d pushPositionTransform(uint32_t, const ZxGePoint3d&) override { return {}; }
    ZxGeMatrix3d pushScaleTransform2(uint32_t, const ZxGeVector2d&) override { return {}; }
    ZxGeMatrix3d pushScaleTransform(uint32_t, const ZxGeVector3d&) override { return {}; }
    ZxGeMatrix3d pushOrientationTransform(uint32_t) override { return {}; }
    bool circleByThreePoints(const ZxGePoint3d&, const ZxGePoint3d&, const ZxGePoint3d&) override { return {}; }
    bool circle(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal) override { return {}; }
    bool circularArcByThreePoints(const ZxGePoint3d& start, const ZxGePoint3d& onArc, const ZxGePoint3d& end,
                                  ZxGiArcType) override {
        return {};
    }
    bool circularArc(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal,
                     const ZxGeVector3d& startVector, double sweep, ZxGiArcType) override {
        return {};
    }
    bool polyline(const ZxGiPolyline&) override { return {}; }
    bool polylineWithNormal(uint32_t n, const ZxGePoint3d*, const ZxGeVector3d* normal, int64_t baseMarker) override {
        return {};
    }
    bool polyPolyline(uint32_t n, const ZxGiPolyline*) override { return {}; }
    bool polygon(uint32_t n, const ZxGePoint3d*) override { return {}; }
    bool polyPolygon(uint32_t n, const uint32_t* positionCounts, const ZxGePoint3d* positions,
                     const uint32_t* pointCounts, const ZxGePoint3d* points, const ZxCmEntityColor* outlineColors,
                     const uint32_t* outlineTypes, const ZxCmEntityColor* fillColors,
                     const ZxCmTransparency* fillOpacities) override {
        return {};
    }
    bool mesh(uint32_t rows, uint32_t columns, const ZxGePoint3d*, const ZxGiEdgeData*, const ZxGiFaceData*,
              const ZxGiVertexData*, bool autoNormals) override {
        return {};
    }
    bool shell(uint32_t n, const ZxGePoint3d*, uint32_t faceListSize, const int32_t* faceList, const ZxGiEdgeData*,
               const ZxGiFaceData*, const ZxGiVertexData*, void* resultBuffer, bool autoNormals) override {
        return {};
    }
    bool text(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction, const wchar_t*,
              int32_t length, bool raw, const ZxGiTextStyle&) override {
        return {};
    }
    bool textStandardStyle(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                           double height, double widthFactor, double oblique, const wchar_t*) override {
        return {};
    }
    bool xline(const ZxGePoint3d&, const ZxGePoint3d&) override { return {}; }
    bool ray(const ZxGePoint3d&, const ZxGePoint3d&) override { return {}; }
    bool pline(const ZxDbPolyline&, uint32_t fromIndex, uint32_t numSegs) override { return {}; }
    bool draw(ZxGiDrawable*) override { return {}; }
    bool image(const ZxGiImageBGRA32&, const ZxGePoint3d& position, const ZxGeVector3d& u, const ZxGeVector3d& v,
               uint32_t transparencyMode) override {
        return {};
    }
    bool rowOfDots(int32_t count, const ZxGePoint3d& start, const ZxGeVector3d& step) override { return {}; }
    bool ellipticalArc(const ZxGePoint3d& centre, const ZxGeVector3d& normal, double majorRadius, double minorRadius,
                       double startAngle, double endAngle, double tilt, ZxGiArcType) override {
        return {};
    }
    bool pushClipBoundary(const ZxGiClipBoundary*) override { return {}; }
    void popClipBoundary() override {}
    bool worldLine(const ZxGePoint3d points[2]) override { return {}; }
    bool polypoint(uint32_t n, const ZxGePoint3d*, const ZxGeVector3d* normals, const int64_t* markers) override {
        return {};
    }
    bool gdiDrawable(ZxGiGdiDrawable*, const ZxGePoint3d& position, const ZxGeVector3d& u,
                     const ZxGeVector3d& v) override {
        return {};
    }
    bool edge(const ZxArray<ZxGeCurve2d*>&) override { return {}; }
};

class WorldGeometry final : public GeometryBase<ZxGiWorldGeometry> {
public:
    bool renderBuffer(const ZxGiRenderBufferDescription&) override { return {}; }
    bool pointCloud(const ZxGiPointCloud&) override { return {}; }
    bool text2(const ZxGePoint3d&, const ZxGeVector3d& normal, const ZxGeVector3d& direction, const wchar_t*,
               int32_t length, bool raw, const ZxGiTextStyle&, const double* advances) override {
        return {};
    }
    bool torus(const ZxGePoint3d& centre, double majorRadius, double minorRadius, const ZxGeVector3d& axis) override {
        return {};
    }
    bool cylinder(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) override { return {}; }
    bool cone(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) override { return {}; }
    bool box(const ZxGePoint3d& corner, const ZxGeVector3d& e1, const ZxGeVector3d& e2,
             const ZxGeVector3d& e3) override {
        return {};
    }
    bool sphere(const ZxGePoint3d& centre, double radius) override { return {}; }
    bool spline(uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints, const ZxArray<double>& knots,
                const ZxArray<double>& weights, double tolerance) override {
        return {};
    }
    bool symbolWithTransforms(ZxGiSymbol&, uint32_t n, const int64_t* markers, const ZxGeMatrix3d* transforms,
                              const ZxCmEntityColor* colors) override {
        return {};
    }
    bool symbol(ZxGiSymbol&) override { return {}; }
    bool renderBuffer2(const QOR::ZxGiRenderBuffer&, const ZxGiFaceData*, const void* extra) override { return {}; }
};

class ViewportGeometry final : public GeometryBase<ZxGiViewportGeometry> {
public:
    bool polylineEye(uint32_t n, const ZxGePoint3d*) override { return {}; }
    bool polygonEye(uint32_t n, const ZxGePoint3d*) override { return {}; }
    bool polylineDc(uint32_t n, const ZxGePoint3d*) override { return {}; }
    bool polygonDc(uint32_t n, const ZxGePoint3d*) override { return {}; }
    bool rasterImageDc(const ZxGePoint3d& origin, const ZxGeVector3d& u, const ZxGeVector3d& v,
                       const ZxGeMatrix2d& pixelToDevice, ZxDbObjectId entity, const void* unread, uint32_t width,
                       uint32_t height) override {
        return {};
    }
    bool ownerDrawDc(const ZxGePoint3d& corner1, const ZxGePoint3d& corner2, ZxGiHostOwnerDraw*) override { return {}; }
    bool text2(const ZxGePoint3d&, const ZxGeVector3d& normal, const ZxGeVector3d& direction, const wchar_t*,
               int32_t length, bool raw, const ZxGiTextStyle&, const double* advances) override {
        return {};
    }
    bool ownerDraw2d(const ZxGePoint3d& p1, const ZxGePoint3d& p2, OwnerDraw*) override { return {}; }
};

class Viewport final : public ZxGiViewport {
public:
    void getModelToEyeTransform(ZxGeMatrix3d&) const override {}
    void getEyeToModelTransform(ZxGeMatrix3d&) const override {}
    void getWorldToEyeTransform(ZxGeMatrix3d&) const override {}
    void getEyeToWorldTransform(ZxGeMatrix3d&) const override {}
    bool isPerspective() const override { return {}; }
    bool doPerspective(ZxGePoint3d&) const override { return {}; }
    bool doInversePerspective(ZxGePoint3d&) const override { return {}; }
    void pixelsPerUnitAt(const ZxGePoint3d&, ZxGePoint2d& out) const override {}
    void getCameraLocation(ZxGePoint3d&) const override {}
    void getCameraTarget(ZxGePoint3d&) const override {}
    void getCameraUpVector(ZxGeVector3d&) const override {}
    int64_t viewportId() const override { return {}; }
    int32_t windowId() const override { return {}; }
    void getViewportDcCorners(ZxGePoint2d& lowerLeft, ZxGePoint2d& upperRight) const override {}
    bool getFrontAndBackClipValues(bool& frontOn, bool& backOn, double& front, double& back) const override {
        return {};
    }
    ZxGeVector3d viewDir() const override { return {}; }
};

class Context final : public ZxGiContext {
public:
    explicit Context(const QorDrawState& draw) : m_draw(draw) {}
    ZxDbDatabase* database() const override { return m_draw.model.database(); }
    ZxGiGraphicsKernel* graphicsKernel() const override { return nullptr; }
    bool isNested() const override { return m_draw.nesting > 1; }

private:
    const QorDrawState& m_draw;
};

} // namespace

struct QorDrawState::Parts {
    explicit Parts(const QorDrawState& draw) : context(draw) {}
    WorldGeometry worldGeometry;
    ViewportGeometry viewportGeometry;
    Viewport viewport;
    Context context;
    ZxGiNonEntityTraits traits;
};

QorDrawState::QorDrawState(GsModel& model, GsView& view, uint32_t regenType)
    : model(model), view(view), regenTypeWord(regenType), parts(std::make_unique<Parts>(*this)),
      traits(&parts->traits) {}

QorDrawState::~QorDrawState() = default;

GsContainer* QorDrawState::setTraitsDrawable(GsContainer* container, bool) { return std::exchange(target, container); }

void QorDrawState::restoreTraitsDrawable(GsContainer* previous) { target = previous; }

ZxGiSubEntityTraits& QorWorldDraw::subEntityTraits() const { return *traits; }
ZxGiGeometry* QorWorldDraw::rawGeometry() const { return &parts->worldGeometry; }
bool QorWorldDraw::modelFlag() const { return model.viewFlag() != 0; }
ZxGiContext* QorWorldDraw::context() const { return &parts->context; }
ZxGiWorldGeometry& QorWorldDraw::geometry() const { return parts->worldGeometry; }

ZxGiSubEntityTraits& QorViewportDraw::subEntityTraits() const { return *traits; }
ZxGiGeometry* QorViewportDraw::rawGeometry() const { return &parts->viewportGeometry; }
bool QorViewportDraw::modelFlag() const { return model.viewFlag() != 0; }
ZxGiContext* QorViewportDraw::context() const { return &parts->context; }
ZxGiViewport& QorViewportDraw::viewport() const { return parts->viewport; }
ZxGiViewportGeometry& QorViewportDraw::geometry() const { return parts->viewportGeometry; }
