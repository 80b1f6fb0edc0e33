/// How a light weakens with distance, in the drawing's units: at a distance of 2, a quadratic one of 4 gives 1.
#pragma once

class ZxGiLightAttenuation {
public:
    /// 0 constant, 1 linear, 2 quadratic; anything else is kept as -1.
    int type() const { return m_type; }
    bool useLimits() const { return m_useLimits; }
    double startLimit() const { return m_startLimit; }
    double endLimit() const { return m_endLimit; }
    void setType(int type) { m_type = type >= 0 && type <= 2 ? type : -1; }
    void setUseLimits(bool on) { m_useLimits = on; }
    void setLimits(double start, double end) {
        m_startLimit = start;
        m_endLimit = end;
    }

private:
    int m_type = 0;
    bool m_useLimits = false;
    double m_startLimit = 0, m_endLimit = 0;
};
