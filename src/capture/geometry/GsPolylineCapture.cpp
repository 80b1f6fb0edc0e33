// Polylines, polygons and points of host entities.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/geometry/GsCurveSampler.h"
#include "common/GsGlobals.h"
#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsPoint.h"
#include "drawables/primitives/GsPolyline.h"
#include "drawables/primitives/GsPolypoint.h"
#include "host/Spanlet.h"
#include "host/ZxGeCircArc3d.h"
#include "host/ZxGiCommonDraw.h"
#include "host/ZxGiGeometry.h"
#include "host/ZxGiLinetypeEngine.h"
#include "host/ZxGiPolyline.h"
#include "images/ZxGiImageFill.h"
#include "scene/GsNode.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

/// An infinite or undefined coordinate would spoil the extents of everything around.
bool areFinite(const ZxGePoint3d* points, size_t count) {
    // So would one that only double precision can hold, and the renderer can't.
    return std::all_of(points, points + count, [](const ZxGePoint3d& p) {
        return std::abs(p.x) < 1e30 && std::abs(p.y) < 1e30 && std::abs(p.z) < 1e30;
    });
}

/// The drawables of a polyline some of whose vertices lie on arcs.
class ArcPolylineBuilder {
public:
    ArcPolylineBuilder(const ZxGiCommonDraw& draw, const CapturedPolyline& polyline, uint32_t drawFlags,
                       std::vector<GsPtr<GsPolyline>>& pieces)
        : m_draw(draw), m_polyline(polyline), m_drawFlags(drawFlags), m_pieces(pieces),
          m_marked(polyline.markers || polyline.baseMarker >= 0) {}

    void build() {
        const uint32_t count = m_polyline.count;
        uint32_t step = 0;
        for (uint32_t start = 0; start + 1 < count; ++step) {
            const int64_t marker = markerOf(step);
            if (m_polyline.arcFlags[start + 1] && start + 2 < count) {
                addArc(start, marker);
                start += 2;
            } else {
                appendCorner(m_polyline.points[start]);
                appendMarker(marker, 1);
                ++start;
            }
        }
        appendCorner(m_polyline.points[count - 1]);
        if (m_run.length() > 1)
            flushPointRun(m_polyline.endToEnd ? GsGeometry::kContinuousLinetype | GsGeometry::kEndToEnd : 0);
    }

private:
    int64_t markerOf(uint32_t step) const {
        return m_polyline.markers ? m_polyline.markers[step] : m_polyline.baseMarker + step;
    }
    void appendPoint(const ZxGePoint3d& point) {
        if (m_run.isEmpty() || !m_run.last().isEqualTo(point))
            m_run.append(point);
    }
    /// The end of an arc is there already; any other repeated corner is a segment with a marker of its own.
    void appendCorner(const ZxGePoint3d& point) {
        if (!std::exchange(m_endsWithArc, false) || !m_run.last().isEqualTo(point))
            m_run.append(point);
    }
    void appendMarker(int64_t marker, size_t segments) {
        if (m_marked)
            m_markers.insert(m_markers.end(), segments, marker);
    }
    void addArc(uint32_t start, int64_t marker) {
        const ZxGePoint3d* corners = m_polyline.points + start;
        if (!m_polyline.endToEnd && !m_run.isEmpty()) {
            appendCorner(corners[0]);
            flushPointRun(0);
        }
        const int before = m_run.length();
        const ZxGeCircArc3d arc(corners[0], corners[1], corners[2]);
        if (arc.radius() > 0) {
            if (m_endsWithArc && m_run.last().isEqualTo(corners[0]))
                m_run.setLogicalLength(before - 1);
            sampleCurvePoints(m_draw, arc, m_run);
        } else {
            for (int i = 0; i < 3; ++i)
                appendPoint(corners[i]);
        }
        if (m_polyline.endToEnd) {
            appendMarker(marker, size_t(m_run.length() - 1) - m_markers.size());
            m_endsWithArc = true;
            return;
        }
        m_markers.clear();
        const GsPtr<GsPolyline> piece = flushPointRun(GsGeometry::kContinuousLinetype | GsGeometry::kSharedBaseMarker);
        if (piece && m_marked)
            piece->baseMarker = marker;
    }
    GsPtr<GsPolyline> flushPointRun(uint32_t flags) {
        GsPtr<GsPolyline> piece;
        const uint32_t count = uint32_t(m_run.length());
        if (count > 1) {
            if (m_markers.empty()) {
                piece = acquirePolyline(m_drawFlags);
                piece->setPoints(count, m_run.data());
            } else {
                m_markers.resize(count - 1, m_markers.back());
                piece = new GsPolylineWithMarkers(count, m_run.data(), m_markers.data(), m_drawFlags);
            }
            piece->primitiveFlags |= flags;
            m_pieces.push_back(piece);
        }
        m_run.clear();
        m_markers.clear();
        return piece;
    }

