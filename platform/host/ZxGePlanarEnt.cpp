#include "host/ZxGePlanarEnt.h"

ZxGePlanarEnt& ZxGePlanarEnt::transformBy(const ZxGeMatrix3d& matrix) {
    const ZxGeMatrix3d back = matrix.inverse();
    const auto column = [&](int j) {
        return m_normal.x * back(0, j) + m_normal.y * back(1, j) + m_normal.z * back(2, j) + m_distance * back(3, j);
    };
    const ZxGeVector3d normal(column(0), column(1), column(2));
    // The normal keeps its length, so that distances stay distances.
    const double scale = normal.length() > 0 ? m_normal.length() / normal.length() : 1;
    m_distance = column(3) * scale;
    m_normal = normal * scale;
    return *this;
}
