/*
 * Cuts a B-spline at its knots into Bezier pieces in homogeneous coordinates and computes points,
 * turning places, bounds and samples from them. The constructor does the cutting; input that does
 * not fit leaves the piece list empty, and evaluating, bounding and sampling then fall back to the
 * control points. Bounds come from the places where a coordinate turns back, found as sign changes
 * of a slope in Bernstein form. Sampling halves pieces until they are flat and changes to even
 * steps if that takes too many points or halvings.
 */
#include "host/ZxGeSplinePieces.h"

#include "host/ZxGeArc.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {
using Coefficients = std::vector<double>; // of a polynomial over 0 to 1 in Bernstein form

// The degree times the differences of neighbours: {0, 1, 0} has degree 2 and gives {2, -2}. The
// list must not be empty, or the size wraps round.
Coefficients derivative(const Coefficients& f) {
    Coefficients result(f.size() - 1);
    for (size_t i = 0; i < result.size(); ++i)
        result[i] = double(result.size()) * (f[i + 1] - f[i]);
    return result;
}

// Multiplying before dividing keeps each intermediate value a whole binomial: for n = 4, k = 2 the
// result runs 1, 3, 6.
double binomial(size_t n, size_t k) {
    double result = 1;
    for (size_t i = 1; i <= k; ++i)
        result = result * double(n - k + i) / double(i);
    return result;
}

// Bernstein coefficients need a ratio of binomials where powers would simply add: {0, 1} times {1,
// 1} gives {0, 0.5, 1}, the same line written with degree 2.
Coefficients product(const Coefficients& f, const Coefficients& g) {
    const size_t m = f.size() - 1, n = g.size() - 1;
    Coefficients result(m + n + 1);
    for (size_t i = 0; i <= m; ++i)
        for (size_t j = 0; j <= n; ++j)
            result[i + j] += binomial(m, i) * binomial(n, j) / binomial(m + n, i + j) * f[i] * g[j];
    return result;
}

// Cuts control points at `t` into two sets of the same degree. {0, 4} at 0.25 becomes low {0, 1}
// and high {1, 4}. The two vectors must be different objects.
template <class T, class Mix>
void split(std::vector<T>& low, std::vector<T>& high, double t, Mix&& mix) {
    high = low;
    // De Casteljau: the left edge of the triangle goes to `low`, the right edge stays in `high`.
    for (size_t level = 1; level < high.size(); ++level) {
        // Ascending order matters: each step reads the right neighbour before it is overwritten.
        for (size_t i = 0; i + level < high.size(); ++i)
            high[i] = mix(high[i], high[i + 1], t);
        low[level] = high[0];
    }
}

// Places where the polynomial changes its sign, ascending.
void signChanges(Coefficients f, double from, double to, int depth, std::vector<double>& roots) {
    const bool positive = std::any_of(f.begin(), f.end(), [](double c) { return c > 0; });
    const bool negative = std::any_of(f.begin(), f.end(), [](double c) { return c < 0; });
    // The polynomial stays between its smallest and largest coefficient, so without both signs it
    // cannot change sign here. An all-zero polynomial therefore yields no roots.
    if (!positive || !negative)
        return;
    const double middle = (from + to) / 2;
    // Halving ends at the depth limit or when no double lies between the ends; the middle then
    // stands for the root. Starting from 0 to 1 with depth 48, that span is 2^-48 wide.
    if (depth == 0 || !(middle > from && middle < to)) {
        roots.push_back(middle);
        return;
    }
    Coefficients rest;
    split(f, rest, 0.5, [](double a, double b, double) { return (a + b) / 2; });
    // `f` now holds the lower half. Searching it before `rest` is what keeps the roots ascending.
    signChanges(std::move(f), from, middle, depth - 1, roots);
    signChanges(std::move(rest), middle, to, depth - 1, roots);
}

double distanceToSegment(const ZxGePoint3d& p, const ZxGePoint3d& a, const ZxGePoint3d& b) {
    const ZxGeVector3d chord = b - a;
    const double square = chord.dotProduct(chord);
    // Clamping measures a point beyond an end to that end. A chord of no length takes `a`, which
    // avoids dividing by zero.
    const double t = square > 0 ? std::clamp(chord.dotProduct(p - a) / square, 0.0, 1.0) : 0;
    return p.distanceTo(a + chord * t);
}
} // namespace