    const ZxGiCommonDraw& m_draw;
    const CapturedPolyline& m_polyline;
    const uint32_t m_drawFlags;
    std::vector<GsPtr<GsPolyline>>& m_pieces;
    const bool m_marked;
    ZxArray<ZxGePoint3d> m_run;
    std::vector<int64_t> m_markers; // of the run's segments
    bool m_endsWithArc = false;     // the run
};

bool hasArcs(const CapturedPolyline& polyline) {
    const uint8_t* flags = polyline.arcFlags;
    return flags && std::any_of(flags, flags + polyline.count - 1, [](uint8_t flag) { return flag != 0; });
}

/// All points of the polyline, those along its arcs as well.
std::vector<ZxGePoint3d> pointsWithArcs(const ZxGiCommonDraw& draw, const CapturedPolyline& polyline) {
    if (!hasArcs(polyline))
        return {polyline.points, polyline.points + polyline.count};
    CapturedPolyline whole{polyline.count, polyline.points};
    whole.arcFlags = polyline.arcFlags;
    whole.endToEnd = true;
    std::vector<GsPtr<GsPolyline>> pieces;
    ArcPolylineBuilder(draw, whole, 0, pieces).build();
    std::vector<ZxGePoint3d> points;
    for (const GsPtr<GsPolyline>& piece : pieces)
        for (const KV_Point_D& point : piece->points()->double_points())
            points.emplace_back(point.x, point.y, point.z);
    return points;
}

} // namespace

bool GsGeometryCollector::settleLinetypeDecision(bool hasDashedBands) {
    if (linetypeDecision != kUndecided)
        return linetypeDecision == kHostEngine;
    GsNode* node = currentNode();
    const bool engine =
        hasDashedBands || (node && node->hasFlag2(GsNodeFlag2::kSuppressibleReplay)) || readExtLineStyleDef(*this);
    linetypeDecision = engine ? kHostEngine : kRenderLibrary;
    // Where nothing is cut now, another insert of the block may still have dashes.
    const bool cuts = engine && view().traits().top().linetypeNode.value;
    if (traits().elaborateLinetype() == cuts)
        traits().setElaborateLinetype(!cuts);
    if (engine && node)
        node->setFlag2(GsNodeFlag2::kRefreshScaleDependent);
    return engine;
}

bool GsGeometryCollector::drawPolyline(CapturedPolyline polyline) {
    if (Spanlet::global()->config()->geometrySuppressed)
        return false;
    flushOpenFill();
    if (polyline.points == ZxGiLinetypeEngine::nextMarker()) {
        m_pending.dropMarker();
        return false;
    }
    if (polyline.count < 2 || !polyline.points || GsGlobals::get().pollUserBreak(view().isDrawing()) ||
        !areFinite(polyline.points, polyline.count))
        return false;
    polyline.isCurve = std::exchange(curvePolyline, false);
    if (polyline.count == 2 && polyline.points[0].isEqualTo(polyline.points[1]))
        return point(polyline.points[0], polyline.normal ? *polyline.normal : ZxGeVector3d::kZAxis,
                     polyline.baseMarker);
    m_pending.addPolylineWithLinetype(polyline);
    return false;
}

bool GsGeometryCollector::polylineWithNormal(uint32_t count, const ZxGePoint3d* points, const ZxGeVector3d* normal,
                                             int64_t marker) {
    settleLinetypeDecision();
    CapturedPolyline piece{count, points, normal, marker};
    piece.endToEnd = composite ? plinegen : count > 2;
    const bool stop = drawPolyline(piece);
    if (!composite) {
        composite = true;
        m_pending.tessellateWithLinetype();
        composite = false;
        linetypeDecision = kUndecided;
    }
    return stop;
}

