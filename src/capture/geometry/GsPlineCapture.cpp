// Lightweight polylines of host entities: thin segments become polylines, wide ones filled bands, and where the host's
// linetype engine is in charge, it cuts both.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/geometry/PlineSegment.h"
#include "capture/geometry/RunningDashes.h"
#include "capture/geometry/ThinSegments.h"
#include "capture/geometry/WidePolylineBuilder.h"
#include "common/GsHostQueries.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGeCircArc3d.h"
#include "host/ZxGeContext.h"
#include "host/ZxGeLineSeg3d.h"
#include "host/ZxGiLinetypeEngine.h"
#include "scene/GsContainer.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsNode.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

constexpr double kNoThickness = 1e-15;

bool hasWidths(const ZxDbPolyline& polyline, uint32_t first, uint32_t end) {
    const double tolerance = ZxGeContext::gTol.equalPoint;
    for (uint32_t i = first; i < end; ++i)
        if (double start = 0, stop = 0;
            polyline.getWidthsAt(i, start, stop) == Quor::ErrorStatus::eOk && (start >= tolerance || stop >= tolerance))
            return true;
    return false;
}

/// The linetype in force; null when it is continuous.
ZxDbObjectId dashedLinetype(GsViewState& view) {
    const GsNode* node = view.walk().model ? view.traits().top().linetypeNode.value : nullptr;
    const ZxDbObjectId id = node ? node->objectId() : ZxDbObjectId();
    const ZxDbDatabase* database = id.database();
    return database && id != database->continuousLinetype() ? id : ZxDbObjectId();
}

/// Lets the host's engine cut a wide segment into dashes. False when nothing was drawn.
bool drawWideDashes(const ZxDbPolyline& polyline, const PlineSegment& segment, ZxGiCommonDraw& draw,
                    ZxDbObjectId linetype, double scale) {
    const ZxGeMatrix3d toWorld = polyline.planeToWorld(), toPlane = toWorld.inverse();
    Quor::ErrorStatus status;
    if (segment.kind == PlineSegment::kLine) {
        const ZxGeLineSeg3d line(toPlane * segment.line.startPoint(), toPlane * segment.line.endPoint());
        status =
            ZxGiLinetypeEngine::tessellate(line, toWorld, segment.startWidth, segment.endWidth, draw, linetype, scale);
    } else {
        ZxGeCircArc3d arc = segment.arc;
        arc.transformBy(toPlane);
        status = ZxGiLinetypeEngine::tessellate(arc, toWorld, segment.startWidth, segment.endWidth, draw, linetype,
                                                scale, polyline.thickness());
    }
    return status == Quor::ErrorStatus::eOk;
}

} // namespace

/// Thin dashes and parts of them, which are drawn as they are. One that goes on beyond a vertex is one line.
class ThinDashes {
public:
    ThinDashes(GsGeometryCollector& collector, const ZxGeVector3d& normal) : m_collector(collector), m_normal(normal) {}

    void add(const PlineSegment& piece, int64_t marker) {
        ZxArray<ZxGePoint3d> points;
        if (piece.kind == PlineSegment::kArc && piece.length() > 0) {
            sampleLastingArc(m_collector.draw(), piece.arc, points);
        } else {
            const bool isLine = piece.kind == PlineSegment::kLine;
            points.append(isLine ? piece.line.startPoint() : piece.arc.startPoint());
            points.append(isLine ? piece.line.endPoint() : piece.arc.endPoint());
        }
        if (m_points.isEmpty() || piece.length() == 0 || !m_points.last().isEqualTo(points[0]))
            flush();
        for (int i = m_points.isEmpty() ? 0 : 1; i < points.length(); ++i)
            m_points.append(points[i]);
        m_markers.resize(size_t(m_points.length() - 1), marker);
    }
    void flush() {
        if (m_points.isEmpty())
            return;
        m_collector.traits().setSelectionMarker(m_markers.front());
        CapturedPolyline dash{uint32_t(m_points.length()), m_points.data(), &m_normal};
        dash.markers = m_markers.data();
        m_collector.drawPolyline(dash);
        m_points = {};
        m_markers.clear();
    }

private:
    GsGeometryCollector& m_collector;
    const ZxGeVector3d m_normal;
    ZxArray<ZxGePoint3d> m_points;
    std::vector<int64_t> m_markers; ///< of the segments
};

