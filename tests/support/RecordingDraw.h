/*
 * Takes the place of the display system so that a test can see what was drawn. RecordingDraw hands
 * out one RecordingTraits and one RecordingGeometry; drawing code sets traits and calls primitives
 * on them, and the test reads traits, calls, polylines, polygons and drawn afterwards. Nothing is
 * transformed, tessellated or rendered. The traits in force at a primitive are not stored with it,
 * so just the last values remain.
 */
#pragma once

#include "host/ZxArray.h"
#include "host/ZxCmEntityColor.h"
#include "host/ZxCmTransparency.h"
#include "host/ZxGeMatrix3d.h"
#include "host/ZxGiDrawableTraits.h"
#include "host/ZxGiLinetypeEngine.h"
#include "host/ZxGiWorldDraw.h"
#include "host/ZxGiWorldGeometry.h"

#include <string>
#include <vector>

/// Traits that keep what they are given.
class RecordingTraits : public ZxGiDrawableTraits {
public:
    int64_t selectionMarker = -1;
    ZxDbObjectId plotStyle;
    uint8_t layerFlags = 0;

    // Colour index and true colour are separate fields: setting one leaves the other as it was,
    // with no conversion between them.
    void setColor(uint16_t value) override { m_color = value; }
    void setTrueColor(const ZxCmEntityColor& value) override { m_trueColor = value; }
    void setLayer(ZxDbObjectId value) override { m_layerId = value; }
    void setLineType(ZxDbObjectId value) override { m_lineTypeId = value; }
    void setFillType(uint32_t value) override { m_fillType = value; }
    void setLineWeight(int32_t value) override { m_lineWeight = value; }
    void setLineTypeScale(double value) override { m_lineTypeScale = value; }
    void setThickness(double value) override { m_thickness = value; }
    void setVisualStyle(ZxDbObjectId value) override { m_visualStyle = value; }
    void setMaterial(ZxDbObjectId value) override { m_materialId = value; }
    // The pointer is kept, not the mapper, so the mapper has to live as long as anyone reads it
    // back.
    void setMapper(const ZxGiMapper* value) override { m_mapper = value; }
    void setSectionable(bool value) override { m_sectionable = value; }
    Quor::ErrorStatus setDrawFlags(uint32_t value) override {
        m_drawFlags = value;
        return Quor::ErrorStatus::eOk;
    }
    Quor::ErrorStatus setShadowFlags(uint32_t value) override {
        m_shadowFlags = value;
        return Quor::ErrorStatus::eOk;
    }
    void setSelectionGeom(bool value) override { m_selectionGeom = value; }
    void setTransparency(const ZxCmTransparency& value) override { m_transparency = value; }
    // As with the mapper, the fill itself stays with the caller and must outlive its use here.
    void setFill(const ZxGiFill* value) override { m_fill = value; }
    uint16_t color() const override { return m_color; }
    ZxCmEntityColor trueColor() const override { return m_trueColor; }
    ZxDbObjectId layerId() const override { return m_layerId; }
    ZxDbObjectId lineTypeId() const override { return m_lineTypeId; }
    uint32_t fillType() const override { return m_fillType; }
    int32_t lineWeight() const override { return m_lineWeight; }
    double lineTypeScale() const override { return m_lineTypeScale; }
    double thickness() const override { return m_thickness; }
    ZxDbObjectId visualStyle() const override { return m_visualStyle; }
    ZxDbObjectId materialId() const override { return m_materialId; }
    const ZxGiMapper* mapper() const override { return m_mapper; }
    bool sectionable() const override { return m_sectionable; }
    uint32_t drawFlags() const override { return m_drawFlags; }
    uint32_t shadowFlags() const override { return m_shadowFlags; }
    bool selectionGeom() const override { return m_selectionGeom; }
    ZxCmTransparency transparency() const override { return m_transparency; }
    const ZxGiFill* fill() const override { return m_fill; }
    void setLinePattern(uint32_t value) override { m_linePattern = value; }
    uint32_t linePattern() const override { return m_linePattern; }
    Quor::ErrorStatus setSelectionFlags(uint32_t value) override {
        m_selectionFlags = value;
        return Quor::ErrorStatus::eOk;
    }
    uint32_t selectionFlags() const override { return m_selectionFlags; }
    void setSelectionMarker(int64_t value) override { selectionMarker = value; }
    // Shares its field with setLineWeight(), so lineWeight() gives the value of whichever was
    // called last.
    void setLineWeight2(int32_t value) override { m_lineWeight = value; }
    // The first argument is dropped; plotStyleNameId() later hands out the id alone.
    void setPlotStyleName(uint32_t, ZxDbObjectId value) override { plotStyle = value; }
    // Succeeds even when no plot style was set; out is then a default id.
    Quor::ErrorStatus plotStyleNameId(ZxDbObjectId& out) const override {
        out = plotStyle;
        return Quor::ErrorStatus::eOk;
    }
    // Overrides are refused: no stack is kept, so a push needs no matching pop and selectionMarker
    // keeps its value.
    bool pushMarkerOverride(bool, int64_t) override { return false; }
    bool popMarkerOverride() override { return false; }
    bool clearMarkerOverride() override { return false; }
    // Lights leave no trace here, so a test cannot tell from these traits whether one was added.
    void addLight(ZxDbObjectId) override {}
    // Reports success but drops the variant; variantValue() answers with a fresh default one.
    Quor::ErrorStatus setVariantValue(const ZxGiVariant&) override { return Quor::ErrorStatus::eOk; }
    ZxGiVariant variantValue() const override { return ZxGiVariant(); }
    void setLayerFlags(uint8_t value) override { layerFlags = value; }

private:
    // The braces give zero or default values, so a getter called before its setter returns
    // something defined.
    uint16_t m_color{};
    ZxCmEntityColor m_trueColor{};
    ZxDbObjectId m_layerId{};
    ZxDbObjectId m_lineTypeId{};
    uint32_t m_fillType{};
    int32_t m_lineWeight{};
    double m_lineTypeScale{};
    double m_thickness{};
    ZxDbObjectId m_visualStyle{};
    ZxDbObjectId m_materialId{};
    const ZxGiMapper* m_mapper{};
    bool m_sectionable{};
    uint32_t m_drawFlags{};
    uint32_t m_shadowFlags{};
    bool m_selectionGeom{};
    ZxCmTransparency m_transparency{};
    const ZxGiFill* m_fill{};
    uint32_t m_linePattern{};
    uint32_t m_selectionFlags{};
};

