/*
 * Turns one polyline into drawables. A walk along its vertices gathers points in a run, sampling
 * each flagged triple of vertices as an arc; a flush makes the run a piece and empties it. With
 * endToEnd the whole polyline stays one run, otherwise arcs and the straight stretches between
 * them become pieces of their own. Markers are kept in step with the segments of the run. A
 * polyline without arcs can skip the walk and become a single piece at once.
 */
#include "capture/geometry/GsPolylinePieces.h"

#include "capture/geometry/GsCurveSampler.h"
#include "host/ZxArray.h"
#include "host/ZxGeCircArc3d.h"

#include <algorithm>
#include <utility>

namespace {

/// The drawables of a polyline some of whose vertices lie on arcs.
class ArcPolylineBuilder {
public:
    ArcPolylineBuilder(const ZxGiCommonDraw& draw, const CapturedPolyline& polyline, uint32_t drawFlags,
                       std::vector<GsPtr<GsPolyline>>& pieces)
        : m_draw(draw), m_polyline(polyline), m_drawFlags(drawFlags), m_pieces(pieces),
          m_marked(polyline.markers || polyline.baseMarker >= 0) {}

    // Needs at least one point, since count - 1 is unsigned and the last point is read. With 5
    // points and a flag at 2, the walk takes segment 0-1, arc 1-2-3 and segment 3-4: three steps,
    // so the arc uses up one marker, not two.
    void build() {
        const uint32_t count = m_polyline.count;
        uint32_t step = 0;
        for (uint32_t start = 0; start + 1 < count; ++step) {
            const int64_t marker = markerOf(step);
            // A flag on the last vertex has no third point after it, so that step is taken as a
            // straight segment.
            if (m_polyline.arcFlags[start + 1] && start + 2 < count) {
                addArc(start, marker);
                start += 2;
            } else {
                appendCorner(m_polyline.points[start]);
                if (m_marked)
                    m_markers.push_back(marker);
                ++start;
            }
        }
        appendCorner(m_polyline.points[count - 1]);
        if (m_run.length() > 1)
            flushPointRun(m_polyline.endToEnd ? GsGeometry::kContinuousLinetype | GsGeometry::kEndToEnd : 0);
    }

private:
    // Counts steps, not vertices: base marker 10 gives 12 at step 2, even if step 1 was an arc.
    // Without markers the result means nothing, and m_marked keeps it from being stored.
    int64_t markerOf(uint32_t step) const {
        return m_polyline.markers ? m_polyline.markers[step] : m_polyline.baseMarker + step;
    }
    void appendPoint(const ZxGePoint3d& point) {
        if (m_run.isEmpty() || !m_run.last().isEqualTo(point))
            m_run.append(point);
    }
    /// The end of an arc is there already; any other repeated corner is a segment with a marker of its own.
    void appendCorner(const ZxGePoint3d& point) {
        // The exchange clears the flag on every call, so only the first corner after an arc is
        // compared. The flag also guards last(), as the run can't be empty while it is set.
        if (!std::exchange(m_endsWithArc, false) || !m_run.last().isEqualTo(point))
            m_run.append(point);
    }
    void addArc(uint32_t start, int64_t marker) {
        const ZxGePoint3d* corners = m_polyline.points + start;
        // Closes the straight stretch at the arc's start, so that the arc is sampled into an empty
        // run.
        if (!m_polyline.endToEnd && !m_run.isEmpty()) {
            appendCorner(corners[0]);
            flushPointRun(0);
        }
        const ZxGeCircArc3d arc(corners[0], corners[1], corners[2]);
        if (arc.radius() > 0) {
            // Two arcs in a row share this corner; the copy from the first one goes, as the second
            // brings its own.
            if (m_endsWithArc && m_run.last().isEqualTo(corners[0]))
                m_run.setLogicalLength(m_run.length() - 1);
            if (m_polyline.hasWalls)
                sampleLastingArc(m_draw, arc, m_run, ChordsFate::kFinal);
            else
                m_arcs.push_back(sampleArcOfChain(m_draw, arc, m_run));
        } else {
            for (int i = 0; i < 3; ++i)
                appendPoint(corners[i]);
        }
        // Segments new since the last step get the arc's marker: one straight segment and 8 chords
        // make 10 points, so the size goes from 1 to 9 and the first marker stays.
        if (m_marked) // a segment before an arc without size may have none, either
            m_markers.resize(size_t(m_run.length() - 1), marker);
        if (m_polyline.endToEnd)
            m_endsWithArc = true;
        else
            flushPointRun(GsGeometry::kContinuousLinetype);
    }
    void flushPointRun(uint32_t flags) {
        const uint32_t count = uint32_t(m_run.length());
        if (count > 1) {
            GsPtr<GsPolyline> piece;
            if (m_markers.empty() && m_arcs.empty()) {
                piece = acquirePolyline(m_drawFlags);
                piece->setPoints(count, m_run.data());
            } else {
                // A piece has count - 1 segments and needs a marker for each, so a missing one
                // repeats the last.
                if (!m_markers.empty())
                    m_markers.resize(count - 1, m_markers.back());
                piece = new GsPolylineWithMarkers(count, m_run.data(), m_markers.empty() ? nullptr : m_markers.data(),
                                                  m_drawFlags, std::move(m_arcs));
            }
            piece->primitiveFlags |= flags;
            m_pieces.push_back(piece);
        }
        m_run.clear();
        m_markers.clear();
        m_arcs.clear();
    }

