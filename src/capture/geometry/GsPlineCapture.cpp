// Lightweight polylines of host entities: thin segments become polylines, wide ones filled bands, and where the host's
// linetype engine is in charge, it cuts both.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "capture/geometry/PlineSegment.h"
#include "capture/geometry/RunningDashes.h"
#include "capture/geometry/ThinSegments.h"
#include "capture/geometry/WidePolylineBuilder.h"
#include "common/GsHostQueries.h"
#include "common/Scoped.h"
#include "host/ZxDbDatabase.h"
#include "host/ZxDbPolyline.h"
#include "host/ZxGeCircArc3d.h"
#include "host/ZxGeContext.h"
#include "host/ZxGeLineSeg3d.h"
#include "scene/GsContainer.h"
#include "scene/GsLinetypeNode.h"
#include "scene/GsNode.h"
#include "scene/GsViewState.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

// Captures a lightweight polyline, or a range of its segments. The linetype decision is settled
// once for all of them, while PlineScope holds the traits. Without dashes to lay, thin segments go
// to ThinSegments and wide ones whole to WidePolylineBuilder. Otherwise BandDashes, which has to
// be measured first, cuts them: wide dashes go to the builder, thin ones and dots to ThinDashes.
// Thin lines are flushed before the bands are drawn, and the shapes of a pattern that runs across
// the whole polyline come last.
constexpr double kNoThickness = 1e-15;

// Looks at the segments from first up to, but not including, end. One width at either end is
// enough, so a taper from 0 to 2 counts. A segment whose widths can't be read counts as thin.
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
    // An id without a database gives null like the continuous linetype, so callers need to test
    // for null alone.
    return database && id != database->continuousLinetype() ? id : ZxDbObjectId();
}

} // namespace

/// Thin dashes and parts of them, which are drawn as they are. One that goes on beyond a vertex is one line.
class ThinDashes {
public:
    ThinDashes(GsGeometryCollector& collector, const ZxGeVector3d& normal) : m_collector(collector), m_normal(normal) {}

