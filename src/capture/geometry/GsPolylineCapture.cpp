// Polylines, polygons and points of host entities.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/areFinite.h"
#include "capture/geometry/GsPolylinePieces.h"
#include "common/GsGlobals.h"
#include "common/Scoped.h"
#include "drawables/attributes/GsAttributeCache.h"
#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsPoint.h"
#include "drawables/primitives/GsPolyline.h"
#include "drawables/primitives/GsPolypoint.h"
#include "host/Spanlet.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxGiCommonDraw.h"
#include "host/ZxGiFaceData.h"
#include "host/ZxGiGeometry.h"
#include "host/ZxGiLinetypeEngine.h"
#include "host/ZxGiPolyline.h"
#include "images/ZxGiImageFill.h"
#include "scene/GsContainer.h"
#include "scene/GsNode.h"
#include "scene/state/GsMarkerOverrideStack.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numeric>
#include <span>

// True means the host's engine cuts the dashes, false that the render library does. The first call
// settles this and later calls return the same answer, whatever normal they pass, until a caller
// puts linetypeDecision back to kUndecided at the end of its figure. A caller that forgets this
// would carry the answer over to the next figure.
bool GsGeometryCollector::settleLinetypeDecision(const ZxGeVector3d& normal, bool hasDashedBands) {
    if (linetypeDecision != kUndecided)
        return linetypeDecision == kHostEngine;
    GsNode* node = currentNode();
    // The normal is brought to unit length first, so (0, 0, 5) counts as upright while (0, 0, -1)
    // does not.
    const bool isUpright = normal.normal().isEqualTo(ZxGeVector3d::kZAxis);
    const bool engine = hasDashedBands || readExtLineStyleDef(*this, isUpright);
    linetypeDecision = engine ? kHostEngine : kRenderLibrary;
    // Where nothing is cut now, another insert of the block may still have dashes.
    const bool cuts = engine && view().traits().top().linetypeNode.value;
    // Once a place has asked for dashes of its own, each has them; this one may have none now.
    const bool isAsked = node && node->hasFlag2(GsNodeFlag2::kSuppressibleReplay);
    // A cut that belongs to one place is set on the traits directly below and marks the target
    // dirty. Any other cut made while recording goes through noteCut().
    const bool isForPlace = target() && (isAsked || (engine && takesLinetypeOfInsert()));
    if (cuts && target() && !isForPlace)
        noteCut();
    else if (const auto dashes = cuts        ? GsAttributeBundle::kCutByHost
                                 : isUpright ? GsAttributeBundle::kByLibrary
                                             : GsAttributeBundle::kByLibraryButShapes;
             dashes != view().traits().bundle().common().elaborateLinetype.value) {
        if (dashes == GsAttributeBundle::kByLibraryButShapes)
            traits().setDashCut(*GsAttributeCache::get().linetypeButShapes);
        else
            traits().setElaborateLinetype(!cuts);
    }
    if (engine && node)
        node->setFlag2(GsNodeFlag2::kRefreshScaleDependent);
    if (isForPlace)
        target()->markDirty();
    return engine;
}

// Keeps one cut object for as long as the view yields an equal value, and sets it on the traits
// once while m_isCutNoted holds. An equal cut that is no longer noted is set again without making
// a new object.
void GsGeometryCollector::noteCut() {
    const GsDashCut cut(view());
    const bool isSame = m_cut && m_cut->value() == cut;
    if (isSame && m_isCutNoted)
        return;
    if (!isSame)
        m_cut = new GsElaborateLinetypeWithVYR(cut);
    m_isCutNoted = true;
    traits().setDashCut(*m_cut);
}

// Compares ids only. An id without a database gives false, as there is no by-block linetype to
// compare it with.
bool GsGeometryCollector::takesLinetypeOfInsert() const {
    const ZxDbObjectId linetype = traits().lineTypeId();
    const ZxDbDatabase* database = linetype.database();
    return database && linetype == database->byBlockLinetype();
}

