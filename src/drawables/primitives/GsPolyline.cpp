/*
 * Keeps a chain of points and tells which marker belongs to which segment, for selection and
 * sub-highlighting. Plain polylines come from acquirePolyline and go back to the pool when the
 * last reference is dropped on the main thread; those with markers or arcs are deleted. Without a
 * base marker the selection marker stands for the whole chain, with one the segments are numbered
 * from it or share it, and GsPolylineWithMarkers looks into its runs first. Render geometry and
 * the arc curve come from the points, so a transform has to drop or rebuild them.
 */
#include "drawables/primitives/GsPolyline.h"

#include "common/GsGlobals.h"
#include "common/GsPool.h"
#include "drawables/attributes/renderModels.h"
#include "drawables/primitives/GsCircle.h"
#include "drawables/primitives/GsLinestrip.h"
#include "drawables/primitives/GsMergedShapes.h"
#include "render/meshes/SimpleMesh.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>

namespace {

/// Hosts draw small polylines in great numbers, and most of them are merged at once.
GsPool<GsPolyline, 32> thePool;

} // namespace

// A polyline from the pool was reset on its way in, so just the draw flags are set here.
GsPtr<GsPolyline> acquirePolyline(uint32_t drawFlags) {
    if (GsPolyline* polyline = thePool.take()) {
        polyline->drawFlags = drawFlags;
        return GsPtr<GsPolyline>::first(polyline);
    }
    return GsPtr<GsPolyline>::first(new GsPolyline(drawFlags));
}

GsPolyline::GsPolyline(uint32_t drawFlags) : GsGeometry(drawFlags) {}
GsPolyline::GsPolyline(uint32_t count, const ZxGePoint3d* points, uint32_t drawFlags) : GsGeometry(drawFlags) {
    setPoints(count, points);
}
GsPolyline::~GsPolyline() = default;

void GsPolyline::release() noexcept {
    if (!dropReference())
        return;
    // A GsPolylineWithMarkers inherits this method, but the pool hands out plain polylines, and
    // reset() would leave its runs and arcs in place. If put() returns false, the object is
    // deleted like those released on other threads.
    if (drawableType() == GsDrawableType::Polyline && GsGlobals::get().onMainThread()) {
        reset();
        if (thePool.put(this))
            return;
    }
    delete this;
}

void GsPolyline::draw(GsViewState& view) { drawLine(view); }

void GsPolylineWithMarkers::draw(GsViewState& view) {
    // drawOnceMore is reached just for a line flagged undashed while the current traits have
    // dashes; if it returns false, the line is drawn the plain way.
    if (!(primitiveFlags & kUndashed) || !hasDashes(view.traits().top()) || !drawOnceMore(view, false))
        drawLine(view);
}

// Cuts the line at the ends of its arcs, and neighbours share the point between them. With 10
// points and an arc from 3 to 6, the pieces cover points 0 to 3, 3 to 6 and 6 to 9. The arcs must
// be in order and must not overlap.
std::vector<GsPtr<GsPolyline>> GsPolylineWithMarkers::dashedPieces() const {
    std::vector<ZxGePoint3d> points;
    std::vector<int64_t> markers;
    for (const KV_Point_D& point : this->points()->double_points()) {
        points.emplace_back(point.x, point.y, point.z);
        markers.push_back(gsMarker(int32_t(markers.size())));
    }
    std::vector<GsPtr<GsPolyline>> pieces;
    const auto add = [&](size_t first, size_t end, std::vector<GsArcChain::Arc> arcs) {
        if (first == end)
            return;
        const GsPtr<GsPolylineWithMarkers> piece(new GsPolylineWithMarkers(
            uint32_t(end - first + 1), &points[first], &markers[first], drawFlags, std::move(arcs)));
        // Without kUndashed a piece goes straight to drawLine and isn't cut again. The continuous
        // linetype is given back to pieces that are arcs.
        piece->primitiveFlags = primitiveFlags & ~uint32_t(kUndashed | kNeverMerged | kEndToEnd | kContinuousLinetype);
        if (piece->curve())
            piece->primitiveFlags |= kContinuousLinetype;
        piece->selectionMarker = selectionMarker;
        piece->selectionFlags = selectionFlags;
        piece->selectionWordB = selectionWordB;
        piece->selectionWordC = selectionWordC;
        pieces.emplace_back(piece.get());
    };
    size_t done = 0;
    for (const GsArcChain::Arc& arc : m_arcs) {
        add(done, arc.first, {});
        // The arc counts from the piece's own first point, so 3 to 6 becomes 0 to 3.
        add(arc.first, arc.end, {{0, arc.end - arc.first}});
        done = arc.end;
    }
    add(done, points.size() - 1, {});
    return pieces;
}

void GsPolyline::accept(GsVisitor& visitor) { visitor.visitPolyline(*this); }

void GsPolyline::reset() {
    GsGeometry::reset();
    m_renderGeometry.releaseAll();
    m_points = {};
    baseMarker = -1;
}

bool GsPolyline::isClosed() const {
    if (pointCount() < 2 || m_points->double_points().empty())
        return false;
    const KV_Point_D& a = m_points->double_points().front();
    const KV_Point_D& b = m_points->double_points().back();
    return ZxGePoint3d(a.x, a.y, a.z).isEqualTo({b.x, b.y, b.z});
}

