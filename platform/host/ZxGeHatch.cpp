/*
 * Intersects numbered parallel hatch lines with boundary curves. A call of set turns each usable
 * curve into nodes, its monotone parameters with their signed distance from the origin line;
 * getIndexRange derives the line numbers that can meet them, and getNextLine lists one line's hits
 * in order along it. The curves are held by pointer and evaluated again for every line, so they
 * must outlive the calls. getNextLine keeps sweep state between calls, which makes rising indices
 * cheap but ties the object to one user at a time.
 */
#include "host/ZxGeHatch.h"

#include "host/ZxGeCurve2d.h"

#include <algorithm>
#include <cmath>
#include <compare>
#include <numeric>
#include <utility>

ZxGeHatch::ZxGeHatch(const ZxGePoint2d& origin, const ZxGeVector2d& direction, double spacing)
    : m_origin(origin), m_direction(direction), m_spacing(spacing) {}

// The direction must have unit length, since it is used as given and heights are compared with
// multiples of the spacing.
void ZxGeHatch::set(const ZxGePoint2d& origin, const ZxGeVector2d& direction, double spacing,
                    const ZxArray<ZxGeCurve2d*>& curves) {
    m_origin = origin;
    m_direction = direction;
    m_spacing = spacing;
    m_boundaries.clear();
    // Heights grow to the right of the direction, as the line numbers do.
    const ZxGeVector2d right(direction.y, -direction.x);
    ZxGePoint2d low(INFINITY, INFINITY), high(-INFINITY, -INFINITY);
    for (int i = 0; i < curves.length(); ++i) {
        if (!curves[i])
            continue;
        // The position in the caller's list is stored, so skipped curves do not shift the numbers
        // reported later.
        Boundary boundary{curves[i], i, INFINITY, -INFINITY, {}};
        for (double param : curves[i]->monotonePieces(right))
            boundary.nodes.push_back({param, right.dotProduct(curves[i]->evaluate(param) - origin)});
        const bool usable = std::all_of(boundary.nodes.begin(), boundary.nodes.end(),
                                        [](const Node& node) { return std::isfinite(node.height); });
        if (boundary.nodes.empty() || !usable)
            continue;
        ZxGePoint2d min, max;
        curves[i]->boundBlock().getMinMaxPoints(min, max);
        // Heights of the box corners enclose the curve's own, perhaps loosely. A line in the
        // surplus costs a look at the nodes but yields no hit.
        for (const ZxGePoint2d& corner : {min, max, ZxGePoint2d(min.x, max.y), ZxGePoint2d(max.x, min.y)}) {
            const double height = right.dotProduct(corner - origin);
            boundary.low = std::min(boundary.low, height);
            boundary.high = std::max(boundary.high, height);
        }
        low = {std::min(low.x, min.x), std::min(low.y, min.y)};
        high = {std::max(high.x, max.x), std::max(high.y, max.y)};
        m_boundaries.push_back(std::move(boundary));
    }
    m_byLow.resize(m_boundaries.size());
    std::iota(m_byLow.begin(), m_byLow.end(), 0);
    // Ascending lower heights let getNextLine take up curves with a single cursor.
    std::ranges::sort(m_byLow, {}, [&](int i) { return m_boundaries[size_t(i)].low; });
    m_met = 0;
    m_present.clear();
    m_lastLine = -INFINITY;
    // One distance for all curves, so that neighbours agree about the vertex they share.
    m_tolerance = m_boundaries.empty() ? 0 : 1e-9 * low.distanceTo(high);
}

bool ZxGeHatch::getIndexRange(int& first, int& last) {
    double low = INFINITY, high = -INFINITY;
    for (const Boundary& boundary : m_boundaries) {
        low = std::min(low, boundary.low);
        high = std::max(high, boundary.high);
    }
    if (!(low <= high) || !(m_spacing > 0))
        return false;
    constexpr double most = 1e9; // the count of lines must fit an int
    // Heights 1 to 7 with spacing 2 give ceil(0.5) = 1 to floor(3.5) = 3, the lines at 2, 4 and 6.
    // The tolerance keeps a line that just touches the outermost curve.
    const double from = std::ceil((low - m_tolerance) / m_spacing), to = std::floor((high + m_tolerance) / m_spacing);
    if (!(from <= to))
        return false;
    // Clamped before the conversion, as a double beyond the range of int has no defined result.
    first = int(std::clamp(from, -most, most));
    last = int(std::clamp(to, -most, most));
    return true;
}

