// What entities draw for a job: transforms, points, lines, faces and images.

#include "capture/jobs/GsCommonGeometry.h"
#include "capture/areFinite.h"

#include "capture/geometry/GsCurveSampler.h"
#include "capture/geometry/GsSolids.h"
#include "capture/geometry/PlineSegment.h"
#include "capture/geometry/ThinSegments.h"
#include "capture/geometry/WidePolylineBuilder.h"
#include "capture/jobs/GsDrawContext.h"
#include "capture/jobs/GsFacesProxy.h"
#include "capture/shells/EdgesOnLayers.h"
#include "capture/shells/makeNamedEdges.h"
#include "common/GsMatrixHelpers.h"
#include "drawables/attributes/GsAttributeCache.h"
#include "drawables/attributes/GsTransforms.h"
#include "drawables/primitives/GsEndlessLine.h"
#include "drawables/primitives/GsKvUtilities.h"
#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsLinestripFacetEdges.h"
#include "drawables/primitives/GsPoint.h"
#include "drawables/primitives/GsPolyline.h"
#include "drawables/primitives/GsPolypoint.h"
#include "host/OwnerDraw.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGiImageBGRA32.h"
#include "host/ZxGiPolyline.h"
#include "images/GsImageDrawable.h"
#include "scene/state/GsViewportSnapshot.h"

#include <algorithm>
#include <numeric>

// The slot is looked up on the first call and kept, while the pointer in it is loaded anew each
// time, so a later change of the slot is seen.
ZxRxClass* GsWorldGeometry::isA() const {
    static const ZxRxClassSlot& slot = zxrxClassSlot(L"GsWorldGeometry");
    return slot.load(std::memory_order_acquire);
}
ZxRxClass* GsViewportGeometry::isA() const {
    static const ZxRxClassSlot& slot = zxrxClassSlot(L"GsViewportGeometry");
    return slot.load(std::memory_order_acquire);
}

namespace {

// One sum tests all three coordinates, because an infinity or NaN carries through it, and infinity
// plus minus infinity gives NaN. Finite coordinates whose sum overflows a double are turned down
// too.
bool isFinite(const ZxGePoint3d& p) { return std::isfinite(p.x + p.y + p.z); }

} // namespace

GsDrawableTraits& GsCommonGeometry::traits() const noexcept { return m_context.traits; }
// The two draws are different classes, so the cast to their common base gives both branches one
// type.
ZxGiCommonDraw& GsCommonGeometry::draw() const noexcept {
    return m_isViewport ? static_cast<ZxGiCommonDraw&>(m_context.viewportDraw) : m_context.worldDraw;
}
bool GsCommonGeometry::isSkipped() const { return m_context.skipsGeometry; }
// Goes by the id alone and not by the pattern: any linetype other than the database's continuous
// one counts as dashed. An id without a database counts as continuous.
bool GsCommonGeometry::mayBeDashed() const {
    const ZxDbDatabase* const database = traits().lineTypeId().database();
    return database && traits().lineTypeId() != database->continuousLinetype();
}
// Returns false so that a draw call can end with it. That is also what those calls return after
// recording normally, so the result doesn't tell a caller which of the two happened.
bool GsCommonGeometry::leaveToView() const {
    traits().leaveToView();
    return false;
}
// The content belongs to this call, so it is deleted here although nothing is drawn from it.
bool GsCommonGeometry::ownerDraw2d(const ZxGePoint3d&, const ZxGePoint3d&, OwnerDraw* content) {
    delete content;
    return leaveToView();
}

