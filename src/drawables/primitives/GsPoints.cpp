/*
 * Implements single points and arrays of points, and the step from one to the other:
 * mergePointBatch turns a batch of single points into one array with a marker for each. Positions
 * live in model objects, from which bounds are taken and which transforms change in place. An
 * array also offers its points as a segment set, built on first request and dropped when the
 * points move.
 */
#include "drawables/primitives/GsPoint.h"
#include "drawables/primitives/GsPolypoint.h"

#include "common/GsRenderMatrices.h"
#include "drawables/attributes/renderModels.h"
#include "scene/GsInstance.h"
#include "scene/GsVisitor.h"

#include <algorithm>

using VYR::Objects::double3;

GsPoint::GsPoint(const ZxGePoint3d& point, uint32_t drawFlags)
    : GsGeometry(drawFlags), m_point(new VYR::Objects::Point<double>(double3(point.x, point.y, point.z))) {}

void GsPoint::accept(GsVisitor& visitor) { visitor.visitPoint(*this); }
void GsPoint::computeBounds(GsBounds& bounds) const { bounds = toBounds(m_point->ModelBox()); }

void GsPoint::transformBy(const KV_Matrix& matrix) {
    if (changesNothing(matrix))
        return;
    m_point->Position(transformPointByDevMatrix(*makeSharedMatrix(matrix), m_point->Position()));
    // Comes after the move, so that instances don't go on showing the old position; a matrix that
    // changes nothing returns earlier and spares them the reset.
    resetInstances();
}

GsPolypoint::GsPolypoint(uint32_t count, const ZxGePoint3d* points, const int64_t* markers, uint32_t drawFlags)
    : GsGeometry(drawFlags), m_points(new VYR::Objects::PointArray<double>) {
    for (uint32_t i = 0; i < count; ++i)
        m_points->AddPoint(points[i].x, points[i].y, points[i].z);
    // Without markers the list stays empty, and gsMarker answers with selectionMarker for any
    // index.
    if (markers)
        m_markers.assign(markers, markers + count);
}

void GsPolypoint::accept(GsVisitor& visitor) { visitor.visitPolypoint(*this); }
void GsPolypoint::computeBounds(GsBounds& bounds) const { bounds = toBounds(m_points->ModelBox()); }

const KV_Segment_Set& GsPolypoint::pointSet() const {
    // Copies the positions once and keeps them for later calls; transformBy has to clear the copy.
    if (!m_pointSet) {
        m_pointSet = KV_Segment_Set(m_points->Count());
        for (int i = 0; i < m_points->Count(); ++i) {
            const double3& p = (*m_points)[i];
            m_pointSet.object()->double_points()[size_t(i)] = {p.x, p.y, p.z};
        }
    }
    return m_pointSet;
}

int64_t GsPolypoint::gsMarker(int32_t index) const {
    return index >= 0 && size_t(index) < m_markers.size() ? m_markers[size_t(index)] : selectionMarker;
}

bool GsPolypoint::segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const {
    return segmentsForMarkerArray(m_markers.empty() ? nullptr : m_markers.data(), int32_t(m_markers.size()),
                                  selectionMarker, markers, indices);
}

GsPtr<GsDrawable> GsPolypoint::cloneForSubHighlight(const GsMarkerList& markers) {
    // With a single marker there is nothing to pick out by point, so the base class handles it.
    if (hasSingleMarker())
        return GsGeometry::cloneForSubHighlight(markers);
    std::vector<ZxGePoint3d> positions;
    std::vector<int64_t> chosen;
    for (const int64_t marker : markers) {
        const auto found = std::ranges::find(m_markers, marker);
        if (found == m_markers.end())
            continue;
        const double3& p = (*m_points)[int(found - m_markers.begin())];
        positions.emplace_back(p.x, p.y, p.z);
        chosen.push_back(marker);
    }
    // None of the markers belongs to a point here, so there is no part to highlight.
    if (chosen.empty())
        return nullptr;
    const GsPtr<GsPolypoint> part(new GsPolypoint(uint32_t(chosen.size()), positions.data(), chosen.data(), drawFlags));
    // The constructor doesn't take this word, so the part would otherwise lose it.
    part->pointWord = pointWord;
    return part.get();
}

void GsPolypoint::transformBy(const KV_Matrix& matrix) {
    if (changesNothing(matrix))
        return;
    transformPolypointByMatrix(*m_points, matrix);
    // The segment set still holds the old positions; the next call of pointSet builds it anew.
    m_pointSet = {};
    resetInstances();
}

void mergePointBatch(const std::vector<GsPtr<GsPoint>>& points, GsDrawableList& merged) {
    std::vector<ZxGePoint3d> positions;
    std::vector<int64_t> markers;
    for (const GsPtr<GsPoint>& point : points) {
        const double3& p = point->point().Position();
        positions.emplace_back(p.x, p.y, p.z);
        markers.push_back(point->selectionMarker);
    }
    // The batch agrees on everything but the markers.
    const GsGeometry& first = *points.front();
    // One positive marker is enough to keep the whole list, as markers go by index: 0, 0, 7 are
    // all stored, 0, 0, 0 are not.
    const bool isMarked = std::ranges::any_of(markers, [](int64_t marker) { return marker > 0; });
    const GsPtr<GsPolypoint> all(new GsPolypoint(uint32_t(positions.size()), positions.data(),
                                                 isMarked ? markers.data() : nullptr, first.drawFlags));
    all->primitiveFlags = first.primitiveFlags;
    all->selectionFlags = first.selectionFlags;
    all->selectionWordB = first.selectionWordB;
    all->selectionWordC = first.selectionWordC;
    merged.push_back(all);
}