    // Adds a piece to the line being gathered if it begins where that one ends; otherwise what was
    // gathered is drawn first. The last line is drawn by a flush after the final piece.
    void add(const PlineSegment& piece, int64_t marker) {
        ZxArray<ZxGePoint3d> points;
        // An arc of length zero is a dot. It isn't sampled but gets its start and end point, two
        // points in one place, like a line of no length.
        if (piece.kind == PlineSegment::kArc && piece.length() > 0) {
            sampleLastingArc(m_collector.draw(), piece.arc, points);
        } else {
            const bool isLine = piece.kind == PlineSegment::kLine;
            points.append(isLine ? piece.line.startPoint() : piece.arc.startPoint());
            points.append(isLine ? piece.line.endPoint() : piece.arc.endPoint());
        }
        // A dot starts a line of its own, even where the dash before it ends, or it would vanish
        // in that dash.
        if (m_points.isEmpty() || piece.length() == 0 || !m_points.last().isEqualTo(points[0]))
            flush();
        // When a line goes on, the first new point is the last one already there, so it is left
        // out.
        for (int i = m_points.isEmpty() ? 0 : 1; i < points.length(); ++i)
            m_points.append(points[i]);
        // There is one marker for each segment, one fewer than points, and resize fills just the
        // new places. A line with marker 1 and then an arc of five points with marker 2 give six
        // points and the markers 1, 2, 2, 2, 2.
        m_markers.resize(size_t(m_points.length() - 1), marker);
    }
    /// A dot of a band: with the weight of the line it would be higher than the band.
    void addAcross(const PlineSegment& dot, int64_t marker) {
        // Lines are drawn when flushed, with the weight in force then. The first flush draws the
        // earlier dashes with their own weight; the second draws the dot before the weight is put
        // back.
        flush();
        const int32_t weight = m_collector.traits().lineWeight();
        m_collector.traits().setLineWeight(0);
        add(dot, marker);
        flush();
        m_collector.traits().setLineWeight(weight);
    }
    void flush() {
        if (m_points.isEmpty())
            return;
        m_collector.traits().setSelectionMarker(m_markers.front());
        // The polyline borrows the points, the markers and the normal by pointer, so the arrays
        // may be emptied only after drawPolyline has returned.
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
    // On a line, the direction across is the normal cross the line's direction; on an arc it is
    // the radius through the dot. For a line along x with normal z, a dot at (5,0) of width 2
    // becomes the line from (5,-1) to (5,1).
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
        // A later segment begins on the point where the one before ended, so that point is
        // skipped. (0,0), (3,0) and then (3,0), (3,4) give three points, two markers and the
        // lengths 3 and 4.
        for (int i = m_line.points.empty() ? 0 : 1; i < points.length(); ++i) {
            if (!m_line.points.empty()) {
                length += m_line.points.back().distanceTo(points[i]);
                m_line.markers.push_back(marker);
            }
            m_line.points.push_back(points[i]);
        }
        return length;
    }
    // Hands over the gathered line, so it can be called once. The dashes come as a copy: laying
    // them here doesn't move the caller's pattern on.
    PendingLinetypePolyline::DashedLine withDashes(RunningDashes dashes) && {
        std::vector<PendingLinetypePolyline::Dash>& found = m_line.dashes;
        for (size_t i = 1; i < m_line.points.size(); ++i) {
            const ZxGePoint3d start = m_line.points[i - 1];
            const double leg = start.distanceTo(m_line.points[i]);
            const ZxGeVector3d way = (m_line.points[i] - start) * (1 / leg);
            dashes.lay(leg, [&](double from, double to) {
                // A dash that reaches the end of a leg and goes on at the start of the next is
                // kept as one, with its end moved on. A dot on the corner has to = 0 and stays on
                // its own.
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

/// The pattern of a band, of one segment or running on across all of them. Its dashes are bands, so that their arcs
/// stay round from near.
class BandDashes {
public:
    BandDashes(GsGeometryCollector& collector, ZxDbObjectId linetype, const ZxGeVector3d& normal)
        : m_collector(collector), m_linetype(linetype), m_normal(normal), m_hasShapes(hasShapes(linetype)) {}

    void measure(const ZxDbPolyline& polyline, uint32_t first, uint32_t end) {
        for (uint32_t i = first; i < end; ++i) {
            const PlineSegment segment = PlineSegment::at(polyline, i);
            // Every segment gets an entry, also one without length, so that lay can find it by its
            // place in the range. With shapes in the linetype, the length is that of the chords,
            // since the shapes are placed along those.
            m_lengths.push_back(m_hasShapes ? m_middle.add(pointsOf(segment, m_collector.draw()), int64_t(i) + 1)
                                            : segment.length());
        }
        const double length = std::accumulate(m_lengths.begin(), m_lengths.end(), 0.0);
        // m_next moves on from segment to segment as dashes are laid. m_pattern stays at the
        // beginning, so that drawShapes can go through the same pattern again from the first
        // point.
        m_pattern = m_next = RunningDashes(m_linetype, GsLinetypeNode::scaleInForce(m_collector.view()), length);
    }
    bool isEmpty() const { return m_pattern.isEmpty(); }
    /// Calls with each dash on a segment, in their order; the index counts from the first one measured.
    template <typename Draw>
    void lay(const PlineSegment& segment, size_t index, Draw&& draw) {
        // Turns measured lengths into those of the segment itself. An arc of 3.1416 measured as
        // 3.1400 along its chords has a share of about 1.0005, so a dash up to 3.1400 ends exactly
        // where the arc does.
        const double share = segment.length() / m_lengths[index];
        m_next.lay(m_lengths[index], [&](double from, double to) {
            const PlineSegment dash = segment.part(from * share, to * share);
            draw(segment.isWide && from == to ? acrossBand(segment, dash, m_normal) : dash, from == to);
        });
    }
    /// What the linetype has beside its dashes.
    void drawShapes() && {
        // Uses up the middle line and thus comes after everything else. It does nothing if the
        // linetype has no shapes or measure found no dashes.
        if (m_hasShapes && !isEmpty())
            m_collector.pendingPolyline().drawShapes(std::move(m_middle).withDashes(m_pattern), m_linetype, m_normal);
    }

private:
    GsGeometryCollector& m_collector;
    const ZxDbObjectId m_linetype;
    const ZxGeVector3d m_normal;
    const bool m_hasShapes;
    BandMiddle m_middle;
    std::vector<double> m_lengths; ///< of the segments
    RunningDashes m_pattern, m_next;
};

/// What the collector and its traits hold for the whole of a polyline, until the scope ends.
class PlineScope {
public:
    PlineScope(GsGeometryCollector& collector, const ZxDbPolyline& polyline)
        : m_collector(collector), m_thickness(collector.traits().thickness()),
          m_marker(collector.traits().ownValues().selectionMarker), m_inProgress(collector.polylineInProgress, true),
          m_composite(collector.composite, true) {
        QorSubEntityTraitsBase& traits = collector.traits();
        const double thickness = polyline.thickness();
        // The thickness is written if the old or the new one isn't zero, so a flat polyline after
        // a flat entity leaves the traits untouched. The destructor goes by the same flag to put
        // the old one back.
        m_changesThickness = std::abs(m_thickness) > kNoThickness || std::abs(thickness) > kNoThickness;
        if (m_changesThickness)
            traits.setThickness(thickness);
        collector.hasThickness = std::abs(thickness) > ZxGeContext::gTol.equalPoint;
        collector.plinegen = polyline.hasPlinegen();
        if (traits.linetypeGeneration() != collector.plinegen)
            traits.setLinetypeGeneration(collector.plinegen);
        // The pattern closes on itself only if it runs on across the corners and the polyline is
        // closed. Without plinegen each segment has a pattern of its own.
        if (const bool isLoop = collector.plinegen && polyline.isClosed(); traits.closedLoop() != isLoop)
            traits.setClosedLoop(isLoop);
    }
    // Runs on every way out of pline once the scope stands. The decision goes back to kUndecided
    // here, since it was settled once for all segments and mustn't reach the next primitive.
    ~PlineScope() {
        if (m_changesThickness)
            m_collector.traits().setThickness(m_thickness);
        m_collector.traits().restoreSelectionMarker(m_marker); // its segments have their own
        m_collector.hasThickness = m_collector.plinegen = false;
        m_collector.linetypeDecision = GsGeometryCollector::kUndecided;
    }

private:
    GsGeometryCollector& m_collector;
    const double m_thickness; ///< from before
    const int64_t m_marker;   ///< the same
    bool m_changesThickness = false;
    const Scoped<bool> m_inProgress, m_composite;
};

bool GsGeometryCollector::pline(const ZxDbPolyline& polyline, uint32_t fromIndex, uint32_t segmentCount) {
    if (!beginPrimitive())
        return false;
    const uint32_t vertices = polyline.numVerts();
    if (segmentCount == 0 && vertices < 2)
        return true;
    // A count of 0 means all segments: four vertices have four if the polyline is closed, three if
    // it is open.
    const uint32_t wanted = segmentCount ? segmentCount : vertices - (polyline.isClosed() ? 0 : 1);
    // Cuts the range at the last vertex: from 2, with 5 wanted and 4 vertices, the end is 2 +
    // min(5, 2) = 4. A start beyond the vertices gives an empty range, and testing it first keeps
    // the unsigned difference from wrapping round.
    const uint32_t end = fromIndex < vertices ? fromIndex + std::min(wanted, vertices - fromIndex) : fromIndex;
    const ZxGeVector3d normal = polyline.normal().normal();
    const PlineScope scope(*this, polyline);

    const ZxDbObjectId linetype = dashedLinetype(view());
    const bool isWide = hasWidths(polyline, fromIndex, end);
    const bool engine = settleLinetypeDecision(normal, LinetypeSwitches::hybrid && !linetype.isNull() && isWide);
    // What the engine cuts, or might cut in another insert, holds for this place and linetype only.
    if (isWide && target() && (engine || takesLinetypeOfInsert()))
        target()->markDirty();

    // An open polyline asked for with a count of 0 ends at vertices - 1, so it doesn't count as
    // whole here.
    const bool isWhole = fromIndex == 0 && end == vertices;
    WidePolylineBuilder wide(draw(), polyline, normal, isWhole);
    ThinSegments thin(*this, normal, !linetype.isNull());
    ThinDashes thinDashes(*this, normal);
    BandDashes dashes(*this, linetype, normal);
    // With plinegen one pattern runs across all segments, thin ones included, so their lengths are
    // needed before the first dash is laid. In other cases dashes stays empty, and each wide
    // segment measures its own below.
    if (engine && plinegen && isWide && !linetype.isNull())
        dashes.measure(polyline, fromIndex, end);
    bool isDot = true;
    for (uint32_t i = fromIndex; i < end; ++i) {
        const PlineSegment segment = PlineSegment::at(polyline, i);
        const int64_t marker = int64_t(i) + 1;
        if (segment.kind == PlineSegment::kNone)
            continue;
        isDot = false;
        if (segment.kind == PlineSegment::kArc && engine && target())
            target()->markDirty(); // cut as finely as the view wants it
        const auto lay = [&](BandDashes& on, size_t index) {
            on.lay(segment, index, [&](const PlineSegment& dash, bool isPoint) {
                if (!segment.isWide)
                    thinDashes.add(dash, marker);
                else if (isPoint)
                    thinDashes.addAcross(dash, marker);
                else
                    wide.add(dash, marker);
            });
        };
        if (!dashes.isEmpty()) {
            lay(dashes, i - fromIndex);
        } else if (!segment.isWide) {
            thin.add(segment, marker);
        } else {
            // A wide segment interrupts the thin line, so what was gathered is finished before the
            // band.
            thin.flush();
            BandDashes own(*this, linetype, normal);
            if (engine && !linetype.isNull())
                own.measure(polyline, i, i + 1);
            // Nothing was measured, or the pattern has no dashes at this scale and length: the
            // band is then drawn whole.
            if (own.isEmpty()) {
                wide.add(segment, marker);
            } else {
                // Just this one segment was measured, so its index is 0 and not its place in the
                // polyline.
                lay(own, 0);
                std::move(own).drawShapes();
            }
        }
    }
    thinDashes.flush();
    ZxGePoint3d start;
    // No segment in the range had anything to draw, as when all vertices coincide, so a dot at the
    // start of the polyline stands for it.
    if (isDot && polyline.getStartPoint(start) == Quor::ErrorStatus::eOk)
        thin.addDot(start, int64_t(fromIndex) + 1);
    thin.flush();
    // Thin lines still pending must be finished before the kind below turns to kBand, or they
    // would be taken for parts of the bands.
    m_pending.tessellateWithLinetype();
    {
        // The builder has gathered the bands of all segments and draws them here together. With
        // thickness they count as ordinary pieces.
        const Scoped kind(curvePieceKind, hasThickness ? kOrdinary : kBand);
        const PendingLinetypePolyline::EngineScope drawing(m_pending); // the dashes are there already
        wide.drawWidePolyline(*this);
    }
    std::move(dashes).drawShapes();
    return false;
}
