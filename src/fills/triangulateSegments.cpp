#include "fills/triangulateSegments.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

/// A segment from its upper to its lower end.
struct Edge {
    double xTop, yTop, xBottom, yBottom;
    double slope;       ///< of x, going down
    uint32_t loop;      ///< of a cut-out, counted from 1 in the order of their numbers; 0 for the fill
    uint32_t piece = 0; ///< of the open pieces, the one to the right

    double at(double y) const { return y <= yBottom ? xBottom : y >= yTop ? xTop : xTop + (yTop - y) * slope; }
};

/// An edge that passes the present beam.
struct Passing {
    Edge* edge;
    double upper, lower; ///< x at the borders of the beam
};

/// A piece of the area between two edges that goes on downwards.
struct Open {
    const Edge *left, *right;
    double upperLeft, upperRight, y;
    double lowerLeft, lowerRight; ///< so far
    bool continues;
};

/// Between two neighbouring heights (a beam) no edges cross, so the area is a row of pieces between pairs of edges. A
/// piece grows from beam to beam for as long as the same two edges bound it: only its ends cost triangles.
class Sweep {
public:
    Sweep(FillTriangleCallback callback, void* data) : m_callback(callback), m_data(data) {}

    uint32_t run(std::span<const FillSegment> fill, std::span<const FillSegment> cutOuts,
                 std::span<const uint32_t> cutOutLoops) {
        m_count = 0;
        collect(fill, cutOuts, cutOutLoops);
        double y = m_heights.empty() ? 0 : m_heights.front();
        size_t nextEdge = 0;
        for (size_t next = 1; next < m_heights.size();) {
            // Of noise each beam shows what its middle has.
            const bool isNoise = m_crossingWork >= kMostCrossingWork;
            const double least = (m_heights.front() - m_heights.back()) * double(m_passing.size()) / kMostNoise;
            while (isNoise && next + 1 < m_heights.size() && y - m_heights[next] < least)
                ++next;
            double lower = m_heights[next];
            const double level = isNoise ? (y + lower) / 2 : y - m_tolerance;
            std::erase_if(m_passing, [&](const Passing& p) { return p.edge->yBottom >= level; });
            for (; nextEdge < m_edges.size() && m_edges[nextEdge].yTop >= level; ++nextEdge)
                if (m_edges[nextEdge].yBottom < level)
                    m_passing.push_back({&m_edges[nextEdge], 0, 0});
            if (isNoise) {
                for (Passing& p : m_passing)
                    p.upper = p.lower = p.edge->at(level);
                std::ranges::sort(m_passing, {}, &Passing::upper);
            } else {
                place(y, lower);
            }
            if (const double crossing = highestCrossing(y, lower); crossing > lower)
                place(y, lower = crossing);
            else
                ++next;
            sortBy([](const Passing& a, const Passing& b) { return a.upper + a.lower < b.upper + b.lower; });
            cutBeam(y);
            y = lower;
        }
        for (const Open& piece : m_open)
            report(piece, y);
        m_open.clear();
        m_passing.clear();
        return m_count;
    }

private:
    /// Loops that cross more often than this lets one follow are noise: they still end, but no longer exactly.
    static constexpr size_t kMostCrossingWork = 4'000'000;
    static constexpr double kMostNoise = 200'000; ///< edges in all beams from then on

    void collect(std::span<const FillSegment> fill, std::span<const FillSegment> cutOuts,
                 std::span<const uint32_t> cutOutLoops) {
        m_edges.clear();
        m_heights.clear();
        m_loops.assign(cutOutLoops.begin(), cutOutLoops.end());
        std::ranges::sort(m_loops);
        m_loops.erase(std::unique(m_loops.begin(), m_loops.end()), m_loops.end());
        m_inside.assign(m_loops.size() + 1, false);
        if (fill.empty())
            return;

        // Far from the origin neighbouring numbers lie further apart.
        double largest = 0;
        for (const auto& segments : {fill, cutOuts})
            for (const FillSegment& s : segments)
                for (double value : {s.x1, s.y1, s.x2, s.y2}) {
                    if (!(std::abs(value) < 1e150))
                        return;
                    largest = std::max(largest, std::abs(value));
                }
        m_tolerance = std::max(1e-10, largest * 1e-15);

        const auto add = [&](const FillSegment& s, uint32_t loop) {
            if (std::abs(s.y1 - s.y2) < m_tolerance)
                return;
            Edge edge = s.y1 > s.y2 ? Edge{s.x1, s.y1, s.x2, s.y2, 0, loop} : Edge{s.x2, s.y2, s.x1, s.y1, 0, loop};
            edge.slope = (edge.xBottom - edge.xTop) / (edge.yTop - edge.yBottom);
            m_edges.push_back(edge);
            m_heights.insert(m_heights.end(), {s.y1, s.y2});
        };
        for (const FillSegment& s : fill)
            add(s, 0);
        for (size_t i = 0; i < cutOuts.size() && i < cutOutLoops.size(); ++i)
            add(cutOuts[i], uint32_t(std::ranges::lower_bound(m_loops, cutOutLoops[i]) - m_loops.begin()) + 1);
        std::ranges::sort(m_edges, std::greater(), &Edge::yTop);
        std::ranges::sort(m_heights, std::greater());
        const auto near = [&](double a, double b) { return a - b < m_tolerance; };
        m_heights.erase(std::unique(m_heights.begin(), m_heights.end(), near), m_heights.end());
    }

