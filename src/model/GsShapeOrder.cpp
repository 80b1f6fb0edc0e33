/*
 * Remembers, kind by kind, the boxes of shapes gathered so far and the running number at which
 * each kind began. canJoin is asked with the next box before add stores it: a shape that joins a
 * kind is drawn earlier than it came, so no kind that began later may touch it. clear starts the
 * next round.
 */
#include "model/GsShapeOrder.h"

#include <algorithm>

static bool doMeet(const GsBounds& a, const GsBounds& b) {
    for (size_t axis = 0; axis < 3; ++axis)
        if (a.min[axis] > b.max[axis] || a.max[axis] < b.min[axis])
            return false;
    return true;
}

bool GsShapeOrder::canJoin(GsShapeKind kind, const GsBounds& box) const {
    const Kind& own = m_kinds[size_t(kind)];
    // A kind that is still empty would begin behind all the others, so there is nothing it could
    // slip under.
    if (own.boxes.empty())
        return true;
    for (size_t other = 0; other < kShapeKinds; ++other)
        if (m_kinds[other].begin > own.begin && doesMeet(GsShapeKind(other), box))
            return false;
    return true;
}

bool GsShapeOrder::doesMeet(GsShapeKind kind, const GsBounds& box) const {
    const Kind& others = m_kinds[size_t(kind)];
    // The common box is tried first, which spares the search when it is missed.
    return !others.boxes.empty() && doMeet(others.all, box) &&
           std::ranges::any_of(others.boxes, [&](const GsBounds& other) { return doMeet(other, box); });
}

void GsShapeOrder::add(GsShapeKind kind, const GsBounds& box) {
    constexpr double kRounded = 1e-6;
    Kind& own = m_kinds[size_t(kind)];
    if (own.boxes.empty())
        own.begin = m_count;
    ++m_count;
    GsBounds& added = own.boxes.emplace_back(box);
    for (size_t axis = 0; axis < 3; ++axis) {
        // A box 1000 wide grows by 0.001 on both sides; an axis without extent gets no margin.
        const double near = (box.max[axis] - box.min[axis]) * kRounded;
        added.min[axis] -= near;
        added.max[axis] += near;
    }
    own.all.add(added);
}

void GsShapeOrder::clear() {
    // begin may keep its old value, as add sets it for a kind without boxes.
    for (Kind& kind : m_kinds) { // with room for the next ones
        kind.boxes.clear();
        kind.all.clear();
    }
    m_count = 0;
}
