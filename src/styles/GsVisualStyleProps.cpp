/*
 * Keeps visual style properties in copy-on-write data that several handles may share. Each handle
 * has its own stamp, while the incarnation lives in the shared data and travels with it. Every
 * write passes through a writable accessor, which first separates the handle from its sharers and
 * then takes a new stamp.
 */
#include "styles/GsVisualStyleProps.h"

#include <algorithm>
#include <cmath>
#include <mutex>

namespace {
std::atomic<uint32_t> incarnations{0};
/// Incarnation and stamps of one change are taken in one piece.
std::mutex incarnationLock;
} // namespace

uint32_t GsVisualStyleProps::defaultIncarnation() {
    static const uint32_t number = ++incarnations;
    return number;
}

void GsVisualStyleProps::reset() { assign(GsVisualStyleProps()); }

void GsVisualStyleProps::assign(const GsVisualStyleProps& other) {
    if (m_data.sharesWith(other.m_data))
        return;
    // Compare before taking over the data: afterwards both handles share it and would always count
    // as equal.
    if (differs(other))
        m_stamp = GsChangeCounter::next();
    m_data = other.m_data;
}

bool GsVisualStyleProps::isEqual(const GsVisualStyleProps& other) const {
    return m_data.sharesWith(other.m_data) || misc() == other.misc();
}

void GsVisualStyleProps::detach() {
    if (m_data.isShared())
        m_data.editUnstamped().incarnation = defaultIncarnation();
}

GsVisualStyleProps::MiscData& GsVisualStyleProps::writableMiscData() {
    detach();
    m_stamp = GsChangeCounter::next();
    return m_data.editUnstamped().misc;
}

GsVisualStyleProps::MiscData& GsVisualStyleProps::writableMiscDataNewIncarnation() {
    const std::scoped_lock lock(incarnationLock);
    detach();
    m_stamp = GsChangeCounter::next();
    NetData& data = m_data.editUnstamped();
    data.incarnation = ++incarnations;
    return data.misc;
}

void GsVisualStyleProps::setProp4Factor(double factor) {
    writableMiscDataNewIncarnation().prop4Factor = float(std::clamp(factor, 0.0, 1.0));
}

void GsVisualStyleProps::setProp13Angle(double degrees) {
    writableMiscDataNewIncarnation().prop13Angle = std::clamp(degrees, 0.0, 180.0);
}

void GsVisualStyleProps::setProp5(double share) {
    MiscData& data = writableMiscDataNewIncarnation();
    // A share of 0.3 gives level 0.71 and shininess 10^0.71, about 5.13, the defaults; zero stays
    // level 0 and gives shininess 1.
    data.prop5Level = float(share > 0.0 ? 1.01 - share : share);
    data.prop5Power = std::pow(10.0f, data.prop5Level);
}