// With base marker 100 and 4 points, segments 0 to 2 have 100 to 102. Index 3 gives 103 if the
// line is closed, otherwise 0.
int64_t GsPolyline::gsMarker(int32_t index) const {
    if (baseMarker == -1)
        return selectionMarker;
    if (primitiveFlags & kSharedBaseMarker)
        return baseMarker;
    const int32_t segments = pointCount() - 1;
    return index < segments || (index == segments && isClosed()) ? baseMarker + index : 0;
}

bool GsPolyline::segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const {
    if (baseMarker == -1)
        return segmentsForMarkerArray(nullptr, 0, selectionMarker, markers, indices);
    const int64_t segments = pointCount() - 1;
    for (const int64_t marker : markers) {
        if (primitiveFlags & kSharedBaseMarker) {
            for (int32_t i = 0; marker == baseMarker && i < segments; ++i)
                indices.push_back(i);
        } else if (marker >= baseMarker && marker - baseMarker < segments) {
            indices.push_back(int32_t(marker - baseMarker));
        }
    }
    return true;
}

GsPtr<GsDrawable> GsPolyline::cloneForSubHighlight(const GsMarkerList& markers) {
    if (baseMarker == -1)
        return GsGeometry::cloneForSubHighlight(markers);
    std::vector<int32_t> segments;
    segmentsForMarkers(markers, segments);
    // A marker named twice gives its segments twice; with such repeats the count below could not
    // tell the whole line from a part.
    std::ranges::sort(segments);
    segments.erase(std::unique(segments.begin(), segments.end()), segments.end());
    if (segments.empty())
        return nullptr;
    if (int32_t(segments.size()) == pointCount() - 1)
        return this;
    KV_Segment_Set chosen = subsetOfPointSet(m_points, 1, segments);
    GsPtr<GsGeometry> part;
    if (segments.size() == 1) {
        const GsPtr<GsPolyline> polyline = acquirePolyline(drawFlags);
        polyline->setPointSet(std::move(chosen));
        part = polyline.get();
    } else {
        part = new GsLinestrip(std::move(chosen), drawFlags);
    }
    part->primitiveFlags = primitiveFlags;
    return part.get();
}

void GsPolyline::computeBounds(GsBounds& bounds) const { bounds = boundsOfPointSet(m_points); }

void GsPolyline::transformBy(const KV_Matrix& matrix) {
    if (!transformPointSet(m_points, matrix))
        return;
    m_renderGeometry.releaseAll();
    resetInstances();
}

GsPolylineWithMarkers::GsPolylineWithMarkers(uint32_t count, const ZxGePoint3d* points, const int64_t* markers,
                                             uint32_t drawFlags, std::vector<GsArcChain::Arc> arcs)
    : GsPolyline(count, points, drawFlags), m_arcs(std::move(arcs)) {
    findCurve();
    // Markers 7, 7, 9 of a line with 4 points become the runs {1, 7} and {2, 9}. Equal markers
    // that don't follow each other get a run each.
    for (int64_t i = 0; markers && i + 1 < int64_t(count); ++i) {
        if (m_runs.empty() || m_runs.back().marker != markers[i])
            m_runs.push_back({i, markers[i]});
        m_runs.back().last = i;
    }
}

void GsPolylineWithMarkers::findCurve() {
    if (!m_arcs.empty())
        m_curve = new GsArcChain(points(), m_arcs);
}

bool GsPolylineWithMarkers::canTransformBy(const KV_Matrix& matrix) const {
    return !m_curve || keepsCirclesRound(matrix);
}

void GsPolylineWithMarkers::computeBounds(GsBounds& bounds) const {
    if (m_curve)
        bounds = toBounds(m_curve->ModelBox());
    else
        GsPolyline::computeBounds(bounds);
}

void GsPolylineWithMarkers::transformBy(const KV_Matrix& matrix) {
    GsPolyline::transformBy(matrix);
    // The curve is made from the points, so it is built again after they have moved; the arcs are
    // indices and stay as they are.
    findCurve();
}

int64_t GsPolylineWithMarkers::gsMarker(int32_t index) const {
    if (m_runs.empty())
        return GsPolyline::gsMarker(index);
    // Runs are sorted by their last segment, so the first one that doesn't end before the index
    // holds it: with {1, 7} and {2, 9}, index 2 finds 9 and index 3 nothing.
    const auto run = std::ranges::lower_bound(m_runs, int64_t(index), {}, &Run::last);
    return run == m_runs.end() ? -1 : run->marker;
}

GsPtr<GsDrawable> GsPolylineWithMarkers::cloneForSubHighlight(const GsMarkerList& markers) {
    return m_runs.empty() ? GsPolyline::cloneForSubHighlight(markers) : nullptr;
}

bool GsPolylineWithMarkers::segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const {
    if (m_runs.empty())
        return GsPolyline::segmentsForMarkers(markers, indices);
    int64_t first = 0;
    for (const Run& run : m_runs) {
        if (std::ranges::find(markers, run.marker) != markers.end())
            for (int64_t i = first; i <= run.last; ++i)
                indices.push_back(int32_t(i));
        // A run stores no start: it begins after the end of the one before.
        first = run.last + 1;
    }
    return true;
}