void GsCommonGeometry::add(GsPtr<GsGeometry> primitive, int64_t marker) {
    primitive->selectionMarker = marker;
    primitive->selectionFlags = traits().selectionFlags();
    record(std::move(primitive));
}
// Callers that come here directly, such as endlessLine and the thick points of polypoint, have set
// the selection marker themselves.
void GsCommonGeometry::record(GsPtr<GsGeometry> primitive) {
    if (traits().selectionGeom())
        primitive->primitiveFlags |= GsGeometry::kSelectionOnly;
    // A second owning pointer is made from the raw one, which relies on the reference count living
    // in the object itself.
    m_context.record(GsPtr<GsDrawable>(primitive.get()));
}
void GsCommonGeometry::add(GsPtr<GsGeometry> primitive) {
    add(std::move(primitive), traits().currentSelectionMarker());
}

// Transforms

bool GsCommonGeometry::pushModelTransform(const ZxGeMatrix3d& matrix) {
    if (isSkipped())
        return false;
    // Nothing shows within one that isn't finite.
    if (!std::isfinite(std::accumulate(&matrix.entry[0][0], &matrix.entry[0][0] + 16, 0.0)))
        leaveToView();
    // The push is recorded and counted even for a matrix that isn't finite, so that the pop that
    // follows has a push to undo.
    m_context.record(GsPtr<GsDrawable>(new GsPushTransform(matrix)));
    ++m_context.openTransforms;
    // The viewport's getters read this stack under the same mutex.
    const std::lock_guard lock(m_context.view.mutex);
    std::vector<ZxGeMatrix3d>& stack = m_context.view.modelTransforms;
    // Each entry is the whole product up to its level, so readers need just the top one. The new
    // matrix stands on the right and acts on points first, before the transforms around it.
    stack.push_back(stack.back() * matrix);
    return true;
}

// Builds a right-handed frame with the normal as z. With normal (0,0,1) and x (1,0,0), the cross
// product gives y as (0,1,0).
bool GsCommonGeometry::pushModelTransformFromNormal(const ZxGeVector3d& normal) {
    const ZxGeVector3d x = normal.perpVector();
    ZxGeMatrix3d matrix;
    matrix.setCoordSystem({0, 0, 0}, x, normal.crossProduct(x).normal(), normal);
    return pushModelTransform(matrix);
}

bool GsCommonGeometry::popModelTransform() {
    if (isSkipped())
        return false;
    // One that the entity never pushed would move what is drawn after it.
    if (m_context.openTransforms == 0)
        return true;
    --m_context.openTransforms;
    // A pop carries no data of its own, so one shared drawable from the cache serves for all of
    // them.
    m_context.record(GsPtr<GsDrawable>(GsAttributeCache::get().popTransform.get()));
    const std::lock_guard lock(m_context.view.mutex);
    // The bottom entry stays, because pushModelTransform and the viewport's getters call back()
    // without asking whether the stack is empty.
    if (m_context.view.modelTransforms.size() > 1)
        m_context.view.modelTransforms.pop_back();
    return true;
}

bool GsCommonGeometry::worldLine(const ZxGePoint3d points[2]) {
    if (isSkipped() || !points || !areFinite(points, 2))
        return false;
    // This push and its pop are a closed pair within the call, so neither openTransforms nor the
    // view's stack changes. An entity can't pop it by mistake.
    m_context.record(GsPtr<GsDrawable>(new GsPushModifyWorldTransform));
    polylineWithNormal(2, points, nullptr, -1);
    m_context.record(GsPtr<GsDrawable>(GsAttributeCache::get().popTransform.get()));
    return false;
}

bool GsCommonGeometry::drawEye(uint32_t count, const ZxGePoint3d* points, uint32_t least) {
    if (isSkipped() || count == 0 || !points)
        return false;
    m_context.record(GsPtr<GsDrawable>(new GsPushModifyEyeTransform));
    // A least of 3 asks for a closed polygon, any other value for an open line. With least 3 and
    // two points polygon draws nothing, but the push and pop still match.
    least == 3 ? polygon(count, points) : polylineWithNormal(count, points, nullptr, -1);
    m_context.record(GsPtr<GsDrawable>(GsAttributeCache::get().popTransform.get()));
    return false;
}