/// World geometry that lists its calls by name and keeps the points of polylines and polygons.
class RecordingGeometry : public ZxGiWorldGeometry {
public:
    // Names in the order of the calls. The lists grow over the object's life; a test that draws
    // twice clears them itself or finds both drawings.
    std::vector<std::string> calls;
    // One entry per recorded polylineWithNormal() or polygon(). polyline(), polyPolyline(),
    // pline() and polyPolygon() leave just their name in calls.
    std::vector<std::vector<ZxGePoint3d>> polylines, polygons;
    // Not owned: the drawables must still exist if a test follows these pointers.
    std::vector<ZxGiDrawable*> drawn;

    // The matrix is left as the caller passed it, so a caller that wants a usable result has to
    // fill it first.
    void getModelToWorldTransform(ZxGeMatrix3d&) const override {}
    void getWorldToModelTransform(ZxGeMatrix3d&) const override {}
    // A push or pop adds a name and nothing else. No matrix is kept, so points recorded after a
    // push stay in the coordinates they were given in.
    bool pushModelTransform(const ZxGeMatrix3d&) override { return record("pushModelTransform"); }
    bool pushModelTransformFromNormal(const ZxGeVector3d&) override { return record("pushModelTransformFromNormal"); }
    bool popModelTransform() override { return record("popModelTransform"); }
    ZxGeMatrix3d pushPositionTransform2(uint32_t behaviour, const ZxGePoint2d&) override {
        record("pushPositionTransform2");
        return {};
    }
    ZxGeMatrix3d pushPositionTransform(uint32_t, const ZxGePoint3d&) override {
        record("pushPositionTransform");
        return {};
    }
    ZxGeMatrix3d pushScaleTransform2(uint32_t, const ZxGeVector2d&) override {
        record("pushScaleTransform2");
        return {};
    }
    ZxGeMatrix3d pushScaleTransform(uint32_t, const ZxGeVector3d&) override {
        record("pushScaleTransform");
        return {};
    }
    ZxGeMatrix3d pushOrientationTransform(uint32_t) override {
        record("pushOrientationTransform");
        return {};
    }
    bool circleByThreePoints(const ZxGePoint3d&, const ZxGePoint3d&, const ZxGePoint3d&) override {
        return record("circleByThreePoints");
    }
    // The name is all that remains: a test can tell that a circle came, not its centre or radius.
    bool circle(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal) override {
        return record("circle");
    }
    bool circularArcByThreePoints(const ZxGePoint3d& start, const ZxGePoint3d& onArc, const ZxGePoint3d& end,
                                  ZxGiArcType) override {
        return record("circularArcByThreePoints");
    }
    bool circularArc(const ZxGePoint3d& centre, double radius, const ZxGeVector3d& normal,
                     const ZxGeVector3d& startVector, double sweep, ZxGiArcType) override {
        return record("circularArc");
    }
    bool polyline(const ZxGiPolyline&) override { return record("polyline"); }
    bool polylineWithNormal(uint32_t n, const ZxGePoint3d* points, const ZxGeVector3d*, int64_t) override {
        // nextMarker() is a special pointer value and not an array of points. It has to be caught
        // before points is read, and such a call is neither listed nor kept.
        if (points == ZxGiLinetypeEngine::nextMarker())
            return false;
        // Copies the n points, as the caller may reuse its buffer. With n = 0 an empty polyline is
        // added, so the list still has one entry for each polylineWithNormal in calls.
        polylines.emplace_back(points, points + n);
        return record("polylineWithNormal");
    }
    bool polyPolyline(uint32_t n, const ZxGiPolyline*) override { return record("polyPolyline"); }
    bool polygon(uint32_t n, const ZxGePoint3d* points) override {
        polygons.emplace_back(points, points + n);
        return record("polygon");
    }
    bool polyPolygon(uint32_t n, const uint32_t* positionCounts, const ZxGePoint3d* positions,
                     const uint32_t* pointCounts, const ZxGePoint3d* points, const ZxCmEntityColor* outlineColors,
                     const uint32_t* outlineTypes, const ZxCmEntityColor* fillColors,
                     const ZxCmTransparency* fillOpacities) override {
        return record("polyPolygon");
    }
    bool mesh(uint32_t rows, uint32_t columns, const ZxGePoint3d*, const ZxGiEdgeData*, const ZxGiFaceData*,
              const ZxGiVertexData*, bool autoNormals) override {
        return record("mesh");
    }
    // Neither the points nor the face list is read, so a wrong count or index in them goes
    // unnoticed.
    bool shell(uint32_t n, const ZxGePoint3d*, uint32_t faceListSize, const int32_t* faceList, const ZxGiEdgeData*,
               const ZxGiFaceData*, const ZxGiVertexData*, void* resultBuffer, bool autoNormals) override {
        return record("shell");
    }
    bool text(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction, const wchar_t*,
              int32_t length, bool raw, const ZxGiTextStyle&) override {
        return record("text");
    }
    bool textStandardStyle(const ZxGePoint3d& position, const ZxGeVector3d& normal, const ZxGeVector3d& direction,
                           double height, double widthFactor, double oblique, const wchar_t*) override {
        return record("textStandardStyle");
    }
    bool xline(const ZxGePoint3d&, const ZxGePoint3d&) override { return record("xline"); }
    bool ray(const ZxGePoint3d&, const ZxGePoint3d&) override { return record("ray"); }
    bool pline(const ZxDbPolyline&, uint32_t fromIndex, uint32_t numSegs) override { return record("pline"); }
    bool draw(ZxGiDrawable* drawable) override {
        // The drawable is noted but not asked to draw, so the primitives of nested drawables do
        // not appear in calls.
        drawn.push_back(drawable);
        return record("draw");
    }
    bool image(const ZxGiImageBGRA32&, const ZxGePoint3d& position, const ZxGeVector3d& u, const ZxGeVector3d& v,
               uint32_t transparencyMode) override {
        return record("image");
    }
    bool rowOfDots(int32_t count, const ZxGePoint3d& start, const ZxGeVector3d& step) override {
        return record("rowOfDots");
    }
    bool ellipticalArc(const ZxGePoint3d& centre, const ZxGeVector3d& normal, double majorRadius, double minorRadius,
                       double startAngle, double endAngle, double tilt, ZxGiArcType) override {
        return record("ellipticalArc");
    }
    bool pushClipBoundary(const ZxGiClipBoundary*) override { return record("pushClipBoundary"); }
    void popClipBoundary() override { record("popClipBoundary"); }
    bool worldLine(const ZxGePoint3d points[2]) override { return record("worldLine"); }
    bool polypoint(uint32_t n, const ZxGePoint3d*, const ZxGeVector3d* normals, const int64_t* markers) override {
        return record("polypoint");
    }
    bool gdiDrawable(ZxGiGdiDrawable*, const ZxGePoint3d& position, const ZxGeVector3d& u,
                     const ZxGeVector3d& v) override {
        return record("gdiDrawable");
    }
    bool edge(const ZxArray<ZxGeCurve2d*>&) override { return record("edge"); }
    bool renderBuffer(const ZxGiRenderBufferDescription&) override { return record("renderBuffer"); }
    bool pointCloud(const ZxGiPointCloud&) override { return record("pointCloud"); }
    // text(), textStandardStyle() and text2() are listed under separate names; a test for any text
    // looks for all three.
    bool text2(const ZxGePoint3d&, const ZxGeVector3d& normal, const ZxGeVector3d& direction, const wchar_t*,
               int32_t length, bool raw, const ZxGiTextStyle&, const double* advances) override {
        return record("text2");
    }
    bool torus(const ZxGePoint3d& centre, double majorRadius, double minorRadius, const ZxGeVector3d& axis) override {
        return record("torus");
    }
    bool cylinder(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) override {
        return record("cylinder");
    }
    bool cone(const ZxGePoint3d& base, const ZxGeVector3d& axis, double radius) override { return record("cone"); }
    bool box(const ZxGePoint3d& corner, const ZxGeVector3d& e1, const ZxGeVector3d& e2,
             const ZxGeVector3d& e3) override {
        return record("box");
    }
    bool sphere(const ZxGePoint3d& centre, double radius) override { return record("sphere"); }
    bool spline(uint32_t degree, const ZxArray<ZxGePoint3d>& controlPoints, const ZxArray<double>& knots,
                const ZxArray<double>& weights, double tolerance) override {
        return record("spline");
    }
    bool symbolWithTransforms(ZxGiSymbol&, uint32_t n, const int64_t* markers, const ZxGeMatrix3d* transforms,
                              const ZxCmEntityColor* colors) override {
        return record("symbolWithTransforms");
    }
    bool symbol(ZxGiSymbol&) override { return record("symbol"); }
    bool renderBuffer2(const QOR::ZxGiRenderBuffer&, const ZxGiFaceData*, const void* extra) override {
        return record("renderBuffer2");
    }

private:
    // Returns false in every case, which lets a primitive note its name and answer in one
    // statement. Code that takes false from a push as a refusal will see just that.
    bool record(const char* name) {
        calls.emplace_back(name);
        return false;
    }
};

