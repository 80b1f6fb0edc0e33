#pragma once

#include "older/KV_Segment_Set.h"

#include <vector>

/// The edges between the faces of a shell, and which of them show at a crease angle: those whose faces meet at that
/// angle or a sharper one. Member of GsLinestripFacetEdges, main thread.
class GsFacetEdgeFilter {
public:
    /// One cosine of the angle between the faces' normals for each segment index of the edges.
    GsFacetEdgeFilter(KV_Segment_Set edges, std::vector<float> cosines);

    void setCreaseAngle(double degrees);
    /// In degrees; above all angles until the first one is set.
    double creaseAngle() const noexcept { return m_creaseAngle; }

    KV_Segment_Set& allEdges() noexcept { return m_allEdges; }
    /// Empty when none shows.
    const KV_Segment_Set& visibleEdges() const noexcept { return m_visibleEdges; }
    size_t visibleCount() const noexcept { return m_visibleCount; }

private:
    KV_Segment_Set m_allEdges;
    KV_Segment_Set m_visibleEdges;
    std::vector<float> m_cosines;
    double m_creaseAngle;
    size_t m_visibleCount = 0;
};