bool GsCommonGeometry::drawDc(uint32_t count, const ZxGePoint3d* points, uint32_t least) {
    if (isSkipped() || count == 0 || !points)
        return false;
    m_context.record(GsPtr<GsDrawable>(new GsPushModifyDcTransform));
    least == 3 ? polygon(count, points) : polylineWithNormal(count, points, nullptr, -1);
    m_context.record(GsPtr<GsDrawable>(GsAttributeCache::get().popTransform.get()));
    return false;
}

// Points and lines

bool GsCommonGeometry::point(const ZxGePoint3d& point, int64_t marker) {
    if (isSkipped() || !areFinite(&point, 1))
        return false;
    if (traits().thickness() >= ZxGeContext::gTol.equalPoint)
        return leaveToView();
    // A marker of -1 means that the caller gave none, and the current one of the traits takes its
    // place.
    add(new GsPoint(point, traits().drawFlags()), marker == -1 ? traits().currentSelectionMarker() : marker);
    return false;
}

bool GsCommonGeometry::polyline(const ZxGiPolyline& polyline) {
    CapturedPolyline line{polyline.pointCount(), polyline.points(), polyline.normal(), polyline.baseMarker()};
    // The captured line points to the caller's arrays instead of copying them, so they need to
    // live until drawPolyline returns.
    line.endToEnd = polyline.linetypeGeneration() == 1;
    line.markers = polyline.perVertexMarkers();
    line.arcFlags = polyline.perVertexArcFlags();
    return drawPolyline(line);
}

bool GsCommonGeometry::polylineWithNormal(uint32_t count, const ZxGePoint3d* points, const ZxGeVector3d* normal,
                                          int64_t marker) {
    CapturedPolyline line{count, points, normal, marker};
    line.isCurve = curvePieceKind == kCurve;
    line.isLetter = curvePieceKind == kGlyph;
    // Letters don't run end to end. Inside pline the polyline's own setting decides; elsewhere a
    // line of more than two points does. So five points give true on their own, but false within a
    // pline without plinegen.
    line.endToEnd = !line.isLetter && (composite ? plinegen : count > 2);
    return drawPolyline(line);
}

// The common end of polyline, polylineWithNormal and the outline of polygon. Count, pointer,
// finiteness and skipping are checked here, so those callers don't need to.
bool GsCommonGeometry::drawPolyline(CapturedPolyline line) {
    if (line.count == 0 || !line.points || !areFinite(line.points, line.count) || isSkipped())
        return false;
    // A line without length has no direction, so it is drawn as a point and keeps its marker.
    if (line.count == 2 && line.points[0].isEqualTo(line.points[1]))
        return point(line.points[0], line.baseMarker);
    // Stays empty unless the traits override markers, which lets the pieces tell an override from
    // the line's own markers.
    std::optional<int64_t> overridden;
    if (traits().isMarkerOverridden())
        overridden = traits().currentSelectionMarker();
    const auto emit = [this](GsPtr<GsPolyline> piece) { add(std::move(piece)); };
    if (line.count > 1 && std::abs(traits().thickness()) >= ZxGeContext::gTol.equalPoint)
        return leaveToView(); // its walls are cut by the linetype, too
    makePolylinePieces(draw(), line, traits().drawFlags(), overridden, emit);
    return false;
}