// Common way in for lines: it filters the input, then hands the polyline to m_pending if that
// takes it for its linetype, or else emits it at once. What m_pending took is drawn by
// tessellateWithLinetype(), which the callers run when their figure is complete.
bool GsGeometryCollector::drawPolyline(CapturedPolyline& polyline) {
    if (Spanlet::global()->config()->geometrySuppressed)
        return false;
    flushOpenFill();
    // The marker is known by the address of its points, not by their values, so this test has to
    // come before those that look at count and coordinates.
    if (polyline.points == ZxGiLinetypeEngine::nextMarker()) {
        m_pending.dropMarker();
        return false;
    }
    if (m_pending.isDrawnDash(polyline))
        return false;
    if (polyline.count < 2 || !polyline.points || GsGlobals::get().pollUserBreak(view().isDrawing()) ||
        !areFinite(polyline.points, polyline.count))
        return false;
    // Read and cleared in one step, so that the flag holds for this polyline and not for the next.
    polyline.isCurve = std::exchange(curvePolyline, false);
    // A line of no length has no direction to lay dashes or raise walls along, so it becomes a
    // dot. With a baseMarker of -1, point() picks the marker.
    if (polyline.count == 2 && polyline.points[0].isEqualTo(polyline.points[1]))
        return point(polyline.points[0], polyline.normal ? *polyline.normal : ZxGeVector3d::kZAxis,
                     polyline.baseMarker);
    if (!m_pending.addPolylineWithLinetype(polyline))
        emitExtrudedPolyline(polyline);
    return false;
}

// Serves both a polyline on its own and a part of a larger figure. Inside a composite it only adds
// its piece, and the owner of the composite finishes the figure and resets the linetype decision.
bool GsGeometryCollector::polylineWithNormal(uint32_t count, const ZxGePoint3d* points, const ZxGeVector3d* normal,
                                             int64_t marker) {
    settleLinetypeDecision(normal ? *normal : ZxGeVector3d::kZAxis);
    CapturedPolyline piece{count, points, normal, marker};
    piece.isLetter = curvePieceKind == kGlyph;
    // Glyphs and lines drawn by the engine never run end to end. Inside a composite plinegen
    // decides; otherwise the point count does, so a lone line of 2 points gives false and one of 3
    // gives true.
    piece.endToEnd = !piece.isLetter && !m_pending.isEngineDrawing() && (composite ? plinegen : count > 2);
    const bool stop = drawPolyline(piece);
    if (!composite) {
        // While this is set, a call that comes back here during the tessellation neither starts
        // another one nor resets the decision.
        composite = true;
        m_pending.tessellateWithLinetype();
        composite = false;
        linetypeDecision = kUndecided;
    }
    return stop;
}

// Takes the linetype generation, markers and arc flags from the object itself. Unlike
// polylineWithNormal() it does not look at composite: it finishes its figure and resets the
// decision each time.
bool GsGeometryCollector::polyline(const ZxGiPolyline& polyline) {
    settleLinetypeDecision(polyline.normal() ? *polyline.normal() : ZxGeVector3d::kZAxis);
    curvePieceKind = kOrdinary;
    CapturedPolyline piece{polyline.pointCount(), polyline.points(), polyline.normal(), polyline.baseMarker()};
    piece.endToEnd = polyline.linetypeGeneration() == 1;
    piece.markers = polyline.perVertexMarkers();
    piece.arcFlags = polyline.perVertexArcFlags();
    const bool stop = drawPolyline(piece);
    m_pending.tessellateWithLinetype();
    linetypeDecision = kUndecided;
    return stop;
}

// The sign is dropped, so an entity extruded against its normal has walls too.
bool GsGeometryCollector::hasWalls() const { return std::abs(traits().thickness()) >= ZxGeContext::gTol.equalPoint; }

// Works on a copy, because hasWalls has to be set before the pieces are made. Walls and raised
// outline come first, then the outline at the base.
void GsGeometryCollector::emitExtrudedPolyline(const CapturedPolyline& polyline) {
    CapturedPolyline base = polyline;
    base.hasWalls = hasWalls();
    if (base.hasWalls)
        emitExtrusion(base, traits().thickness());
    emitPolylinePieces(base);
}