bool GsGeometryCollector::polyline(const ZxGiPolyline& polyline) {
    settleLinetypeDecision();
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

void GsGeometryCollector::emitExtrudedPolyline(const CapturedPolyline& polyline) {
    const double thickness = traits().thickness();
    if (std::abs(thickness) >= ZxGeContext::gTol.equalPoint) {
        const ZxGeVector3d offset = (polyline.normal ? *polyline.normal : ZxGeVector3d::kZAxis) * thickness;
        const auto raisedBy = [&offset](const ZxGePoint3d& point) { return point + offset; };
        std::vector<ZxGePoint3d> rows = pointsWithArcs(draw(), polyline);
        const size_t count = rows.size();
        rows.resize(2 * count);
        std::transform(rows.begin(), rows.begin() + ptrdiff_t(count), rows.begin() + ptrdiff_t(count), raisedBy);
        mesh(2, uint32_t(count), rows.data(), nullptr, nullptr, nullptr, true);
        rows.resize(polyline.count);
        std::transform(polyline.points, polyline.points + polyline.count, rows.begin(), raisedBy);
        CapturedPolyline raised = polyline;
        raised.points = rows.data();
        emitPolylinePieces(raised);
    }
    emitPolylinePieces(polyline);
}

void GsGeometryCollector::emitPolylinePieces(const CapturedPolyline& polyline) {
    if (!target() && !canDrawDirectly(view()))
        return;
    const QorSubEntityTraitsBase& entity = traits();
    const uint32_t drawFlags = entity.drawFlags();
    const int64_t marker = m_pending.marker() ? *m_pending.marker() : entity.currentSelectionMarker();
    const auto emit = [&](GsPtr<GsPolyline> piece) {
        if (target() && (drawFlags & GsGeometry::kCompressible))
            piece->primitiveFlags |= GsGeometry::kCompressible;
        add(std::move(piece), marker);
    };

    const uint32_t count = polyline.count;
    if (hasArcs(polyline)) {
        std::vector<GsPtr<GsPolyline>> pieces;
        ArcPolylineBuilder(draw(), polyline, drawFlags, pieces).build();
        for (GsPtr<GsPolyline>& piece : pieces)
            emit(std::move(piece));
        return;
    }
    GsPtr<GsPolyline> piece;
    if (polyline.markers) {
        piece = new GsPolylineWithMarkers(count, polyline.points, polyline.markers, drawFlags);
    } else {
        piece = acquirePolyline(drawFlags);
        piece->setPoints(count, polyline.points);
        piece->baseMarker = std::max<int64_t>(polyline.baseMarker, -1);
        if (entity.isMarkerOverridden()) {
            piece->primitiveFlags |= GsGeometry::kSharedBaseMarker;
            piece->baseMarker = entity.currentSelectionMarker();
        }
    }
    if (polyline.isCurve || polyline.endToEnd)
        piece->primitiveFlags |= GsGeometry::kContinuousLinetype;
    if (polyline.endToEnd)
        piece->primitiveFlags |= GsGeometry::kEndToEnd;
    emit(std::move(piece));
}

bool GsGeometryCollector::polygon(uint32_t count, const ZxGePoint3d* points) {
    if (count < 3 || !points || !beginPrimitive())
        return false;
    const QOR::ZxGiImageFill* image = QOR::hasImageFill(traits().fill());
    const bool isImage = image != nullptr;
    if (traits().fillType() == kFillAlways && isImage) {
        drawImageFill(*image, count, points); // and its outline
    } else if (traits().fillType() == kFillAlways) {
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
    if (marker == -1)
        marker = entity.currentSelectionMarker();
    const double thickness = entity.thickness();
    if (thickness >= ZxGeContext::gTol.equalPoint)
        addSegment(point, point + normal * thickness, marker);
    else
        add(GsPtr<GsGeometry>(new GsPoint(point, entity.drawFlags())), marker);
    return false;
}

bool GsGeometryCollector::polypoint(uint32_t count, const ZxGePoint3d* points, const ZxGeVector3d* normals,
                                    const int64_t* markers) {
    if (count == 0 || !points || !beginPrimitive() || !areFinite(points, count))
        return false;
    const QorSubEntityTraitsBase& entity = traits();
    const double thickness = entity.thickness();
    if (thickness >= ZxGeContext::gTol.equalPoint) {
        for (uint32_t i = 0; i < count; ++i) {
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
    std::vector<ZxGePoint3d> dots{first};
    dots.reserve(size_t(count));
    while (dots.size() < size_t(count))
        dots.push_back(dots.back() + step);
    return geometry.polypoint(uint32_t(count), dots.data(), nullptr, nullptr);
}

bool GsGeometryCollector::segmentList(uint32_t count, const ZxGePoint3d* points) {
    if (Spanlet::global()->config()->geometrySuppressed)
        return false;
    flushOpenFill();
    if (count < 2 || !points || !areFinite(points, count))
        return false;
    if (settleLinetypeDecision()) {
        for (uint32_t i = 0; i + 1 < count; i += 2)
            drawPolyline({2, points + i});
        m_pending.tessellateWithLinetype();
        linetypeDecision = kUndecided;
        return false;
    }
    linetypeDecision = kUndecided;
    add(GsPtr<GsGeometry>(makeLineSegments(count, points, traits().drawFlags()).get()));
    return false;
}
