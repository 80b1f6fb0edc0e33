#include "capture/geometry/RunningDashes.h"

#include "host/ZxDbFunctions.h"
#include "host/ZxDbLinetypeTableRecord.h"
#include "host/ZxGiLinetypeEngine.h"

#include <algorithm>

double RunningDashes::period() const {
    double period = 0;
    for (const double dash : m_dashes)
        period += std::abs(dash);
    return period;
}

/// How far it stands beyond the end of its dash; below 0 when there is none.
static double reachOf(const ZxDbLinetypeTableRecord::Symbol& symbol) {
    const auto strokes = ZxGiLinetypeEngine::strokesOf(symbol);
    double reach = strokes.empty() ? -1 : 0;
    for (const std::vector<ZxGePoint2d>& stroke : strokes)
        for (const ZxGePoint2d& p : stroke)
            reach = std::max(reach, p.x);
    return reach;
}

RunningDashes::RunningDashes(ZxDbObjectId linetype, double scale, double length) {
    constexpr double kMostPeriods = 10000;
    ZxDbLinetypeTableRecord* record = nullptr;
    if (zxdbOpenObject(record, linetype, ZxDbOpenMode::kForRead, true) != Quor::ErrorStatus::eOk)
        return;
    double period = 0;
    std::vector<double> reaches; // of the symbols
    for (int i = 0; i < record->numDashes(); ++i) {
        m_dashes.push_back(record->dashLengthAt(i) * scale);
        period += std::abs(m_dashes.back());
        reaches.push_back(reachOf(record->symbolAt(i)) * scale);
    }
    const bool fits = record->isScaledToFit();
    record->close();
    if (!(period > 0) || !std::isfinite(period) || !(length / period <= kMostPeriods)) {
        m_dashes.clear();
        return;
    }
    if (fits && length > period)
        for (double& dash : m_dashes)
            dash *= length / period / std::round(length / period);
    m_left = std::abs(m_dashes.front());
    m_tolerance = length * 1e-6; // the scale is of single precision
    if (std::ranges::max(reaches) < 0)
        return;
    // Where a symbol would stand beyond the end, the line goes on to it instead, as thin ones do.
    const double last = length - m_tolerance;
    double at = 0;
    for (size_t i = 0; at < last; ++i) {
        const size_t dash = i % m_dashes.size();
        at += std::abs(m_dashes[dash]);
        if (reaches[dash] < 0 || at >= last || at + reaches[dash] <= length + m_tolerance)
            continue;
        m_beforeLast = i;
        m_left = i == 0 ? HUGE_VAL : m_left;
        return;
    }
}