ZxGeSplinePieces::ZxGeSplinePieces(int degree, const ZxGeKnotVector& knots, const ZxArray<ZxGePoint3d>& controlPoints,
                                   const ZxArray<double>& weights, bool periodic) {
    const int count = controlPoints.length();
    // One unusable weight, or a wrong number of them, makes the whole curve non-rational with w =
    // 1.
    const bool rational = weights.length() == count && std::all_of(weights.begin(), weights.end(),
                                                                   [](double w) { return w > 0 && std::isfinite(w); });
    for (int i = 0; i < count; ++i) {
        const ZxGePoint3d& p = controlPoints[i];
        const double w = rational ? weights[i] : 1;
        // Coordinates are stored multiplied by the weight, so that linear mixing is right for
        // rational curves too: (2, 0, 0) with weight 3 becomes (6, 0, 0, 3).
        m_controlPoints.push_back({p.x * w, p.y * w, p.z * w, w});
    }

    // A cubic with 4 control points needs 8 knots when open and 5 when periodic. The control
    // points are stored before this check because they must survive a refusal.
    const int expected = periodic ? count + 1 : count + degree + 1;
    if (degree < 1 || count < (periodic ? 1 : degree + 1) || knots.length() != expected)
        return;
    // Repeated knots pass; falling or non-finite ones leave the curve without pieces.
    for (int i = 0; i < knots.length(); ++i)
        if (!std::isfinite(knots[i]) || (i > 0 && knots[i] < knots[i - 1]))
            return;

    // A periodic curve goes on round: knots on both sides of the period, control points behind the last.
    const double period = periodic ? knots[count] - knots[0] : 0;
    const auto knot = [&](int i) {
        if (!periodic)
            return knots[i];
        // Index `degree` is the first given knot, and the division rounds down for negative
        // places. With degree 3 and 4 control points, index 2 gives at = -1 and turn = -1, hence
        // knots[3] less one period.
        const int at = i - degree, turn = at >= 0 ? at / count : -((count - 1 - at) / count);
        return knots[at - turn * count] + turn * period;
    };
    const int last = periodic ? degree + count : count;
    for (int k = degree; k < last; ++k) {
        const double from = knot(k), to = knot(k + 1);
        // A repeated knot encloses no parameters and makes no piece.
        if (!(to > from))
            continue;
        Piece piece{from, to, {}};
        for (int point = 0; point <= degree; ++point) {
            // The Bezier point is the curve's polar form at `from` and `to`, taken as often as its place tells.
            std::vector<Weighted> d;
            for (int i = k - degree; i <= k; ++i)
                d.push_back(m_controlPoints[size_t(i % count)]);
            // The inner loop runs downwards so that the left neighbour still has its value from
            // the level before.
            for (int level = 1; level <= degree; ++level)
                for (int i = degree; i >= level; --i) {
                    const double low = knot(k - degree + i), high = knot(k + i - level + 1);
                    // The first `degree - point` levels use `from`, the others `to`: point 1 of a
                    // cubic takes from, from, to. The divisor is at least `to - from`, since `low`
                    // is never above `from` and `high` never below `to`.
                    const double t = ((level <= degree - point ? from : to) - low) / (high - low);
                    const Weighted &a = d[size_t(i) - 1], &b = d[size_t(i)];
                    d[size_t(i)] = {std::lerp(a.x, b.x, t), std::lerp(a.y, b.y, t), std::lerp(a.z, b.z, t),
                                    std::lerp(a.w, b.w, t)};
                }
            piece.points.push_back(d.back());
        }
        m_pieces.push_back(std::move(piece));
    }
    // The two seam points come from differently shifted knots and may differ by rounding; copying
    // one closes the curve exactly.
    if (periodic && !m_pieces.empty())
        m_pieces.back().points.back() = m_pieces.front().points.front();
}

namespace {
template <class Weighted>
Weighted mixed(const Weighted& a, const Weighted& b, double t) {
    return {std::lerp(a.x, b.x, t), std::lerp(a.y, b.y, t), std::lerp(a.z, b.z, t), std::lerp(a.w, b.w, t)};
}
template <class Weighted>
ZxGePoint3d projected(const Weighted& p) {
    // Weight 1 needs no division, and weight 0 allows none, so both return the coordinates as
    // stored.
    return p.w != 0 && p.w != 1 ? ZxGePoint3d(p.x / p.w, p.y / p.w, p.z / p.w) : ZxGePoint3d(p.x, p.y, p.z);
}
} // namespace