/// A draw that is not the display system's own: what entities and the host's engines draw can be looked at.
class RecordingDraw : public ZxGiWorldDraw {
public:
    // Mutable because the accessors are const and yet hand out references that can be changed. One
    // object serves every call, so traits set by one entity are still there for the next.
    mutable RecordingTraits traits;
    mutable RecordingGeometry recorded;
    // The answer for every kind of deviation and every point. A test can set it: a larger value
    // allows coarser curves from code that divides them by it.
    double deviationAnswer = 0.01;

    uint32_t regenType() const override { return 2; }
    // No abort, so code that polls this draws to its end.
    bool regenAbort() const override { return false; }
    ZxGiSubEntityTraits& subEntityTraits() const override { return traits; }
    // The same recorder as geometry(), so calls made either way land in one list, in order.
    ZxGiGeometry* rawGeometry() const override { return &recorded; }
    bool modelFlag() const override { return false; }
    double deviation(uint32_t, const ZxGePoint3d&) const override { return deviationAnswer; }
    // Fixed, so that entities which ask how many isolines to draw get the same answer on each run.
    int32_t numberOfIsolines() const override { return 4; }
    // Null: code that draws here has to do without a context.
    ZxGiContext* context() const override { return nullptr; }
    ZxGiWorldGeometry& geometry() const override { return recorded; }
};