bool GsCommonGeometry::polygon(uint32_t count, const ZxGePoint3d* points) {
    if (count < 3 || !points)
        return false;
    if (traits().fillType() == kFillAlways) {
        // A face list is the number of corners followed by their indices: a square gives {4, 0, 1,
        // 2, 3}, which is count + 1 entries.
        std::vector<int32_t> face(size_t(count) + 1);
        face[0] = int32_t(count);
        std::iota(face.begin() + 1, face.end(), 0);
        // shell copies the figure state into the look of its faces, so the flag has to be set
        // before the call and cleared after it.
        isFilledArea = true;
        shell(count, points, count + 1, face.data(), nullptr, nullptr, nullptr, true);
        isFilledArea = false;
        return false;
    }
    // The last point is put in front to close the outline: a triangle A, B, C becomes C, A, B, C,
    // hence count + 1 points.
    std::vector<ZxGePoint3d> ring{points[count - 1]};
    ring.insert(ring.end(), points, points + count);
    CapturedPolyline line{count + 1, ring.data()};
    line.endToEnd = true;
    return drawPolyline(line);
}

bool GsCommonGeometry::polypoint(uint32_t count, const ZxGePoint3d* points, const ZxGeVector3d* normals,
                                 const int64_t* markers) {
    if (count == 0 || !points || !areFinite(points, count) || isSkipped())
        return false;
    const double thickness = traits().thickness();
    if (thickness >= ZxGeContext::gTol.equalPoint) {
        // With a thickness each point becomes a line along its normal, or along z without normals:
        // (1,2,0) with thickness 5 runs to (1,2,5).
        for (uint32_t i = 0; i < count; ++i) {
            const ZxGePoint3d ends[] = {points[i],
                                        points[i] + (normals ? normals[i] : ZxGeVector3d::kZAxis) * thickness};
            const GsPtr<GsPolyline> line = acquirePolyline(traits().drawFlags());
            line->setPoints(2, ends);
            line->selectionMarker = markers ? markers[i] : traits().currentSelectionMarker();
            record(GsPtr<GsGeometry>(line.get()));
        }
        return false;
    }
    // Without a thickness all points share one drawable, which gets their markers as an array.
    const GsPtr<GsPolypoint> dots(new GsPolypoint(count, points, markers, traits().drawFlags()));
    dots->pointWord = uint32_t(traits().variantValue().asInt());
    add(GsPtr<GsGeometry>(dots.get()));
    return false;
}

bool GsCommonGeometry::rowOfDots(int32_t count, const ZxGePoint3d& first, const ZxGeVector3d& step) {
    // The helper gets the geometry of the draw in progress, world or viewport, and not this
    // collector.
    return rowOfDotsAsPolypoint(*draw().rawGeometry(), count, first, step);
}

// Serves both xline and ray, which differ in the drawable made. Two equal points give no
// direction, so nothing is recorded for them.
template <typename Line>
bool GsCommonGeometry::endlessLine(const ZxGePoint3d& p1, const ZxGePoint3d& p2) {
    if (isSkipped() || !isFinite(p1) || !isFinite(p2) || p1.isEqualTo(p2))
        return false;
    if (mayBeDashed())
        return leaveToView(); // shapes stand along the part that the view shows
    const GsPtr<Line> line(new Line(p1, p2, traits().drawFlags()));
    line->selectionMarker = traits().currentSelectionMarker();
    record(GsPtr<GsGeometry>(line.get()));
    return false;
}
bool GsCommonGeometry::xline(const ZxGePoint3d& p1, const ZxGePoint3d& p2) { return endlessLine<GsXLine>(p1, p2); }
bool GsCommonGeometry::ray(const ZxGePoint3d& p1, const ZxGePoint3d& p2) { return endlessLine<GsRay>(p1, p2); }