// Draws the walls as meshes, then the outline raised by the offset. The walls follow the points
// with arcs resolved, while the raised outline keeps the original points, so that arc flags and
// markers still match their indices.
void GsGeometryCollector::emitExtrusion(const CapturedPolyline& polyline, double thickness) {
    const ZxGeVector3d offset = (polyline.normal ? *polyline.normal : ZxGeVector3d::kZAxis) * thickness;
    const auto raisedBy = [&offset](const ZxGePoint3d& point) { return point + offset; };
    const std::vector<ZxGePoint3d> points = pointsWithArcs(draw(), polyline);
    const size_t count = points.size();
    // A wall has the name of its segment.
    std::vector<int64_t> markers;
    // One marker per wall, so one fewer than points. A pending marker names them all. Otherwise
    // names are given only if resolving arcs added no points, since indices would no longer match:
    // a baseMarker of 5 with 4 points gives 5, 6 and 7.
    if (m_pending.marker())
        markers.assign(count - 1, *m_pending.marker());
    else if (count == polyline.count && (polyline.markers || polyline.baseMarker >= 0))
        for (size_t i = 0; i + 1 < count; ++i)
            markers.push_back(polyline.markers ? polyline.markers[i] : polyline.baseMarker + int64_t(i));
    // Walls of one mesh look round where they meet, as those of a curve should.
    constexpr double kRound = 0.85; // cosine of the sharpest bend of a curve
    std::vector<ZxGePoint3d> rows;
    size_t first = 0;
    // Draws the walls from first to last as a mesh of two rows, base and raised. The next run
    // starts at the point where this one ended: with 5 points and a sharp bend at index 2, the
    // runs are 0 to 2 and 2 to 4.
    const auto drawWalls = [&](size_t last) {
        const std::span run(points.data() + first, last - first + 1);
        rows.assign(run.begin(), run.end());
        std::ranges::transform(run, std::back_inserter(rows), raisedBy);
        ZxGiFaceData walls;
        if (!markers.empty())
            walls.setSelectionMarkers(markers.data() + first);
        const Scoped extrusion(isExtrusion, true);
        mesh(2, uint32_t(run.size()), rows.data(), nullptr, &walls, nullptr, true);
        first = last;
    };
    ZxGeVector3d before;
    for (size_t i = 0; i + 1 < count; ++i) {
        const ZxGeVector3d side = offset.crossProduct(points[i + 1] - points[i]);
        // Compares the cosine of the bend without dividing by the lengths. A bend of 45 degrees
        // (0.71) starts a new mesh, one of 30 degrees (0.87) does not. A repeated point gives a
        // side of no length and 0 < 0, hence no cut.
        if (side.dotProduct(before) < kRound * side.length() * before.length())
            drawWalls(i);
        // Keeps the last side that had a length, so a bend is still noticed across a repeated
        // point.
        if (side.length() > 0)
            before = side;
    }
    if (count > 1)
        drawWalls(count - 1);
    // The buffer of the walls is used again. raised.points refers to it, so it must stay unchanged
    // until the pieces are emitted.
    rows.resize(polyline.count);
    std::transform(polyline.points, polyline.points + polyline.count, rows.begin(), raisedBy);
    CapturedPolyline raised = polyline;
    raised.points = rows.data();
    emitPolylinePieces(raised);
}

// True means the caller has nothing left to emit: either the batcher took the polyline, or
// m_undefinedTransforms is above zero and it is dropped.
bool GsGeometryCollector::joinPolylines(const StraightPiece& piece, const CapturedPolyline& polyline, int64_t marker) {
    GsGeometryMarks marks = this->marks();
    marks.primitiveFlags |= piece.primitiveFlags | (marks.drawFlags & GsGeometry::kCompressible);
    return m_undefinedTransforms > 0 ||
           m_batcher.joinPolylines(marks, polyline.count, polyline.points, marker, piece.baseMarker);
}