    /// Sorts the edges as they stand just below the upper border.
    void place(double upper, double lower) {
        for (Passing& p : m_passing) {
            p.upper = p.edge->at(upper);
            p.lower = p.edge->at(lower);
        }
        const auto before = [&](const Passing& a, const Passing& b) {
            return std::abs(a.upper - b.upper) > m_tolerance ? a.upper < b.upper : a.lower < b.lower;
        };
        sortBy(before);
    }

    /// Hardly anything changes from one beam to the next. (And a tolerance is no order for the standard library's
    /// sort.)
    template <typename Before>
    void sortBy(Before before) {
        for (size_t i = 1; i < m_passing.size(); ++i) {
            if (!before(m_passing[i], m_passing[i - 1]))
                continue;
            const Passing moved = m_passing[i];
            size_t to = i;
            for (; to > 0 && before(moved, m_passing[to - 1]); --to)
                m_passing[to] = m_passing[to - 1];
            m_passing[to] = moved;
        }
    }

    /// The first edges to cross are neighbours. Answers the lower border when none do.
    double highestCrossing(double upper, double lower) {
        double highest = lower;
        for (size_t i = 1; i < m_passing.size(); ++i) {
            const Passing &a = m_passing[i - 1], &b = m_passing[i];
            const double above = b.upper - a.upper, below = a.lower - b.lower;
            if (below <= m_tolerance || above <= m_tolerance)
                continue;
            const double y = upper + (lower - upper) * (above / (above + below));
            if (y > highest + m_tolerance && y < upper - m_tolerance)
                highest = y;
        }
        if (highest > lower)
            m_crossingWork += m_passing.size();
        return m_crossingWork < kMostCrossingWork ? highest : lower;
    }

    void cutBeam(double upper) {
        for (Open& piece : m_open)
            piece.continues = false;
        size_t cutOutsAround = 0;
        bool inFill = false;
        const Passing* left = nullptr;
        m_next.clear();
        std::fill(m_inside.begin(), m_inside.end(), false);
        for (const Passing& p : m_passing) {
            if (p.edge->loop == 0) {
                inFill = !inFill;
            } else {
                m_inside[p.edge->loop] = !m_inside[p.edge->loop];
                cutOutsAround += m_inside[p.edge->loop] ? 1 : size_t(-1);
            }
            const bool inside = inFill && cutOutsAround == 0;
            if (inside && !left) {
                left = &p;
            } else if (!inside && left) {
                addPiece(*left, p, upper);
                left = nullptr;
            }
        }
        for (const Open& piece : m_open)
            if (!piece.continues)
                report(piece, upper);
        m_open.swap(m_next);
    }

    void addPiece(const Passing& left, const Passing& right, double upper) {
        if (right.upper - left.upper <= m_tolerance && right.lower - left.lower <= m_tolerance)
            return;
        const uint32_t known = left.edge->piece;
        left.edge->piece = uint32_t(m_next.size());
        if (known < m_open.size() && m_open[known].left == left.edge && m_open[known].right == right.edge) {
            m_open[known].continues = true;
            m_next.push_back(m_open[known]);
        } else {
            m_next.push_back(
                {left.edge, right.edge, left.upper, std::max(left.upper, right.upper), upper, 0, 0, false});
        }
        m_next.back().lowerLeft = left.lower;
        m_next.back().lowerRight = std::max(left.lower, right.lower);
    }

    void report(const Open& piece, double lower) {
        const double upper = piece.y;
        const bool upperPoint = piece.upperRight - piece.upperLeft <= m_tolerance;
        const bool lowerPoint = piece.lowerRight - piece.lowerLeft <= m_tolerance;
        if (!lowerPoint)
            triangle(piece.upperLeft, upper, piece.lowerLeft, lower, piece.lowerRight, lower);
        if (!upperPoint)
            triangle(piece.upperLeft, upper, piece.upperRight, upper, lowerPoint ? piece.lowerLeft : piece.lowerRight,
                     lower);
    }
    void triangle(double x0, double y0, double x1, double y1, double x2, double y2) {
        m_callback(m_data, x0, y0, x1, y1, x2, y2);
        ++m_count;
    }

    FillTriangleCallback m_callback;
    void* m_data;
    uint32_t m_count = 0;
    double m_tolerance = 0; ///< nearer heights and places count as the same
    size_t m_crossingWork = 0;
    std::vector<Edge> m_edges;     ///< from the top down
    std::vector<double> m_heights; ///< the same
    std::vector<Passing> m_passing;
    std::vector<Open> m_open, m_next; ///< from left to right
    std::vector<uint32_t> m_loops;
    std::vector<bool> m_inside;
};

} // namespace

uint32_t triangulateSegments(std::span<const FillSegment> fill, std::span<const FillSegment> cutOuts,
                             std::span<const uint32_t> cutOutLoops, FillTriangleCallback callback, void* data) {
    Sweep sweep(callback, data);
    return sweep.run(fill, cutOuts, cutOutLoops);
}