bool GsCommonGeometry::pline(const ZxDbPolyline& polyline, uint32_t fromIndex, uint32_t segmentCount) {
    const uint32_t vertices = polyline.numVerts();
    // A segmentCount of 0 asks for the whole polyline, which needs two vertices. With an explicit
    // count this test doesn't apply.
    if (segmentCount == 0 && vertices < 2)
        return true;
    // A closed polyline has one segment more, from the last vertex back to the first: four
    // vertices give 4 segments when closed and 3 when open.
    const uint32_t wanted = segmentCount ? segmentCount : vertices - (polyline.isClosed() ? 0 : 1);
    // Cuts the range at the last vertex: from index 2 of 4, with 4 wanted, end is 4. The
    // comparison comes first because the unsigned subtraction would wrap for a start past the
    // vertices, which gives an empty range instead.
    const uint32_t end = fromIndex < vertices ? fromIndex + std::min(wanted, vertices - fromIndex) : fromIndex;
    const ZxGeVector3d normal = polyline.normal().normal();
    const double thicknessBefore = traits().thickness(), thickness = polyline.thickness();
    const int64_t markerBefore = traits().selectionMarker();
    // The helpers below read the thickness from the traits, so the polyline's own one replaces it
    // until the end of the call.
    traits().setThickness(thickness);
    const GsAttributeCache& cache = GsAttributeCache::get();
    const bool runsOn = polyline.hasPlinegen();
    // Both settings go into the record ahead of the segments they apply to. The loop counts as
    // closed just where the pattern also runs on through the vertices.
    m_context.record(GsPtr<GsDrawable>(cache.linetypeGeneration[runsOn].get()));
    m_context.record(GsPtr<GsDrawable>(cache.closedLoop[runsOn && polyline.isClosed()].get()));
    // Copies the figure state alone, so that the flags set below can be undone in one step.
    const GsFigureState before = *this;
    polylineInProgress = true;
    hasThickness = std::abs(thickness) > ZxGeContext::gTol.equalPoint;

    composite = true;
    plinegen = runsOn;

    const bool isDashed = mayBeDashed();
    ThinSegments thin(*this, normal, false); // where it has dashes it is taken apart
    // The last argument is true when the range starts at 0 and takes in the last vertex's segment.
    // Four vertices drawn whole reach end 4 if closed, but 3 if open, which gives false.
    WidePolylineBuilder wide(draw(), polyline, normal, fromIndex == 0 && end == vertices);
    bool isDot = true;
    for (uint32_t i = fromIndex; i < end; ++i) {
        const PlineSegment segment = PlineSegment::at(polyline, i);
        // Markers count segments from 1, so the segment at index 0 has marker 1.
        const int64_t marker = int64_t(i) + 1;
        if (segment.kind == PlineSegment::kNone)
            continue;
        isDot = false;
        if (!segment.isWide) {
            thin.add(segment, marker);
            continue;
        }
        // Thin segments gathered so far go out before the band, so that a run doesn't reach across
        // it.
        thin.flush();
        // Only the host cuts bands into dashes, and only for a place.
        if (isDashed)
            leaveToView();
        wide.add(segment, marker);
    }
    ZxGePoint3d start;
    // Reached when no segment could be drawn, for example because the range is empty: a dot at the
    // start point then stands for the polyline.
    if (isDot && polyline.getStartPoint(start) == Quor::ErrorStatus::eOk)
        thin.addDot(start, int64_t(fromIndex) + 1);
    thin.flush();
    // Set after the last flush, so that it applies to the bands and not to the thin pieces.
    curvePieceKind = hasThickness ? kOrdinary : kBand;
    wide.drawWidePolyline(*this);
    // Assigns the base part alone; the context and the kept deviations are left as they are.
    static_cast<GsFigureState&>(*this) = before;
    traits().setThickness(thicknessBefore);
    traits().restoreSelectionMarker(markerBefore);
    return false;
}

bool GsCommonGeometry::lineSegments(uint32_t count, const ZxGePoint3d* points) {
    if (count < 2 || !points || !areFinite(points, count) || isSkipped())
        return false;
    if (std::abs(traits().thickness()) >= ZxGeContext::gTol.equalPoint)
        return leaveToView();
    // All pairs become one drawable with the current marker, so they are picked together.
    add(GsPtr<GsGeometry>(makeLineSegments(count, points, traits().drawFlags()).get()));
    return false;
}

// Faces

