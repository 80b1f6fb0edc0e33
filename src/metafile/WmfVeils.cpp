/*
 * Finds the heights between which a line has to be painted, so that see-through sides cover it
 * where it runs behind them and not where it runs in front. begin and add gather triangles by
 * side, finish gives the sides their heights and builds a tree over the faces, and along walks
 * that tree and then sweeps along the line. The calls have to come in that order.
 */
#include "metafile/WmfVeils.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <span>

using namespace wmfShapes;

// Needs a begin before it: that appends two sides, the far one last but one. Beyond 131072 faces
// all of them are dropped for good, and along then answers without parts.
void WmfVeils::add(const std::array<Place, 3>& corners, bool isFar) {
    constexpr size_t kMost = 1 << 17; // among more of them heights have to tell what lies under which
    Behind behind;
    if (m_areTooMany || !findBehind(corners, behind))
        return;
    if (m_faces.size() == kMost) {
        m_areTooMany = true;
        m_faces = {};
        m_corners = {};
        return;
    }
    m_corners.push_back(corners);
    // To count as behind, a place has to be deeper than the plane by this as well as by the room
    // from findBehind.
    behind.sides[3].w -= WmfHeights::kSameDepth;
    const auto [low, high] = boxOf(corners.data(), 3);
    const uint32_t number = uint32_t(m_sides.size() - (isFar ? 2 : 1));
    m_faces.push_back({{float(low.x - kReach), float(low.y - kReach), float(high.x + kReach), float(high.y + kReach)},
                       number,
                       behind.sides});
    Side& side = m_sides[number];
    side.nearest = std::min(side.nearest, low.z);
    side.farthest = std::max(side.farthest, high.z);
}

void WmfVeils::finish(const WmfHeights& heights) {
    m_areInPlan = heights.areDepths();
    if (m_areInPlan) {
        m_heights = heights;
    } else { // level areas lie among all else that is level
        // Faces move to the front while corners are read by the old index; kept never passes i, so
        // both still match. build reorders the faces and therefore has to come later.
        size_t kept = 0;
        for (size_t i = 0; i < m_faces.size(); ++i) {
            const auto& [a, b, c] = m_corners[i];
            const bool isLevel = heights.isSame(heights(a), heights(b)) && heights.isSame(heights(a), heights(c));
            if (!isLevel || !m_sides[m_faces[i].side].isArea)
                m_faces[kept++] = m_faces[i];
        }
        m_faces.resize(kept);
    }
    m_corners = {};
    if (m_faces.empty())
        return;
    for (Side& side : m_sides) {
        side.height = heightOf(side.nearest);
        side.isSlope = !m_areInPlan || !heights.isSame(side.height, heightOf(side.farthest));
    }
    for (auto& [reach, number, behind] : m_faces) {
        constexpr double kRounded = 1e-6;
        const Side& side = m_sides[number];
        // These are depths of the whole side, since all of it is painted at one height. Minus
        // infinity as nearest dismisses no line; as farthest it dismisses all level ones, whose
        // own height settles the order.
        reach.nearest = m_areInPlan ? float(side.nearest - kRounded) : -HUGE_VALF;
        reach.farthest = side.isSlope ? float(side.farthest + kRounded) : -HUGE_VALF;
    }
    build(0, 0, m_faces.size());
}

// Higher than all that is level.
static constexpr double kOverLevel = 1e300;

double WmfVeils::heightOf(double nearest) const {
    // Where the view is no plan, a nearer side gets a greater height: depth 0.25 gives 1.75e300,
    // depth 0.5 gives 1.5e300.
    return m_areInPlan ? m_heights({0, 0, nearest}) : kOverLevel * (2 - nearest);
}

double WmfVeils::below(double height) const {
    return m_areInPlan ? m_heights.below(height) : height - kOverLevel * 4 * WmfHeights::kSameDepth;
}

// The halves are stored nowhere, so visit has to split first and count exactly as this does. 20
// faces become 10 and 10, then four leaves of 5.
void WmfVeils::build(size_t branch, size_t first, size_t count) {
    Reach all = m_faces[first].reach;
    for (size_t i = first + 1; i < first + count; ++i) {
        const Reach& own = m_faces[i].reach;
        all = {std::min(all.left, own.left),       std::min(all.top, own.top),
               std::max(all.right, own.right),     std::max(all.bottom, own.bottom),
               std::min(all.nearest, own.nearest), std::max(all.farthest, own.farthest)};
    }
    if (m_branches.size() <= branch)
        m_branches.resize(branch + 1);
    m_branches[branch] = all;
    if (count <= kFew)
        return;
    const bool isWide = all.right - all.left > all.bottom - all.top;
    const auto begin = m_faces.begin() + ptrdiff_t(first);
    std::ranges::nth_element(begin, begin + ptrdiff_t(count / 2), begin + ptrdiff_t(count), {}, [&](const Face& face) {
        return isWide ? face.reach.left + face.reach.right : face.reach.top + face.reach.bottom;
    });
    build(2 * branch + 1, first, count / 2);
    build(2 * branch + 2, first + count / 2, count - count / 2);
}

struct WmfVeils::Line {
    float left, top, right, bottom, nearest, farthest;
    float x, y, across, down; ///< its middle and half of its way
    bool isLevel;

