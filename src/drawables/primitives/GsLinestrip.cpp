/*
 * Holds runs of segments with their markers, and builds, merges and cuts out such strips.
 * mergeLinestripBatch groups strips by mergeKey, and combineLinestrips joins each group through
 * CombinedLinestrips, which puts points and markers behind each other in the same order. An empty
 * marker list means that selectionMarker holds for the whole strip; otherwise the list has to
 * follow the segments.
 */
#include "drawables/primitives/GsLinestrip.h"

#include "drawables/primitives/GsKvUtilities.h"
#include "drawables/primitives/KvPointSets.h"
#include "render/meshes/SimpleMesh.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsTraitsStack.h"

#include <algorithm>
#include <map>
#include <tuple>

GsLinestrip::GsLinestrip(KV_Segment_Set points, uint32_t drawFlags)
    : GsGeometry(drawFlags), m_points(std::move(points)) {}
GsLinestrip::~GsLinestrip() = default;

void GsLinestrip::draw(GsViewState& view) { drawLine(view); }

void GsLinestrip::accept(GsVisitor& visitor) { visitor.visitLinestrip(*this); }

int64_t GsLinestrip::gsMarker(int32_t index) const {
    // Without a list, or with an index outside it, the strip's common marker answers.
    return index >= 0 && size_t(index) < m_markers.size() ? m_markers[size_t(index)] : selectionMarker;
}

bool GsLinestrip::segmentsForMarkers(const GsMarkerList& markers, std::vector<int32_t>& indices) const {
    return segmentsForMarkerArray(m_markers.empty() ? nullptr : m_markers.data(), int32_t(m_markers.size()),
                                  selectionMarker, markers, indices);
}

GsPtr<GsDrawable> GsLinestrip::cloneForSubHighlight(const GsMarkerList& markers) {
    // The base answers first. With a single marker there are no parts to choose from, so its
    // answer is final even when it is null.
    if (GsPtr<GsDrawable> all = GsGeometry::cloneForSubHighlight(markers); all || hasSingleMarker())
        return all;
    std::vector<int32_t> segments;
    segmentsForMarkers(markers, segments);
    return segments.empty() ? nullptr : new GsLinestrip(subsetOfPointSet(m_points, 1, segments), drawFlags);
}

void GsLinestrip::computeBounds(GsBounds& bounds) const { bounds = boundsOfPointSet(m_points); }

void GsLinestrip::transformBy(const KV_Matrix& matrix) {
    // When the set reports no change, the cached render geometry and the instances still fit and
    // are kept.
    if (!transformPointSet(m_points, matrix))
        return;
    m_renderGeometry.releaseAll();
    resetInstances();
}

size_t GsLinestrip::segmentCount() const {
    size_t count = 0;
    forEachSegment(m_points->connectivity(), 1, [&](int32_t) { ++count; });
    return count;
}

int32_t GsLinestrip::maxSegmentIndex() const { return connectivityMaxSegmentIndex(m_points); }

namespace {

/// Linestrips that are alike in this may become one; those with an optional part come first.
auto mergeKey(const GsLinestrip& strip) {
    // The points must not be null. False sorts before true in the map, so sets that have a part
    // come before those that lack it. Vertex parameters are missing here because strips with them
    // never reach a group.
    const KV_Segment_Set_Data& set = *strip.points().get();
    return std::tuple(strip.primitiveFlags, set.float_points().empty(), set.segment_colors().empty(),
                      set.segment_normals().empty(), set.vertex_colors().empty(), set.vertex_normals().empty());
}

GsPtr<GsLinestrip> combineLinestrips(const std::vector<GsLinestrip*>& members) {
    CombinedLinestrips all(members);
    const GsPtr<GsLinestrip> combined(new GsLinestrip(std::move(all.points), members.front()->drawFlags));
    combined->setSegmentMarkers(std::move(all.markers));
    CombinedLinestrips::copyFlags(*combined, *members.front());
    return combined;
}

} // namespace

CombinedLinestrips::CombinedLinestrips(const std::vector<GsLinestrip*>& members) {
    std::vector<KV_Segment_Set> sets;
    for (const GsLinestrip* member : members) {
        sets.push_back(member->points());
        // A common marker is repeated for each segment, so that the joined list has no gaps: three
        // segments with 7 and then a strip with 8, 9 give 7, 7, 7, 8, 9.
        if (member->hasSingleMarker())
            markers.insert(markers.end(), member->segmentCount(), member->selectionMarker);
        else
            markers.insert(markers.end(), member->segmentMarkers().begin(), member->segmentMarkers().end());
    }
    points = concatenatePointSetsWithAttributes(sets, 1).set;
}

void CombinedLinestrips::copyFlags(GsLinestrip& combined, const GsLinestrip& first) {
    combined.primitiveFlags = first.primitiveFlags;
    combined.selectionFlags = first.selectionFlags;
    combined.selectionWordB = first.selectionWordB;
    combined.selectionWordC = first.selectionWordC;
}

void mergeLinestripBatch(const std::vector<GsPtr<GsLinestrip>>& linestrips, GsDrawableList& merged) {
    // The front is named only for its type and not evaluated, so an empty batch is fine.
    std::map<decltype(mergeKey(*linestrips.front())), std::vector<GsLinestrip*>> groups;
    for (const GsPtr<GsLinestrip>& strip : linestrips) {
        if ((strip->primitiveFlags & GsGeometry::kNeverMerged) || !strip->points()->vertex_parameters().empty())
            merged.push_back(strip);
        else
            groups[mergeKey(*strip)].push_back(strip.get());
    }
    // The groups hold plain pointers, which the batch keeps alive. A strip alone in its group is
    // passed on itself, without a copy.
    for (const auto& [key, members] : groups)
        merged.push_back(members.size() == 1 ? GsPtr<GsLinestrip>(members.front()) : combineLinestrips(members));
}

GsPtr<GsLinestrip> makeLineSegments(uint32_t count, const ZxGePoint3d* points, uint32_t drawFlags) {
    std::vector<int32_t> lines;
    lines.reserve(size_t(count / 2) * 3);
    // Four points give 0, ~1, 0, 2, ~3, 1, and the line below inverts the last entry to end the
    // list. That needs at least one pair; with an odd count the last point is stored, but no line
    // uses it.
    for (int32_t i = 0; i < int32_t(count / 2); ++i)
        lines.insert(lines.end(), {2 * i, ~(2 * i + 1), i});
    lines.back() = ~lines.back();
    KV_Segment_Set set{int(count)};
    std::transform(points, points + count, set.object()->double_points().begin(), [](const ZxGePoint3d& p) {
        return KV_Point_D{p.x, p.y, p.z};
    });
    set.object()->set_connectivity(int(lines.size()), lines.data());
    return GsPtr<GsLinestrip>(new GsLinestrip(set, drawFlags));
}