/// A dot of a wide segment is a line across it.
static PlineSegment acrossBand(const PlineSegment& segment, const PlineSegment& dot, const ZxGeVector3d& normal) {
    PlineSegment across = dot;
    const bool isLine = segment.kind == PlineSegment::kLine;
    const ZxGePoint3d place = isLine ? dot.line.startPoint() : dot.arc.startPoint();
    const ZxGeVector3d side = isLine ? normal.crossProduct(segment.line.endPoint() - segment.line.startPoint()).normal()
                                     : (place - segment.arc.center()).normal();
    across.kind = PlineSegment::kLine;
    across.line = ZxGeLineSeg3d(place - side * (dot.startWidth / 2), place + side * (dot.startWidth / 2));
    return across;
}

/// The segment as the host's engine gets it.
static ZxArray<ZxGePoint3d> pointsOf(const PlineSegment& segment, const ZxGiCommonDraw& draw) {
    ZxArray<ZxGePoint3d> points;
    if (segment.kind == PlineSegment::kArc) {
        sampleLastingArc(draw, segment.arc, points);
    } else if (segment.kind == PlineSegment::kLine) {
        points.append(segment.line.startPoint());
        points.append(segment.line.endPoint());
    }
    return points;
}

/// The middle of a band with shapes in its linetype, and where its dashes lie on it.
class BandMiddle {
public:
    /// Answers the length.
    double add(const ZxArray<ZxGePoint3d>& points, int64_t marker) {
        double length = 0;
        for (int i = m_line.points.empty() ? 0 : 1; i < points.length(); ++i) {
            if (!m_line.points.empty()) {
                length += m_line.points.back().distanceTo(points[i]);
                m_line.markers.push_back(marker);
            }
            m_line.points.push_back(points[i]);
        }
        return length;
    }
    PendingLinetypePolyline::DashedLine withDashes(RunningDashes dashes) && {
        std::vector<PendingLinetypePolyline::Dash>& found = m_line.dashes;
        for (size_t i = 1; i < m_line.points.size(); ++i) {
            const ZxGePoint3d start = m_line.points[i - 1];
            const double leg = start.distanceTo(m_line.points[i]);
            const ZxGeVector3d way = (m_line.points[i] - start) * (1 / leg);
            dashes.lay(leg, [&](double from, double to) {
                if (from == 0 && to > 0 && !found.empty() && found.back().to.isEqualTo(start))
                    found.back().to = start + way * to; // it goes on
                else
                    found.push_back({start + way * from, start + way * to});
            });
        }
        return std::move(m_line);
    }

private:
    PendingLinetypePolyline::DashedLine m_line;
};