    Line(const Place& from, const Place& to, bool level)
        : left(float(std::min(from.x, to.x))), top(float(std::min(from.y, to.y))), right(float(std::max(from.x, to.x))),
          bottom(float(std::max(from.y, to.y))), nearest(float(std::min(from.z, to.z))),
          farthest(float(std::max(from.z, to.z))), x((left + right) / 2), y((top + bottom) / 2),
          across(float(to.x - from.x) / 2), down(float(to.y - from.y) / 2), isLevel(level) {}
    bool meets(const Reach& reach) const {
        if (left > reach.right || right < reach.left || top > reach.bottom || bottom < reach.top ||
            farthest < reach.nearest || (isLevel && nearest > reach.farthest))
            return false;
        // Else all corners lie on one side of the line.
        constexpr float kRounded = 0.01f;
        const float width = (reach.right - reach.left) / 2, height = (reach.bottom - reach.top) / 2;
        // Compares how far the middle of the reach lies from the line with how far its corners
        // stick out towards it. For a line from (0, 0) to (10, 10) and a reach of 0 to 2 by 8 to
        // 10, that is 40 against 10.1: no contact, though the boxes overlap.
        return std::abs(across * (reach.top + height - y) - down * (reach.left + width - x)) <=
               std::abs(across) * (height + kRounded) + std::abs(down) * (width + kRounded);
    }
};

// Needs at least one face, as finish builds no branch without. A false answer from f ends the walk
// through all branches.
template <typename F>
bool WmfVeils::visit(size_t branch, size_t first, size_t count, const Line& line, const F& f) const {
    if (!line.meets(m_branches[branch]))
        return true;
    if (count > kFew)
        return visit(2 * branch + 1, first, count / 2, line, f) &&
               visit(2 * branch + 2, first + count / 2, count - count / 2, line, f);
    for (size_t i = first; i < first + count; ++i)
        if (line.meets(m_faces[i].reach) && !f(m_faces[i]))
            return false;
    return true;
}

const std::vector<WmfVeils::Part>& WmfVeils::along(const Place& from, const Place& to, bool isLevel,
                                                   double reach) const {
    m_limits.clear();
    m_parts.clear();
    if (m_areTooMany)
        return m_parts;
    const double x = to.x - from.x, y = to.y - from.y, pixel = 1 / std::max(std::sqrt(x * x + y * y), 1e-6);
    Room whole;
    const auto add = [&](double start, double end, double height, bool isOver) {
        // Stretches under a pixel are dropped; on a line shorter than two pixels the bound is half
        // of it.
        if (end - start < std::min(pixel, 0.5))
            return;
        if (start <= 0 && end >= 1) {
            whole = whole.with(isOver ? Room{height, HUGE_VAL} : Room{-HUGE_VAL, height});
            return;
        }
        m_limits.push_back({start, height, isOver, true});
        m_limits.push_back({end, height, isOver, false});
    };
    ++m_question;
    int count = 0; // sides
    const bool isKnown = visit(0, 0, m_faces.size(), {from, to, isLevel && m_areInPlan}, [&](const Face& face) {
        constexpr int kMost = 16;
        const Side& side = m_sides[face.side];
        // A side with many faces counts once per question. The 17th side ends the walk, and the
        // answer has no parts.
        if (std::exchange(side.asked, m_question) != m_question && ++count > kMost)
            return false;
        const auto [start, end] = partWithin(std::span(face.behind).first(3), from, to);
        if (start >= end)
            return true;
        auto [first, last] = partWithin(face.behind, from, to);
        // What is behind must stay under the side's height, what is in front over it. If the line
        // crosses the face from 0.2 to 0.8 and is behind from 0.5, then 0.2 to 0.5 is in front,
        // and the empty stretch at 0.8 is dropped. With nothing behind, first and last become end,
        // so all of it is in front.
        if (first < last)
            add(std::max(first - reach * pixel, 0.0), std::min(last + reach * pixel, 1.0), side.height, false);
        else
            first = last = end;
        if (side.isSlope) {
            add(start, first, side.height, true);
            add(last, end, side.height, true);
        }
        return true;
    });
    if (!isKnown)
        return m_parts;
    if (m_limits.empty()) {
        m_parts.push_back({1, whole});
        return m_parts;
    }
    std::ranges::sort(m_limits, {}, &Limit::at);
    // Seeded with the bounds of the whole line, neither set is ever empty when it is read. A
    // limit's start sorts before its end, so find meets the height, and takes out one of several
    // equal ones.
    std::multiset<double> over{whole.over}, under{whole.under}; // of the place on the way
    double done = 0;
    for (const auto& [at, height, isOver, starts] : m_limits) {
        // A shorter stretch joins the next part, as done stays where it was.
        if (at - done >= pixel) {
            m_parts.push_back({at, {*over.rbegin(), *under.begin()}});
            done = at;
        }
        std::multiset<double>& heights = isOver ? over : under;
        if (starts)
            heights.insert(height);
        else
            heights.erase(heights.find(height));
    }
    if (m_parts.empty() || 1 - done >= pixel)
        m_parts.push_back({1, {*over.rbegin(), *under.begin()}});
    m_parts.back().end = 1;
    return m_parts;
}
