#include "host/ZxGiLinetypeEngine.h"

#include "host/ZxDbDatabase.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxGiCommonDraw.h"
#include "host/ZxGiGeometry.h"
#include "host/ZxGiSubEntityTraits.h"
#include "host/ZxGiTextEngine.h"
#include "host/ZxGiTextStyle.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

using Symbol = ZxDbLinetypeTableRecord::Symbol;

/// Scales have passed through single precision.
constexpr double kScaleError = 1e-6;

/// A symbol as it stands at each of its places along the line, in drawing units.
struct PlacedSymbol {
    PlacedSymbol(const Symbol& symbol, double scale) : strokes(ZxGiLinetypeEngine::strokesOf(symbol)) {
        for (std::vector<ZxGePoint2d>& stroke : strokes)
            for (ZxGePoint2d& p : stroke) {
                p = {p.x * scale, p.y * scale};
                reach = std::max(reach, p.x);
            }
    }
    std::vector<std::vector<ZxGePoint2d>> strokes;
    double reach = 0; ///< how far along the line
};

/// A linetype's dashes in drawing units. Empty when it is continuous, unreadable or finer than anybody could see.
class Pattern {
public:
    Pattern(ZxDbObjectId id, double scale) {
        ZxDbLinetypeTableRecord* record = nullptr;
        if (zxdbOpenObject(record, id, ZxDbOpenMode::kForRead, true) != Quor::ErrorStatus::eOk)
            return;
        for (int i = 0; i < record->numDashes(); ++i) {
            m_unfitted.push_back(record->dashLengthAt(i) * scale);
            m_period += std::abs(m_unfitted.back());
            m_symbols.emplace_back(record->symbolAt(i), scale);
        }
        m_fits = record->isScaledToFit();
        record->close();
    }
    /// Before a line of that length is cut.
    void layAlong(double total) {
        constexpr double mostPeriods = 10000;
        if (!(m_period > 0) || !std::isfinite(m_period) || total / m_period > mostPeriods) {
            m_dashes.clear();
            return;
        }
        m_dashes = m_unfitted;
        if (m_fits && total > m_period)
            for (double& dash : m_dashes)
                dash *= total / m_period / std::round(total / m_period);
    }
    bool empty() const { return m_dashes.empty(); }

    /// Calls with the begin and end of each dash along the length; a dot begins where it ends. Symbols come in between,
    /// each with its place. What would begin at the very end is left out. So are symbols that would stand beyond it:
    /// the line goes on to its end instead.
    template <class F, class G>
    void cut(double total, F&& dash, G&& symbol) const {
        const double last = total * (1 - kScaleError);
        double at = 0;
        for (size_t i = 0; at < last; i = (i + 1) % m_dashes.size()) {
            const double end = at + std::abs(m_dashes[i]);
            const bool hasSymbol = end < last && !m_symbols[i].strokes.empty();
            if (hasSymbol && end + m_symbols[i].reach > total * (1 + kScaleError)) {
                dash(at, total);
                return;
            }
            if (m_dashes[i] >= 0)
                dash(at, std::min(end, total));
            at = end;
            if (hasSymbol)
                symbol(at, m_symbols[i]);
        }
    }

private:
    std::vector<double> m_unfitted, m_dashes; ///< the latter as they lie on the line
    std::vector<PlacedSymbol> m_symbols;
    double m_period = 0;
    bool m_fits = false;
};

void drawSymbol(ZxGiGeometry& geometry, const PlacedSymbol& symbol, const ZxGePoint3d& place, const ZxGeVector3d& along,
                const ZxGeVector3d& normal) {
    const ZxGeVector3d side = normal.crossProduct(along);
    std::vector<ZxGePoint3d> points;
    for (const std::vector<ZxGePoint2d>& stroke : symbol.strokes) {
        points.clear();
        for (const ZxGePoint2d& p : stroke)
            points.push_back(place + (along * p.x + side * p.y));
        geometry.polylineWithNormal(uint32_t(points.size()), points.data(), &normal, -1);
    }
}

} // namespace

