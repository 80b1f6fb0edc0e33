/*
 * Picks the edges that show at a crease angle by comparing the cosine of each with that of the
 * angle.
 */
#include "drawables/primitives/GsFacetEdgeFilter.h"

#include "drawables/primitives/KvPointSets.h"

#include <cmath>
#include <limits>

GsFacetEdgeFilter::GsFacetEdgeFilter(KV_Segment_Set edges, std::vector<float> cosines)
    : m_allEdges(std::move(edges)), m_cosines(std::move(cosines)), m_creaseAngle(std::numeric_limits<float>::max()) {}

void GsFacetEdgeFilter::setCreaseAngle(double degrees) {
    m_creaseAngle = degrees;
    constexpr double pi = 3.1415927410125732; // as a float has it
    // Cosines lie from -1 to 1, so -1.0001 shows no edge and 1.0001 every edge that has a cosine.
    // At 60 degrees the threshold is 0.5: 0.2 shows, 0.9 doesn't.
    const float threshold = degrees >= 180 ? -1.0001f : degrees <= 0 ? 1.0001f : float(std::cos(degrees * pi / 180));
    m_visibleEdges = m_allEdges;
    m_visibleCount = !m_allEdges ? 0 : filterSegments(m_visibleEdges, [&](int32_t, int32_t, int32_t edge) {
        return size_t(edge) < m_cosines.size() && threshold >= m_cosines[size_t(edge)];
    });
}