void GsGeometryCollector::emitPolylinePieces(const CapturedPolyline& polyline) {
    if (!target() && !canDrawDirectly(view()))
        return;
    const GsOwnTraits& entity = traits().ownValues();
    const uint32_t drawFlags = entity.drawFlags;
    std::optional<int64_t> override;
    if (const GsMarkerOverrideStack* markers = view().traits().markerOverrides(); markers && markers->isActive())
        override = markers->currentMarker();
    // A pending marker comes first, then an active override, then the entity's own selection
    // marker.
    const int64_t marker = m_pending.marker() ? *m_pending.marker() : override.value_or(entity.selectionMarker);
    // Only a recorded polyline without markers per vertex and without arcs can be joined to
    // others. If the batcher declines, it goes on to become separate pieces.
    if (target() && !polyline.markers && !hasArcs(polyline) &&
        joinPolylines(StraightPiece(polyline, override), polyline, marker))
        return;
    const auto record = [&](GsPtr<GsPolyline> piece) {
        if (target() && (drawFlags & GsGeometry::kCompressible))
            piece->primitiveFlags |= GsGeometry::kCompressible;
        add(std::move(piece), marker);
    };

    makePolylinePieces(draw(), polyline, drawFlags, override, record);
}

// A plain solid fill becomes a shell and returns without an outline. An image fill is drawn first
// and its outline follows; any other fill type gives the outline alone.
bool GsGeometryCollector::polygon(uint32_t count, const ZxGePoint3d* points) {
    if (count < 3 || !points || !beginPrimitive())
        return false;
    const QOR::ZxGiImageFill* image = QOR::hasImageFill(traits().fill());
    const bool isImage = image != nullptr;
    if (traits().fillType() == kFillAlways && isImage) {
        drawImageFill(*image, count, points); // and its outline
    } else if (traits().fillType() == kFillAlways) {
        // A face list is the corner count followed by the indices: 4 points give 4, 0, 1, 2, 3.
        std::vector<int32_t> face(size_t(count) + 1);
        face[0] = int32_t(count);
        std::iota(face.begin() + 1, face.end(), 0);
        isFilledArea = true;
        const bool stop = shell(count, points, count + 1, face.data(), nullptr, nullptr, nullptr, true);
        isFilledArea = false;
        return stop;
    }
    // The closing line comes first, so that a linetype sees one closed figure and runs on round its corners.
    settleLinetypeDecision();
    // composite keeps polylineWithNormal() from finishing the figure after its part, and plinegen
    // makes both parts run end to end. The old values are put back below, as the polygon may
    // itself be part of a composite.
    const bool wasComposite = std::exchange(composite, true), ranOn = std::exchange(plinegen, true);
    const ZxGePoint3d closing[] = {points[count - 1], points[0]};
    CapturedPolyline line{2, closing};
    line.endToEnd = plinegen;
    drawPolyline(line);
    const bool stop = polylineWithNormal(count, points, nullptr, isImage ? traits().currentSelectionMarker() : -1);
    m_pending.tessellateWithLinetype();
    composite = wasComposite;
    plinegen = ranOn;
    if (!composite) // else it holds for the whole figure
        linetypeDecision = kUndecided;
    return stop;
}

// Goes straight to add(), past the linetype and wall steps of drawPolyline().
void GsGeometryCollector::addSegment(const ZxGePoint3d& from, const ZxGePoint3d& to, int64_t marker) {
    const ZxGePoint3d ends[] = {from, to};
    const GsPtr<GsPolyline> line = acquirePolyline(traits().drawFlags());
    line->setPoints(2, ends);
    add(line, marker);
}

