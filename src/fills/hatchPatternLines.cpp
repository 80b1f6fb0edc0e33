#include "fills/hatchPatternLines.h"

#include "host/PAL.h"
#include "host/ZxGeCurve2d.h"
#include "host/ZxGeHatch.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <atomic>
#include <cmath>

using Quor::ErrorStatus;

namespace {

/// The boundary as the host's hatch object wants it.
struct Boundary {
    ZxArray<ZxGeCurve2d*> curves;
    std::vector<uint32_t> cutOuts; ///< of each curve: 0, or the number of the cut-out that it belongs to
    uint32_t cutOutCount = 0;
    ZxGePoint2d start;
    double size = 0; ///< from one corner of its box to the other
};

Boundary boundaryOf(const GsFillEdgeLoops& loops) {
    Boundary boundary;
    ZxGePoint2d low(HUGE_VAL, HUGE_VAL), high(-HUGE_VAL, -HUGE_VAL);
    for (const GsFillEdgeLoops::Loop& loop : loops.loops()) {
        boundary.cutOutCount += loop.tag != 0;
        for (const GsFillEdgeLoops::Piece& piece : loop.pieces) {
            boundary.curves.append(piece.curve.get());
            boundary.cutOuts.push_back(loop.tag != 0 ? boundary.cutOutCount : 0);
            ZxGePoint2d min, max;
            piece.curve->boundBlock().getMinMaxPoints(min, max);
            low = {std::min(low.x, min.x), std::min(low.y, min.y)};
            high = {std::max(high.x, max.x), std::max(high.y, max.y)};
        }
    }
    boundary.start = low;
    boundary.size = boundary.curves.isEmpty() ? 0 : low.distanceTo(high);
    return boundary;
}

/// Between one line and the next; negative when they are counted to the left.
double spacingOf(const ZxHatchPatLine& line) {
    return line.offsetX * std::sin(line.angle) - line.offsetY * std::cos(line.angle);
}

double periodOf(const ZxHatchPatLine& line) {
    double period = 0;
    for (double dash : line.dashes)
        period += std::abs(dash);
    return period;
}

bool isDamaged(const ZxHatchPatLine& line) {
    constexpr double least = 1e-6;
    const double spacing = std::abs(spacingOf(line));
    return !(spacing >= least) || !std::isfinite(spacing + periodOf(line) + line.baseX + line.baseY);
}

/// Gaps alone, or dots without a distance between them, draw nothing.
bool showsAnything(const ZxHatchPatLine& line) {
    return line.dashes.isEmpty() || (periodOf(line) > 0 && std::any_of(line.dashes.begin(), line.dashes.end(),
                                                                       [](double dash) { return dash >= 0; }));
}

/// Counts the dashes of all families of a pattern. Any thread.
class HatchLinesChecker {
public:
    explicit HatchLinesChecker(size_t most) : most(most) {}
    /// False when there are too many of them.
    bool add(size_t dashes) { return (m_count += dashes) <= most; }
    const size_t most;

private:
    std::atomic<size_t> m_count{0};
};

/// One family of parallel lines on its way over the area.
class Family {
public:
    Family(const ZxHatchPatLine& line, const Boundary& boundary, HatchLinesChecker& checker)
        : m_boundary(boundary), m_checker(checker), m_line(line), m_dashes(line.dashes), m_base(line.baseX, line.baseY),
          m_step(line.offsetX, line.offsetY), m_direction(std::cos(line.angle), std::sin(line.angle)),
          m_spacing(spacingOf(line)), m_period(periodOf(line)), m_inside(boundary.cutOutCount + 1) {
        if (m_spacing < 0) {
            m_step = {-m_step.x, -m_step.y};
            m_spacing = -m_spacing;
        }
    }

    ErrorStatus run(std::vector<HatchDash>& out) {
        if (isDamaged(m_line))
            return ErrorStatus::eInvalidInput;
        if (!showsAnything(m_line))
            return ErrorStatus::eOk;
        // Lines are counted from one near the area: far from the pattern's own base their numbers would be too large.
        const ZxGeVector2d way = m_boundary.start - m_base;
        const double lines = std::round((way.x * m_direction.y - way.y * m_direction.x) / m_spacing);
        m_base = {m_base.x + lines * m_step.x, m_base.y + lines * m_step.y};

        ZxGeHatch hatch({0, 0}, {1, 1}, 1);
        hatch.set(m_base, m_direction, m_spacing, m_boundary.curves);
        int first = 0, last = 0;
        if (!hatch.getIndexRange(first, last))
            return ErrorStatus::eOk;
        if (double(last) - first >= double(m_checker.most))
            return ErrorStatus::eLimitReached;
        const auto addLine = [&](int index) {
            --index;
            hatch.getNextLine(index, m_points, m_codes, m_curves);
            return cutLine(m_base + ZxGeVector2d(index * m_step.x, index * m_step.y), out);
        };
        // A few lines tell whether there are far too many dashes.
        constexpr int kSamples = 16;
        const int step = (last - first) / kSamples;
        m_most = 4 * double(m_checker.most) / std::max(step, 1);
        for (int index = first + step / 2; step > kSamples && index <= last; index += step)
            if (!addLine(index))
                return ErrorStatus::eLimitReached;
        out.clear();
        m_most = double(m_checker.most);
        for (int index = first; index <= last; ++index) {
            const size_t before = out.size();
            if (!addLine(index) || !m_checker.add(out.size() - before))
                return ErrorStatus::eLimitReached;
        }
        return ErrorStatus::eOk;
    }

private:
    /// To which sides of the line a boundary leads from the place where it meets it.
    enum Side : uint8_t { kRight = 1, kLeft = 2 };
    static int sides(int code) {
        switch (code) {
        case kCrossToLeft:
        case kCrossToRight:
            return kLeft | kRight;
        case kStartOnLineLeft:
        case kEndOnLineLeft:
            return kLeft;
        case kStartOnLineRight:
        case kEndOnLineRight:
            return kRight;
        default: // along the line
            return 0;
        }
    }

