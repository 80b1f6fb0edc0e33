/*
 * Draws a shell's edges either all, as a plain linestrip, or only those that show at the crease
 * angle of the visual style. chooseEdges decides which and keeps the filtered strip in m_edges
 * until the angle changes or the edges move. While m_drawn is set, marker questions go to that
 * strip.
 */
#include "drawables/primitives/GsLinestripFacetEdges.h"

#include "common/GsMatrixHelpers.h"
#include "drawables/primitives/KvPointSets.h"
#include "render/meshes/SimpleMesh.h"
#include "scene/GsInstance.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsColorResolution.h"
#include "scene/state/GsTraitsStack.h"

// The points are copied for the base and not moved, because the filter needs the same set.
GsLinestripFacetEdges::GsLinestripFacetEdges(KV_Segment_Set points, std::vector<float> cosines, uint32_t drawFlags)
    : GsLinestrip(points, drawFlags), m_filter(points, std::move(cosines)) {}

void GsLinestripFacetEdges::draw(GsViewState& view) {
    view.walk().mode |= GsViewWalk::kGeometry;
    GsGeometry::draw(view);
    view.walk().mode &= ~uint32_t(GsViewWalk::kGeometry);
}

void GsLinestripFacetEdges::accept(GsVisitor& visitor) { visitor.visitLinestripFacetEdges(*this); }

GsPtr<GsLinestrip> GsLinestripFacetEdges::derive(KV_Segment_Set edges) {
    const GsPtr<GsLinestrip> derived(new GsLinestrip(std::move(edges), drawFlags));
    if (hasSingleMarker())
        return derived;
    std::vector<int64_t> markers;
    forEachSegment(derived->points()->connectivity(), 1,
                   [&](int32_t segment) { markers.push_back(GsLinestrip::gsMarker(segment)); });
    derived->setSegmentMarkers(std::move(markers));
    return derived;
}

GsLinestrip* GsLinestripFacetEdges::chooseEdges(GsViewState& view) {
    const GsAttributeBundle::UncommonAttributes& attributes = view.traits().bundle().uncommon();
    const GsVisualStyleProps::MiscData& style = attributes.style().value.misc();
    if (drawsOwnEdges && (style.flags & GsVisualStyleProps::kIsolines))
        return this;
    if (derivedEdgesOff || !(style.flags & GsVisualStyleProps::kFacetEdges))
        return nullptr;
    const double creaseAngle = attributes.attributeStyle.value.misc().prop13Angle;
    // Filtering and deriving are repeated only for a new angle. Dropping m_edges makes the code
    // below build the strip again from the new visible edges.
    if (creaseAngle != m_filter.creaseAngle()) {
        m_filter.setCreaseAngle(creaseAngle);
        m_edges = nullptr;
    }
    if (m_filter.visibleCount() == 0)
        return nullptr;
    if (!m_edges)
        m_edges = derive(m_filter.visibleEdges());
    return m_edges.get();
}

int64_t GsLinestripFacetEdges::gsMarker(int32_t index) const {
    return m_drawn && !hasSingleMarker() ? m_drawn->gsMarker(index) : GsLinestrip::gsMarker(index);
}

bool GsLinestripFacetEdges::canTransformBy(const KV_Matrix& matrix) const {
    // Turning, moving and scaling evenly keep the angles between faces, so the stored cosines stay
    // true.
    return copyKvMatrixToGeMatrix(matrix).isUniScaledOrtho();
}

void GsLinestripFacetEdges::transformBy(const KV_Matrix& matrix) {
    transformPointSet(m_filter.allEdges(), matrix);
    // The same angle is set again to take the visible edges anew from the moved ones. Both strips
    // are dropped because they were made from the old points.
    m_filter.setCreaseAngle(m_filter.creaseAngle());
    m_edges = nullptr;
    m_drawn = nullptr;
    GsLinestrip::transformBy(matrix);
}
