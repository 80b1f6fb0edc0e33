#pragma once

/// Parameter interval of a curve; the lower bound may exceed the upper one (clockwise arcs).
class ZxGeInterval {
public:
    ZxGeInterval() = default;
    explicit ZxGeInterval(double) {}
    double lowerBound() const { return m_lower; }
    double upperBound() const { return m_upper; }
    void set(double lower, double upper) {
        m_lower = lower;
        m_upper = upper;
    }

private:
    double m_lower = 0, m_upper = 0;
};
