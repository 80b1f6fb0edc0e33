#pragma once

#include <cstddef>
#include <vector>

/// Knots of a spline. Knots closer than the tolerance count as one value.
class ZxGeKnotVector {
public:
    static constexpr double globalTolerance = 1e-9;

    ZxGeKnotVector(int count, const double* knots, double tolerance = globalTolerance);
    int length() const { return int(m_knots.size()); }
    double operator[](int i) const { return m_knots[size_t(i)]; }

private:
    std::vector<double> m_knots;
};
