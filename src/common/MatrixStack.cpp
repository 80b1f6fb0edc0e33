/*
 * Combines transforms and intersects clip boxes during a walk, so that addTo() can bring a box
 * into the model and cut it by the last clip alone.
 */
#include "common/MatrixStack.h"

#include <algorithm>

namespace {
GsBounds common(GsBounds a, const GsBounds& b) {
    if (a.isEmpty() || b.isEmpty())
        return {};
    for (size_t axis = 0; axis < 3; ++axis) {
        a.min[axis] = std::max(a.min[axis], b.min[axis]);
        a.max[axis] = std::min(a.max[axis], b.max[axis]);
        // 0 to 2 and 3 to 5 give min 3 above max 2: nothing in common.
        if (a.min[axis] > a.max[axis])
            return {};
    }
    return a;
}
} // namespace

void MatrixStack::push(const KV_Matrix& matrix) {
    KV_Matrix product;
    matrix.multiply(top(), product);
    m_places.push_back({product, isOnScreen()});
}

void MatrixStack::pushClip(const GsBounds& box) {
    m_clips.push_back(m_clips.empty() ? box : common(box, m_clips.back()));
}

void MatrixStack::addTo(GsBounds& bounds, GsBounds box) const {
    if (isOnScreen())
        return;
    box.transformBy(&top());
    bounds.add(m_clips.empty() ? box : common(box, m_clips.back()));
}