GsFaceLook GsCommonGeometry::faceLook(bool isMesh) const {
    // Takes the state by value, because the faces are made later, when the traits and the figure
    // flags may have changed.
    GsFaceLook look{.figure = *this, .drawFlags = traits().drawFlags()};
    look.primitiveFlags = traits().selectionGeom() ? uint32_t(GsGeometry::kSelectionOnly) : 0u;
    look.selectionMarker = traits().currentSelectionMarker();
    look.selectionFlags = traits().selectionFlags();
    look.oneMarker = traits().isMarkerOverridden();
    look.alwaysFilled = isMesh && widePlineFillMode();
    return look;
}

bool GsCommonGeometry::shell(uint32_t count, const ZxGePoint3d* points, uint32_t faceListSize, const int32_t* faceList,
                             const ZxGiEdgeData* edgeData, const ZxGiFaceData* faceData,
                             const ZxGiVertexData* vertexData, bool autoNormals) {
    KvShellSource shell{count, points, faceListSize, faceList, edgeData, faceData, vertexData};
    if (!checkShell(shell) || isSkipped())
        return false;
    // Decided before anything is recorded, so that the shell goes to the view as a whole.
    if (EdgesOnLayers::isNeeded(shell))
        return leaveToView();
    // One shell can become several proxies, one for each run handed out here, and each takes the
    // look as it is at that moment.
    drawInRuns(shell, traits(), traits().values().material, [&](const KvShellSource& run) {
        m_context.record(GsPtr<GsDrawable>(new GsShellProxy(run, autoNormals, faceLook(false))));
    });
    // Edges that need a drawable of their own follow the faces; a null result means that there are
    // none.
    if (const GsPtr<GsLinestripFacetEdges> edges = makeOwnEdges(shell, traits().drawFlags()))
        add(GsPtr<GsGeometry>(edges.get()));
    return false;
}

bool GsCommonGeometry::mesh(uint32_t rows, uint32_t columns, const ZxGePoint3d* points, const ZxGiEdgeData* edgeData,
                            const ZxGiFaceData* faceData, const ZxGiVertexData* vertexData, bool autoNormals) {
    const KvMeshSource mesh{rows, columns, points, edgeData, faceData, vertexData};
    if (EdgesOnLayers::isNeeded(mesh))
        return leaveToView();
    // Unlike a shell, a mesh isn't split into runs: it stays one proxy, with its edge data inside.
    if (checkMesh(mesh) && !isSkipped())
        m_context.record(GsPtr<GsDrawable>(new GsMeshProxy(mesh, autoNormals, faceLook(true))));
    return false;
}

bool GsCommonGeometry::polyPolygon(uint32_t count, const uint32_t* positionCounts, const ZxGePoint3d* positions,
                                   const uint32_t* pointCounts, const ZxGePoint3d* points,
                                   const ZxCmEntityColor* outlineColors, const uint32_t* outlineTypes,
                                   const ZxCmEntityColor* fillColors, const ZxCmTransparency* fillOpacities) {
    const solids::PolygonSet set{count,         positionCounts, positions,  pointCounts,  points,
                                 outlineColors, outlineTypes,   fillColors, fillOpacities};
    if (!set.isComplete())
        return true;
    // The set is drawn through calls back into this collector, so its parts follow the same rules
    // as other geometry.
    if (!isSkipped())
        solids::draw(*this, set);
    return false;
}

// Images

bool GsCommonGeometry::image(const ZxGiImageBGRA32& image, const ZxGePoint3d& position, const ZxGeVector3d& u,
                             const ZxGeVector3d& v, uint32_t transparencyMode, uint32_t filter) {
    if (image.width == 0 || image.height == 0 || !image.pixels)
        return true;
    // Images get marker 0 instead of the current one.
    if (!isSkipped())
        add(GsPtr<GsGeometry>(
                new GsImageDrawable(image, position, u, v, transparencyMode, filter, traits().drawFlags())),
            0);
    return false;
}
