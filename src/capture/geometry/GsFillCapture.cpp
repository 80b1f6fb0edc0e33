// Areas with a fill, recorded as the faces or hatch lines that they consist of.

#include "capture/GsGeometryCollector.h"
#include "capture/QorSubEntityTraits.h"
#include "drawables/primitives/GsGradient.h"
#include "host/ZxGeCurve2d.h"
#include "host/ZxGiGradientFill.h"
#include "host/ZxGiHatchPattern.h"
#include "scene/state/GsFillEdgeLoops.h"

#include <algorithm>
#include <cmath>

namespace {

struct Edge {
    ZxGePoint2d from, to;
};

/// A pattern finer than this would only be a solid area that takes for ever.
constexpr double kMostLines = 20000;
constexpr size_t kMostDashes = 500000;

/// Where a boundary meets the line y = height in the frame of the given axes, from left to right. Inside lies between
/// the first and the second, the third and the fourth, and so on.
std::vector<double> crossings(const std::vector<Edge>& edges, double height) {
    std::vector<double> found;
    for (const Edge& edge : edges)
        if ((edge.from.y <= height) != (edge.to.y <= height))
            found.push_back(edge.from.x +
                            (edge.to.x - edge.from.x) * (height - edge.from.y) / (edge.to.y - edge.from.y));
    std::ranges::sort(found);
    return found;
}

void addHatchLines(const ZxGiHatchPatternDefinition& family, const std::vector<Edge>& edges,
                   std::vector<ZxGePoint3d>& lines) {
    const double c = std::cos(family.angle()), s = std::sin(family.angle());
    const auto turned = [&](double x, double y) { return ZxGePoint2d(x * c + y * s, y * c - x * s); };
    const ZxGePoint2d base = turned(family.baseX(), family.baseY()), step = turned(family.offsetX(), family.offsetY());
    std::vector<Edge> across;
    double low = HUGE_VAL, high = -HUGE_VAL;
    for (const Edge& edge : edges) {
        across.push_back({turned(edge.from.x, edge.from.y), turned(edge.to.x, edge.to.y)});
        low = std::min({low, across.back().from.y, across.back().to.y});
        high = std::max({high, across.back().from.y, across.back().to.y});
    }
    if (!(std::abs(step.y) > 0) || !((high - low) / std::abs(step.y) < kMostLines))
        return;
    double period = 0;
    for (double dash : family.dashList())
        period += std::abs(dash);
    const double a = (low - base.y) / step.y, b = (high - base.y) / step.y;
    for (double k = std::ceil(std::min(a, b)); k <= std::max(a, b); ++k) {
        const double height = base.y + k * step.y, origin = base.x + k * step.x;
        const auto put = [&](double from, double to) {
            for (double x : {from, to})
                lines.push_back({x * c - height * s, x * s + height * c, 0});
        };
        const std::vector<double> places = crossings(across, height);
        for (size_t i = 0; i + 1 < places.size(); i += 2) {
            if (!(period > 0) || (places[i + 1] - places[i]) / period > kMostLines) {
                put(places[i], places[i + 1]);
                continue;
            }
            for (double at = origin + std::floor((places[i] - origin) / period) * period; at < places[i + 1];) {
                for (double dash : family.dashList()) {
                    const double from = std::max(at, places[i]), to = std::min(at + std::abs(dash), places[i + 1]);
                    if (dash >= 0 && from <= to && lines.size() < kMostDashes)
                        put(from, to);
                    at += std::abs(dash);
                }
            }
        }
    }
}

/// Cuts the area into bands at the height of every corner; between two of them its pieces are quadrangles.
void addFaces(const std::vector<Edge>& edges, std::vector<ZxGePoint3d>& points, std::vector<int32_t>& faces) {
    std::vector<double> heights;
    for (const Edge& edge : edges)
        heights.push_back(edge.from.y);
    std::ranges::sort(heights);
    heights.erase(std::unique(heights.begin(), heights.end()), heights.end());
    for (size_t i = 0; i + 1 < heights.size(); ++i) {
        const double low = heights[i], high = heights[i + 1], middle = (low + high) / 2;
        struct Side {
            double middle, low, high;
        };
        std::vector<Side> sides;
        for (const Edge& edge : edges) {
            if ((edge.from.y <= middle) == (edge.to.y <= middle))
                continue;
            const double slope = (edge.to.x - edge.from.x) / (edge.to.y - edge.from.y);
            const auto at = [&](double y) { return edge.from.x + slope * (y - edge.from.y); };
            sides.push_back({at(middle), at(low), at(high)});
        }
        std::ranges::sort(sides, {}, &Side::middle);
        for (size_t k = 0; k + 1 < sides.size(); k += 2) {
            const auto first = int32_t(points.size());
            points.insert(points.end(), {{sides[k].low, low, 0},
                                         {sides[k + 1].low, low, 0},
                                         {sides[k + 1].high, high, 0},
                                         {sides[k].high, high, 0}});
            faces.insert(faces.end(), {4, first, first + 1, first + 2, first + 3});
        }
    }
}

GsGradient gradientOf(const ZxGiGradientFill& fill) {
    GsGradient gradient{
        .kind = fill.gradientType(), .shift = float(fill.gradientShift()), .angle = fill.gradientAngle()};
    for (const ZxCmColor& color : fill.gradientColors())
        if (gradient.colorCount < gradient.colors.size())
            gradient.colors[gradient.colorCount++] = {color.red() / 255.0f, color.green() / 255.0f,
                                                      color.blue() / 255.0f};
    return gradient;
}

} // namespace

