#include "host/ZxGeKnotVector.h"

#include <cmath>

ZxGeKnotVector::ZxGeKnotVector(int count, const double* knots, double tolerance) {
    if (count <= 0 || !knots)
        return;
    m_knots.assign(knots, knots + count);
    for (size_t i = 1; i < m_knots.size(); ++i)
        if (std::abs(m_knots[i] - m_knots[i - 1]) <= tolerance)
            m_knots[i] = m_knots[i - 1];
}