// Finds the first piece that ends beyond the parameter, so at a shared knot the later piece
// answers. The curve's end and anything past it go to the last piece. There must be at least one
// piece.
const ZxGeSplinePieces::Piece& ZxGeSplinePieces::pieceAt(double param) const {
    const auto found = std::upper_bound(m_pieces.begin(), m_pieces.end(), param,
                                        [](double value, const Piece& piece) { return value < piece.to; });
    return found == m_pieces.end() ? m_pieces.back() : *found;
}

ZxGePoint3d ZxGeSplinePieces::evaluate(double param) const {
    if (m_pieces.empty())
        return m_controlPoints.empty() ? ZxGePoint3d() : projected(m_controlPoints.front());
    const Piece& piece = pieceAt(param);
    // Parameters outside the range are held at the ends; a periodic curve is not followed round
    // again.
    const double t = std::clamp((param - piece.from) / (piece.to - piece.from), 0.0, 1.0);
    std::vector<Weighted> points = piece.points;
    for (size_t level = 1; level < points.size(); ++level)
        for (size_t i = 0; i + level < points.size(); ++i)
            points[i] = mixed(points[i], points[i + 1], t);
    return projected(points.front());
}

std::vector<double> ZxGeSplinePieces::monotonePieces(const ZxGeVector3d& direction, double from, double to) const {
    std::vector<double> params{from};
    for (const Piece& piece : m_pieces) {
        // Inner knots are cutting places of their own, because the slope may change its sign by a
        // jump there, without a root in either piece.
        if (piece.from > from && piece.from < to)
            params.push_back(piece.from);
        if (piece.to <= from || piece.from >= to)
            continue;
        Coefficients height, weight;
        for (const Weighted& p : piece.points) {
            height.push_back(direction.x * p.x + direction.y * p.y + direction.z * p.z);
            weight.push_back(p.w);
        }
        Coefficients slope = derivative(height);
        // For a height h over a weight w, the slope has the sign of h'w - hw', as the divisor is a
        // square. Both products have the same degree, 5 for a cubic, so they subtract term by
        // term. Equal weights make the second term vanish, and h' alone is enough.
        if (std::any_of(weight.begin(), weight.end(), [&](double w) { return w != weight[0]; })) {
            slope = product(slope, weight);
            const Coefficients second = product(height, derivative(weight));
            std::transform(slope.begin(), slope.end(), second.begin(), slope.begin(), std::minus<>());
        }
        std::vector<double> roots;
        signChanges(slope, 0, 1, 48, roots);
        for (double root : roots) {
            const double param = piece.from + root * (piece.to - piece.from);
            // The list begins with `from`, so this one comparison drops roots before the range as
            // well as repeated ones.
            if (param > params.back() && param < to)
                params.push_back(param);
        }
    }
    params.push_back(to);
    return params;
}

void ZxGeSplinePieces::bounds(double from, double to, ZxGePoint3d& min, ZxGePoint3d& max) const {
    const auto add = [&](const ZxGePoint3d& p) {
        min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
        max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
    };
    // Starting from a point on the curve keeps the default corner values out of the box.
    min = max = evaluate(from);
    if (m_pieces.empty()) {
        for (const Weighted& p : m_controlPoints)
            add(projected(p));
        return;
    }
    // Between two turning places a coordinate only rises or only falls, so its extremes lie at the
    // cuts. The range is ordered first because monotonePieces expects from <= to.
    for (const ZxGeVector3d& axis : {ZxGeVector3d(1, 0, 0), ZxGeVector3d(0, 1, 0), ZxGeVector3d(0, 0, 1)})
        for (double param : monotonePieces(axis, std::min(from, to), std::max(from, to)))
            add(evaluate(param));
}

