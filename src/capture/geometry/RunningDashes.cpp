#include "capture/geometry/RunningDashes.h"

#include "host/ZxDbFunctions.h"
#include "host/ZxDbLinetypeTableRecord.h"

double RunningDashes::period() const {
    double period = 0;
    for (const double dash : m_dashes)
        period += std::abs(dash);
    return period;
}

RunningDashes::RunningDashes(ZxDbObjectId linetype, double scale, double length) {
    constexpr double kMostPeriods = 10000;
    ZxDbLinetypeTableRecord* record = nullptr;
    if (zxdbOpenObject(record, linetype, ZxDbOpenMode::kForRead, true) != Quor::ErrorStatus::eOk)
        return;
    double period = 0;
    for (int i = 0; i < record->numDashes(); ++i) {
        m_dashes.push_back(record->dashLengthAt(i) * scale);
        period += std::abs(m_dashes.back());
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
}