std::vector<std::vector<ZxGePoint2d>> ZxGiLinetypeEngine::strokesOf(const Symbol& symbol) {
    std::vector<std::vector<ZxGePoint2d>> strokes = symbol.strokes;
    // Letters are strokes like shapes: a line has very many of them, and texts of their own would each be drawn alone.
    if (!symbol.text.empty())
        ZxGiTextEngine::create()->tessellate(
            ZxGiTextStyle(), symbol.text.c_str(), int32_t(symbol.text.size()), true, 0, &strokes,
            [](int32_t contours, const int32_t* counts, const ZxGePoint3d* points, void* context) {
                auto& all = *static_cast<std::vector<std::vector<ZxGePoint2d>>*>(context);
                for (int32_t i = 0; i < contours; ++i)
                    for (auto& stroke = all.emplace_back(); stroke.size() < size_t(counts[i]); ++points)
                        stroke.emplace_back(points->x, points->y);
            });
    const double c = std::cos(symbol.angle), s = std::sin(symbol.angle);
    for (size_t i = 0; i < strokes.size(); ++i)
        for (ZxGePoint2d& p : strokes[i]) {
            const double height = i < symbol.strokes.size() ? 1 : symbol.height;
            p = {symbol.x + (c * p.x - s * p.y) * height, symbol.y + (s * p.x + c * p.y) * height};
        }
    return strokes;
}

/// One line of a chain, or all of it when the pattern runs on.
static void cutThinLine(ZxGiGeometry& geometry, Pattern& pattern, uint32_t n, const ZxGePoint3d* points,
                        const ZxGeVector3d* normal) {
    std::vector<double> at(n, 0.0);
    for (uint32_t i = 1; i < n; ++i)
        at[i] = at[i - 1] + points[i - 1].distanceTo(points[i]);
    const double total = at.back();
    pattern.layAlong(total);
    if (pattern.empty() || !(total > 0)) {
        geometry.polylineWithNormal(n, points, normal, -1);
        return;
    }

    // The first vertex beyond the dash being cut: dashes only run forward. What ends at a vertex, but for rounding,
    // belongs to the segment before.
    uint32_t next = 1;
    const auto pointAt = [&](double length) {
        while (next + 1 < n && at[next] < length - total * kScaleError)
            ++next;
        const double step = at[next] - at[next - 1];
        const double share = step > 0 ? (length - at[next - 1]) / step : 0;
        return points[next - 1] + (points[next] - points[next - 1]) * share;
    };
    // Each segment may have a marker of its own: the geometry is told when the dashes come to the next one.
    uint32_t segment = 1;
    std::vector<ZxGePoint3d> dash;
    pattern.cut(
        total,
        [&](double begin, double end) {
            dash.clear();
            dash.push_back(pointAt(begin));
            for (; segment + 1 < n && at[segment] <= begin; ++segment)
                geometry.polylineWithNormal(1, ZxGiLinetypeEngine::nextMarker(), nullptr, -1);
            for (uint32_t i = next; i < n && at[i] < end; ++i)
                if (at[i] > begin)
                    dash.push_back(points[i]);
            dash.push_back(pointAt(end));
            geometry.polylineWithNormal(uint32_t(dash.size()), dash.data(), normal, -1);
        },
        [&](double place, const PlacedSymbol& symbol) {
            const ZxGePoint3d point = pointAt(place);
            drawSymbol(geometry, symbol, point, (points[next] - points[next - 1]).normal(),
                       normal ? *normal : ZxGeVector3d::kZAxis);
        });
}

Quor::ErrorStatus ZxGiLinetypeEngine::tessellate(bool planeKind, bool pieceFlag, uint32_t n, const ZxGePoint3d* points,
                                                 ZxGiCommonDraw& draw, ZxDbObjectId linetype, double scale,
                                                 const ZxGeVector3d* normal, bool endFlag) {
    ZxGiGeometry* geometry = draw.rawGeometry();
    if (!geometry || !points || n == 0)
        return Quor::ErrorStatus::eFailed;
    Pattern pattern(linetype, scale);
    if (planeKind || pieceFlag || endFlag || n <= 2) {
        cutThinLine(*geometry, pattern, n, points, normal);
        return Quor::ErrorStatus::eOk;
    }
    for (uint32_t i = 0; i + 1 < n; ++i) {
        if (i > 0)
            geometry->polylineWithNormal(1, nextMarker(), nullptr, -1);
        cutThinLine(*geometry, pattern, 2, points + i, normal);
    }
    return Quor::ErrorStatus::eOk;
}