void ZxGeSplinePieces::sample(double from, double to, double deviation, ZxArray<ZxGePoint3d>& points,
                              ZxArray<double>& params) const {
    constexpr int most = 10000;
    deviation = ZxGeArc::steadyDeviation(deviation);
    points.clear();
    params.clear();
    const auto add = [&](double param, const ZxGePoint3d& point) {
        params.append(param);
        points.append(point);
    };
    if (m_pieces.empty()) {
        for (const Weighted& p : m_controlPoints)
            add(0, projected(p));
        return;
    }
    const double low = std::clamp(std::min(from, to), startParam(), endParam());
    const double high = std::clamp(std::max(from, to), startParam(), endParam());

    // Halves each piece until its control points lie near the chord: the curve runs between them.
    struct Part {
        std::vector<Weighted> points;
        double from, to;
        int depth;
    };
    // Halving cannot be relied on to reach a deviation of zero, so that case goes to the even
    // steps.
    bool enough = deviation > 0 && high > low;
    add(low, evaluate(low));
    for (const Piece& piece : m_pieces) {
        if (!enough || piece.to <= low || piece.from >= high)
            continue;
        Part whole{piece.points, piece.from, piece.to, 0};
        std::vector<Weighted> rest;
        // The upper end is cut first, and the lower fraction is then measured on the shortened
        // piece: for 0.25 to 0.5 of a piece from 0 to 1, both splits are at 0.5.
        if (high < whole.to) {
            split(whole.points, rest, (high - whole.from) / (whole.to - whole.from), mixed<Weighted>);
            whole.to = high;
        }
        if (low > whole.from) {
            split(whole.points, rest, (low - whole.from) / (whole.to - whole.from), mixed<Weighted>);
            whole.points = rest;
            whole.from = low;
        }
        std::vector<Part> parts{std::move(whole)};
        while (enough && !parts.empty()) {
            Part part = std::move(parts.back());
            parts.pop_back();
            const ZxGePoint3d a = projected(part.points.front()), b = projected(part.points.back());
            // Distance is taken to the segment, not the endless line, so control points that run
            // past the ends also count as not flat.
            const bool flat = std::all_of(part.points.begin(), part.points.end(), [&](const Weighted& p) {
                return distanceToSegment(projected(p), a, b) <= deviation;
            });
            if (flat) {
                add(part.to, b);
            } else if (part.depth < 40) {
                const double middle = (part.from + part.to) / 2;
                Part second{{}, middle, part.to, part.depth + 1};
                split(part.points, second.points, 0.5, mixed<Weighted>);
                // The second half goes on the stack first, so the first half is taken next and
                // samples come out ascending.
                parts.push_back(std::move(second));
                parts.push_back({std::move(part.points), part.from, middle, part.depth + 1});
            }
            // Each waiting part will give at least one more interval, so it is counted already.
            // Too many intervals, or a part still bent after 40 halvings, gives up this attempt.
            enough = points.length() - 1 + int(parts.size()) <= most && (flat || part.depth < 40);
        }
    }

    if (!enough) {
        // Even steps, moved a little so that every knot gets a sample.
        points.clear();
        params.clear();
        add(low, evaluate(low));
        int done = 0;
        for (const Piece& piece : m_pieces) {
            if (piece.to <= low || piece.from >= high)
                continue;
            const double start = std::max(piece.from, low), end = std::min(piece.to, high);
            // Rounding the running total rather than each share keeps errors from adding up. In a
            // range from 0 to 4, a piece ending at 1 brings the total to 2500.
            const int until = int(std::lround(most * (end - low) / (high - low)));
            // At least one step for each piece, even if the total then exceeds `most`.
            const int steps = std::max(until - done, 1);
            for (int i = 1; i <= steps; ++i) {
                // The last step takes `end` itself, so rounding cannot miss the knot.
                const double param = i < steps ? start + (end - start) * i / steps : end;
                add(param, evaluate(param));
            }
            done = until;
        }
    }
    // If the range shrinks to an end of the curve, no piece takes part; the list still gets two
    // samples.
    if (points.length() == 1)
        add(high, evaluate(high));
    // The work above runs upwards; a caller who asked backwards gets both lists turned together.
    if (to < from) {
        points.reverse();
        params.reverse();
    }
}

void ZxGeSplinePieces::transformBy(const ZxGeMatrix3d& matrix) {
    const auto transform = [&](Weighted& p) {
        const auto row = [&](int i) {
            // The shift is multiplied by the weight because the coordinates are: (6, 0, 0, 3)
            // moved by 1 along x becomes (9, 0, 0, 3), the point 3 instead of 2.
            return matrix(i, 0) * p.x + matrix(i, 1) * p.y + matrix(i, 2) * p.z + matrix(i, 3) * p.w;
        };
        // All four rows are computed from the old values before the assignment replaces them.
        p = {row(0), row(1), row(2), row(3)};
    };
    std::for_each(m_controlPoints.begin(), m_controlPoints.end(), transform);
    for (Piece& piece : m_pieces)
        std::for_each(piece.points.begin(), piece.points.end(), transform);
}