void GsGeometryCollector::drawFill(const ZxGiFill& fill, const GsFillEdgeLoops& loops) {
    std::vector<Edge> edges;
    for (const GsFillEdgeLoops::Loop& loop : loops.loops()) {
        std::vector<ZxGePoint2d> ring;
        for (const auto& curve : loop.curves) {
            ZxGeInterval interval;
            ZxGePoint2d start, end;
            curve->getInterval(interval, start, end);
            ZxArray<ZxGePoint2d> points;
            ZxArray<double> parameters;
            curve->getSamplePoints(interval.lowerBound(), interval.upperBound(), deviation(1, {start.x, start.y, 0}),
                                   points, parameters);
            // Pieces may run either way round the loop, the first one too.
            if (curve == loop.curves[std::min<size_t>(1, loop.curves.size() - 1)] && !ring.empty() &&
                !points.isEmpty() && !ring.back().isEqualTo(points[0]) && !ring.back().isEqualTo(points.last()))
                std::ranges::reverse(ring);
            if (!ring.empty() && !points.isEmpty() && !ring.back().isEqualTo(points[0]) &&
                ring.back().isEqualTo(points.last()))
                std::reverse(points.begin(), points.end());
            ring.insert(ring.end(), points.begin(), points.end());
        }
        for (size_t i = 0; i < ring.size(); ++i)
            edges.push_back({ring[i], ring[(i + 1) % ring.size()]});
    }
    // An area without a place: half of it would be worse than none.
    const auto isFinite = [](const Edge& edge) { return std::abs(edge.from.x) < 1e30 && std::abs(edge.from.y) < 1e30; };
    if (!std::ranges::all_of(edges, isFinite))
        return;
    if (const auto* pattern = dynamic_cast<const ZxGiHatchPattern*>(&fill)) {
        std::vector<ZxGePoint3d> lines;
        for (const ZxGiHatchPatternDefinition& family : pattern->patternLines())
            addHatchLines(family, edges, lines);
        if (!lines.empty())
            segmentList(uint32_t(lines.size()), lines.data());
        return;
    }
    std::vector<ZxGePoint3d> points;
    std::vector<int32_t> faces;
    addFaces(edges, points, faces);
    if (faces.empty())
        return;
    const CurvePieceKind kind = std::exchange(curvePieceKind, kFill);
    if (const auto* gradient = dynamic_cast<const ZxGiGradientFill*>(&fill))
        m_gradient = std::make_shared<const GsGradient>(gradientOf(*gradient));
    shell(uint32_t(points.size()), points.data(), uint32_t(faces.size()), faces.data(), nullptr, nullptr, nullptr,
          false);
    m_gradient = nullptr;
    curvePieceKind = kind;
}