bool GsGeometryCollector::pline(const ZxDbPolyline& polyline, uint32_t fromIndex, uint32_t segmentCount) {
    if (!beginPrimitive())
        return false;
    const uint32_t vertices = polyline.numVerts();
    if (segmentCount == 0 && vertices < 2)
        return true;
    const uint32_t wanted = segmentCount ? segmentCount : vertices - (polyline.isClosed() ? 0 : 1);
    const uint32_t end = fromIndex < vertices ? fromIndex + std::min(wanted, vertices - fromIndex) : fromIndex;
    const ZxGeVector3d normal = polyline.normal().normal();
    const double thickness = polyline.thickness();

    const double thicknessBefore = traits().thickness();
    const bool changesThickness = std::abs(thicknessBefore) > kNoThickness || std::abs(thickness) > kNoThickness;
    if (changesThickness)
        traits().setThickness(thickness);
    const bool wasInProgress = std::exchange(polylineInProgress, true);
    hasThickness = std::abs(thickness) > ZxGeContext::gTol.equalPoint;
    plinegen = polyline.hasPlinegen();
    if (traits().linetypeGeneration() != plinegen)
        traits().setLinetypeGeneration(plinegen);
    if (const bool isLoop = plinegen && polyline.isClosed(); traits().closedLoop() != isLoop)
        traits().setClosedLoop(isLoop);
    const bool wasComposite = std::exchange(composite, true);

    const ZxDbObjectId linetype = dashedLinetype(view());
    const bool isWide = hasWidths(polyline, fromIndex, end);
    const bool engine = settleLinetypeDecision(LinetypeSwitches::hybrid && !linetype.isNull() && isWide);
    // What the engine cuts, or might cut in another insert, holds for this place and linetype only.
    if (isWide && target() && (engine || takesLinetypeOfInsert()))
        target()->markDirty();

    ThinSegments thin(*this, normal, !linetype.isNull());
    const bool isWhole = fromIndex == 0 && end == vertices;
    WidePolylineBuilder wide(draw(), normal, polyline.isClosed() && isWhole);
    const auto addWide = [&wide](const PlineSegment& segment, int64_t marker) {
        if (segment.kind == PlineSegment::kLine)
            wide.addLine(segment.line, segment.startWidth, segment.endWidth, marker);
        else
            wide.addArc(segment.arc, segment.startWidth, segment.endWidth, marker);
    };
    // The host's engine cuts bands one by one; where the pattern runs on, it is laid here.
    RunningDashes dashes;
    BandMiddle middle;
    std::vector<double> lengths;
    const bool hasShapes = hasExtLineStyleDef(linetype);
    if (engine && plinegen && isWide && !linetype.isNull()) {
        for (uint32_t i = fromIndex; i < end; ++i) {
            const PlineSegment segment = PlineSegment::at(polyline, i);
            lengths.push_back(hasShapes ? middle.add(pointsOf(segment, draw()), int64_t(i) + 1) : segment.length());
        }
        const double length = std::accumulate(lengths.begin(), lengths.end(), 0.0);
        dashes = RunningDashes(linetype, GsLinetypeNode::scaleInForce(view()), length);
    }
    const RunningDashes pattern = dashes;
    ThinDashes thinDashes(*this, normal);
    bool isDot = true;
    for (uint32_t i = fromIndex; i < end; ++i) {
        const PlineSegment segment = PlineSegment::at(polyline, i);
        const int64_t marker = int64_t(i) + 1;
        if (segment.kind == PlineSegment::kNone)
            continue;
        isDot = false;
        if (!dashes.isEmpty()) {
            const double length = lengths[i - fromIndex], share = segment.length() / length;
            dashes.lay(length, [&](double from, double to) {
                const PlineSegment piece = segment.part(from * share, to * share);
                if (!segment.isWide)
                    thinDashes.add(piece, marker);
                else if (from == to)
                    thinDashes.add(acrossBand(segment, piece, normal), marker);
                else
                    addWide(piece, marker);
            });
            continue;
        }
        if (!segment.isWide) {
            if (segment.kind == PlineSegment::kLine)
                thin.addLine(segment.line, marker);
            else
                thin.addArc(segment.arc, marker);
            continue;
        }
        thin.flush();
        if (engine && !linetype.isNull()) {
            m_pending.tessellateWithLinetype();
            traits().setSelectionMarker(marker);
            const PendingLinetypePolyline::EngineScope drawing(m_pending); // its outlines aren't cut again
            if (drawWideDashes(polyline, segment, draw(), linetype, GsLinetypeNode::scaleInForce(view())))
                continue;
        }
        addWide(segment, marker);
    }
    thinDashes.flush();
    ZxGePoint3d start;
    if (isDot && polyline.getStartPoint(start) == Quor::ErrorStatus::eOk)
        thin.addDot(start);
    thin.flush();
    m_pending.tessellateWithLinetype();

    const CurvePieceKind kind = std::exchange(curvePieceKind, hasThickness ? kOrdinary : kBand);
    {
        const PendingLinetypePolyline::EngineScope drawing(m_pending); // the dashes are there already
        wide.drawWidePolyline(polyline, *this);
    }
    curvePieceKind = kind;
    if (hasShapes && !pattern.isEmpty())
        m_pending.drawShapes(std::move(middle).withDashes(pattern), linetype, normal);

    composite = wasComposite;
    if (changesThickness)
        traits().setThickness(thicknessBefore);
    polylineInProgress = wasInProgress;
    hasThickness = plinegen = false;
    linetypeDecision = kUndecided;
    return false;
}
