#include "drawables/primitives/GsLinestripFacetEdges.h"

#include "common/GsMatrixHelpers.h"
#include "drawables/primitives/KvPointSets.h"
#include "render/meshes/SimpleMesh.h"
#include "scene/GsInstance.h"
#include "scene/GsViewState.h"
#include "scene/GsVisitor.h"
#include "scene/state/GsColorResolution.h"
#include "scene/state/GsTraitsStack.h"

#include <tuple>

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
    if (creaseAngle != m_filter.creaseAngle()) {
        m_filter.setCreaseAngle(creaseAngle);
        m_edges = m_singleEdges = nullptr;
    }
    if (m_filter.visibleCount() == 0)
        return nullptr;
    if (!m_edges)
        m_edges = derive(m_filter.visibleEdges());
    // Lines that are drawn with a hand's irregularities would show each edge twice.
    constexpr uint32_t irregular =
        GsVisualStyleProps::kJitter | GsVisualStyleProps::kWiggle | GsVisualStyleProps::kEdgeBit8;
    if (!combined || !(style.facetEdgeStyle & irregular))
        return m_edges.get();
    if (!m_singleEdges) {
        KV_Segment_Set single = m_edges->points();
        removeDuplicateSegments(single);
        m_singleEdges = derive(std::move(single));
    }
    return m_singleEdges.get();
}

int64_t GsLinestripFacetEdges::gsMarker(int32_t index) const {
    return m_drawn && !hasSingleMarker() ? m_drawn->gsMarker(index) : GsLinestrip::gsMarker(index);
}

bool GsLinestripFacetEdges::canTransformBy(const KV_Matrix& matrix) const {
    return copyKvMatrixToGeMatrix(matrix).isUniScaledOrtho();
}

void GsLinestripFacetEdges::transformBy(const KV_Matrix& matrix) {
    transformPointSet(m_filter.allEdges(), matrix);
    m_filter.setCreaseAngle(m_filter.creaseAngle());
    m_edges = m_singleEdges = nullptr;
    m_drawn = nullptr;
    GsLinestrip::transformBy(matrix);
}

bool compareFacetEdges(const GsLinestripFacetEdges* a, const GsLinestripFacetEdges* b) {
    const auto key = [](const GsLinestripFacetEdges& edges) {
        const KV_Segment_Set_Data& set = *edges.points().get();
        return std::tuple(edges.primitiveFlags, edges.drawsOwnEdges, edges.derivedEdgesOff, set.float_points().empty(),
                          set.segment_colors().empty(), set.segment_normals().empty(), set.vertex_colors().empty(),
                          set.vertex_normals().empty());
    };
    return key(*a) < key(*b);
}

GsPtr<GsLinestripFacetEdges> combineFacetEdges(const std::vector<GsPtr<GsLinestripFacetEdges>>& members) {
    std::vector<GsLinestrip*> linestrips;
    for (const GsPtr<GsLinestripFacetEdges>& member : members)
        linestrips.push_back(member.get());
    CombinedLinestrips all(linestrips);
    std::vector<float> cosines;
    for (size_t i = 0; i < members.size(); ++i) {
        const std::vector<float>& own = members[i]->m_filter.cosines();
        cosines.insert(cosines.end(), own.begin(), own.end());
        cosines.resize(cosines.size() - own.size() + size_t(all.largestSegments[i] + 1));
    }
    const GsLinestripFacetEdges& first = *members.front();
    const GsPtr<GsLinestripFacetEdges> combined(
        new GsLinestripFacetEdges(std::move(all.points), std::move(cosines), first.drawFlags));
    combined->setSegmentMarkers(std::move(all.markers));
    CombinedLinestrips::copyFlags(*combined, first);
    combined->drawsOwnEdges = first.drawsOwnEdges;
    combined->derivedEdgesOff = first.derivedEdgesOff;
    combined->combined = members.size() > 1;
    return combined;
}