bool GsGeometryCollector::point(const ZxGePoint3d& point, const ZxGeVector3d& normal, int64_t marker) {
    if (!areFinite(&point, 1))
        return false;
    const QorSubEntityTraitsBase& entity = traits();
    if (marker == -1) // the dot of a linetype belongs to a segment
        marker = m_pending.marker() ? *m_pending.marker() : entity.currentSelectionMarker();
    const double thickness = entity.thickness();
    // A thick point is a line along the normal, as long as the thickness times the length of the
    // normal.
    if (thickness >= ZxGeContext::gTol.equalPoint)
        addSegment(point, point + normal * thickness, marker);
    else
        add(GsPtr<GsGeometry>(new GsPoint(point, entity.drawFlags())), marker);
    return false;
}

// Thick points become one segment each with a marker of their own; otherwise all dots go into a
// single primitive.
bool GsGeometryCollector::polypoint(uint32_t count, const ZxGePoint3d* points, const ZxGeVector3d* normals,
                                    const int64_t* markers) {
    if (count == 0 || !points || !beginPrimitive() || !areFinite(points, count))
        return false;
    const QorSubEntityTraitsBase& entity = traits();
    const double thickness = entity.thickness();
    if (thickness >= ZxGeContext::gTol.equalPoint) {
        for (uint32_t i = 0; i < count; ++i) {
            // While m_pending holds something its normal wins over the ones passed in, and the Z
            // axis serves when there are neither.
            const ZxGeVector3d& direction = !m_pending.isEmpty() ? m_pending.normal()
                                            : normals            ? normals[i]
                                                                 : ZxGeVector3d::kZAxis;
            addSegment(points[i], points[i] + direction * thickness,
                       markers ? markers[i] : entity.currentSelectionMarker());
        }
        return false;
    }
    const GsPtr<GsPolypoint> dots(new GsPolypoint(count, points, markers, entity.drawFlags()));
    dots->pointWord = uint32_t(entity.variantValue().asInt());
    add(dots);
    return false;
}

bool GsGeometryCollector::rowOfDots(int32_t count, const ZxGePoint3d& first, const ZxGeVector3d& step) {
    if (Spanlet::global()->config()->geometrySuppressed)
        return false;
    return rowOfDotsAsPolypoint(*draw().rawGeometry(), count, first, step);
}

bool rowOfDotsAsPolypoint(ZxGiGeometry& geometry, int32_t count, const ZxGePoint3d& first, const ZxGeVector3d& step) {
    if (count <= 0)
        return true;
    constexpr int32_t kMost = 1'000'000; // so many look like a line
    // The step grows as the count shrinks, so the row keeps its extent: 4,000,000 dots with step 1
    // become 1,000,000 with step 4. The second call is not above the limit, so it goes no deeper.
    if (count > kMost)
        return rowOfDotsAsPolypoint(geometry, kMost, first, step * (double(count) / kMost));
    // The first dot is already in the list, so the loop adds count - 1 more. This relies on the
    // check above that count is positive.
    std::vector<ZxGePoint3d> dots{first};
    dots.reserve(size_t(count));
    while (dots.size() < size_t(count))
        dots.push_back(dots.back() + step);
    return geometry.polypoint(uint32_t(count), dots.data(), nullptr, nullptr);
}

// Points are taken in pairs, each an independent segment.
bool GsGeometryCollector::segmentList(uint32_t count, const ZxGePoint3d* points) {
    if (Spanlet::global()->config()->geometrySuppressed)
        return false;
    flushOpenFill();
    if (count < 2 || !points || !areFinite(points, count))
        return false;
    if (settleLinetypeDecision()) {
        // A last point without a partner is left out: 5 points draw 0 to 1 and 2 to 3. The
        // segments are collected first and tessellated together after the loop.
        for (uint32_t i = 0; i + 1 < count; i += 2) {
            CapturedPolyline line{2, points + i};
            drawPolyline(line);
        }
        m_pending.tessellateWithLinetype();
        linetypeDecision = kUndecided;
        return false;
    }
    // The decision was settled by the test above, so it has to be reset on this way out as well.
    linetypeDecision = kUndecided;
    add(GsPtr<GsGeometry>(makeLineSegments(count, points, traits().drawFlags()).get()));
    return false;
}