void ZxGeHatch::getNextLine(int& index, ZxArray<ZxGePoint2d>& points, ZxArray<int>& codes, ZxArray<int>& curves) {
    std::vector<Hit>& hits = m_hits;
    hits.clear();
    // Advanced before use, so a caller starts at one below the first index wanted.
    ++index;
    const double line = index * m_spacing;
    const ZxGeVector2d right(m_direction.y, -m_direction.x);

    // Curves already passed have been dropped from m_present, so a step back restarts the sweep.
    if (line < m_lastLine) {
        m_met = 0;
        m_present.clear();
    }
    m_lastLine = line;
    // Takes up curves whose lower height is reached; the next statement drops those left behind.
    // Both allow the tolerance, so a curve that only touches the line stays.
    for (; m_met < m_byLow.size() && m_boundaries[size_t(m_byLow[m_met])].low - m_tolerance <= line; ++m_met)
        m_present.push_back(m_byLow[m_met]);
    std::erase_if(m_present, [&](int i) { return line > m_boundaries[size_t(i)].high + m_tolerance; });
    for (const int present : m_present) {
        const Boundary& boundary = m_boundaries[size_t(present)];
        const auto add = [&](double param, int code) {
            const ZxGePoint2d point = boundary.curve->evaluate(param);
            hits.push_back({m_direction.dotProduct(point - m_origin), boundary.index, int(hits.size()), code, point});
        };
        const std::vector<Node>& nodes = boundary.nodes;
        // Left of the line -1, on it 0, right of it 1.
        const auto side = [&](const Node& node) {
            const double distance = node.height - line;
            return std::abs(distance) <= m_tolerance ? 0 : distance > 0 ? 1 : -1;
        };
        const auto off = [&](const Node& node) { return side(node) != 0; };
        const auto first = std::find_if(nodes.begin(), nodes.end(), off);
        // The whole curve lies on the line. It gives a begin and an end, with codes swapped if the
        // curve runs against the direction, so that the begin comes first along the line.
        if (first == nodes.end()) {
            add(nodes.front().param, kOverlapBegin);
            add(nodes.back().param, kOverlapEnd);
            if (auto& last = hits.back(), &begin = hits[hits.size() - 2]; last.along < begin.along)
                std::swap(last.code, begin.code);
            continue;
        }
        if (first != nodes.begin())
            add(nodes.front().param, side(*first) > 0 ? kStartOnLineRight : kStartOnLineLeft);
        auto before = first; // the last node that is off the line
        for (auto node = first + 1; node != nodes.end(); ++node) {
            if (!off(*node))
                continue;
            // Nodes on the line are skipped, so only the sides before and after them count. Sides
            // -1, 0, 1 give one crossing at the middle node; -1, 0, -1 only touches and gives
            // none.
            if (side(*node) != side(*before)) {
                double param = before[1].param;
                if (node == before + 1) {
                    // The height only grows or only shrinks here: a chord finds a straight piece at once, halving
                    // keeps the rest safe.
                    double a = before->param, b = node->param;
                    double heightA = before->height - line, heightB = node->height - line;
                    for (int step = 0; step < 100; ++step) {
                        // Two chord steps, then one halving. Heights -1 and 3 put the chord's
                        // guess at a quarter of the range.
                        param = step % 3 == 2 ? (a + b) / 2 : a + (b - a) * (heightA / (heightA - heightB));
                        const double height = right.dotProduct(boundary.curve->evaluate(param) - m_origin) - line;
                        // Also stops when the guess falls on an end of the range, where no further
                        // progress is possible.
                        if (std::abs(height) <= m_tolerance * 1e-5 || param == a || param == b)
                            break;
                        // Replaces the end on the same side, so the crossing stays between a and
                        // b.
                        if ((height > 0) == (heightA > 0)) {
                            a = param;
                            heightA = height;
                        } else {
                            b = param;
                            heightB = height;
                        }
                    }
                }
                add(param, side(*node) > 0 ? kCrossToRight : kCrossToLeft);
            }
            before = node;
        }
        // The last nodes lie on the line, so the curve ends there, coming from the side of the
        // last node off it.
        if (before != nodes.end() - 1)
            add(nodes.back().param, side(*before) > 0 ? kEndOnLineRight : kEndOnLineLeft);
    }

    // Hits at the same place follow the curve's position in the list, then the order in which they
    // were found, so the result does not depend on the sort.
    std::ranges::sort(hits, [](const Hit& a, const Hit& b) {
        const std::weak_ordering order = std::weak_order(a.along, b.along); // also of places that are no numbers
        return order != 0 ? order < 0 : std::pair(a.curve, a.number) < std::pair(b.curve, b.number);
    });
    points.clear();
    codes.clear();
    curves.clear();
    // The three lists run in parallel: one index gives a hit's point, code and curve.
    for (const Hit& hit : hits) {
        points.append(hit.point);
        codes.append(hit.code);
        curves.append(hit.curve);
    }
}