    /// The line lies inside where the area lies on both sides of it. So corners that it touches, sides that it runs
    /// along and boundaries that change direction on it need no rules of their own.
    bool cutLine(const ZxGePoint2d& origin, std::vector<HatchDash>& out) {
        std::fill(m_inside.begin(), m_inside.end(), 0);
        // Boundaries that share a corner meet the line at nearly the same place.
        const double near = 4e-9 * m_boundary.size;
        int outside[2] = {0, 0}; // for each side the cut-outs there
        double start = 0;
        bool isOpen = false;
        for (int i = 0; i < m_points.length();) {
            const double place = along(m_points[i], origin);
            do {
                const int met = sides(m_codes[i]);
                const uint32_t cutOut = m_boundary.cutOuts[size_t(m_curves[i])];
                uint8_t& state = m_inside[cutOut];
                state ^= uint8_t(met);
                for (int side = 0; side < 2; ++side)
                    if (cutOut != 0 && (met >> side & 1))
                        outside[side] += state >> side & 1 ? 1 : -1;
            } while (++i < m_points.length() && along(m_points[i], origin) <= place + near);
            const bool isInside = m_inside[0] == (kLeft | kRight) && outside[0] == 0 && outside[1] == 0;
            if (isInside && !isOpen)
                start = place;
            else if (!isInside && isOpen && !addPiece(origin, start, place, out))
                return false;
            isOpen = isInside;
        }
        return true;
    }
    double along(const ZxGePoint2d& point, const ZxGePoint2d& origin) const {
        return m_direction.dotProduct(point - origin);
    }

    bool addPiece(const ZxGePoint2d& origin, double from, double to, std::vector<HatchDash>& out) {
        const auto at = [&](double place) {
            return origin + ZxGeVector2d(place * m_direction.x, place * m_direction.y);
        };
        if (m_dashes.isEmpty()) {
            out.push_back({at(from), at(to)});
            return double(out.size()) <= m_most;
        }
        if ((to - from) / m_period * m_dashes.length() > 2 * m_most)
            return false;
        // All dashes of a line are measured from its origin, so that they don't depend on where the piece begins.
        for (double period = std::floor(from / m_period); period * m_period < to; ++period) {
            double begin = period * m_period;
            for (double dash : m_dashes) {
                const double end = begin + std::abs(dash);
                if (dash >= 0 && end >= from && begin <= to && (dash == 0 || (end > from && begin < to)))
                    out.push_back({at(std::max(begin, from)), at(std::min(end, to))});
                begin = end;
            }
            if (period + 1 == period)
                break;
        }
        return double(out.size()) <= m_most;
    }

    const Boundary& m_boundary;
    HatchLinesChecker& m_checker;
    const ZxHatchPatLine& m_line;
    const ZxArray<double>& m_dashes;
    ZxGePoint2d m_base;
    ZxGeVector2d m_step, m_direction;
    double m_spacing, m_period, m_most = 0;
    std::vector<uint8_t> m_inside; ///< of the fill and of each cut-out: the sides of the line on which it lies now

    // Of the present line.
    ZxArray<ZxGePoint2d> m_points;
    ZxArray<int> m_codes, m_curves;
};

bool isParallel() {
    static const bool parallel = Veltrane::Tessaro::PAL::Process::supportsMultiThreading() &&
                                 !Veltrane::Tessaro::PAL::Settings::envVars().exists(L"DISMTHATCH");
    return parallel;
}

} // namespace

double widestHatchSpacing(std::span<const ZxHatchPatLine> pattern) {
    double widest = 0;
    for (const ZxHatchPatLine& line : pattern) {
        if (isDamaged(line))
            return HUGE_VAL;
        if (showsAnything(line))
            widest = std::max(widest, std::abs(spacingOf(line)));
    }
    return widest > 0 ? widest : HUGE_VAL;
}

ErrorStatus tessellateHatch(std::span<const ZxHatchPatLine> pattern, const GsFillEdgeLoops& loops, size_t most,
                            std::vector<HatchDash>& dashes) {
    dashes.clear();
    const Boundary boundary = boundaryOf(loops);
    if (!std::isfinite(boundary.size))
        return ErrorStatus::eInvalidInput;
    struct Result {
        std::vector<HatchDash> dashes;
        ErrorStatus status = ErrorStatus::eOk;
    };
    std::vector<Result> results(pattern.size());
    HatchLinesChecker checker(most);
    const auto run = [&](size_t i) {
        results[i].status = Family(pattern[i], boundary, checker).run(results[i].dashes);
    };
    // Small hatches are done before another thread wakes up.
    constexpr double small = 8000;
    double lines = 0;
    for (const ZxHatchPatLine& line : pattern)
        lines += boundary.size / std::max(std::hypot(line.offsetX, line.offsetY), 1e-6);
    if (pattern.size() > 1 && lines * boundary.curves.length() > small && isParallel())
        tbb::parallel_for(size_t(0), pattern.size(), run);
    else
        for (size_t i = 0; i < pattern.size(); ++i)
            run(i);

    size_t count = 0;
    for (const Result& result : results) {
        if (result.status != ErrorStatus::eOk)
            return result.status;
        count += result.dashes.size();
    }
    dashes.reserve(count);
    for (const Result& result : results)
        dashes.insert(dashes.end(), result.dashes.begin(), result.dashes.end());
    return ErrorStatus::eOk;
}
