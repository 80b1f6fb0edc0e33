/*
 * Grows and transforms boxes; a box whose minimum lies above its maximum counts as empty.
 */
#include "host/ZxDbExtents.h"

#include <algorithm>

void ZxDbExtents::set(const ZxGePoint3d& a, const ZxGePoint3d& b) {
    // Worked out before m_max is written, as a and b may refer to this box's own corners.
    const ZxGePoint3d low(std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z));
    m_max = {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
    m_min = low;
}

void ZxDbExtents::addPoint(const ZxGePoint3d& p) {
    m_min = {std::min(m_min.x, p.x), std::min(m_min.y, p.y), std::min(m_min.z, p.z)};
    m_max = {std::max(m_max.x, p.x), std::max(m_max.y, p.y), std::max(m_max.z, p.z)};
}

void ZxDbExtents::transformBy(const ZxGeMatrix3d& matrix) {
    // Without this the start values of ±1e20 would be taken for corners and give a huge box.
    if (m_min.x > m_max.x || m_min.y > m_max.y || m_min.z > m_max.z)
        return;
    ZxDbExtents result;
    for (int corner = 0; corner < 8; ++corner)
        result.addPoint(matrix * ZxGePoint3d(corner & 1 ? m_max.x : m_min.x, corner & 2 ? m_max.y : m_min.y,
                                             corner & 4 ? m_max.z : m_min.z));
    *this = result;
}
