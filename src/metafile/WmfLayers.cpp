/*
 * Tells how high places of the page lie along the normal of the planes, and paints kept calls in
 * the order of such heights. The constructor carries the normal back to the page as two vectors,
 * so that a height is a quotient of two dot products. WmfLayers paints from its destructor: the
 * paper and the heights that it refers to have to live until then.
 */
#include "metafile/WmfLayers.h"

#include <algorithm>
#include <numeric>
#include <utility>

using VYR::Objects::double3;
using VYR::Objects::double4;

WmfHeights::WmfHeights(const double3& normal, const VYR::Objects::Matrix4<double>& worldToPage) {
    const VYR::Objects::Matrix4<double> back = worldToPage.Inverse();
    for (int row = 0; row < 4; ++row) {
        m_above[row] = back.m[row][0] * normal.x + back.m[row][1] * normal.y + back.m[row][2] * normal.z;
        m_weight[row] = back.m[row][3];
    }
    m_isPerspective = std::abs(m_weight.z) > 1e-12 * std::abs(m_weight.w);
    // Far along the depth the quotient tends to the height of the eye. In a parallel view the sign
    // is turned where heights grow with depth, so that nearer is higher.
    if (m_isPerspective)
        m_eye = m_above.z / m_weight.z;
    else if (m_above.z * m_weight.w > 0)
        m_above = m_above * -1.0;
    if (!m_isPerspective)
        m_same *= std::abs(m_above.z / m_weight.w);
}

double WmfHeights::operator()(const double3& place) const {
    const double4 p(place, 1);
    const double height = Dot(m_above, p) / Dot(m_weight, p);
    return m_isPerspective ? -std::abs(height - m_eye) : height;
}

bool WmfHeights::areDepths() const {
    constexpr double kPage = 1e5; // pixels
    return !m_isPerspective && (std::abs(m_above.x) + std::abs(m_above.y)) * kPage < m_same * std::abs(m_weight.w);
}

double3 WmfHeights::levelWith(const double3& other, double x, double y) const {
    const double4 p(other, 1);
    // The plane of all places that are as high as the other one, solved for the depth below.
    const double4 plane = m_above - m_weight * (Dot(m_above, p) / Dot(m_weight, p));
    return {x, y, plane.z == 0 ? other.z : -(plane.x * x + plane.y * y + plane.w) / plane.z};
}

void WmfLayers::paint() {
    std::vector<uint32_t> order(m_calls.size());
    std::iota(order.begin(), order.end(), 0);
    const auto heightOf = [&](uint32_t call) { return m_heightsOfCalls[call]; };
    if (!std::ranges::is_sorted(order, {}, heightOf)) {
        std::ranges::stable_sort(order, {}, heightOf);
        for (auto first = order.begin(); first != order.end();) {
            // Compared with the first of the group, not with the neighbour: at a tolerance of
            // 1e-7, heights of 0, 0.6e-7 and 1.2e-7 make two groups. Infinite heights are matched
            // by the plain comparison, as isSame() refuses them.
            const auto end = std::find_if(first, order.end(), [&](uint32_t call) {
                return heightOf(call) != heightOf(*first) && !m_heights.isSame(heightOf(*first), heightOf(call));
            });
            std::sort(first, end);
            first = end;
        }
    }
    const windows::SavedState saved(m_paper);
    for (const uint32_t call : order)
        Call(std::move(m_calls[call])).draw(m_paper); // the paper may keep it, too
}