    const ZxGiCommonDraw& m_draw;
    const CapturedPolyline& m_polyline;
    const uint32_t m_drawFlags;
    std::vector<GsPtr<GsPolyline>>& m_pieces;
    const bool m_marked;
    ZxArray<ZxGePoint3d> m_run;
    std::vector<int64_t> m_markers; // of the run's segments
    std::vector<GsArcChain::Arc> m_arcs;
    bool m_endsWithArc = false; // the run
};

} // namespace

std::vector<GsPtr<GsPolyline>> makeArcPieces(const ZxGiCommonDraw& draw, const CapturedPolyline& polyline,
                                             uint32_t drawFlags) {
    std::vector<GsPtr<GsPolyline>> pieces;
    ArcPolylineBuilder(draw, polyline, drawFlags, pieces).build();
    return pieces;
}

std::vector<ZxGePoint3d> pointsWithArcs(const ZxGiCommonDraw& draw, const CapturedPolyline& polyline) {
    if (!hasArcs(polyline))
        return {polyline.points, polyline.points + polyline.count};
    CapturedPolyline whole{polyline.count, polyline.points};
    whole.arcFlags = polyline.arcFlags;
    // This gives one run without arc records, so the corners between segments and arcs come once,
    // where separate pieces would repeat them.
    whole.endToEnd = whole.hasWalls = true;
    std::vector<ZxGePoint3d> points;
    for (const GsPtr<GsPolyline>& piece : makeArcPieces(draw, whole, 0))
        for (const KV_Point_D& point : piece->points()->double_points())
            points.emplace_back(point.x, point.y, point.z);
    return points;
}

StraightPiece::StraightPiece(const CapturedPolyline& polyline, std::optional<int64_t> overriddenMarker) {
    if (!polyline.markers) {
        // Without an override any negative marker ends as -1, for example -7. With one, the flag
        // below tells that the value is shared by the segments.
        baseMarker = overriddenMarker.value_or(std::max<int64_t>(polyline.baseMarker, -1));
        if (overriddenMarker)
            primitiveFlags |= GsGeometry::kSharedBaseMarker;
    }
    if (polyline.isLetter)
        primitiveFlags |= GsGeometry::kOutline;
    if (polyline.isCurve || polyline.endToEnd)
        primitiveFlags |= GsGeometry::kContinuousLinetype;
    if (polyline.endToEnd)
        primitiveFlags |= GsGeometry::kEndToEnd;
    if (polyline.isUndashed)
        primitiveFlags |= GsGeometry::kUndashed | GsGeometry::kNeverMerged;
}

GsPtr<GsPolyline> makeStraightPiece(const CapturedPolyline& polyline, uint32_t drawFlags,
                                    std::optional<int64_t> overriddenMarker) {
    GsPtr<GsPolyline> piece;
    if (polyline.markers) {
        piece = new GsPolylineWithMarkers(polyline.count, polyline.points, polyline.markers, drawFlags,
                                          polyline.arcs && !polyline.hasWalls ? *polyline.arcs
                                                                              : std::vector<GsArcChain::Arc>());
    } else {
        piece = acquirePolyline(drawFlags);
        piece->setPoints(polyline.count, polyline.points);
    }
    const StraightPiece look(polyline, overriddenMarker);
    piece->primitiveFlags |= look.primitiveFlags;
    piece->baseMarker = look.baseMarker;
    return piece;
}
